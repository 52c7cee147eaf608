#include "consent/Answers.h"

#include <algorithm>

#include "system/SessionStore.h"
#include "text/Random.h"
#include "text/json/JsonRecord.h"

namespace consent {

JSON_RECORD(Answers::Said, user, technician, question, answer)
JSON_RECORD(Answers::Record, technician, asker, firstCustomer, lastCustomer, isOnlyCustomer, isAnybodyWelcome,
            isSilenceTrusted, paused, refusers, said, letIn, heard)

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

bool isYes(Answer answer) {
    return answer == Answer::Yes || answer == Answer::Silence;
}

// In the place of the last answer to the same question.
void put(std::vector<Answers::Said>& all, const Answers::Said& latest) {
    const auto isSame = [&](const Answers::Said& said) {
        return said.user == latest.user && said.technician == latest.technician &&
               said.question == latest.question;
    };
    all.erase(std::remove_if(all.begin(), all.end(), isSame), all.end());
    if (latest.answer == Answer::None) return;
    // Whose answer is forgotten needs a new one.
    if (all.size() >= mostAnswers) all.erase(all.begin());
    all.push_back(latest);
}

} // namespace

Answers::Answers(common::ISafeStore& store, bool hasCustomer)
    : _store(store), _hasCustomer(hasCustomer), _isNew(!store.hasValue(storeKey)) {
    const bool isRead = _isNew || persistence::deserializeUnder(member, store.getValue(storeKey), _record);
    // Only the former process knew whether they have touched anything since they were asked.
    if (_hasCustomer && isLeftOpen()) _record.isSilenceTrusted = false;
    if (isRead && !store.hasValue(common::SessionStore::lostKey)) return;
    // Somebody may have been refused.
    _record.isAnybodyWelcome = false;
    setIn(_record.refusers, lastCustomer(), true);
}

void Answers::save() {
    _store.setValue(storeKey, persistence::serializeUnder(member, _record));
}

void Answers::setCustomer(const std::string& user) {
    const auto former = std::exchange(_customer, user);
    // The computer may sign them in again by itself.
    if (_hasCustomer && user.empty() && !former.empty()) distrustSilence();
    if (user.empty() || (user == lastCustomer() && !firstCustomer().empty())) return;
    if (firstCustomer().empty()) {
        _record.firstCustomer = user;
        // From before anybody was seen.
        for (auto* const users : {&_record.paused, &_record.refusers})
            std::replace(users->begin(), users->end(), std::string(), user);
    } else {
        _record.isOnlyCustomer = false;
        // Who asks waits for an answer still, whoever gives it. With a PIN, they are asked for anyway.
        if (!_hasCustomer && controlOf(asker()) == Answer::Open &&
            find(user, asker(), Question::Control) == Answer::None)
            set(user, asker(), Question::Control, Answer::Open);
    }
    _record.lastCustomer = user;
    save();
}

void Answers::setTechnician(const std::string& name) {
    const auto former = technician();
    _record.technician = _record.asker = name;
    if (!former.empty() && former != name) {
        // Whoever takes over is asked for, also who has heard a no before.
        if (controlOf(name) == Answer::No) set(lastCustomer(), name, Question::Control, Answer::None);
        // Who leaves before the end of a pause needs a new yes from everybody who has made one. With an
        // agent, they do anyway.
        for (const auto& user : _record.paused) {
            if (!_hasCustomer) continue;
            endYes([&](const Said& said) { return said.user == user && said.technician == former; });
            setIn(_record.refusers, user, true);
        }
    }
    save();
}

void Answers::setAsker(const std::string& name) {
    _record.asker = name;
    save();
}

// -- What the customer says by themselves

bool Answers::hears(const CustomersWord& word, No no) {
    const auto said = word.last(no);
    if (!said) return false;
    const auto time = std::to_string(said->time_since_epoch().count());
    // It may have stood in another file before.
    const auto user = word.folder().filename().string() + '/';
    const bool isKnown = std::any_of(_record.heard.begin(), _record.heard.end(), [&](const auto& other) {
        return other.first.rfind(user, 0) == 0 && other.second == time;
    });
    _record.heard[user + word.fileOf(no).filename().string()] = time;
    return !isKnown;
}

void Answers::say(const CustomersWord& word, No no) {
    hears(word, no);
    const auto user = lastCustomer();
    switch (no) {
        case No::Declined:
            refuse(Question::Control, user);
            break;
        case No::Paused:
            pause();
            break;
        case No::ToFiles:
            refuse(Question::Files, user);
            set(user, technician(), Question::Files, Answer::No);
            break;
        case No::ToSomebody:
            refuseAside(user);
            break;
        case No::Elsewhere:
            if (!_hasCustomer) {
                refuse(user);
                break;
            }
            // Whom they have called by this client goes on.
            endYes([&](const Said& said) { return said.user == user && said.technician != technician(); });
            refuseAside(user);
            break;
        default:
            // A rest, or what the next session hears.
            break;
    }
    save();
}

void Answers::doubt(const CustomersWord& word, No no) {
    hears(word, no);
    refuse(lastCustomer());
    save();
}

void Answers::doubt(CustomersWord::Time said) {
    const auto time = std::to_string(said.time_since_epoch().count());
    const auto& heard = _record.heard;
    if (std::any_of(heard.begin(), heard.end(), [&](const auto& other) { return other.second == time; }))
        return;
    _record.heard["left"] = time;
    refuse(lastCustomer());
    save();
}

void Answers::refuse(const std::string& user) {
    endYes([&](const Said& said) { return !_hasCustomer || said.user == user; });
    _record.letIn.clear();
    endWelcome(user);
    setIn(_record.refusers, user, true);
}

void Answers::refuseAside(const std::string& user) {
    letHelperStay();
    endWelcome(user);
    _record.letIn.clear();
    setIn(_record.refusers, user, true);
}

void Answers::letHelperStay() {
    if (!technician().empty() && isWelcome())
        set(lastCustomer(), technician(), Question::Control, Answer::Yes);
}

void Answers::pause() {
    if (const auto shown = _shown.find(Question::Control); shown != _shown.end())
        shown->second.hasPaused = true;
    setIn(_record.paused, lastCustomer(), true);
    if (!_hasCustomer) refuse(lastCustomer());
}

void Answers::pauseRefused() {
    // While somebody is on hold, a colleague may be let in.
    const bool isOnHold = !technician().empty() && technician() != asker();
    if (_hasCustomer || asker().empty() || isOnHold || isPaused() ||
        accessOf(asker(), false) != Access::Refused)
        return;
    setIn(_record.paused, lastCustomer(), true);
    save();
}

void Answers::resume() {
    const auto user = lastCustomer();
    // Where nobody has to be asked, the click beside their name is enough.
    const bool isIn = !_hasCustomer || accessOf(asker(), false) == Access::Allowed;
    // Who pauses to type a password, and goes on with the same technician, has refused nobody.
    if (asker() != technician()) setIn(_record.refusers, user, true);
    // With an agent, the pause has ended them: whom they have let in since may come and go.
    endYes([&](const Said& said) { return _hasCustomer && said.user == user && said.technician != asker(); });
    endWelcome(user);
    set(user, asker(), Question::Control, isIn ? Answer::Yes : Answer::Open);
    if (isIn) letIn(user, asker());
    setIn(_record.paused, user, false);
    save();
}

bool Answers::isPaused() const {
    return contains(_record.paused, lastCustomer());
}

void Answers::welcomeNobody() {
    letHelperStay();
    endWelcome(firstCustomer());
    setIn(_record.refusers, lastCustomer(), true);
    save();
}

void Answers::keepOnly(const std::string& user) {
    for (auto* const all : {&_record.said, &_record.letIn}) {
        const auto isOthers = [&](const Said& said) { return said.user != user; };
        all->erase(std::remove_if(all->begin(), all->end(), isOthers), all->end());
    }
    _record.firstCustomer = _record.lastCustomer = user;
    save();
}

void Answers::distrustSilence() {
    _record.isSilenceTrusted = false;
    save();
}

// -- What they are asked

void Answers::require(Question question, bool isResting) {
    const auto user = userOf(question);
    if (question == Question::Control) {
        endWelcome(user);
        // What was allowed with the answer before holds no more.
        endYes([&](const Said& said) { return said.user == user && said.technician == asker(); });
    }
    set(user, askerOf(question), question, isResting ? Answer::No : Answer::Open);
    save();
}

void Answers::pass() {
    endWelcome(lastCustomer());
    save();
}

const std::string& Answers::show(Question question) {
    if (question == Question::Control) {
        // They may leave without an answer.
        set(_customer, asker(), question, Answer::Open);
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
    const auto found = _shown.find(question);
    const bool isShown = found != _shown.end() && id == found->second.id;
    if (!isShown && answer != Answer::No) return false;
    const auto shown = isShown ? found->second : Shown{{}, lastCustomer(), askerOf(question)};
    if (isShown) _shown.erase(found);
    // What these allow would be done for who helps by now.
    if (question != Question::Control && answer == Answer::Yes && shown.technician != technician())
        return false;
    // Who has asked and gone again is asked for when they come back, and has left no question open.
    auto& all = _record.said;
    const auto isOver = [&](const Said& said) {
        return said.user == shown.user && said.question == question && said.answer == Answer::Open &&
               said.technician != askerOf(question);
    };
    all.erase(std::remove_if(all.begin(), all.end(), isOver), all.end());
    if (answer == Answer::No) refuse(question, shown.user);
    set(shown.user, shown.technician, question, answer);
    // A pause that is younger than the question outlives the yes, also the session.
    if (question == Question::Control && answer == Answer::Yes && !shown.hasPaused) {
        letIn(shown.user, shown.technician);
        if (shown.user == lastCustomer() && shown.technician == asker() && isPaused()) resume();
    }
    save();
    return true;
}

void Answers::letIn(const std::string& user, const std::string& technician) {
    put(_record.letIn, {user, technician, Question::Control, Answer::Yes});
}

void Answers::refuse(Question question, const std::string& user) {
    // For whomever it was asked: somebody who has a yes may have done so under another name that looks like
    // their own.
    if (question == Question::Control) refuse(user);
    // The system's own prompt is easily declined by mistake.
    if (question == Question::Files || question == Question::UnattendedAccess) {
        refuseAside(user);
        endYes([&](const Said& said) { return said.user == user && said.question == question; });
    }
    // Who has asked meanwhile has the same answer.
    if (find(user, askerOf(question), question) == Answer::Open)
        set(user, askerOf(question), question, Answer::No);
}

bool Answers::isAskedToResume() const {
    return isPaused() && isShown(Question::Control) && !_shown.at(Question::Control).hasPaused;
}

Answer Answers::latest(Question question) const {
    return question == Question::Control ? controlOf(asker()) : find(_customer, technician(), question);
}

Answer Answers::controlOf(const std::string& technician) const {
    const auto answer = find(lastCustomer(), technician, Question::Control);
    return answer == Answer::None && _hasCustomer && isWelcome() ? Answer::Yes : answer;
}

Access Answers::accessOf(const std::string& technician, bool isAway) const {
    const auto answer = find(lastCustomer(), technician, Question::Control);
    if (answer == Answer::Open) return Access::Asked;
    if (answer == Answer::No) return Access::Refused;
    if (isYes(answer) || isWelcome()) return Access::Allowed;
    // Nobody comes to where another user sits, or sat last, nor where somebody has left the question open.
    if (isAway && isFor(lastCustomer()) && !isLeftOpen() && !hasRefused()) return Access::Unasked;
    return hasRefused() && !_hasCustomer ? Access::Refused : Access::Asked;
}

bool Answers::isLeftOpen() const {
    return hasSaid(lastCustomer(), Question::Control, [](Answer answer) { return answer == Answer::Open; });
}

bool Answers::hasRefusedFiles() const {
    return latest(Question::Files) != Answer::Yes &&
           hasSaid(_customer, Question::Files, [](Answer answer) { return !isYes(answer); });
}

bool Answers::isLetIn(const std::string& user, const std::string& technician) const {
    return isYes(find(user, technician, Question::Control));
}

bool Answers::isAnybodyLetIn() const {
    return hasSaid(_customer, Question::Control, isYes);
}

bool Answers::hasSaid(const std::string& user, Question question, bool (*isMeant)(Answer)) const {
    return std::any_of(_record.said.begin(), _record.said.end(), [&](const Said& said) {
        return said.user == user && said.question == question && isMeant(said.answer);
    });
}

bool Answers::hasRefused() const {
    return _hasCustomer ? contains(_record.refusers, lastCustomer()) : !_record.refusers.empty();
}

bool Answers::isWelcome() const {
    return _record.isAnybodyWelcome &&
           (_hasCustomer ? lastCustomer() == firstCustomer() : _record.refusers.empty());
}

void Answers::endWelcome(const std::string& user) {
    if (isFor(user)) _record.isAnybodyWelcome = false;
}

void Answers::endYes(const std::function<bool(const Said&)>& isMeant) {
    auto& all = _record.said;
    const auto isOver = [&](const Said& said) { return isYes(said.answer) && isMeant(said); };
    all.erase(std::remove_if(all.begin(), all.end(), isOver), all.end());
}

Answer Answers::find(const std::string& user, const std::string& technician, Question question) const {
    for (const auto& said : _record.said) {
        if (said.user == user && said.technician == technician && said.question == question)
            return said.answer;
    }
    return Answer::None;
}

void Answers::set(const std::string& user, const std::string& technician, Question question, Answer answer) {
    put(_record.said, {user, technician, question, answer});
}

// -- Between an agent's sessions

void Answers::endSession() {
    Record next;
    next.lastCustomer = lastCustomer();
    next.refusers = _record.refusers;
    next.heard = _record.heard;
    // Without a no, everybody is welcome.
    if (!next.refusers.empty()) next.said = next.letIn = _record.letIn;
    _record = next;
    save();
}

void Answers::catchUp(const CustomersWord& word) {
    const auto newOnes =
        std::count_if(refusals.begin(), refusals.end(), [&](No no) { return hears(word, no); });
    if (newOnes == 0) return;
    refuse(word.user());
    save();
}

void Answers::heed(const CustomersWord& word) {
    catchUp(word);
    word.keepForNext();
}

void Answers::forget() {
    const bool isLost = _store.hasValue(common::SessionStore::lostKey);
    if (_record.refusers.empty() && _record.heard.empty() && !isLost) return;
    _record = {};
    save();
    if (isLost) _store.removeValue(common::SessionStore::lostKey);
}

} // namespace consent
