#include "system/SignedProgram.h"

#include "system/FileVersion.h"
#include "system/ProgramStart.h"
#include "system/SignCertificate.h"
#include "text/Text.h"

namespace common::util {

std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments,
                               const std::string& oldest, ScopedHandle* process) {
    if (!hasOwnSigner(program)) return "it has another signer than this program";
    const auto version = getFileVersion(text::toWide(program.string()));
    if (isOlderVersion(version, oldest)) return "it is older than " + oldest + ": '" + version + "'";
    ScopedHandle started;
    if (openProgram(L"open", program, arguments, {}, SW_SHOWNORMAL, process ? *process : started)) return {};
    return "ShellExecute error code: " + std::to_string(GetLastError());
}

} // namespace common::util
