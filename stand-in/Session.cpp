#include "Session.h"

#include <chrono>

#include "Refused.h"
#include "text/Random.h"

namespace protocol = SolvaneProtocol;
using Happened = protocol::Session::SessionEvents::SessionEvent;

namespace {

constexpr const char* stageNames[] = {"waiting", "arrived", "picked up", "on hold", "ended"};
constexpr const char* answerNames[] = {"", "asked", "accepted", "denied", "nobody there"};

constexpr auto remoteAccess = "RemoteAccessEventPayload";
constexpr auto fileTransfer = "FileTransferEventPayload";

// Finds the full name of a union's member by the last part of the name. The list ends with a null pointer.
std::string_view fullName(const char* const* names, std::string_view type) {
    for (; *names; ++names) {
        const std::string_view name = *names;
        if (name.substr(name.rfind('_') + 1) == type) return name;
    }
    return type;
}

std::int64_t secondsNow() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::seconds>(now).count();
}

} // namespace

Session::Session(Facts facts, SessionMessages& messages, TellPage tellPage, Journal journal,
                 const std::vector<std::string>& events)
    : _facts(std::move(facts)),
      _messages(messages),
      _tellPage(std::move(tellPage)),
      _journal(std::move(journal)),
      _answer(_facts.device && !_facts.isAsked ? Answer::Accepted : Answer::None) {
    for (const auto& event : events) learn(_messages.writeEvent(event));
}

void Session::learn(SessionEvent added) {
    const auto& event = _events.emplace_back(std::move(added)).get();
    switch (event.event_type()) {
        case Happened::CustomerConnected:
            _stage = Stage::Arrived;
            break;
        case Happened::PickedUp:
            _stage = Stage::PickedUp;
            if (const auto* it = event.event_as_PickedUp())
                _technician = flatbuffers::GetString(it->technician_name());
            break;
        case Happened::Transferred:
            if (const auto* it = event.event_as_Transferred())
                _technician = flatbuffers::GetString(it->technician_name());
            break;
        case Happened::PutOnTechnicalHold:
            _stage = Stage::OnHold;
            break;
        case Happened::ReturnedFromTechnicalHold:
            _stage = Stage::PickedUp;
            break;
        case Happened::RecordingStarted:
            _isRecorded = true;
            break;
        case Happened::RecordingStopped:
            _isRecorded = false;
            break;
        case Happened::Ended:
            _stage = Stage::Ended;
            break;
        case Happened::SolvaneProtocol_Session_RemoteAccessEvents_RemoteAccessEventPayload: {
            using Change = protocol::Session::RemoteAccessEvents::RemoteAccessEvent;
            const auto* const it =
                event.event_as_SolvaneProtocol_Session_RemoteAccessEvents_RemoteAccessEventPayload();
            const auto change = it ? it->event_type() : Change::NONE;
            if (change == Change::Started || change == Change::Ended) _isShared = change == Change::Started;
            if (change == Change::Paused || change == Change::Resumed) _isPaused = change == Change::Paused;
            break;
        }
        case Happened::SolvaneProtocol_FileTransfer_FileTransferEvents_FileTransferEventPayload:
            if (const auto* it =
                    event.event_as_SolvaneProtocol_FileTransfer_FileTransferEvents_FileTransferEventPayload())
                _files.learn(*it);
            break;
        default:
            break;
    }
}

std::string Session::description() const {
    auto text = std::to_string(_facts.number) + ' ' + stageNames[static_cast<int>(_stage)];
    if (!_technician.empty()) text += " by " + _technician;
    if (!_computer.empty()) text += ", " + _computer;
    if (_stage != Stage::Waiting && !hasEnded() && !_client) text += ", away";
    return text;
}

Json Session::state() const {
    return {{"event", "session"},
            {"number", _facts.number},
            {"id", _facts.id},
            {"pin", _facts.pin},
            {"device", _facts.device},
            {"stage", stageNames[static_cast<int>(_stage)]},
            {"isHere", _client != nullptr},
            {"computer", _computer},
            {"technician", _technician.empty() ? _facts.technician : _technician},
            {"answer", answerNames[static_cast<int>(_answer)]},
            {"isShared", _isShared},
            {"isPaused", _isPaused},
            {"isRecorded", _isRecorded}};
}

Json Session::whole() const {
    std::vector<Json> events;
    for (const auto& event : _events) events.push_back(Json::written(event.json));
    Json statuses{};
    for (const auto& [kind, status] : _statuses) statuses.add({kind, Json::written(status)});
    auto all = state();
    all.add({"events", events});
    all.add({"statuses", statuses});
    return all;
}

// -- Actions of the technician

void Session::happen(std::string_view type, const Json& event) {
    if (hasEnded()) throw Refused("the session has ended");
    const Json happening{
        {"id", std::to_string(_facts.number) + '-' + std::to_string(_events.size() + 1)},
        {"time", secondsNow()},
        {"session_id", _facts.id},
        {"event_type", fullName(protocol::Session::SessionEvents::EnumNamesSessionEvent(), type)},
        {"event", event}};
    const auto happened = _messages.writeEvent(happening.text());
    _journal.add(happened.json);
    learn(happened);
    if (_client) _client->sendMessage(_messages.happened(happened));
    _tellPage({{"event", "happened"}, {"session", _facts.number}, {"it", Json::written(happened.json)}});
    tellState();
    adaptReports();
}

void Session::send(std::string_view type, const Json& payload) {
    if (hasEnded()) throw Refused("the session has ended");
    if (!_client) throw Refused("the customer's computer is not connected");
    _client->sendMessage(_messages.write(Json{
        {"payload_type", fullName(protocol::EnumNamesServerPayload(), type)},
        {"payload", payload}}.text()));
}

void Session::command(std::string_view type, const Json& command) {
    send("CustomerCommandPayload", {{"command_type", type}, {"command", command}});
}

void Session::ask(std::string_view technician) {
    if (_client && _stage == Stage::PickedUp) {
        hold();
        _resumesAfterAnswer = true;
    }
    command("RemoteControlPermissionRequest", {{"technician_name", technician}});
    _answer = Answer::Asked;
    tellState();
}

void Session::pickUp(std::string_view technician) {
    if (_stage == Stage::Waiting) throw Refused("the customer has not come yet");
    if (_stage == Stage::PickedUp) throw Refused(_technician + " has picked it up already");
    happen("PickedUp", {{"technician_name", technician}});
    continueHelp();
}

void Session::resume() {
    if (_stage != Stage::OnHold) throw Refused("the session is not on hold");
    happen("ReturnedFromTechnicalHold");
    continueHelp();
}

void Session::hold() {
    if (_stage != Stage::PickedUp) throw Refused("nobody has picked the session up");
    happen("PutOnTechnicalHold");
}

void Session::handOver(std::string_view technician) {
    if (_technician.empty()) throw Refused("nobody has picked the session up");
    // The customer has refused the former technician. The client tells whether this also applies to the next
    // one.
    _isRefused = false;
    if (_answer == Answer::Denied) _answer = Answer::None;
    happen("Transferred", {{"technician_name", technician}});
}

void Session::chat(std::string_view text) {
    if (_technician.empty()) throw Refused("nobody has picked the session up");
    happen("ChatMessageReceived", {{"source", "Technician"}, {"text", text}, {"sender_name", _technician}});
}

void Session::end() {
    happen("Ended", {{"reason", "TechnicianEndedTheSession"}});
}

void Session::continueHelp() {
    // The client drops its question when the technician leaves.
    if (_answer == Answer::Asked) stayWithoutAnswer(Answer::None);
    _resumesAfterAnswer = false;
    share();
}

// The client shows the screen to a technician unless the customer has refused.
void Session::share() {
    const bool isAllowed = _answer != Answer::Denied;
    if (isAllowed == _isShared) return;
    happen(remoteAccess, {{"event_type", isAllowed ? "Started" : "Ended"},
                          {"event", Json{{"initiator", Json{{"party", "Customer"}}}}},
                          {"remote_access_type", "RemoteControl"}});
}

void Session::look(bool isLooking) {
    _viewers += isLooking ? 1 : -1;
    adaptReports();
}

// The client accepts this only while a technician helps. Later changes wait until then.
void Session::adaptReports() {
    const bool isWanted = _viewers > 0;
    if (!_client || _stage != Stage::PickedUp || isWanted == _isReporting) return;
    _isReporting = isWanted;
    command(isWanted ? "StartSystemInfoPolling" : "StopSystemInfoPolling", {});
}

// -- Messages of the client

void Session::join(Client& client, const protocol::ClientMessage& hello) {
    if (_client && _client != &client) _client->dismiss();
    _client = nullptr;
    if (_stage == Stage::Waiting) happen("CustomerConnected");
    _client = &client;
    _client->sendMessage(_messages.accepted(_events));
    if (_facts.device && _stage == Stage::Arrived) {
        if (_answer == Answer::Accepted)
            pickUp(_facts.technician);
        else if (_answer != Answer::Denied)
            ask(_facts.technician);
    }

    tellPage(hello);
    _computer = flatbuffers::GetString(hello.payload_as_ConnectToSession()->host_name());
    tellState();
    // This may be a new process that does not know about the open view.
    if (_viewers > 0) _isReporting = false;
    adaptReports();
}

void Session::tellPage(const protocol::ClientMessage& message) {
    const auto json = _messages.toJson(message);
    if (json.empty()) return;
    // Statuses from before a new connection are obsolete.
    if (message.payload_type() == protocol::ClientPayload::ConnectToSession)
        _statuses = {{"ConnectToSession", json}};
    if (const auto* const status = message.payload_as_CustomerStatusPayload())
        _statuses[protocol::EnumNameCustomerStatus(status->status_type())] = json;
    _tellPage({{"event", "customer"}, {"session", _facts.number}, {"message", Json::written(json)}});
}

void Session::leave() {
    _client = nullptr;
    tellState();
}

void Session::take(const protocol::ClientMessage& message) {
    tellPage(message);
    if (const auto* const status = message.payload_as_CustomerStatusPayload()) {
        if (const auto* const answer = status->status_as_RemoteControlPermissionResponse())
            takeAnswer(answer->response());
        // The client leaves this session for another one on its computer, and gets no more messages of this
        // one.
        if (status->status_as_ForcedSessionTakeover() && !hasEnded()) {
            _client = nullptr;
            happen("Ended", {{"reason", "TechnicianEndedTheSession"}});
        }
    } else if (const auto* const event = message.payload_as_CustomerSessionEventPayload()) {
        takeEvent(*event);
    }
}

void Session::takeAnswer(protocol::PermissionResponse response) {
    using Response = protocol::PermissionResponse;
    if (response == Response::NoUser) {
        stayWithoutAnswer(Answer::NoUser);
    } else {
        _isRefused = response != Response::Accepted;
        _answer = _isRefused ? Answer::Denied : Answer::Accepted;
    }
    // An agent's computer needs no user who agrees.
    if (_facts.device && _answer == Answer::NoUser) _answer = Answer::Accepted;
    if (_facts.device && _answer == Answer::Accepted && _stage == Stage::Arrived) pickUp(_facts.technician);
    if (_resumesAfterAnswer && _stage == Stage::OnHold) resume();
    // The answer may cross the pick-up.
    if (_stage == Stage::PickedUp) share();
    tellState();
}

// The answer to a question is missing. An earlier refusal then still applies.
void Session::stayWithoutAnswer(Answer otherwise) {
    _answer = _isRefused ? Answer::Denied : otherwise;
}

void Session::takeEvent(const protocol::CustomerSessionEventPayload& event) {
    // The client repeats this message after the end.
    if (hasEnded()) return;
    if (const auto* const chat = event.event_as_ChatMessage()) {
        happen("ChatMessageReceived",
               {{"source", "Customer"}, {"text", flatbuffers::GetString(chat->text())}});
    } else if (const auto* const sharing = event.event_as_CustomerScreenShareCommand()) {
        const bool isPaused = sharing->command_type() == protocol::ScreenShareCommand::PauseScreenShare;
        if (isPaused == _isPaused) return;
        happen(remoteAccess, {{"event_type", isPaused ? "Paused" : "Resumed"},
                              {"event", Json{}},
                              {"remote_access_type", static_cast<int>(sharing->remote_access_type())}});
        // A customer who shows the screen again takes back an earlier refusal.
        if (isPaused || _stage != Stage::PickedUp) return;
        _isRefused = false;
        _answer = Answer::None;
        share();
    } else if (const auto* const file = event.event_as_FileTransferEventPayload()) {
        takeFileEvent(*file);
    } else if (event.event_type() == protocol::CustomerSessionEvent::CustomerEndedSession) {
        // The client has left and gets no more messages.
        _client = nullptr;
        happen("Ended", {{"reason", "CustomerEndedTheSession"}});
    }
}

// -- Files

void Session::takeFileEvent(const SharedFiles::Payload& event) {
    if (!_files.isNews(event)) return;
    Json its{{"guid", guidOf(event)}};
    if (const auto* const offered = event.event_as_FileOffered()) {
        its.add({"name", flatbuffers::GetString(offered->name())});
        its.add({"size_kib", offered->size_kib()});
        its.add({"auto_download", offered->auto_download()});
    }
    const auto* const type =
        protocol::FileTransfer::FileTransferEvents::EnumNameFileTransferEvent(event.event_type());
    happen(fileTransfer, {{"event_type", type}, {"event", its}});
}

std::string Session::offerFile(std::string_view name, std::shared_ptr<StoredFile> bytes) {
    const auto guid = common::util::generateUuid();
    constexpr std::uint64_t kibibyte = 1024;
    happen(fileTransfer, {{"event_type", "FileOffered"},
                          {"event", Json{{"guid", guid},
                                         {"name", name},
                                         {"size_kib", bytes->size() / kibibyte},
                                         {"auto_download", _facts.device != 0},
                                         {"party", "Technician"}}}});
    _files.find(guid)->bytes = std::move(bytes);
    happen(fileTransfer, {{"event_type", "FileUploaded"}, {"event", Json{{"guid", guid}}}});
    return guid;
}

void Session::cancelFile(const std::string& guid) {
    const auto* const file = _files.find(guid);
    if (!file) throw Refused("there is no such file");
    if (file->isCancelled || file->isFinished) throw Refused("this is over already");
    happen(fileTransfer, {{"event_type", "FileTransferCancelled"},
                          {"event", Json{{"guid", guid}, {"party", "Technician"}}}});
}

void Session::startFetching(const std::string& guid) {
    if (!_files.find(guid)->isFetched && !hasEnded())
        happen(fileTransfer, {{"event_type", "FileDownloadStarted"}, {"event", Json{{"guid", guid}}}});
}

void Session::finishFile(const std::string& guid) {
    const auto& file = *_files.find(guid);
    if (!file.isFinished && !file.isCancelled && !hasEnded())
        happen(fileTransfer, {{"event_type", "FileTransferFinished"}, {"event", Json{{"guid", guid}}}});
}

void Session::tellProgress(const std::string& guid, std::uint64_t done, std::uint64_t size) const {
    _tellPage(
        {{"event", "file"}, {"session", _facts.number}, {"guid", guid}, {"done", done}, {"size", size}});
}
