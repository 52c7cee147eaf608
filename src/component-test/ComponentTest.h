#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <unordered_set>

#include "common/logging/Logger.h"
#include "common/params/Params.h"
#include "common/tasks/ITaskScheduler.h"
#include "component-test/AttendedComponent.h"
#include "component-test/Servers.h"
#include "component-test/UnattendedComponent.h"
#include "qt-platform/QtCorePlatform.h"

namespace componenttest {

// Runs the client's processes from its own folder, and the test cases against them. The main thread handles
// the connections. The tests run on another thread.
class ComponentTest final {
public:
    using Kind = helper::ApplicationType;

    static ComponentTest& instance();
    // Call this when no test uses the instance any more.
    static void remove();
    ~ComponentTest();

    // Returns after stop().
    void run();
    void stop();

    // Handles a message with which a process reports that it has reached a point: "Sync:" and a name. If a
    // test expects it, the process waits there for the test. Otherwise it goes on at once.
    void onMessage(const std::string& text);

    // Throws when no session was prepared.
    AttendedComponent& getAttended();
    UnattendedComponent& getUnattended();
    // The agent without a connection to the servers.
    UnattendedComponent& getCaa();

    // Restores the folder, and writes the parameters for a process of this kind.
    void prepareTest(Kind type);
    // The parameters from the file of that process, which also writes there.
    common::IParams& readTestParameters();
    // Starts the application as after a restart of the computer.
    void startApplication(Kind type);
    // Plays the person at the computer, with a command of `machine`.
    std::string playUser(const std::string& command) const;
    // Opens a session with this key at the servers.
    void openSession(const std::string& pinCode) const;
    // The technician writes a line in the chat.
    void say(const std::string& line) const;

    static bool isComponentRunning(Kind type);
    static bool isApplicationLogging(Kind type);
    static bool checkIfApplicationRunningWithTimeout(Kind type,
                                                     std::chrono::seconds timeout = std::chrono::seconds(20));
    static bool checkIfApplicationStoppedWithTimeout(Kind type,
                                                     std::chrono::seconds timeout = std::chrono::seconds(20));

private:
    ComponentTest();

    void wire();
    void forgetComponents();
    template <typename Component>
    static Component& existing(const std::unique_ptr<Component>& component);
    void onMainThread(const std::function<void()>& work);
    void record();
    void abandon();
    void onEvent(const rapidjson::Value& event);

    void cleanUp();
    void removeLeftovers();
    void writeTestParameters(Kind type);

    mutable common::Logger _logger{"ComponentTest"};
    bool _isEnding = false;
    std::mutex _mutex;
    std::unordered_set<std::string> _reachedCheckpoints;
    std::unordered_set<std::string> _expectedCheckpoints;

    const std::shared_ptr<common::ITaskScheduler> _scheduler;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<common::IParams> _parameterSource;
    std::unique_ptr<QtCorePlatform> _platform;
    QtOwned<ILocalSocketServer> _checkpoints;
    std::unique_ptr<interprocess::IIpcController> _ipcController;
    std::unique_ptr<AttendedComponent> _attended;
    std::unique_ptr<UnattendedComponent> _unattended;
    std::unique_ptr<UnattendedComponent> _caa;
    // The agent that is being tested, with or without a connection to the servers.
    std::atomic<UnattendedComponent*> _agent = nullptr;
    std::wstring _testParamsFile;
    std::unique_ptr<common::Params> _testParams;
    // The files of the folder before the first test.
    std::set<std::filesystem::path> _baseline;
    // The number of the session at the servers.
    std::atomic<int> _session = 0;
    std::unique_ptr<Servers> _servers;
};

} // namespace componenttest
