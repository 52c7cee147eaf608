#pragma once

#include <memory>

#include "common/params/IParams.h"

namespace common {

// Texts by key, like a layer of the parameters, for what must not lie on disk in the clear.
class ISafeStore : public IParams {
public:
    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;

    // Forgets every key.
    virtual bool clear() = 0;
};

// Keeps its content as cipher text in the parameter "Encrypted". Only the account that wrote it, on the same
// machine and with the same "HostId" and "Salt", can read it.
std::unique_ptr<ISafeStore> createSafeStore(IParams& params);

} // namespace common
