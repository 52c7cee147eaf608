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

// The road to Qt for a process without windows. Qt's event loop runs on a thread of its own, the Qt thread;
// everything made here lives there and is used from the main thread through plain interfaces. Only transfers
// of files have another thread, since a network drive may hang. One platform a process.
class QtCorePlatform final : public IQtPlatform, public IQtNetworkPlugin, public IQtProcessPlugin {
public:
    // Both must outlive the platform. The storage may be null: proxy credentials then last as long as the
    // process.
    QtCorePlatform(common::ITaskScheduler* scheduler,
                   common::credentialstorage::ICredentialStorage* credentialStorage,
                   const std::string& applicationName);
    ~QtCorePlatform() override;

    void startMainThread() const;
    // Works off what was handed to the Qt thread before, for at most five seconds.
    void stopMainThread() const;
    // Stops Qt ahead of the destruction. Nothing of the platform may be used afterwards.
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

// The machine's time zone as the default locale calls it, in standard time.
std::string getSystemTimeZoneName();
