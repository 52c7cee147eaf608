#include "consent/CustomersWord.h"

#include <chrono>

#include "common/OwnFile.h"
#include "common/SlowQuestions.h"
#include "text/Text.h"
#include "text/json/JsonRecord.h"

namespace consent {
namespace {

constexpr char heard[] = ".refused";
constexpr char member[] = "technicians";

// A folder that takes longer may never answer.
constexpr auto patience = std::chrono::milliseconds(500);

} // namespace

CustomersWord CustomersWord::of(const std::string& user) {
    const auto installation = common::util::getModuleDirectory();
    return user.empty() ? CustomersWord()
                        : CustomersWord(common::util::usersFoldersIn(installation, text::toWide(user)));
}

std::vector<CustomersWord> CustomersWord::ofEverybody(const std::filesystem::path& installation) {
    std::vector<CustomersWord> words;
    for (const auto& folders : common::util::findUsersFolders(installation)) words.emplace_back(folders);
    return words;
}

std::filesystem::path CustomersWord::markOf(No no) const {
    return folder() / ("heard-" + _own.fileOf(no).filename().string());
}

std::optional<CustomersWord::Time> CustomersWord::unheard(No no) const {
    const auto click = _clicks.last(no);
    return click == Noes::timeOf(markOf(no)) ? std::nullopt : click;
}

void CustomersWord::copyClicks() const {
    // The windows take it back themselves.
    if (!_clicks.stands(No::Leaving)) _own.takeBack(No::Leaving);
    for (const auto no : allNoes) {
        const auto click = unheard(no);
        if (!click) continue;
        // Whoever was let in here has been stopped there. What was said here shows by its time.
        if (no == No::Elsewhere) setLetIn({});
        // One from the future is from before the clock was set back.
        if (const auto known = last(no); known < click || known > Time::clock::now()) _own.add(no, *click);
        // Where there was no room for it, it is still to be heard.
        if (!stands(no)) continue;
        std::error_code missing;
        common::appendToOwnFile(markOf(no), {});
        last_write_time(markOf(no), *click, missing);
    }
}

void CustomersWord::listen() const {
    // Whoever asks while another thread does would have no answer.
    static thread_local common::SlowQuestions<bool> questions;
    const auto copy = [word = *this] {
        word.copyClicks();
        return true;
    };
    questions.get(folder().wstring(), false, copy, patience);
}

bool CustomersWord::hasUnheardClick() const {
    return std::any_of(std::begin(allNoes), std::end(allNoes),
                       [this](No no) { return unheard(no).has_value(); });
}

std::optional<CustomersWord::Time> CustomersWord::lastOf(std::initializer_list<No> noes) const {
    std::optional<Time> latest;
    for (const auto no : noes) latest = std::max(latest, last(no));
    return latest;
}

std::optional<CustomersWord::Time> CustomersWord::lastHeard() const {
    auto latest = last(No::Elsewhere);
    for (const auto& file : heardNoes()) latest = std::max(latest, Noes::timeOf(file));
    return latest;
}

bool CustomersWord::keepRoom() const {
    const auto hasRoom = [this](No no) {
        return Noes::timeOf(markOf(no)) || common::appendToOwnFile(markOf(no), {});
    };
    return _own.keepRoom() && std::all_of(std::begin(allNoes), std::end(allNoes), hasRoom);
}

// The file is as old as the no before it. Any later one makes it void.
std::vector<std::string> CustomersWord::letIn() const {
    std::vector<std::string> technicians;
    if (const auto before = lastNo(); before && Noes::timeOf(lastYes()) == before)
        persistence::deserializeUnder(member, common::readOwnFile(lastYes()), technicians);
    return technicians;
}

void CustomersWord::setLetIn(const std::vector<std::string>& technicians) const {
    std::error_code missing;
    remove(lastYes(), missing);
    // Who is about to end the session lets nobody into the next one.
    if (technicians.empty() || stands(No::Leaving)) return;
    if (const auto before = lastNo();
        before && common::appendToOwnFile(lastYes(), persistence::serializeUnder(member, technicians)))
        last_write_time(lastYes(), *before, missing);
}

bool CustomersWord::isLetIn(const std::string& technician) const {
    const auto all = letIn();
    return std::find(all.begin(), all.end(), technician) != all.end();
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> answered) const {
    if (answered) listen();
    const auto heard = Noes::timeOf(markOf(no));
    if (answered && heard && *answered != heard->time_since_epoch().count()) return false;
    _own.takeBack(no);
    return true;
}

void CustomersWord::hear(const CustomersWord& other) const {
    hear(other.folder(), other.lastNo());
    if (folder() != ofNobodyBeside().folder()) return;
    if (other.lastNo() == lastNo()) setLetIn(other.letIn());
}

// Each of the others has a file of its own, as old as its last no. What is left when that has been taken back
// is older, and no new one.
void CustomersWord::hear(const std::filesystem::path& other, std::optional<Time> refusal) const {
    const auto file = folder() / ("customer-" + std::to_string(hash_value(other)) + heard);
    const auto answered = std::filesystem::path(file).replace_extension();
    const auto now = Time::clock::now();
    // One from the future would stay news for ever, and keep others from being any: the clock has been set
    // back.
    const auto known = Noes::timeOf(answered);
    const bool isNews = refusal && *refusal <= now && (!known || *known > now || *refusal > *known);
    if (isNews && Noes::timeOf(file) == refusal) return;
    std::error_code missing;
    if (!isNews) {
        remove(file, missing);
        return;
    }
    // That one's room is enough: there may be no other.
    rename(answered, file, missing);
    if (common::appendToOwnFile(file, {})) last_write_time(file, *refusal, missing);
}

void CustomersWord::forgetHeard() const {
    _own.takeBack(No::Elsewhere);
    std::error_code missing;
    for (const auto& file : heardNoes())
        rename(file, std::filesystem::path(file).replace_extension(), missing);
}

std::vector<std::filesystem::path> CustomersWord::heardNoes() const {
    std::vector<std::filesystem::path> files;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder(), missing)) {
        if (entry.path().extension() == heard) files.push_back(entry.path());
    }
    return files;
}

void CustomersWord::forget() const {
    listen();
    for (const auto no : allNoes) _own.takeBack(no);
    setLetIn({});
    forgetHeard();
}

void CustomersWord::keepForNext() const {
    listen();
    if (const auto latest = lastNo()) _own.add(No::ToSomebody, *latest);
    std::error_code missing;
    for (const auto no : {No::Declined, No::Paused, No::Ended, No::Leaving}) {
        // The clock may have been set back since.
        if (const auto said = last(no); said && said != Noes::timeOf(lastYes())) setLetIn({});
        // Where that one has found no room.
        if (!_own.stands(No::ToSomebody)) rename(_own.fileOf(no), _own.fileOf(No::ToSomebody), missing);
        _own.takeBack(no);
    }
}

} // namespace consent
