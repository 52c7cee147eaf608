#pragma once

#include <optional>

#include "system/SafeStore.h"

namespace common {

// Keeps the content as JSON in the parameter "Encrypted", protected for this account or for the machine.
// Older installations had the same JSON in a secret of the system's; it moves over when it is first read.
class SafeStoreWin final : public SafeStore {
public:
    enum class Reader { Account, Machine };

    SafeStoreWin(IParams& params, const std::string& hostId, const std::string& salt,
                 Reader reader = Reader::Account);

private:
    // common::SafeStore
    Content load() const override;
    bool save(const Content& content) override;

    // Empty when there is none that can be read.
    std::string readJson() const;
    bool writeJson(const std::string& json) const;
    std::string takeOverLegacySecret() const;

    IParams& _params;
    const std::wstring _legacyKeyName;
    // Of this computer and this installation, and no key: both lie beside the cipher text.
    const std::string _entropy;
    const Reader _reader;
};

} // namespace common
