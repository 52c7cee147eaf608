// Measures the customer's windows, compared with minimal Qt windows.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QDialog>
#include <QElapsedTimer>
#include <QListWidget>
#include <QThread>
#include <cstdlib>

#include "widgets/IncomingWork.h"
#include "widgets/WindowApplication.h"
#include "widgets/chat/MainWindow.h"

namespace {

// The history benchmarks show this many lines per iteration. It is also the larger history that
// newLine starts with.
constexpr int lineCount = 2'000;

// Widgets need an application object first, so each benchmark calls this before it makes a window.
// QApplication refers to its argument count and array for its whole life, which is why both are
// static too.
QApplication& application() {
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    static const auto instance = createWindowApplication(count, arguments, "en");
    return *instance;
}

const ThemeController& theme() {
    static const ThemeController controller(UiTheme::defaults(), UiTheme::defaults());
    return controller;
}

void settle() {
    // One pass runs even without incoming work, so that pending layout and paint events are
    // handled. The loop polls and doesn't sleep, so the measured time holds no waiting for a
    // timer.
    do {
        QCoreApplication::processEvents();
    } while (hasIncomingWork());
}

std::string line(int number) {
    return "This is what somebody has written in line " + std::to_string(number) + " of a long conversation.";
}

// Shows a history as after a new connection. Half of the lines are the technician's, and each change of the
// writer adds a name and a portrait.
void historyInChat(benchmark::State& state) {
    application();
    double longestPause = 0;
    for (auto _ : state) {
        // The window is made and destroyed inside the measured loop, so the time of an iteration
        // includes both.
        MainWindow window(theme(), {true, false, helper::ApplicationType::Unattended});
        window.show();
        QCoreApplication::processEvents();
        auto& chat = *window.getMessageContainer();
        QElapsedTimer pause;
        for (int i = 0; i < lineCount; ++i) {
            // The writer changes every four lines: 0 to 3 have an empty name and true, 4 to 7 are
            // Ann's with false, 8 to 11 are like the first.
            chat.addMessage(i / 4 % 2 ? "Ann" : "", line(i), i / 4 % 2 == 0, 0, true);
            // The clock starts after addMessage, so a pause covers only the event handling that
            // follows. The maximum is kept over all iterations.
            pause.start();
            settle();
            longestPause = std::max(longestPause, pause.nsecsElapsed() / 1e6);
        }
    }
    state.counters["longest_pause_ms"] = longestPause;
}
BENCHMARK(historyInChat)->Unit(benchmark::kMillisecond);

// The list gets all lines at once, which is its fastest way.
void historyInList(benchmark::State& state) {
    application();
    for (auto _ : state) {
        QListWidget list;
        list.setWordWrap(true);
        list.resize(400, 400);
        list.show();
        QCoreApplication::processEvents();
        for (int i = 0; i < lineCount; ++i) list.addItem(QString::fromStdString(line(i)));
        QCoreApplication::processEvents();
    }
}
BENCHMARK(historyInList)->Unit(benchmark::kMillisecond);

// Adds a line to a chat with as many lines as the argument says.
void newLine(benchmark::State& state) {
    application();
    MainWindow window(theme(), {true, false, helper::ApplicationType::Unattended});
    window.show();
    auto& chat = *window.getMessageContainer();
    for (int i = 0; i < state.range(0); ++i)
        chat.addMessage(i / 4 % 2 ? "Ann" : "", line(i), i / 4 % 2 == 0, 0, true);
    // Work left from the history would otherwise count in the first measured line.
    settle();
    for (auto _ : state) {
        chat.addMessage("Ann", line(0), false, 0, true);
        settle();
    }
}
// Each iteration leaves its line in the chat, so 10 grows to 310 and 2000 to 2300. A fixed count
// keeps these sizes equal between runs.
BENCHMARK(newLine)->Arg(10)->Arg(lineCount)->Iterations(300)->Unit(benchmark::kMicrosecond);

// How often the thread wakes up in a second while nothing happens.
void idle(benchmark::State& state) {
    application();
    MainWindow window(theme(), {true, false, helper::ApplicationType::Unattended});
    window.show();
    auto& chat = *window.getMessageContainer();
    for (int i = 0; i < state.range(0); ++i) {
        common::FileTransferInfo info;
        info.guid = std::to_string(i);
        info.name = info.path = "report.pdf";
        info.size = 1;
        info.status = common::FileTransferInfo::Status::New;
        chat.addFile(info, true);
        info.status = common::FileTransferInfo::Status::Finished;
        chat.updateFile(info);
    }
    // This waits in a blocking event loop, because settle would keep the thread busy and hide its
    // wake-ups.
    const auto run = [](int milliseconds) {
        QEventLoop loop;
        QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
        loop.exec();
    };
    // What showing the window and adding files set off gets a second to end before the count
    // starts.
    run(1000);
    long wakeUps = 0;
    for (auto _ : state) {
        rusage before{}, after{};
        getrusage(RUSAGE_THREAD, &before);
        run(1000);
        getrusage(RUSAGE_THREAD, &after);
        // Voluntary context switches of this thread alone: each time it went to sleep by itself.
        // The timer that ends the run adds to them.
        wakeUps += after.ru_nvcsw - before.ru_nvcsw;
    }
    // The sum is divided by the iterations, each a second long: 12 switches in 3 iterations are
    // shown as 4.
    state.counters["wake_ups"] =
        benchmark::Counter(static_cast<double>(wakeUps), benchmark::Counter::kAvgIterations);
}
BENCHMARK(idle)->Arg(0)->Arg(200)->Iterations(3)->Unit(benchmark::kMillisecond);

} // namespace
