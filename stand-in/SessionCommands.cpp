#include "Command.h"

namespace {

Session& takeSession(Service& service, std::string_view& arguments) {
    return service.sessions.find(toNumber(takeWord(arguments), 1, 1'000'000));
}

bool isOn(std::string_view argument) {
    if (argument != "on" && argument != "off") throw Refused("say \"on\" or \"off\"");
    return argument == "on";
}

std::string open(Service& service, std::string_view pin, Yield) {
    const auto& session = service.sessions.open(std::string(pin)).facts();
    return "session " + std::to_string(session.number) + "\nPIN " + session.pin + "\nID " + session.id + '\n';
}

std::string installAgent(Service& service, std::string_view arguments, Yield) {
    const auto home = "https://127.0.0.1:" + std::to_string(service.listener.port());
    auto& session = takeSession(service, arguments);
    session.command("UnattendedInstallRequest",
                    {{"download_url", home + packagePath},
                     {"additional_cmd_args",
                      "-settings " + home + "/unattendedSettings?code=" + service.devices.invite("1001")}});
    return session.description() + '\n';
}

std::string list(Service& service, std::string_view, Yield) {
    std::string text;
    for (const auto& session : service.sessions.all())
        text += session->description() + ", PIN " + session->facts().pin + '\n';
    return text;
}

std::string showStatuses(Service& service, std::string_view arguments, Yield) {
    std::string text;
    for (const auto& [kind, status] : takeSession(service, arguments).statuses()) text += status + '\n';
    return text;
}

// A command that calls a function of a session, and returns the state of the session after it.
template <void (*act)(Session&, std::string_view arguments)>
std::string in(Service& service, std::string_view arguments, Yield) {
    auto& session = takeSession(service, arguments);
    act(session, arguments);
    return session.description() + '\n';
}

void ask(Session& session, std::string_view name) {
    session.ask(nameIn(name));
}
void pickUp(Session& session, std::string_view name) {
    session.pickUp(nameIn(name));
}
void chat(Session& session, std::string_view text) {
    session.chat(text);
}
void hold(Session& session, std::string_view) {
    session.hold();
}
void resume(Session& session, std::string_view) {
    session.resume();
}
void handOver(Session& session, std::string_view name) {
    if (name.empty()) throw Refused("the colleague's name is missing");
    session.handOver(name);
}
void end(Session& session, std::string_view) {
    session.end();
}

void cancelFile(Session& session, std::string_view guid) {
    session.cancelFile(std::string(guid));
}

void record(Session& session, std::string_view onOrOff) {
    session.happen(isOn(onOrOff) ? "RecordingStarted" : "RecordingStopped");
}
void shareClipboards(Session& session, std::string_view onOrOff) {
    session.happen("ClipboardSyncToggled", {{"enabled", isOn(onOrOff)}});
}
void setClipboard(Session& session, std::string_view text) {
    session.command("SetClipboardText", {{"text", text}});
}
void openWebsite(Session& session, std::string_view address) {
    session.send("OpenWebsite", {{"url", address}});
}

// The page sends these by itself. When the customer's computer has just left, they are dropped.
void signal(Session& session, std::string_view text) {
    if (session.hasCustomer()) session.send("MediaMessage", {{"message", text}});
}

void command(Session& session, std::string_view arguments) {
    const auto type = takeWord(arguments);
    session.command(type, Json::written(arguments.empty() ? "{}" : std::string(arguments)));
}
void happen(Session& session, std::string_view arguments) {
    const auto type = takeWord(arguments);
    session.happen(type, Json::written(std::string(arguments)));
}
void send(Session& session, std::string_view arguments) {
    const auto type = takeWord(arguments);
    session.send(type, Json::written(std::string(arguments)));
}

} // namespace

const std::vector<Command> sessionCommands = {
    {"open", "[PIN]", "open a support session, and tell its PIN", open},
    {"customers", "", "the support sessions", list, true},
    {"statuses", "SESSION", "what the client has said last of each thing, as JSON", showStatuses, true},
    {"ask", "SESSION [NAME]", "ask the customer for remote control", in<ask>},
    {"pick-up", "SESSION [NAME]", "begin to help", in<pickUp>},
    {"chat", "SESSION TEXT", "write to the customer", in<chat>},
    {"clipboard", "SESSION TEXT", "put a text into the customer's clipboard", in<setClipboard>},
    {"clipboards", "SESSION on|off", "tell the client to say what the customer copies", in<shareClipboards>},
    {"website", "SESSION ADDRESS", "open a web page at the customer's", in<openWebsite>},
    {"cancel-file", "SESSION ID", "stop a file on its way, in either direction", in<cancelFile>},
    {"record", "SESSION on|off", "say that the session is recorded, or no longer", in<record>},
    {"install-agent", "SESSION", "ask for access to the computer while nobody is there", installAgent},
    {"hold", "SESSION", "put the session on hold", in<hold>},
    {"resume", "SESSION", "and come back", in<resume>},
    {"hand-over", "SESSION NAME", "give the session to a colleague", in<handOver>},
    {"end", "SESSION", "end the session", in<end>},
    {"happen", "SESSION EVENT JSON", "any event, in the names of src/session/protocol/backend.fbs",
     in<happen>},
    {"command", "SESSION COMMAND JSON",
     "any command for the customer's computer, such as ServiceModeRequest {}", in<command>},
    {"signal", "SESSION TEXT", "how the page and the client find the way for the picture", in<signal>},
    {"say", "SESSION MESSAGE JSON", "any other message to the client", in<send>},
};
