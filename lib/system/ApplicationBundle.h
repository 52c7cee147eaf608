#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "system/ApplicationLauncher.h"
#include "system/ComponentInfo.h"
#include "system/HelperParams.h"
#include "system/Sessions.h"

namespace helper {

// Keeps a main process of the client and its user interface running in the right Windows session: it starts
// them, holds back restarts that come too fast, and moves the user interface along when another session
// becomes the active one. Lives on the task queue's thread.
class ApplicationBundle {
public:
    // The queue must outlive the bundle.
    ApplicationBundle(common::IParams& params, ApplicationType mainType, common::ITaskQueue& queue);

    // Both end what still runs of the component, and start it. While it has to wait after too many starts,
    // they do nothing, and log it once.
    void startMainComponent(const std::vector<std::wstring>& arguments);
    bool startUiComponent();
    // Follows the client's user to the Windows session where they are. Returns false while they are away:
    // nothing is to be started then.
    bool followUser();
    // After a user has signed in, nothing has to wait: the processes that ended with the last user's session
    // have not crashed.
    void forgetStarts();
    void killMainComponent();
    void killUiComponent();

    bool isMainComponent(const std::string& name);
    void onIpcStateChanged(const std::string& name, bool connected);

    // common::wts::noSession while there is none.
    DWORD activeSessionId();
    // Returns false for a session in which another user is signed in.
    bool isClientsSession(DWORD id) { return id == _activeSessionId || id == activeSessionId(); }

    const ComponentInfo& mainComponent() const { return _main; }
    const ComponentInfo& uiComponent() const { return _ui; }

private:
    void rememberStartingSession();
    bool mustWait(ComponentInfo& component);
    bool launch(ComponentInfo& component, DWORD sessionId, const std::vector<std::wstring>& arguments);
    void rewardLater(ComponentInfo& component);
    void onLaunchFailed(ComponentInfo& component);

    ComponentInfo _main;
    ComponentInfo _ui;
    HelperParams _params;
    DWORD _activeSessionId = common::wts::noSession;
    DWORD _startingSessionId;
    DWORD _launchError = ERROR_SUCCESS;
    const std::string _companyId;
    common::Logger _logger;
    common::ITaskQueue& _queue;
    // The tasks hold it weakly and end with the bundle.
    const std::shared_ptr<ApplicationBundle*> _self;
};

} // namespace helper
