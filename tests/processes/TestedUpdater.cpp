// The agent's package as the component test hands it out. It does what the real one does, says when it has
// done so, and is not to be stopped by who ends it under its own name.

#include <filesystem>
#include <fstream>

#include "Package.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "system/SessionProcesses.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace fs = std::filesystem;

namespace {

// As a process of another name.
int runBehind(const fs::path& self, const fs::path& other) {
    fs::create_hard_link(self, other);
    auto commandLine = text::quoted(text::toWide(other.string()));
    const auto arguments = common::util::getCommandLineArguments();
    for (auto it = arguments.begin() + 1; it != arguments.end(); ++it)
        commandLine += L' ' + text::quoted(text::toWide(*it));
    common::wts::StartedProcess started;
    if (!common::wts::RunProcess(commandLine, started)) return 1;
    const common::ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, started.processId));
    WaitForSingleObject(process.get(), INFINITE);
    return 0;
}

} // namespace

int main() {
    const auto self = common::util::getModulePath();
    const auto other = self.parent_path() / "TestedUpdate.exe";
    if (self != other) return runBehind(self, other);
    const int result = package::run();
    const common::CommandLineParams params(common::util::getCommandLineArguments());
    if (result == 0) std::ofstream(fs::path(params.getValue(param::wd)) / "updateTest.txt") << "done";
    return result;
}
