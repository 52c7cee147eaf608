#include "network/EventLoopEnvironment.h"

#include <utility>

#include "network/AsyncNetworkFactory.h"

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
    : _service(std::make_shared<network::AsyncService>()),
      _factory(std::make_shared<network::AsyncNetworkFactory>(_service)),
      _store(std::make_shared<NonPersistentStore>()) {}

// Operations under way hold the service, and the service holds them. Abandon frees both.
EventLoopEnvironment::~EventLoopEnvironment() {
    _service->Abandon();
}

void EventLoopEnvironment::postDelayed(std::int64_t delayMs, std::function<void()> callback) {
    _service->PostDelayed(std::move(callback), delayMs);
}

} // namespace extension
