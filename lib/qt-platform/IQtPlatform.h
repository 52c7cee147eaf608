#pragma once

#include "qt-platform/IQtSocketPlugin.h"
#include "qt-platform/IpcQtSocketPlugin.h"

// What the Qt platform offers every process, with or without windows. A process has one platform.
class IQtPlatform : public IQtSocketPlugin, public IpcQtSocketPlugin {};
