// What the service's servers send during a session, up to what the customer sees of it.

#include "Examples.h"
#include "session/TestSession.h"

namespace {

// The outermost layer, on which the other helpers build. Type and json are pasted in unescaped, so
// json must be a complete value: "Heartbeat" alone gives {"payload_type": "Heartbeat", "payload":
// {}}.
std::string payload(const std::string& type, const std::string& json = "{}") {
    return R"({"payload_type": ")" + type + R"(", "payload": )" + json + '}';
}
// An event without its outer layer, because a list of missed events holds bare events. The id and
// time are the same for all.
std::string event(const std::string& type, const std::string& json = "{}") {
    return R"({"id": "a", "time": 1700000000, "event_type": ")" + type + R"(", "event": )" + json + '}';
}
// Two layers: the event goes into a payload, as when it is sent live.
std::string happens(const std::string& type, const std::string& json = "{}") {
    return payload("SolvaneProtocol_Session_SessionEvents_SessionEventPayload", event(type, json));
}
// The command carries a type of its own inside the payload, so a mutation can set the two types
// against each other.
std::string command(const std::string& type, const std::string& json = "{}") {
    return payload("SolvaneProtocol_Customer_CustomerCommands_CustomerCommandPayload",
                   R"({"command_type": ")" + type + R"(", "command": )" + json + '}');
}
// The same form as a customer command, but under another payload type, so the inner type is looked
// up among other names.
std::string browse(const std::string& type, const std::string& json = "{}") {
    return payload("SolvaneProtocol_FileTransfer_FileBrowserCommands_FileBrowserCommandPayload",
                   R"({"command_type": ")" + type + R"(", "command": )" + json + '}');
}
// Three layers: a payload holds a session event, which holds the event of the file. By default it
// has a guid, so that short examples still name a file.
std::string file(const std::string& type, const std::string& json = R"({"guid": "g"})") {
    return happens("SolvaneProtocol_FileTransfer_FileTransferEvents_FileTransferEventPayload",
                   R"({"event_type": ")" + type + R"(", "event": )" + json + '}');
}
// Also three layers. The remote access type stays 1, so the examples differ only in the innermost
// event.
std::string access(const std::string& type, const std::string& json = "{}") {
    return happens("SolvaneProtocol_Session_RemoteAccessEvents_RemoteAccessEventPayload",
                   R"({"remote_access_type": 1, "event_type": ")" + type + R"(", "event": )" + json + '}');
}

// The examples are made at the first call and then kept. A text that does not fit the schema ends
// the program there, so a mistake in one of them shows at once.
const Examples& examples() {
    // A chat line whose text has the form of a command. It is used twice, as a missed event and as
    // a live one.
    const std::string line =
        R"({"source": 1, "text": "/diag set_jingle_log_level 4", "sender_name": "Anna"})";
    // Each JSON text is turned into a binary message, and the fuzzer spoils those bytes rather
    // than the JSON.
    static const Examples all(
        SCHEMA, "SolvaneProtocol.Message",
        {payload("Heartbeat"),
         payload("ConnectToSessionAccepted"),
         payload("ConnectToSessionAccepted", R"({"missed_events": [)" +
                                                 event("PickedUp", R"({"technician_name": "Anna"})") + ',' +
                                                 event("ChatMessageReceived", line) + "]}"),
         payload("MediaMessage", R"({"message": "{\"type\": \"offer\", \"data\": \"\"}"})"),
         payload("RebootRequest", R"({"mode": 1})"),
         payload("OpenWebsite", R"({"url": "https://service.test/", "browser": "b"})"),
         happens("CustomerConnected"),
         happens("PickedUp", R"({"technician_name": "Anna"})"),
         happens("PutOnTechnicalHold"),
         happens("ReturnedFromTechnicalHold"),
         happens("ChatMessageReceived", line),
         happens("RemoteAccessRequested"),
         happens("ClipboardSyncToggled", R"({"enabled": true})"),
         happens("Transferred", R"({"technician_name": "Ben"})"),
         happens("RecordingStarted"),
         happens("RecordingStopped"),
         happens("Ended", R"({"reason": 1})"),
         file("FileOffered", R"({"guid": "g", "name": "a.txt", "size_kib": 3, "party": 1})"),
         file("FileUploaded"),
         file("FileDownloadStarted"),
         file("FileTransferCancelled", R"({"guid": "g", "party": 1})"),
         file("FileTransferFinished"),
         access("Started", R"({"initiator": {"party": 0}})"),
         access("Ended", R"({"initiator": {"party": 1}})"),
         access("Paused"),
         access("Resumed"),
         command("StartSystemInfoPolling"),
         command("StopSystemInfoPolling"),
         command("ServiceModeRequest", R"({"username": "a", "password": "b"})"),
         command("UserCredentialRequest"),
         command("UnattendedInstallRequest", R"({"download_url": "u", "additional_cmd_args": "-a"})"),
         command("StartRemoteView"),
         command("EndRemoteView"),
         command("StartRemoteControl"),
         command("EndRemoteControl"),
         command("SetClipboardText", R"({"text": "t", "force_paste": true})"),
         command("CheckVDKV4StoredCredentials", R"({"credential": "c"})"),
         command("InjectVDKV4Credentials"),
         command("SetBlankScreen", R"({"blank": true})"),
         command("RemoteControlPermissionRequest", R"({"technician_name": "Anna"})"),
         command("ToggleWallpaper", R"({"show_wallpaper": true})"),
         browse("BrowseFolder", R"({"path": "/"})"),
         browse("RequestFile", R"({"path": "/a"})"),
         browse("RequestPermission")});
    return all;
}

} // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    return examples().mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The session outlives the run, so that a series of inputs can lead it into states that one
    // message can't reach. A failure may therefore depend on the inputs before it.
    static std::optional<testsession::TestSession> session;
    // It grows only in runs that find a living session, since the condition below stops earlier in
    // the others. Every 2000th such run starts afresh.
    static int received = 0;
    // A session may end, and remembers all that was said in it.
    if (!session || session->end || ++received % 2000 == 0) {
        session.reset();
        session.emplace();
        session->connect();
    }
    // The bytes go in as they are, whether or not they still form a message.
    session->receive({data, data + size});
    // The session's time moves on in each run, so that what waits for a later moment is not put
    // off for ever.
    session->advance(1000);
    // These records of what the session sent would otherwise grow from run to run, as long as the
    // session lives.
    session->links.toUi.clear();
    session->link->sent.clear();
    return 0;
}
