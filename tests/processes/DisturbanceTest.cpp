// A support session to which something happens all the time, at random. What fails comes again with the same
// seed: TEST_SEED=4711 ./test --long Disturb. That takes a minute; for an hour, in which the disk gets full
// as well: TEST_MINUTES=60 CLIENT_DISK_MB=1000 build/tests/DisturbanceTest "[long]"

#include <algorithm>
#include <fstream>
#include <functional>
#include <iostream>
#include <iterator>
#include <thread>

#include <catch2/catch.hpp>

#include "support/Contents.h"
#include "support/Customer.h"
#include "support/Disturbance.h"
#include "support/Painting.h"
#include "support/SupportSession.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

// What both sides write, each line another.
class Conversation {
public:
    // Only a reference is kept, so the session has to outlive the conversation.
    explicit Conversation(const SupportSession& session) : _session(session) {}

    // Nothing is taken back here: whatever happens to the session, this line is expected on both
    // sides in the end.
    void technicianWrites() { _session.technician("chat 1 " + next()); }

    // Into windows that end at this moment nothing has been written.
    void customerWrites() {
        const auto windows = [&] { return _session.client.running("VeyradeskUi.exe"); };
        // These are process ids, so a window that was killed and started again while the line was
        // typed differs from one that has lasted, even if their number is the same.
        const auto before = windows();
        customer::play("say " + next());
        if (before.empty() || windows() != before) _lines.pop_back();
    }

    void isWhole() const {
        // back() needs at least one line. Lines of the technician are not dropped, so one call of
        // technicianWrites is enough.
        REQUIRE(_session.copies(_lines.back()) == std::pair(1, 1));
        // Whatever would come twice.
        std::this_thread::sleep_for(10s);
        std::string inService;
        // The line break keeps the end of one event and the start of the next from forming a match
        // together.
        for (const auto& event : _session.backend.sessionEvents()) inService += event + '\n';
        const auto atCustomer = customer::play("look");
        // The first and the last place are the same only if the line stands there exactly once: a
        // lost line fails, and so does a repeated one.
        const auto isOnce = [](const std::string& text, const std::string& line) {
            const auto place = text.find(line);
            return place != std::string::npos && place == text.rfind(line);
        };
        for (const auto& line : _lines) {
            INFO(line);
            CHECK(isOnce(inService, line));
            CHECK(isOnce(atCustomer, line));
        }
    }

private:
    const std::string& next() { return _lines.emplace_back("Line " + std::to_string(++_count) + "."); }

    const SupportSession& _session;
    std::vector<std::string> _lines;
    int _count = 0;
};

// Whatever happens to a session by itself, in an order that the seed gives.
class Disturbances {
public:
    // The lambdas refer to the session itself, which has to outlive them. They also hold this
    // object's address for pick and random, so it must not be copied or moved.
    explicit Disturbances(const SupportSession& session) {
        const auto& client = session.client;
        add("kill", [&] {
            client.play("kill " + pick({"Service", "Ui", "ProcessChecker", "LoggerProcess", "CrashHandler",
                                        "ZizovIzovevIdi"}));
        });
        add("hang", [&] {
            const auto program = pick({"Service", "Ui", "ProcessChecker", "LoggerProcess", "Zizov"});
            client.play("freeze " + program);
            // Zero to three seconds. After that the program is either thawed or killed, so no
            // round ends without one of the two.
            std::this_thread::sleep_for(std::chrono::seconds(random(4)));
            client.play((random(2) ? "thaw " : "kill ") + program);
        });
        add("cut", [&] { session.technician("cut"); });
        add("refuse", [&] {
            // The refusal is arranged before the cut, so that it is already there when the client
            // wants to connect again.
            session.technician("refuse " + pick({"1", "3", "6"}));
            session.technician("cut");
        });
        add("lock", [&] {
            client.play("lock");
            client.play("unlock");
        });
        add("sign-out", [&] {
            client.play("sign-out");
            client.play("sign-in");
        });
        add("restart", [&] { client.play("restart"); });
    }

    // Cases are added before goOn starts. While it runs it holds a reference into this list, which
    // would dangle if the list grew. The name is kept as a pointer, so it should be a literal.
    void add(const char* name, std::function<void()> disturb) { _all.emplace_back(name, std::move(disturb)); }

    // Gives 0 to below - 1, so random(4) gives 0, 1, 2 or 3. Zero is not allowed, as it would
    // divide by zero; for the same reason pick needs a list that is not empty.
    unsigned random(unsigned below) { return static_cast<unsigned>(_random() % below); }
    std::string pick(const std::vector<std::string>& all) {
        return all[random(static_cast<unsigned>(all.size()))];
    }

    // Each followed by the session's own life.
    void goOn(const std::function<void()>& live, unsigned longestPauseMs = 3000) {
        const auto minutes = std::chrono::minutes(given("TEST_MINUTES", 1));
        // The clock is read between rounds only, so a round that has begun is finished and the
        // whole takes somewhat longer than the given minutes.
        for (const auto end = std::chrono::steady_clock::now() + minutes;
             std::chrono::steady_clock::now() < end;) {
            const auto& [name, disturb] = _all[random(static_cast<unsigned>(_all.size()))];
            // endl flushes, so the last name printed is the disturbance that was going on if the
            // test hangs or dies.
            std::cout << name << std::endl;
            disturb();
            live();
            // A pause of 3000 at the longest means 0 to 2999 milliseconds.
            std::this_thread::sleep_for(std::chrono::milliseconds(random(longestPauseMs)));
        }
    }

private:
    // One engine decides on disturbances, programs, pauses and whatever the tests draw through
    // random. Another draw anywhere shifts all that follow, and a known seed then gives another
    // order.
    std::mt19937 _random = makeRandom();
    std::vector<std::pair<const char*, std::function<void()>>> _all;
};

// The files that both sides send each other, each with another content.
class Exchange {
public:
    explicit Exchange(const SupportSession& session)
        : _session(session), _folder(session.client.machine().folder() / "files") {
        // This creates "files" as well. Only what the customer saves from the technician goes into
        // "received", because isWhole counts what lies there.
        fs::create_directories(_folder / "received");
    }

    void customerSends(std::size_t size) {
        const auto file = add("own-", size);
        const auto windows = _session.client.running(windowsProgram);
        customer::play("send '" + file.string() + "'");
        // Nobody knows whether these have still taken it.
        if (windows.empty() || _session.client.running(windowsProgram) != windows) _names.pop_back();
    }

    // And the customer takes it. Servers that refuse everybody have promised nothing.
    void technicianSends(std::size_t size) {
        const auto file = add("his-", size);
        const auto name = file.filename().string();
        // With -f curl ends with an error code when the server answers with an HTTP error. That is
        // how the refusal is noticed below.
        const auto sent = "curl -sfo /dev/null -T '" + file.string() + "' '" + _session.backend.pageUrl() +
                          "page/files?session=1&name=" + name + "'";
        if (std::system(sent.c_str()) != 0) return _names.pop_back();
        REQUIRE(customer::sees("file New " + name));
        // The list starts as the single id 0, which matches no windows, so the loop is entered. It
        // repeats the save until the same process ids are there before and after it: windows that
        // were replaced meanwhile may have lost the click.
        for (std::vector<unsigned> windows(1); _session.client.running(windowsProgram) != windows;) {
            windows = _session.client.running(windowsProgram);
            customer::play("save " + name + ' ' + (_folder / "received" / name).string());
        }
    }

    void isWhole() const {
        for (const auto& name : _names) {
            INFO(name);
            CHECK(customer::sees("file Finished " + name));
            const bool isHis = name.rfind("his-", 0) == 0;
            // The technician's files keep their names in "received". The customer's are downloaded
            // one after the other into the same "fetched", which is compared before the next one
            // overwrites it.
            const auto received = _folder / (isHis ? "received/" + name : "fetched");
            if (!isHis) {
                CHECK(std::system(("curl -sfo '" + received.string() + "' '" + _session.backend.pageUrl() +
                                   "page/files?file=" + guidOf(name) + "'")
                                      .c_str()) == 0);
            }
            // The second pair of parentheses makes Catch see a single bool. Otherwise a failure
            // would print up to 30 MB twice.
            CHECK((contentsOf(received) == contentsOf(_folder / name)));
        }
        const auto count = std::count_if(_names.begin(), _names.end(),
                                         [](const auto& name) { return name.rfind("his-", 0) == 0; });
        // One file for each name that was sent: a second copy or the remains of a broken transfer
        // would make it more.
        CHECK(std::distance(fs::directory_iterator(_folder / "received"), {}) == count);
    }

private:
    static constexpr char windowsProgram[] = "VeyradeskUi.exe";

    // The number in the name is also the seed of the content. The stream is a temporary that
    // closes at the end of its statement, so the file is complete before its path is returned.
    fs::path add(const std::string& kind, std::size_t size) {
        const auto& name = _names.emplace_back(kind + std::to_string(++_count));
        std::string bytes(size, '\0');
        std::mt19937 random(static_cast<unsigned>(_count));
        // One byte in a thousand is enough to tell the files apart and is quick for 30 MB. In a
        // file of 3000 bytes these are the bytes 0, 1000 and 2000, and the rest stays zero.
        for (std::size_t i = 0; i < size; i += 1000) bytes[i] = static_cast<char>(random());
        std::ofstream(_folder / name, std::ios::binary) << bytes;
        return _folder / name;
    }

    std::string guidOf(const std::string& name) const {
        for (const auto& event : _session.backend.sessionEvents()) {
            constexpr char member[] = "\"guid\": \"";
            // The quotation marks keep "own-1" from matching "own-12".
            if (event.find('"' + name + '"') != std::string::npos)
                return event.substr(event.find(member) + sizeof(member) - 1, 36);
        }
        return {};
    }

    const SupportSession& _session;
    const fs::path _folder;
    std::vector<std::string> _names;
    int _count = 0;
};

} // namespace

// The dot in the tag hides the test from a run without a filter; it has to be chosen by "[long]"
// or by its name.
TEST_CASE("No file gets lost, however often its session is disturbed", "[.long]") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    Disturbances disturbances(session);
    Exchange exchange(session);
    const auto send = [&] {
        const std::size_t sizes[] = {1, 3000, 1'000'000, 30'000'000};
        // Size and sender come from the engine of the disturbances, so the seed gives them as
        // well.
        const auto size = sizes[disturbances.random(4)];
        disturbances.random(2) ? exchange.technicianSends(size) : exchange.customerSends(size);
    };
    // The next disturbance comes while they are on their way.
    disturbances.goOn(send, 200);
    // This has to come before the check, which downloads the customer's files from the servers
    // again.
    session.technician("back");
    exchange.isWhole();
    CHECK(session.backend.crashReports().empty());
}

TEST_CASE("A session goes on, however often it is disturbed", "[.long]") {
    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    const auto& client = session.client;
    const ScreenPage page(session.backend);
    const Painting painting(1280, 800);
    // Seen once before anything happens, so that a failure at the end is due to the disturbances
    // and not to the start.
    painting.isSeenOn(page);

    Conversation conversation(session);
    const auto write = [&] {
        conversation.technicianWrites();
        conversation.customerWrites();
    };
    Disturbances disturbances(session);
    // See Installation.h.
    if (std::getenv("CLIENT_DISK_MB")) {
        disturbances.add("full disk", [&] {
            // The object lives until the end of the lambda: both writes, the possible kill and the
            // pause between them happen during its life. The write that goOn adds comes after it.
            const FullDisk disk(client.folder());
            write();
            if (disturbances.random(2)) client.play("kill " + disturbances.pick({"Service", "Ui"}));
            std::this_thread::sleep_for(std::chrono::seconds(disturbances.random(4)));
            write();
        });
    }

    disturbances.goOn(write);

    painting.isSeenOn(page);
    conversation.isWhole();
    // Programs killed on purpose must not be reported as crashed.
    CHECK(session.backend.crashReports().empty());
    // The session is ended last, since the checks above need it running.
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
}
