#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <utility>

#include <QTimer>

#include "widgets/dialogs/Dialog.h"

// Asks the customer whether the technician may do something. One button counts down the seconds until its
// answer is given without a click. The countdown rests while the customer uses mouse or keys, and while the
// question can't be seen.
//
// A no counts at once. The yes is grey for the first half a second: the customer may have clicked on a window
// that the question has just covered.
class PermissionDialog : public Dialog {
    Q_OBJECT

public:
    // Called once: after an answer, a close or the countdown.
    using ResultHandler = std::function<void(bool allowed, bool timedOut)>;

    bool isFor(const std::string& agentName) const { return agentName == _agentName; }
    void setResultHandler(ResultHandler onResult) { _onResult = std::move(onResult); }

protected:
    PermissionDialog(std::string agentName, std::chrono::seconds patience, ResultHandler onResult,
                     QWidget* parent);

    // Names the technician, for questions whose own text does not.
    QString arrival() const;
    void addAnswers(const QString& yes, const QString& no, DialogCode afterSilence);

    void showEvent(QShowEvent* event) override;

private:
    // Whether the customer can see the question: not behind a locked screen, nor minimised.
    bool isSeen() const;
    void turn();
    QString countingText() const;

    const std::string _agentName;
    ResultHandler _onResult;
    QTimer _timer{this};
    // Turns of the timer for which the customer has been able to see the question without a break.
    int _turnsSeen = 0;
    int _silentTurns = 0;
    int _secondsLeft;
    QPushButton* _yes = nullptr;
    QPushButton* _counting = nullptr;
    QString _countingText;
    DialogCode _afterSilence = Rejected;
};
