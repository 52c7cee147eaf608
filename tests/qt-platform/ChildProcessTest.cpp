/*
 * Tests how a child process is started, started again, ended and given up, with shell scripts as
 * the children. Each start of a script appends a line to the file "starts" in the platform's
 * folder, and from that file the tests read how often the child was started and which process is
 * the latest. Other files there carry signals between test and script, and log lines show when the
 * platform gives up for a while.
 */
#include <algorithm>
#include <catch2/catch.hpp>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "support/LogLines.h"
#include "support/TestPlatform.h"

using namespace std::chrono_literals;

namespace {

constexpr auto attached = IProcess::ProcessType::Attached;

// Runs a shell script as the child process. The script first writes a line into the file "starts".
class Child {
public:
    // The platform's folder is also the script's working folder, so the relative name in the
    // script and _file mean the same file.
    Child(TestPlatform& platform, const std::string& script, IProcess::ProcessType type = attached)
        : _file(platform.folder() / "starts"),
          _process(platform->createProcess(
              type, L"/bin/sh", platform.folder().wstring(),
              {L"-c", L"echo $$ >> starts; " + std::wstring(script.begin(), script.end())})) {}

    IProcess* operator->() const { return _process.get(); }
    void release() { _process.reset(); }

    long starts() const {
        std::ifstream file(_file);
        // Without the file the stream yields nothing, so the count before the first start is 0.
        return std::count(std::istreambuf_iterator<char>(file), {}, '\n');
    }
    bool waitForStarts(long count) const {
        // Up to 3000 pauses of 10 ms, about 30 s. One start too many fails as well, since the
        // counts must be equal.
        for (int i = 0; i < 3000 && starts() < count; ++i) std::this_thread::sleep_for(10ms);
        return starts() == count;
    }
    // Whether the latest child process is still running.
    bool isRunning() const {
        std::ifstream file(_file);
        std::string id;
        for (std::string line; std::getline(file, line);) id = line;
        return !id.empty() && std::filesystem::exists("/proc/" + id);
    }

private:
    const std::filesystem::path _file;
    QtOwned<IProcess> _process;
};

} // namespace

TEST_CASE("A child that stops again and again gets three more chances, then a rest") {
    LogLines log;
    TestPlatform platform;
    const Child child(platform, "exit 2");
    child->startProcess(true);
    CHECK(log.waitFor("was stopped unexpectedly for 3  times, do not start it again for 300000 ms."));
    CHECK(child.starts() == 4);
}

TEST_CASE("A program that is not there is tried as often") {
    LogLines log;
    TestPlatform platform;
    const auto child = platform->createProcess(attached, L"no-such-program", L"", {});
    child->startProcess(true);
    CHECK(log.waitFor("do not start it again for 300000 ms."));
    CHECK(log.count("Error occured with process:") == 4);
}

TEST_CASE("A child is kept alive until that is switched off, and may finish its work then") {
    TestPlatform platform;
    // The shell runs a trap only after the command in the foreground has ended, so the sleeps are
    // short.
    const Child child(platform, "trap \"echo finished > finished; exit\" TERM; while :; do sleep 0.01; done");
    const auto finished = platform.folder() / "finished";
    child->startProcess(true);
    REQUIRE(child.waitForStarts(1));
    child->killProcess();
    REQUIRE(child.waitForStarts(2));

    child->setKeepAlive(false);
    CHECK_FALSE(child->waitForFinished(50));
    child->terminateProcess();
    CHECK(child->waitForFinished(30'000));
    CHECK(std::filesystem::exists(finished));
    CHECK(child.starts() == 2);

    // There is no second startProcess: switching this on again must be enough to bring the ended
    // child back.
    child->setKeepAlive(true);
    CHECK(child.waitForStarts(3));
}

TEST_CASE("A child goes with its owner") {
    TestPlatform platform;
    Child child(platform, "while :; do sleep 0.01; done");
    child->startProcess(false);
    REQUIRE(child.waitForStarts(1));
    child.release();
    platform->shutdown();
    CHECK_FALSE(child.isRunning());
}

TEST_CASE("A detached child stays") {
    TestPlatform platform;
    // The script itself adds the second line once "end" exists. Two lines at the close thus mean
    // one start and a child that has outlived its owner and the platform.
    Child child(platform, "while [ ! -e end ]; do sleep 0.01; done; echo late >> starts",
                IProcess::ProcessType::Detached);
    child->startProcess(false);
    REQUIRE(child.waitForStarts(1));
    child->killProcess();
    child.release();
    platform->shutdown();
    std::ofstream(platform.folder() / "end");
    CHECK(child.waitForStarts(2));
}
