#include <chrono>
#include <cmath>
#include <map>

#include <catch2/catch.hpp>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "support/Built.h"
#include "support/ManualTaskQueue.h"
#include "support/TestMachine.h"
#include "system/ApplicationBundle.h"
#include "system/Commands.h"
#include "system/ProcessState.h"
#include "text/Text.h"

using namespace helper;

namespace {

class MapParams final : public common::IParams {
public:
    void lock() override {}
    void unlock() override {}
    AccessLevel accessLevel() const override { return AccessLevel::ReadWrite; }
    bool isRegistry() const override { return false; }
    std::string getValue(const std::string& key, const std::string& defaultValue) const override {
        const auto found = values.find(key);
        return found == values.end() ? defaultValue : found->second;
    }
    bool setValue(const std::string& key, const std::string& value, bool) override {
        values[key] = value;
        return true;
    }
    bool hasValue(const std::string& key) const override { return values.count(key) != 0; }
    bool removeValue(const std::string& key) override { return values.erase(key) != 0; }
    std::set<std::string> keys() const override { return {}; }
    std::string dump() const override { return {}; }

    std::map<std::string, std::string> values;
};

bool isElevated(DWORD processId) {
    const common::ScopedHandle process(OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, processId));
    common::ScopedHandle token;
    TOKEN_ELEVATION elevation{};
    DWORD size = 0;
    REQUIRE(OpenProcessToken(process.get(), TOKEN_QUERY, token.receive()));
    REQUIRE(GetTokenInformation(token.get(), TokenElevation, &elevation, sizeof(elevation), &size));
    return elevation.TokenIsElevated != 0;
}

bool isRunning(DWORD processId) {
    return common::util::isProcessRunning(processId) == common::util::ProcessState::Running;
}

std::wstring wide(const std::filesystem::path& path) {
    return text::toWide(path.string());
}

} // namespace

TEST_CASE("A command line keeps every value, and leaves out what has none together with its switch") {
    const std::filesystem::path path = "/our client/a.exe";
    CHECK(makeCommandLine(path, {}) == L"\"/our client/a.exe\"");
    CHECK(makeCommandLine({}, {L"a"}).empty());
    CHECK(makeCommandLine(path, {L"a", L"", L"c"}) == L"\"/our client/a.exe\" \"a\" \"c\"");
    CHECK(makeCommandLine(path, {L"-DeviceId", L"", L"-LogLevel", L"2"}) ==
          L"\"/our client/a.exe\" \"-LogLevel\" \"2\"");

    const std::vector<std::wstring> arguments{L"-Name", L"\"Anna\" \\", L"-Folder", L"C:\\new folder\\"};
    int count = 0;
    LPWSTR* const list = CommandLineToArgvW(makeCommandLine(path, arguments).c_str(), &count);
    REQUIRE(count == 5);
    CHECK(std::vector<std::wstring>(list + 1, list + count) == arguments);
    LocalFree(list);
}

TEST_CASE("Restarts are held back for 1, 2, 3, 5, 8 seconds and so on") {
    ComponentInfo component(ApplicationType::Attended);
    CHECK(component.isRestartDue());
    std::vector<long> delays;
    for (int i = 0; i < 21; ++i) {
        const auto before = ComponentInfo::Clock::now();
        component.delayNextStart();
        delays.push_back(std::lround(std::chrono::duration<double>(component.nextStart() - before).count()));
        CHECK_FALSE(component.isRestartDue());
    }
    CHECK(std::vector<long>(delays.begin(), delays.begin() + 6) == std::vector<long>{1, 2, 3, 5, 8, 13});
    CHECK(std::vector<long>(delays.end() - 4, delays.end()) == std::vector<long>{4181, 6765, 6765, 6765});
}

TEST_CASE("However often a process ends in order, the pause before the next one stays as it is") {
    ComponentInfo component(ApplicationType::Unattended);
    for (int signOut = 0; signOut < 9; ++signOut) {
        component.delayNextStart();
        CHECK(component.nextStart() - ComponentInfo::Clock::now() <= std::chrono::seconds(1));
        component.endedInOrder();
    }
}

TEST_CASE("In an installation, a bundle keeps one process of each kind in its session", "[.installed]") {
    const bool asService = GENERATE(false, true);
    MapParams params;
    params.values["Service"] = asService ? "1" : "0";
    ManualTaskQueue queue;
    const std::vector<std::wstring> arguments{L"100"};
    {
        ApplicationBundle bundle(params, ApplicationType::Attended, queue);
        CHECK(params.values["WtsRdpMode"] == "2");
        CHECK_FALSE(params.values["WtsStartingUsername"].empty());
        bundle.startMainComponent(arguments);
        const auto first = bundle.mainComponent().processId;
        CHECK(isRunning(first));
        CHECK(common::wts::FindProcessInSession(WTSGetActiveConsoleSessionId(), L"VeyradeskService.exe") ==
              first);
        CHECK(isElevated(first) == asService);

        // Too early for another one: what runs is ended, and nothing takes its place yet.
        bundle.startMainComponent(arguments);
        CHECK(bundle.mainComponent().processId == common::wts::noProcess);
        while (isRunning(first)) Sleep(5);
        while (!bundle.mainComponent().isRestartDue()) Sleep(20);
        bundle.startMainComponent(arguments);
        CHECK(isRunning(bundle.mainComponent().processId));
        bundle.killMainComponent();

        CHECK(bundle.startUiComponent());
        CHECK_FALSE(bundle.startUiComponent());
        bundle.killUiComponent();

        bundle.onIpcStateChanged("Attended", true);
        bundle.onIpcStateChanged("Attended", true);
        bundle.onIpcStateChanged("Unattended", true);
        CHECK(bundle.mainComponent().isConnected);
        CHECK_FALSE(bundle.uiComponent().isConnected);
    }
    queue.advance(60'000);
    CHECK_FALSE(queue.hasTasks());
}

TEST_CASE("In an installation, a component that runs well begins anew with its delays", "[.installed]") {
    MapParams params;
    ManualTaskQueue queue;
    ApplicationBundle bundle(params, ApplicationType::Attended, queue);
    // Returns for how many seconds the next start is held back.
    const auto start = [&] {
        while (!bundle.mainComponent().isRestartDue()) Sleep(10);
        bundle.startMainComponent({L"100"});
        return std::lround(
            std::chrono::duration<double>(bundle.mainComponent().nextStart() - ComponentInfo::Clock::now())
                .count());
    };
    const auto crash = [&] {
        common::wts::KillProcessAsync(bundle.mainComponent().processId);
        while (isRunning(bundle.mainComponent().processId)) Sleep(5);
    };

    CHECK(start() == 1);
    crash();
    queue.advance(60'000);
    CHECK(start() == 2);
    queue.advance(59'000);
    crash();
    queue.advance(1'000);
    CHECK(start() == 3);
    queue.advance(60'000);
    crash();
    CHECK(start() == 1);
    crash();
    CHECK(start() == 2);
    // Its file is replaced next.
    crash();
}

TEST_CASE("In an installation, a program that our signer has not signed is not started for a user",
          "[.strange]") {
    CHECK_FALSE(getApplicationPath(ApplicationType::Attended).empty());
    CHECK_FALSE(verifyApplicationCert(ApplicationType::Attended));
    CHECK(verifyApplicationCert(ApplicationType::AttendedUi));
    common::wts::StartedProcess started;
    CHECK_FALSE(sendRequestLaunchApplication(WTSGetActiveConsoleSessionId(), ApplicationType::Attended, {},
                                             LaunchMode::SessionUser, started));
    CHECK(started.processId == common::wts::noProcess);
}

// A program starts only what lies beside it, and as a service only what the same signer has signed.
TEST_CASE("A bundle works in an installation, from which a strange program is never started for a user") {
    const TestMachine machine;
    const std::filesystem::path signer = built("authority/signer");
    const auto install = [&](const std::filesystem::path& program, const std::wstring& name) {
        const auto file = machine.folder() / name;
        std::filesystem::copy_file(program, file, std::filesystem::copy_options::overwrite_existing);
        return file;
    };
    const auto sign = [&](const std::filesystem::path& file) {
        return common::util::executeCommand(
            makeCommandLine(built("tools/sign-program"),
                            {wide(file), wide(signer) + L".crt", wide(signer) + L".key"}),
            std::chrono::minutes(1));
    };
    const auto test = install(common::util::getModulePath(), L"Test.exe");
    REQUIRE(sign(test));
    REQUIRE(sign(install("/bin/sleep", GetExecutableName(ApplicationType::Attended))));
    REQUIRE(sign(install("/bin/true", GetExecutableName(ApplicationType::AttendedUi))));
    CHECK(common::util::executeCommand(makeCommandLine(test, {L"[.installed]"}), std::chrono::minutes(1)));

    install("/bin/sleep", GetExecutableName(ApplicationType::Attended));
    CHECK(common::util::executeCommand(makeCommandLine(test, {L"[.strange]"}), std::chrono::minutes(1)));
}

TEST_CASE("The kinds of process have their names and files") {
    CHECK(std::string(toString(ApplicationType::UnattendedUpdater)) == "UnattendedUpdater");
    CHECK(toString(static_cast<ApplicationType>(14)) == nullptr);
    CHECK(toString(static_cast<ApplicationType>(-1)) == nullptr);
    CHECK(toApplicationType("RemoteControl") == ApplicationType::RemoteControl);
    for (const auto* unknown : {"attended", "UnattendedUpdater", "None", "MAX", ""}) {
        CHECK(toApplicationType(unknown) == ApplicationType::None);
    }
    CHECK(GetApplicationName(ApplicationType::LoggerProcess).empty());
    CHECK(GetExecutableName(ApplicationType::LoggerProcess) == L"VeyradeskLoggerProcess.exe");
    CHECK(GetApplicationName(ApplicationType::RemoteControl) == L"VeyradeskRemoteControl.exe");
    CHECK(GetExecutableName(ApplicationType::RemoteControl).empty());
}
