#pragma once

#include <algorithm>

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QObject>

// Time for somebody to see what the windows show by now. While these stand still nobody sees anything new,
// and what is pressed meanwhile comes all at once afterwards: so that counts as a moment, however long it
// was.
class LookTime final : public QObject {
public:
    // At least for so long from now on.
    void begin(int ms) {
        _leftMs = std::max(left(), ms);
        _sinceTurn.start();
        _turns.start(turnMs, this);
    }
    void end() { _leftMs = 0; }
    bool isOver() const { return left() <= 0; }

protected:
    void timerEvent(QTimerEvent*) override {
        _leftMs = left();
        _sinceTurn.start();
        if (_leftMs <= 0) _turns.stop();
    }

private:
    static constexpr int turnMs = 100;
    static constexpr qint64 longestTurnMs = 300;

    int left() const {
        return _leftMs <= 0 ? 0 : _leftMs - static_cast<int>(std::min(_sinceTurn.elapsed(), longestTurnMs));
    }

    int _leftMs = 0;
    QElapsedTimer _sinceTurn;
    QBasicTimer _turns;
};
