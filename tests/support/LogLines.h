#pragma once

#include <memory>
#include <string>

#include "common/logging/ILoggerSink.h"
#include "common/logging/Logger.h"
#include "support/Inbox.h"

// What the process logs while this exists, one text for each record.
class LogLines {
public:
    explicit LogLines(common::ILogger::Level level = common::ILogger::Level::Debug) {
        common::Logger::init("test", level);
        common::Logger::addSink(_sink, true, false);
    }
    ~LogLines() { common::Logger::shutdown(); }
    LogLines(const LogLines&) = delete;
    LogLines& operator=(const LogLines&) = delete;

    // Waits until a line holds the text.
    bool waitFor(const std::string& text) const {
        return _sink->lines.waitForMatch(
            [&](const auto& line) { return line.find(text) != std::string::npos; });
    }

    int count(const std::string& text) const {
        common::Logger::flush();
        const auto lines = _sink->lines.values();
        return static_cast<int>(std::count_if(lines.begin(), lines.end(), [&](const auto& line) {
            return line.find(text) != std::string::npos;
        }));
    }

private:
    struct Sink : common::ILoggerSink {
        Sink() : ILoggerSink("LogLines") {}
        void write(const common::LogRecord& record, int) override { lines.put(record.message); }

        Inbox<std::string> lines;
    };

    const std::shared_ptr<Sink> _sink = std::make_shared<Sink>();
};
