#pragma once

#include <optional>
#include <string>

// A node in a tree of settings that outlives the process: a key in the registry of whom the thread acts as,
// with a text of its own. It need not exist.
class CQDMSetting {
public:
    explicit CQDMSetting(std::wstring path) : _path(std::move(path)) {}

    // The path may lead down several steps.
    CQDMSetting Get(const std::wstring& path) const { return CQDMSetting(_path + L'\\' + path); }

    bool Exists() const;
    // Nothing when it has none.
    std::optional<std::wstring> GetString() const;
    // False when it could not be written.
    bool SetString(const std::wstring& text) const;
    // With all below it.
    void Remove() const;

private:
    std::wstring _path;
};
