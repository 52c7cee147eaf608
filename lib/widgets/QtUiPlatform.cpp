#include "widgets/QtUiPlatform.h"

#include "qt-platform/LocalSocketFactory.h"
#include "qt-platform/MainThread.h"
#include "qt-platform/QtPlatformInstance.h"
#include "widgets/WindowApplication.h"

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
};

QtUiPlatform::QtUiPlatform(const std::string& applicationPath, const std::string& language)
    : _p(std::make_unique<Private>(applicationPath, language)) {
    _p->thread->startFor("QtUiPlatform");
    initThread(_p->thread.get());
}

QtUiPlatform::~QtUiPlatform() {
    MainThread::stop(_p->thread, _p->application);
}

QtOwned<ILocalSocket> QtUiPlatform::createLocalSocket(helper::PeerCheck check) {
    return createLocalSocketOn(_p->thread.get(), std::move(check));
}

QtOwned<ILocalSocketServer> QtUiPlatform::createLocalSocketServer(const std::string& name,
                                                                  helper::PeerCheck check) {
    return createLocalSocketServerOn(_p->thread.get(), name, std::move(check));
}
