// Whose answers the gate has, and how long they hold.

#include "consent/TechnicianRights.h"

#include <sys/resource.h>

#include <chrono>
#include <optional>
#include <thread>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "platform/machine/SessionChanges.h"
#include "support/TestMachine.h"
#include "system/SessionStore.h"
#include "system/Sessions.h"
#include "text/Text.h"

using namespace consent;

namespace {

// The gate of a process, and of those after it.
struct Gate {
    explicit Gate(bool hasCustomer = true) : hasCustomer(hasCustomer) { restart(); }

    void restart() {
        rights.emplace(*store, hasCustomer, [this](const std::string& user) { return word(user); });
        for (const auto obstacle :
             {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
            rights->set(obstacle, false);
    }
    // An agent's next session.
    void beginNext() {
        Answers answers(*store, false);
        answers.endSession();
        for (const auto& word : CustomersWord::ofEverybody(machine.folder())) {
            word.listen();
            answers.heed(word);
        }
        restart();
    }
    CustomersWord word(const std::string& user = {}) const {
        const CustomersWord word(common::util::usersFoldersIn(machine.folder(), text::toWide(user)));
        word.keepRoom();
        return word;
    }
    void meet(const std::string& customer, const std::string& technician, bool isAway = false) {
        rights->setCustomer(customer, isAway);
        rights->setTechnician(technician);
    }
    bool answer(Question question, Answer answer) {
        return rights->hear(question, answer, rights->show(question));
    }
    // What may be done now: control the computer, and read its files.
    std::string allowed() const {
        return std::string(rights->may(Right::Control) ? "control " : "") +
               (rights->may(Right::ReadFiles) ? "files" : "");
    }

    const TestMachine machine;
    const bool hasCustomer;
    common::JsonFileParams values{(machine.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite};
    const std::unique_ptr<common::ISafeStore> store = common::createSafeStore(values);
    std::optional<TechnicianRights> rights;
};

} // namespace

TEST_CASE("A yes holds between the one who gave it and the one who got it, in the next process too") {
    Gate gate;
    // Who has begun the session wants to be helped by whoever comes.
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control ");
    REQUIRE(gate.rights->require(Question::Files));
    CHECK(gate.answer(Question::Files, Answer::Yes));
    CHECK(gate.allowed() == "control files");
    gate.meet("Paula", "Ben");
    CHECK(gate.allowed() == "control ");

    gate.meet("Quentin", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
    // He has been asked for Anna.
    gate.meet("Quentin", "Ben");
    CHECK(gate.allowed() == "");
    // At the logon screen there is nobody.
    gate.meet("", "Anna");
    CHECK(gate.allowed() == "control ");

    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control files");
    // A new question is a new beginning.
    REQUIRE(gate.rights->require(Question::Control));
    CHECK(gate.allowed() == "");
    gate.restart();
    // Nobody says again who has asked.
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.rights->technician() == "Anna");
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
}

TEST_CASE("Nobody has to be asked where nobody has to sit, but who has been is not the only one") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control files");
    gate.meet("Quentin", "Anna");
    CHECK(gate.allowed() == "control files");
    gate.rights->require(Question::Control);
    CHECK(gate.allowed() == "");
    // Silence is nobody's.
    CHECK(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "control files");
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
}

TEST_CASE("No time runs out for somebody who has locked the screen before the answer") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    gate.rights->setCustomer("Paula", true);
    CHECK_FALSE(gate.answer(Question::Control, Answer::Silence));
    // Nor for the technician who asks once more.
    CHECK_FALSE(gate.rights->passUnasked());
    CHECK(gate.allowed() == "");
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "control files");
    // Who has not been asked before that has nothing to answer.
    gate.meet("Paula", "Ben");
    gate.rights->setCustomer("Paula", true);
    CHECK(gate.rights->passUnasked());
    CHECK(gate.allowed() == "control files");
    // Until somebody is there.
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
}

TEST_CASE("Who signs in where nobody was there to be asked is asked") {
    Gate gate(false);
    gate.meet("", "Anna");
    gate.rights->passUnasked();
    CHECK(gate.allowed() == "control files");
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
}

TEST_CASE("Nobody is asked at a screen that a stored password has opened") {
    Gate gate(false);
    const std::string before = GENERATE("Paula", "");
    gate.meet("Paula", "Zoe");
    gate.rights->require(Question::Control);
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.meet(before, "Anna", true);
    gate.rights->passUnasked();
    gate.rights->setOpenedUnattended(true);
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.allowed() == "control files");
    SECTION("but whom the technician asks") {
        gate.rights->require(Question::Control);
        CHECK(gate.rights->isAsked(Question::Control));
    }
    SECTION("but for who comes next") {
        gate.rights->setTechnician("Ben");
    }
    SECTION("but who has locked it again, and is back") {
        gate.rights->setCustomer("Paula", true);
        gate.rights->setCustomer("Paula", false);
    }
    SECTION("but who signs in then") {
        gate.rights->setCustomer("Quentin", false);
    }
    CHECK(gate.allowed() == "");
}

TEST_CASE("A locked screen gives no technician what another one was asked for, or was allowed") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->require(Question::Files);
    REQUIRE(gate.answer(Question::Files, Answer::Yes));
    // She hands over, and the question that comes with it is left open.
    gate.meet("Paula", "Ben");
    gate.rights->show(Question::Control);
    gate.rights->setCustomer("Paula", true);
    for (const auto* const name : {"Ben", "Carl"}) {
        gate.rights->setTechnician(name);
        CHECK_FALSE(gate.rights->passUnasked());
        CHECK(gate.allowed() == "");
    }
    // She has been allowed it.
    gate.rights->setTechnician("Anna");
    CHECK(gate.allowed() == "control files");
}

TEST_CASE("Nobody comes unasked by a second client") {
    Gate gate;
    gate.rights->setFirstCustomer("Paula");
    gate.rights->welcomeNobody();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
}

TEST_CASE("Who helps goes on when a second client comes, and nobody follows them unasked") {
    Gate gate;
    gate.rights->setFirstCustomer("Paula");
    gate.meet("Paula", "Eve");
    REQUIRE(gate.allowed() == "control ");
    gate.rights->welcomeNobody();
    CHECK(gate.allowed() == "control ");
    gate.rights->setTechnician("Bob");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK_FALSE(gate.rights->isSilenceYes());
}

TEST_CASE("A no to files outlives a yes to control, and a yes to files is none to others") {
    Gate gate;
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Files));
    REQUIRE(gate.answer(Question::Files, Answer::Yes));
    gate.rights->setTechnician("Ben");
    CHECK_FALSE(gate.rights->hasRefusedFiles());
    REQUIRE(gate.rights->require(Question::Files));
    REQUIRE(gate.answer(Question::Files, Answer::No));
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.rights->hasRefusedFiles());
}

TEST_CASE("Whoever takes over again is asked for, whether or not they were refused before") {
    Gate gate;
    for (const auto* const name : {"Udo", "Vera"}) {
        gate.meet("Paula", name);
        REQUIRE(gate.rights->require(Question::Control));
        gate.rights->show(Question::Control);
    }
    REQUIRE(gate.answer(Question::Control, Answer::No));
    gate.word("Paula").takeBack(No::ToControl);
    CHECK_FALSE(gate.rights->isAsked(Question::Control));
    // Also who has heard it, when they take over anew.
    for (const auto* const name : {"Udo", "Vera"}) {
        gate.rights->setTechnician(name);
        CHECK(gate.rights->isAsked(Question::Control));
    }
}

TEST_CASE("Who was refused has nothing of the logon screen either when the customer has signed out") {
    Gate gate;
    gate.meet("Paula", "Eve");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::No));
    gate.rights->setTechnician("Dora");
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->setCustomer("", true);
    CHECK(gate.allowed() == "control ");
    gate.rights->setTechnician("Eve");
    CHECK(gate.allowed() == "");
}

TEST_CASE("Where the answers could not be kept, everybody is asked for") {
    Gate gate;
    gate.meet("Paula", "Anna");
    REQUIRE(gate.allowed() == "control ");
    gate.store->clear();
    gate.store->setValue(common::SessionStore::lostKey, "1");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
    CHECK_FALSE(gate.rights->isSilenceYes());
}

TEST_CASE("A no counts, also where there is no room to write it down") {
    Gate gate;
    gate.rights.emplace(*gate.store, true,
                        [&](const auto&) { return CustomersWord::in(gate.machine.folder() / "missing"); });
    for (const auto obstacle :
         {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
        gate.rights->set(obstacle, false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.allowed() == "control ");
    gate.rights->say(No::Paused);
    CHECK(gate.allowed() == "");
    gate.rights->say(No::Ended);
    CHECK(gate.allowed() == "");
}

TEST_CASE("Who is being asked whether the session is to end has stopped the technician") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.answer(Question::Files, Answer::Yes);
    REQUIRE(gate.allowed() == "control files");
    const Noes clicks(common::util::usersFoldersIn(gate.machine.folder(), L"Paula").ofWindows);
    REQUIRE(clicks.keepRoom());
    const auto showQuestion = [&](bool isOpen) {
        gate.rights->set(Obstacle::QuestionOpen, isOpen);
        gate.rights->heed();
    };
    clicks.add(No::Leaving);
    showQuestion(true);
    CHECK_FALSE(gate.rights->may(Right::SeeScreen));
    CHECK(gate.allowed() == "");
    CHECK_FALSE(gate.rights->isRefused());
    // They stay.
    clicks.takeBack(No::Leaving);
    showQuestion(false);
    CHECK(gate.rights->may(Right::SeeScreen));
    CHECK(gate.allowed() == "control files");
    // Without an answer they have not.
    clicks.add(No::Leaving);
    showQuestion(true);
    showQuestion(false);
    CHECK_FALSE(gate.rights->may(Right::SeeScreen));
    CHECK_FALSE(gate.rights->may(Right::AskCustomer));
    gate.rights->setCustomer("Paula", true);
    CHECK(gate.rights->stands(Obstacle::Paused));
}

TEST_CASE("Who is asked for while the customer can't be has had no question to rest from") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->say(No::ToFiles);
    for (const auto* const colleague : {"Bea", "Carl"}) {
        gate.rights->setAsker(colleague);
        CHECK(gate.rights->require(Question::Control));
    }
    gate.rights->show(Question::Control);
    gate.rights->setAsker("Dora");
    CHECK_FALSE(gate.rights->require(Question::Control));
}

TEST_CASE("A no finds its room on a disk that others have filled since it was last taken back") {
    const TestMachine machine;
    const auto word = CustomersWord::in(machine.folder());
    const auto clicks = Noes::in(machine.folder());
    REQUIRE((word.keepRoom() && clicks.keepRoom()));
    clicks.add(No::Paused);
    word.listen();
    clicks.takeBack(No::Paused);
    word.takeBack(No::Paused);
    rlimit before{};
    REQUIRE(getrlimit(RLIMIT_NOFILE, &before) == 0);
    const rlimit none{0, before.rlim_max};
    REQUIRE(setrlimit(RLIMIT_NOFILE, &none) == 0);
    for (const auto no : {No::ToFiles, No::Paused}) clicks.add(no);
    word.listen();
    const bool isHeard = word.stands(No::ToFiles) && word.stands(No::Paused);
    setrlimit(RLIMIT_NOFILE, &before);
    CHECK(isHeard);
}

TEST_CASE("Where no new file can be made, the next session still begins as the last one was left") {
    const TestMachine machine;
    const auto word = CustomersWord::in(machine.folder());
    const auto clicks = Noes::in(machine.folder());
    REQUIRE((word.keepRoom() && clicks.keepRoom()));
    const auto no = GENERATE(No::Declined, No::Paused, No::Ended, No::Leaving);
    rlimit before{};
    REQUIRE(getrlimit(RLIMIT_NOFILE, &before) == 0);
    const rlimit none{0, before.rlim_max};
    REQUIRE(setrlimit(RLIMIT_NOFILE, &none) == 0);
    clicks.add(no);
    const bool isSaid = word.isSaid(no);
    word.listen();
    word.keepForNext();
    const bool isKept = word.stands(No::ToSomebody);
    REQUIRE(setrlimit(RLIMIT_NOFILE, &before) == 0);
    CHECK(isSaid);
    CHECK(isKept);
}

TEST_CASE("A link says no no, whenever it changes what it leads to") {
    const TestMachine machine;
    const auto clicks = Noes::in(machine.folder());
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Declined);
    create_symlink(clicks.fileOf(No::Declined), clicks.fileOf(No::Paused));
    CHECK(clicks.stands(No::Declined));
    CHECK_FALSE(clicks.stands(No::Paused));
}

TEST_CASE("Only who has said no has a rest, a longer one each time") {
    using namespace std::chrono_literals;
    Gate gate;
    gate.meet("Paula", "Anna");
    for (int i = 0; i < 5; ++i) {
        CHECK(gate.rights->require(Question::Files));
        CHECK(gate.answer(Question::Files, Answer::Silence));
    }
    REQUIRE(gate.rights->require(Question::Files));
    CHECK(gate.answer(Question::Files, Answer::No));
    CHECK_FALSE(gate.rights->require(Question::Files));
    CHECK_FALSE(gate.rights->isAsked(Question::Files));
    std::this_thread::sleep_for(1600ms);
    CHECK(gate.rights->require(Question::Files));
    // Also to a question of a former process.
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.rights->hear(Question::Files, Answer::No, "of a former process"));
    std::this_thread::sleep_for(1600ms);
    CHECK_FALSE(gate.rights->require(Question::Files));
}

TEST_CASE("A no gives a rest from every technician, in the next session too, until the customer goes on") {
    Gate gate(false);
    // Who has asked before, too.
    gate.meet("Paula", "Ben");
    REQUIRE(gate.rights->require(Question::Control));
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::No));
    gate.meet("Paula", "Ben");
    CHECK_FALSE(gate.rights->isAsked(Question::Control));

    gate.beginNext();
    gate.meet("Paula", "Carl");
    CHECK_FALSE(gate.rights->require(Question::Control));
    CHECK(gate.allowed() == "");
    SECTION("by a click") {
        gate.rights->resume();
        CHECK(gate.allowed() == "control files");
    }
    SECTION("or somebody else sits there") {
        gate.meet("Quentin", "Carl");
        CHECK(gate.allowed() == "");
        gate.rights->resume();
        CHECK(gate.allowed() == "control files");
    }
}

TEST_CASE(
    "An agent's next session is for whom the customer has let in since their last no, and for no other") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::No));
    gate.rights->resume();
    std::this_thread::sleep_for(std::chrono::milliseconds(1600));
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.beginNext();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control files");
    gate.rights->setTechnician("Ben");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->stands(Obstacle::Paused));
    gate.rights->setTechnician("Anna");
    gate.rights->resume();
    // Also at the logon screen, to which Paula has left it.
    gate.beginNext();
    const bool isAnna = GENERATE(true, false);
    gate.rights->setCustomer("", true);
    gate.rights->setAsker(isAnna ? "Anna" : "Ben");
    CHECK(gate.rights->passUnasked() == isAnna);
    gate.rights->setTechnician(isAnna ? "Anna" : "Ben");
    CHECK(gate.allowed() == (isAnna ? "control files" : ""));
    // Who has come meanwhile has cost her nothing, but another no does.
    gate.beginNext();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control files");
    // Also after the clock has been set back.
    gate.word("Paula").add(No::ToSomebody, CustomersWord::Time::clock::now() + std::chrono::hours(1));
    gate.beginNext();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
    gate.rights->resume();
    const Noes clicks(common::util::usersFoldersIn(gate.machine.folder(), L"Paula").ofWindows);
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Elsewhere);
    gate.beginNext();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
}

TEST_CASE("Who asks under another name while nobody helps, and is refused, does not go on under their own") {
    Gate gate;
    gate.meet("Paula", "Bob");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->set(Obstacle::NobodyHelps, true);
    gate.rights->setAsker("Bob\u200b");
    REQUIRE(gate.rights->require(Question::Control));
    const auto id = gate.rights->show(Question::Control);
    const auto comeBack = [&] {
        gate.rights->setTechnician("Bob");
        gate.rights->set(Obstacle::NobodyHelps, false);
    };
    const bool isBackBefore = GENERATE(false, true);
    if (isBackBefore) comeBack();
    gate.rights->hear(Question::Control, Answer::No, id);
    comeBack();
    CHECK(gate.allowed() == "");
    if (isBackBefore) return;
    // The customer is asked for him as soon as they have had their rest.
    bool isTold = false;
    const auto changes = gate.rights->onChange([&] { isTold = gate.rights->isAsked(Question::Control); });
    gate.rights->lookForHands();
    CHECK_FALSE(isTold);
    std::this_thread::sleep_for(std::chrono::milliseconds(1600));
    gate.rights->lookForHands();
    CHECK(isTold);
}

TEST_CASE("A no to who asks for control ends what others may read") {
    Gate gate;
    gate.meet("Paula", "Bob");
    gate.rights->require(Question::Files);
    REQUIRE(gate.answer(Question::Files, Answer::Yes));
    REQUIRE(gate.allowed() == "control files");
    gate.rights->set(Obstacle::NobodyHelps, true);
    gate.rights->setAsker("Anna");
    gate.rights->require(Question::Control);
    gate.answer(Question::Control, Answer::No);
    gate.rights->setTechnician("Bob");
    gate.rights->set(Obstacle::NobodyHelps, false);
    gate.word("Paula").takeBack(No::ToControl);
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
}

TEST_CASE("Whatever a technician was refused, an agent's next session with them begins with a pause") {
    const auto question = GENERATE(Question::Control, Question::Files, Question::UnattendedAccess);
    Gate gate(false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    REQUIRE(gate.rights->require(question));
    REQUIRE(gate.answer(question, Answer::No));
    gate.beginNext();
    gate.meet("Paula", "Anna");
    CHECK(gate.rights->stands(Obstacle::Paused));
}

TEST_CASE("A yes of another user does not take back a no") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::No));
    const auto beginNext = [&](const char* user) {
        gate.beginNext();
        gate.meet(user, "Anna");
        CHECK(gate.allowed() == "");
    };
    beginNext("Quentin");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control files");
    beginNext("Paula");
}

TEST_CASE("A no to one technician is kept beside a yes to another, also by a click on Resume") {
    Gate gate(false);
    const bool isResumed = GENERATE(false, true);
    gate.meet("Paula", "Anna");
    gate.rights->setAsker("Eve");
    REQUIRE(gate.rights->require(Question::Control));
    // The windows have written it down, and then crashed.
    const Noes clicks(common::util::usersFoldersIn(gate.machine.folder(), L"Paula").ofWindows);
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Declined);
    gate.restart();
    gate.meet("Paula", "Anna");
    if (isResumed) {
        gate.rights->say(No::Paused);
        gate.rights->resume();
    } else {
        REQUIRE(gate.answer(Question::Control, Answer::Yes));
    }
    gate.beginNext();
    gate.meet("Paula", "Eve");
    CHECK(gate.allowed() == "");
}

TEST_CASE("A click on Resume beside a colleague's name does not let in who was paused") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    gate.answer(Question::Control, Answer::Yes);
    REQUIRE(gate.rights->may(Right::Control));
    gate.rights->say(No::Paused);
    gate.rights->setAsker("Carl");
    gate.rights->resume({}, "Carl");
    gate.rights->setTechnician("Anna");
    CHECK_FALSE(gate.rights->may(Right::SeeScreen));
    CHECK(gate.rights->isAsked(Question::Control));
}

TEST_CASE("Who pauses to type a password has refused nobody") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->say(No::Paused);
    gate.rights->resume({}, "Anna");
    CHECK(gate.allowed() == "control ");
    CHECK_FALSE(gate.rights->hasRefusedAnybody());
}

TEST_CASE("Who was paused on hold is paused in an agent's next session, though a colleague was let in") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    gate.rights->setAsker("Carl");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->say(No::Paused);
    gate.rights->resume({}, "Carl");
    const auto [next, allowed] =
        GENERATE(table<std::string, std::string>({{"Anna", ""}, {"Carl", "control files"}}));
    gate.beginNext();
    gate.meet("Paula", next);
    CHECK(gate.allowed() == allowed);
}

TEST_CASE("Who was paused under their own name stays out when another one is resumed") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->setAsker("Carl");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->say(No::Paused);
    gate.rights->setTechnician("Anna");
    gate.rights->resume({}, "Anna");
    REQUIRE(gate.allowed() == "control files");
    if (GENERATE(false, true)) {
        gate.beginNext();
    }
    gate.meet("Paula", "Carl");
    CHECK(gate.allowed() == "");
}

TEST_CASE("A no holds for whoever has asked while the question was open") {
    Gate gate;
    const auto question = GENERATE(Question::Control, Question::Files);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(question));
    const auto id = gate.rights->show(question);
    gate.rights->setTechnician("Ben");
    REQUIRE(gate.rights->require(question));
    // Which is what Ben has to hear.
    CHECK(gate.rights->hear(question, Answer::No, id));
    CHECK_FALSE(gate.rights->isAsked(question));
    CHECK(gate.rights->latest(question) == Answer::No);
}

TEST_CASE("A no counts for who has said it, and not for who sat there before") {
    Gate gate;
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.meet("Quentin", "Anna");
    REQUIRE(gate.answer(Question::Control, Answer::No));
    gate.meet("", "Anna");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control ");
    gate.meet("Quentin", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->hasRefusedAnybody());
    // Their own, who has only been away.
    gate.meet("", "Anna");
    gate.meet("Quentin", "Ben");
    CHECK(gate.allowed() == "");
    // Anna may be the next to come.
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.rights->hasRefusedAnybody());
}

TEST_CASE("Whoever takes over is asked for as soon as they do") {
    Gate gate;
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::No));
    std::this_thread::sleep_for(std::chrono::milliseconds(1600));
    bool isAsked = false;
    const auto windows = gate.rights->onChange([&] { isAsked = gate.rights->isAsked(Question::Control); });
    gate.rights->setTechnician("Ben");
    CHECK(isAsked);
}

TEST_CASE("Who has declined the system's prompt has a rest from it, whoever asks") {
    Gate gate;
    for (const auto* const technician : {"Anna", "Ben"}) {
        gate.meet("Paula", technician);
        CHECK(gate.rights->require(Question::Elevation));
        gate.rights->hear(Question::Elevation, Answer::No);
    }
    gate.meet("Paula", "Carl");
    CHECK_FALSE(gate.rights->require(Question::Elevation));
}

TEST_CASE("A yes to the technician ends a pause that was there before the question, and no later one") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->say(No::Paused);
    gate.rights->require(Question::Control);
    CHECK_FALSE(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "");
    CHECK(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
    gate.rights->require(Question::Control);
    const auto id = gate.rights->show(Question::Control);
    gate.rights->say(No::Paused);
    CHECK(gate.rights->hear(Question::Control, Answer::Yes, id));
    CHECK(gate.allowed() == "");
}

TEST_CASE("A yes to one technician ends no pause for another one who helps meanwhile") {
    Gate gate;
    gate.meet("Paula", "Ben");
    gate.rights->require(Question::Control);
    CHECK(gate.answer(Question::Control, Answer::Yes));
    gate.rights->say(No::Paused);
    gate.rights->setTechnician("Anna");
    gate.rights->require(Question::Control);
    const auto id = gate.rights->show(Question::Control);
    gate.rights->setTechnician("Ben");
    gate.rights->hear(Question::Control, Answer::Yes, id);
    CHECK(gate.allowed() == "");
    // Nor does the yes from before it let them in again.
    gate.rights->resume();
    CHECK(gate.allowed() == "");
    CHECK(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control ");
}

TEST_CASE(
    "Who comes back to the computer finds the pause that they made there, whatever others have allowed") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->say(No::Paused);
    gate.restart();
    gate.meet("Ben", "Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.answer(Question::Control, Answer::Yes));
    gate.rights->resume();
    CHECK(gate.allowed() == "control ");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
    gate.rights->resume();
    CHECK(gate.allowed() == "control ");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control ");
}

TEST_CASE("Who was paused is asked for when they come back by way of a colleague, and so is everybody else") {
    const bool wasAsked = GENERATE(true, false);
    CAPTURE(wasAsked);
    Gate gate;
    gate.meet("Paula", "Alex");
    if (wasAsked) {
        gate.rights->require(Question::Control);
        gate.answer(Question::Control, Answer::Yes);
    }
    REQUIRE(gate.allowed() == "control ");
    gate.rights->say(No::Paused);
    gate.rights->setTechnician("Dora");
    gate.rights->resume();
    CHECK(gate.allowed() == (wasAsked ? "" : "control "));
    gate.rights->setTechnician("Alex");
    CHECK(gate.allowed().empty());
    CHECK(gate.rights->isAsked(Question::Control));
    // So is whoever comes after them.
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->setTechnician("Zoe");
    CHECK(gate.allowed().empty());
    gate.rights->setTechnician("Alex");
    // Their no has its rest, however often they go and come.
    gate.rights->say(No::Paused);
    gate.answer(Question::Control, Answer::No);
    gate.rights->setTechnician("Dora");
    gate.rights->setTechnician("Alex");
    CHECK_FALSE(gate.rights->isAsked(Question::Control));
    gate.rights->setCustomer("Quinn", false);
    CHECK(gate.allowed().empty());
}

TEST_CASE("Silence lets nobody in where nobody knows whether the customer is there") {
    Gate gate;
    gate.meet("Paula", "Anna");
    REQUIRE(gate.rights->isSilenceYes());
    // The computer may sign them in again by itself, or they may have touched it before the process ended.
    if (GENERATE(true, false)) {
        gate.rights->setCustomer("", true);
    } else {
        gate.rights->require(Question::Control);
    }
    gate.restart();
    gate.meet("Paula", "Eve");
    gate.rights->require(Question::Control);
    CHECK_FALSE(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "");
}

TEST_CASE("A no in another client pauses an agent's session, until they let somebody in") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.allowed() == "control files");
    const Noes clicks(common::util::usersFoldersIn(gate.machine.folder(), L"Paula").ofWindows);
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Elsewhere);
    gate.rights->heed();
    CHECK(gate.rights->stands(Obstacle::Paused));
    gate.rights->require(Question::Control);
    gate.answer(Question::Control, Answer::Yes);
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control files");
}

TEST_CASE("A no in another client is none to who helps in this one, and ends the yes to everybody else") {
    Gate gate;
    gate.meet("Paula", "Bob");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.rights->setTechnician("Anna");
    REQUIRE(gate.rights->require(Question::Control));
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    gate.word("Paula").add(No::Elsewhere);
    gate.rights->heed();
    CHECK(gate.allowed() == "control ");
    gate.rights->setTechnician("Bob");
    CHECK(gate.allowed() == "");
}

TEST_CASE("A late yes of who has left ends no pause of who sits there by now") {
    Gate gate;
    gate.rights->setFirstCustomer("Paula");
    gate.meet("Quentin", "Anna");
    gate.rights->say(No::Paused);
    gate.meet("Paula", "Anna");
    const auto id = gate.rights->show(Question::Control);
    gate.meet("Quentin", "Anna");
    gate.rights->hear(Question::Control, Answer::Yes, id);
    CHECK(gate.rights->stands(Obstacle::Paused));
}

TEST_CASE("Who works while a question waits is not silent, and may leave") {
    Gate gate(false);
    bool isSomebodyThere = true;
    gate.rights->setHands([&] { return isSomebodyThere; });
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    CHECK_FALSE(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "");
    isSomebodyThere = false;
    CHECK(gate.answer(Question::Control, Answer::Silence));
    CHECK(gate.allowed() == "control files");
}

TEST_CASE("Silence lets nobody in where somebody has been refused, whatever was allowed since") {
    Gate gate(false);
    gate.meet("Paula", "Eve");
    gate.rights->require(Question::Control);
    CHECK(gate.rights->isSilenceYes());
    gate.answer(Question::Control, Answer::No);
    gate.rights->setTechnician("Dora");
    gate.answer(Question::Control, Answer::Yes);
    gate.rights->say(No::Paused);
    gate.rights->resume();
    REQUIRE(gate.allowed() == "control files");
    CHECK_FALSE(gate.rights->isSilenceYes());
}

TEST_CASE("A pause goes on with whoever comes next to an agent's computer, and each ends their own") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    gate.rights->say(No::Paused);
    // They may be the same one, with an account of their own.
    gate.rights->setCustomer("Quinn", false);
    CHECK(gate.allowed().empty());
    gate.rights->resume();
    const bool isNextSession = GENERATE(false, true);
    if (isNextSession) gate.beginNext();
    for (int i = 0; i < 2; ++i) {
        gate.meet("Quinn", "Anna");
        CHECK(gate.allowed() == "control files");
        // Hers lie there, too.
        gate.meet("", "Anna", true);
        CHECK(gate.allowed() == "control ");
        gate.restart();
        gate.meet("Paula", "Anna");
        CHECK(gate.allowed().empty());
    }
}

TEST_CASE("A pause that its user has ended does not come back by way of the logon screen") {
    Gate gate(false);
    // As it is kept for whoever comes next.
    gate.word("").add(No::Paused);
    gate.word("Paula").add(No::Paused);
    gate.restart();
    gate.meet("", "Anna", true);
    gate.meet("Paula", "Anna");
    REQUIRE(gate.allowed().empty());
    gate.rights->resume();
    CHECK(gate.allowed() == "control files");
    gate.beginNext();
    gate.meet("", "Anna", true);
    CHECK(gate.allowed() == "control files");
}

TEST_CASE("A pause from before the process is that of who sits there at its start") {
    Gate gate;
    gate.word().add(No::Paused);
    gate.restart();
    gate.meet("Paula", "Anna");
    gate.restart();
    gate.meet("Ben", "Anna");
    gate.answer(Question::Control, Answer::Yes);
    gate.rights->resume();
    CHECK(gate.allowed() == "control ");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "");
}

TEST_CASE("Behind a lock, nobody gets in at an agent's by a question that the customer has left or refused") {
    Gate gate(false);
    const bool hasRefusedAnother = GENERATE(true, false);
    if (hasRefusedAnother) gate.word("Paula").add(No::ToSomebody);
    gate.meet("Paula", "Anna", true);
    REQUIRE(gate.rights->passUnasked() != hasRefusedAnother);
    if (hasRefusedAnother) return;
    CHECK(gate.allowed() == "control files");
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.allowed() == "");
    gate.rights->show(Question::Control);
    gate.rights->setCustomer("Paula", true);
    CHECK(gate.allowed() == "");
    // Nor behind them, when they have signed out.
    gate.rights->setCustomer("", true);
    CHECK_FALSE(gate.rights->passUnasked());
}

TEST_CASE("A pause ends by a yes to a colleague for that one alone, whoever had asked before it") {
    Gate gate;
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    const bool hasAskedBefore = GENERATE(true, false);
    const auto ask = [&] {
        gate.rights->setAsker("Ben");
        gate.rights->require(Question::Control);
    };
    if (hasAskedBefore) ask();
    gate.rights->say(No::Paused);
    if (!hasAskedBefore) ask();
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "");
    gate.rights->setTechnician("Anna");
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
    gate.rights->setTechnician("Ben");
    CHECK(gate.allowed() == "control ");
}

TEST_CASE("With an agent, a pause that a yes has ended still keeps strangers out") {
    Gate gate(false);
    gate.meet("Paula", "Anna");
    gate.rights->say(No::Paused);
    gate.rights->setAsker("Anna");
    gate.rights->require(Question::Control);
    REQUIRE(gate.answer(Question::Control, Answer::Yes));
    CHECK(gate.allowed() == "control files");
    gate.rights->setCustomer("Paula", true);
    gate.rights->setTechnician("Eve");
    CHECK(gate.allowed() == "");
    CHECK_FALSE(gate.rights->passUnasked());
}

TEST_CASE("At an agent's, nobody's desktop opens for a technician whom they would refuse") {
    Gate gate(false);
    CHECK(gate.rights->mayBegin("Paula"));
    gate.meet("Paula", "Anna");
    gate.rights->require(Question::Control);
    gate.answer(Question::Control, Answer::No);
    // Another user lets them in, and goes.
    gate.meet("Quentin", "Anna");
    gate.rights->resume({}, "Anna");
    REQUIRE(gate.allowed() == "control files");
    gate.beginNext();
    gate.meet("", "Anna", true);
    CHECK_FALSE(gate.rights->mayBegin("Paula"));
    CHECK(gate.rights->mayBegin("Quentin"));
}

TEST_CASE("At an agent's that nobody sits at, whoever takes over need not ask") {
    Gate gate(false);
    gate.meet("Paula", "Anna", true);
    REQUIRE(gate.rights->passUnasked());
    gate.rights->setTechnician("Ben");
    CHECK(gate.allowed() == "control files");
    gate.rights->setCustomer("Paula", false);
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isAsked(Question::Control));
}

TEST_CASE("A no reaches whom the session comes to next, also by way of another user") {
    Gate gate(false);
    const auto letIn = [&](const std::string& user) {
        gate.meet(user, "Eve");
        REQUIRE(gate.rights->require(Question::Control));
        REQUIRE(gate.answer(Question::Control, Answer::Yes));
        CHECK(gate.rights->may(Right::Control));
    };
    letIn("Mike");
    letIn("Kate");
    gate.rights->say(No::Paused);
    const bool isDirect = GENERATE(true, false);
    if (!isDirect) gate.meet("Paula", "Eve");
    gate.meet("Mike", "Eve");
    CHECK_FALSE(gate.rights->may(Right::SeeScreen));
    CHECK(gate.rights->stands(Obstacle::Paused));
    gate.rights->resume({}, "Eve");
    CHECK(gate.rights->may(Right::Control));
}

TEST_CASE("At an agent's, a no from a remote desktop outlives that, until its user lets somebody in") {
    Gate gate(false);
    const std::string customer = GENERATE("", "Paula");
    gate.meet(customer, "Anna", customer.empty());
    const auto session = platform::signIn(platform::putAccount(L"Bertha", false), true);
    REQUIRE(session);
    const auto user = common::wts::GetRemoteUserNames().at(0);
    gate.rights->heed();
    REQUIRE(gate.allowed() == "control files");
    const Noes clicks(common::util::usersFoldersIn(gate.machine.folder(), user).ofWindows);
    REQUIRE(clicks.keepRoom());
    clicks.add(No::Elsewhere);
    // At once.
    REQUIRE(platform::signOut(*session));
    gate.rights->heed();
    CHECK(gate.allowed() == "");
    if (GENERATE(false, true)) {
        gate.beginNext();
        gate.meet("", "Anna", true);
        CHECK(gate.allowed() == "");
    }
    gate.meet(text::toUtf8(user), "Anna");
    gate.rights->resume({}, "Anna");
    gate.meet("", "Anna", true);
    CHECK(gate.allowed() == "control files");
}

TEST_CASE("What a user's own file holds is no other user's yes") {
    Gate gate;
    for (const auto* const user : {"Paula", "Carl"}) {
        gate.meet(user, "Anna");
        gate.rights->require(Question::Control);
        REQUIRE(gate.answer(Question::Control, Answer::Yes));
    }
    Answers(*gate.store, true).keepOnly("Paula");
    gate.restart();
    gate.meet("Paula", "Anna");
    CHECK(gate.allowed() == "control ");
    gate.meet("Carl", "Anna");
    CHECK(gate.allowed().empty());
}
