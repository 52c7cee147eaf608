#include "component-test/ComponentTest.h"

#include <future>
#include <sstream>

#include "common/Folders.h"
#include "common/params/JsonFileParams.h"
#include "common/params/Parameters.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "component-test/ComponentTestHelper.h"
#include "surroundings/Surroundings.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/Random.h"
#include "text/Text.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace componenttest {
namespace {

constexpr std::string_view syncPrefix = "Sync:";

std::mutex creation;
std::unique_ptr<ComponentTest>& current() {
    static std::unique_ptr<ComponentTest> test;
    return test;
}

// Which processes of a type are running: the main process, its windows, and the process checker.
struct ComponentStatus {
    bool main = false;
    bool ui = false;
    bool processChecker = false;

    static ComponentStatus of(helper::ApplicationType type) {
        ComponentStatus status;
        status.processChecker = ComponentTest::isComponentRunning(helper::ApplicationType::ProcessChecker);
        status.main = ComponentTest::isComponentRunning(type);
        status.ui = ComponentTest::isComponentRunning(helper::uiOf(type));
        return status;
    }
    bool isEach(bool running) const { return main == running && ui == running && processChecker == running; }
    std::string toString() const {
        std::ostringstream out;
        out << "Main component: " << main << "\nUi component " << ui
            << "\nProcesschecker: " << processChecker;
        return out.str();
    }
};

bool waitFor(helper::ApplicationType type, bool running, std::chrono::seconds timeout) {
    common::Logger logger("ComponentTest");
    ComponentStatus status;
    const auto isReached = [&] {
        status = ComponentStatus::of(type);
        if (status.isEach(running)) return true;
        logger.trace("%s", status.toString().c_str());
        return false;
    };
    if (ComponentTestHelper::checkWithTimeout(isReached, timeout)) {
        logger.info("Every process %s!", running ? "is running" : "was stopped");
        return true;
    }
    logger.error("Not every component %s after timeout reached:\n %s", running ? "running" : "stopped",
                 status.toString().c_str());
    return false;
}

} // namespace

ComponentTest& ComponentTest::instance() {
    const std::lock_guard lock(creation);
    if (!current()) current().reset(new ComponentTest);
    return *current();
}

void ComponentTest::remove() {
    const std::lock_guard lock(creation);
    current() = nullptr;
}

ComponentTest::ComponentTest()
    : _scheduler(common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms)),
      _queue(_scheduler->createTaskQueue("ComponentTest")),
      _parameterSource(std::make_unique<common::JsonFileParams>(L"component-test.json",
                                                                common::IParams::AccessLevel::ReadOnly)) {
    if (!_parameterSource->hasValue(param::TestBackend) ||
        !_parameterSource->hasValue(param::InstallationId)) {
        _logger.fatal(
            "Component test started without proper bootstrapping. component-test.json has to name the "
            "TestBackend and an InstallationId.");
        return;
    }
    try {
        wire();
    } catch (const std::exception& error) {
        forgetComponents();
        _logger.fatal("Component test started without proper bootstrapping. %s", error.what());
    }
}

ComponentTest::~ComponentTest() {
    _servers = nullptr;
    _queue->finish([] {}, true);
    forgetComponents();
    _ipcController = nullptr;
    if (_checkpoints) _checkpoints->clearMessageHandler();
}

void ComponentTest::forgetComponents() {
    _attended = nullptr;
    _unattended = nullptr;
    _caa = nullptr;
}

void ComponentTest::wire() {
    const auto installation = _parameterSource->getValue(param::InstallationId);
    _platform =
        std::make_unique<QtCorePlatform>(_scheduler.get(), nullptr, common::util::getModulePath().string());
    _checkpoints =
        _platform->createLocalSocketServer("ComponentTestCheckpoints_" + installation, helper::checkFor());
    _checkpoints->setMessageHandler([this](const std::string& text) { onMessage(text); });
    _ipcController = surroundings::createLinks(helper::toString(Kind::ComponentTest), *_parameterSource,
                                               *_scheduler, _platform.get());
    _servers = std::make_unique<Servers>(
        _parameterSource->getValue(param::TestBackend),
        [this](const rapidjson::Value& event) { onEvent(event); }, [this] { abandon(); });
    _attended = std::make_unique<AttendedComponent>(
        *_ipcController, [this](const auto& work) { onMainThread(work); }, [this] { record(); },
        [this] { return playUser("journal"); });
    const auto makeAgent = [this](Kind type) {
        return std::make_unique<UnattendedComponent>(
            type, *_ipcController, [this](const auto& work) { onMainThread(work); }, *_servers);
    };
    _unattended = makeAgent(Kind::Unattended);
    _caa = makeAgent(Kind::CustomerAttendedApp);
    _ipcController->start();
}

// The session may have ended meanwhile. A test that needs the recording waits for it.
void ComponentTest::record() try {
    _servers->tell("record " + std::to_string(_session) + " on");
} catch (const std::exception& error) {
    _logger.warning("The session is not recorded. %s", error.what());
}

// The program that has started the test has ended. No process of the client may stay behind.
void ComponentTest::abandon() {
    _logger.fatal("The servers are gone, and with them the test.");
    common::Logger::flush();
    namespace services = common::serviceutils;
    for (const auto kind : {Kind::Attended, Kind::Unattended, Kind::CustomerAttendedApp})
        services::stopAndDeleteService(services::getServiceName(kind, _testParams.get(), false));
    for (const auto kind :
         {Kind::ProcessChecker, Kind::Attended, Kind::AttendedUi, Kind::Unattended, Kind::UnattendedUi,
          Kind::CustomerAttendedApp, Kind::CustomerAttendedAppUi, Kind::LoggerProcess})
        common::wts::KillProcessesByPath(common::util::getModuleDirectory() /
                                         text::toUtf8(helper::GetExecutableName(kind)));
    TerminateProcess(GetCurrentProcess(), 1);
}

template <typename Component>
Component& ComponentTest::existing(const std::unique_ptr<Component>& component) {
    if (!component) throw std::runtime_error("The component test has nothing to test with.");
    return *component;
}

AttendedComponent& ComponentTest::getAttended() {
    return existing(_attended);
}
UnattendedComponent& ComponentTest::getUnattended() {
    return existing(_unattended);
}
UnattendedComponent& ComponentTest::getCaa() {
    return existing(_caa);
}

void ComponentTest::run() {
    do {
        // The end of a session also ends the main loop of this program, but the test goes on.
        _scheduler->run();
    } while (!_isEnding);
}

void ComponentTest::stop() {
    _logger.debug("Stopping IPC and Scheduler...");
    // Also works before the loop has begun.
    _queue->push([this] {
        _isEnding = true;
        if (_ipcController) _ipcController->stop();
        _scheduler->stop();
    });
}

void ComponentTest::onMainThread(const std::function<void()>& work) {
    std::promise<void> done;
    _queue->push([&] {
        work();
        done.set_value();
    });
    done.get_future().wait();
}

void ComponentTest::onMessage(const std::string& text) {
    _logger.info("LocalSocket message arrived: %s", text.c_str());
    if (text.compare(0, syncPrefix.size(), syncPrefix) != 0) return;
    const std::lock_guard lock(_mutex);
    if (_expectedCheckpoints.count(text) == 0) {
        _logger.debug("Synchronization point message %s not used in this test, letting process continue",
                      text.c_str());
        return _checkpoints->writeData(std::string(syncPrefix) + "Continue");
    }
    _logger.debug("Process reached synchronization point: %s", text.c_str());
    _reachedCheckpoints.insert(text);
}

// Example: {"event":"customer","session":1,"message":{...}}
void ComponentTest::onEvent(const rapidjson::Value& event) {
    if (auto* const agent = _agent.load()) {
        agent->onServersEvent(event);
        // The servers open the session of an agent.
        if (event.HasMember("session") && event["session"].IsInt()) _session = event["session"].GetInt();
    }
    const auto name = event.FindMember("event"), session = event.FindMember("session");
    const auto message = event.FindMember("message"), end = event.MemberEnd();
    if (name == end || name->value != "customer" || session == end || session->value != _session.load())
        return;
    if (message != end && _attended) _attended->onClientMessage(message->value);
}

std::string ComponentTest::playUser(const std::string& command) const {
    return _servers->tell("machine " + command);
}

void ComponentTest::openSession(const std::string& pinCode) const {
    _servers->tell("open " + pinCode);
}

void ComponentTest::say(const std::string& line) const {
    _servers->tell("happen " + std::to_string(_session) +
                   R"( ChatMessageReceived {"source":"Technician","sender_name":"Alex","text":")" + line +
                   "\"}");
}

// -- Preparation

void ComponentTest::prepareTest(Kind type) {
    _logger.debug("Preparing test for %s...", helper::toString(type));
    cleanUp();
    ComponentTestHelper::prepareUpdateDirectory();
    writeTestParameters(type);
    switch (type) {
        case Kind::Attended:
            return;
        case Kind::Unattended:
        case Kind::UnattendedUpdater:
            _agent = _unattended.get();
            break;
        case Kind::CustomerAttendedApp:
            _agent = _caa.get();
            break;
        default:
            BOOST_ASSERT_MSG(false, "Please use a valid application type in tests.");
            break;
    }
}

void ComponentTest::cleanUp() {
    for (const auto* name : {"params.json", "mandatory.json", "pc.json", "unattended.json"}) fs::remove(name);
    std::error_code error;
    for (const auto& file : fs::directory_iterator(common::util::getAppDataFolder() / "ipc", error)) {
        if (file.path().filename().string().find("ComponentTest") == std::string::npos)
            fs::remove_all(file, error);
    }
    removeLeftovers();
    _agent = nullptr;
    _attended->resetState(false);
    _attended->resetIpcState();
    for (auto* const agent : {_unattended.get(), _caa.get()}) agent->resetState(true);
    const std::lock_guard lock(_mutex);
    _reachedCheckpoints.clear();
    _expectedCheckpoints.clear();
}

void ComponentTest::removeLeftovers() {
    const auto folder = common::util::getModuleDirectory();
    const bool isFirst = _baseline.empty();
    const std::set<fs::path> kept{"appdata", "received-logs.log", "sent-logs.log"};
    std::error_code ignored;
    // An earlier run that was interrupted may have left these. They would look like a successful update.
    for (const auto* const trace : {"updateTest.txt", "downloads"}) fs::remove_all(folder / trace, ignored);
    for (const auto& file : fs::directory_iterator(folder)) {
        const auto name = file.path().filename();
        if (isFirst) {
            _baseline.insert(name);
        } else if (_baseline.count(name) + kept.count(name) == 0) {
            fs::remove_all(file, ignored);
        }
    }
}

void ComponentTest::writeTestParameters(Kind type) {
    const bool isAttended = type == Kind::Attended;
    _testParamsFile = isAttended ? L"params.json" : L"unattended.json";
    const auto servers = "https://" + _servers->address();
    // The servers only accept sessions that they know.
    std::istringstream session(_servers->tell("open"));
    std::string word, number, id;
    while (session >> word) {
        if (word == "session") session >> number;
        if (word == "ID") session >> id;
    }
    _session = std::stoi(number);

    fs::copy_file("component-test.json", text::toUtf8(_testParamsFile), fs::copy_options::overwrite_existing);
    auto& params = readTestParameters();
    params.setValue(param::CompanyId, common::util::generateRandomString(19));
    params.setValue(param::SessionId, id);
    params.setValue(param::WebsocketUrl, "wss://" + _servers->address() + "/session");
    params.setValue(param::MonitoringUrl, servers);
    params.setValue(param::BaseUrl, servers);
    params.setValue(param::WebsiteUrl, servers);
    params.setValue(param::NoDel, "1");
    params.setValue(param::LogLevel, "1");
    if (!isAttended) params.setValue(param::regsvc, "1");
    if (type == Kind::CustomerAttendedApp) params.setValue(param::Offline, "1");
}

common::IParams& ComponentTest::readTestParameters() {
    _testParams = std::make_unique<common::Params>();
    _testParams->addLayer(
        std::make_unique<common::JsonFileParams>(_testParamsFile, common::IParams::AccessLevel::ReadWrite),
        2);
    return *_testParams;
}

void ComponentTest::startApplication(Kind type) {
    _logger.debug("Starting %s application...", helper::toString(type));
    _attended->connect();
    if (type != Kind::Attended || _attended->isElevated()) {
        namespace services = common::serviceutils;
        services::startService(services::getServiceName(type, _testParams.get(), false));
        return;
    }
    const auto parameters = L" -Rebooted -ApplicationType " + std::to_wstring(static_cast<int>(type));
    ComponentTestHelper::startProcess(helper::GetApplicationName(Kind::ProcessChecker), parameters,
                                      text::toWide(common::util::getModuleDirectory().generic_string()),
                                      true);
}

// -- The processes

bool ComponentTest::isComponentRunning(Kind type) {
    return common::wts::FindProcessByName(helper::GetApplicationName(type)) != common::wts::noProcess;
}

bool ComponentTest::isApplicationLogging(Kind type) {
    const bool isAttended = type == Kind::Attended;
    const auto isThere = [](const std::string& component) {
        return fs::exists(common::util::getAppDataFolder() / ("Veyradesk" + component + ".log"));
    };
    const bool main = isThere(isAttended ? "Service" : helper::toString(type));
    const bool ui = isThere(isAttended ? "Ui" : helper::toString(helper::uiOf(type)));
    const bool processChecker = isThere(helper::toString(Kind::ProcessChecker));
    common::Logger("ComponentTest")
        .debug("isMainComponentLogging:%d isUiComponentLogging:%d isPcComponentLogging:%d", main, ui,
               processChecker);
    return main && ui && processChecker;
}

bool ComponentTest::checkIfApplicationRunningWithTimeout(Kind type, std::chrono::seconds timeout) {
    return waitFor(type, true, timeout);
}

bool ComponentTest::checkIfApplicationStoppedWithTimeout(Kind type, std::chrono::seconds timeout) {
    common::Logger("ComponentTest").trace("checkIfApplicationStoppedWithTimeout");
    return waitFor(type, false, timeout);
}

} // namespace componenttest
