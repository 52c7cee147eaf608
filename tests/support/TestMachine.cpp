#include "support/TestMachine.h"

#include <cstdlib>
#include <stdexcept>

TestMachine::TestMachine() {
    auto pattern = (std::filesystem::temp_directory_path() / "machine-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder for the test machine");
    _folder = pattern;
    setenv("MACHINE_DIR", pattern.c_str(), 1);
}

TestMachine::~TestMachine() {
    unsetenv("MACHINE_DIR");
    std::error_code ignored;
    std::filesystem::remove_all(_folder, ignored);
}
