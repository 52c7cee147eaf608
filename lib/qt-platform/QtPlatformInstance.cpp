#include "qt-platform/QtPlatformInstance.h"

#include <atomic>

#include "common/logging/Logger.h"
#include "qt-platform/QtMessageHandler.h"

namespace {

std::atomic<bool> qtPlatformInstantiated{false};

} // namespace

QtPlatformInstance::QtPlatformInstance(const char* platformName) {
    if (qtPlatformInstantiated.exchange(true)) {
        qFatal("%s can only have one instance at a time and it's already instantiated", platformName);
    }
    setQtPlatformLogger(std::make_shared<common::Logger>("QtPlatform"));
    qInstallMessageHandler(qtPlatformMessageHandler);
}

QtPlatformInstance::~QtPlatformInstance() {
    setQtPlatformLogger(nullptr);
    qtPlatformInstantiated = false;
}
