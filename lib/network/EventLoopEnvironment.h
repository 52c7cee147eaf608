#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "network/AsyncService.h"

namespace network {
class INetworkFactory;
}

namespace extension {

// Small values in separate key spaces, kept until the process ends.
class ISettingsStore {
public:
    enum class Scope : int { First, Second };

    virtual ~ISettingsStore() = default;

    virtual std::string getValue(Scope scope, const std::string& key) const = 0;
    virtual void setValue(Scope scope, const std::string& key, const std::string& value) = 0;
    // A key with an empty value counts as absent.
    virtual bool hasValue(Scope scope, const std::string& key) const = 0;
};

class NonPersistentStore final : public ISettingsStore {
public:
    std::string getValue(Scope scope, const std::string& key) const override;
    void setValue(Scope scope, const std::string& key, const std::string& value) override;
    bool hasValue(Scope scope, const std::string& key) const override;

private:
    std::map<std::string, std::string> _values[2];
};

// What the network client needs from its process.
class IEnvironment {
public:
    virtual ~IEnvironment() = default;

    virtual std::shared_ptr<network::INetworkFactory> networkFactory() = 0;
    virtual ISettingsStore* settingsStore() = 0;
    // The callback runs on the main thread.
    virtual void postDelayed(std::int64_t delayMs, std::function<void()> callback) = 0;
    virtual std::shared_ptr<network::AsyncService> asyncService() = 0;
};

class EventLoopEnvironment final : public IEnvironment {
public:
    EventLoopEnvironment();
    ~EventLoopEnvironment() override;

    std::shared_ptr<network::INetworkFactory> networkFactory() override { return _factory; }
    ISettingsStore* settingsStore() override { return _store.get(); }
    void postDelayed(std::int64_t delayMs, std::function<void()> callback) override;
    std::shared_ptr<network::AsyncService> asyncService() override { return _service; }

private:
    const std::shared_ptr<network::AsyncService> _service;
    const std::shared_ptr<network::INetworkFactory> _factory;
    const std::shared_ptr<NonPersistentStore> _store;
};

} // namespace extension
