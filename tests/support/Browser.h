#pragma once

#include <string>

#include "support/ServerProcess.h"

// Controls Debian's Chromium, by default without a window. Its start takes some seconds, so test many steps
// with one browser.
//
// An element is named by a CSS selector and, if necessary, by a text that it contains. All functions wait
// until the element is visible, and throw after half a minute.
class Browser {
public:
    // On an X display, the browser has a window.
    explicit Browser(int width = 1280, int height = 800, const std::string& display = {});
    ~Browser();
    Browser(const Browser&) = delete;
    Browser& operator=(const Browser&) = delete;

    void open(const std::string& url) const;
    void resize(int width, int height) const;

    // For the page, these are real events of mouse and keyboard. "\n" is the return key.
    void click(const std::string& selector, const std::string& text = {}) const;
    void type(const std::string& selector, const std::string& keys) const;
    // The visible text.
    std::string text(const std::string& selector) const;

    // Waits until the JavaScript expression is neither false nor an exception, and returns its value as JSON.
    std::string waitFor(const std::string& expression) const;

    // All log messages of the page since the last call, such as errors of scripts and missing files.
    std::string log() const;
    // Waits for a file that the page saves, and returns its path.
    std::filesystem::path download(const std::string& name) const;

    // As a PNG file.
    void takePicture(const std::string& path) const;

private:
    std::string find(const std::string& selector, const std::string& text = {}) const;
    std::string run(const std::string& script) const;

    const ServerProcess _driver;
    const std::string _session;
};
