#pragma once

#include "widgets/AppletUiOptions.h"
#include "widgets/IAppletUiProvider.h"

// Makes the windows of a process. They live as long as the platform.
class IQtUiPlugin {
public:
    virtual ~IQtUiPlugin() = default;

    // Takes the place of an earlier one.
    virtual void createAppletUiProvider(const AppletUiOptions& options) = 0;
    // Null, with a failed assertion, before there is one.
    virtual IAppletUiProvider* getAppletUiProvider() = 0;
};
