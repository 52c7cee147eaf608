#pragma once

namespace solvane::ui {

enum class UiCloseType { EndSession, Quit };

} // namespace solvane::ui

// Decides what happens when a window is to be closed. The windows stay open until then.
class Closeable {
public:
    virtual ~Closeable() = default;

    // The session ends only after a question.
    virtual void close(solvane::ui::UiCloseType type) = 0;
};
