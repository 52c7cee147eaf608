#include "system/ElevatedStart.h"

#include "shellapi.h"
#include "text/Text.h"

namespace common::util {

bool startElevated(const std::filesystem::path& program, const std::wstring& arguments, ScopedHandle& process,
                   const std::wstring& directory) {
    const auto file = text::toWide(program.string());
    SHELLEXECUTEINFOW info{};
    info.cbSize = sizeof(info);
    info.fMask = SEE_MASK_NOCLOSEPROCESS;
    info.lpVerb = L"runas";
    info.lpFile = file.c_str();
    info.lpParameters = arguments.c_str();
    info.lpDirectory = directory.empty() ? nullptr : directory.c_str();
    info.nShow = SW_SHOWNORMAL;
    if (!ShellExecuteExW(&info)) return false;
    process.reset(info.hProcess);
    return true;
}

} // namespace common::util
