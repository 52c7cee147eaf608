#include "qt-platform/QtCorePlatform.h"

#include <QLocale>
#include <QTimeZone>

#include "qt-platform/CoreApplication.h"
#include "qt-platform/LocalSocketFactory.h"
#include "qt-platform/MainThread.h"
#include "qt-platform/Process.h"
#include "qt-platform/QtNetwork.h"
#include "qt-platform/QtPlatformInstance.h"

struct QtCorePlatform::Private {
    Private(common::ITaskScheduler& scheduler,
            common::credentialstorage::ICredentialStorage* credentialStorage, const std::string& name)
        : applicationName(name), network(*thread, scheduler, credentialStorage) {}

    const QtPlatformInstance instance{"QtCorePlatform"};

    // Qt keeps pointers to these.
    std::string applicationName;
    char* argumentValues[2] = {applicationName.data(), nullptr};
    int argumentCount = 1;

    std::unique_ptr<MainThread> thread = std::make_unique<MainThread>();
    std::unique_ptr<QCoreApplication> application = createCoreApplication(argumentCount, argumentValues);
    QtNetwork network;
};

QtCorePlatform::QtCorePlatform(common::ITaskScheduler* scheduler,
                               common::credentialstorage::ICredentialStorage* credentialStorage,
                               const std::string& applicationName)
    : _p(std::make_unique<Private>(*scheduler, credentialStorage, applicationName)) {
    startMainThread();
    initThread(_p->thread.get());
}

QtCorePlatform::~QtCorePlatform() {
    shutdown();
}

void QtCorePlatform::startMainThread() const {
    _p->thread->startFor("QtCorePlatform");
}

void QtCorePlatform::stopMainThread() const {
    MainThread::stop(_p->thread, _p->application);
}

void QtCorePlatform::shutdown() {
    if (!_p->application) return;
    _p->network.shutdown(_p->application);
    stopMainThread();
    _p->application.reset();
}

QtOwned<ILocalSocket> QtCorePlatform::createLocalSocket(helper::PeerCheck check) {
    return createLocalSocketOn(_p->thread.get(), std::move(check));
}

QtOwned<ILocalSocketServer> QtCorePlatform::createLocalSocketServer(const std::string& name,
                                                                    helper::PeerCheck check) {
    return createLocalSocketServerOn(_p->thread.get(), name, std::move(check));
}

QtOwned<IHttpQuery> QtCorePlatform::createHttpQuery() {
    return _p->network.createHttpQuery();
}

QtOwned<IWebSocket> QtCorePlatform::createWebSocket() {
    return _p->network.createWebSocket();
}

std::shared_ptr<IProxyAuthenticator> QtCorePlatform::getProxyAuthenticator() {
    return _p->network.getProxyAuthenticator();
}

void QtCorePlatform::setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) {
    _p->network.setProxyCredentialsRequestHandler(std::move(handler));
}

QtOwned<IProcess> QtCorePlatform::createProcess(IProcess::ProcessType type, const std::wstring& path,
                                                const std::wstring& folder,
                                                const std::vector<std::wstring>& arguments) {
    auto* const process = new Process(_p->thread.get(), type, path, folder, arguments);
    return {process, [process](IProcess*) { process->deleteLater(); }};
}

std::string getSystemTimeZoneName() {
    return QTimeZone::systemTimeZone()
        .displayName(QTimeZone::StandardTime, QTimeZone::LongName, QLocale())
        .toStdString();
}
