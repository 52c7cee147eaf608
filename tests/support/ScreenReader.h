#pragma once

#include <sys/types.h>

#include <string>

#include "support/ServerProcess.h"

// Reads the texts that a program shows, like a screen reader for blind people. Create it before the screen
// and the programs, since they need its bus.
class ScreenReader {
public:
    explicit ScreenReader(std::string program);
    ~ScreenReader();
    ScreenReader(const ScreenReader&) = delete;
    ScreenReader& operator=(const ScreenReader&) = delete;

    // Starts the screen reader. The programs may already run.
    void start() const;
    // The visible elements, one in a line, with their kinds and texts.
    std::string text(const std::string& kind = {}) const;
    bool reads(const std::string& text) const;
    // Waits until this element has the keyboard, for example "text: Username:". Earlier keys would be lost.
    bool hasFocus(const std::string& item) const;
    // Like hasFocus(), and also waits until a new question accepts answers. Questions ignore early keys,
    // since the customer can't have read them yet.
    bool hasReadQuestion(const std::string& item) const;
    // Presses a button in the customer's chat, where the text field often takes the keyboard back.
    void pressButton(const std::string& name, const std::string& keys) const;
    // Runs a shell command that opens a menu. Returns the entries, one in a line, such as "About" or "Undo
    // (grey)". Returns an empty text without a menu.
    static std::string menu(const std::string& command);

private:
    // Waits until this text is visible, but not longer than a minute. Returns all visible texts.
    std::string ask(const std::string& text) const;
    void answerQuestions() const;
    void stopAnswering() const;

    // The process that answers questions. It starts with the first question.
    mutable pid_t _reader = -1;
    mutable int _line = -1;
    const std::string _program;
    const ServerProcess _bus;
};
