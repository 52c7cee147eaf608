#include "consent/Answers.h"

#include "system/SessionStore.h"
#include "text/Random.h"

namespace consent {
namespace {

constexpr char technicianKey[] = "Technician";
constexpr char customerKey[] = "Customer";
constexpr char firstCustomerKey[] = "FirstCustomer";
// Another one for each time that somebody else comes to help.
constexpr char visitKey[] = "Visit";
// No user's name has a line break.
constexpr char toTechnician[] = "\nto ";

std::string nameOf(Question question) {
    static constexpr const char* names[] = {"Control", "Files", "UnattendedAccess", "Elevation"};
    return names[static_cast<std::size_t>(question)];
}

// Whatever becomes of the answers.
std::string knownKey(Question question) {
    return "Known " + nameOf(question);
}

// For the question of an answer's key: without the technician, who may change while it is open.
std::string unansweredKey(const std::string& key) {
    return "Unanswered " + key.substr(0, key.find('\n'));
}

std::string pausedKeyOf(const std::string& key) {
    return "Paused " + key;
}

// What is kept for a question: that it is open, or its answer.
constexpr char open[] = "1";

std::string textOf(Answer answer) {
    return std::to_string(2 + static_cast<int>(answer));
}

} // namespace

Answers::Answers(common::ISafeStore& store) : _store(store), _technician(store.getValue(technicianKey)) {}

void Answers::setCustomer(const std::string& user) {
    _customer = user;
    if (lastCustomer().empty()) _store.setValue(firstCustomerKey, user);
    if (!user.empty() && user != lastCustomer()) _store.setValue(customerKey, user);
}

std::string Answers::lastCustomer() const {
    return _store.getValue(customerKey);
}

std::string Answers::firstCustomer() const {
    return _store.getValue(firstCustomerKey);
}

void Answers::setTechnician(const std::string& name) {
    if (name == _technician) return;
    _technician = name;
    _store.setValue(technicianKey, name);
    _store.setValue(visitKey, common::util::generateUuid());
}

std::string Answers::keyForEverybody(Question question, const std::string& user) const {
    return "Answer " + nameOf(question) + ' ' + user;
}

std::string Answers::keyOf(Question question, const std::string& user) const {
    return keyForEverybody(question, user) + toTechnician + _technician;
}

void Answers::require(Question question, bool isResting) {
    _store.removeValue(keyForEverybody(question));
    _store.setValue(knownKey(question), "1");
    _store.setValue(keyOf(question), isResting ? textOf(Answer::No) : open);
    if (!isResting) _store.setValue(unansweredKey(keyOf(question)), "1");
}

void Answers::forget(Question question) {
    _store.removeValue(keyOf(question));
}

// By who has just left, too.
std::string Answers::pausedKey() const {
    return pausedKeyOf(keyOf(Question::Control, lastCustomer()));
}

void Answers::pause() {
    if (!_store.hasValue(pausedKey())) _store.setValue(pausedKey(), _store.getValue(visitKey));
}

void Answers::resume() {
    if (!wasPaused()) _store.removeValue(pausedKey());
}

bool Answers::wasPaused() const {
    const auto visit = _store.getValue(visitKey);
    return _store.getValue(pausedKey(), visit) != visit;
}

const std::string& Answers::show(Question question, bool isCustomerThere) {
    auto& shown = _shown[question];
    shown = {common::util::generateUuid(), keyOf(question)};
    if (isCustomerThere) _store.setValue(unansweredKey(shown.key), "1");
    return shown.id;
}

bool Answers::take(Question question, const std::optional<std::string>& id, Answer answer) {
    const auto shown = _shown.find(question);
    const bool isShown = shown != _shown.end() && id == shown->second.id;
    if (!isShown && answer != Answer::No) return false;
    const auto key = isShown ? shown->second.key : keyOf(question);
    if (isShown) _shown.erase(shown);
    // This one names nobody, and is read as that of who helps by now.
    if (question == Question::Files && answer == Answer::Yes && key != keyOf(question)) return false;
    _store.setValue(knownKey(question), "1");
    _store.setValue(key, textOf(answer));
    _store.removeValue(unansweredKey(key));
    if (answer == Answer::Yes) _store.removeValue(pausedKeyOf(key));
    // Who keeps one out no longer wants to be helped by whoever comes.
    if (answer == Answer::No) {
        _store.removeValue(keyForEverybody(question));
        if (question == Question::Control || question == Question::Files) _store.setValue(refusedKey, "1");
    }
    return true;
}

void Answers::allowEverybody(Question question) {
    _store.setValue(knownKey(question), "1");
    _store.setValue(keyForEverybody(question), textOf(Answer::Yes));
}

void Answers::leave(bool isPaused) {
    _store.setValue(leftPrefix + lastCustomer(), isPaused ? "paused" : "sharing");
}

bool Answers::wasLeftPaused() const {
    return _store.getValue(leftPrefix + _customer) == "paused";
}

std::optional<Answer> Answers::latest(Question question) const {
    const auto state = _store.getValue(keyOf(question), _store.getValue(keyForEverybody(question)));
    for (const auto answer : {Answer::Yes, Answer::No, Answer::Silence, Answer::Unasked}) {
        if (state == textOf(answer)) return answer;
    }
    return {};
}

bool Answers::isOpen(Question question) const {
    return _store.getValue(keyOf(question)) == open;
}

bool Answers::isUnanswered(Question question) const {
    return !_store.getValue(unansweredKey(keyOf(question))).empty();
}

bool Answers::hasRefused() const {
    return _store.hasValue(refusedKey) || _store.hasValue(common::SessionStore::lostKey);
}

bool Answers::isKnown(Question question) const {
    return _store.hasValue(knownKey(question)) || _store.hasValue(common::SessionStore::lostKey);
}

bool Answers::hasKeyWith(const std::string& prefix) const {
    const auto keys = _store.keys();
    const auto first = keys.lower_bound(prefix);
    return first != keys.end() && first->rfind(prefix, 0) == 0;
}

} // namespace consent
