#include "FileAnswers.h"

#include <boost/beast/core/error.hpp>
#include <chrono>

#include "Refused.h"

namespace {

using File = SharedFiles::File;
constexpr std::size_t pieceSize = 256 << 10;

// A file and its session. Throws when one of them does not exist.
struct Shared {
    Shared(Service& service, std::string id)
        : guid(std::move(id)),
          session(service.sessions.findFile(guid)),
          behaviour(service.behaviour),
          cuts(service.behaviour.cuts) {}

    File& file() const { return *session.files().find(guid); }
    // A file that the customer has sent belongs to the technician, even after the end of the session.
    bool isCancelled() const {
        const bool isHere = file().isUploaded && !file().isTechnicians;
        return file().isCancelled || (session.hasEnded() && !isHere);
    }
    // Breaks the connection when the transfer was cancelled, or when the command "cut" was given meanwhile.
    void check() const {
        if (isCancelled() || behaviour.cuts != cuts)
            throw beast::system_error(net::error::connection_aborted);
    }

    const std::string guid;
    Session& session;
    const Behaviour& behaviour;
    const unsigned cuts;
};

// Tells the page the progress of a transfer, but not for each of thousands of pieces.
class Progress {
public:
    Progress(Session& session, std::string guid, std::uint64_t size)
        : _session(session), _guid(std::move(guid)), _size(size) {}

    void tell(std::uint64_t done) {
        const auto now = std::chrono::steady_clock::now();
        if (done < _size && now - _last < std::chrono::milliseconds(200)) return;
        _last = now;
        _session.tellProgress(_guid, done, _size);
    }

private:
    Session& _session;
    const std::string _guid;
    const std::uint64_t _size;
    std::chrono::steady_clock::time_point _last;
};

std::uint64_t lengthOf(const Request& request) {
    return std::strtoull(request.field(http::field::content_length).c_str(), nullptr, 10);
}

// The position at which a client continues after a lost connection.
std::uint64_t firstWanted(const Request& request, std::uint64_t size) {
    const auto range = request.field(http::field::range);
    constexpr std::string_view unit = "bytes=";
    if (range.rfind(unit, 0) != 0 || range.back() != '-') return 0;
    const auto first = std::strtoull(range.c_str() + unit.size(), nullptr, 10);
    return first < size ? first : 0;
}

Response give(const Request& request, const Shared& shared, std::function<void()> onFetched) {
    const auto bytes = shared.file().bytes;
    if (!bytes || shared.isCancelled()) return {404, "There is no such file.\n"};
    Response response;
    response.type = "application/octet-stream";
    response.fileName = shared.file().name;
    response.size = bytes->size();
    response.first = firstWanted(request, bytes->size());
    response.read = [bytes, shared, progress = Progress(shared.session, shared.guid, bytes->size()),
                     room = std::string(pieceSize, '\0')](std::uint64_t offset) mutable {
        shared.check();
        progress.tell(offset);
        return bytes->read(offset, room);
    };
    response.onSent = std::move(onFetched);
    return response;
}

Response takeTechniciansFile(Service& service, Request& request) {
    const auto number = request.value("session").value_or("");
    auto& session = service.sessions.find(static_cast<unsigned>(std::strtoul(number.c_str(), nullptr, 10)));
    if (session.hasEnded()) throw Refused("the session has ended");
    const auto bytes = std::make_shared<StoredFile>();
    request.receiveBody([&](std::string_view piece) { bytes->append(piece); });
    return {200, session.offerFile(request.value("name").value_or("file"), bytes) + '\n'};
}

} // namespace

Response takeClientsFile(Service& service, Request& request) try {
    const Shared shared(service, request.value("guid").value_or(""));
    // A client sends the file again when its connection was lost.
    if (shared.file().isTechnicians || shared.file().isUploaded || shared.isCancelled())
        return {409, "This file is not expected.\n"};
    const auto bytes = std::make_shared<StoredFile>();
    Progress progress(shared.session, shared.guid, lengthOf(request));
    request.receiveBody([&](std::string_view piece) {
        shared.check();
        bytes->append(piece);
        progress.tell(bytes->size());
    });
    shared.file().bytes = bytes;
    return {200};
} catch (const Refused& refusal) {
    return {404, refusal.what() + std::string("\n")};
}

Response giveClientTechniciansFile(Service& service, Request& request) try {
    const Shared shared(service, request.value("guid").value_or(""));
    if (!shared.file().isTechnicians) return {404, "There is no such file.\n"};
    return give(request, shared, [shared] { shared.session.finishFile(shared.guid); });
} catch (const Refused& refusal) {
    return {404, refusal.what() + std::string("\n")};
}

Response exchangeTechniciansFile(Service& service, Request& request) try {
    if (request.header().method() == http::verb::put) return takeTechniciansFile(service, request);
    if (request.header().method() != http::verb::get)
        return {405, "Files are sent with PUT, and fetched with GET.\n"};
    const Shared shared(service, request.value("file").value_or(""));
    auto response = give(request, shared, [shared] { shared.session.finishFile(shared.guid); });
    if (response.status == 200) shared.session.startFetching(shared.guid);
    return response;
} catch (const Refused& refusal) {
    return {404, refusal.what() + std::string("\n")};
}
