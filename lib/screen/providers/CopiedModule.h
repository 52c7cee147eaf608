#pragma once

#include <filesystem>

#include "libloaderapi.h"

// A companion module in this process. It is loaded from a copy, which goes with the object: the module itself
// can be replaced meanwhile.
class CQDMCopiedModule {
public:
    CQDMCopiedModule() = default;
    ~CQDMCopiedModule() { Unload(); }
    CQDMCopiedModule(const CQDMCopiedModule&) = delete;
    CQDMCopiedModule& operator=(const CQDMCopiedModule&) = delete;

    // From the program's folder, in place of the one before. Without a path, there could be no copy.
    bool Load(const char* fileName);
    // False when the system refuses.
    bool Unload();
    const std::filesystem::path& GetPath() const { return _path; }

    explicit operator bool() const { return _module != nullptr; }
    // Null when it is missing, or the module.
    template <typename Function>
    Function Find(const char* name) const {
        return _module ? reinterpret_cast<Function>(GetProcAddress(_module, name)) : nullptr;
    }

private:
    void removeCopy() const;

    std::filesystem::path _path;
    HMODULE _module = nullptr;
};
