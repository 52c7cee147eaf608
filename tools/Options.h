#pragma once

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

// The options of a program, as people write them: "--size 800x600 --tray".
struct Options {
    std::vector<std::pair<const char*, std::string*>> texts;
    std::vector<std::pair<const char*, bool*>> switches = {};

    // Returns false for an unknown option, or when a value is missing.
    bool read(int count, char** values) const {
        const auto find = [&](const auto& known, int i) {
            return std::find_if(known.begin(), known.end(),
                                [&](const auto& each) { return !std::strcmp(each.first, values[i]); });
        };
        for (int i = 1; i < count; ++i) {
            if (const auto found = find(switches, i); found != switches.end()) {
                *found->second = true;
                continue;
            }
            const auto text = find(texts, i);
            if (text == texts.end() || ++i == count) return false;
            *text->second = values[i];
        }
        return true;
    }
};

// The result of a program after invalid options. Asking for help is no error.
inline int showHelp(const char* help, int count, char** values) {
    const bool isAsked = count == 2 && (!std::strcmp(values[1], "--help") || !std::strcmp(values[1], "-h"));
    std::fputs(help, isAsked ? stdout : stderr);
    return isAsked ? 0 : 2;
}
