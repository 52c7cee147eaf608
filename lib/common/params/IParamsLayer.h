#pragma once

#include <memory>

#include "common/params/IParams.h"

namespace common {

// Parameters that consist of layers.
class IParamsLayer : public IParams {
public:
    // Layers with a higher priority are asked first. With `replace`, the new layer takes the place of another
    // one with this priority.
    virtual void addLayer(std::unique_ptr<IParams> layer, int priority, bool replace = false) = 0;
};

} // namespace common
