#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/logging/ILoggerSink.h"
#include "common/logging/Logger.h"
#include "support/Inbox.h"

// Keeps the texts that the process logs while this object exists.
class LogLines {
public:
    explicit LogLines(common::ILogger::Level level = common::ILogger::Level::Trace) {
        common::Logger::init("test", level);
        common::Logger::addSink(_sink, true, false);
    }
    ~LogLines() { common::Logger::shutdown(); }
    LogLines(const LogLines&) = delete;
    LogLines& operator=(const LogLines&) = delete;

    // Waits until a line contains the text.
    bool waitFor(const std::string& text) const {
        return _sink->lines.waitForMatch(
            [&](const auto& line) { return line.find(text) != std::string::npos; });
    }

    // The lines so far that contain the text.
    std::vector<std::string> find(const std::string& text) const {
        common::Logger::flush();
        std::vector<std::string> found;
        for (const auto& line : _sink->lines.values()) {
            if (line.find(text) != std::string::npos) found.push_back(line);
        }
        return found;
    }
    int count(const std::string& text) const { return static_cast<int>(find(text).size()); }

private:
    struct Sink : common::ILoggerSink {
        Sink() : ILoggerSink("LogLines") {}
        void write(const common::LogRecord& record, int) override { lines.put(record.message); }
        Inbox<std::string> lines;
    };
    const std::shared_ptr<Sink> _sink = std::make_shared<Sink>();
};
