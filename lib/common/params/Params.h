#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "common/logging/Logger.h"
#include "common/params/IParamsLayer.h"

namespace common {

// The configuration of a process: a stack of layers. A read takes the first value from the top that is not
// empty; the value "(null)" reads as empty and hides what lies below. A write goes to every writable layer,
// and to the registry only when it is to persist there.
//
// Any thread may call it. Once added, a layer is reached only through here.
class Params final : public IParamsLayer {
public:
    Params();

    void addLayer(std::unique_ptr<IParams> layer, int priority, bool replace = false) override;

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
