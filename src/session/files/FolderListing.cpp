#include "session/files/FolderListing.h"

#include <chrono>

#include "common/Clock.h"
#include "fileapi.h"
#include "text/Text.h"

namespace solvane::service {

using common::FMFolderContent;
using common::FMFolderEntry;
using Result = FMFolderContent::Result;

namespace {

constexpr std::int64_t unknown = -1;
// A user can put so many files into a folder that its list would cut the session's link.
constexpr std::size_t longestList = 16 << 20, longestNumbers = 50;

void listDrives(FMFolderContent& content) {
    std::wstring names;
    // The list may have grown since its length was asked for.
    for (DWORD length = GetLogicalDriveStringsW(0, nullptr); length > names.size();) {
        names.resize(length);
        length = GetLogicalDriveStringsW(length, names.data());
    }
    const wchar_t* name = names.c_str();
    for (; *name; name += std::char_traits<wchar_t>::length(name) + 1)
        content.entries.push_back({text::toUtf8(name), unknown, unknown, true});
    if (content.entries.empty()) content.result = Result::Failed;
}

// In seconds since 1970, shifted to local time, so that the technician sees the same time as the customer.
std::int64_t toSeconds(std::filesystem::file_time_type time, std::int64_t utcOffset) {
    using namespace std::chrono;
    // The library does not tell when its clock begins, but the distance between two clocks stays the same.
    static const auto distance =
        duration_cast<seconds>(system_clock::now().time_since_epoch() -
                               std::filesystem::file_time_type::clock::now().time_since_epoch());
    return floor<seconds>(time.time_since_epoch() + distance).count() + utcOffset;
}

FMFolderEntry describe(const std::filesystem::directory_entry& item, std::int64_t utcOffset) {
    std::error_code failed;
    const bool isFile = item.is_regular_file(failed);
    const bool isFolder = !isFile && item.is_directory(failed);
    const auto time = item.last_write_time(failed);
    const auto size = isFile && !failed ? static_cast<std::int64_t>(item.file_size(failed)) : 0;
    std::error_code ignored;
    // The file has been removed since Windows has listed it. A link that leads nowhere is still there.
    if (failed == std::errc::no_such_file_or_directory && !item.is_symlink(ignored)) return {};

    // A name that is no valid text would spoil the whole message.
    auto name = text::toUtf8(text::toWide(item.path().filename().native()));
    if (failed) return {std::move(name), unknown, unknown, isFolder};
    return {std::move(name), size, toSeconds(time, utcOffset), isFolder};
}

} // namespace

FMFolderContent listFolder(const std::filesystem::path& path, common::ILogger& logger) {
    logger.debug("Getting content of path: %s", path.c_str());
    FMFolderContent content{path.string(), {}, Result::Listed};
    if (path.empty()) {
        content.result = Result::Failed;
        return content;
    }
    if (path == drivesPath) {
        listDrives(content);
        return content;
    }

    std::error_code error;
    const auto status = std::filesystem::status(path, error);
    if (!std::filesystem::is_directory(status) && error != std::errc::permission_denied) {
        logger.error("Given path is not a valid folder!");
        content.result = Result::Failed;
        return content;
    }
    const auto utcOffset = common::util::getUtcOffsetSeconds();
    std::filesystem::directory_iterator item(path, error);
    std::size_t length = 0;
    for (; !error && length <= longestList && item != std::filesystem::directory_iterator();
         item.increment(error)) {
        content.entries.push_back(describe(*item, utcOffset));
        length += content.entries.back().name.size() + longestNumbers;
    }
    if (length > longestList) {
        content.entries.clear();
        error = std::make_error_code(std::errc::value_too_large);
    }
    if (error == std::errc::permission_denied) {
        logger.warning("Permission denied!");
        content.result = Result::PermissionDenied;
    } else if (error) {
        logger.error("Unexpected error occurred during folder exploration! %s", error.message().c_str());
        content.result = Result::Failed;
    }
    return content;
}

} // namespace solvane::service
