#include "component-test/ComponentTestHelper.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <optional>
#include <stdexcept>
#include <thread>

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "system/ProgramStart.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using helper::ApplicationType;

namespace ComponentTestHelper {
namespace {

constexpr auto period = 100ms;
#ifdef __SANITIZE_ADDRESS__
// With sanitizers, the client is slower and its updates are twenty times as large.
constexpr int slowness = 4;
#else
constexpr int slowness = 1;
#endif
constexpr auto restartTool = L"rmlogotest.exe";
constexpr auto updater = "unattended-updater.exe";

std::optional<std::string> contents(const char* file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(in), {});
}

} // namespace

bool checkWithTimeout(const std::function<bool()>& condition, std::chrono::seconds timeout) {
    for (auto elapsed = 0ms; elapsed <= slowness * timeout; elapsed += period) {
        if (condition()) return true;
        std::this_thread::sleep_for(period);
    }
    return false;
}

void pause(int seconds) {
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
}

std::uint32_t startProcess(const std::wstring& file, const std::wstring& parameters,
                           const std::wstring& folder, bool isElevated) {
    common::Logger logger("ComponentTestHelper");
    const auto program = fs::path(text::toUtf8(folder)) / text::toUtf8(file);
    common::ScopedHandle process;
    if (!common::util::openProgram(isElevated ? L"runas" : nullptr, program, parameters, folder,
                                   SW_SHOWNORMAL, process) ||
        !process.isValid())
        return 0;
    const auto id = GetProcessId(process.get());
    logger.info("Process (%s) successfully started with %d id and %s parameters.", text::toUtf8(file).c_str(),
                id, text::toUtf8(parameters).c_str());
    return id;
}

void simulateReboot(ApplicationType type, bool isService) {
    common::Logger logger("ComponentTestHelper");
    logger.debug("Simulating reboot on %s application in %s mode.", helper::toString(type),
                 isService ? "service" : "user");
    std::vector<ApplicationType> components{ApplicationType::ProcessChecker};
    if (!isService) components.insert(components.begin(), {type, uiOf(type)});
    const auto processOf = [](ApplicationType component) {
        return common::wts::FindProcessByName(helper::GetApplicationName(component));
    };
    // Find all processes before the first one ends: its end may also end others.
    std::vector<DWORD> processes(components.size());
    std::transform(components.begin(), components.end(), processes.begin(), processOf);
    const auto folder = text::toWide(common::util::getSystemDirectory().string());
    for (const auto id : processes) {
        if (id == common::wts::noProcess || startProcess(restartTool, std::to_wstring(id), folder, true) == 0)
            throw std::runtime_error("The restart of a process could not be played.");
    }
    const auto haveEnded = [&] {
        return std::equal(components.begin(), components.end(), processes.begin(),
                          [&](auto component, DWORD id) { return processOf(component) != id; });
    };
    if (!checkWithTimeout(haveEnded)) throw std::runtime_error("A process outlives a restart.");
}

void killUnattendedUpdater() {
    const auto id =
        common::wts::FindProcessByName(helper::GetApplicationName(ApplicationType::UnattendedUpdater));
    if (id != common::wts::noProcess) common::wts::KillProcessAsync(id);
}

void prepareUpdateDirectory() {
    common::Logger logger("ComponentTestHelper");
    const auto folder = common::util::getModuleDirectory();
    if (!fs::exists(folder / updater)) return;
    std::error_code error;
    fs::create_directory(folder / "updater", folder, error);
    if (error) logger.info("Could not create update directory. Error Message: %s", error.message().c_str());
    fs::copy_file(folder / updater, folder / "updater" / updater, fs::copy_options::overwrite_existing,
                  error);
    if (error)
        logger.warning("Could not copy a file to session folder. Error Message: %s", error.message().c_str());
}

void compareSentAndReceivedLogs() {
    common::Logger logger("ComponentTestHelper");
    const auto sent = contents("sent-logs.log");
    if (!sent) return logger.warning("Could not open sent logs.");
    const auto received = contents("received-logs.log");
    if (!received) return logger.warning("Could not open received logs.");
    if (*sent == *received) return;
    logger.warning("Sent and received logs differ. Sent size: %d, received size: %d.",
                   static_cast<int>(sent->size()), static_cast<int>(received->size()));
}

} // namespace ComponentTestHelper
