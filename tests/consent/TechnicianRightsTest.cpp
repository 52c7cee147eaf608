/*
 * Runs short written courses of events against TechnicianRights and compares what the technician
 * may do afterwards with an expected list of words. Gate turns each step of a course into a call,
 * by a table from verbs to functions, and then asks for one right after the other. A restart makes
 * new rights, while the store and the users' folders stay, so a course can show what outlives a
 * process. The rows each begin with a Gate of their own, in which everything is allowed.
 */
#include "consent/TechnicianRights.h"

#include <map>
#include <optional>
#include <sstream>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "support/TestMachine.h"
#include "system/SessionStore.h"

using namespace consent;

namespace {

// The words have to stand in the order of the names in allowed(), since whole strings are
// compared.
constexpr char everything[] = "ask see control change files", butFiles[] = "ask see control change";

// A session in which Anna helps Paula, who has let her see the files.
class Gate {
public:
    // restart() makes the rights, so it has to come first. It doesn't lift FilesNotAllowed itself,
    // which is why a later "restart" ends without files.
    explicit Gate(bool hasCustomer = true) : _hasCustomer(hasCustomer) {
        restart();
        _rights->set(Obstacle::FilesNotAllowed, false);
    }

    // Steps with a comma between them.
    std::string allowedAfter(const std::string& course) {
        // Blanks after a comma are skipped, but one at the end of a step is kept: "user " gives
        // the verb "user" and an empty name. An empty course takes no step at all.
        std::istringstream steps(course);
        for (std::string verb, name; std::getline(steps >> std::ws, verb, ',');) {
            const auto space = verb.find(' ');
            if (space != std::string::npos) name = verb.substr(space + 1);
            // at() throws for a verb that isn't in the table, so a misspelt step fails the test
            // instead of being passed over.
            _steps.at(verb.substr(0, space))(name);
        }
        return allowed();
    }
    common::ISafeStore& store() { return *_store; }

private:
    std::string allowed() const {
        constexpr std::pair<Right, const char*> names[] = {
            {Right::AskCustomer, "ask"}, {Right::SeeScreen, "see"},   {Right::Control, "control"},
            {Right::Change, "change"},   {Right::ReadFiles, "files"},
        };
        std::string allowed;
        for (const auto& [right, name] : names)
            if (_rights->may(right)) allowed += (allowed.empty() ? "" : " ") + std::string(name);
        return allowed;
    }
    CustomersWord word() const {
        // Goes by the present _user, so after "no, user Quentin" the no lies in Paula's folder and
        // Quentin's is looked at. A folder that exists already is no error.
        const auto folder = _machine.folder() / _user;
        std::filesystem::create_directory(folder);
        return CustomersWord(folder);
    }
    // As the windows do.
    void answer(bool isYes) {
        // A yes or no is both written down and told to the rights. "pauses" does just the second,
        // and "writes-no" just the first, until "heeds" or "restart".
        word().answer(isYes);
        _rights->answer(isYes);
    }
    // The next process, with windows in which nothing is asked.
    void restart() {
        _rights.emplace(*_store, _hasCustomer, [this] { return word(); });
        for (const auto obstacle : {Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
            _rights->set(obstacle, false);
        _rights->setCustomer(_user);
        _rights->setTechnician(_technician);
        _rights->set(Obstacle::NobodyHelps, false);
    }
    std::function<void(const std::string&)> obstacle(Obstacle obstacle, bool stands) {
        return [this, obstacle, stands](const std::string&) { _rights->set(obstacle, stands); };
    }

    const std::map<std::string, std::function<void(const std::string&)>> _steps{
        {"asks", [this](const auto& name) { _rights->ask(name); }},
        {"yes", [this](const auto&) { answer(true); }},
        {"no", [this](const auto&) { answer(false); }},
        {"pauses", [this](const auto&) { _rights->answer(false); }},
        // Nobody has told the main process.
        {"writes-no", [this](const auto&) { word().add(No::Refused); }},
        {"writes-end", [this](const auto&) { word().add(No::Ended); }},
        {"heeds", [this](const auto&) { _rights->readWord(); }},
        {"ends", obstacle(Obstacle::Ended, true)},
        {"question", obstacle(Obstacle::QuestionOpen, true)},
        {"answered", obstacle(Obstacle::QuestionOpen, false)},
        {"hold", obstacle(Obstacle::NobodyHelps, true)},
        {"picks-up",
         [this](const auto&) {
             // Names the technician again, where "back" just lifts the hold. The rows show the
             // difference: after Eve has asked and got a yes, "picks-up" leaves Anna nothing, but
             // "back" gives her all but the files.
             _rights->setTechnician(_technician);
             _rights->set(Obstacle::NobodyHelps, false);
         }},
        {"back", obstacle(Obstacle::NobodyHelps, false)},
        {"views", obstacle(Obstacle::OnlyLooks, true)},
        {"shows", obstacle(Obstacle::TechnicianShows, true)},
        {"no-windows", obstacle(Obstacle::NoWindows, true)},
        {"windows", obstacle(Obstacle::NoWindows, false)},
        {"takes-over", [this](const auto& name) { _rights->setTechnician(_technician = name); }},
        {"user", [this](const auto& name) { _rights->setCustomer(_user = name); }},
        {"restart", [this](const auto&) { restart(); }},
    };

    // The order of these members matters: the folder has to be there before the values in it, then
    // the store on them, then the rights, and they go in reverse.
    const TestMachine _machine;
    const bool _hasCustomer;
    std::string _user = "Paula", _technician = "Anna";
    common::JsonFileParams _values{(_machine.folder() / "answers.json").wstring(),
                                   common::IParams::AccessLevel::ReadWrite};
    const std::unique_ptr<common::ISafeStore> _store = common::createSafeStore(_values);
    std::optional<TechnicianRights> _rights;
};

} // namespace

TEST_CASE("What the customer says and what happens decide what the technician may do") {
    const struct {
        const char* course;
        const char* allowed;
    } rows[] = {
        {"", everything},
        // A question, until its answer.
        {"asks Ben", ""},
        {"asks Ben, restart", ""},
        {"asks Ben, restart, yes, takes-over Ben", butFiles},
        {"hold, asks Ben, takes-over Carl, back", ""},
        // One no, in the next process too, and whichever yes comes latest ends it.
        {"no", ""},
        {"no, restart", ""},
        {"no, yes", everything},
        {"no, asks Anna, yes", butFiles},
        {"asks Anna, no, yes", butFiles},
        {"asks Anna, pauses", ""},
        {"writes-no, heeds", ""},
        {"writes-no, restart", ""},
        {"writes-no, restart, yes", butFiles},
        {"ends, yes", ""},
        {"writes-end, restart, yes", ""},
        // Another question.
        {"question", "ask see files"},
        {"question, answered", everything},
        // The files, for one technician, one user and one process.
        {"takes-over Ben, takes-over Anna", butFiles},
        {"user Quentin, user Paula", butFiles},
        {"asks Anna, yes", butFiles},
        {"restart", butFiles},
        // Each new technician, once the customer has said no.
        {"no, yes, takes-over Ben", ""},
        {"no, yes, takes-over Ben, yes", butFiles},
        {"no, yes, takes-over Ben, yes, takes-over Anna", ""},
        {"takes-over Ben, no, yes, takes-over Anna", ""},
        {"no, hold, asks Eve, yes, picks-up", ""},
        {"no, hold, asks Eve, yes, back", butFiles},
        {"no, hold, asks Eve, yes, takes-over Eve, picks-up", butFiles},
        {"no, yes, hold, back", everything},
        {"no, yes, restart", butFiles},
        // What is seen and shown.
        {"views", "ask see change files"},
        {"shows", "ask control change files"},
        {"no-windows", "ask"},
        {"no-windows, windows", everything},
        // Each user's no is their own.
        {"hold", ""},
        {"hold, back", everything},
        {"no, user Quentin", butFiles},
        {"no, user ", ""},
        {"no, user Quentin, yes", butFiles},
        {"no, user Quentin, yes, user Paula", ""},
        {"no, user , user Paula", ""},
    };
    for (const auto& [course, allowed] : rows) {
        INFO(course);
        // A new Gate for each row, with a folder and a store of its own, so no row depends on the
        // one before.
        CHECK(Gate().allowedAfter(course) == allowed);
    }
}

TEST_CASE("Where nobody has to sit, the files need no answer") {
    // With a customer, "restart" alone already costs the files.
    CHECK(Gate(false).allowedAfter("restart, takes-over Ben") == everything);
}

TEST_CASE("Where nobody knows what the customer has said, they are asked") {
    Gate gate;
    // Set after the first rights were made, so it is the restart that has to find it.
    gate.store().setValue(common::SessionStore::lostKey, "1");
    CHECK(gate.allowedAfter("restart").empty());
    // The same gate goes on from where the last course ended, so this yes answers the loss. The
    // files stay out, as after any restart with a customer.
    CHECK(gate.allowedAfter("asks Anna, yes") == butFiles);
}
