#pragma once

#include <cstdio>
#include <cstdlib>

// Text that scrolls over the whole screen of 1920 x 1080 for as long as this lives.
class ScrollingText {
public:
    ScrollingText()
        : _program(popen("exec setpriv --pdeathsig TERM xterm -geometry 318x83+0+0 -e "
                         "'while :; do while read -r line; do echo \"$line $line $line\"; sleep 0.03; done "
                         "< /usr/share/common-licenses/GPL-3; done' 2> /dev/null",
                         "w")) {}
    ~ScrollingText() {
        // It does not end by itself, and pclose would wait for that.
        std::system("xdotool search --class xterm windowkill > /dev/null");
        pclose(_program);
    }
    ScrollingText(const ScrollingText&) = delete;
    ScrollingText& operator=(const ScrollingText&) = delete;

private:
    std::FILE* const _program;
};
