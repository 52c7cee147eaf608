#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <future>
#include <utility>
#include <vector>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "screen/input/InputHook.h"
#include "session/SignFile.h"
#include "system/Users.h"

namespace solvane::service {

// A screen that credentials have opened for a technician, while its user was away. It is closed as soon as
// nobody keeps it open any more, however the session has ended, or a process. Whoever opens it themselves has
// it back.
//
// Lives on the main thread; in an agent from one session to the next.
class LentScreen {
public:
    using Change = common::SessionChangeEvent;
    using State = common::util::WindowStationState;
    struct Listener {
        // Whether it was this client that has opened or closed the screen.
        std::function<void(Change, bool isOurs)> onChange;
        std::function<void()> onClosing;
        // It has been locked, or its user signed out.
        std::function<void(State)> onRestored;
    };

    // The queue must outlive the object. The file tells the next process.
    LentScreen(common::ITaskQueue& queue, const std::filesystem::path& mark);
    ~LentScreen() { finish(); }

    static std::filesystem::path markFile();
    void setListener(Listener listener) { _listener = std::move(listener); }

    // Credentials are on their way to the logon screen. Tells when that was.
    std::uint64_t lend();
    // They were for nothing. Not where others are on their way, too: those may be why they failed.
    bool cancel();
    bool isLent() const { return _since != 0; }
    // Who has touched the computer since can be asked.
    bool isTouched() const { return _hand.GetLastLocalTick() > _since; }
    bool isWaitingSince(std::uint64_t start) const { return _since == start && !_isOpen; }
    // From now on, and not until nobody sees it any more.
    void keepOpen(std::chrono::seconds time);
    // For good, also one that is about to open.
    void close();
    // There may be no next process, nor a program that could still close it: waits for a sign-in that nobody
    // wants any more.
    void finish();
    // Whoever is signed in there, though the screen is locked by now.
    void signOut() { restore(State::Logon); }

private:
    bool isOpening() const;
    void heed(Change change);
    void giveBack();
    void follow();
    // Every second, while there is something to do.
    bool watch();
    void restore(State state);
    void begin(State state);
    bool useTools(State state);

    common::ITaskQueue& _queue;
    const SignFile _mark;
    // Whose matter this is.
    common::Logger _logger{"LoginController"};
    const CQDMTerminalInputHookHelper _hand{this};
    Listener _listener;
    // As GetTickCount64 was when it was lent; 0 while it is its user's.
    std::uint64_t _since;
    bool _isOpen = false;
    // Credentials were on their way already when the last ones left.
    bool _isSecond = false;
    bool _isUnwanted = false;
    // Its next lock is the client's.
    bool _isLocking = false;
    // In seconds.
    int _left = 0;
    bool _isFollowed = false;
    boost::signals2::scoped_connection _changes;
    // Whoever destroys the object waits for them.
    std::vector<std::pair<State, std::future<bool>>> _jobs;
};

} // namespace solvane::service
