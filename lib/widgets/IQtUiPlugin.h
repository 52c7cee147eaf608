#pragma once

#include "widgets/AppletUiOptions.h"
#include "widgets/IAppletUiProvider.h"
#include "widgets/tray/IUnattendedUiProvider.h"
#include "widgets/tray/UnattendedUiSettings.h"

// Makes the windows of a process. They live as long as the platform.
class IQtUiPlugin {
public:
    virtual ~IQtUiPlugin() = default;

    // Takes the place of an earlier one.
    virtual void createAppletUiProvider(const AppletUiOptions& options) = 0;
    // Null, with a failed assertion, before there is one.
    virtual IAppletUiProvider* getAppletUiProvider() = 0;

    // The same for the agent's icon in the tray.
    virtual void createUnattendedUiProvider(const UnattendedUiSettings& settings) = 0;
    virtual IUnattendedUiProvider* getUnattendedUiProvider() = 0;
};
