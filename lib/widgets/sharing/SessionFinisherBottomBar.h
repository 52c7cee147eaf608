#pragma once

#include <functional>

#include <QWidget>

#include "widgets/AppletUiOptions.h"
#include "widgets/ClosedByOwner.h"

// Says at the bottom of the screen that it is shared, and ends the session. Without a chat it is the
// customer's only window.
class SessionFinisherBottomBar final : public QWidget, public ClosedByOwner {
    Q_OBJECT

public:
    explicit SessionFinisherBottomBar(const AppletUiOptions& options);

    void setChatHandler(std::function<void()> handler) { _onChat = std::move(handler); }

protected:
    void closeEvent(QCloseEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void place();

    std::function<void()> _onChat;
};
