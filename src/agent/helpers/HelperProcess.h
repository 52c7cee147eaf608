#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "common/ScopedHandle.h"
#include "common/tasks/IMainLoop.h"
#include "system/ProcessEnd.h"

namespace solvane::unattended {

// A program without a window that the agent has started. The destructor ends it.
class HelperProcess {
public:
    // `onEnd` is called in the main loop. It must not destroy this object.
    HelperProcess(common::IMainLoop& loop, std::function<void()> onEnd) : _end(loop, std::move(onEnd)) {}
    ~HelperProcess() { terminate(1); }

    // The command begins with the program. An empty folder means the current one. Returns why the program
    // does not run, or an empty text.
    std::string start(const std::vector<std::wstring>& command, const std::filesystem::path& folder = {});
    bool isRunning() const { return _end.isRunning(_id); }
    // False when it can't be ended. Does not wait.
    bool terminate(UINT exitCode);
    // Blocks. After true, `onEnd` is not called any more.
    bool hasEndedWithin(std::chrono::milliseconds limit);
    // 259 while it runs.
    DWORD exitCode() const;

private:
    common::ScopedHandle _process;
    DWORD _id = common::wts::noProcess;
    common::util::ProcessEnd _end;
};

} // namespace solvane::unattended
