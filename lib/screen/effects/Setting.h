#pragma once

#include <optional>
#include <string>

// A persistent setting: a key in the registry of the user as whom the thread acts, with a text. The key need
// not exist.
class CQDMSetting {
public:
    explicit CQDMSetting(std::wstring path) : _path(std::move(path)) {}

    // The path may have several levels.
    CQDMSetting Get(const std::wstring& path) const { return CQDMSetting(_path + L'\\' + path); }

    bool Exists() const;
    // Returns nothing when the key has no text.
    std::optional<std::wstring> GetString() const;
    // Returns false when writing has failed.
    bool SetString(const std::wstring& text) const;
    // Removes the key and everything below it.
    void Remove() const;

private:
    std::wstring _path;
};
