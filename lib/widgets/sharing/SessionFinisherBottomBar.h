#pragma once

#include <functional>

#include <QWidget>

#include "widgets/AppletUiOptions.h"
#include "widgets/Closeable.h"

// Says at the bottom of the screen that it is shared, and ends the session. Without a chat it is the
// customer's only window.
class SessionFinisherBottomBar final : public QWidget {
    Q_OBJECT

public:
    explicit SessionFinisherBottomBar(const AppletUiOptions& options);

    void setCloseable(Closeable* closeable) { _closeable = closeable; }
    void setChatHandler(std::function<void()> handler) { _onChat = std::move(handler); }

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void place();
    void endSession();

    Closeable* _closeable = nullptr;
    std::function<void()> _onChat;
};
