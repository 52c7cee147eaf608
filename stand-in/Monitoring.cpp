#include "Monitoring.h"

#include <algorithm>
#include <fstream>

#include "LogBatch.h"
#include "deployment/Settings.h"

namespace {

// Removes line breaks. In JSON they only stand between values.
void appendLine(std::ostream& file, std::string_view json) {
    std::remove_copy_if(json.begin(), json.end(), std::ostreambuf_iterator<char>(file),
                        [](char c) { return c == '\n' || c == '\r'; });
    file << '\n';
}

// A file that is deleted again unless it was completed.
class PartialFile {
public:
    explicit PartialFile(std::filesystem::path path)
        : _path(std::move(path)), file(_path, std::ios::binary) {}
    ~PartialFile() {
        std::error_code ignored;
        if (!_path.empty()) std::filesystem::remove(_path, ignored);
    }
    bool finish(const std::filesystem::path& path) {
        file.close();
        std::error_code error;
        if (file) std::filesystem::rename(_path, path, error);
        if (!file || error) return false;
        _path.clear();
        return true;
    }

private:
    std::filesystem::path _path;

public:
    std::ofstream file;
};

} // namespace

Response Monitoring::takeBatch(Request& request) {
    const auto body = request.receiveText();
    if (request.field(http::field::authorization) != std::string("API-KEY ") + deployment::monitoringApiKey) {
        return {403, "The API key is wrong.\n"};
    }
    if (!body) return {413, "The batch is too long.\n"};
    const auto events = eventsOf(*body);
    if (!events) return {400, "This is no log batch.\n"};

    if (!_folder.empty()) {
        std::ofstream batchFile(_folder / "batches", std::ios::app | std::ios::binary);
        appendLine(batchFile, *body);
        std::ofstream eventFile(_folder / "events", std::ios::app | std::ios::binary);
        for (const auto event : *events) appendLine(eventFile, event);
        if (!batchFile.flush() || !eventFile.flush()) return {500, "The batch could not be kept.\n"};
    }
    ++_batches;
    _events += static_cast<unsigned>(events->size());
    return {202, {}, std::to_string(events->size()) + " events"};
}

Response Monitoring::takeCrashReport(Request& request) {
    if (request.value("token") != deployment::monitoringToken) return {403, "The token is wrong.\n"};
    const auto type = request.field(http::field::content_type);
    if (!beast::iequals(type.substr(0, type.find('/')), "multipart")) {
        return {400, "A crash report is sent as multipart/form-data.\n"};
    }

    const auto number = std::to_string(++_lastReport);
    std::optional<PartialFile> kept;
    if (!_folder.empty()) {
        kept.emplace(_folder / ("crash-" + number + ".part"));
        kept->file << "MIME-Version: 1.0\r\nContent-Type: " << type << "\r\n\r\n";
    }
    request.receiveBody([&kept](std::string_view piece) {
        if (kept) kept->file << piece;
    });
    if (kept && !kept->finish(_folder / ("crash-" + number + ".mime"))) {
        return {500, "The report could not be kept.\n"};
    }
    ++_crashReports;
    return {200, number, "crash report " + number};
}
