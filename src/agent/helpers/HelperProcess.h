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

// A program that the agent has started, without a window. It ends with this object.
class HelperProcess {
public:
    // `onEnd` is called in the main loop, and must let this object live.
    HelperProcess(common::IMainLoop& loop, std::function<void()> onEnd) : _end(loop, std::move(onEnd)) {}
    ~HelperProcess() { terminate(1); }

    // The program comes first in the command; the folder is the current one when it is empty. The result is
    // empty when the program runs, else why not.
    std::string start(const std::vector<std::wstring>& command, const std::filesystem::path& folder = {});
    bool isRunning() const { return _end.isRunning(_id); }
    // False when it can't be ended. Does not wait.
    bool terminate(UINT exitCode);
    // Blocks. Whoever is told so is not called again.
    bool hasEndedWithin(std::chrono::milliseconds limit);
    // 259 while it runs.
    DWORD exitCode() const;

private:
    common::ScopedHandle _process;
    DWORD _id = common::wts::noProcess;
    common::util::ProcessEnd _end;
};

} // namespace solvane::unattended
