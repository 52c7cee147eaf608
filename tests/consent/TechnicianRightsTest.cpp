#include "consent/TechnicianRights.h"

#include <optional>

#include <catch2/catch.hpp>

#include "common/params/JsonFileParams.h"
#include "support/TestMachine.h"
#include "system/SessionStore.h"

using namespace consent;

namespace {

// The gate of a process, and of those after it.
struct Gate {
    explicit Gate(bool hasCustomer = true) : hasCustomer(hasCustomer) { restart(); }

    void restart() {
        rights.emplace(*store, hasCustomer, [this] { return word; });
        for (const auto obstacle :
             {Obstacle::NobodyHelps, Obstacle::NoWindows, Obstacle::QuestionOpen, Obstacle::TechnicianShows})
            rights->set(obstacle, false);
        rights->setCustomer("Paula");
        rights->setTechnician("Anna");
    }
    void openFiles() { rights->set(Obstacle::FilesNotAllowed, false); }

    std::string allowed() const {
        constexpr std::pair<Right, const char*> names[] = {
            {Right::AskCustomer, "ask "}, {Right::SeeScreen, "see "},   {Right::Control, "control "},
            {Right::Change, "change "},   {Right::ReadFiles, "files "}, {Right::GetClipboard, "copy "},
        };
        std::string allowed;
        for (const auto& [right, name] : names)
            if (rights->may(right)) allowed += name;
        return allowed;
    }

    const TestMachine machine;
    const CustomersWord word{machine.folder()};
    const bool hasCustomer;
    common::JsonFileParams values{(machine.folder() / "answers.json").wstring(),
                                  common::IParams::AccessLevel::ReadWrite};
    const std::unique_ptr<common::ISafeStore> store = common::createSafeStore(values);
    std::optional<TechnicianRights> rights;
};

constexpr char everything[] = "ask see control change files copy ";

} // namespace

TEST_CASE("Each obstacle takes what it stands in the way of, and nothing more") {
    constexpr struct {
        Obstacle obstacle;
        const char* left;
    } rows[] = {
        {Obstacle::Asked, ""},
        {Obstacle::Declined, ""},
        {Obstacle::Paused, ""},
        {Obstacle::Ended, ""},
        {Obstacle::NobodyHelps, ""},
        {Obstacle::NoWindows, "ask "},
        {Obstacle::QuestionOpen, "ask see files copy "},
        {Obstacle::TechnicianShows, "ask control change files "},
        {Obstacle::OnlyLooks, "ask see change files copy "},
        {Obstacle::FilesNotAllowed, "ask see control change copy "},
    };
    Gate gate;
    gate.openFiles();
    for (const auto& [obstacle, left] : rows) {
        CHECK(gate.allowed() == everything);
        gate.rights->set(obstacle, true);
        CHECK(gate.allowed() == left);
        gate.rights->set(obstacle, false);
    }
}

TEST_CASE(
    "A question holds everybody up until it is answered, and a no until a later yes, also in the next "
    "process") {
    Gate gate(false);
    const bool isNew = GENERATE(false, true);
    const auto allowed = [&] {
        if (isNew) gate.restart();
        return gate.allowed();
    };
    gate.rights->ask("Ben");
    CHECK(allowed() == "");
    CHECK(gate.rights->asker() == "Ben");
    gate.rights->answer(false);
    CHECK(allowed() == "");
    gate.rights->setTechnician("Carl");
    CHECK(allowed() == "");
    gate.rights->ask("Ben");
    gate.rights->answer(true);
    CHECK(allowed() == everything);
}

TEST_CASE("The files are open to one technician at one user's, and for this process") {
    Gate gate;
    gate.openFiles();
    CHECK(gate.rights->may(Right::ReadFiles));
    switch (GENERATE(0, 1, 2, 3)) {
        case 0:
            gate.rights->setTechnician("Ben");
            gate.rights->setTechnician("Anna");
            break;
        case 1:
            gate.rights->setCustomer("Quentin");
            gate.rights->setCustomer("Paula");
            break;
        case 2:
            gate.rights->ask("Anna");
            gate.rights->answer(true);
            break;
        default:
            gate.restart();
    }
    CHECK(gate.allowed() == "ask see control change copy ");
}

TEST_CASE("A yes to a colleague brings nobody back who has been refused") {
    Gate gate;
    gate.rights->ask("Anna");
    gate.rights->answer(false);
    gate.rights->ask("Eve");
    gate.rights->answer(true);
    gate.rights->setTechnician("Eve");
    CHECK(gate.allowed() == "ask see control change copy ");
    gate.restart();
    CHECK(gate.allowed() == "");
    gate.rights->ask("Anna");
    gate.rights->answer(true);
    gate.rights->setTechnician("Eve");
    gate.rights->setTechnician("Anna");
    CHECK(gate.allowed() == "ask see control change copy ");
}

TEST_CASE("What the windows have written down counts, though nobody has told it") {
    Gate gate(false);
    const auto no = GENERATE(No::Declined, No::Paused, No::Ended);
    gate.word.add(no);
    CHECK(gate.allowed() == everything);
    GENERATE(false, true) ? gate.restart() : gate.rights->heed();
    CHECK(gate.allowed() == "");
    CHECK(gate.rights->isRefused());
    if (no == No::Ended) return;
    // A later one than they have taken back.
    gate.rights->resume();
    CHECK(gate.allowed() == "");
    gate.word.takeBack(no);
    gate.rights->resume();
    CHECK(gate.allowed() == everything);
}

TEST_CASE("Where nobody knows what the customer has said, they are asked") {
    Gate gate(false);
    gate.store->setValue(common::SessionStore::lostKey, "1");
    gate.restart();
    CHECK(gate.allowed() == "");
    gate.rights->ask("Anna");
    gate.rights->answer(true);
    CHECK(gate.allowed() == everything);
}
