#pragma once

#include <filesystem>

#include "libloaderapi.h"

// A companion module, loaded into this process from a copy, so that the module's file can be replaced
// meanwhile. The copy is deleted at the end.
class CQDMCopiedModule {
public:
    CQDMCopiedModule() = default;
    ~CQDMCopiedModule() { Unload(); }
    CQDMCopiedModule(const CQDMCopiedModule&) = delete;
    CQDMCopiedModule& operator=(const CQDMCopiedModule&) = delete;

    // Loads a module from the program's folder, in place of the former one. Without a path, the copy could
    // not be made.
    bool Load(const char* fileName);
    // Returns false when Windows refuses.
    bool Unload();
    const std::filesystem::path& GetPath() const { return _path; }

    explicit operator bool() const { return _module != nullptr; }
    // Returns null when the function or the module is missing.
    template <typename Function>
    Function Find(const char* name) const {
        return _module ? reinterpret_cast<Function>(GetProcAddress(_module, name)) : nullptr;
    }

private:
    void removeCopy() const;

    std::filesystem::path _path;
    HMODULE _module = nullptr;
};
