#include "consent/CustomersWord.h"

#include "common/OwnFile.h"
#include "text/Text.h"

namespace consent {
namespace {

constexpr char heard[] = ".refused";

std::optional<CustomersWord::Time> timeOf(const std::filesystem::path& file) {
    std::error_code missing;
    const auto time = last_write_time(file, missing);
    return missing ? std::nullopt : std::optional(time);
}

std::int64_t numberOf(const std::optional<CustomersWord::Time>& click) {
    return click ? click->time_since_epoch().count() : 0;
}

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

std::filesystem::path CustomersWord::answerTo(No no) const {
    return folder() / ("answered-" + _own.fileOf(no).filename().string());
}

bool CustomersWord::makeAnswer(No no) const {
    return timeOf(answerTo(no)) || common::appendToOwnFile(answerTo(no), {});
}

std::optional<CustomersWord::Time> CustomersWord::last(No no) const {
    const auto click = _clicks.last(no);
    return std::max(_own.last(no), click == timeOf(answerTo(no)) ? std::nullopt : click);
}

std::optional<CustomersWord::Time> CustomersWord::lastOf(std::initializer_list<No> noes) const {
    std::optional<Time> latest;
    for (const auto no : noes) latest = std::max(latest, last(no));
    return latest;
}

std::optional<CustomersWord::Time> CustomersWord::lastNo() const {
    auto latest = std::max(lastToAnybody(), last(No::Elsewhere));
    for (const auto& file : files(heard)) latest = std::max(latest, timeOf(file));
    return latest;
}

bool CustomersWord::keepRoom() const {
    if (!_own.keepRoom()) return false;
    return std::all_of(std::begin(allNoes), std::end(allNoes), [this](No no) { return makeAnswer(no); });
}

std::int64_t CustomersWord::lastClick(No no) const {
    return numberOf(_clicks.last(no));
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> known) const {
    const auto click = _clicks.last(no);
    if (known && *known != numberOf(click)) return false;
    std::error_code missing;
    if (click && makeAnswer(no)) last_write_time(answerTo(no), *click, missing);
    _own.takeBack(no);
    return true;
}

// Each of the others has a file of its own, as old as its last no. What is left when that has been taken back
// is older, and no new one.
void CustomersWord::hear(const std::filesystem::path& other, std::optional<Time> refusal) const {
    const auto file = folder() / ("customer-" + std::to_string(hash_value(other)) + heard);
    const auto answered = std::filesystem::path(file).replace_extension();
    const auto now = Time::clock::now();
    // One from the future would stay news for ever, and keep others from being any: the clock has been set
    // back.
    const auto known = timeOf(answered);
    const bool isNews = refusal && *refusal <= now && (!known || *known > now || *refusal > *known);
    if (isNews && timeOf(file) == refusal) return;
    std::error_code missing;
    remove(file, missing);
    if (!isNews) return;
    remove(answered, missing);
    if (common::appendToOwnFile(file, {})) last_write_time(file, *refusal, missing);
}

void CustomersWord::forgetHeard() const {
    takeBack(No::Elsewhere);
    std::error_code missing;
    for (const auto& file : files(heard))
        rename(file, std::filesystem::path(file).replace_extension(), missing);
}

std::vector<std::filesystem::path> CustomersWord::files(const std::string& part) const {
    std::vector<std::filesystem::path> files;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(folder(), missing)) {
        const auto name = entry.path().filename().string();
        if (name.rfind("customer-", 0) == 0 && name.find(part) != std::string::npos)
            files.push_back(entry.path());
    }
    return files;
}

void CustomersWord::forget() const {
    for (const auto no : allNoes) takeBack(no);
    std::error_code missing;
    for (const auto& file : files({})) remove(file, missing);
}

void CustomersWord::keepForNext() const {
    const auto latest = lastNo();
    std::error_code missing;
    for (const auto no : {No::Declined, No::Ended}) {
        // It needs no room of its own then.
        if (!_own.stands(No::Paused)) rename(_own.fileOf(no), _own.fileOf(No::Paused), missing);
    }
    for (const auto no : {No::Paused, No::ToSomebody}) {
        if (latest) _own.add(no, *latest);
    }
    for (const auto no : {No::Declined, No::Ended, No::Leaving}) takeBack(no);
}

} // namespace consent
