/*
 * Tests the links between the client's processes with real processes. A Peer starts a copy of this
 * program, which runs the hidden test case "a process of the client". There a LinkedProcess
 * follows the orders that the Peer tells it and reports its events, one line each, over a socket
 * pair. The order of the lines heard is thus the order of the events. The children inherit the
 * environment, so the transport must be chosen before the first Peer starts, and the TestMachine
 * is declared before the peers so that it outlives them.
 */
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <sstream>
#include <thread>
#include <utility>
#include <vector>

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "interprocess/IpcController.h"
#include "interprocess/IpcLocalSocketController.h"
#include "platform/state/PipePath.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/Built.h"
#include "support/TestMachine.h"
#include "text/Text.h"

using namespace std::chrono_literals;
using Kind = helper::ApplicationType;
namespace fs = std::filesystem;

namespace {

// The file descriptor on which a process and the test exchange lines.
constexpr int Line = 3;

// The newline goes out in the same write, so that a line from another thread can't come between a
// text and its end.
void writeLine(int file, const std::string& line) {
    if (write(file, (line + "\n").data(), line.size() + 1) < 0) std::abort();
}

// With this environment variable, the links use message queues. Otherwise they use local sockets.
constexpr const char* queuesSwitch = "LINKS_OVER_QUEUES";

bool isOverQueues() {
    return std::getenv(queuesSwitch) != nullptr;
}

std::unique_ptr<interprocess::IIpcController> makeController(const std::string& name,
                                                             common::ITaskScheduler& scheduler,
                                                             IIpcQtSocketPlugin& qt) {
    // A program that is not part of the client has no application type.
    const auto own = helper::toApplicationType(name);
    // Both kinds get the same name and the suffix "test". The endpoint "Attended_test" and the
    // queue file "test_Attended" in the tests below depend on it.
    if (isOverQueues()) {
        return std::make_unique<interprocess::IpcController>(
            name, "test", scheduler, std::make_unique<common::Logger>("IpcController"), own);
    }
    return std::make_unique<interprocess::IpcLocalSocketController>(
        name, "test", scheduler, &qt, std::make_unique<common::Logger>("IpcLocalSocketController"), own);
}

// A process of the client with nothing but its links. It obeys the test, and reports events: "connected
// Attended", "message Attended text".
class LinkedProcess final : private interprocess::IIpcControllerClient {
public:
    LinkedProcess(const std::string& name, common::ITaskScheduler& scheduler, IIpcQtSocketPlugin& qt)
        : _qt(qt),
          _controller(makeController(name, scheduler, qt)),
          _queue(scheduler.createTaskQueue("LinkedProcess")) {
        // The observer comes before the start, or the report "listening" could be missed, for
        // which the constructor of Peer waits.
        _controller->addObserver(this);
        _controller->start();
    }

    // Runs on a thread of its own, since reading blocks. It returns when the test closes its side,
    // which is how a process is told to end.
    void readOrders() {
        std::string order;
        for (char next; read(Line, &next, 1) == 1;) {
            if (next != '\n') {
                order += next;
            } else {
                // The order is followed on the queue, one after the other with the rest. The
                // exchange empties the buffer for the next line.
                _queue->push([this, order = std::exchange(order, "")] { follow(order); });
            }
        }
    }

private:
    void follow(const std::string& line) {
        std::istringstream words(line);
        std::string order, name, text;
        // A text ends at the first space, so the tests send texts without spaces. Words that are
        // missing stay empty.
        words >> order >> name >> text;
        const auto kind = helper::toApplicationType(name);
        if (order == "send") _controller->send(kind, text);
        if (order == "send-huge") _controller->send(kind, std::string(100'000'000, 'x'));
        // The answer shares the line with the events. A test can therefore use it as a sign that
        // all earlier orders were followed.
        if (order == "send-now") writeLine(Line, _controller->sendSync(kind, text) ? "sent" : "refused");
        if (order == "ask") _controller->connectToService(name);
        if (order == "greet") _greeted = name;
        if (order == "disconnect") _controller->disconnectApplication(kind, true);
        if (order == "stop") _controller->stop();
        if (order == "count") count(kind);
        if (order == "rest") rest(name + "_test");
    }
    // Blocks the thread of the sockets for a while, as a slow check of a peer does.
    void rest(const std::string& ownEndpoint) {
        // The process visits its own endpoint. It reports "resting" before it sleeps, so the test
        // knows that the thread is blocked from then on.
        _visit = _qt.createIpcLocalSocket(ownEndpoint, ownEndpoint, [](IIpcLocalSocket*, const std::string&) {
            writeLine(Line, "resting");
            std::this_thread::sleep_for(1s);
        });
    }
    // Sends two hundred numbers in a second.
    void count(Kind kind) {
        // The process id stands before the number, as in "1234:1". A restarted process begins at 1
        // again, and only the id tells its numbers from those of the one before.
        _queue->push(
            [this, kind, number = 0](bool& runAgain, std::uint32_t) mutable {
                _controller->send(kind, std::to_string(getpid()) + ":" + std::to_string(++number));
                runAgain = true;
            },
            5);
    }

    void onIpcListening(const std::string& name) override { writeLine(Line, "listening " + name); }
    void onIpcClientConnected(const std::string& name) override {
        writeLine(Line, "connected " + name);
        // This is sent from within the event itself, the earliest moment at which the process
        // knows of the link.
        if (name == _greeted) _controller->send(helper::toApplicationType(name), "greeting");
    }
    void onIpcClientDisconnected(const std::string& name) override {
        writeLine(Line, "disconnected " + name);
    }
    void onIpcClientMessageReceived(const Kind& from, const std::string& json) override {
        writeLine(Line, std::string("message ") + helper::toString(from) + " " + json);
    }

    IIpcQtSocketPlugin& _qt;
    QtOwned<IIpcLocalSocket> _visit;
    const std::unique_ptr<interprocess::IIpcController> _controller;
    // Declared after the controller, so it is destroyed first, while the controller that its tasks
    // use still exists.
    std::unique_ptr<common::ITaskQueue> _queue;
    // This process gets a message as soon as it is connected.
    std::string _greeted;
};

// Runs another process, which ends with this object at the latest.
class Peer {
public:
    explicit Peer(const std::vector<std::string>& command) {
        int ends[2];
        // Both ends close at exec, and only the copy at Line stays open in the child. Otherwise
        // later peers would inherit the ends of earlier ones, and the death of a process would not
        // close its line.
        REQUIRE(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) == 0);
        std::vector<char*> arguments;
        // The list is made before the fork, so that the child needs only system calls until exec.
        // It points into the strings of the command and ends with null, as execv demands.
        for (const auto& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
        arguments.push_back(nullptr);
        _line = ends[0];
        _process = fork();
        if (_process == 0) {
            dup2(ends[1], Line);
            // The child is a test program too, and its report would otherwise mix with that of the
            // test.
            dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);
            execv(arguments[0], arguments.data());
            // Reached only if execv failed. Unlike exit, it does not flush the buffers or run the
            // exit handlers that were copied from the test.
            _exit(1);
        }
        // If the test kept this end, hear() would not notice that the process has ended and would
        // wait for its time limit.
        close(ends[1]);
    }
    // Runs a process of the client.
    explicit Peer(const std::string& name) : Peer(commandOf(name)) { CHECK(hear() == "listening " + name); }
    ~Peer() { kill(); }

    static std::vector<std::string> commandOf(const std::string& name) {
        // The second word picks the hidden test case. Catch takes what follows -n as the name of
        // the run, and the test case reads it as the name of the process.
        return {install(fs::canonical("/proc/self/exe"), name), "a process of the client", "-n", name};
    }

    // Installs a program in the place of the client's program of this kind.
    static fs::path install(const fs::path& program, const std::string& kind) {
        const auto name = helper::GetExecutableName(helper::toApplicationType(kind));
        const auto file = installation() / text::toUtf8(name);
        fs::create_directory(installation());
        // Remove the old file first, since it may be running.
        fs::remove(file);
        fs::copy_file(program, file);
        return file;
    }
    // MACHINE_DIR must be set before this is called, since a path can't be made from null.
    static fs::path installation() { return fs::path(std::getenv("MACHINE_DIR")) / "client"; }

    void tell(const std::string& order) const { writeLine(_line, order); }

    // The next line. It is empty when the process has ended, or after a long time without a line.
    std::string hear() const {
        // The 30 seconds begin anew with each character.
        std::string line;
        pollfd source{_line, POLLIN, 0};
        char next;
        while (poll(&source, 1, 30'000) > 0 && read(_line, &next, 1) == 1 && next != '\n') line += next;
        return line;
    }
    // Whether the process has sent something.
    bool hasSpoken() const {
        pollfd source{_line, POLLIN, 0};
        // With a time of 0, poll answers at once.
        return poll(&source, 1, 0) > 0;
    }
    // Waits for this line, and skips all other lines.
    bool hears(const std::string& expected) const {
        // An empty line means the end or a long silence, so the search stops there.
        for (auto line = hear(); !line.empty(); line = hear()) {
            if (line == expected) return true;
        }
        return false;
    }

    void kill() {
        // A process that was already waited for is 0 here. To kill 0 would hit the whole process
        // group, with the test in it.
        if (_process == 0) return;
        ::kill(_process, SIGKILL);
        end();
    }
    // Not to be called after kill() or end(), when the process is 0 and the signal would go to the
    // test's own group.
    void signal(int number) const { ::kill(_process, number); }
    // Lets the process end by itself, and returns its exit status.
    int end() {
        // Closes only the sending side. The process then finds no more orders, stops its scheduler
        // and leaves its test case, while it can still write its last lines.
        shutdown(_line, SHUT_WR);
        int status = 0;
        // The number is set to 0 in the same step, so that the destructor does not kill or wait
        // again.
        waitpid(std::exchange(_process, 0), &status, 0);
        close(_line);
        // This is the raw status from waitpid. It is 0 only if the process ended without a signal
        // and with code 0.
        return status;
    }

private:
    int _line;
    pid_t _process;
};

// Three processes that send numbers to each other. The test kills them one after the other at random moments.
class CountingFamily {
public:
    CountingFamily() {
        for (std::size_t i = 0; i < names.size(); ++i) start(i);
    }

    void killOne() {
        const auto victim = _random() % names.size();
        // The wait of up to 299 ms lets numbers flow, so that the kill comes at another point each
        // time.
        listen(std::chrono::milliseconds(_random() % 300));
        // The destructor of Peer kills the process and waits until it is gone.
        _peers[victim].reset();
        if (_random() % 2 == 0) {
            // Also kill the next process, while it creates its queue.
            const Peer unlucky(Peer::commandOf(names[victim]));
            // This constructor does not wait for "listening", so the kill at the end of the block,
            // less than 60 ms later, can hit any step of the start.
            std::this_thread::sleep_for(std::chrono::microseconds(_random() % 60'000));
        }
        start(victim);
    }

    // Waits until all processes receive messages from all others.
    bool isHealed() {
        // Only messages that are read from now on count, not the links seen before the kill.
        _links.clear();
        const auto deadline = std::chrono::steady_clock::now() + 10s;
        while (_links.size() < 6 && std::chrono::steady_clock::now() < deadline) listen(20ms);
        // Three processes with two receivers each make six directions.
        return _links.size() == 6;
    }

    // How many numbers arrived twice or in the wrong order.
    int disorder() const { return _disorder; }

private:
    void start(std::size_t i) {
        _peers[i] = std::make_unique<Peer>(names[i]);
        // The three form a ring: for i = 2, the next is 0 and the one after it is 1. Each asks
        // only for its next, so each pair is asked for from one side, but the numbers must flow
        // both ways.
        const auto& next = names[(i + 1) % names.size()];
        const auto& afterNext = names[(i + 2) % names.size()];
        for (const auto& order : {"ask " + next, "count " + next, "count " + afterNext})
            _peers[i]->tell(order);
    }

    void listen(std::chrono::milliseconds time) {
        const auto end = std::chrono::steady_clock::now() + time;
        // Looks at the lines at least once, even if the random time is 0.
        do {
            for (std::size_t i = 0; i < names.size(); ++i) {
                while (_peers[i] && _peers[i]->hasSpoken()) note(names[i], _peers[i]->hear());
            }
            // Without this pause the loop would use a whole processor and slow the processes under
            // test.
            std::this_thread::sleep_for(1ms);
        } while (std::chrono::steady_clock::now() < end);
    }

    // The line looks like "message Attended 1234:56".
    void note(const std::string& to, const std::string& line) {
        std::istringstream words(line);
        std::string what, from;
        int sender = 0, number = 0;
        char colon = 0;
        // Other reports, such as "connected Attended", have no number. The reading fails on them
        // and they are skipped.
        if (!(words >> what >> from >> sender >> colon >> number) || what != "message") return;
        // A new pair begins with 0, so its first number is in order. After 5, another 5 or a 4
        // counts as disorder, but a 9 does not: a kill may lose messages, and this looks only for
        // repeats and steps back.
        auto& last = _last[{to, sender}];
        if (number <= last) ++_disorder;
        // Also set after a step back, so that 5, 3, 4 counts once and not twice.
        last = number;
        _links.insert({from, to});
    }

    // The position is also the index in _peers, whose size must match.
    const std::vector<std::string> names{"Attended", "ProcessChecker", "AttendedUi"};
    std::mt19937 _random{std::random_device{}()};
    std::unique_ptr<Peer> _peers[3];
    // The last number, by receiver and sending process.
    std::map<std::pair<std::string, int>, int> _last;
    // The sender comes first here, while in _last the receiver does.
    std::set<std::pair<std::string, std::string>> _links;
    int _disorder = 0;
};

void useEitherTransport() {
    // Catch runs the test case once for each value, so every test that calls this runs over both
    // transports.
    if (GENERATE(false, true)) {
        setenv(queuesSwitch, "1", 1);
    } else {
        unsetenv(queuesSwitch);
    }
    // INFO would end with this function, before the checks of the test that it should explain.
    UNSCOPED_INFO((isOverQueues() ? "over queues" : "over sockets"));
}

// A program that only knows the form of a text: its length in bytes, then UTF-16, both in network order. It
// prints the first text that it receives.
constexpr const char* rawPeer = R"(
import os, socket, struct, sys
def frame(text):
    data = text.encode('utf-16-be')
    return struct.pack('>I', len(data)) + data
link = socket.socket(socket.AF_UNIX)
link.connect(sys.argv[1])
received = b''
try:
    for byte in frame('AttendedUi') + frame('') + frame('Gr\u00fc\U0001F600'):
        link.send(bytes([byte]))
    received = link.makefile('rb').read(len(frame('pong\U0001F600')))
except OSError:
    pass
os.write(3, received[4:].decode('utf-16-be').encode() + b'\n' if received else b'refused\n')
)";

} // namespace

TEST_CASE("a process of the client", "[.]") {
    // Peer passes the name with -n. It becomes the name of the log, of the endpoint and of the
    // process.
    const std::string name = Catch::getCurrentContext().getConfig()->name();
    common::Logger::init(name, common::ILogger::Level::Trace);
    const auto scheduler =
        common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms);
    QtCorePlatform qt(scheduler.get(), nullptr, name);
    LinkedProcess process(name, *scheduler, qt);
    // Reading blocks, and so does run(), so each needs its own thread. When the orders end, stop()
    // lets run() return. The join must come before the process and the scheduler are destroyed,
    // which the thread uses.
    std::thread orders([&] {
        process.readOrders();
        scheduler->stop();
    });
    scheduler->run();
    orders.join();
}

TEST_CASE("processes find each other in any order, and what was said before they met comes first") {
    useEitherTransport();
    const TestMachine machine;
    Peer service("Attended");
    // Nobody else runs yet. The plain sends wait for their receivers, but send-now wants an answer
    // at once and is refused.
    service.tell("greet ProcessChecker");
    service.tell("ask ProcessChecker");
    service.tell("send ProcessChecker one");
    service.tell("send ProcessChecker two");
    service.tell("send AttendedUi hello");
    service.tell("send-now AttendedUi lost");
    CHECK(service.hear() == "refused");

    Peer checker("ProcessChecker");
    CHECK(checker.hear() == "connected Attended");
    CHECK(checker.hear() == "message Attended one");
    CHECK(checker.hear() == "message Attended two");
    // The greeting is sent as soon as the link is there. It would overtake "one" and "two" if
    // those were handed over only later.
    CHECK(checker.hear() == "message Attended greeting");
    CHECK(service.hear() == "connected ProcessChecker");

    Peer ui("AttendedUi");
    ui.tell("ask Attended");
    // The report of the connection comes before this and is skipped.
    CHECK(ui.hears("message Attended hello"));
    ui.tell("send-now Attended thanks");
    CHECK(ui.hears("sent"));
    CHECK(service.hear() == "connected AttendedUi");
    CHECK(service.hear() == "message AttendedUi thanks");

    // Each ends by itself while links to the others may still be open, and must not hang or crash
    // on them.
    CHECK(ui.end() == 0);
    CHECK(service.end() == 0);
    CHECK(checker.end() == 0);
}

TEST_CASE("a message that is too long holds back no other") {
    useEitherTransport();
    const TestMachine machine;
    Peer service("Attended");
    // The first long message waits for a link that does not exist yet, and the second below meets
    // an open one. Both ways must let the next message through.
    service.tell("send-huge AttendedUi");
    service.tell("send AttendedUi first");
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    CHECK(ui.hears("message Attended first"));
    service.tell("send-huge AttendedUi");
    service.tell("send AttendedUi second");
    CHECK(ui.hears("message Attended second"));
}

TEST_CASE("links heal after either process was killed") {
    useEitherTransport();
    const TestMachine machine;
    Peer service("Attended");
    Peer checker("ProcessChecker");
    service.tell("ask ProcessChecker");
    CHECK(service.hear() == "connected ProcessChecker");

    checker.kill();
    // Read before the next order, so that the message is sent when the service already knows of
    // the loss. The case where it does not know yet has its own test below.
    CHECK(service.hear() == "disconnected ProcessChecker");
    service.tell("send ProcessChecker again");
    Peer secondChecker("ProcessChecker");
    CHECK(secondChecker.hear() == "connected Attended");
    CHECK(secondChecker.hear() == "message Attended again");
    // More reports of the absence may come before this, so lines are skipped here.
    CHECK(service.hears("connected ProcessChecker"));

    // A short absence is not reported.
    secondChecker.kill();
    Peer thirdChecker("ProcessChecker");
    // Here no line may be skipped: a "disconnected" before it would fail the check.
    CHECK(service.hear() == "connected ProcessChecker");

    service.kill();
    // Now the side that asked for the link has died. Its successor has to ask again, and the
    // checker, which stayed, must accept it.
    Peer secondService("Attended");
    secondService.tell("ask ProcessChecker");
    CHECK(secondService.hear() == "connected ProcessChecker");
    thirdChecker.tell("send Attended welcome");
    CHECK(secondService.hear() == "message ProcessChecker welcome");
}

TEST_CASE("what is said after a process has ended is for its successor, however late the news comes") {
    const TestMachine machine;
    // The standstill that this test needs is one of the thread of the sockets, so queues are left
    // out.
    unsetenv(queuesSwitch);
    const Peer checker("ProcessChecker");
    Peer service("Attended");
    CHECK(checker.hear() == "connected Attended");
    checker.tell("rest ProcessChecker");
    // From here the checker can't notice for a second that its peer dies. The kill and both sends
    // have to fall into that time.
    CHECK(checker.hear() == "resting");
    service.kill();
    checker.tell("send Attended one");
    checker.tell("send Attended two");
    const Peer successor("Attended");
    // Both texts were meant for a link that was already dead. They have to be taken back and sent
    // to the successor in their old order.
    CHECK(successor.hears("message ProcessChecker one"));
    CHECK(successor.hear() == "message ProcessChecker two");
}

TEST_CASE(
    "messages that hung windows have not read never reach the next windows, which may be another user's") {
    useEitherTransport();
    const TestMachine machine;
    const Peer service("Attended");
    Peer windows("AttendedUi");
    windows.tell("ask Attended");
    REQUIRE(service.hears("connected AttendedUi"));
    // The stopped process keeps its link open but reads nothing, so the messages pile up on the
    // way to it.
    windows.signal(SIGSTOP);
    for (int i = 0; i < 2000; ++i) service.tell("send AttendedUi secret");
    // The answer comes after all of them.
    service.tell("send-now ProcessChecker hello");
    // ProcessChecker does not run, so this is refused. As orders are followed in turn, the 2000
    // sends are behind it by then.
    REQUIRE(service.hears("refused"));
    // SIGKILL also ends a process that is stopped.
    windows.kill();
    const Peer next("AttendedUi");
    next.tell("ask Attended");
    REQUIRE(next.hears("connected Attended"));
    service.tell("send AttendedUi hello");
    // A message kept from the first windows would arrive before this one and fail the check.
    CHECK(next.hear() == "message Attended hello");
}

TEST_CASE("links heal after any process is killed at any moment, and no message arrives twice") {
    useEitherTransport();
    const TestMachine machine;
    CountingFamily family;
    REQUIRE(family.isHealed());
    // KILLS sets the number of rounds for a longer search. Without it there are 10.
    const auto* const kills = std::getenv("KILLS");
    for (int i = 0; i < (kills ? std::atoi(kills) : 10); ++i) {
        family.killOne();
        REQUIRE(family.isHealed());
    }
    // Messages may be lost with a killed process, so only repeats and steps back are counted.
    CHECK(family.disorder() == 0);
}

TEST_CASE("a process that stands still misses nothing, and nothing is lost that it says next") {
    const TestMachine machine;
    setenv(queuesSwitch, "1", 1);
    // Both sides are tried in turn: a receiver that does not empty its inbox, and a sender that
    // stops in the middle of its count.
    const bool isReceiver = GENERATE(true, false);
    const Peer service("Attended");
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    CHECK(ui.hear() == "connected Attended");
    service.tell("count AttendedUi");
    // This takes number 1, so the loop below begins with 2.
    CHECK(!ui.hear().empty());
    // The receiver gets more than its inbox can hold.
    const auto& still = isReceiver ? ui : service;
    still.signal(SIGSTOP);
    const auto* const seconds = std::getenv("STANDSTILL");
    // At about 200 numbers a second, 15 seconds bring some 3000 for a receiver that stands still.
    // STANDSTILL sets another time.
    std::this_thread::sleep_for(std::chrono::seconds(seconds ? std::atoi(seconds) : 15));
    still.signal(SIGCONT);
    for (int number = 2; number < 2000; ++number) {
        const auto line = ui.hear();
        // From "message Attended 1234:57" this takes "57". A lost, repeated or swapped number
        // fails, and so does a report that the link was broken.
        REQUIRE(line.substr(line.find(':') + 1) == std::to_string(number));
    }
}

TEST_CASE("the links of a process can end before it, as those of an agent's session do") {
    useEitherTransport();
    const TestMachine machine;
    const Peer agent("Attended");
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    CHECK(ui.hear() == "connected Attended");
    // Only the links stop. The process itself runs on, so the other side can't learn of it from
    // its death.
    agent.tell("stop");
    CHECK(ui.hear() == "disconnected Attended");
}

TEST_CASE("a process does not wait for one that has ended") {
    const TestMachine machine;
    setenv(queuesSwitch, "1", 1);
    Peer service("Attended");
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    CHECK(ui.hear() == "connected Attended");
    // This returns only when the process is gone, so the time below measures the refusal alone.
    service.kill();
    const auto start = std::chrono::steady_clock::now();
    ui.tell("send-now Attended farewell");
    CHECK(ui.hears("refused"));
    // The sender has to notice that its receiver is dead instead of waiting for an answer that
    // can't come.
    CHECK(std::chrono::steady_clock::now() - start < 3s);
}

TEST_CASE("only the client's own processes are accepted") {
    useEitherTransport();
    const TestMachine machine;
    const Peer service("Attended");
    // This name belongs to no application type of the client, though the program is the same as
    // for the other peers.
    const Peer stranger("ComponentTest");
    stranger.tell("ask Attended");
    stranger.tell("send Attended open");
    // Gives the stranger time to get through, if it could. The first line of the service would
    // then be about the stranger and fail the check below.
    std::this_thread::sleep_for(2s);
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    ui.tell("send Attended hello");
    CHECK(service.hear() == "connected AttendedUi");
    CHECK(service.hear() == "message AttendedUi hello");
}

TEST_CASE("a missing process is reported until it comes") {
    useEitherTransport();
    const TestMachine machine;
    Peer tray("UnattendedUi");
    tray.tell("ask Unattended");
    CHECK(tray.hear() == "disconnected Unattended");
    // The report is repeated as long as the process is missing, and one report would not show
    // that.
    CHECK(tray.hear() == "disconnected Unattended");
    Peer agent("Unattended");
    CHECK(tray.hears("connected Unattended"));
}

TEST_CASE("a link that was closed comes back when it is needed") {
    useEitherTransport();
    const TestMachine machine;
    Peer service("Attended");
    Peer ui("AttendedUi");
    ui.tell("ask Attended");
    CHECK(ui.hears("connected Attended"));
    ui.tell("disconnect Attended");
    // Only over sockets does the side that closed the link have to report it as well.
    if (!isOverQueues()) CHECK(ui.hears("disconnected Attended"));
    ui.tell("ask Attended");
    ui.tell("send Attended again");
    // Skips the reports of the first link and its end, whose number depends on the transport.
    CHECK(service.hears("message AttendedUi again"));
    // Now the other side closes, and the link must return without a new order to either process.
    service.tell("disconnect AttendedUi");
    CHECK(ui.hears("connected Attended"));
    CHECK(service.hears("connected AttendedUi"));
}

TEST_CASE("a program of the user's that speaks the format is a peer") {
    const TestMachine machine;
    unsetenv(queuesSwitch);
    const auto endpoint = platform::pipePath("Attended_test");
    Peer service("Attended");
    // A peer is known by its program file, so Python is copied to the place of the client's own
    // program to pass as one.
    const auto member = Peer::install(fs::canonical("/usr/bin/python3"), "AttendedUi");
    // From its new place the interpreter would not find its library by itself.
    setenv("PYTHONHOME", "/usr", 1);

    const Peer insider({member, "-c", rawPeer, endpoint});
    CHECK(service.hear() == "connected AttendedUi");
    // The program sends byte by byte, so the frames must be put together from pieces. The empty
    // frame before this text gives no report. The last sign takes two units in UTF-16, so the text
    // has 5 units and a length of 10 bytes.
    CHECK(service.hear() == "message AttendedUi Gr\u00fc\U0001F600");
    service.tell("send AttendedUi pong\U0001F600");
    CHECK(insider.hear() == "pong\U0001F600");
}

TEST_CASE("a foreign program that knows the message queues can do no harm") {
    const TestMachine machine;
    setenv(queuesSwitch, "1", 1);
    Peer service("Attended");
    const auto peer = Peer::install(built("tests/QueuePeer"), "AttendedUi");
    const auto folder = (Peer::installation() / "appdata" / "ipc").string();

    // The client knows its own programs by their files.
    const Peer stranger({built("tests/QueuePeer"), folder});
    CHECK(stranger.hear() == "rejected");

    const Peer known({peer, folder});
    CHECK(known.hear() == "ConnectAccepted");
    CHECK(known.hear() == "Ping");
    CHECK(service.hear() == "connected AttendedUi");
    CHECK(service.hear() == "message AttendedUi hello");
    service.tell("send AttendedUi welcome");
    CHECK(known.hear() == "welcome");
    CHECK(known.hear() == "acknowledged are-you-there");
    CHECK(service.hear() == "message AttendedUi are-you-there");
    CHECK(known.hear() == "Shutdown");

    // A secret message is deleted from the queue's memory when it is read.
    const Peer ui("AttendedUi");
    ui.tell("ask Attended");
    ui.tell(R"(send Attended {"password":"geheim"})");
    CHECK(service.hears(R"(message AttendedUi {"password":"geheim"})"));
    // The queue is a file, so the test can look at its memory from outside.
    std::ifstream inbox(folder + "/test_Attended", std::ios::binary);
    const std::string content{std::istreambuf_iterator<char>(inbox), {}};
    // Shows that texts of messages can be found in this file at all. Without it, the absence of
    // the password would prove nothing.
    CHECK(content.find("Disconnect") != std::string::npos);
    CHECK(content.find("geheim") == std::string::npos);
}
