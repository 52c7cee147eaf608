#include "system/ApplicationLauncher.h"

#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "common/params/MainFile.h"
#include "common/params/WindowsParams.h"
#include "system/SignCertificate.h"
#include "system/UsersFolder.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace helper {

std::filesystem::path getApplicationPath(ApplicationType type) {
    const auto name = GetExecutableName(type);
    const auto path = (common::util::getModuleDirectory() / text::toUtf8(name)).lexically_normal();
    std::error_code unknown;
    return !name.empty() && std::filesystem::exists(path, unknown) ? path : std::filesystem::path();
}

std::wstring makeCommandLine(const std::filesystem::path& path, const std::vector<std::wstring>& arguments) {
    if (path.empty()) return {};
    std::vector<std::wstring> kept;
    for (const auto& argument : arguments) {
        if (!argument.empty()) {
            kept.push_back(argument);
        } else if (!kept.empty() && kept.back().front() == L'-') {
            kept.pop_back();
        }
    }
    auto line = L'"' + text::toWide(path.string()) + L'"';
    for (const auto& argument : kept) line += L' ' + text::quoted(argument);
    return line;
}

bool sendRequestLaunchApplication(DWORD sessionId, ApplicationType type,
                                  const std::vector<std::wstring>& arguments, LaunchMode mode,
                                  common::wts::StartedProcess& started) {
    common::Logger logger("sendRequestLaunchApplication");
    logger.info("Launch application: %s", toString(type));
    const auto path = getApplicationPath(type);
    if (path.empty()) {
        logger.error("Cannot get app to launch");
        return false;
    }
    const bool isTray =
        type == uiOf(ApplicationType::Unattended) || type == uiOf(ApplicationType::CustomerAttendedApp);
    if (isTray || type == ApplicationType::AttendedUi) {
        const auto folders = common::util::usersFoldersIn(
            common::util::getModuleDirectory(), mode == LaunchMode::Child
                                                    ? common::wts::GetServedUserName()
                                                    : common::wts::GetSessionDomainAndUserName(sessionId));
        if (common::util::createPrivateDirectory(folders.ofWindows) ||
            common::util::createPrivateDirectory(folders.ofService) ||
            !common::WindowsParams::write(folders.ofService,
                                          isTray ? common::agentFile : common::sessionFile))
            logger.warning("What the windows have to know can't be written");
    }
    const auto command = makeCommandLine(path, arguments);
    if (mode == LaunchMode::Child) return common::wts::RunProcess(command, started);
    if (!verifyApplicationCert(type)) return false;
    const auto* similar = mode == LaunchMode::SessionSystem ? L"winlogon.exe" : L"explorer.exe";
    return common::wts::RunProcessWithSimilarUser(sessionId, similar, path, command, started);
}

bool sendRequestKillApplication(ApplicationType type) {
    common::Logger("sendRequestKillApplication").info("Kill application: %s", toString(type));
    return common::wts::KillProcessesByPath(getApplicationPath(type));
}

bool verifyApplicationCert(ApplicationType type) {
    if (common::util::hasOwnSigner(getApplicationPath(type))) return true;
    common::Logger("verifyApplicationCert")
        .fatal("Not authorized application. Can not start %s.", toString(type));
    return false;
}

} // namespace helper
