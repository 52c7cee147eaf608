#pragma once

#include <filesystem>

#include "Request.h"

// The monitoring server: takes the clients' log batches and crash reports. It counts them, and keeps them in
// a folder when it is given one:
//   batches       the batches, a line each, as they were sent but for line breaks
//   events        the same for the single events
//   crash-N.mime  the crash reports: MIME documents, header and all parts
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
