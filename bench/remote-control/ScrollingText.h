#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>

// A terminal window. It closes with this object.
class Terminal {
public:
    Terminal(const std::string& geometry, const std::string& command)
        : _program(popen(("exec setpriv --pdeathsig TERM xterm +aw -geometry " + geometry + " -e '" +
                          command + "' 2> /dev/null")
                             .c_str(),
                         "w")) {}
    ~Terminal() {
        // The program does not end by itself, and pclose would wait for its end.
        std::system("xdotool search --class xterm windowkill %@ > /dev/null");
        pclose(_program);
    }
    Terminal(const Terminal&) = delete;
    Terminal& operator=(const Terminal&) = delete;

private:
    std::FILE* const _program;
};

// A terminal with scrolling lines, by default over the whole screen of 1920 x 1080.
class ScrollingText : Terminal {
public:
    explicit ScrollingText(const std::string& geometry = "318x83+0+0")
        : Terminal(geometry,
                   "while :; do while read -r line; do echo \"$line $line $line\"; sleep 0.03; done "
                   "< /usr/share/common-licenses/GPL-3; done") {}
};
