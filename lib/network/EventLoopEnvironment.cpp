#include "network/EventLoopEnvironment.h"

#include <utility>

namespace extension {
namespace {

constexpr bool isKnown(ISettingsStore::Scope scope) {
    return scope == ISettingsStore::Scope::First || scope == ISettingsStore::Scope::Second;
}

} // namespace

std::string NonPersistentStore::getValue(Scope scope, const std::string& key) const {
    if (!isKnown(scope)) return {};
    const auto& values = _values[static_cast<int>(scope)];
    const auto found = values.find(key);
    return found == values.end() ? std::string() : found->second;
}

void NonPersistentStore::setValue(Scope scope, const std::string& key, const std::string& value) {
    if (isKnown(scope)) _values[static_cast<int>(scope)][key] = value;
}

bool NonPersistentStore::hasValue(Scope scope, const std::string& key) const {
    return !getValue(scope, key).empty();
}

EventLoopEnvironment::EventLoopEnvironment()
    : _service(std::make_shared<EventLoopAsyncService>()), _store(std::make_shared<NonPersistentStore>()) {}

void EventLoopEnvironment::postDelayed(std::int64_t delayMs, std::function<void()> callback) {
    _service->PostDelayed(std::move(callback), delayMs);
}

} // namespace extension
