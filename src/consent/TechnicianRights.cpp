#include "consent/TechnicianRights.h"

#include <algorithm>
#include <utility>

#include "system/Sessions.h"
#include "text/Text.h"

namespace consent {
namespace {

constexpr No noTo(Question question) {
    return static_cast<No>(static_cast<int>(No::ToControl) + static_cast<int>(question));
}

std::string nameFor(const std::string& name) {
    return name.empty() ? TechnicianRights::unnamed : name;
}

} // namespace

TechnicianRights::Obstacles TechnicianRights::obstaclesTo(Right right) const {
    constexpr auto word = bit(Obstacle::Asked) | bit(Obstacle::Declined) | bit(Obstacle::Paused) |
                          bit(Obstacle::Ended) | bit(Obstacle::Leaving) | bit(Obstacle::NobodyHelps);
    constexpr auto always = word | bit(Obstacle::NoWindows) | bit(Obstacle::Unseen);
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
        case Right::Change:
            return hands | bit(Obstacle::QuestionOpen) | bit(Obstacle::Unasked);
        case Right::ReadFiles:
            // Who is asked allows them by a yes of their own, whatever else the technician may do.
            return (_hasCustomer ? always : hands) | bit(Obstacle::FilesNotAllowed);
    }
    return ~0U;
}

TechnicianRights::Obstacles TechnicianRights::standing() const {
    constexpr auto ofWindows = bit(Obstacle::NoWindows) | bit(Obstacle::Unseen);
    return _isCustomerAway ? _obstacles & ~ofWindows : _obstacles;
}

bool TechnicianRights::may(Right right) const {
    return (standing() & obstaclesTo(right)) == 0;
}

// While nobody is signed in there, the files of all users are within reach.
bool TechnicianRights::isRefusedBeside() const {
    const auto& refusers = _answers.refusers();
    return std::any_of(refusers.begin(), refusers.end(),
                       [this](const auto& user) { return !_answers.isLetIn(user, technician()); });
}

bool TechnicianRights::mayWithout(Obstacle obstacle, Right right) const {
    // What the windows have not shown yet, they are about to; and the customer may stay.
    constexpr auto passing = bit(Obstacle::Unseen) | bit(Obstacle::Leaving);
    return (standing() & obstaclesTo(right) & ~(bit(obstacle) | passing)) == 0;
}

void TechnicianRights::change(Obstacles obstacles) {
    if (obstacles == _obstacles) return;
    _obstacles = obstacles;
    _changed();
}

void TechnicianRights::set(Obstacle obstacle, bool stands) {
    change(stands ? _obstacles | bit(obstacle) : _obstacles & ~bit(obstacle));
}

void TechnicianRights::setOpenedUnattended(bool isOpened) {
    _isOpenedUnattended = isOpened;
    applyAnswers();
}

void TechnicianRights::say(No no) {
    // Where files need no yes, only a pause keeps them.
    if (no == No::ToFiles && !_hasCustomer) no = No::Paused;
    // It counts also where there is no room for a file.
    if (!_word.stands(no)) _word.add(no);
    // Who says it is there.
    _isOpenedUnattended = false;
    // The next session hears it as news.
    if (no == No::Ended) return set(Obstacle::Ended, true);
    _answers.say(_word, no);
    applyAnswers();
    // What is on its way may have had no need of their yes to files.
    if (no == No::ToFiles) _changed();
}

void TechnicianRights::doubt() {
    _word.add(No::Declined);
    _answers.doubt(_word, No::Declined);
    applyAnswers();
}

void TechnicianRights::resume(std::optional<std::int64_t> known,
                              const std::optional<std::string>& technician) {
    // Who has come meanwhile is another one than they have read.
    if ((technician && *technician != asker()) || !_word.takeBack(No::Paused, known)) return;
    if (!_answers.isPaused()) return;
    _answers.resume();
    // Their rest is over, and they are asked now for whoever had to spare them that.
    _word.takeBack(No::ToControl);
    applyAnswers();
}

void TechnicianRights::catchUp(const CustomersWord& word) {
    word.listen();
    if (!_hasCustomer) _answers.catchUp(word);
}

void TechnicianRights::heedRemoteUsers() {
    for (const auto& name : common::wts::GetRemoteUserNames()) {
        const auto user = text::toUtf8(name);
        if (!user.empty() && _remoteUsers.insert(user).second) _wordOf(user).keepRoom();
    }
    for (const auto& user : _remoteUsers) {
        if (user != _answers.lastCustomer()) catchUp(_wordOf(user));
    }
}

void TechnicianRights::heed() {
    if (!_hasCustomer) heedRemoteUsers();
    _word.listen();
    for (const auto no : {No::Declined, No::Paused, No::ToFiles, No::ToSomebody, No::Elsewhere}) {
        if (_answers.hears(_word, no)) say(no);
    }
    if (_word.stands(No::Ended)) set(Obstacle::Ended, true);
    set(Obstacle::Leaving, _word.stands(No::Leaving));
    applyAnswers();
}

// -- What the customer is asked

void TechnicianRights::setCustomer(const std::string& user, bool isAway) {
    if (user == customer() && isAway == _isCustomerAway) return;
    // What has been said so far, the former one has.
    heed();
    const bool wasAway = std::exchange(_isCustomerAway, isAway);
    if ((isAway && !wasAway) || (user != customer() && !customer().empty())) _isOpenedUnattended = false;
    // They are there by now.
    if (!isAway && stands(Obstacle::Unasked)) distrustSilence();
    // Nobody is there to confirm it.
    if (isAway && stands(Obstacle::Leaving)) {
        say(No::Paused);
        _answers.say(_word, No::Leaving);
    }
    const auto former = _answers.lastCustomer();
    _answers.setCustomer(user);
    if (!user.empty() && user != former) {
        _word = _wordOf(user);
        _word.keepRoom();
        catchUp(_word);
    }
    heed();
    _changed();
}

void TechnicianRights::setFirstCustomer(const std::string& user) {
    if (_answers.lastCustomer().empty()) setCustomer(user, _isCustomerAway);
}

void TechnicianRights::welcomeNobody() {
    _answers.welcomeNobody();
    applyAnswers();
}

void TechnicianRights::setTechnician(const std::string& givenName) {
    const auto name = nameFor(givenName);
    if (name == technician() && name == asker()) return;
    heed();
    if (name != technician()) _isOpenedUnattended = false;
    _answers.setTechnician(name);
    applyAnswers();
    // Who takes over may be no better off, but the customer is asked for them.
    _changed();
}

void TechnicianRights::setAsker(const std::string& givenName) {
    const auto name = nameFor(givenName);
    heed();
    if (name != asker()) withdrawQuestion();
    _answers.setAsker(name);
}

void TechnicianRights::applyAnswers() {
    if (!isAway()) _answers.pauseRefused();
    const auto obstacle = [](bool stands, Obstacle which) { return stands ? bit(which) : 0; };
    const auto access = _answers.accessOf(technician(), isAway());
    const bool areFilesOpen = _hasCustomer ? _answers.latest(Question::Files) == Answer::Yes
                                           : !customer().empty() || !isRefusedBeside();
    // Where nobody has to sit, nobody has to be asked for that either.
    const bool isUnasked = _hasCustomer && !customer().empty() && access == Access::Unasked;
    constexpr auto all = bit(Obstacle::Asked) | bit(Obstacle::Declined) | bit(Obstacle::Paused) |
                         bit(Obstacle::Unasked) | bit(Obstacle::FilesNotAllowed);
    change((_obstacles & ~all) | obstacle(access == Access::Asked, Obstacle::Asked) |
           obstacle(access == Access::Refused, Obstacle::Declined) |
           obstacle(_answers.isPaused(), Obstacle::Paused) | obstacle(isUnasked, Obstacle::Unasked) |
           obstacle(!areFilesOpen, Obstacle::FilesNotAllowed));
}

bool TechnicianRights::require(Question question) {
    const bool isResting = _word.isFresh(noTo(question));
    _answers.require(question, isResting);
    applyAnswers();
    // Somebody else may ask than before.
    if (question == Question::Control) _changed();
    return !isResting;
}

bool TechnicianRights::passUnasked() {
    const auto access = _answers.accessOf(asker(), true);
    if (_answers.isPaused() || (access != Access::Allowed && access != Access::Unasked)) return false;
    _answers.pass();
    applyAnswers();
    return true;
}

// Whoever takes over waits for an answer without having asked.
bool TechnicianRights::isAnswerDue(Question question) const {
    return question == Question::Control ? _answers.accessOf(asker(), isAway()) == Access::Asked
                                         : _answers.latest(question) == Answer::Open;
}

bool TechnicianRights::isAsked(Question question) const {
    // Before anybody has come or asked there is nobody to ask for.
    return !asker().empty() && isAnswerDue(question) && !_word.isFresh(noTo(question));
}

const std::string& TechnicianRights::show(Question question) {
    return _answers.show(question);
}

bool TechnicianRights::hear(Question question, Answer answer, const std::optional<std::string>& id) {
    // The windows have written down their no before they have told it.
    heed();
    // To this question it is a yes, and to all others a no.
    if (question == Question::Control && answer == Answer::Silence && (_isCustomerAway || !isSilenceYes()))
        return false;
    const bool wasPaused = _answers.isPaused();
    if (!_answers.take(question, id, answer)) return false;
    if (answer == Answer::Yes) _word.takeBack(noTo(question));
    if (answer == Answer::No) {
        _word.add(noTo(question));
        _answers.say(_word, noTo(question));
    }
    if (wasPaused && !_answers.isPaused()) _word.takeBack(No::Paused);
    applyAnswers();
    return !isAnswerDue(question);
}

void TechnicianRights::withdrawQuestion() const {
    if (!_isCustomerAway && _answers.isShown(Question::Control) && isAsked(Question::Control) &&
        hasRefusedAnybody())
        _word.add(No::ToControl);
}

} // namespace consent
