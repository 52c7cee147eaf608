#pragma once

#include <filesystem>

#include "Request.h"

// Plays the monitoring server. It counts the clients' log batches and crash reports. With a folder, it stores
// them there:
//
//     batches       one batch on each line, as it was sent but without line breaks
//     events        one event on each line, in the same form
//     crash-N.mime  a crash report as a MIME document
class Monitoring {
public:
    explicit Monitoring(std::filesystem::path folder) : _folder(std::move(folder)) {}

    Response takeBatch(Request& request);
    Response takeCrashReport(Request& request);

    unsigned batches() const { return _batches; }
    unsigned events() const { return _events; }
    unsigned crashReports() const { return _crashReports; }

private:
    const std::filesystem::path _folder;
    unsigned _batches = 0;
    unsigned _events = 0;
    unsigned _crashReports = 0;
    unsigned _lastReport = 0;
};
