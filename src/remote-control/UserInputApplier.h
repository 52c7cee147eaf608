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

    // Takes somebody with more rights than we have.
    virtual void requestCtrlAltDel() = 0;
    // The customer's own hand has mouse and keyboard, or no longer. Until then nothing of the technician's
    // counts.
    virtual void customerControllingAction(bool inProgress) = 0;
    // Has the technician's page give a sign of life.
    virtual void sendPing() = 0;
};

// Plays what the technician does with mouse and keyboard, at the place on the customer's screen that was
// meant. Whatever ends that also releases what is held. What is typed, passwords among it, reaches no log.
// Lives on the main thread.
class UserInputApplier final : public common::Delegate<IUserInputApplierDelegate> {
public:
    UserInputApplier(std::unique_ptr<common::ITaskQueue> queue,
                     std::unique_ptr<IQDMTerminalInputServer> server);
    ~UserInputApplier() override;

    // The kinds of computers, 1 and 2, of which each has the other's Command where it has Alt itself.
    bool init(int localKind, int remoteKind);
    void deinit();
    bool isStarted() const { return _isStarted; }

    // Where the picture is that the technician points at.
    void setScreenRects(const std::vector<ScreenSharingRect>& rects) { _rects = rects; }
    // The technician's hands rest as long as the customer shows nothing.
    void setShown(bool isShown);

    void onDataChannelMessage(const datachannel::ToCustomer& message);
    // Something has come from the page, whatever it is.
    void noteTraffic() { _hasTraffic = true; }
    // Nothing has to be shown for it.
    bool ApplyCtrlAltDel();
    // Ctrl+V.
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
    // The media library needs twenty seconds to tell that the technician is gone, and all that time the
    // customer would type with a Shift that nobody holds.
    void watchHeldInput();

    common::Logger _logger{"UserInputApplier"};
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<IQDMTerminalInputServer> _server;

    bool _isStarted = false;
    bool _isShown = false;
    std::vector<ScreenSharingRect> _rects;
    // For a button that is released outside.
    POINT _lastPlace{};
    bool _isLocallyControlled = false;
    bool _wasRejected = false;
    bool _hasTraffic = false;
    bool _isWatching = false;
    int _silentLooks = 0;
};

} // namespace rc
