#pragma once

#include <string>

#include "support/ServerProcess.h"

// Debian's Chromium, without a window of its own, as a test's eyes and hands. It takes some seconds to start:
// play many steps in one.
//
// An element is named by a CSS selector and, if that isn't enough, by a text that it contains. Whatever is
// asked for one waits until it is there and can be seen, and throws when that takes longer than half a
// minute.
class Browser {
public:
    // On an X display it has a window, and what happens there is real.
    explicit Browser(int width = 1280, int height = 800, const std::string& display = {});
    ~Browser();
    Browser(const Browser&) = delete;
    Browser& operator=(const Browser&) = delete;

    void open(const std::string& url) const;
    void resize(int width, int height) const;

    // With a real mouse and real keys, as far as the page can tell. "\n" is the return key.
    void click(const std::string& selector, const std::string& text = {}) const;
    void type(const std::string& selector, const std::string& keys) const;
    // As it can be read.
    std::string text(const std::string& selector) const;

    // Waits until the JavaScript expression is neither false nor an exception, and returns its value as JSON.
    std::string waitFor(const std::string& expression) const;

    // Everything that the page has logged since the last call: errors of scripts, files that are missing.
    std::string log() const;
    // A file that the page has given to save, once it is whole.
    std::filesystem::path download(const std::string& name) const;

    // As a PNG file.
    void takePicture(const std::string& path) const;

private:
    std::string find(const std::string& selector, const std::string& text = {}) const;
    std::string run(const std::string& script) const;

    const ServerProcess _driver;
    const std::string _session;
};
