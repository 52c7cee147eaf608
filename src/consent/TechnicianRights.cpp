/*
 * Keeps what stands between the technician and the computer as bits in one number, and grants a
 * right when no bit of that right's row is set. Questions, answers and new users or technicians
 * each work out a new set of bits and pass it to change(), which saves the customer's word before
 * it tells the listeners. The constructor rebuilds the bits from the store and the disk, so an
 * open question or a no outlives a restart.
 */
#include "consent/TechnicianRights.h"

#include <utility>

#include "system/SessionStore.h"
#include "text/Number.h"

namespace consent {
namespace {

constexpr char wordKey[] = "CustomersWord", askerKey[] = "Asker", hasRefusedKey[] = "HasRefused";

// The servers can send no name, and an empty one means that there is no technician.
std::string nameOf(const std::string& technician) {
    return technician.empty() ? "?" : technician;
}

} // namespace

TechnicianRights::TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                                   std::function<CustomersWord()> word)
    : _store(store),
      _hasCustomer(hasCustomer),
      _word(std::move(word)),
      _asker(store.getValue(askerKey)),
      _hasRefused(store.hasValue(hasRefusedKey)) {
    constexpr auto known = customersWord | bit(Obstacle::OnlyLooks) | bit(Obstacle::FilesNotAllowed);
    // Starts closed: each bit outside known is set until somebody clears it. Of the stored number
    // only the customer's word counts, so a 5 brings back Asked (1) and Ended (4), and text that
    // is no number brings back nothing.
    _obstacles = ~known | closedFiles() |
                 (text::toNumber<Obstacles>(store.getValue(wordKey)).value_or(0) & customersWord);
    // What the customer has said is lost, so they are asked again.
    if (store.hasValue(common::SessionStore::lostKey)) {
        _obstacles |= bit(Obstacle::Asked);
        _hasRefused = true;
    }
    // With no question open, the last asker counts as the one who helps, so setTechnician() with
    // the same name doesn't close the files again.
    if (!stands(Obstacle::Asked)) _technician = _asker;
    readWord();
}

TechnicianRights::Obstacles TechnicianRights::obstaclesTo(Right right) {
    constexpr auto nobody = customersWord | bit(Obstacle::NobodyHelps);
    constexpr auto blind = nobody | bit(Obstacle::NoWindows);
    constexpr std::pair<Right, Obstacles> rows[] = {
        {Right::AskCustomer, nobody},
        {Right::SeeScreen, blind | bit(Obstacle::TechnicianShows)},
        {Right::SeeSystem, blind},
        {Right::Control, blind | bit(Obstacle::QuestionOpen) | bit(Obstacle::OnlyLooks)},
        {Right::Change, blind | bit(Obstacle::QuestionOpen)},
        {Right::ReadFiles, blind | bit(Obstacle::FilesNotAllowed)},
    };
    for (const auto& [each, obstacles] : rows)
        if (each == right) return obstacles;
    // A right without a row meets every bit, including the high ones that belong to no obstacle
    // and stay set from the start, so it is never granted.
    return ~0U;
}

TechnicianRights::Answer TechnicianRights::mayGoOn(Right right) const {
    constexpr auto passing = bit(Obstacle::NobodyHelps) | bit(Obstacle::QuestionOpen);
    const auto obstacles = _obstacles & obstaclesTo(right) & ~passing;
    // The open question may be the one about the files.
    const bool areFilesRefused =
        (obstacles & bit(Obstacle::FilesNotAllowed)) && !stands(Obstacle::QuestionOpen);
    // Only a no ends the task. With Asked alone it holds, since a yes may still come; with Refused
    // it ends.
    return obstacles == 0 ? Answer::Yes : isRefused() || areFilesRefused ? Answer::Refuse : Answer::Hold;
}

void TechnicianRights::change(Obstacles obstacles, bool isOther) {
    const auto former = std::exchange(_obstacles, obstacles);
    if (former == obstacles && !isOther) return;
    if ((former ^ obstacles) & customersWord)
        _store.setValue(wordKey, std::to_string(obstacles & customersWord));
    // The former bits count too: a no from the store enters _obstacles in the constructor, and may
    // first be noticed here when a yes removes it.
    if ((former | obstacles) & bit(Obstacle::Refused) && !std::exchange(_hasRefused, true))
        _store.setValue(hasRefusedKey, "1");
    _changed();
}

void TechnicianRights::set(Obstacle obstacle, bool stands) {
    change(stands ? _obstacles | bit(obstacle) : _obstacles & ~bit(obstacle));
}

void TechnicianRights::ask(const std::string& technician) {
    setAsker(nameOf(technician));
    change(_obstacles | bit(Obstacle::Asked) | closedFiles());
}

bool TechnicianRights::isAskedFor(const std::string& technician) const {
    return stands(Obstacle::Asked) && _asker == nameOf(technician);
}

void TechnicianRights::answer(bool isYes) {
    // Ended stays among the others, so a yes lifts a refusal but not the end of the session.
    const auto others = _obstacles & ~(bit(Obstacle::Asked) | bit(Obstacle::Refused));
    // The windows remove the file of a no before they say yes. A file that is there belongs to a later no.
    change(others | (isYes ? wordOnDisk() : bit(Obstacle::Refused)));
}

void TechnicianRights::setAsker(const std::string& technician) {
    if (std::exchange(_asker, technician) != technician) _store.setValue(askerKey, technician);
}

TechnicianRights::Obstacles TechnicianRights::wordOnDisk() const {
    const auto word = _word();
    return (word.stands(No::Refused) ? bit(Obstacle::Refused) : 0) |
           (word.stands(No::Ended) ? bit(Obstacle::Ended) : 0);
}

void TechnicianRights::setCustomer(const std::string& user) {
    if (std::exchange(_customer, user) == user) return;
    // With nobody signed in, the last user's no stands.
    const auto others = user.empty() ? _obstacles : _obstacles & ~bit(Obstacle::Refused);
    // The yes to the files was the former user's, so they close again. The disk can only add a no
    // here.
    change(others | wordOnDisk() | closedFiles(), true);
}

bool TechnicianRights::setTechnician(const std::string& name) {
    const auto technician = nameOf(name);
    const bool isNew = std::exchange(_technician, technician) != technician;
    // Must come before setAsker(), which overwrites the name it compares. After a no to A, B makes
    // a question due; a second call for B returns false, though Asked still stands.
    const bool isQuestionDue = _asker != technician && (_hasRefused || stands(Obstacle::Asked));
    setAsker(technician);
    change(_obstacles | (isNew ? closedFiles() : 0) | (isQuestionDue ? bit(Obstacle::Asked) : 0), isNew);
    return isQuestionDue;
}

} // namespace consent
