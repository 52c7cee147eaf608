#include "consent/CustomersWord.h"

#include <algorithm>
#include <chrono>
#include <fstream>

#include "common/logging/Logger.h"

namespace consent {
namespace {

constexpr char heardPrefix[] = "customer-refused-by-";
constexpr const char* names[] = {
    "customer-declined",   "customer-paused",   "customer-ended",    "customer-leaving",
    "customer-no-control", "customer-no-files", "customer-no-agent", "customer-no-elevation",
    "customer-refused",    "customer-left",
};

} // namespace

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

std::filesystem::file_time_type CustomersWord::lastRefusal() const {
    auto last = std::filesystem::file_time_type::min();
    for (const auto no : {No::Declined, No::Paused, No::Ended, No::ToSomebody}) {
        std::error_code missing;
        const auto time = std::filesystem::last_write_time(fileOf(no), missing);
        if (!missing) last = std::max(last, time);
    }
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

void CustomersWord::add(No no) const {
    std::ofstream(fileOf(no), std::ios::app) << '.';
    if (!stands(no)) common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> known) const {
    if (known && count(no) > *known) return false;
    std::error_code ignored;
    std::filesystem::remove_all(fileOf(no), ignored);
    return true;
}

// Each client has a file of its own.
void CustomersWord::hear(const std::filesystem::path& client, bool hasRefused) const {
    const auto file = _folder / (heardPrefix + std::to_string(hash_value(client)));
    std::error_code ignored;
    hasRefused ? (void)std::ofstream(file) : (void)std::filesystem::remove(file, ignored);
}

std::vector<std::filesystem::path> CustomersWord::heard() const {
    std::vector<std::filesystem::path> files;
    std::error_code missing;
    for (const auto& entry : std::filesystem::directory_iterator(_folder, missing)) {
        if (entry.path().filename().string().rfind(heardPrefix, 0) == 0) files.push_back(entry.path());
    }
    return files;
}

void CustomersWord::forgetHeard() const {
    std::error_code ignored;
    for (const auto& file : heard()) std::filesystem::remove(file, ignored);
}

void CustomersWord::forget() const {
    forgetHeard();
    for (std::size_t no = 0; no < std::size(names); ++no) takeBack(static_cast<No>(no));
}

void CustomersWord::keepForNext() const {
    if (hasRefusedAnybody()) {
        if (!stands(No::Paused)) add(No::Paused);
        add(No::ToSomebody);
    }
    for (const auto no : {No::Declined, No::Ended, No::Leaving}) takeBack(no);
}

} // namespace consent
