#pragma once

#include <map>

#include "system/ISafeStore.h"

namespace common {

// Keeps the content as JSON in the parameter "Encrypted", encrypted for this account or for the computer.
// Earlier versions had the JSON in a secret of Windows. The first read moves it.
//
// Each call reads or writes the whole content, and nothing is kept in memory.
class SafeStoreWin final : public ISafeStore {
public:
    enum class Reader { Account, Machine };

    SafeStoreWin(IParams& params, const std::string& hostId, const std::string& salt,
                 Reader reader = Reader::Account);

    // common::IParams
    AccessLevel accessLevel() const override { return AccessLevel::ReadWrite; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;
    // Shows no values.
    std::string dump() const override { return maskedDump(); }

    // common::ISafeStore
    bool clear() override { return save({}); }

private:
    using Content = std::map<std::string, std::string>;

    // Empty when this process can read nothing.
    Content load() const;
    // After a failure, the former content is still there.
    bool save(const Content& content);
    // Empty when there is none, or this process can't read it.
    std::string readJson() const;
    bool writeJson(const std::string& json) const;
    std::string takeOverLegacySecret() const;

    IParams& _params;
    const std::wstring _legacyKeyName;
    // Binds the content to this computer and this installation. It is no key: it can be read beside the
    // encrypted text.
    const std::string _entropy;
    const Reader _reader;
};

} // namespace common
