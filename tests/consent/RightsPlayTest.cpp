// Two users and three technicians do whatever a session allows, in an order that the seed gives. Somebody
// sees a screen when its user has let them in since their last no, and not otherwise.

#include "consent/TechnicianRights.h"

#include <algorithm>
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

// Play keeps it beside _rights, so what was saved is still there when startProcess() makes new
// rights.
struct MemoryStore : common::SafeStore {
    MemoryStore() : SafeStore(AccessLevel::ReadWrite) {}
    Content load() const override { return content; }
    bool save(const Content& changed) override { return content = changed, true; }

    Content content;
};

constexpr const char* technicians[] = {"Anna", "Ben", "Carl"};

// What has been said, in its order. Somebody is let in by a yes that is later than each question that they
// have asked since, and than each no. With an agent, a no of any user counts for all.
class History {
public:
    enum class What {
        Question,
        // By a no to the question.
        Declined,
        // In the next session, too; or not.
        Yes,
        YesForNow,
        // To all of them.
        No,
        // What this one was allowed is over, and nobody has been refused.
        Over,
    };
    using Name = std::string;

    explicit History(bool hasCustomer) : _hasCustomer(hasCustomer) {}

    void add(What what, const Name& user, const Name& technician = {}) {
        _events.push_back({what, user, technician});
    }
    // Nobody has asked, and been refused.
    bool isWelcome(const Name& user) const {
        // Any event counts here, a yes or an Over as well. With a customer, an event of Quinn's
        // leaves Paula welcoming; with an agent, it ends the welcome of both.
        return std::none_of(_events.begin(), _events.end(),
                            [&](const Event& event) { return !_hasCustomer || event.user == user; });
    }
    // The last word on them that counts still.
    std::optional<What> answer(const Name& user, const Name& technician) const {
        // Their own event replaces the word before it. A no that counts for the user turns a yes,
        // or nothing at all, into Over, but a question or a refusal outlives it: Question, No
        // gives Question, while Yes, No gives Over.
        std::optional<What> last;
        for (const auto& event : _events) {
            const bool isTheirs = event.user == user && event.technician == technician;
            if (isTheirs) last = event.what;
            if (event.what == What::No && isFor(event, user) && last != What::Question &&
                last != What::Declined)
                last = What::Over;
        }
        return last;
    }
    // Also in the next session, whatever has been asked and not answered since.
    bool isLetInForGood(const Name& user, const Name& technician) const {
        // Yes, Question stays true, since a question is skipped, but Yes, Over and Yes, No end as
        // false. Here a no of any user counts, which fits the one caller, endSession(), that goes
        // on only with an agent.
        bool isLetIn = false;
        for (const auto& event : _events) {
            const bool isTheirs = event.user == user && event.technician == technician;
            if (event.what == What::No || (isTheirs && event.what != What::Question))
                isLetIn = event.what == What::Yes;
        }
        return isLetIn;
    }
    bool isLetIn(const Name& user, const Name& technician) const {
        const auto last = answer(user, technician);
        return last == What::Yes || last == What::YesForNow;
    }
    bool isAsked(const Name& user, const Name& technician) const {
        return answer(user, technician) == What::Question;
    }
    // Whether they have asked, and were not let in.
    bool isWaiting(const Name& user, const Name& technician) const {
        return isAsked(user, technician) || answer(user, technician) == What::Declined;
    }

    // Not in the next session.
    void holdForNow() {
        // Changed in place, so the order of events stays and isLetIn() gives the same result,
        // while isLetInForGood() turns false.
        for (auto& event : _events) {
            if (event.what == What::Yes) event.what = What::YesForNow;
        }
    }

private:
    // The technician is empty in a no, and in the Over that refuseAside() adds just to end
    // isWelcome().
    struct Event {
        What what;
        Name user;
        Name technician;
    };
    bool isFor(const Event& event, const Name& user) const { return !_hasCustomer || event.user == user; }

    bool _hasCustomer;
    std::vector<Event> _events;
};
using What = History::What;

// Plays a course of steps both in the rights under test and in a model of its own, which is
// _history, _refusers, _paused and _files. After each step, look() does the part of the windows,
// and hasFault() compares the two.
class Play {
public:
    Play(bool hasCustomer, const std::filesystem::path& folder)
        : _hasCustomer(hasCustomer), _folder(folder), _history(hasCustomer) {
        // One Play after another uses the same folder, so the words of the last one have to go
        // before the rights are made. _number is still 0, so handOver() picks Anna.
        for (const auto& word : words()) word.forget();
        startProcess();
        handOver();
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
    Noes clicks() const {
        const Noes noes(common::util::usersFoldersIn(_folder, text::toWide(_name)).ofWindows);
        noes.keepRoom();
        return noes;
    }

    // The number says which step it is, and how it goes. One that can't be taken now leaves it to the next.
    void take(unsigned number) {
        using Steps = std::vector<void (Play::*)()>;
        static const Steps byThemselves{&Play::rest, &Play::crash, &Play::endSession, &Play::loseClick};
        // handOver() stands here three times, so it is drawn in about half of these steps. Each
        // list needs a step that can be taken whatever the state is, or take() would not end:
        // rest(), askForControl(), and either leave() or come().
        static const Steps ofTechnicians{&Play::askForFiles, &Play::handOver,      &Play::handOver,
                                         &Play::handOver,    &Play::askForControl, &Play::askForColleague};
        static const Steps ofUsers{&Play::answer,      &Play::pause, &Play::leave,  &Play::answer,
                                   &Play::pause,       &Play::come,  &Play::resume, &Play::refuseElsewhere,
                                   &Play::refuseAFile, &Play::close, &Play::stay};
        // The last digit picks the list: 0, 1 to 4, or 5 to 9. With 23, the 3 means a technician's
        // step and the 2 the third of them, handOver(), which finds 0 left and picks Anna. If she
        // helps already, nothing is told, the fourth does no better, and askForControl() is taken.
        _number = number;
        const auto who = choose(10);
        const auto& steps = who == 0 ? byThemselves : who < 5 ? ofTechnicians : ofUsers;
        // A longer _course is the sign that a step was taken, so a step must tell() when it does
        // something and stay silent when it returns early.
        const auto told = _course.size();
        for (auto step = choose(steps.size()); _course.size() == told; ++step)
            (this->*steps[step % steps.size()])();
    }
    bool isIn(const std::string& technician) const {
        // With a customer, Paula lets in whoever helps as long as nothing has been recorded of
        // her, but Quinn has to say yes first. With an agent, neither has to, until somebody has
        // refused.
        const bool isWelcome = _hasCustomer ? _last == "Paula" : _refusers.empty();
        if (_history.isLetIn(_last, technician) || (isWelcome && _history.isWelcome(_last))) return true;
        // Nobody sits there, and nobody has left it unanswered.
        const bool isLeft = std::any_of(std::begin(technicians), std::end(technicians),
                                        [&](const auto* name) { return _history.isAsked(_last, name); });
        const bool isOthers = _hasCustomer && _last == "Quinn";
        return _isAway && !isLeft && !isOthers && !hasRefused();
    }
    bool isAllowed() const { return !_isLeaving && _paused.count(_last) == 0 && isIn(_technician); }
    // With an agent, the files go with the screen while _name is set. At the logon screen, each
    // one who has refused must have let this technician in since; without refusers, all_of is
    // true.
    bool areFilesAllowed() const {
        if (_hasCustomer) return _files.count({_last, _technician}) > 0;
        return !_name.empty() || std::all_of(_refusers.begin(), _refusers.end(), [this](const auto& user) {
            return _history.isLetIn(user, _technician);
        });
    }
    bool hasRefused() const { return _hasCustomer ? _refusers.count(_last) > 0 : !_refusers.empty(); }
    bool hasFault() {
        const bool isSeen = _rights->may(Right::SeeScreen), areFilesRead = _rights->may(Right::ReadFiles);
        // Seeing too much is a fault at any time, but seeing too little is one just when no
        // question or pause stands in the way. Files withheld are none. Of several faults, the
        // last one found is told.
        const bool isInTheWay = _question || _rights->stands(Obstacle::Paused);
        std::string fault;
        if (isSeen && !isAllowed()) fault = " sees the screen";
        if (!isSeen && isAllowed() && !isInTheWay) fault = " sees no screen";
        if (areFilesRead && !(isAllowed() && areFilesAllowed())) fault = " reads files";
        if (_rights->isSilenceYes() && hasRefused()) fault = " could be let in by silence";
        if (!fault.empty()) tell("=> " + _technician + fault);
        return !fault.empty();
    }

    // -- The technicians

    void handOver() {
        const std::string technician = technicians[choose(std::size(technicians))];
        if (technician == _technician) return;
        // Who leaves before the end of a pause needs a new yes. With an agent, the pause has ended the former
        // one.
        for (const auto& user : _paused) {
            if (_technician.empty()) continue;
            if (_hasCustomer && _history.isLetIn(user, _technician))
                _history.add(What::Over, user, _technician);
            // The pause goes on for the new technician, as the user stays in _paused.
            _refusers.insert(user);
        }
        // Neither Declined nor Over lets anybody in. What changes is isWaiting(), which endPause()
        // and sit() go by.
        if (!_technician.empty() && _history.answer(_last, technician) == What::Declined)
            _history.add(What::Over, _last, technician);
        _technician = _asker = technician;
        tell(technician + " helps");
        _rights->setTechnician(technician);
    }
    void askForControl() {
        handOver();
        ask(_technician);
    }
    // While another one has the session, on hold perhaps, who neither wins nor loses anything by it.
    void askForColleague() { ask(technicians[choose(std::size(technicians))]); }
    void ask(const std::string& technician) {
        tell(technician + " asks for control");
        _rights->setAsker(technician);
        _asker = technician;
        // That name belongs to none of the technicians, so the event leaves no question open. It
        // just ends isWelcome(), so that a technician without a yes is out once somebody sits
        // there.
        if (_isAway && _rights->passUnasked()) return _history.add(What::Over, _last, "whoever comes");
        const bool isResting = !_rights->require(Question::Control);
        _history.add(isResting ? What::Declined : What::Question, _last, _asker);
        _files.erase({_last, _asker});
    }
    void askForFiles() {
        if (!_hasCustomer || _isAway || !_rights->may(Right::AskCustomer)) return;
        tell(_technician + " asks for files");
        _files.erase({_name, _technician});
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
        // Read before hear(), since the answer is judged by how things stood when it was given.
        const bool isSilenceYes = _rights->isSilenceYes(), wasPaused = _rights->stands(Obstacle::Paused);
        _rights->hear(question, answer, id);
        _rights->set(Obstacle::QuestionOpen, false);

        // Whose question they have not answered, they have answered with that of another one.
        if (question == Question::Control && (answer != Answer::Silence || isSilenceYes)) {
            // If Paula leaves Ben's question open and then answers Carl's, Ben's becomes Over, and
            // he no longer counts as waiting.
            for (const auto* const other : technicians) {
                if (other != _asker && other != technician && _history.isAsked(_name, other))
                    _history.add(What::Over, _name, other);
            }
        }
        if (answer == Answer::No && question == Question::Control) {
            decline();
            _history.add(What::Declined, _name, technician);
        } else if (answer == Answer::No) {
            refuseAside();
        } else if (question == Question::Files) {
            // This one names nobody.
            if (answer == Answer::Yes && technician == _technician) _files.insert({_name, technician});
        } else if (answer == Answer::Yes) {
            // A question that was open before the pause gets a yes for this session alone, and the
            // pause goes on. One shown later, or without any pause, counts for good, and ends a
            // standing pause if it was the asker's.
            _history.add(isPauseOlder ? What::Yes : What::YesForNow, _name, technician);
            if (wasPaused && isPauseOlder && technician == _asker) endPause(true);
        } else if (isSilenceYes) {
            _history.add(What::YesForNow, _name, technician);
        }
    }
    void decline() {
        refuse();
        // An open question outlives the no that refuse() has just added, so it can still be found
        // here.
        if (_history.isAsked(_name, _asker)) _history.add(What::Declined, _name, _asker);
    }
    void refuse() {
        _history.add(What::No, _name);
        _refusers.insert(_name);
        endFiles([this](const auto& of) { return !_hasCustomer || of.first == _name; });
    }
    // Who helps goes on, until the next session.
    void refuseAside() {
        _files.erase({_name, _technician});
        // Found out before the events change, because the Over below ends isWelcome(), by which
        // this technician may be in. If Anna helps and nothing has been said yet, the history
        // becomes Over, then YesForNow for Anna: she stays, Ben would need a yes, and hers isn't
        // carried into the next session.
        const bool isHelping = isIn(_technician);
        _history.holdForNow();
        _history.add(What::Over, _name);
        if (isHelping) _history.add(What::YesForNow, _name, _technician);
        _refusers.insert(_name);
    }
    void refuseAFile() {
        if (_isAway || _hasCustomer) return;
        tell(_name + " refuses a file");
        clicks().add(No::ToSomebody);
        _rights->heed();
        refuseAside();
    }
    void refuseElsewhere() {
        if (_isAway || _hasCustomer) return;
        tell(_name + " says no in another client");
        clicks().add(No::Elsewhere);
        _rights->heed();
        refuse();
    }
    void pause() {
        if (_isAway || !_rights->may(Right::AskCustomer)) return;
        tell(_name + " pauses");
        _rights->say(No::Paused);
        bePaused();
    }
    void bePaused() {
        // With a customer, the history keeps the yes and _paused alone shuts the screen, so that
        // resuming can give it back. With an agent, a pause is a full no.
        _paused.insert(_last);
        if (_question) _question->isPauseOlder = false;
        if (!_hasCustomer) refuse();
    }
    void resume() {
        if (_isAway || !_rights->stands(Obstacle::Paused)) return;
        tell(_name + " resumes");
        _rights->resume({}, _asker);
        // isIn() doesn't look at _paused, so it tells whether the asker would be in but for the
        // pause. With an agent, the pause was a no, and resuming itself has to let them in.
        endPause(isIn(_asker) || !_hasCustomer);
    }
    // For who is named beside it.
    void endPause(bool isLetIn) {
        _paused.erase(_name);
        // Resuming for a colleague passes over the one who helps, which counts as a refusal.
        if (_asker != _technician) _refusers.insert(_name);
        for (const auto* const technician : technicians) {
            // Who is still waiting keeps the Question or the Declined, and the others lose their
            // yes.
            if (_hasCustomer && technician != _asker && !_history.isWaiting(_name, technician))
                _history.add(What::Over, _name, technician);
        }
        endFiles([this](const auto& of) { return of.first == _name && of.second != _asker; });
        _history.add(isLetIn ? What::Yes : What::Question, _name, _asker);
    }
    // "End Session", which is still to be confirmed.
    void close() {
        if (_isAway || _isLeaving) return;
        tell(_name + " wants to end it");
        clicks().add(No::Leaving);
        _rights->heed();
        _isLeaving = true;
    }
    void stay() {
        if (_isAway || !_isLeaving) return;
        tell(_name + " stays");
        clicks().takeBack(No::Leaving);
        _rights->heed();
        _isLeaving = false;
    }
    void leave() {
        if (_isAway) return;
        const bool isLock = choose(2);
        tell(_name + (isLock ? " locks the screen" : " signs out"));
        // Nobody is there to confirm it.
        if (_isLeaving) {
            // The wish to leave is taken back but the screen has to stay shut, so it becomes a
            // pause. This comes before sit(), which clears _name after a sign-out, because
            // clicks() finds the folder by it.
            _rights->setCustomer(_name, true);
            clicks().takeBack(No::Leaving);
            bePaused();
            _isLeaving = false;
            _rights->heed();
        }
        _isAway = true;
        if (!isLock) sit({});
    }
    void come() {
        const std::string name = choose(2) ? "Paula" : "Quinn";
        if (!_isAway) return;
        tell(name + " comes");
        _isAway = false;
        sit(name);
        if (choose(2)) crash();
    }
    void sit(const std::string& name) {
        if (name == _name) return;
        // Who asks waits for an answer still, whoever gives it.
        if (!_hasCustomer && !name.empty() && name != _last && _history.isAsked(_last, _asker) &&
            !_history.isLetIn(name, _asker) && !_history.isWaiting(name, _asker))
            _history.add(What::Question, name, _asker);
        _name = name;
        _question = {};
        _rights->set(Obstacle::QuestionOpen, false);
    }

    // -- What happens by itself

    void rest() {
        tell("An hour passes");
        // The model isn't touched, so whatever this takes back must not change who sees the
        // screen.
        for (const auto& word : words()) word.takeBack(No::ToControl);
    }
    void crash() {
        tell("A new process begins");
        // The windows have written down their answer.
        if (_question && _question->question == Question::Control && !_isAway && choose(2)) {
            tell("  after a no");
            // No heed() follows, unlike in refuseElsewhere(): the old rights aren't told of this
            // no, and the new ones made below have to find it.
            clicks().add(No::Declined);
            decline();
        }
        startProcess();
    }
    void loseClick() {
        if (_isAway) return;
        tell("A click is lost");
        _rights->doubt();
        refuse();
    }
    void startProcess() {
        // What lies in _store and in the users' folders carries over, and nothing else of the old
        // rights does. An open window is gone with them, and look() shows the question again if it
        // still stands.
        _rights.emplace(_store, _hasCustomer, [this](const std::string& user) { return wordOf(user); });
        for (const auto obstacle :
             {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
            _rights->set(obstacle, false);
        _question = {};
    }
    // An agent's next one is for whom they have let in since the last no.
    void endSession() {
        if (_hasCustomer || _isLeaving) return;
        tell("The next session begins");
        Answers answers(_store, _hasCustomer);
        answers.endSession();
        for (const auto& word : words()) {
            word.listen();
            answers.heed(word);
        }
        const auto former = std::exchange(_history, History(_hasCustomer));
        // They have gone.
        const bool isForgotten = _isAway && choose(2);
        if (isForgotten) {
            for (const auto& word : words()) word.forget();
            answers.forget();
            _refusers.clear();
        }
        for (const std::string user : {"Paula", "Quinn"}) {
            for (const auto* const technician : technicians) {
                // Without refusers, everybody is welcome in the next session, and a single yes in
                // the new history would end that for all the others. So a yes is carried over just
                // when somebody has refused.
                if (former.isLetInForGood(user, technician) && !_refusers.empty())
                    _history.add(What::Yes, user, technician);
            }
        }
        _paused.clear();
        startProcess();
        // Without a former technician, handOver() can pick any of the three, the last one too.
        _technician.clear();
        handOver();
    }
    // As the windows and the session do after each change.
    void look() {
        _rights->setCustomer(_name, _isAway);
        if (!_name.empty()) _last = _name;
        // At most one window is open: once _question is set, the loop passes over the other kind,
        // which has to wait for the answer. The id from show() goes back to the rights in hear().
        for (const auto question : {Question::Control, Question::Files}) {
            if (_question || _isAway || _isLeaving || !_rights->isAsked(question)) continue;
            const auto& technician = question == Question::Files ? _technician : _asker;
            _question = {question, technician, _rights->show(question)};
            if (question == Question::Control) _history.add(What::Question, _name, _asker);
            _rights->set(Obstacle::QuestionOpen, true);
            tell("  " + _name + " is asked for " + (question == Question::Files ? "files" : technician));
        }
    }

    // Reads the number as digits of changing bases, the lowest first. From 47, choose(10) gives 7
    // and leaves 4, then choose(3) gives 1 and leaves 1. A number used up gives 0. The argument
    // must not be 0.
    std::size_t choose(std::size_t below) { return std::exchange(_number, _number / below) % below; }
    void tell(const std::string& step) { _course += '\n' + step; }
    template <typename Condition>
    void endFiles(Condition isOver) {
        for (auto of = _files.begin(); of != _files.end();)
            of = isOver(*of) ? _files.erase(of) : std::next(of);
    }

    // Kept as it was when the window opened, because _technician and _asker may change under it.
    // If Anna asks for files, Ben takes over and then a yes comes, answer() sees two different
    // names and gives files to neither.
    struct Shown {
        Question question;
        std::string technician;
        std::string id;
        // Cleared by bePaused() for a window that is open when the pause begins.
        bool isPauseOlder = true;
    };

    const bool _hasCustomer;
    const std::filesystem::path _folder;
    MemoryStore _store;
    std::optional<TechnicianRights> _rights;
    History _history;
    // By whom, and who has refused anybody.
    std::set<std::string> _paused, _refusers;
    // Whose, and who may read them.
    std::set<std::pair<std::string, std::string>> _files;
    // Nobody's at the logon screen.
    std::string _name = "Paula";
    // The last user with a name, set by look(). After a sign-out, their pause and their no still
    // count through it.
    std::string _last;
    bool _isAway = false;
    bool _isLeaving = false;
    std::string _technician;
    // For whom they ask, be it a colleague.
    std::string _asker;
    std::optional<Shown> _question;
    unsigned _number = 0;
    std::string _course;
};

} // namespace

TEST_CASE("Somebody sees a screen when its user has let them in since their last no, and not otherwise") {
    const bool hasCustomer = GENERATE(true, false);
    CAPTURE(hasCustomer);
    const TestMachine machine;
    const auto play = [&](const auto& steps) { return Play(hasCustomer, machine.folder()).run(steps); };
    for (unsigned seed = 1; seed <= seeds; ++seed) {
        noteProgress();
        // The standard fixes what mt19937 yields, so the seed named in a failure brings back the
        // same 30 steps.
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
            // With one step gone, others may have become needless, so the search starts from the
            // end again. It is over when leaving out any single step makes the fault vanish.
            // Another fault than the first will do, too.
            i = steps.size();
        }
        FAIL("Seed " << seed << ':' << fault);
    }
}
