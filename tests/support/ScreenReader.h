#pragma once

#include <sys/types.h>

#include <string>

#include "support/ServerProcess.h"

// Tells what a program shows, as a blind person would hear it. Goes before the screen and the programs on it:
// it gives them the bus on which they meet.
class ScreenReader {
public:
    explicit ScreenReader(std::string program);
    ~ScreenReader();
    ScreenReader(const ScreenReader&) = delete;
    ScreenReader& operator=(const ScreenReader&) = delete;

    // Qt describes its windows to a reader that starts after them. It ends with the bus.
    void start() const;
    // A line for each thing that can be seen: what it is and what it says.
    std::string text(const std::string& kind = {}) const;
    bool reads(const std::string& text) const;
    // Whether the keys come to go to such an item, as "text: Username:". Earlier ones would be lost.
    bool hasFocus(const std::string& item) const;
    // The same for what has only just come up: it takes no answer from somebody who can't have read it yet.
    bool hasReadQuestion(const std::string& item) const;
    // In the customer's chat: the keys go back from the text to this button, once it is there.
    void pressButton(const std::string& name, const std::string& keys) const;
    // The menu that a command of the host opens and goes into: its entries, a line each, such as "About" or
    // "Undo (grey)". Nothing when there is none.
    static std::string menu(const std::string& command);

private:
    // What is there once this text is, or after a minute; it may be empty.
    std::string ask(const std::string& text) const;
    void answerQuestions() const;
    void stopAnswering() const;

    // Answers from the first question on.
    mutable pid_t _reader = -1;
    mutable int _line = -1;
    const std::string _program;
    const ServerProcess _bus;
};
