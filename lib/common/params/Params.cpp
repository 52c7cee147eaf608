#include "common/params/Params.h"

#include <boost/assert.hpp>

namespace common {
namespace {

// With this value, a layer hides the values of the layers below it.
constexpr std::string_view nothing = "(null)";

} // namespace

Params::Params() : _logger("Params") {}

void Params::addLayer(std::unique_ptr<IParams> layer, int priority, bool replace) {
    const std::lock_guard guard(_mutex);
    auto& place = _layers[priority];
    if (place && !replace) {
        _logger.warning("New layer not added, as a layer already exists with priority %d", priority);
        return;
    }
    place = std::move(layer);
}

void Params::lock() {
    _mutex.lock();
}
void Params::unlock() {
    _mutex.unlock();
}

IParams::AccessLevel Params::accessLevel() const {
    BOOST_ASSERT_MSG(false, "Access level on params is not applicable");
    return AccessLevel::ReadWrite;
}

std::string Params::getValue(const std::string& key, const std::string& defaultValue) const {
    const std::lock_guard guard(_mutex);
    for (const auto& [priority, layer] : _layers) {
        auto value = layer->getValue(key);
        if (value == nothing) return {};
        if (!value.empty()) return value;
    }
    return defaultValue;
}

bool Params::setValue(const std::string& key, const std::string& value, bool persist) {
    const std::lock_guard guard(_mutex);
    bool accepted = false;
    bool foundRegistry = false;
    for (const auto& [priority, layer] : _layers) {
        if (layer->accessLevel() != AccessLevel::ReadWrite) continue;
        if (layer->isRegistry()) {
            foundRegistry = true;
            if (!persist) continue;
        }
        if (layer->setValue(key, value)) {
            accepted = true;
        } else {
            _logger.warning("SetValue failed. Key: %s", key.c_str());
        }
    }
    if (persist && !foundRegistry) {
        _logger.warning("Cannot persist to registry as a writable registry layer cannot be found");
    }
    if (!accepted) _logger.debug("No Writable layer found, could not set value: %s: ***", key.c_str());
    return accepted;
}

bool Params::hasValue(const std::string& key) const {
    return !getValue(key).empty();
}

bool Params::removeValue(const std::string& key) {
    const std::lock_guard guard(_mutex);
    bool removed = true;
    for (const auto& [priority, layer] : _layers) {
        if (layer->accessLevel() != AccessLevel::ReadOnly) removed &= layer->removeValue(key);
    }
    if (hasValue(key)) {
        _logger.warning(
            "Key '%s' still have a value after remove, the key is probably present in a read-only layer",
            key.c_str());
        return false;
    }
    return removed;
}

std::set<std::string> Params::keys() const {
    const std::lock_guard guard(_mutex);
    std::set<std::string> all;
    for (const auto& [priority, layer] : _layers) all.merge(layer->keys());
    return all;
}

std::string Params::dump() const {
    return dumpLayers(&IParams::dump);
}
std::string Params::maskedDump() const {
    return dumpLayers(&IParams::maskedDump);
}

std::string Params::dumpLayers(std::string (IParams::*dumpLayer)() const) const {
    const std::lock_guard guard(_mutex);
    std::string dump;
    for (const auto& [priority, layer] : _layers) {
        dump += "Param layer Id: " + std::to_string(priority) + "\n" + (layer.get()->*dumpLayer)();
    }
    return dump;
}

} // namespace common
