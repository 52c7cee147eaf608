#pragma once

#include "qt-platform/IQtSocketPlugin.h"
#include "qt-platform/IpcQtSocketPlugin.h"

// What every process finds on its Qt platform, whether it shows windows or not. One platform a process.
class IQtPlatform : public IQtSocketPlugin, public IpcQtSocketPlugin {};
