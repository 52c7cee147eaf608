#include "consent/CustomersWord.h"

#include <algorithm>
#include <chrono>

#include "common/OwnFile.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace consent {
namespace {

constexpr char prefix[] = "customer-";
constexpr char spare[] = "spare-no";
constexpr const char* names[] = {
    "customer-declined", "customer-paused",       "customer-ended",
    "customer-leaving",  "customer-no-control",   "customer-no-files",
    "customer-no-agent", "customer-no-elevation", "customer-refused",
};

} // namespace

CustomersWord CustomersWord::of(const std::string& user) {
    return user.empty() ? CustomersWord() : CustomersWord(common::util::getUsersFolder(text::toWide(user)));
}

std::vector<CustomersWord> CustomersWord::ofEverybody(const std::filesystem::path& appData) {
    std::vector<CustomersWord> words;
    for (auto& folder : common::util::findUsersFolders(appData)) words.emplace_back(std::move(folder));
    return words;
}

std::filesystem::path CustomersWord::fileOf(No no) const {
    return _folder / names[static_cast<int>(no)];
}

// A link that leads nowhere counts, too: it is in the way of the file.
bool CustomersWord::stands(No no) const {
    std::error_code unknown;
    return std::filesystem::exists(symlink_status(fileOf(no), unknown));
}

std::int64_t CustomersWord::count(No no) const {
    std::error_code missing;
    const auto size = std::filesystem::file_size(fileOf(no), missing);
    // Nobody can count on a full disk.
    return missing ? 0 : size == 0 ? 2 : static_cast<std::int64_t>(size);
}

std::optional<CustomersWord::Time> CustomersWord::lastOf(std::initializer_list<No> noes) const {
    std::optional<Time> last;
    for (const auto no : noes) {
        std::error_code unknown;
        if (stands(no)) last = std::max(last, std::optional(last_write_time(fileOf(no), unknown)));
    }
    return last;
}

std::optional<CustomersWord::Time> CustomersWord::lastNo() const {
    auto last = lastToAnybody();
    std::error_code unknown;
    for (const auto& file : files(heard))
        last = std::max(last, std::optional(last_write_time(file, unknown)));
    return last;
}

// The first moment is short: it may have been a mistake. The system's prompt is easily declined by one, and
// costs nothing the first time.
bool CustomersWord::isFresh(No no) const {
    using namespace std::chrono;
    using Clock = std::filesystem::file_time_type::clock;
    std::error_code missing;
    const auto last = std::filesystem::last_write_time(fileOf(no), missing);
    auto noes = count(no) - (no == No::ToElevation ? 1 : 0);
    if (missing || noes <= 0) return false;
    milliseconds moment = 1500ms;
    while (--noes > 0 && moment < 10min) moment *= 8;
    // A clock that has been set back would make it endless.
    const auto age = Clock::now() - last;
    return age >= 0ms && age < std::min<milliseconds>(moment, 10min);
}

bool CustomersWord::keepRoom() const {
    return common::appendToOwnFile(_folder / spare, {});
}

void CustomersWord::add(No no) const {
    std::error_code missing;
    if (!common::appendToOwnFile(fileOf(no), ".") && !stands(no))
        rename(_folder / spare, fileOf(no), missing);
    if (!stands(no)) common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> known) const {
    if (known && count(no) > *known) return false;
    common::makeWay(fileOf(no));
    return true;
}

// Each client has a file of its own, as old as its last no. What is left when that has been taken back is
// older, and no new one.
void CustomersWord::hear(const std::filesystem::path& client, std::optional<Time> refusal) const {
    const auto file = _folder / (prefix + std::to_string(hash_value(client)) + heard);
    const auto answered = std::filesystem::path(file).replace_extension();
    const auto timeOf = [](const std::filesystem::path& known) {
        std::error_code missing;
        const auto time = last_write_time(known, missing);
        // One from the future says nothing: the clock has been set back.
        return missing || time > Time::clock::now() ? std::nullopt : std::optional(time);
    };
    // Nor does one that would stay news for ever.
    const bool isNews = refusal > timeOf(answered) && refusal <= Time::clock::now();
    if (isNews && timeOf(file) == refusal) return;
    common::makeWay(file);
    if (!isNews) return;
    common::makeWay(answered);
    std::error_code ignored;
    if (common::appendToOwnFile(file, {})) last_write_time(file, *refusal, ignored);
}

void CustomersWord::forgetHeard() const {
    std::error_code ignored;
    for (const auto& file : files(heard))
        rename(file, std::filesystem::path(file).replace_extension(), ignored);
}

std::vector<std::filesystem::path> CustomersWord::files(const std::string& part) const {
    std::vector<std::filesystem::path> files;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(_folder, missing)) {
        const auto name = entry.path().filename().string();
        if (name.rfind(prefix, 0) == 0 && name.find(part) != std::string::npos) files.push_back(entry.path());
    }
    return files;
}

void CustomersWord::forget() const {
    for (const auto& file : files({})) common::makeWay(file);
}

void CustomersWord::keepForNext() const {
    const auto last = lastNo();
    std::error_code ignored;
    for (const auto no : {No::Declined, No::Ended, No::Leaving}) {
        // It needs no room of its own then.
        if (!stands(No::Paused)) rename(fileOf(no), fileOf(No::Paused), ignored);
        takeBack(no);
    }
    for (const auto no : {No::Paused, No::ToSomebody}) {
        if (!last) continue;
        if (!stands(no)) add(no);
        last_write_time(fileOf(no), *last, ignored);
    }
}

} // namespace consent
