#include "common/logging/FileSink.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <iterator>
#include <map>
#include <memory>

#include "common/Files.h"
#include "common/Folders.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace common {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t maximumPending = 64 * 1024;

fs::path freeNameBeside(const fs::path& path) {
    for (unsigned number = 1;; ++number) {
        std::array<char, 16> ending{};
        std::snprintf(ending.data(), ending.size(), "_%04u.log", number);
        auto candidate = path.parent_path() / (path.stem().string() + ending.data());
        std::error_code error;
        if (!fs::exists(candidate, error)) return candidate;
    }
}

// The earlier log files, the latest first. Each is asked for its time only once: the files may change
// meanwhile.
auto oldFilesOf(const fs::path& path) {
    const auto beginning = path.stem().string() + '_';
    std::multimap<fs::file_time_type, fs::path, std::greater<>> files;
    std::error_code error;
    for (fs::directory_iterator file(path.parent_path(), error), end; !error && file != end;
         file.increment(error)) {
        const auto stem = file->path().stem().string();
        const bool isNumbered = stem.size() > beginning.size() &&
                                stem.compare(0, beginning.size(), beginning) == 0 &&
                                stem.find_first_not_of("0123456789", beginning.size()) == std::string::npos;
        std::error_code gone;
        if (isNumbered && file->path().extension() == ".log")
            files.emplace(fs::last_write_time(file->path(), gone), file->path());
    }
    return files;
}

void makeWay(const fs::path& path, std::uint32_t longest) {
    // When the old file can't be measured or moved, the log goes on in it.
    std::error_code error;
    const auto size = fs::file_size(path, error);
    if (error || size <= longest) return;
    fs::rename(path, freeNameBeside(path), error);

    const auto old = oldFilesOf(path);
    if (old.size() <= FileSink::mostOldFiles) return;
    std::for_each(std::next(old.begin(), FileSink::mostOldFiles), old.end(), [](const auto& file) {
        std::error_code ignored;
        fs::remove(file.second, ignored);
    });
}

} // namespace

FileSink::FileSink(fs::path path) : ILoggerSink("FileSink"), _path(std::move(path)) {
    makeWay(_path, rotationSize);
}

void FileSink::write(const LogRecord& record, int facilityWidth) {
    append(record.toLine(facilityWidth) + '\n');
}

void FileSink::onAdded() {
    append("\n\n");
    flush();
}

void FileSink::append(std::string_view text) {
    for (auto end = text.find('\n'); end != text.npos; end = text.find('\n')) {
        _pending.append(text.substr(0, end)).append("\r\n");
        text.remove_prefix(end + 1);
    }
    _pending += text;
    if (_pending.size() >= maximumPending) flush();
}

void FileSink::flush() {
    if (_pending.empty()) return;
    makeWay(_path, longestRun);
    // The lines wait while another program has the file.
    if (appendToFile(_path, _pending) || _pending.size() >= longestRun) _pending.clear();
}

fs::path addFileSink(const std::string& program, const std::wstring& suffix) {
    auto name = fs::path(program).stem().string();
    if (!suffix.empty()) name += '.' + text::toUtf8(suffix);
    auto path = util::getAppDataFolder() / (name + ".log");
    Logger::addSink(std::make_shared<FileSink>(path), true, true);
    return path;
}

} // namespace common
