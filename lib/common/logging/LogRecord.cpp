#include "common/logging/LogRecord.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "common/Clock.h"

namespace common {
namespace {

void appendCentred(std::string& line, std::string_view text, std::size_t width) {
    const auto blanks = text.size() < width ? width - text.size() : 0;
    line.append(blanks - blanks / 2, ' ').append(text).append(blanks / 2, ' ');
}

void appendThread(std::string& line, const LogRecord& record) {
    // This is wider than its column. Programs that read log files expect it.
    static constexpr std::string_view mainThread = "       Main       ";
    if (record.isMainThread) {
        line += mainThread;
        return;
    }
    std::array<char, 11> id{};
    std::snprintf(id.data(), id.size(), "0x%08X",
                  static_cast<unsigned>(std::strtoul(record.threadId.c_str(), nullptr, 10)));
    appendCentred(line, id.data(), 14);
}

} // namespace

std::string LogRecord::toLine(int facilityWidth) const {
    const std::string_view levelName = toString(level);

    std::string line;
    line.reserve(128 + message.size());
    line.append("[ ").append(util::formatLocalTime(epochMillis, "%Y-%m-%d %H:%M:%S"));
    line.append(" ][ ").append(processId).append(" ][ ");
    appendThread(line, *this);
    line.append(" ][ ").append(levelName).append(levelName.size() < 7 ? 7 - levelName.size() : 0, ' ');
    line += " ][ ";
    appendCentred(line, app, 9);
    line += " ][ ";
    appendCentred(line, facility, static_cast<std::size_t>(facilityWidth));
    return line.append(" ] - ").append(message);
}

} // namespace common
