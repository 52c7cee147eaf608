#include "widgets/IncomingWork.h"

#include <deque>
#include <utility>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPointer>
#include <QTimer>

namespace {

// The customer does not notice that a click waits for so long.
constexpr int longestTurnMs = 10;

class IncomingWork final : public QObject {
public:
    explicit IncomingWork(QObject* application) : QObject(application) {
        // Qt runs a timer of 0 ms only when there is nothing else to do, which a flood of events can prevent.
        _turns.setInterval(1);
        connect(&_turns, &QTimer::timeout, this, &IncomingWork::takeTurn);
    }

    void add(QObject* object, std::function<void()> work) {
        _works.push_back({object, std::move(work)});
        if (_works.size() == 1)
            QMetaObject::invokeMethod(this, &IncomingWork::takeTurn, Qt::QueuedConnection);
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

// Belongs to the application, and goes with it.
QPointer<IncomingWork> incomingWork;

} // namespace

void doIncoming(QObject* object, std::function<void()> work) {
    if (!incomingWork) incomingWork = new IncomingWork(QCoreApplication::instance());
    incomingWork->add(object, std::move(work));
}

bool hasIncomingWork() {
    return incomingWork && !incomingWork->isEmpty();
}
