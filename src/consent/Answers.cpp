#include "consent/Answers.h"

#include <algorithm>

#include "system/SessionStore.h"
#include "text/Random.h"
#include "text/json/JsonRecord.h"

namespace consent {

JSON_RECORD(Answers::Said, user, technician, question, answer, word)
JSON_RECORD(Answers::Record, technician, asker, firstCustomer, lastCustomer, isOnlyCustomer, isAnybodyWelcome,
            hasRefused, paused, unanswered, said)

namespace {

constexpr char storeKey[] = "Consent";
constexpr char member[] = "record";
constexpr std::size_t mostAnswers = 200;

bool contains(const std::vector<std::string>& users, const std::string& user) {
    return std::find(users.begin(), users.end(), user) != users.end();
}

void setIn(std::vector<std::string>& users, const std::string& user, bool isIn) {
    users.erase(std::remove(users.begin(), users.end(), user), users.end());
    if (isIn) users.push_back(user);
}

auto isAbout(const std::string& user, const std::string& technician, Question question) {
    return [&, question](const Answers::Said& said) {
        return said.user == user && said.technician == technician && said.question == question;
    };
}

} // namespace

Answers::Answers(common::ISafeStore& store, bool hasCustomer) : _store(store), _hasCustomer(hasCustomer) {
    const auto kept = store.getValue(storeKey);
    const bool isRead = kept.empty() || persistence::deserializeUnder(member, kept, _record);
    // Where it was lost, everybody is asked for.
    if (isRead && !store.hasValue(common::SessionStore::lostKey)) return;
    _record.isAnybodyWelcome = false;
    _record.hasRefused = true;
}

void Answers::save() {
    _store.setValue(storeKey, persistence::serializeUnder(member, _record));
}

void Answers::setCustomer(const std::string& user) {
    const auto former = std::exchange(_customer, user);
    // The computer may sign them in again by itself.
    if (_hasCustomer && user.empty() && !former.empty()) distrustSilence();
    if (user.empty() || user == lastCustomer()) return;
    if (!lastCustomer().empty()) {
        _record.isOnlyCustomer = false;
    } else {
        _record.firstCustomer = user;
        // From before anybody was seen.
        std::replace(_record.paused.begin(), _record.paused.end(), std::string(), user);
    }
    _record.lastCustomer = user;
    save();
}

void Answers::distrustSilence() {
    _record.hasRefused = true;
    save();
}

void Answers::setTechnician(const std::string& name) {
    const auto former = technician();
    _record.technician = _record.asker = name;
    // Who leaves before the end of a pause needs a new yes from everybody who has made one.
    if (!former.empty() && former != name) {
        for (const auto& user : _record.paused) {
            if (find(user, former, Question::Control).answer != Answer::No)
                beginControl(user, former, Answer::Open);
            _record.hasRefused = true;
        }
    }
    save();
}

void Answers::setAsker(const std::string& name) {
    _record.asker = name;
    save();
}

void Answers::setPaused(bool isPaused) {
    if (isPaused == this->isPaused()) return;
    setIn(_record.paused, lastCustomer(), isPaused);
    save();
}

void Answers::endYesBut(const std::string& technician) {
    // Who was welcome without a word has it now.
    if (!technician.empty() && controlOf(technician) == Answer::Yes)
        set(lastCustomer(), technician, Question::Control, Answer::Yes);
    if (_hasCustomer) endWelcome(lastCustomer());
    const auto all = _record.said;
    for (const auto& said : all) {
        const bool isOthers = said.user == lastCustomer() && said.technician != technician;
        if (isOthers && said.question == Question::Control && said.answer != Answer::No)
            beginControl(said.user, said.technician, Answer::Open);
        // Who has never been asked for has no answer but this.
        if (isOthers && said.question == Question::Files && said.answer == Answer::Yes)
            set(said.user, said.technician, Question::Files, Answer::None);
    }
    save();
}

bool Answers::isPaused() const {
    return contains(_record.paused, lastCustomer());
}

void Answers::welcomeNobody() {
    _record.isAnybodyWelcome = false;
    save();
}

void Answers::refuse() {
    auto& said = at(lastCustomer(), asker(), Question::Control);
    // Then it is for somebody else, or known.
    if (said.word != Answer::None) return;
    said.word = Answer::No;
    endWelcome(lastCustomer());
    _record.hasRefused = true;
    save();
}

bool Answers::areFilesAllowed() const {
    return find(lastCustomer(), technician(), Question::Files).answer == Answer::Yes;
}

bool Answers::refuseFiles() {
    if (find(lastCustomer(), technician(), Question::Files).answer == Answer::No) return false;
    set(lastCustomer(), technician(), Question::Files, Answer::No);
    _record.hasRefused = true;
    save();
    return true;
}

void Answers::require(Question question, bool isResting) {
    if (question != Question::Control) {
        set(_customer, technician(), question, isResting ? Answer::No : Answer::Open);
    } else if (isResting) {
        endWelcome(_customer);
        beginControl(_customer, asker(), Answer::No);
    } else {
        openControl(asker());
    }
    save();
}

void Answers::reopen() {
    openControl(technician());
    save();
}

void Answers::openControl(const std::string& technician) {
    endWelcome(_customer);
    setIn(_record.unanswered, _customer, true);
    beginControl(_customer, technician, Answer::Open);
}

void Answers::pass() {
    _record.hasRefused |= _hasCustomer;
    endWelcome(lastCustomer());
    beginControl(_customer, asker(), Answer::Unasked);
    save();
}

const std::string& Answers::show(Question question) {
    if (question == Question::Control) {
        endWelcome(_customer);
        auto& said = at(_customer, asker(), question);
        if (said.word == Answer::Yes) said.word = Answer::None;
        // They have come, and may leave without an answer.
        if (said.answer == Answer::Unasked) said.answer = Answer::Open;
        setIn(_record.unanswered, _customer, true);
        save();
    }
    auto& shown = _shown[question];
    shown = {common::util::generateUuid(), _customer, askerOf(question)};
    return shown.id;
}

bool Answers::isShown(Question question) const {
    const auto shown = _shown.find(question);
    return shown != _shown.end() && shown->second.user == _customer &&
           shown->second.technician == askerOf(question);
}

bool Answers::take(Question question, const std::optional<std::string>& id, Answer answer) {
    const auto shown = _shown.find(question);
    const bool isShown = shown != _shown.end() && id == shown->second.id;
    if (!isShown && answer != Answer::No) return false;
    const auto [_, user, technician] = isShown ? shown->second : Shown{{}, lastCustomer(), askerOf(question)};
    if (isShown) _shown.erase(shown);
    // What these allow would be done for who helps by now.
    if (question != Question::Control && answer == Answer::Yes && technician != this->technician())
        return false;
    set(user, technician, question, answer);
    if (question == Question::Control) {
        setIn(_record.unanswered, user, false);
        if (answer == Answer::No) endWelcome(user);
    }
    if (answer == Answer::No && (question == Question::Control || question == Question::Files))
        _record.hasRefused = true;
    save();
    return true;
}

Answer Answers::latest(Question question) const {
    return question == Question::Control ? controlOf(asker())
                                         : find(_customer, technician(), question).answer;
}

Answer Answers::controlOf(const std::string& technician) const {
    const auto answer = find(_customer, technician, Question::Control).answer;
    return answer == Answer::None && _hasCustomer && isWelcome() ? Answer::Yes : answer;
}

bool Answers::isAnybodyLetIn() const {
    return std::any_of(_record.said.begin(), _record.said.end(), [this](const Said& said) {
        return said.user == _customer && said.question == Question::Control &&
               (said.answer == Answer::Yes || said.answer == Answer::Silence);
    });
}

bool Answers::isWelcome() const {
    return _record.isAnybodyWelcome && (!_hasCustomer || _customer == firstCustomer());
}

bool Answers::isRefused() const {
    const auto word = find(lastCustomer(), technician(), Question::Control).word;
    if (word != Answer::None) return word == Answer::No;
    return std::any_of(_record.said.begin(), _record.said.end(), [this](const Said& other) {
        return other.user == lastCustomer() && other.question == Question::Control &&
               other.word == Answer::No;
    });
}

bool Answers::isUnanswered() const {
    return contains(_record.unanswered, lastCustomer());
}

Answers::Said Answers::find(const std::string& user, const std::string& technician, Question question) const {
    const auto& all = _record.said;
    const auto said = std::find_if(all.begin(), all.end(), isAbout(user, technician, question));
    return said == all.end() ? Said() : *said;
}

Answers::Said& Answers::at(const std::string& user, const std::string& technician, Question question) {
    auto& all = _record.said;
    const auto said = std::find_if(all.begin(), all.end(), isAbout(user, technician, question));
    if (said != all.end()) return *said;
    // Whose answer is forgotten needs a new one.
    if (all.size() >= mostAnswers) all.erase(all.begin());
    return all.emplace_back(Said{user, technician, question});
}

void Answers::set(const std::string& user, const std::string& technician, Question question, Answer answer) {
    auto& said = at(user, technician, question);
    said.answer = answer;
    if (answer == Answer::Yes || answer == Answer::No) said.word = answer;
    if (answer == Answer::Silence && said.word != Answer::No) said.word = Answer::Yes;
    if (answer == Answer::Open && said.word == Answer::Yes) said.word = Answer::None;
}

void Answers::beginControl(const std::string& user, const std::string& technician, Answer answer) {
    set(user, technician, Question::Control, answer);
    set(user, technician, Question::Files, Answer::None);
}

void Answers::endWelcome(const std::string& user) {
    if (!_hasCustomer || user == firstCustomer()) _record.isAnybodyWelcome = false;
}

} // namespace consent
