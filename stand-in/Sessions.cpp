#include "Sessions.h"

#include <algorithm>
#include <random>

#include "Refused.h"
#include "deployment/Settings.h"

namespace protocol = SolvaneProtocol;

namespace {

std::string randomText(std::string_view characters, std::size_t length) {
    std::random_device source;
    std::uniform_int_distribution<std::size_t> any(0, characters.size() - 1);
    std::string text;
    while (text.size() < length) text += characters[any(source)];
    return text;
}

std::string sessionAddress(const Request& request) {
    return request.address("ws") + std::string(sessionPath);
}

std::string nameOf(const protocol::ClientMessage& message) {
    if (const auto* const event = message.payload_as_CustomerSessionEventPayload())
        return protocol::EnumNameCustomerSessionEvent(event->event_type());
    if (const auto* const status = message.payload_as_CustomerStatusPayload())
        return protocol::EnumNameCustomerStatus(status->status_type());
    if (const auto* const response = message.payload_as_FileBrowserResponsePayload())
        return protocol::EnumNameFileBrowserResponse(response->response_type());
    return protocol::EnumNameClientPayload(message.payload_type());
}

} // namespace

Sessions::Sessions(Page& page, const std::filesystem::path& folder)
    : _tellPage([&page](const Json& event) { page.tell(event); }),
      _folder(folder.empty() ? folder : folder / "sessions") {
    page.greet([this](const auto& tell) {
        std::vector<Json> all;
        for (const auto& session : _all) all.push_back(session->whole());
        tell({{"event", "sessions"}, {"all", all}});
    });
    if (_folder.empty()) return;
    std::filesystem::create_directories(_folder);
    for (;;) {
        const auto journal = nextJournal();
        auto lines = journal.lines();
        if (lines.empty()) return;
        const auto device = textIn(lines[0], "device");
        const Session::Facts facts{nextNumber(),
                                   textIn(lines[0], "id"),
                                   textIn(lines[0], "pin"),
                                   static_cast<unsigned>(std::atoi(device.c_str())),
                                   textIn(lines[0], "technician"),
                                   !textIn(lines[0], "isAsked").empty()};
        lines.erase(lines.begin());
        _all.push_back(std::make_unique<Session>(facts, _messages, _tellPage, journal, lines));
    }
}

Journal Sessions::nextJournal() const {
    return _folder.empty() ? Journal() : Journal(_folder / std::to_string(nextNumber()));
}

Session& Sessions::open(std::string pin) {
    if (pin.empty()) pin = randomText("123456789", 9);
    if (findPin(pin)) throw Refused("this PIN is taken");
    return add({nextNumber(), randomText("0123456789abcdef", 32), pin, 0, {}});
}

Session& Sessions::openOn(unsigned device, std::string_view technician, bool isAsked) {
    return add(
        {nextNumber(), randomText("0123456789abcdef", 32), {}, device, std::string(technician), isAsked});
}

Session& Sessions::add(Session::Facts facts) {
    const auto journal = nextJournal();
    journal.add(Json{{"id", facts.id},
                     {"pin", facts.pin},
                     {"device", std::to_string(facts.device)},
                     {"technician", facts.technician},
                     {"isAsked", facts.isAsked ? "1" : ""}}
                    .text());
    _all.push_back(std::make_unique<Session>(facts, _messages, _tellPage, journal));
    _tellPage(_all.back()->state());
    return *_all.back();
}

Session& Sessions::find(unsigned number) const {
    if (number == 0 || number > _all.size()) throw Refused("there is no session " + std::to_string(number));
    return *_all[number - 1];
}

Session& Sessions::findFile(const std::string& guid) const {
    const auto it = std::find_if(_all.begin(), _all.end(),
                                 [&](const auto& session) { return session->files().find(guid); });
    if (it == _all.end()) throw Refused("there is no such file");
    return **it;
}

// Returns null when no open session fits.
template <class Fits>
Session* Sessions::findOpen(Fits fits) const {
    const auto it = std::find_if(_all.begin(), _all.end(), [&](const auto& session) {
        return !session->hasEnded() && fits(session->facts());
    });
    return it == _all.end() ? nullptr : it->get();
}

Session* Sessions::findPin(const std::string& pin) const {
    return findOpen([&](const auto& facts) { return !pin.empty() && facts.pin == pin; });
}

// -- Requests over HTTP

Response Sessions::admit(Request& request) const {
    const auto body = request.receiveText();
    const auto pin = body ? textIn(*body, "PrivateCode") : std::string();
    const auto* const session = findPin(pin);
    if (!session) return {404, "There is no session with this PIN.\n"};
    Response response{
        201, Json{{"SessionId", session->facts().id}, {"WebsocketUrl", sessionAddress(request)}}.text()};
    response.type = "application/json";
    return response;
}

Response Sessions::parametersAddress(Request& request) const {
    const auto* const session = findPin(request.value("pincode").value_or(""));
    if (!session) return {404, "There is no session with this PIN.\n"};
    Response response{200, Json{{"Type", "DownloadApplet"},
                                {"DownloadUrl", ""},
                                {"GetParamsUrl", request.address() + session->parametersPath()}}
                               .text()};
    response.type = "application/json";
    return response;
}

Response Sessions::parameters(Request& request) {
    const auto pin = request.value("pin");
    auto id = request.value("session");
    const bool isNew = !pin && !id;
    if (isNew) id = openOn(0, {}).facts().id;
    const auto* const session =
        pin ? findPin(*pin) : findOpen([&](const auto& facts) { return id && facts.id == *id; });
    if (!session)
        return {404, "There is no such session; ask with ?pin=PIN or ?session=ID, or for a new one.\n"};

    const auto service = request.address();
    Json parameters{{"BaseUrl", service},
                    {"WebsiteUrl", service},
                    {"FileTransferUrl", service},
                    {"MonitoringToken", deployment::monitoringToken},
                    {"SessionType", isNew || session->facts().device ? "Unattended" : "Attended"},
                    {"ChatUrl", service + "/chat"},
                    {"ChatEnabled", "1"}};
    if (pin) {
        parameters.add({"PinCode", *pin});
    } else {
        parameters.add({"SessionId", *id});
        parameters.add({"WebsocketUrl", sessionAddress(request)});
    }
    Response response{200, parameters.text()};
    response.type = "application/json";
    response.fileName = "params.json";
    return response;
}

// -- Messages on links

std::string Sessions::take(Session::Client& client, const std::string& bytes) {
    const auto* const message = _messages.read(bytes);
    if (!message) return "no message";
    if (message->payload_type() == protocol::ClientPayload::Heartbeat) {
        client.sendMessage(_messages.write(R"({"payload_type": "Heartbeat", "payload": {}})"));
        return {};
    }
    if (const auto* const hello = message->payload_as_ConnectToSession()) {
        const auto id = flatbuffers::GetString(hello->session_id());
        auto* const session = findOpen([&](const auto& facts) { return facts.id == id; });
        if (session) {
            session->join(client, *message);
        } else {
            client.sendMessage(
                _messages.write(R"({"payload_type": "ConnectToSessionRejected", "payload": {}})"));
        }
        return session ? "ConnectToSession" : "ConnectToSession, rejected";
    }
    for (const auto& session : _all) {
        if (session->isWith(client)) session->take(*message);
    }
    // The client sends this status every second.
    const auto* const status = message->payload_as_CustomerStatusPayload();
    if (status && status->status_as_SystemInformation()) return {};
    const auto name = nameOf(*message);
    return name.empty() ? "unknown message" : name;
}

void Sessions::leave(const Session::Client& client) {
    for (const auto& session : _all) {
        if (session->isWith(client)) session->leave();
    }
}
