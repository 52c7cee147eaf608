// VeyradeskTools32.exe: does for the client's service what can't be done from the service's own session. It
// returns 0 when that is done.

#include <cstdio>
#include <memory>

#include <openssl/crypto.h>

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/params/CommandLineParams.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "system/AutologonCredentials.h"
#include "system/CtrlAltDelSender.h"
#include "system/ProgramStart.h"
#include "system/SystemInformation.h"
#include "system/Users.h"
#include "text/Text.h"

namespace {

// The credential provider signs the user in with this password, or unlocks the screen.
bool injectCredentials(common::Params& params) {
    auto computer = std::make_unique<common::ComputerParams>();
    computer->setValue(param::HostId, common::computeHostId());
    params.addLayer(std::move(computer), 0);
    const auto store = common::createSafeStore(params);
    const auto stored = common::AutologonCredentials(*store).all();
    if (stored.empty()) return false;
    std::wstring domain, user;
    common::util::splitUserName(text::toUtf8(stored.front().user), domain, user);

    const auto provider = common::util::getModuleDirectory() / "VeyradeskUnlock32.dll";
    const auto module = common::util::loadModule(provider);
    using SubmitCredentials = DWORD(LPCWSTR domain, LPCWSTR user, LPCWSTR password);
    auto* const submit =
        module ? reinterpret_cast<SubmitCredentials*>(GetProcAddress(module, "SubmitCredentials")) : nullptr;
    return submit && submit(domain.c_str(), user.c_str(), stored.front().password.c_str()) == ERROR_SUCCESS;
}

} // namespace

int main() try {
    // OpenSSL's configuration file can name libraries to load, and a standard user may be able to write it.
    OPENSSL_init_crypto(OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
    common::Params params;
    params.addLayer(common::CommandLineParams::create(common::util::getCommandLineArguments()), 1);
    if (params.hasValue(param::CtrlAltDel)) {
        common::CtrlAltDelSender().send();
        return 0;
    }
    if (params.hasValue(param::InjectCredentials)) return injectCredentials(params) ? 0 : 1;
    if (params.hasValue(param::Lock)) return LockWorkStation() ? 0 : 1;
    if (params.hasValue(param::Logoff)) return ExitWindowsEx(EWX_LOGOFF, 0) ? 0 : 1;
    std::fputs(
        "usage: VeyradeskTools32.exe -CtrlAltDel | -InjectCredentials -Encrypted TEXT -Salt TEXT |"
        " -Lock | -Logoff\n",
        stderr);
    return 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
