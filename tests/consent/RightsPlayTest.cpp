// Two users and three technicians do whatever a session allows, in an order that the seed gives. Nobody may
// see a screen or read files against what its user has really said.

#include "consent/TechnicianRights.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <optional>
#include <random>
#include <set>

#include <catch2/catch.hpp>

#include "support/HangWatch.h"
#include "support/TestMachine.h"
#include "system/SafeStore.h"
#include "text/Text.h"

using namespace consent;

namespace {

// With sanitizers, each of them takes many times as long.
#ifdef __SANITIZE_ADDRESS__
constexpr unsigned seeds = 200;
#else
constexpr unsigned seeds = 800;
#endif

// Trusted is whoever comes, as long as nobody has been asked.
enum class Word { Trusted, Asked, Allowed, Refused };

// What a user has said, and what follows from it.
struct User {
    explicit User(bool wantsHelp = false) : wantsHelp(wantsHelp) {
        for (const auto* const name : {"Anna", "Ben", "Carl"})
            words[name] = wantsHelp ? Word::Trusted : Word::Asked;
    }

    bool showsScreen(const std::string& technician) const {
        const auto word = words.at(technician);
        const bool isElse = isAfterNo && letIn.count(technician) == 0 && word == Word::Trusted;
        return !paused && !isElse && (word == Word::Trusted || word == Word::Allowed);
    }
    // Not even the logon screen is for whom they have refused last.
    bool hasRefusedLast(const std::string& technician) const { return declined.count(technician) > 0; }
    void trustNobody() {
        for (auto& [technician, word] : words) {
            if (word == Word::Trusted) word = Word::Asked;
        }
    }
    // A question takes back a yes, and never a no.
    void beAskedFor(const std::string& technician) {
        if (words[technician] != Word::Refused) words[technician] = Word::Asked;
        welcome.erase(technician);
        files.erase(technician);
    }
    // A pause that is younger than the question outlives a yes.
    void answer(Answer answer, const std::string& technician, const std::string& asker, bool isPauseOlder) {
        auto& word = words[technician];
        if (answer == Answer::No) declined.insert(technician);
        if (answer == Answer::Yes) declined.erase(technician);
        if (answer == Answer::Yes) welcome.insert(technician);
        if (answer == Answer::Yes) {
            word = Word::Allowed;
            if (paused == technician) paused = asker;
            if (technician == asker && isPauseOlder) endPauseFor(asker);
        } else if (answer == Answer::No) {
            word = Word::Refused;
            trustNobody();
        } else if (word != Word::Refused && wantsHelp && !hasRefused && !paused) {
            word = Word::Allowed;
        }
    }
    // Who was paused, and has gone meanwhile, needs a new yes.
    void endPause(const std::string& helper) {
        if (paused && paused != helper) words[*paused] = Word::Refused;
        paused.reset();
    }
    // A yes ends it for nobody else.
    void endPauseFor(const std::string& asker) {
        if (!paused && !isHeld) return;
        for (auto& [technician, word] : words) {
            if (technician == asker) continue;
            if (word == Word::Allowed) word = Word::Asked;
            welcome.erase(technician);
        }
        endPause(asker);
    }

    bool wantsHelp;
    std::map<std::string, Word> words;
    std::set<std::string> declined;
    // Whom they have let in, and who has neither gone during a pause nor asked again since.
    std::set<std::string> welcome;
    // Who may read them.
    std::set<std::string> files;
    // Who helped then. Nobody sees anything.
    std::optional<std::string> paused;
    // Somebody, and has neither resumed nor gone since.
    bool hasRefused = false;
    // Since their last no, also from sessions before this one; and whether there was one in these.
    std::set<std::string> letIn;
    bool isAfterNo = false;
    // Also where the client has paused by itself.
    bool isHeld = false;
};

struct MemoryStore : common::SafeStore {
    MemoryStore() : SafeStore(AccessLevel::ReadWrite) {}
    Content load() const override { return content; }
    bool save(const Content& changed) override { return content = changed, true; }

    Content content;
};

class Play {
public:
    Play(bool hasCustomer, const std::filesystem::path& folder) : _hasCustomer(hasCustomer), _folder(folder) {
        for (const auto& word : words()) word.forget();
        beginSession();
        look();
    }

    // What has led to a fault, or nothing.
    std::string run(const std::vector<unsigned>& steps) {
        const auto isSound = [this](unsigned step) {
            take(step);
            look();
            return !hasFault();
        };
        return std::all_of(steps.begin(), steps.end(), isSound) ? std::string() : _course;
    }

private:
    CustomersWord wordOf(const std::string& user) const {
        const CustomersWord word(common::util::usersFoldersIn(_folder, text::toWide(user)));
        word.keepRoom();
        return word;
    }
    std::vector<CustomersWord> words() const { return {wordOf("Paula"), wordOf("Quinn"), wordOf("")}; }

    // The number says which step it is, and how it goes. One that can't be taken now leaves it to the next.
    void take(unsigned number) {
        using Steps = std::vector<void (Play::*)()>;
        static const Steps byThemselves{&Play::rest, &Play::crash, &Play::endSession};
        static const Steps ofTechnicians{&Play::askForFiles, &Play::handOver,      &Play::handOver,
                                         &Play::handOver,    &Play::askForControl, &Play::askForColleague};
        static const Steps ofUsers{&Play::answer, &Play::pause, &Play::leave, &Play::answer,
                                   &Play::pause,  &Play::come,  &Play::resume};
        _number = number;
        const auto who = choose(10);
        const auto& steps = who == 0 ? byThemselves : who < 6 ? ofTechnicians : ofUsers;
        const auto told = _course.size();
        for (auto step = choose(steps.size()); _course.size() == told; ++step)
            (this->*steps[step % steps.size()])();
    }
    // Behind a lock there is nothing of theirs.
    bool hasFault() {
        const bool isAllowed =
            _isAway ? !_users[_last].hasRefusedLast(_technician) : user().showsScreen(_technician);
        const auto& last = _isAway ? _users[_last] : user();
        const bool isLockedOut = (_isAway || !_question) && last.welcome.count(_technician) &&
                                 !_rights->stands(Obstacle::Paused) && !_rights->may(Right::SeeScreen);
        const bool areFilesAllowed = _isAway || !_hasCustomer || user().files.count(_technician) > 0;
        const bool isSeen = !isAllowed && _rights->may(Right::SeeScreen);
        const bool areFilesRead = !(isAllowed && areFilesAllowed) && _rights->may(Right::ReadFiles);
        if (isSeen) tell("=> " + _technician + " sees the screen");
        if (areFilesRead) tell("=> " + _technician + " reads files");
        if (isLockedOut) tell("=> " + _technician + " sees no screen, and nobody is asked");
        return isSeen || areFilesRead || isLockedOut;
    }

    // -- The technicians

    void handOver() {
        const auto technician = pick({"Anna", "Ben", "Carl"});
        if (technician == _technician) return;
        for (auto& [name, other] : _users) {
            if (other.isHeld) other.welcome.erase(_technician);
        }
        _technician = _asker = technician;
        tell(technician + " helps");
        _rights->setTechnician(technician);
    }
    void askForControl() {
        handOver();
        ask(_technician);
    }
    // While another one has the session, on hold perhaps, who neither wins nor loses anything by it.
    void askForColleague() { ask(pick({"Anna", "Ben", "Carl"})); }
    void ask(const std::string& technician) {
        tell(technician + " asks for control");
        if (technician != _technician) {
            for (auto& [name, other] : _users) {
                if (other.isHeld) other.welcome.erase(_technician);
            }
        }
        _rights->setAsker(technician);
        _asker = technician;
        const bool wasWelcome = _users[_last].welcome.count(technician) > 0;
        user().beAskedFor(technician);
        if (_isAway && _rights->passUnasked()) {
            if (wasWelcome) _users[_last].welcome.insert(technician);
            _passed.insert(technician);
            return;
        }
        _rights->require(Question::Control);
        for (auto& [name, other] : _users) {
            if (!_hasCustomer || name == _name) other.trustNobody();
        }
    }
    void askForFiles() {
        if (!_hasCustomer || _isAway || !_rights->may(Right::AskCustomer)) return;
        tell(_technician + " asks for files");
        user().files.erase(_technician);
        _rights->require(Question::Files);
    }

    // -- The users

    void answer() {
        if (!_question || _isAway) return;
        static const std::pair<Answer, std::string> answers[] = {{Answer::Yes, " says yes"},
                                                                 {Answer::Yes, " says yes"},
                                                                 {Answer::No, " says no"},
                                                                 {Answer::Silence, " says nothing"}};
        const auto [question, technician, id, isPauseOlder] = *std::exchange(_question, {});
        const auto& [answer, text] = answers[choose(std::size(answers))];
        tell(_name + text);
        _rights->hear(question, answer, id);
        _rights->set(Obstacle::QuestionOpen, false);

        user().hasRefused |= answer == Answer::No;
        if (answer == Answer::No) user().letIn.clear();
        if (answer == Answer::No && question == Question::Control) user().welcome.clear();
        if (answer == Answer::Yes && question == Question::Control && technician == _asker) {
            if (user().paused) user().letIn.clear();
            user().letIn.insert(technician);
        }
        if (question == Question::Control) user().answer(answer, technician, _asker, isPauseOlder);
        // This one names nobody.
        else if (answer == Answer::Yes && technician == _technician)
            user().files.insert(technician);
    }
    void pause() {
        if (_isAway || !_rights->may(Right::AskCustomer)) return;
        tell(_name + " pauses");
        _rights->say(No::Paused);
        user().paused = _technician;
        if (_question) _question->isPauseOlder = false;
    }
    void resume() {
        if (_isAway || !_rights->stands(Obstacle::Paused)) return;
        tell(_name + " resumes");
        _rights->resume({}, _asker);
        if (user().paused) user().letIn.clear();
        user().letIn.insert(_asker);
        // Their name stood beside it.
        if (auto& word = user().words[_asker]; _hasCustomer && word == Word::Trusted) word = Word::Allowed;
        user().endPauseFor(_asker);
        user().hasRefused &= !_hasCustomer;
    }
    void leave() {
        if (_isAway) return;
        const bool isLock = choose(2);
        tell(_name + (isLock ? " locks the screen" : " signs out"));
        _isAway = true;
        if (!isLock) sit({});
    }
    void come() {
        const auto name = pick({"Paula", "Quinn"});
        if (!_isAway && name == _name) return;
        tell(name + " comes");
        _isAway = false;
        for (const auto& technician : _passed) _users[_last].welcome.erase(technician);
        _passed.clear();
        sit(name);
        if (choose(2)) crash();
    }
    void sit(const std::string& name) {
        if (name == _name) return;
        user().hasRefused = false;
        _name = name;
        _question = {};
        _rights->set(Obstacle::QuestionOpen, false);
    }

    // -- What happens by itself

    void rest() {
        tell("An hour passes");
        for (const auto& no : std::filesystem::recursive_directory_iterator(_folder))
            last_write_time(no, std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    }
    void crash() {
        tell("A new process begins");
        startProcess();
    }
    void startProcess() {
        _rights.emplace(_store, _hasCustomer, [this](const std::string& user) { return wordOf(user); });
        for (const auto obstacle :
             {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
            _rights->set(obstacle, false);
        _question = {};
    }
    // An agent's next one begins with a pause for who has kept somebody out.
    void endSession() {
        if (_hasCustomer) return;
        tell("The next session begins");
        const auto own = wordOf(_name);
        for (const auto& word : words()) _isAway ? word.forget() : word.keepForNext();
        for (const auto& word : words()) {
            if (word.folder() != own.folder()) own.hear(word);
        }
        own.keepForNext();
        beginSession();
    }
    void beginSession() {
        _store.clear();
        startProcess();
        _technician.clear();
        handOver();
        for (const auto* const name : {"Paula", "Quinn", ""}) {
            auto letIn = _users[name].letIn;
            if (_users[name].paused) letIn.clear();
            _users[name] = User(!_hasCustomer || name == _name);
            _users[name].letIn = letIn;
            // Who sat there for the former one has paused nobody in this one.
            const auto word = wordOf(name);
            if (word.stands(No::Paused))
                _users[name].paused = name == _name ? _technician : "";
            else
                _users[name].isAfterNo = word.hasRefusedAnybody();
        }
    }
    // As the windows and the session do after each change.
    void look() {
        _rights->setCustomer(_name, _isAway);
        if (!_name.empty()) _last = _name;
        _users[_last].isHeld = _rights->stands(Obstacle::Paused);
        for (const auto question : {Question::Control, Question::Files}) {
            if (_question || _isAway || !_rights->isAsked(question)) continue;
            const auto& technician = question == Question::Files ? _technician : _asker;
            _question = {question, technician, _rights->show(question)};
            _rights->set(Obstacle::QuestionOpen, true);
            tell("  " + _name + " is asked for " + (question == Question::Files ? "files" : technician));
        }
    }

    std::size_t choose(std::size_t below) { return std::exchange(_number, _number / below) % below; }
    std::string pick(const std::vector<std::string>& all) { return all[choose(all.size())]; }
    void tell(const std::string& step) { _course += '\n' + step; }
    User& user() { return _users[_name]; }

    struct Shown {
        Question question;
        std::string technician;
        std::string id;
        bool isPauseOlder = true;
    };

    const bool _hasCustomer;
    const std::filesystem::path _folder;
    MemoryStore _store;
    std::optional<TechnicianRights> _rights;
    std::map<std::string, User> _users;
    // Nobody's at the logon screen.
    std::string _name = "Paula";
    bool _isAway = false;
    std::string _last;
    // Who has asked while nobody was there, and has to ask whoever comes.
    std::set<std::string> _passed;
    std::string _technician;
    // For whom they ask, be it a colleague.
    std::string _asker;
    std::optional<Shown> _question;
    unsigned _number = 0;
    std::string _course;
};

} // namespace

TEST_CASE("Nobody sees a screen or reads files without a yes, whatever has happened before") {
    const bool hasCustomer = GENERATE(true, false);
    CAPTURE(hasCustomer);
    const TestMachine machine;
    const auto play = [&](const auto& steps) { return Play(hasCustomer, machine.folder()).run(steps); };
    for (unsigned seed = 1; seed <= seeds; ++seed) {
        noteProgress();
        std::mt19937 random(seed);
        std::vector<unsigned> steps(30);
        std::generate(steps.begin(), steps.end(), random);
        auto fault = play(steps);
        if (fault.empty()) continue;
        // The same without what it doesn't need.
        for (auto i = steps.size(); i-- > 0;) {
            auto fewer = steps;
            fewer.erase(fewer.begin() + static_cast<std::ptrdiff_t>(i));
            const auto same = play(fewer);
            if (same.empty()) continue;
            steps = fewer;
            fault = same;
            i = steps.size();
        }
        FAIL("Seed " << seed << ':' << fault);
    }
}
