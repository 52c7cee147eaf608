#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"

namespace common {

// The parameters of a process: a stack of layers. A read returns the first value from the top that is not
// empty. The value "(null)" reads as empty, and hides the layers below. A write goes to every layer that can
// be written, and to the registry only with `persist`.
//
// Any thread may call it. Use a layer only by this class once it has been added.
class Params final : public IParams {
public:
    Params();

    // Layers with a higher priority are asked first. With `replace`, the new layer takes the place of another
    // one with this priority.
    void addLayer(std::unique_ptr<IParams> layer, int priority, bool replace = false);

    void lock() override;
    void unlock() override;
    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override;
    std::set<std::string> keys() const override;
    std::string dump() const override;
    std::string maskedDump() const override;

private:
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::string dumpLayers(std::string (IParams::*dumpLayer)() const) const;

    mutable std::recursive_mutex _mutex;
    std::map<int, std::unique_ptr<IParams>, std::greater<>> _layers;
    Logger _logger;
};

} // namespace common
