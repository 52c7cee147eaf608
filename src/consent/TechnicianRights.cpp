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

// Nobody is spared a rule by having none.
std::string nameFor(const std::string& name) {
    return name.empty() ? "?" : name;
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

// While nobody is signed in there, the files of all users are within reach: of who works at a remote desktop,
// too, and may just have said no.
bool TechnicianRights::isRefusedBeside() const {
    auto words = _word.ofAllBeside();
    for (const auto& user : common::wts::GetRemoteUserNames()) {
        words.push_back(_wordOf(text::toUtf8(user)));
        if (words.back().keepRoom()) words.back().listen();
    }
    return std::any_of(words.begin(), words.end(), [this](const CustomersWord& word) {
        return word.hasRefusedAnybody() && !word.isLetIn(technician());
    });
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
    if (!_word.stands(no)) _word.add(no);
    // Also where there is no room for a file.
    if (no == No::Ended) return set(Obstacle::Ended, true);
    if (no == No::ToFiles) {
        if (!_answers.refuseFiles()) return;
        _word.add(No::ToSomebody);
        applyAnswers();
        // What is on its way may have had no need of their yes.
        return _changed();
    }
    no == No::Paused ? _answers.setPaused(true) : _answers.refuse();
    applyAnswers();
}

void TechnicianRights::doubt() {
    _word.add(No::ToSomebody);
    const bool isLetIn = !technician().empty() && mayWithout(Obstacle::NobodyHelps, Right::AskCustomer);
    _answers.endYesBut({});
    _answers.welcomeNobody();
    if (isLetIn) _answers.reopen();
    applyAnswers();
}

void TechnicianRights::endPause(std::optional<std::int64_t> known) {
    const auto pause = _word.last(No::Paused);
    if (!_word.takeBack(No::Paused, known) || !_answers.isPaused()) return;
    // It was for all, and its end is for whose name stood beside it.
    _answers.endYesBut(asker());
    // Who pauses to type a password, and goes on with the same technician, has refused nobody.
    if (!_hasCustomer || asker() != technician()) keepForOthers(pause);
    _answers.setPaused(false);
    // Their rest is over, and they are asked now for whoever had to spare them that.
    _word.takeBack(No::ToControl);
    if (_answers.latest(Question::Control) == Answer::No) _answers.require(Question::Control, false);
    applyAnswers();
}

void TechnicianRights::resume(std::optional<std::int64_t> known,
                              const std::optional<std::string>& technician) {
    // Who has come meanwhile is another one than they have read.
    if (technician && *technician != asker()) return;
    endPause(known);
    if (!_hasCustomer && !stands(Obstacle::Paused)) letIn();
}

void TechnicianRights::letIn() {
    keepForOthers(_word.last(No::Declined));
    _word.takeBack(No::Declined);
    if (_word.lastHeard() == _heard) {
        keepForOthers(_heard);
        _word.forgetHeard();
    }
    heed();
    if (!isRefused() && !isAnswerDue(Question::Control)) setLetIn(true);
    if (_hasCustomer) return;
    // What was kept for the logon screen, where nobody can go on, is the same.
    const auto atLogon = _word.ofNobodyBeside();
    atLogon.forget();
    if (const auto no = _word.lastNo()) atLogon.add(No::ToSomebody, no);
    atLogon.setLetIn(_word.letIn());
}

void TechnicianRights::setLetIn(bool isLetIn) const {
    auto all = _word.letIn();
    all.erase(std::remove(all.begin(), all.end(), asker()), all.end());
    if (isLetIn) all.push_back(asker());
    _word.setLetIn(all);
}

void TechnicianRights::heed() {
    _word.listen();
    for (const auto no : {No::Declined, No::Paused, No::Ended}) {
        if (_word.stands(no)) say(no);
    }
    // Whom they have stopped in another client, they do not expect to go on in this one. It is not told on.
    const auto heard = _word.lastHeard();
    const bool isNews = std::exchange(_heard, heard) != heard;
    if (!_hasCustomer && isNews && heard && !asker().empty() && !_word.isLetIn(asker()))
        _answers.setPaused(true);
    set(Obstacle::Leaving, _word.stands(No::Leaving));
    // It stands while they are being asked once more.
    if (hasRefusedFiles() && _answers.areFilesAllowed()) say(No::ToFiles);
    applyAnswers();
}

// -- What the customer is asked

void TechnicianRights::setCustomer(const std::string& user, bool isAway) {
    const bool wasAway = std::exchange(_isCustomerAway, isAway);
    if (user == customer() && isAway == wasAway) return;
    if ((isAway && !wasAway) || (user != customer() && !customer().empty())) _isOpenedUnattended = false;
    // What has been said so far, the former one has.
    heed();
    // Nobody is there to confirm it.
    if (isAway && stands(Obstacle::Leaving)) say(No::Paused);
    const auto former = _answers.lastCustomer();
    // Also where there was no room for a file.
    const bool isHeld = !_hasCustomer && isRefused() && !_word.lastNo();
    _answers.setCustomer(user);
    if (!user.empty() && user != former) {
        const auto formerWord = std::exchange(_word, _wordOf(user));
        // What the former one has heard is news to them.
        _heard.reset();
        _word.keepRoom();
        // With an agent, whoever sits there may only have changed to their own account.
        if (!_hasCustomer && formerWord.folder() != _word.folder()) _word.hear(formerWord);
        heed();
        if (isHeld) say(No::Paused);
        pauseWhoMayBeRefused();
    }
    applyAnswers();
    _changed();
}

// With an agent, nobody has asked for whoever begins a session or takes it over.
void TechnicianRights::pauseWhoMayBeRefused() {
    if (_hasCustomer || asker().empty() || !_word.hasRefusedAnybody() ||
        _answers.latest(Question::Control) == Answer::Yes || _word.isLetIn(asker()))
        return;
    // It gets no younger by that.
    if (!_word.stands(No::Paused)) _word.add(No::Paused, _word.lastNo());
    say(No::Paused);
}

void TechnicianRights::setFirstCustomer(const std::string& user) {
    if (_answers.lastCustomer().empty()) setCustomer(user, _isCustomerAway);
}

void TechnicianRights::welcomeNobody() {
    // Who helps already goes on.
    _answers.endYesBut(technician());
    _answers.welcomeNobody();
    if (technician().empty()) _answers.reopen();
    _answers.distrustSilence();
    applyAnswers();
}

void TechnicianRights::setTechnician(const std::string& givenName) {
    const auto name = nameFor(givenName);
    const auto former = technician();
    if (name == former && name == asker()) return;
    interrupt(name);
    _answers.setTechnician(name);
    if (name != former) {
        _isOpenedUnattended = false;
        if (!needsYes(_answers.control())) pauseWhoMayBeRefused();
    }
    applyAnswers();
    // Who takes over may be no better off, but the customer is asked for them.
    _changed();
}

void TechnicianRights::setAsker(const std::string& givenName) {
    const auto name = nameFor(givenName);
    interrupt(name);
    if (name != asker()) withdrawQuestion();
    _answers.setAsker(name);
    if (technician().empty()) pauseWhoMayBeRefused();
}

// Who was paused can come back, also in the next session.
void TechnicianRights::interrupt(const std::string& next) {
    heed();
    if (!technician().empty() && next != technician()) keepForOthers(_word.last(No::Paused));
}

void TechnicianRights::keepForOthers(std::optional<CustomersWord::Time> no) const {
    if (_word.last(No::ToSomebody) < no) _word.add(No::ToSomebody, no);
}

bool TechnicianRights::needsYes(Answer control) const {
    // At the logon screen nobody can be asked.
    if (customer().empty()) return false;
    if (control == Answer::Open || control == Answer::No) return true;
    if (_isOpenedUnattended && isFor(customer())) return false;
    // Who could not be asked is, as soon as they come.
    if (control == Answer::None)
        return !_answers.isWelcome() && (_hasCustomer || !_isCustomerAway || !canPass());
    return control == Answer::Unasked && !_isCustomerAway;
}

void TechnicianRights::applyAnswers() {
    const auto obstacle = [](bool stands, Obstacle which) { return stands ? bit(which) : 0; };
    // A no to files is one to whoever helps, until they allow them again.
    const bool areFilesOpen = _hasCustomer
                                  ? _answers.latest(Question::Files) == Answer::Yes && !hasRefusedFiles()
                                  : !customer().empty() || !isRefusedBeside();
    // Where nobody has to sit, nobody has to be asked for that either.
    const bool isUnasked = _hasCustomer && !customer().empty() && _answers.control() == Answer::Unasked;
    constexpr auto all = bit(Obstacle::Asked) | bit(Obstacle::Declined) | bit(Obstacle::Paused) |
                         bit(Obstacle::Unasked) | bit(Obstacle::FilesNotAllowed);
    change((_obstacles & ~all) | obstacle(needsYes(_answers.control()), Obstacle::Asked) |
           obstacle(_answers.isRefused(), Obstacle::Declined) |
           obstacle(_answers.isPaused(), Obstacle::Paused) | obstacle(isUnasked, Obstacle::Unasked) |
           obstacle(!areFilesOpen, Obstacle::FilesNotAllowed));
}

bool TechnicianRights::require(Question question) {
    const bool isResting = _word.isFresh(noTo(question));
    if (question == Question::Control) setLetIn(false);
    _answers.require(question, isResting);
    applyAnswers();
    // Somebody else may ask than before.
    if (question == Question::Control) _changed();
    return !isResting;
}

bool TechnicianRights::canPass() const {
    const bool isOthers = !customer().empty() && !isFor(customer());
    return !isOthers && !_answers.isUnanswered() && !_answers.isRefused() && !_answers.isPaused() &&
           (!_word.hasRefusedAnybody() || _word.isLetIn(asker()));
}

bool TechnicianRights::passUnasked() {
    if (!canPass()) return false;
    _answers.pass();
    applyAnswers();
    return true;
}

// Whoever takes over waits for an answer without having asked.
bool TechnicianRights::isAnswerDue(Question question) const {
    const auto answer = _answers.latest(question);
    return question == Question::Control ? answer != Answer::No && needsYes(answer) : answer == Answer::Open;
}

bool TechnicianRights::isAsked(Question question) const {
    // Before anybody has come or asked there is nobody to ask for.
    return !asker().empty() && isAnswerDue(question) && !_word.isFresh(noTo(question));
}

bool TechnicianRights::isAskedToResume() const {
    return isAsked(Question::Control) && stands(Obstacle::Paused) && _word.last(No::Paused) == _pause;
}

const std::string& TechnicianRights::show(Question question) {
    if (question == Question::Control) _pause = _word.last(No::Paused);
    return _answers.show(question);
}

bool TechnicianRights::hear(Question question, Answer answer, const std::optional<std::string>& id) {
    // To this question it is a yes, and to all others a no.
    if (question == Question::Control && answer == Answer::Silence && (_isCustomerAway || !isSilenceYes()))
        return false;
    const bool wasDue = isAnswerDue(question);
    if (!_answers.take(question, id, answer)) return false;
    if (answer == Answer::No) {
        _word.add(noTo(question));
        // Somebody who has a yes may have asked under another name that looks like their own.
        if (question == Question::Control) _answers.endYesBut({});
        // The system's own prompt is easily declined by mistake.
        if (question != Question::Elevation) _word.add(No::ToSomebody);
        // Who has come or asked meanwhile meets the rest, too.
        if (isAnswerDue(question)) require(question);
    }
    if (answer == Answer::Yes) _word.takeBack(noTo(question));
    if (question == Question::Control && answer == Answer::No) say(No::Declined);
    applyAnswers();
    const bool isAnswered = !isAnswerDue(question);
    // A yes to somebody else takes back nothing that was said against who helps now.
    if (question == Question::Control && answer == Answer::Yes && wasDue && isAnswered) {
        if (_word.last(No::Paused) == _pause) endPause();
        letIn();
    }
    return isAnswered;
}

void TechnicianRights::withdrawQuestion() const {
    if (!_isCustomerAway && _answers.isShown(Question::Control) && isAsked(Question::Control) &&
        _word.hasRefusedAnybody())
        _word.add(No::ToControl);
}

} // namespace consent
