#pragma once

#include <memory>

#include "common/params/IParams.h"

namespace common {

// Texts by key, like a layer of the parameters, for secrets that must not lie on the disk in the clear.
class ISafeStore : public IParams {
public:
    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;

    // Removes all keys.
    virtual bool clear() = 0;
};

// Keeps the content encrypted in the parameter "Encrypted". Only the account that wrote it can read it, on
// the same computer and with the same "HostId" and "Salt".
std::unique_ptr<ISafeStore> createSafeStore(IParams& params);

} // namespace common
