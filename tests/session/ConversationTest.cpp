// What the servers hear of the customer, message by message, in the usual orders and in the rare ones.

#include <algorithm>
#include <map>

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "session/UiController.h"

using namespace servicemessages;
using namespace testsession;
using namespace SolvaneProtocol;

namespace {

class Conversation final : TestSession {
public:
    Conversation() : _windows(links, *session, *rights, way) {
        connect();
        receive(accepted({}));
        link->sent.clear();
    }

    // Returns what it leads to.
    std::string after(const std::string& step) {
        _heard.clear();
        _steps.at(step)();
        settle();
        for (const auto& message : std::exchange(link->sent, {})) _heard += nameOf(message) + ' ';
        if (!_heard.empty()) _heard.pop_back();
        return _heard;
    }

private:
    static std::string nameOf(const Bytes& bytes) {
        const auto* const message = flatbuffers::GetRoot<ClientMessage>(bytes.data());
        if (const auto* const event = message->payload_as_CustomerSessionEventPayload()) {
            const auto* const share = event->event_as_CustomerScreenShareCommand();
            return share ? EnumNameScreenShareCommand(share->command_type())
                         : EnumNameCustomerSessionEvent(event->event_type());
        }
        if (const auto* const response = message->payload_as_FileBrowserResponsePayload())
            return std::string("files") +
                   EnumNameFileBrowserPermissionState(response->response_as_FileBrowserPermission()->state());
        const auto* const status = message->payload_as_CustomerStatusPayload();
        if (!status) return EnumNameClientPayload(message->payload_type());
        if (const auto* const answer = status->status_as_RemoteControlPermissionResponse())
            return EnumNamePermissionResponse(answer->response());
        if (const auto* const screen = status->status_as_LoginScreenEvent())
            return EnumNameLoginScreenChange(screen->event());
        if (const auto* const control = status->status_as_RemoteControlState()) {
            const auto* const pause = control->state_as_RemoteControlPaused();
            return pause ? EnumNameRemoteControlPauseReason(pause->reason()) : "Running";
        }
        return EnumNameCustomerStatus(status->status_type());
    }

    void onSessionControllerRebootRequest(int) override { _heard += "(restart) "; }
    void onSessionControllerMediaMessage(const std::string&) override { _heard += "(signal) "; }

    void happens(const Event& event) {
        _history.push_back(event);
        link->delegate()->onMessage(event.live());
    }
    std::string nextId() const { return std::to_string(_history.size() + 1); }
    template <typename Create>
    void say(Create create) {
        Builder builder;
        link->delegate()->onMessage(finish(builder, create(builder)));
    }
    void restart() {
        say([](Builder& builder) { return CreateRebootRequest(builder, RebootMode::Normal); });
    }
    void click(const IpcMessage& message) {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                     helper::ApplicationType::AttendedUi, persistence::json_serialize(message));
    }
    template <typename Request, typename Response>
    void answer(bool isNo) {
        for (auto i = links.toUi.rbegin(); i != links.toUi.rend(); ++i)
            if (const auto* const question = std::get_if<Request>(&*i))
                return click(Response{isNo, false, question->questionId});
        FAIL("Nobody has been asked");
    }
    void answerControl(bool isNo) {
        answer<RemoteControlPermissionRequest, interprocess::ipcmessages::RemoteControlPermissionResponse>(
            isNo);
        // The windows go on with the question about the files.
        const bool isNextOpen = std::any_of(links.toUi.begin(), links.toUi.end(), [](const auto& message) {
            return std::holds_alternative<FileBrowserPermissionRequest>(message);
        });
        rights->set(consent::Obstacle::QuestionOpen, isNextOpen);
    }
    void answerFiles(bool isNo) {
        answer<FileBrowserPermissionRequest, FileBrowserPermissionResponse>(isNo);
        rights->set(consent::Obstacle::QuestionOpen, false);
        links.toUi.clear();
    }
    static void change(common::SessionChangeEvent change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    }

    const std::map<std::string, std::function<void()>> _steps{
        {"ask",
         [this] {
             Builder builder;
             link->delegate()->onMessage(command(builder, commands::CreateRemoteControlPermissionRequest(
                                                              builder, builder.CreateString("Anna"))));
         }},
        {"yes", [this] { answerControl(false); }},
        {"no", [this] { answerControl(true); }},
        {"pick up", [this] { happens(pickedUp(nextId(), 1)); }},
        {"hold", [this] { happens(hold(nextId(), 1)); }},
        {"return", [this] { happens(back(nextId(), 1)); }},
        {"end", [this] { happens(ended(nextId(), 1, events::EndReason::TechnicianEndedTheSession)); }},
        {"pause", [this] { click(ScreenShare{ScreenShareState::CustomerPaused}); }},
        {"resume", [this] { click(ScreenShare{ScreenShareState::CustomerResumed}); }},
        {"ask for files",
         [this] {
             namespace files = FileTransfer::FileBrowserCommands;
             say([](Builder& builder) {
                 return files::CreateFileBrowserCommandPayload(
                     builder, files::FileBrowserCommand::RequestPermission,
                     files::CreateRequestPermission(builder).Union());
             });
         }},
        {"files yes", [this] { answerFiles(false); }},
        {"files no", [this] { answerFiles(true); }},
        {"offer",
         [this] {
             say([](Builder& builder) {
                 return CreateMediaMessage(builder, builder.CreateString(R"({"type":"offer"})"));
             });
         }},
        {"answer the offer", [this] { session->sendMediaMessage(R"({"type":"answer"})"); }},
        {"restart", [this] { restart(); }},
        {"pick up and restart",
         [this] {
             happens(pickedUp(nextId(), 1));
             restart();
         }},
        {"crash the windows", [this] { rights->set(consent::Obstacle::QuestionOpen, true); }},
        {"open new windows", [this] { rights->set(consent::Obstacle::QuestionOpen, false); }},
        {"lock", [] { change(common::SessionChangeEvent::Locked); }},
        {"unlock", [] { change(common::SessionChangeEvent::Unlocked); }},
        {"lose the link",
         [this] {
             disconnect();
             connect();
             receive(accepted(_history));
         }},
    };
    std::vector<Event> _history;
    std::string _heard;
    UiController _windows;
};

} // namespace

TEST_CASE("The servers hear what they wait for, each time, and nothing else") {
    using Steps = std::vector<std::pair<std::string, std::string>>;
    const auto steps = GENERATE(values<Steps>({
        {{"ask", ""}, {"yes", "Accepted"}, {"pick up", ""}, {"end", "CustomerEndedSession"}},
        // The customer has had the last word before the technician comes.
        {{"ask", ""}, {"no", "Denied"}, {"ask", ""}, {"no", "Denied"}, {"ask", ""}, {"yes", "Accepted"}},
        {{"pick up", ""},
         {"pause", "PauseScreenShare"},
         {"hold", ""},
         {"ask", ""},
         {"yes", "Accepted ResumeScreenShare"},
         {"return", ""}},
        {{"ask", ""}, {"no", "Denied"}, {"pick up", "PauseScreenShare"}, {"resume", "ResumeScreenShare"}},
        {{"ask", ""}, {"no", "Denied"}, {"resume", "Accepted"}, {"pause", "PauseScreenShare"}},
        {{"pick up", ""},
         {"pause", "PauseScreenShare"},
         {"hold", ""},
         {"ask", ""},
         {"no", "Denied"},
         {"ask", ""},
         {"yes", "Accepted ResumeScreenShare"}},
        // The technician does not wait for the answer.
        {{"ask", ""}, {"pick up", "PermissionQuestion"}, {"yes", "Running"}},
        {{"pick up", ""},
         {"hold", ""},
         {"ask", ""},
         {"return", "PermissionQuestion"},
         {"yes", "Accepted Running"}},
        {{"pick up", ""}, {"ask", ""}, {"pause", "PauseScreenShare"}, {"resume", "ResumeScreenShare"}},
        {{"pick up", ""},
         {"ask for files", "filesAsking PermissionQuestion"},
         {"files no", "Running filesDeclined"},
         {"ask for files", "filesAsking PermissionQuestion"},
         {"files yes", "Running filesGranted"},
         {"pause", "PauseScreenShare"},
         {"ask for files", "filesAsking PermissionQuestion"},
         {"files no", "Running filesDeclined"}},
        // Mouse and keys rest until the last question has gone, and while the windows are away.
        {{"ask", ""},
         {"pick up", "PermissionQuestion"},
         {"ask for files", "filesAsking"},
         {"yes", ""},
         {"files no", "Running filesDeclined"}},
        {{"pick up", ""}, {"crash the windows", "PermissionQuestion"}, {"open new windows", "Running"}},
        {{"lock", "Locked"}, {"ask", "NoUser"}, {"pick up", "Locked"}, {"unlock", "Unlocked"}},
        {{"offer", "(signal)"},
         {"answer the offer", "MediaSessionMessage"},
         {"pick up", ""},
         {"offer", "(signal)"}},
        {{"pick up", ""}, {"hold", ""}, {"offer", "(signal)"}, {"return", ""}},
        {{"pick up and restart", "(restart)"}, {"restart", "(restart)"}, {"restart", "(restart)"}},
        {{"pick up", ""},
         {"pause", "PauseScreenShare"},
         {"lose the link", "ConnectToSession PauseScreenShare"}},
    }));
    Conversation conversation;
    std::string course;
    for (const auto& [step, expected] : steps) {
        course += step + ", ";
        INFO(course);
        CHECK(conversation.after(step) == expected);
    }
}
