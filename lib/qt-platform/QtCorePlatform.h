#pragma once

#include <memory>
#include <string>
#include <vector>

#include "qt-platform/IQtNetworkPlugin.h"
#include "qt-platform/IQtPlatform.h"
#include "qt-platform/IQtProcessPlugin.h"

namespace common {
class ITaskScheduler;
namespace credentialstorage {
class ICredentialStorage;
}
} // namespace common

// Qt for a process without windows. Qt's event loop runs on a thread of its own, the Qt thread. Objects made
// here live on that thread, and the main thread uses them through plain interfaces. File transfers have
// threads of their own, since a network drive may hang. A process has one platform.
class QtCorePlatform final : public IQtPlatform, public IQtNetworkPlugin, public IQtProcessPlugin {
public:
    // Scheduler and storage must outlive the platform. Without a storage, proxy logins are lost when the
    // process ends.
    QtCorePlatform(common::ITaskScheduler* scheduler,
                   common::credentialstorage::ICredentialStorage* credentialStorage,
                   const std::string& applicationName);
    ~QtCorePlatform() override;

    void startMainThread() const;
    // Waits up to five seconds until the work posted to the Qt thread is done.
    void stopMainThread() const;
    // Stops Qt before the destruction. Don't use the platform after this.
    void shutdown();

    // IQtSocketPlugin
    QtOwned<ILocalSocket> createLocalSocket(helper::PeerCheck check) override;
    QtOwned<ILocalSocketServer> createLocalSocketServer(const std::string& name,
                                                        helper::PeerCheck check) override;

    // IQtNetworkPlugin
    QtOwned<IHttpQuery> createHttpQuery() override;
    QtOwned<IWebSocket> createWebSocket() override;
    std::shared_ptr<IProxyAuthenticator> getProxyAuthenticator() override;
    void setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) override;

    // IQtProcessPlugin
    QtOwned<IProcess> createProcess(IProcess::ProcessType type, const std::wstring& path,
                                    const std::wstring& folder,
                                    const std::vector<std::wstring>& arguments) override;

private:
    struct Private;

    const std::unique_ptr<Private> _p;
};

// The time zone's name in the default language, in standard time.
std::string getSystemTimeZoneName();
