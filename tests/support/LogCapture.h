#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "common/logging/ILoggerSink.h"
#include "common/logging/LogRecord.h"
#include "common/logging/Logger.h"

// What is logged while it lives, Trace included.
class LogCapture {
public:
    LogCapture() {
        common::Logger::init("Tests", common::ILogger::Level::Trace);
        common::Logger::addSink(_sink, true, false);
    }
    ~LogCapture() { common::Logger::shutdown(); }
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;

    // The messages so far that contain the text.
    std::vector<std::string> find(const std::string& text) const {
        common::Logger::flush();
        const std::lock_guard lock(_sink->mutex);
        std::vector<std::string> found;
        for (const auto& message : _sink->messages) {
            if (message.find(text) != std::string::npos) found.push_back(message);
        }
        return found;
    }

private:
    struct Sink final : common::ILoggerSink {
        Sink() : ILoggerSink("capture") {}
        void write(const common::LogRecord& record, int) override {
            const std::lock_guard lock(mutex);
            messages.push_back(record.message);
        }

        std::mutex mutex;
        std::vector<std::string> messages;
    };

    const std::shared_ptr<Sink> _sink = std::make_shared<Sink>();
};
