#include "system/SignedProgram.h"

#include "system/ProgramStart.h"
#include "system/SignCertificate.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"

namespace common::util {

std::string faultOf(const std::filesystem::path& program) {
    // The servers choose the name, and Windows decides by its end how to run the file. As a script, it would
    // run text that the signature does not cover.
    if (!equalsIgnoringCase(program.extension().string(), ".exe"))
        return "it is called no program: " + program.filename().string();
    return hasOwnSigner(program) ? std::string() : "it has another signer than this program";
}

std::string startSignedProgram(const std::filesystem::path& program, const std::wstring& arguments,
                               ScopedHandle* process) {
    if (auto fault = faultOf(program); !fault.empty()) return fault;
    ScopedHandle started;
    if (openProgram(L"open", program, arguments, {}, SW_SHOWNORMAL, process ? *process : started)) return {};
    return "ShellExecute error code: " + std::to_string(GetLastError());
}

bool openToAll(const std::filesystem::path& program) {
    {
        const ScopedHandle file(CreateFileW(text::toWide(program.string()).c_str(), GENERIC_WRITE,
                                            FILE_SHARE_READ, nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL,
                                            nullptr));
        if (!file.isValid() || !FlushFileBuffers(file.get())) return false;
    }
    using std::filesystem::perms;
    std::error_code error;
    std::filesystem::permissions(
        program,
        perms::owner_all | perms::group_read | perms::group_exec | perms::others_read | perms::others_exec,
        error);
    return !error;
}

} // namespace common::util
