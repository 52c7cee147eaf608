#include "consent/TechnicianRights.h"

#include <utility>

#include "system/SessionStore.h"
#include "text/Number.h"

namespace consent {
namespace {

constexpr char wordKey[] = "CustomersWord", askerKey[] = "Asker";
// With a technician's name.
const std::string refusedKey = "Refused ";

constexpr Obstacle obstacleOf(No no) {
    return no == No::Declined ? Obstacle::Declined : no == No::Paused ? Obstacle::Paused : Obstacle::Ended;
}

} // namespace

TechnicianRights::TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                                   std::function<CustomersWord()> word)
    : _store(store), _hasCustomer(hasCustomer), _word(std::move(word)) {
    constexpr auto known = customersWord | bit(Obstacle::OnlyLooks) | bit(Obstacle::FilesNotAllowed);
    _obstacles = (~0U & ~known) | closedFiles() |
                 (text::toNumber<Obstacles>(store.getValue(wordKey)).value_or(0) & customersWord);
    // Nobody knows any more whom the customer has refused.
    if (store.hasValue(common::SessionStore::lostKey)) _obstacles |= bit(Obstacle::Declined);
    heed();
}

TechnicianRights::Obstacles TechnicianRights::obstaclesTo(Right right) {
    constexpr auto word = customersWord | bit(Obstacle::NobodyHelps);
    constexpr auto always = word | bit(Obstacle::NoWindows);
    switch (right) {
        case Right::AskCustomer:
            return word;
        case Right::SeeScreen:
        case Right::GetClipboard:
            return always | bit(Obstacle::TechnicianShows);
        case Right::Control:
            return always | bit(Obstacle::QuestionOpen) | bit(Obstacle::OnlyLooks);
        case Right::Change:
            return always | bit(Obstacle::QuestionOpen);
        case Right::ReadFiles:
            return always | bit(Obstacle::FilesNotAllowed);
    }
    return ~0U;
}

void TechnicianRights::change(Obstacles obstacles) {
    const auto former = std::exchange(_obstacles, obstacles);
    if (former == obstacles) return;
    if ((former ^ obstacles) & customersWord)
        _store.setValue(wordKey, std::to_string(obstacles & customersWord));
    _changed();
}

void TechnicianRights::set(Obstacle obstacle, bool stands) {
    change(stands ? _obstacles | bit(obstacle) : _obstacles & ~bit(obstacle));
}

void TechnicianRights::ask(const std::string& technician) {
    _store.setValue(askerKey, technician);
    change(_obstacles | bit(Obstacle::Asked) | closedFiles());
}

std::string TechnicianRights::asker() const {
    return _store.getValue(askerKey);
}

void TechnicianRights::answer(bool isYes) {
    if (isYes)
        _store.removeValue(refusedKey + asker());
    else
        _store.setValue(refusedKey + asker(), "1");
    const auto others = _obstacles & ~(bit(Obstacle::Asked) | bit(Obstacle::Declined));
    change(isYes ? others : others | bit(Obstacle::Declined));
}

void TechnicianRights::resume() {
    _store.removeValue(refusedKey + _technician);
    heed(_obstacles & ~(bit(Obstacle::Declined) | bit(Obstacle::Paused)));
}

void TechnicianRights::heed(Obstacles obstacles) {
    const auto said = _word().said();
    for (const auto no : allNoes)
        if (said[static_cast<std::size_t>(no)]) obstacles |= bit(obstacleOf(no));
    change(obstacles);
}

void TechnicianRights::setCustomer(const std::string& user) {
    if (std::exchange(_customer, user) == user) return;
    heed();
    change(_obstacles | closedFiles());
    _changed();
}

void TechnicianRights::setTechnician(const std::string& givenName) {
    const std::string name = givenName.empty() ? unnamed : givenName;
    if (std::exchange(_technician, name) == name) return;
    // The yes was for a colleague.
    const bool isRefused = _store.hasValue(refusedKey + name);
    change(_obstacles | closedFiles() | (isRefused ? bit(Obstacle::Declined) : 0));
    _changed();
}

} // namespace consent
