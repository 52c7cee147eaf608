#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

// A program on the machine's screen that receives typed text. After the constructor, it has the keyboard.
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

    // The text that has arrived so far.
    std::string text() const;
    // Waits until the text is `expected`, but not longer than some seconds.
    std::string text(const std::string& expected) const;

private:
    const std::filesystem::path _file;
    const std::unique_ptr<std::FILE, decltype(&pclose)> _program;
};
