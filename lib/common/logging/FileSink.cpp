#include "common/logging/FileSink.h"

#include <array>
#include <cstdio>

#include "common/Folders.h"
#include "common/SharedFile.h"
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

} // namespace

FileSink::FileSink(fs::path path) : ILoggerSink("FileSink"), _path(std::move(path)) {
    // When the old file cannot be measured or moved, it is simply continued.
    std::error_code error;
    const auto size = fs::file_size(_path, error);
    if (!error && size > rotationSize) fs::rename(_path, freeNameBeside(_path), error);
}

void FileSink::write(const LogRecord& record, int facilityWidth) {
    append(formatLine(record, facilityWidth) + '\n');
}

void FileSink::onAdded() {
    append("\n\n");
    flush();
}

std::string FileSink::formatLine(const LogRecord& record, int facilityWidth) {
    return record.toLine(facilityWidth);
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
    // When the file can't be opened, these lines are lost.
    appendToSharedFile(_path, _pending);
    _pending.clear();
}

fs::path addFileSink(const std::string& program, const std::wstring& suffix) {
    auto name = fs::path(program).stem().string();
    if (!suffix.empty()) name += '.' + text::toUtf8(suffix);
    auto path = util::getAppDataFolder() / (name + ".log");
    Logger::addSink(std::make_shared<FileSink>(path), true, true);
    return path;
}

} // namespace common
