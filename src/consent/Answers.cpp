#include "consent/Answers.h"

#include "text/Random.h"

namespace consent {
namespace {

constexpr char technicianKey[] = "Technician";
constexpr char customerKey[] = "Customer";
constexpr char firstCustomerKey[] = "FirstCustomer";
// No user's name has a line break.
constexpr char toTechnician[] = "\nto ";

std::string prefixOf(Question question) {
    static constexpr const char* names[] = {"Control", "Files", "UnattendedAccess", "Elevation"};
    return std::string("Answer ") + names[static_cast<std::size_t>(question)] + ' ';
}

// For the question of an answer's key: without the technician, who may change while it is open.
std::string unansweredKey(const std::string& key) {
    return "Unanswered " + key.substr(0, key.find('\n'));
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
}

std::string Answers::keyOf(Question question) const {
    return keyForEverybody(question) + toTechnician + _technician;
}

std::string Answers::keyForEverybody(Question question) const {
    return prefixOf(question) + _customer;
}

void Answers::require(Question question, bool isResting) {
    _store.removeValue(keyForEverybody(question));
    _store.setValue(keyOf(question), isResting ? textOf(Answer::No) : open);
    if (!isResting) _store.setValue(unansweredKey(keyOf(question)), "1");
}

void Answers::forget(Question question) {
    _store.removeValue(keyOf(question));
}

void Answers::forgetOpen() {
    for (const auto question : {Question::Control, Question::Files}) {
        if (isOpen(question) && !_store.hasValue(keyForEverybody(question))) forget(question);
    }
}

void Answers::reopen(Question question) {
    const auto answer = latest(question);
    if (!answer || answer == Answer::No) return;
    _store.setValue(keyOf(question), open);
    _store.setValue(refusedKey, "1");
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
    // This one names nobody, and is read as that of who helps by now.
    if (question == Question::Files && answer == Answer::Yes && key != keyOf(question)) return false;
    if (isShown) _shown.erase(shown);
    _store.setValue(key, textOf(answer));
    _store.removeValue(unansweredKey(key));
    // Who keeps one out no longer wants to be helped by whoever comes.
    if (answer == Answer::No) {
        _store.removeValue(keyForEverybody(question));
        if (question == Question::Control || question == Question::Files) _store.setValue(refusedKey, "1");
    }
    return true;
}

void Answers::allowEverybody(Question question) {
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

bool Answers::isKnown(Question question) const {
    return hasKeyWith(prefixOf(question)) || hasKeyWith(unansweredKey(prefixOf(question)));
}

bool Answers::hasKeyWith(const std::string& prefix) const {
    const auto keys = _store.keys();
    const auto first = keys.lower_bound(prefix);
    return first != keys.end() && first->rfind(prefix, 0) == 0;
}

} // namespace consent
