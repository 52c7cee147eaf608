#pragma once

namespace solvane::ui {

enum class UiCloseType { EndSession, Quit };

} // namespace solvane::ui

struct CloseRequest {
    solvane::ui::UiCloseType type = solvane::ui::UiCloseType::EndSession;
    bool askFirst = false;
};

// Whoever decides what happens when a window is to be closed. The windows stay open until then.
class Closeable {
public:
    virtual ~Closeable() = default;

    virtual void close(const CloseRequest& request) = 0;
};
