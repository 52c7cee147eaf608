#include "support/Editor.h"

#include <fstream>
#include <iterator>

#include "support/Installation.h"
#include "support/ScreenSession.h"

namespace {

std::FILE* start(Editor::Kind kind, const std::filesystem::path& file) {
    const auto name = file.string();
    const auto command = kind == Editor::Kind::Xterm
                             ? "env LC_ALL=C.UTF-8 xterm -u8 -fa 'DejaVu Sans Mono' -geometry 80x20+100+100 "
                               "-e bash -c 'read -re line; echo \"$line\" > " +
                                   name + "'"
                             : "env HOME=" + file.parent_path().string() +
                                   " QT_QPA_PLATFORM=xcb featherpad --standalone " + name;
    // The program ends when this pipe is closed. It needs bash, since the system's default shell sometimes
    // waits forever for an ended program. It is killed with signal 9, since a terminal may hang at other
    // signals.
    std::FILE* const shell = popen("exec bash 2> /dev/null", "we");
    std::fprintf(shell, "%s < /dev/null > /dev/null & read end; kill -9 $!; wait\n", command.c_str());
    std::fflush(shell);
    return shell;
}

} // namespace

Editor::Editor(Kind kind, const std::filesystem::path& folder)
    : _file(folder / "typed"), _program((std::ofstream(_file), start(kind, _file)), &pclose) {
    const std::string type = kind == Kind::Xterm ? "xterm" : "featherpad";
    runOnHost("timeout 30 xdotool search --sync --onlyvisible --class " + type + " windowactivate --sync");
}

std::string Editor::text() const {
    std::ifstream stream(_file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

std::string Editor::text(const std::string& expected) const {
    Installation::waitFor([&] { return text() == expected; }, std::chrono::seconds(10));
    return text();
}
