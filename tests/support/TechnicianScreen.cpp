#include "support/TechnicianScreen.h"

#include <fstream>
#include <stdexcept>

#include "support/Installation.h"
#include "support/ScreenSession.h"

namespace {

std::filesystem::path makeFolder() {
    auto pattern = (std::filesystem::temp_directory_path() / "technician-XXXXXX").string();
    if (!mkdtemp(pattern.data())) throw std::runtime_error("no temporary folder for the technician");
    return pattern;
}

std::FILE* startPrograms(const std::filesystem::path& folder) {
    const auto script = "cd " + folder.string() + R"( && exec 2> /dev/null
        Xvfb -displayfd 3 -screen 0 1600x1000x24 -nolisten tcp -noreset 3> number &
        server=$!
        until [ -s number ]; do sleep 0.02; done
        export DISPLAY=:$(cat number)
        openbox --sm-disable &
        manager=$!
        until xdotool getmouselocation; do sleep 0.02; done > /dev/null
        xset r off
        echo $DISPLAY > display
        read end
        kill $manager $server
        wait)";
    return popen(script.c_str(), "we");
}

std::string readDisplay(const std::filesystem::path& folder) {
    std::string display;
    const bool isThere = Installation::waitFor(
        [&] { return std::getline(std::ifstream(folder / "display"), display) && !display.empty(); });
    if (!isThere) throw std::runtime_error("the technician gets no screen");
    return display;
}

} // namespace

TechnicianScreen::TechnicianScreen()
    : _folder(makeFolder()), _programs(startPrograms(_folder)), _display(readDisplay(_folder)) {}

TechnicianScreen::~TechnicianScreen() {
    pclose(_programs);
    std::error_code ignored;
    std::filesystem::remove_all(_folder, ignored);
}

void TechnicianScreen::act(const std::string& commands) const {
    runOnHost("DISPLAY=" + _display + " xdotool " + commands);
}
