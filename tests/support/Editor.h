#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

// A program on the machine's screen that writes down what is typed into it. It has the keyboard once it is
// there.
class Editor {
public:
    enum class Kind {
        // A line in a terminal, up to the return key.
        Xterm,
        // An editor made with Qt, which saves with Ctrl+S.
        FeatherPad,
    };

    Editor(Kind kind, const std::filesystem::path& folder);
    Editor(const Editor&) = delete;
    Editor& operator=(const Editor&) = delete;

    // What has arrived.
    std::string text() const;
    // Once it is `expected`, or when that takes too long.
    std::string text(const std::string& expected) const;

private:
    const std::filesystem::path _file;
    const std::unique_ptr<std::FILE, decltype(&pclose)> _program;
};
