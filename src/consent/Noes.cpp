#include "consent/Noes.h"

#include <algorithm>
#include <chrono>

#include "common/Folders.h"
#include "common/OwnFile.h"
#include "common/logging/Logger.h"

namespace consent {
namespace {

// Agents and clients of other versions know them, too.
constexpr const char* names[] = {
    "customer-declined",   "customer-paused",      "customer-ended",    "customer-leaving",
    "customer-no-control", "customer-no-files",    "customer-no-agent", "customer-no-elevation",
    "customer-refused",    "customer-elsewhere-0",
};

// Kept for it while it doesn't stand: others may have taken the disk's last room for files by then.
std::filesystem::path roomFor(const std::filesystem::path& file) {
    return file.parent_path() / ("spare-" + file.filename().string());
}

} // namespace

std::filesystem::path Noes::fileOf(No no) const {
    return _folder / names[static_cast<int>(no)];
}

std::optional<Noes::Time> Noes::timeOf(const std::filesystem::path& file) {
    std::error_code missing;
    // A link would say a new no whenever somebody else changes what it leads to.
    if (!is_regular_file(symlink_status(file, missing))) return std::nullopt;
    const auto time = last_write_time(file, missing);
    return missing ? std::nullopt : std::optional(time);
}

std::optional<Noes::Time> Noes::last(No no) const {
    return timeOf(fileOf(no));
}

std::optional<Noes::Time> Noes::lastToAnybody() const {
    std::optional<Time> latest;
    for (const auto no : refusals)
        if (no != No::Elsewhere) latest = std::max(latest, last(no));
    return latest;
}

std::int64_t Noes::count(No no) const {
    std::error_code missing;
    const auto size = file_size(fileOf(no), missing);
    // Nobody can count on a full disk.
    return missing ? 0 : size == 0 ? 2 : static_cast<std::int64_t>(size);
}

// The first moment is short: it may have been a mistake. The system's prompt is easily declined by one, and
// costs nothing the first time.
bool Noes::isFresh(No no) const {
    using namespace std::chrono;
    const auto said = last(no);
    auto noes = count(no) - (no == No::ToElevation ? 1 : 0);
    if (!said || noes <= 0) return false;
    milliseconds moment = 1500ms;
    while (--noes > 0 && moment < 10min) moment *= 8;
    // A clock that has been set back would make it endless.
    const auto age = Time::clock::now() - *said;
    return age >= 0ms && age < std::min<milliseconds>(moment, 10min);
}

bool Noes::keepRoom() const {
    const auto hasRoom = [this](No no) {
        return timeOf(fileOf(no)) || common::appendToOwnFile(roomFor(fileOf(no)), {});
    };
    return !common::util::createPrivateDirectory(_folder) &&
           std::all_of(std::begin(allNoes), std::end(allNoes), hasRoom);
}

void Noes::add(No no, Time said) const {
    const auto file = fileOf(no);
    std::error_code missing, failed;
    if (!timeOf(file)) rename(roomFor(file), file, missing);
    common::appendToOwnFile(file, ".");
    // Two never have the same one: whoever answers the first has not heard the second.
    last_write_time(file, said, failed);
    if (failed) common::Logger("Noes").error("%s can't be written", file.c_str());
}

void Noes::takeBack(No no) const {
    const auto file = fileOf(no), room = roomFor(file);
    std::error_code missing;
    rename(file, room, missing);
    if (!missing) resize_file(room, 0, missing);
}

} // namespace consent
