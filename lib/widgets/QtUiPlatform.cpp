#include "widgets/QtUiPlatform.h"

#include <boost/assert.hpp>

#include "qt-platform/LocalSocketFactory.h"
#include "qt-platform/MainThread.h"
#include "qt-platform/QtPlatformInstance.h"
#include "widgets/AppletUiProvider.h"
#include "widgets/WindowApplication.h"
#include "widgets/tray/UnattendedUiProvider.h"

struct QtUiPlatform::Private {
    Private(const std::string& path, const std::string& language)
        : applicationPath(path),
          application(createWindowApplication(argumentCount, argumentValues, language)) {}

    const QtPlatformInstance instance{"QtUiPlatform"};

    // Qt keeps pointing at these.
    std::string applicationPath;
    char* argumentValues[2] = {applicationPath.data(), nullptr};
    int argumentCount = 1;

    std::unique_ptr<QCoreApplication> application;
    std::unique_ptr<MainThread> thread = std::make_unique<MainThread>();
    std::unique_ptr<AppletUiProvider> appletUiProvider;
    std::unique_ptr<UnattendedUiProvider> unattendedUiProvider;
};

QtUiPlatform::QtUiPlatform(const std::string& applicationPath, const std::string& language)
    : _p(std::make_unique<Private>(applicationPath, language)) {
    startMainThread();
    initThread(_p->thread.get());
}

QtUiPlatform::~QtUiPlatform() {
    stopMainThread();
    _p->unattendedUiProvider.reset();
    _p->appletUiProvider.reset();
}

void QtUiPlatform::startMainThread() const {
    _p->thread->startFor("QtUiPlatform");
}

void QtUiPlatform::stopMainThread() const {
    MainThread::stop(_p->thread, _p->application);
}

QtOwned<ILocalSocket> QtUiPlatform::createLocalSocket(helper::PeerCheck check) {
    return createLocalSocketOn(_p->thread.get(), std::move(check));
}

QtOwned<ILocalSocketServer> QtUiPlatform::createLocalSocketServer(const std::string& name,
                                                                  helper::PeerCheck check) {
    return createLocalSocketServerOn(_p->thread.get(), name, std::move(check));
}

void QtUiPlatform::createAppletUiProvider(const AppletUiOptions& options) {
    // Two providers at a time would draw two frames around each screen.
    _p->appletUiProvider.reset();
    _p->appletUiProvider = std::make_unique<AppletUiProvider>(options);
}

void QtUiPlatform::removeAppletUiProvider() {
    _p->appletUiProvider.reset();
}

IAppletUiProvider* QtUiPlatform::getAppletUiProvider() {
    BOOST_ASSERT_MSG(_p->appletUiProvider, "appletUiProvider should be created first");
    return _p->appletUiProvider.get();
}

void QtUiPlatform::createUnattendedUiProvider(const UnattendedUiSettings& settings) {
    // Two providers at a time would show two icons.
    _p->unattendedUiProvider.reset();
    _p->unattendedUiProvider = std::make_unique<UnattendedUiProvider>(settings);
}

IUnattendedUiProvider* QtUiPlatform::getUnattendedUiProvider() {
    BOOST_ASSERT_MSG(_p->unattendedUiProvider, "unattendedUiProvider should be created first");
    return _p->unattendedUiProvider.get();
}
