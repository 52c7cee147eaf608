// Measures the fallback capturer (ScreenServer), compared with desktop duplication and with the bare
// mechanism, on a screen of 1920 x 1080.

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <xcb/res.h>
#include <xcb/shm.h>

#include <chrono>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <mutex>
#include <thread>

#include "bench/Median.h"
#include "bench/ProcessFigures.h"
#include "bench/processes/LogTime.h"
#include "platform/desktop/Pixels.h"
#include "platform/media/Frame.h"
#include "remote-control/ScreenCapturer.h"
#include "remote-control/ScreenCapturerDeskDup.h"
#include "screen/runtime/Log.h"
#include "screen/runtime/LogWriter.h"
#include "support/Activity.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto service = "VeyradeskService.exe";
constexpr auto screenSize = "1920x1080";

// Takes the frames in place of the media library.
class Sink final : public qdmmedialib::IVideoFrameSink {
public:
    void push(qdmmedialib::IVideoFrame* frame) override {
        delete static_cast<platform::media::Frame*>(frame);
        const std::lock_guard lock(_mutex);
        ++_count;
        _changed.notify_all();
    }
    void waitFor(int count) {
        std::unique_lock lock(_mutex);
        _changed.wait(lock, [&] { return _count >= count; });
    }

private:
    std::mutex _mutex;
    std::condition_variable _changed;
    int _count = 0;
};

double millisecondsSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// The minimum for a picture: the X server's copy, and another copy.
double bareFrame() {
    static const platform::Screen screen;
    constexpr int width = 1920, height = 1080;
    static const platform::Pixels pixels(screen, 4 * width * height);
    static std::vector<char> copy(pixels.size());
    const auto start = Clock::now();
    std::free(
        xcb_shm_get_image_reply(screen.connection(),
                                xcb_shm_get_image(screen.connection(), screen.root(), 0, 0, width, height,
                                                  ~0U, XCB_IMAGE_FORMAT_Z_PIXMAP, pixels.segment, 0),
                                nullptr));
    std::memcpy(copy.data(), pixels.address(), pixels.size());
    benchmark::DoNotOptimize(copy.data());
    return millisecondsSince(start);
}

// Makes a frame for the media library in the same way as the capturer, without the pauses between frames.
void frame(benchmark::State& state) {
    const TestMachine machine;
    const MachineScreen display(screenSize);
    const std::unique_ptr<IQDMScreenServer, decltype(&DestroyScreenServer)> server(CreateScreenServer(),
                                                                                   &DestroyScreenServer);
    if (!server) return state.SkipWithError("no screen server");
    const auto screen = server->CreateScreen();
    DWORD providers = QDMFullscreenUpdatedProvider;
    screen->Start(providers, QDMGrabber::BitBlt);
    screen->SetCaptureScope({QDMGetPrimaryMonitor(), nullptr});
    // With this object, the memory of former frames is used again, as in a session.
    const platform::PictureSender sender;
    const auto wholeFrame = [&] {
        const auto start = Clock::now();
        CQDMFrame frame;
        if (screen->GetNextFrame(frame) != QDMSuccess) std::abort();
        const auto& about = frame.image->GetImageInfo();
        const std::unique_ptr<platform::media::Frame> made(
            static_cast<platform::media::Frame*>(qdmmedialib::IVideoFrame::CreateFromARGB(
                frame.image->GetData(), about.imageSize, static_cast<int>(about.width),
                static_cast<int>(about.height), about.isTopDown, 0, 0)));
        screen->ReleaseFrame();
        return millisecondsSince(start);
    };
    for (auto _ : state) {
        std::vector<double> whole, bare;
        // Measures both in turns, so that other load on the computer affects both.
        for (int i = 0; i < 500; ++i) {
            whole.push_back(wholeFrame());
            bare.push_back(bareFrame());
        }
        state.counters["ms"] = median(whole);
        state.counters["bare ms"] = median(bare);
        state.counters["times bare"] = median(whole) / median(bare);
    }
}
BENCHMARK(frame)->Iterations(1)->Unit(benchmark::kSecond);

// The shares of a core that the main process needs for a still screen, for a moving one, and during a pause.
void processorTime(benchmark::State& state) {
    for (auto _ : state) {
        for (const bool isFirst : {true, false}) {
            const ScreenSession session(screenSize, isFirst ? "" : R"("UseDesktopDuplication":"0")");
            const ScreenPage page(session.backend);
            page.browser().waitFor("document.querySelector('#screen video').videoWidth === 1920");
            std::this_thread::sleep_for(10s);
            const auto measure = [&](const char* what) {
                state.counters[std::string(isFirst ? "first, " : "second, ") + what + " %"] =
                    watchActivity(10s).total(service).corePercent;
            };
            measure("still");
            {
                std::FILE* const text = popen(
                    "exec setpriv --pdeathsig TERM xterm -geometry 318x83+0+0 -e "
                    "'while :; do cat /usr/share/common-licenses/GPL-3; sleep 0.03; done' "
                    "2> /dev/null",
                    "w");
                std::this_thread::sleep_for(2s);
                measure("moving");
                runOnHost("xdotool search --class xterm windowkill");
                pclose(text);
            }
            session.backend.tell("hold 1");
            std::this_thread::sleep_for(2s);
            measure("paused");
        }
    }
}
BENCHMARK(processorTime)->Iterations(1)->Unit(benchmark::kSecond);

// The time from the failure of desktop duplication to the first frame of the fallback capturer. One second of
// it is an intended pause.
void takeover(benchmark::State& state) {
    for (auto _ : state) {
        const ScreenSession session(screenSize);
        const ScreenPage page(session.backend);
        page.browser().waitFor("document.querySelector('#screen video').videoWidth === 1920");
        session.backend.tell("chat 1 /diag sim_screen_capture_error");
        session.client.waitForLog(service, "Use ScreenServer");
        const auto second = session.client.log(service).find("Use ScreenServer");
        state.counters["ms"] =
            timeOfLine(session.client, service, "", second, "healthy-first-frame-sent") -
            timeOfLine(session.client, service, "", 0, "healthy-screen-capture-fallback-initiated");
    }
}
BENCHMARK(takeover)->Iterations(1)->Unit(benchmark::kSecond);

double countSharedMemory() {
    double count = 0;
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) count += line.find("rw-s") != line.npos;
    return count;
}

// The number of objects that the X server has for all its clients, including this connection.
double countScreenResources() {
    const platform::Screen screen;
    auto* const connection = screen.connection();
    const platform::XcbReply<xcb_res_query_clients_reply_t> clients(
        xcb_res_query_clients_reply(connection, xcb_res_query_clients(connection), nullptr));
    double count = 0;
    for (auto client = xcb_res_query_clients_clients_iterator(clients.get()); client.rem > 0;
         xcb_res_client_next(&client)) {
        const platform::XcbReply<xcb_res_query_client_resources_reply_t> resources(
            xcb_res_query_client_resources_reply(
                connection, xcb_res_query_client_resources(connection, client.data->resource_base), nullptr));
        if (!resources) continue;
        for (auto type = xcb_res_query_client_resources_types_iterator(resources.get()); type.rem > 0;
             xcb_res_type_next(&type)) {
            count += type.data->count;
        }
    }
    return count;
}

// Measures what 200 capturers leave behind, compared with the first ten.
template <typename Make>
void measureLeftovers(benchmark::State& state, const Make& make) {
    const TestMachine machine;
    const MachineScreen screen("800x600");
    const auto useUp = [&](int count) {
        for (int i = 0; i < count; ++i) {
            Sink sink;
            const std::unique_ptr<rc::IScreenCapturer> capturer = make(i);
            if (capturer->init() != rc::IScreenCapturer::ResultCode::Success) std::abort();
            capturer->selectMonitor(0);
            capturer->startCapturing();
            capturer->OnVideoFrameSinkChange(&sink);
            sink.waitFor(1);
        }
        // Memory that ended threads leave for the next ones does not count.
        malloc_trim(0);
    };
    for (auto _ : state) {
        useUp(10);
        const auto before = belongingsOf();
        const auto sharedBefore = countSharedMemory(), resourcesBefore = countScreenResources();
        useUp(200);
        const auto after = belongingsOf();
        state.counters["MB more"] = after.megabytes - before.megabytes;
        state.counters["threads more"] = after.threads - before.threads;
        state.counters["files more"] = after.files - before.files;
        state.counters["shared memory more"] = countSharedMemory() - sharedBefore;
        state.counters["X resources more"] = countScreenResources() - resourcesBefore;
    }
}

// Changes between the two capturers.
void changes(benchmark::State& state) {
    measureLeftovers(state, [](int i) -> std::unique_ptr<rc::IScreenCapturer> {
        if (i % 2 == 0) return std::make_unique<rc::ScreenCapturerDeskDup>(false, 30);
        return std::make_unique<rc::ScreenCapturer>(false, 30);
    });
}
BENCHMARK(changes)->Iterations(1)->Unit(benchmark::kSecond);

// Combines all ways to notice changes with all ways to read the pixels.
void capturers(benchmark::State& state) {
    measureLeftovers(state, [](int i) {
        constexpr DWORD providers[] = {QDMFullscreenUpdatedProvider, QDMHookProvider | QDMWindowMsgProvider,
                                       QDMDiffPicker};
        constexpr QDMGrabber grabbers[] = {QDMGrabber::BitBlt, QDMGrabber::Magnifier,
                                           QDMGrabber::MegaGrabber};
        rc::CaptureOptions options;
        options.providers = providers[i % 3];
        options.grabber = grabbers[i / 3 % 3];
        return std::make_unique<rc::ScreenCapturer>(true, 30, options);
    });
}
BENCHMARK(capturers)->Iterations(1)->Unit(benchmark::kSecond);

void logLines(benchmark::State& state) {
    rc::initLogWrapper(common::ILogger::Level::Info);
    common::Logger::init("Benchmark", common::ILogger::Level::Info);
    const auto logMillion = [] {
        for (int i = 0; i < 1'000'000; ++i) {
            QDMLog(QDMLogLevel::Info, "ScrSrv", "Benchmark", "line %d of many", i);
            if (i % 10'000 == 0) common::Logger::flush();
        }
        return memory("VmRSS");
    };
    for (auto _ : state) {
        // The first million lines include the memory for the log files.
        const double before = logMillion();
        state.counters["MB more"] = logMillion() - before;
    }
    common::Logger::shutdown();
    QDMSetLogger(nullptr);
}
BENCHMARK(logLines)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
