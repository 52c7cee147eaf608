#include "screen/input/TerminalInputServer.h"

#include "screen/input/Privileges.h"
#include "screen/runtime/Log.h"

namespace {

constexpr char tag[] = "TISrv", facility[] = "CQDMTerminalInputServer";

constexpr std::chrono::milliseconds releasePeriod(10);
// With so many events waiting, a move is dropped when another move follows.
constexpr std::size_t backlog = 6;
// More keys than a person can hold down.
constexpr std::size_t mostKeys = 256;

DWORD flagOf(int button, bool isDown) {
    switch (button) {
        case CQDMMouseEventArgs::Left:
            return isDown ? MOUSEEVENTF_LEFTDOWN : MOUSEEVENTF_LEFTUP;
        case CQDMMouseEventArgs::Right:
            return isDown ? MOUSEEVENTF_RIGHTDOWN : MOUSEEVENTF_RIGHTUP;
        case CQDMMouseEventArgs::Middle:
            return isDown ? MOUSEEVENTF_MIDDLEDOWN : MOUSEEVENTF_MIDDLEUP;
        default:
            return 0;
    }
}

} // namespace

std::unique_ptr<IQDMTerminalInputServer> CreateTerminalInputServer() {
    return std::make_unique<CQDMTerminalInputServer>();
}

CQDMTerminalInputServer::CQDMTerminalInputServer() {
    AdjustPrivileges();
}

CQDMTerminalInputServer::~CQDMTerminalInputServer() {
    Stop();
    WaitForStop();
    QDMLog(QDMLogLevel::Debug, tag, facility, "Terminal Input Server stopped successfully.");
}

// -- Called on the caller's thread. These never wait for an injection.

bool CQDMTerminalInputServer::Start() {
    QDMLog(QDMLogLevel::Debug, tag, facility, "Terminal Input Server is signaled to START.");
    {
        const Lock lock(_mutex);
        const bool isAlive = _state != State::Stopped;
        _state = State::Running;
        // The thread was stopping. It goes on instead.
        if (isAlive) return true;
    }
    if (_thread.Start()) return true;
    const Lock lock(_mutex);
    _state = State::Stopped;
    return false;
}

void CQDMTerminalInputServer::Stop() {
    QDMLog(QDMLogLevel::Debug, tag, facility, "Terminal Input Server is signaled to STOP.");
    const auto dropped = dropAndRelease();
    QDMLog(QDMLogLevel::Debug, tag, facility,
           "CQDMTerminalInputServer is stopping ..., %zu events were remained in queue which are now ignored "
           "...",
           dropped);
    const Lock lock(_mutex);
    if (_state == State::Running) _state = State::Stopping;
    _change.notify_all();
}

bool CQDMTerminalInputServer::ReleasePressedButtons() {
    dropAndRelease();
    return true;
}

std::size_t CQDMTerminalInputServer::dropAndRelease() {
    _keysDown.clear();
    _buttonsDown = 0;
    const Lock lock(_mutex);
    const auto dropped = _events.size();
    _events.clear();
    _events.push_back(ReleaseAll{});
    _isInterrupted = true;
    _change.notify_all();
    return dropped;
}

bool CQDMTerminalInputServer::isRunning() const {
    const Lock lock(_mutex);
    return _state == State::Running;
}

bool CQDMTerminalInputServer::isOverridden() const {
    return _hasLocalPriority && _hook.isInUse();
}

// Also releases a held button. Otherwise the customer could not click.
bool CQDMTerminalInputServer::yields() {
    const bool isOverridden = this->isOverridden();
    if (isOverridden == std::exchange(_hasYielded, isOverridden)) return isOverridden;
    QDMLog(QDMLogLevel::Debug, tag, facility,
           isOverridden ? "Terminal mouse input is overridden by local input!"
                        : "Terminal mouse input override by local input is finished!");
    if (isOverridden) dropAndRelease();
    return isOverridden;
}

bool CQDMTerminalInputServer::IsHolding() {
    return !yields() && (_buttonsDown || !_keysDown.empty());
}

void CQDMTerminalInputServer::add(Event event) {
    const Lock lock(_mutex);
    _events.push_back(std::move(event));
    _change.notify_all();
}

void CQDMTerminalInputServer::awaitAll() {
    Lock lock(_mutex);
    _change.wait(lock, [this] { return (_events.empty() && !_isInjecting) || _state == State::Stopped; });
}

DWORD CQDMTerminalInputServer::OnKeyboardEvent(const CQDMKeyboardEventArgs& event) {
    if (!isRunning()) return QDMFailure;
    constexpr int down = 1, kind = 6;
    const std::pair key(event.action & kind, event.key > 0 ? event.key : -event.character);
    if (yields()) {
        QDMLog(QDMLogLevel::Debug, tag, facility, "The keyboard input is locally overridden.");
        return QDMLocallyOverridden;
    }
    _keysDown.erase(key);
    if (event.action & down) _keysDown.insert(key);
    if (_keysDown.size() > mostKeys) ReleasePressedButtons();
    add(QDMKeyboardPacket{event.action, event.key, event.character, event.modifier});
    if (event.wait) awaitAll();
    return QDMSuccess;
}

DWORD CQDMTerminalInputServer::OnMouseEvent(const CQDMMouseEventArgs& event) {
    using Args = CQDMMouseEventArgs;
    if (!isRunning()) {
        QDMLog(QDMLogLevel::Error, tag, facility,
               "Unexpected input in terminal input server! Action=%d, button=%d, x=%d, y=%d, wait=%d",
               event.action, event.button, event.x, event.y, event.wait);
        return QDMFailure;
    }
    if (yields()) return QDMLocallyOverridden;
    if (event.action == Args::Press) _buttonsDown |= event.button;
    if (event.action == Args::Release) _buttonsDown &= ~event.button;

    constexpr DWORD toPlace = MOUSEEVENTF_ABSOLUTE | MOUSEEVENTF_VIRTUALDESK;
    if (event.action != Args::Wheel) add(QDMMouseInput{toPlace | MOUSEEVENTF_MOVE, event.x, event.y});
    if (event.action == Args::Wheel) {
        add(QDMMouseInput{MOUSEEVENTF_WHEEL | (event.x ? MOUSEEVENTF_HWHEEL : 0), event.x, event.y});
    } else if (const auto flag = flagOf(event.button, event.action == Args::Press); event.action && flag) {
        add(QDMMouseInput{toPlace | flag, event.x, event.y});
    }
    if (event.wait) awaitAll();
    return QDMSuccess;
}

// -- Called on the input thread

void CQDMTerminalInputServer::run() {
    QDMLog(QDMLogLevel::Debug, tag, facility, "Input Handler Thread starts...");
    Lock lock(_mutex);
    while (true) {
        const auto hasWork = [this] { return !_events.empty() || _state == State::Stopping; };
        if (!_mouse.isHolding() && !_keyboard.isHolding()) {
            _change.wait(lock, hasWork);
        } else if (!_change.wait_for(lock, releasePeriod, hasWork)) {
            // A held key or button would spoil the customer's first click, or turn typed letters into
            // shortcuts.
            if (isOverridden()) _events.push_back(ReleaseAll{});
            continue;
        }
        if (_events.empty()) break;
        // Take all events out, so that callers can add more without waiting.
        const auto events = std::exchange(_events, {});
        _isInterrupted = false;
        _isInjecting = true;
        lock.unlock();
        injectAll(events);
        lock.lock();
        _isInjecting = false;
        _change.notify_all();
    }
    _state = State::Stopped;
    _change.notify_all();
}

void CQDMTerminalInputServer::injectAll(const std::deque<Event>& events) {
    const auto isMove = [](const Event& event) {
        const auto* const mouse = std::get_if<QDMMouseInput>(&event);
        return mouse && mouse->isMove();
    };
    _keyboard.SetSwapAltCmd(_isAltCmdSwapped);
    _keyboard.SetRawScancodeMode(_isRaw);
    for (std::size_t i = 0; i < events.size(); ++i) {
        const bool isPassed = i + 1 < events.size() && isMove(events[i]) && isMove(events[i + 1]);
        if (events.size() < backlog || !isPassed) inject(events[i]);
    }
}

void CQDMTerminalInputServer::inject(const Event& event) {
    const bool isReachable = _desktop.attach();
    // The customer's touch also stops events that were sent before it. Otherwise a technician who sends many
    // events at once would block the customer's mouse for minutes.
    if (std::get_if<ReleaseAll>(&event) || isOverridden()) {
        _mouse.releaseButtons();
        _keyboard.ReleaseAllKeys();
        return;
    }
    if (_isInterrupted) return;
    if (const auto* const mouse = std::get_if<QDMMouseInput>(&event)) {
        if (isReachable || mouse->isRelease()) _mouse.inject(*mouse);
    } else if (const auto& key = std::get<QDMKeyboardPacket>(event); isReachable || key.isRelease()) {
        _keyboard.HandlePacket(key);
    }
}
