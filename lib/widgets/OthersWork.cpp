#include "widgets/OthersWork.h"

#include <deque>
#include <utility>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>

namespace {

// Nobody notices that a click waits for so long.
constexpr int longestTurnMs = 10;

class OthersWork final : public QObject {
public:
    explicit OthersWork(QObject* application) : QObject(application) {
        // Not zero: such a timer waits until the thread has nothing else to do, which a flood can prevent.
        _turns.setInterval(1);
        connect(&_turns, &QTimer::timeout, this, &OthersWork::takeTurn);
    }

    void add(QObject* object, std::function<void()> work) {
        _works.push_back({object, std::move(work)});
        if (_works.size() == 1) QMetaObject::invokeMethod(this, &OthersWork::takeTurn, Qt::QueuedConnection);
    }

    bool isEmpty() const { return _works.empty(); }

private:
    struct Work {
        QPointer<QObject> object;
        std::function<void()> run;
    };

    void takeTurn() {
        QElapsedTimer time;
        time.start();
        while (!_works.empty() && time.elapsed() < longestTurnMs) {
            const auto work = std::move(_works.front());
            _works.pop_front();
            if (work.object) work.run();
        }
        if (_works.empty()) {
            _turns.stop();
        } else if (!_turns.isActive()) {
            _turns.start();
        }
    }

    std::deque<Work> _works;
    QTimer _turns;
};

// There is one for all windows of the application, and gone with it.
QPointer<OthersWork> othersWork;

} // namespace

void doForOthers(QObject* object, std::function<void()> work) {
    if (!othersWork) othersWork = new OthersWork(QCoreApplication::instance());
    othersWork->add(object, std::move(work));
}

bool hasWorkForOthers() {
    return othersWork && !othersWork->isEmpty();
}
