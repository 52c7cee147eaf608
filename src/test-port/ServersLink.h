/*
 * Wraps a connection controller so that the session uses it like the real one: calls go down to
 * _link, and its events come back up through the private delegate interface to the session's own
 * delegate. On the way, resetBackoff() and onMessage() tell the component test what has happened,
 * and say() lets the test's messages in.
 */
#pragma once

#include <memory>
#include <vector>

#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"

namespace testport {

// The main process's link to the servers. The component test can send messages in the servers' name.
class ServersLink final : public common::IConnectionController,
                          private common::IConnectionControllerDelegate {
public:
    // Takes over the link and becomes its delegate; the destructor takes itself off again.
    ServersLink(std::unique_ptr<common::IConnectionController> link, common::ITaskScheduler& scheduler);
    ~ServersLink() override;

    // IConnectionController
    void start(const std::string& url) override { _link->start(url); }
    void stop() override { _link->stop(); }
    void restart() override { _link->restart(); }
    bool wasRefused() const override { return _link->wasRefused(); }
    void sendMessage(const common::Bytes& message, Completion completion) override {
        _link->sendMessage(message, std::move(completion));
    }
    bool isBehind() const override { return _link->isBehind(); }
    void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                             const std::wstring& password) override {
        _link->setProxyCredentials(proxy, user, password);
    }
    void setHeader(const std::string& name, const std::string& value) override {
        _link->setHeader(name, value);
    }
    void resetBackoff() override;
    void setSecondaryAndFallbackUrls(const std::string& secondary, const std::string& fallback) override {
        _link->setSecondaryAndFallbackUrls(secondary, fallback);
    }
    void requestStart(std::int32_t seconds) override { _link->requestStart(seconds); }

private:
    // IConnectionControllerDelegate
    void onConnected(const std::string& proxyHost, std::uint16_t proxyPort, const std::wstring& proxyUser,
                     const std::wstring& proxyPassword) override;
    void onDisconnected(bool willReconnect) override;
    void onMessage(const common::Bytes& message) override;
    void onProxyAuthenticationRequired(const std::string& proxy) override;

    // The servers' and the test's messages both enter the session here, so it cannot tell them
    // apart. Without a delegate, the message is dropped.
    void say(const common::Bytes& message);

    const std::unique_ptr<common::IConnectionController> _link;
    const std::unique_ptr<common::ITaskQueue> _queue;
    // Messages of the component test wait until the servers have accepted the session.
    bool _isAccepted = false;
    // In order of arrival. A lost connection does not empty the list, so what waits is delivered
    // after the next acceptance.
    std::vector<common::Bytes> _early;
};

} // namespace testport
