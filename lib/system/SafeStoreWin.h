#pragma once

#include <optional>

#include "system/SafeStore.h"

namespace common {

// Keeps the content as JSON in the parameter "Encrypted", encrypted for this account or for the computer.
// Earlier versions had the JSON in a secret of Windows. The first read moves it.
class SafeStoreWin final : public SafeStore {
public:
    enum class Reader { Account, Machine };

    SafeStoreWin(IParams& params, const std::string& hostId, const std::string& salt,
                 Reader reader = Reader::Account);

private:
    // common::SafeStore
    Content load() const override;
    bool save(const Content& content) override;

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
