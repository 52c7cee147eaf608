#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <set>
#include <utility>
#include <variant>

#include "screen/input/IQDMTerminalInputServer.h"
#include "screen/input/InputDesktop.h"
#include "screen/input/InputHook.h"
#include "screen/input/MouseInjector.h"
#include "screen/keyboard/KeyboardHost.h"
#include "screen/runtime/Thread.h"

class CQDMTerminalInputServer final : public IQDMTerminalInputServer {
public:
    CQDMTerminalInputServer();
    ~CQDMTerminalInputServer() override;

    // IQDMTerminalInputServer
    bool Start() override;
    void Stop() override;
    DWORD WaitForStop() override { return _thread.Wait(INFINITE); }
    void EnableLocalInput(bool isEnabled) override { _hook.EnableLocalInput(isEnabled); }
    void SetLocalInputPriority(bool isOn) override { _hasLocalPriority = isOn; }
    DWORD OnKeyboardEvent(const CQDMKeyboardEventArgs& event) override;
    DWORD OnMouseEvent(const CQDMMouseEventArgs& event) override;
    DWORD GenerateCtrlAltDel(DWORD) override { return QDMFailure; }
    void SwapAltCmdKeys(bool isOn) override { _isAltCmdSwapped = isOn; }
    void SetRawScancodeMode(bool isOn) override { _isRaw = isOn; }
    bool ReleasePressedButtons() override;
    bool IsHolding() override;

private:
    enum class State { Stopped, Running, Stopping };
    struct ReleaseAll {};
    using Event = std::variant<QDMKeyboardPacket, QDMMouseInput, ReleaseAll>;
    using Lock = std::unique_lock<std::mutex>;

    bool isRunning() const;
    bool isOverridden() const;
    bool yields();
    void add(Event event);
    void awaitAll();
    std::size_t dropAndRelease();

    // These run on the input thread.
    void run();
    void injectAll(const std::deque<Event>& events);
    void inject(const Event& event);

    const CQDMTerminalInputHookHelper _hook{this};
    std::atomic<bool> _hasLocalPriority = true;
    std::atomic<bool> _isAltCmdSwapped = false;
    std::atomic<bool> _isRaw = false;

    // Used on the caller's thread: the accepted key presses without a release yet. A key is known by its kind
    // and its number, or its character.
    std::set<std::pair<int, int>> _keysDown;
    int _buttonsDown = 0;
    // Whether the customer's own input has stopped the technician's.
    bool _hasYielded = false;

    // Used on the input thread only.
    QDMInputDesktop _desktop;
    CQDMKbHost _keyboard;
    QDMMouseInjector _mouse;

    mutable std::mutex _mutex;
    std::condition_variable _change;
    State _state = State::Stopped;
    std::deque<Event> _events;
    bool _isInjecting = false;
    // Set by a release: the events that the input thread has already taken out are dropped, too.
    std::atomic<bool> _isInterrupted = false;
    CQDMThread _thread{"CQDMTerminalInputServer",
                       [](void* server) { static_cast<CQDMTerminalInputServer*>(server)->run(); }, this};
};
