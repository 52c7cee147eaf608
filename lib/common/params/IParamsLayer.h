#pragma once

#include <memory>

#include "common/params/IParams.h"

namespace common {

// Parameters that are made of others.
class IParamsLayer : public IParams {
public:
    // A higher priority wins. A layer that already has this priority stays, unless it is to be replaced.
    virtual void addLayer(std::unique_ptr<IParams> layer, int priority, bool replace = false) = 0;
};

} // namespace common
