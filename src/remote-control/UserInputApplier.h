#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/events/Delegate.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "remote-control/Messages.h"
#include "remote-control/MonitorList.h"
#include "screen/input/IQDMTerminalInputServer.h"

namespace rc {

class IUserInputApplierDelegate {
public:
    virtual ~IUserInputApplierDelegate() = default;

    // Asks a process with more rights to send Ctrl+Alt+Del.
    virtual void requestCtrlAltDel() = 0;
    // The customer has begun to use mouse or keyboard, or has stopped. Meanwhile the technician's input is
    // ignored.
    virtual void customerControllingAction(bool inProgress) = 0;
    // Asks the technician's page for a sign of life.
    virtual void sendPing() = 0;
};

// Plays the technician's mouse and keyboard on the customer's computer. At every end it also releases held
// keys and buttons. Typed text never appears in a log, since it can be a password. Lives on the main thread.
class UserInputApplier final : public common::Delegate<IUserInputApplierDelegate> {
public:
    UserInputApplier(std::unique_ptr<common::ITaskQueue> queue,
                     std::unique_ptr<IQDMTerminalInputServer> server);
    ~UserInputApplier() override;

    // The kinds are 1 and 2. When they differ, the Alt and Command keys are swapped.
    bool init(int localKind, int remoteKind);
    void deinit();

    // The monitors in the picture that the technician sees.
    void setScreenRects(const std::vector<ScreenSharingRect>& rects) { _rects = rects; }
    // While the customer shows nothing, the technician's input is ignored.
    void setShown(bool isShown);

    void onDataChannelMessage(const datachannel::ToCustomer& message);
    // Call this for each message of the page.
    void noteTraffic() { _hasTraffic = true; }
    // Also works while no screen is shown.
    bool ApplyCtrlAltDel();
    // Sends Ctrl+V.
    bool forcePaste();
    bool ReleaseAllPressedButtons();

private:
    bool isReady() const { return _isStarted && _isShown; }
    void apply(const datachannel::ToCustomer& message);
    bool ApplyKeyboardKey(int character, int transportKey, bool isDown);
    bool ApplyKeyboardKey(int action, int key, int character, int modifier);
    bool ApplyMouseEvent(const CQDMMouseEventArgs& event);
    void onMouse(const datachannel::MouseEvent& event);
    void onCharacter(const std::string& text);
    std::optional<POINT> placeOf(const datachannel::Position* position) const;
    bool isApplied(DWORD result, const char* what);
    void noteLocalControl();
    // Releases held keys when the page is silent. The media library needs twenty seconds to notice that the
    // technician is gone. Meanwhile the customer would type with a held Shift key.
    void watchHeldInput();

    common::Logger _logger{"UserInputApplier"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<IQDMTerminalInputServer> _server;

    bool _isStarted = false;
    bool _isShown = false;
    std::vector<ScreenSharingRect> _rects;
    // Used when a button is released outside of the picture.
    POINT _lastPlace{};
    bool _isLocallyControlled = false;
    bool _wasRejected = false;
    bool _hasTraffic = false;
    bool _isWatching = false;
    int _silentLooks = 0;
};

} // namespace rc
