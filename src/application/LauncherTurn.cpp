#include "application/LauncherTurn.h"

#include "common/Folders.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "system/ObjectOwner.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

// A prompt for an administrator's rights may stay open for ever.
constexpr DWORD longestWait = 60'000;

} // namespace

LauncherTurn::LauncherTurn(const std::vector<std::string>& arguments, helper::ApplicationType type) {
    if (type != helper::ApplicationType::Attended) return;
    const CommandLineParams params(arguments);
    if (params.hasValue(param::RegisteredProcess) || params.hasValue(param::starterpid)) return;
    const auto folder = text::toWide(util::getModuleDirectory().filename().string());
    _mutex.reset(CreateMutexW(nullptr, FALSE, (L"Global\\VeyradeskLauncher in " + folder).c_str()));
    if (!isForeignObject(_mutex.get())) WaitForSingleObject(_mutex.get(), longestWait);
}

// Where it is not ours, nothing happens.
LauncherTurn::~LauncherTurn() {
    ReleaseMutex(_mutex.get());
}

} // namespace common
