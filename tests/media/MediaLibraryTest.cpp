// The media library between this process and a real browser, which uses the technician's page's own module.
#include <catch2/catch.hpp>

#include <signal.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>
#include <random>
#include <regex>
#include <thread>
#include <vector>

#include "platform/system/ProcessTable.h"
#include "qdmmedialib.h"
#include "support/Browser.h"
#include "support/Inbox.h"
#include "support/MediaLine.h"
#include "support/StandIn.h"
#include "support/TestMachine.h"

using namespace qdmmedialib;

namespace {

// Paints the picture whenever the library wants one, and never again: the screen stands still.
class Painter final : public IVideoCaptureListener {
public:
    void OnVideoFrameSinkChange(IVideoFrameSink* sink) override {
        _sink = sink;
        sinks.put(sink != nullptr);
        if (sink) paint(0xFFC83232);
    }
    void paint(std::uint32_t colour, int width = 640, int height = 480) {
        paint(std::vector<std::uint32_t>(static_cast<std::size_t>(width * height), colour), width, height);
    }
    void paint(const std::vector<std::uint32_t>& pixels, int width, int height) {
        _sink.load()->push(
            IVideoFrame::CreateFromARGB(pixels.data(), pixels.size() * 4, width, height, true, 0, 0));
    }

    Inbox<bool> sinks;

private:
    std::atomic<IVideoFrameSink*> _sink = nullptr;
};

// The client's side of a session, as the remote control would be.
class Customer final : INetwork, IMediaSessionListener, IEndpointMessageListener, ILoggerListener {
public:
    Customer() {
        _library->setLogLevel(4);
        _library->setLoggerListener(this);
        SessionFeatures features;
        features.iceCheckingTimeoutMs = 1000;
        session.reset(_library->createSession(this, features, {}, {}, "Test", 0));
        session->setListener(this);
        session->setEndpointMessageListener(this);
        session->start();
        session->setVideoCaptureListener(&painter);
    }
    ~Customer() override { session->setVideoCaptureListener(nullptr); }

    void hear(const std::string& json) const { _listener->pushMessage(json.c_str()); }

    Painter painter;
    Inbox<std::string> signals;
    Inbox<std::string> messages;
    Inbox<std::string> events;
    Inbox<std::string> lines;

private:
    struct Release {
        template <typename T>
        void operator()(T* object) const {
            object->release();
        }
    };

    void send(const char* json) override { signals.put(json); }
    void setListener(INetworkListener* listener) override { _listener = listener; }
    void onMessage(const char* text) override { messages.put(text); }
    void onError(std::uint8_t code, const char* message) override {
        events.put("error " + std::to_string(code) + ' ' + message);
    }
    void onConnected() override { events.put("connected"); }
    void onDisconnected() override { events.put("disconnected"); }
    void onClosed() override { events.put("closed"); }
    void onDataChannelConnected() override { events.put("channel"); }
    void onDataChannelClosed() override {}
    void onStream(const char* label) override { events.put(std::string("stream ") + label); }
    void onPeerDisconnected(const char* peer) override { events.put(std::string("without ") + peer); }
    void onCallQuality(std::uint8_t quality) override { events.put("quality " + std::to_string(quality)); }
    void error(const char* line) override { lines.put(line); }
    void trace(const char*) override {}
    void info(const char*) override {}
    void warning(const char* line) override { lines.put(line); }

    INetworkListener* _listener = nullptr;
    std::unique_ptr<IZizovIzovevIdi, Release> _library{IZizovIzovevIdi::CreateZizovIzovevIdi({1})};

public:
    std::unique_ptr<IMediaSession, Release> session;
};

// A technician's page with nothing but the connection; the test is the road for its signals.
class Technician {
public:
    Technician() {
        _browser.open(_service.pageUrl());
        _browser.waitFor(R"((import('/page/media.js').then(({MediaConnection}) => {
            window.video = document.createElement('video');
            Object.assign(video, {autoplay: true, muted: true});
            document.body.replaceChildren(video);
            window.signals = [];
            window.messages = [];
            window.media = new MediaConnection(video, text => signals.push(text), {message: m => messages.push(m)});
        }), true))");
        _browser.waitFor("window.media !== undefined");
    }

    std::string offer() const {
        evaluate("media.offer()");
        return parse(_browser.waitFor("signals.shift()"));
    }
    // Offers and connects.
    void connect(Customer& customer) const {
        const auto answers = customer.signals.values().size();
        customer.hear(offer());
        const auto answer = customer.signals.waitFor(answers + 1).at(answers);
        INFO(answer);
        REQUIRE(answer.find("\"answer\"") != std::string::npos);
        evaluate("media.receive(" + quote(answer) + ")");
    }
    void connect(Customer& customer, MediaLine& line) const {
        line.lead(_browser);
        connect(customer);
        line.join(_browser);
    }
    // The colour in the middle of the picture, as rgb in tens.
    std::string waitForColour(const std::string& colour) const {
        return _browser.waitFor(R"((() => {
            const pixel = new OffscreenCanvas(1, 1).getContext('2d');
            pixel.drawImage(video, 320, 240, 1, 1, 0, 0, 1, 1);
            const [red, green, blue] = pixel.getImageData(0, 0, 1, 1).data.map(value => Math.round(value / 10));
            return video.videoWidth && `${red} ${green} ${blue}` === ')" +
                                colour + "' && `${video.videoWidth}x${video.videoHeight}`; })()");
    }
    void evaluate(const std::string& script) const { _browser.waitFor("(" + script + ", true)"); }
    const Browser& browser() const { return _browser; }

private:
    // From JSON text to text, and back.
    std::string parse(const std::string& json) const {
        std::string text;
        for (std::size_t i = 1; i + 1 < json.size(); ++i) {
            if (json[i] != '\\') {
                text += json[i];
            } else {
                const char next = json[++i];
                text += next == 'n' ? '\n' : next == 'r' ? '\r' : next;
            }
        }
        return text;
    }
    std::string quote(const std::string& text) const {
        std::string json = "\"";
        for (const char character : text) {
            if (character == '"' || character == '\\') json += '\\';
            json += character;
        }
        return json + '"';
    }

    const StandIn _service{StandIn::Security::None};
    const Browser _browser;
};

} // namespace

TEST_CASE("A browser sees the picture and exchanges messages, also with a media program that takes over") {
    const TestMachine machine;
    Customer customer;
    // Nobody has offered yet, so the page is asked to.
    CHECK(customer.signals.waitFor(1).at(0) == R"({"type":"restart","data":""})");

    const Technician technician;
    technician.connect(customer);
    CHECK(customer.events.waitForMatch([](const auto& event) { return event == "channel"; }));
    // Connected, but nothing is shown before the stream starts.
    CHECK(customer.painter.sinks.values().empty());
    customer.session->startLocalStream(0, true);
    CHECK(technician.waitForColour("20 5 5") == "\"640x480\"");

    technician.evaluate("media.say('SelectMonitor', {monitorId: 1})");
    CHECK(customer.messages.waitFor(1).size() == 1);

    SECTION("A new offer replaces the connection, and the screen that stands still is there again") {
        technician.connect(customer);
        technician.waitForColour("20 5 5");
    }
    SECTION("When the program is killed, another one takes over") {
        const auto isProgram = [](const auto& process) {
            return process.executable.filename() == "ZizovIzovevIdi.exe";
        };
        const auto processes = platform::runningProcesses();
        const auto program = std::find_if(processes.begin(), processes.end(), isProgram);
        REQUIRE(program != processes.end());
        kill(static_cast<pid_t>(program->id), SIGKILL);
        CHECK(customer.signals.waitFor(3).back() == R"({"type":"restart","data":""})");
        technician.connect(customer);
        technician.waitForColour("20 5 5");
    }
    SECTION("Nothing is shown to anybody once the stream has stopped") {
        customer.session->stopLocalStream(0, false);
        CHECK_FALSE(customer.painter.sinks.waitFor(2).at(1));
        technician.connect(customer);
        CHECK(customer.events.waitForMatch([](const auto& event) { return event == "disconnected"; }));
        technician.evaluate("signals.length = 0");
        CHECK(customer.painter.sinks.values().size() == 2);
        customer.session->disconnect();
        const auto events = customer.events.values();
        for (const std::string event : {"stream screen", "without technician", "closed"})
            CHECK(std::count(events.begin(), events.end(), event) == 1);
    }
}

TEST_CASE("What appears while the line is away is seen when it is back, also when nothing else moves") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    MediaLine line;
    technician.connect(customer, line);
    customer.session->startLocalStream(0, true);
    technician.waitForColour("20 5 5");

    std::this_thread::sleep_for(std::chrono::seconds(4));
    line.setDead(true);
    customer.painter.paint(0xFF3232C8);
    // A browser that misses something asks for a whole picture every 3 s, and the last time in vain.
    std::this_thread::sleep_for(std::chrono::milliseconds(4400));
    const auto start = std::chrono::steady_clock::now();
    line.setDead(false);
    CHECK(technician.waitForColour("5 5 20") == "\"640x480\"");
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(3));
}

TEST_CASE("A good line is used soon, when the browser was busy as the first packets came and after a gap") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    MediaLine line;
    line.holdFirstPackets();
    technician.connect(customer, line);
    customer.session->startLocalStream(0, true);
    technician.waitForColour("20 5 5");

    // Takes all that it can get.
    std::vector<std::uint32_t> noise(640 * 480);
    std::minstd_rand random;
    const auto play = [&](std::chrono::milliseconds time) {
        for (const auto end = std::chrono::steady_clock::now() + time; std::chrono::steady_clock::now() < end;
             std::this_thread::sleep_for(std::chrono::milliseconds(33))) {
            for (auto& pixel : noise) pixel = 0xFF000000 | static_cast<std::uint32_t>(random());
            customer.painter.paint(noise, 640, 480);
        }
    };
    play(std::chrono::seconds(3));
    auto before = line.carried();
    play(std::chrono::seconds(2));
    CHECK(line.carried() - before > 1'500'000);

    line.setDead(true);
    play(std::chrono::seconds(6));
    line.setDead(false);
    play(std::chrono::milliseconds(300));
    before = line.carried();
    play(std::chrono::seconds(1));
    CHECK(line.carried() - before > 1'300'000);
}

TEST_CASE("A small change after a rest does not flood a thin line") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    MediaLine line;
    technician.connect(customer, line);
    line.setRate(150);
    customer.session->startLocalStream(0, true);
    technician.waitForColour("20 5 5");
    customer.painter.paint(0xFF32C832);
    technician.waitForColour("5 20 5");

    // By now the library has learned how thin the line is.
    std::this_thread::sleep_for(std::chrono::seconds(10));
    const auto before = line.lost();
    customer.painter.paint(0xFF3232C8);
    technician.waitForColour("5 5 20");
    std::this_thread::sleep_for(std::chrono::seconds(1));
    CHECK(line.lost() - before < 20'000);
}

TEST_CASE(
    "On a thin line a page comes from its top, and what a whole picture weighs is sent only if it is "
    "needed") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    const auto& browser = technician.browser();
    technician.connect(customer);
    customer.session->startLocalStream(0, true);
    technician.waitForColour("20 5 5");
    customer.session->setVideoBandwidthEstimate(100, 200);
    browser.waitFor(R"((() => {
        const canvas = new OffscreenCanvas(64, 16).getContext('2d', {willReadFrequently: true});
        const isText = y => {
            canvas.drawImage(video, 0, y, 64, 16, 0, 0, 64, 16);
            const pixels = canvas.getImageData(0, 0, 64, 16).data;
            return Math.max(...pixels) - Math.min(...pixels.filter((value, i) => i % 4 === 0)) > 200;
        };
        window.seen = {};
        (function look() {
            const isTop = isText(0), isBottom = isText(1000);
            if (!isTop && !isBottom) seen = {};
            if (isTop) seen.top ??= Date.now();
            if (isBottom) seen.bottom ??= Date.now();
            requestAnimationFrame(look);
        })();
        setInterval(async () => {
            const parts = new Map(await media.connection.getStats());
            for (const part of parts.values()) {
                if (part.type !== 'inbound-rtp') continue;
                window.codec = parts.get(part.codecId)?.mimeType;
                window.wholePictures = part.keyFramesDecoded;
            }
        }, 100);
        return true;
    })())");

    // What weighs as much as a page of small letters.
    constexpr std::size_t width = 1920, height = 1080;
    std::vector<std::uint32_t> page(width * height, 0xFFFFFFFF);
    std::minstd_rand random;
    for (std::size_t y = 0; y < height; y += 2) {
        for (std::size_t x = 0; x < 1200 && y % 16 < 8; x += 2) {
            if (random() % 4 != 0) continue;
            for (const auto at : {y * width + x, (y + 1) * width + x}) page[at] = page[at + 1] = 0xFF000000;
        }
    }
    customer.painter.paint(0xFFFFFFFF, width, height);
    browser.waitFor("window.codec === 'video/AV1' && video.videoWidth === 1920 && seen.top === undefined");
    customer.painter.paint(page, width, height);
    browser.waitFor("seen.bottom !== undefined");
    CHECK(browser.waitFor("String(seen.bottom - seen.top > 500)") == "\"true\"");

    // Sharpened after some seconds, then at rest for so long that the browser asks for a whole picture.
    const auto before = browser.waitFor("window.wholePictures");
    std::this_thread::sleep_for(std::chrono::seconds(10));
    for (std::size_t i = 0; i < 16; ++i) page[(height - 1) * width - 1 - i] = 0xFF000000;
    customer.painter.paint(page, width, height);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    CHECK(browser.waitFor("window.wholePictures") == before);

    customer.session->setVideoBandwidthEstimate(5000, 20'000);
    customer.painter.paint(0xFFFFFFFF, width, height);
    browser.waitFor("window.codec === 'video/H264'");
}

TEST_CASE("What is no offer costs one line in the log") {
    const TestMachine machine;
    Customer customer;
    const std::string json = GENERATE(as<std::string>(), "no JSON", "[]", R"({"type": "offer"})",
                                      R"({"type": "offer", "data": "no SDP"})", "{\"type\": \"cut off \xE6",
                                      std::string(10'000'000, '['));
    customer.hear(json);
    CHECK(customer.lines.waitFor(1).size() == 1);
    CHECK(customer.events.values().empty());
}

TEST_CASE("An offer that no browser makes is refused, and the next one answered") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    const auto usual = technician.offer();
    const std::pair<const char*, const char*> changes[] = {{"a=setup:actpass", "a=setup:holdconn"},
                                                           {"a=max-message-size:", "a=max-message-size:-"}};
    std::size_t refused = 0;
    for (const auto& [line, other] : changes) {
        REQUIRE(usual.find(line) != usual.npos);
        customer.hear(std::regex_replace(usual, std::regex(line), other));
        CHECK(customer.lines.waitFor(++refused).back() == "An offer was refused: no browser makes such ones");
    }
    // What it says of bitrates counts for nothing, and ends nothing.
    customer.hear(std::regex_replace(usual, std::regex("a=fmtp:\\d+ "), "$&x-google-min-bitrate=2147484;"));
    technician.connect(customer);
    CHECK(customer.lines.values().size() == std::size(changes));
}

TEST_CASE("However fast offers come, the program only has the last ones to deal with") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    const auto usual = technician.offer();
    std::string places;
    for (int port = 20'000; port < 23'000; ++port)
        places += "a=candidate:1 1 udp 1 127.0.0.1 " + std::to_string(port) + " typ host\\r\\n";
    const std::regex setup("a=setup:actpass");
    const auto longOne =
        std::regex_replace(usual, setup, places + "$&", std::regex_constants::format_first_only);
    for (int i = 0; i < 2000; ++i) customer.hear(longOne);
    customer.hear(std::regex_replace(usual, setup, "a=setup:holdconn"));
    CHECK(customer.lines.waitForMatch(
        [](const auto& line) { return line == "An offer was refused: no browser makes such ones"; }));
    technician.connect(customer);
}

TEST_CASE("The largest desktops come as large as H.264 can have them") {
    const TestMachine machine;
    Customer customer;
    const Technician technician;
    technician.connect(customer);
    customer.session->setMaxResolution(0, 0);
    customer.session->startLocalStream(0, true);
    technician.waitForColour("20 5 5");
    // Two monitors beside each other. The second one has the fewest pixels that are too many blocks.
    const auto [width, height, seen] = GENERATE(table<int, int, const char*>(
        {{7680, 2160, "5774x1624 video/H264"}, {5762, 1634, "5756x1632 video/H264"}}));
    customer.painter.paint(0xFF3232C8, width, height);
    CHECK(technician.browser().waitFor(R"((async () => {
        const stats = [...(await media.connection.getStats()).values()];
        const video = stats.find(each => each.type === 'inbound-rtp');
        window.seen = `${video.frameWidth}x${video.frameHeight} ${stats.find(each => each.id === video.codecId).mimeType}`;
    })(), window.seen && !window.seen.startsWith('640x') && window.seen)") == '"' + std::string(seen) + '"');
}
