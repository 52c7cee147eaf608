#include "consent/TechnicianRights.h"

namespace consent {
namespace {

constexpr Obstacle obstacleOf(No no) {
    switch (no) {
        case No::Asked:
            return Obstacle::Asked;
        case No::Declined:
            return Obstacle::Declined;
        case No::Paused:
            return Obstacle::Paused;
        case No::Leaving:
            return Obstacle::QuestionOpen;
        case No::Ended:
            break;
    }
    return Obstacle::Ended;
}

} // namespace

TechnicianRights::Obstacles TechnicianRights::obstaclesTo(Right right) {
    constexpr auto word = bit(Obstacle::Asked) | bit(Obstacle::Declined) | bit(Obstacle::Paused) |
                          bit(Obstacle::Ended) | bit(Obstacle::NobodyHelps);
    constexpr auto always = word | bit(Obstacle::NoWindows);
    constexpr auto hands = always | bit(Obstacle::OnlyLooks);
    switch (right) {
        case Right::AskCustomer:
            return word;
        case Right::SeeScreen:
            return always | bit(Obstacle::TechnicianShows);
        case Right::GetClipboard:
            return hands | bit(Obstacle::TechnicianShows);
        case Right::Control:
            return hands | bit(Obstacle::QuestionOpen);
        case Right::ReadFiles:
            return always | bit(Obstacle::FilesNotAllowed);
        case Right::ChangeComputer:
            return hands;
    }
    return ~0U;
}

TechnicianRights::Obstacles TechnicianRights::standing() const {
    constexpr auto ofSomebodyThere = bit(Obstacle::Asked) | bit(Obstacle::NoWindows);
    return _isCustomerAway ? _obstacles & ~ofSomebodyThere : _obstacles;
}

bool TechnicianRights::may(Right right) const {
    return (standing() & obstaclesTo(right)) == 0;
}

bool TechnicianRights::mayWithout(Obstacle obstacle, Right right) const {
    return (standing() & obstaclesTo(right) & ~bit(obstacle)) == 0;
}

void TechnicianRights::change(Obstacles obstacles, bool isCustomerAway) {
    if (obstacles == _obstacles && isCustomerAway == _isCustomerAway) return;
    _obstacles = obstacles;
    _isCustomerAway = isCustomerAway;
    _changed();
}

void TechnicianRights::set(Obstacle obstacle, bool stands) {
    change(stands ? _obstacles | bit(obstacle) : _obstacles & ~bit(obstacle), _isCustomerAway);
}

void TechnicianRights::setCustomerAway(bool isAway) {
    change(_obstacles, isAway);
}

void TechnicianRights::say(No no) {
    if (!_word.stands(no)) _word.add(no);
    set(obstacleOf(no), true);
}

void TechnicianRights::takeBack(No no, std::optional<std::int64_t> known) {
    if (_word.takeBack(no, known)) set(obstacleOf(no), false);
}

void TechnicianRights::heed() {
    for (const auto no : {No::Asked, No::Declined, No::Paused, No::Ended}) {
        if (_word.stands(no)) set(obstacleOf(no), true);
    }
}

} // namespace consent
