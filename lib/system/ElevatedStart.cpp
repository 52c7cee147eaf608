#include "system/ElevatedStart.h"

#include "system/ProgramStart.h"

namespace common::util {

bool startElevated(const std::filesystem::path& program, const std::wstring& arguments, ScopedHandle& process,
                   const std::wstring& directory) {
    return openProgram(L"runas", program, arguments, directory, SW_SHOWNORMAL, process);
}

} // namespace common::util
