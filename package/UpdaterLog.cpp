#include "UpdaterLog.h"

#include <algorithm>

#include "common/Files.h"
#include "common/Folders.h"
#include "common/logging/LogEvent.h"

namespace package {

void UpdaterLog::write(const common::LogRecord& record, int) {
    const common::LogEvent event(record, {});
    // The fifth field is a tag, which stays empty.
    for (const auto& field : {event.time, event.level, event.app, event.facility, std::string(),
                              event.sessionId, event.message, event.processId, event.threadId}) {
        auto text = field;
        std::replace_if(
            text.begin(), text.end(), [](char c) { return c == ';' || c == '\n' || c == '\r'; }, ',');
        _lines += text + ';';
    }
    _lines.back() = '\n';
}

// "finished" tells the logger process that the log is complete.
void UpdaterLog::write(const std::filesystem::path& folder) const {
    if (_lines.empty() || common::util::createPrivateDirectory(folder)) return;
    common::replaceFile(folder / "UnattendedUpdater.csv",
                        _lines.substr(0, _lines.size() - 1) + ";finished\n");
}

} // namespace package
