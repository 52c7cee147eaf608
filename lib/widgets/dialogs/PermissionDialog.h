#pragma once

#include <functional>
#include <string>

#include <QPoint>
#include <QTimer>

#include "widgets/dialogs/Dialog.h"
#include "widgets/dialogs/HurryGuard.h"

// May the technician do something? Asks in front of everything else, with a number on one button that counts
// the seconds down to the moment at which that button's answer is given by itself. That is for when nobody is
// there: whoever has touched the question is waited for where silence says yes, and has more time where it
// says no, since the technician can do nothing meanwhile.
//
// No button is the default one and none has the focus at first, nor once somebody types words: a Return or a
// space that was typed for another window must not grant anything.
class PermissionDialog : public Dialog {
    Q_OBJECT

public:
    // Called exactly once, when it is answered, closed or out of time.
    using ResultHandler = std::function<void(bool allowed, bool timedOut)>;

    void waitForAnswer();
    // Before it is shown.
    void expectWriter() { _guard->expectWriter(); }
    // Whether silence lets the technician in.
    void setSilenceYes(bool isYes);

Q_SIGNALS:
    void touched();

protected:
    PermissionDialog(int seconds, ResultHandler onResult, QWidget* parent);

    QPushButton* addButton(const QString& text, QDialogButtonBox::ButtonRole role);
    QPushButton* addCountingButton(const QString& text, QDialogButtonBox::ButtonRole role);
    // Says first who wants to know, where the text doesn't.
    void createPermissionQuestion(const QString& text, const std::string& agentName = {});

    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void touch();
    void runTime();
    void tick();
    QString countingText() const;

    HurryGuard* const _guard;
    QDialogButtonBox* _buttonBox = nullptr;
    const int _seconds;
    int _secondsLeft;
    bool _isSomebodyThere = false;
    bool _isSilenceYes = true;
    QPoint _mouse;
    QTimer _timer{this};
    QPushButton* _countingButton = nullptr;
    QString _text;
    DialogCode _answer = Rejected;
};
