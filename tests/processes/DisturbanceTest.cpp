// A support session to which something happens all the time, at random. What fails comes again with the same
// seed: TEST_SEED=4711 ./test --long Disturb. That takes a minute; for an hour, in which the disk gets full
// as well: TEST_MINUTES=60 CLIENT_DISK_MB=1000 build/tests/DisturbanceTest "[long]"

#include <thread>

#include <catch2/catch.hpp>

#include "support/Customer.h"
#include "support/Disturbance.h"
#include "support/Painting.h"
#include "support/SupportSession.h"

using namespace std::chrono_literals;

namespace {

// What both sides write, each line another.
class Conversation {
public:
    explicit Conversation(const SupportSession& session) : _session(session) {}

    void technicianWrites() { _session.technician("chat 1 " + next()); }

    // Into windows that end at this moment nothing has been written.
    void customerWrites() {
        const auto windows = [&] { return _session.client.running("VeyradeskUi.exe"); };
        const auto before = windows();
        customer::play("say " + next());
        if (before.empty() || windows() != before) _lines.pop_back();
    }

    void isWhole() const {
        REQUIRE(_session.copies(_lines.back()) == std::pair(1, 1));
        // Whatever would come twice.
        std::this_thread::sleep_for(10s);
        std::string inService;
        for (const auto& event : _session.backend.sessionEvents()) inService += event + '\n';
        const auto atCustomer = customer::play("look");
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

} // namespace

TEST_CASE("A session goes on, however often it is disturbed", "[.long]") {
    auto random = makeRandom();
    const auto pick = [&](const std::vector<std::string>& all) { return all[random() % all.size()]; };

    const SupportSession session({"-regsvc"});
    REQUIRE(session.isListedAs("arrived"));
    const auto& client = session.client;
    const ScreenPage page(session.backend);
    const Painting painting(1280, 800);
    painting.isSeenOn(page);

    Conversation conversation(session);
    const auto write = [&] {
        conversation.technicianWrites();
        conversation.customerWrites();
    };
    const auto hang = [&] {
        const auto program = pick({"Service", "Ui", "ProcessChecker", "LoggerProcess", "Zizov"});
        client.play("freeze " + program);
        std::this_thread::sleep_for(std::chrono::seconds(random() % 4));
        client.play((random() % 2 ? "thaw " : "kill ") + program);
    };
    std::vector<std::pair<const char*, std::function<void()>>> disturbances{
        {"kill",
         [&] {
             client.play("kill " + pick({"Service", "Ui", "ProcessChecker", "LoggerProcess", "CrashHandler",
                                         "ZizovIzovevIdi"}));
         }},
        {"hang", hang},
        {"cut", [&] { session.technician("cut"); }},
        {"refuse",
         [&] {
             session.technician("refuse " + pick({"1", "3", "6"}));
             session.technician("cut");
         }},
        {"lock",
         [&] {
             client.play("lock");
             client.play("unlock");
         }},
        {"sign-out",
         [&] {
             client.play("sign-out");
             client.play("sign-in");
         }},
        {"restart", [&] { client.play("restart"); }},
    };
    // See Installation.h.
    if (std::getenv("CLIENT_DISK_MB")) {
        disturbances.emplace_back("full disk", [&] {
            const FullDisk disk(client.folder());
            write();
            if (random() % 2) client.play("kill " + pick({"Service", "Ui"}));
            std::this_thread::sleep_for(std::chrono::seconds(random() % 4));
            write();
        });
    }

    const auto minutes = std::chrono::minutes(given("TEST_MINUTES", 1));
    for (const auto end = std::chrono::steady_clock::now() + minutes;
         std::chrono::steady_clock::now() < end;) {
        const auto& [name, disturb] = disturbances[random() % disturbances.size()];
        std::cout << name << std::endl;
        disturb();
        write();
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 3000));
    }

    painting.isSeenOn(page);
    conversation.isWhole();
    CHECK(session.backend.crashReports().empty());
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
}
