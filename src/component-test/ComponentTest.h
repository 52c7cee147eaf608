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

// Runs the client's processes of the folder in which it lies itself, and the test cases against them. The
// main thread belongs to the links; everything else happens on the thread of the tests.
class ComponentTest final {
public:
    using Kind = helper::ApplicationType;

    static ComponentTest& instance();
    // When nobody uses it any more.
    static void remove();
    ~ComponentTest();

    // Until stop().
    void run();
    void stop();

    // A process has reached a point of which the tests may want to know: "Sync:" and its name. It waits there
    // for a test that expects it, and otherwise goes on.
    void onMessage(const std::string& text);

    // Throws when there is nothing to test with.
    AttendedComponent& getAttended();
    UnattendedComponent& getUnattended();
    // The agent without a link to the servers.
    UnattendedComponent& getCaa();

    // Brings the folder back to what it was, and writes the parameters for a process of this kind.
    void prepareTest(Kind type);
    // That process's parameters as they stand in its file, into which it writes too.
    common::IParams& readTestParameters();
    // As after a restart of the computer.
    void startApplication(Kind type);
    // What the person at the computer does, in the words of the machine's own command.
    std::string playUser(const std::string& command) const;
    // At the servers, for whoever has the key.
    void openSession(const std::string& pinCode) const;
    // A line of the technician's in the chat.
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
    // Of the last two, the one that the test is about.
    std::atomic<UnattendedComponent*> _agent = nullptr;
    std::wstring _testParamsFile;
    std::unique_ptr<common::Params> _testParams;
    // What was in the folder before the first test.
    std::set<std::filesystem::path> _baseline;
    // At the servers.
    std::atomic<int> _session = 0;
    std::unique_ptr<Servers> _servers;
};

} // namespace componenttest
