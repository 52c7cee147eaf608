#include "system/SignedProgram.h"

#include "system/FileVersion.h"
#include "system/SignCertificate.h"
#include "text/Text.h"
#include "windows.h"

namespace common::util {

std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments,
                               const std::string& oldest) {
    constexpr ULONG_PTR lastError = 32;
    if (!hasOwnSigner(program)) return "it has another signer than this program";
    const auto version = getFileVersion(text::toWide(program.string()));
    if (isOlderVersion(version, oldest)) return "it is older than " + oldest + ": '" + version + "'";
    const auto result = reinterpret_cast<ULONG_PTR>(ShellExecuteW(
        nullptr, L"open", text::toWide(program.string()).c_str(), arguments.c_str(), nullptr, SW_SHOWNORMAL));
    return result > lastError ? std::string() : "ShellExecute error code: " + std::to_string(result);
}

} // namespace common::util
