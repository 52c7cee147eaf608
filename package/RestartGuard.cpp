#include "RestartGuard.h"

#include <stdexcept>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace package {
namespace {

// Where there is no service, nothing is left to start.
DWORD stateOf(const std::wstring& serviceName) {
    const auto service = common::serviceutils::FindService(serviceName);
    SERVICE_STATUS status{};
    return service && QueryServiceStatus(service.get(), &status) ? status.dwCurrentState : SERVICE_RUNNING;
}

} // namespace

void startGuard(const std::wstring& serviceName, const std::filesystem::path& folder) {
    const auto quoted = [](const std::filesystem::path& path) {
        return text::quoted(text::toWide(path.string()));
    };
    common::wts::StartedProcess guard;
    if (!common::wts::RunProcess(quoted(common::util::getModulePath()) + L" -serviceId " +
                                     text::quoted(serviceName) + L" -wd " + quoted(folder) + L" -guards " +
                                     std::to_wstring(GetCurrentProcessId()),
                                 guard))
        throw std::runtime_error("Nobody would start the service again if this update were killed");
}

void standGuard(const std::wstring& serviceName, const std::filesystem::path& folder, DWORD update) {
    constexpr int polls = 240;
    if (const common::ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, update)); process.isValid())
        WaitForSingleObject(process.get(), INFINITE);
    // It may be on its way down still.
    for (int i = 0; i < polls && stateOf(serviceName) == SERVICE_STOP_PENDING; ++i) Sleep(500);
    if (stateOf(serviceName) != SERVICE_STOPPED) return;
    common::Logger("Update").warning("The update was ended too early, the service is started in its place");
    common::serviceutils::forceKillServiceProcesses(folder);
    common::serviceutils::startService(serviceName);
}

} // namespace package
