// Shows the screen of the simulated machine as the client captures it. See the help of the program.

#include <QApplication>
#include <QSocketNotifier>
#include <QTimer>
#include <cstdio>
#include <exception>
#include <optional>

#include "View.h"
#include "WindowChoice.h"
#include "common/logging/ILoggerSink.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Params.h"
#include "platform/desktop/MessageDescriptor.h"
#include "platform/state/MachineFolder.h"
#include "platform/state/Settings.h"
#include "remote-control/ScreenCapturer.h"
#include "remote-control/ScreenCapturerFactory.h"
#include "remote-control/UIController.h"
#include "screen/runtime/LogWriter.h"
#include "tools/Options.h"
#include "tools/machine/ChooseMachine.h"

namespace {

constexpr char help[] =
    R"(Shows the simulated machine's screen as the client captures it, live, with what each picture costs.

  capture [--only WINDOWS] [--hide WINDOWS] [--grabber NUMBER] [--providers SUM] [--effects SUM]
          [--picture FILE] [--log LEVEL]

  --only XTerm,0x1400003   programs by the second text of `xprop WM_CLASS`, or windows by their number; the
                           rest is black
  --hide WINDOWS           named in both lists, it is hidden
  --grabber 1              how to get at the pixels: 0 as the library likes, 1 copies the screen, 2 has a
                           companion program do it, 8 puts single windows together and needs 64 or 2048 below
  --providers 2048         what tells of changes: 1 a driver, 2 and 8 the windows, 16 the programs, 64 nobody,
                           so that pictures are compared, 2048 everything is new each time
  --effects 0              switches off what makes pictures expensive, until it ends: 1 the wallpaper, 4 fading
                           menus, the screen saver and their like, 8 composition, 16 previews, 32 animated
                           windows, 64 transparency
  --picture FILE           writes one picture to a PNG file and ends
  --log 3                  how much of the client's log one reads here: from 0, all of it, to 5, nearly nothing
)";

struct Wishes {
    std::string only, hide, picture;
    std::string grabber = "1", providers = "2048", effects = "0", log = "3";
};

class ErrorOutput final : public common::ILoggerSink {
public:
    ErrorOutput() : ILoggerSink("stderr") {}

    // ILoggerSink
    void write(const common::LogRecord& record, int facilityWidth) override {
        std::fprintf(stderr, "%s\n", record.toLine(facilityWidth).c_str());
    }
};

// Captures until it ends. When the monitors change, it starts a new capturer.
class Capture final : private rc::IDisplayObserver {
public:
    explicit Capture(const Wishes& wishes) {
        if (!wishes.only.empty()) _shared.emplace(wishes.only);
        if (!wishes.hide.empty()) _hidden.emplace(wishes.hide);
        _options.providers = static_cast<DWORD>(std::stoul(wishes.providers));
        _options.grabber = static_cast<QDMGrabber>(std::stoi(wishes.grabber));
        _options.effects = static_cast<DWORD>(std::stoul(wishes.effects));
        _options.shared = _shared ? &*_shared : nullptr;
        _options.hidden = _hidden ? &*_hidden : nullptr;
        _params.addLayer(common::CommandLineParams::create({"capture", "-DrawMouseCursor", "1"}), 0);
        _monitors.setDelegate(this);
        _monitors.init();
        start();
    }

    View& view() { return _view; }

private:
    void start() {
        // The last picture still asks the capturer for its cost.
        if (_capturer) _capturer->OnVideoFrameSinkChange(nullptr);
        _capturer = nullptr;
        _capturer = rc::ScreenCapturerFactory::create(
            _params, [](auto) {}, true, _options);
        if (!_capturer) return;
        statistics().Enable();
        _capturer->OnVideoFrameSinkChange(&_view);
        _capturer->startCapturing();
    }

    // rc::IDisplayObserver
    void onDisplayChanged() override { start(); }
    void reinitScreenCapture() override { start(); }

    // Only the fallback capturer has statistics.
    IQDMScreenStat& statistics() { return static_cast<rc::ScreenCapturer&>(*_capturer).statistics(); }

    QString tellCost() {
        auto counters = statistics().GetAndReset();
        return QString("%1 ms for %2 pixels")
            .arg(static_cast<double>(counters[L"TotalDurationOfGrabs"]) / 1000, 0, 'f', 1)
            .arg(counters[L"TotalNumberOfPixelsGrabbed"]);
    }

    common::Params _params;
    rc::CaptureOptions _options;
    std::optional<WindowChoice> _shared, _hidden;
    View _view{[this] { return tellCost(); }};
    rc::UIController _monitors{[] { QApplication::quit(); }};
    std::unique_ptr<rc::IScreenCapturer> _capturer;
};

// The window appears on the caller's display, and the pictures come from the machine.
void enterMachine() {
    const auto display = platform::setting("display");
    if (display.empty()) return;
    ::setenv("DISPLAY", display.c_str(), 1);
    ::setenv("XAUTHORITY", platform::setting("display-authority").c_str(), 1);
}

void handleMessages() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
}

int show(const Wishes& wishes) {
    Capture capture(wishes);
    QSocketNotifier messages(messageDescriptor(), QSocketNotifier::Read);
    QObject::connect(&messages, &QSocketNotifier::activated, handleMessages);
    if (wishes.picture.empty()) {
        capture.view().show();
        return QApplication::exec();
    }
    constexpr int patienceMs = 10'000;
    QTimer::singleShot(patienceMs, [] { QApplication::exit(1); });
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
        const auto picture = capture.view().picture();
        if (picture.isNull()) return;
        QApplication::exit(picture.save(QString::fromStdString(wishes.picture), "PNG") ? 0 : 1);
    });
    look.start(20);
    const int result = QApplication::exec();
    if (result != 0) std::fputs("capture: there is no picture\n", stderr);
    return result;
}

} // namespace

int main(int count, char** values) {
    Wishes wishes;
    const Options options{{{"--only", &wishes.only},
                           {"--hide", &wishes.hide},
                           {"--picture", &wishes.picture},
                           {"--grabber", &wishes.grabber},
                           {"--providers", &wishes.providers},
                           {"--effects", &wishes.effects},
                           {"--log", &wishes.log}}};
    if (!options.read(count, values)) return showHelp(help, count, values);
    try {
        chooseMachine(true);
        const char* const host = std::getenv("DISPLAY");
        if (!wishes.picture.empty() || !host || !*host) ::setenv("QT_QPA_PLATFORM", "offscreen", 1);
        // Qt prints a warning when this variable is missing, for example for root.
        ::setenv("XDG_RUNTIME_DIR", platform::machineFolder().c_str(), 0);
        const QApplication application(count, values);
        enterMachine();
        const auto level = static_cast<common::ILogger::Level>(std::stoi(wishes.log));
        common::Logger::init("capture", level);
        common::Logger::addSink(std::make_shared<ErrorOutput>(), true, false);
        rc::initLogWrapper(level);
        const int result = show(wishes);
        common::Logger::shutdown();
        return result;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "capture: %s\n", error.what());
        return 1;
    }
}
