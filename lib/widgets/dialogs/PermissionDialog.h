#pragma once

#include <functional>
#include <string>

#include <QTimer>

#include "widgets/dialogs/Dialog.h"

// May the technician do something? Asks in front of everything else, with a number on one button that counts
// the seconds down to the moment at which that button's answer is given by itself. A no counts at
// once. The yes is grey until the question has been on the screen for half a second: a click before that was
// meant for what lay there.
//
// No button is the default one and none has the focus at first, nor once somebody types words: a Return or a
// space that was typed for another window must not grant anything.
class PermissionDialog : public Dialog {
    Q_OBJECT

public:
    // Called exactly once, when it is answered, closed or out of time.
    using ResultHandler = std::function<void(bool allowed, bool timedOut)>;

protected:
    PermissionDialog(int seconds, ResultHandler onResult, QWidget* parent);

    QPushButton* addButton(const QString& text, QDialogButtonBox::ButtonRole role);
    QPushButton* addCountingButton(const QString& text, QDialogButtonBox::ButtonRole role);
    // Says first who wants to know, where the text doesn't.
    void createPermissionQuestion(const QString& text, const std::string& agentName = {});

    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    // No key gets to a button before a click does.
    bool focusNextPrevChild(bool isNext) override {
        return _turnsLeft == 0 && Dialog::focusNextPrevChild(isNext);
    }
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    // Not behind a lock, nor while the window is minimised.
    bool isSeen() const;
    void turn();
    void tick();
    QString countingText() const;

    // What is pressed while the windows are busy arrives long afterwards. So no clock decides when the yes
    // counts, but the turns of the event loop: in each, all that waits is heard.
    int _turnsLeft = 5;
    QTimer _turns;
    QDialogButtonBox* _buttonBox = nullptr;
    int _secondsLeft;
    QTimer _timer{this};
    QPushButton* _countingButton = nullptr;
    QString _text;
    DialogCode _answer = Rejected;
};
