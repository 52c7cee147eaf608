#pragma once

#include <functional>
#include <string>
#include <utility>

#include <QTimer>

#include "widgets/dialogs/Dialog.h"

// May the technician do something? A number on one button counts the seconds down to the moment at which that
// button's answer is given by itself. It stands still while the customer uses mouse or keys, and while nobody
// can see the question.
//
// A no counts at once. The yes is grey until the question has been on the screen for half a second: a click
// before that was meant for what lay there.
class PermissionDialog : public Dialog {
    Q_OBJECT

public:
    // Called exactly once, when it is answered, closed or out of time.
    using ResultHandler = std::function<void(bool allowed, bool timedOut)>;

    bool isFor(const std::string& agentName) const { return agentName == _agentName; }
    void setResultHandler(ResultHandler onResult) { _onResult = std::move(onResult); }

protected:
    PermissionDialog(std::string agentName, int seconds, ResultHandler onResult, QWidget* parent);

    // Says for whom the answer is, where the question does not.
    QString arrival() const;
    void addAnswers(const QString& yes, const QString& no, DialogCode afterSilence);

    void showEvent(QShowEvent* event) override;

private:
    // Not behind a lock, nor while the window is minimised.
    bool isSeen() const;
    void turn();
    QString countingText() const;

    const std::string _agentName;
    ResultHandler _onResult;
    QTimer _timer{this};
    // For how many turns of the timer it has been on the screen.
    int _turnsSeen = 0;
    int _silentTurns = 0;
    int _secondsLeft;
    QPushButton* _yes = nullptr;
    QPushButton* _counting = nullptr;
    QString _countingText;
    DialogCode _afterSilence = Rejected;
};
