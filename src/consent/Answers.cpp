#include "consent/Answers.h"

#include <algorithm>
#include <sstream>

#include "common/Clock.h"
#include "text/Random.h"

namespace consent {
namespace {

constexpr char technicianKey[] = "Technician";
constexpr char pausedPrefix[] = "Paused ";

struct Kind {
    const char* name;
    // So many times, a no has no such consequence.
    int freeNoes;
};
// The system's prompt is easily declined by mistake.
constexpr Kind kinds[] = {{"Control", 0}, {"Files", 0}, {"UnattendedAccess", 0}, {"Elevation", 1}};

const Kind& kindOf(Question question) {
    return kinds[static_cast<std::size_t>(question)];
}

std::string prefixOf(Question question) {
    return std::string("Answer ") + kindOf(question).name + ' ';
}

// For the question of an answer's key: without the technician, who may change while it is open.
std::string unansweredKey(const std::string& key) {
    return "Unanswered " + key.substr(0, key.find('\n'));
}

std::int64_t restAfter(int noes) {
    constexpr std::int64_t longest = 10 * 60'000;
    std::int64_t rest = noes > 0 ? 1500 : 0;
    for (int i = 1; i < noes && rest < longest; ++i) rest *= 8;
    return std::min(rest, longest);
}

} // namespace

struct Answers::Record {
    enum State { None, Open, Yes, No, Silence, Unasked };

    int state = None;
    // Since the last yes.
    int noes = 0;
    std::int64_t lastNo = 0;
};

Answers::Answers(common::ISafeStore& store) : _store(store), _technician(store.getValue(technicianKey)) {}

void Answers::setTechnician(const std::string& name) {
    if (name == _technician) return;
    _technician = name;
    _store.setValue(technicianKey, name);
}

Answers::Record Answers::read(const std::string& key) const {
    Record record;
    std::istringstream(_store.getValue(key)) >> record.state >> record.noes >> record.lastNo;
    return record;
}

void Answers::write(const std::string& key, const Record& record) {
    std::ostringstream text;
    text << record.state << ' ' << record.noes << ' ' << record.lastNo;
    if (_store.getValue(key) != text.str()) _store.setValue(key, text.str());
}

// No user's name has a line break.
std::string Answers::keyOf(Question question) const {
    // The system's prompt names no technician: another name must not shorten the rest from it.
    return prefixOf(question) + _customer + "\nto " +
           (question == Question::Elevation ? std::string() : _technician);
}

std::string Answers::keyForEverybody(Question question) const {
    return prefixOf(question) + _customer;
}

void Answers::setState(Question question, int state) {
    auto record = read(keyOf(question));
    record.state = state;
    write(keyOf(question), record);
}

bool Answers::require(Question question) {
    _store.removeValue(keyForEverybody(question));
    const auto record = read(keyOf(question));
    const auto time = common::util::getCurrentTimeMillis() - record.lastNo;
    // A clock that has been set back would make it endless.
    const bool isResting = time >= 0 && time < restAfter(record.noes - kindOf(question).freeNoes);
    setState(question, isResting ? Record::No : Record::Open);
    if (!isResting) _store.setValue(unansweredKey(keyOf(question)), "1");
    return !isResting;
}

void Answers::forget(Question question) {
    setState(question, Record::None);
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
    auto record = read(key);
    if (answer == Answer::Yes) record = {Record::Yes};
    if (answer == Answer::Silence) record.state = Record::Silence;
    if (answer == Answer::Unasked) record.state = Record::Unasked;
    if (answer == Answer::No) record = {Record::No, record.noes + 1, common::util::getCurrentTimeMillis()};
    write(key, record);
    _store.removeValue(unansweredKey(key));
    return true;
}

void Answers::allowEverybody(Question question) {
    write(keyForEverybody(question), {Record::Yes});
}

// Where nobody sits, nobody could take it back.
void Answers::setPaused(bool isPaused) {
    if (_customer.empty() || isPaused == this->isPaused()) return;
    isPaused ? _store.setValue(pausedPrefix + _customer, "1") : _store.removeValue(pausedPrefix + _customer);
}

bool Answers::isPaused() const {
    return !_store.getValue(pausedPrefix + _customer).empty();
}

bool Answers::hasAnybodyPaused() const {
    const auto keys = _store.keys();
    const auto first = keys.lower_bound(pausedPrefix);
    return first != keys.end() && first->rfind(pausedPrefix, 0) == 0;
}

std::optional<Answer> Answers::latest(Question question) const {
    const int own = read(keyOf(question)).state;
    switch (own == Record::None ? read(keyForEverybody(question)).state : own) {
        case Record::Yes:
            return Answer::Yes;
        case Record::No:
            return Answer::No;
        case Record::Silence:
            return Answer::Silence;
        case Record::Unasked:
            return Answer::Unasked;
        default:
            return {};
    }
}

bool Answers::isOpen(Question question) const {
    return read(keyOf(question)).state == Record::Open;
}

bool Answers::isUnanswered(Question question) const {
    return !_store.getValue(unansweredKey(keyOf(question))).empty();
}

bool Answers::isKnown(Question question) const {
    const auto keys = _store.keys();
    const auto first = keys.lower_bound(prefixOf(question));
    return first != keys.end() && first->rfind(prefixOf(question), 0) == 0;
}

} // namespace consent
