#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "common/params/ComputerParams.h"
#include "network/proxy/NetworkConnectivity.h"
#include "session/ServiceMessages.h"
#include "session/SessionController.h"
#include "support/ManualTaskQueue.h"
#include "support/TestMachine.h"

namespace testsession {

using namespace solvane::service;
using namespace interprocess::ipcmessages;
using servicemessages::Bytes;
using SolvaneProtocol::ClientPayload;
using StopType = common::AttendedStopReasonType;

// The link, with the test at its other end.
struct FakeLink final : common::IConnectionController {
    void start(const std::string& url) override { calls.push_back("start " + url); }
    void stop() override { calls.push_back("stop"); }
    void restart() override { calls.push_back("restart"); }
    void sendMessage(const common::Bytes& message, Completion completion) override {
        if (isOpen) sent.push_back(message);
        if (completion) completion(isOpen);
    }
    void setProxyCredentials(const std::string&, const std::wstring&, const std::wstring&) override {
        calls.push_back("credentials");
    }
    void setHeader(const std::string&, const std::string&) override {}
    void resetBackoff() override { isBackoffReset = true; }
    void setSecondaryAndFallbackUrls(const std::string&, const std::string&) override {}
    void requestStart(std::int32_t seconds) override {
        calls.push_back("start after " + std::to_string(seconds) + " s");
    }

    bool isOpen = false;
    std::vector<std::string> calls;
    bool isBackoffReset = false;
    std::vector<common::Bytes> sent;
};

struct FakeLinks : interprocess::IIpcController {
    bool start() override { return true; }
    bool send(const helper::ApplicationType& to, const std::string& json) override {
        if (to != helper::ApplicationType::AttendedUi) return true;
        toUi.push_back(*persistence::json_deserialize(json));
        return true;
    }
    void connectToService(const std::string&) override {}
    void disconnectApplication(const helper::ApplicationType&, bool) override {}
    bool sendSync(const helper::ApplicationType& to, const std::string& json) override {
        return hasUi && send(to, json);
    }
    void disable() override {}

    bool hasUi = true;
    std::vector<IpcMessage> toUi;
};

// Moves no byte: the test says what comes of a transfer.
struct FakeFileManager final : IFileManager {
    void getFolderContent(const std::filesystem::path& path, ListedHandler onListed) override {
        onListed({path.string(), {{"notes.txt", 5, 6, false}}, common::FMFolderContent::Result::Listed});
    }
    void prepareFileTransfer(const std::filesystem::path& path, TransferType type,
                             PreparedHandler onPrepared) override {
        FileTransferInfo info;
        info.guid = "own-" + std::to_string(files.size() + 1);
        info.path = path.string();
        info.name = path.filename().string();
        info.size = 5000;
        info.transferType = type;
        info.status = FileTransferInfo::Status::New;
        info.problem = problem;
        files[info.guid] = info;
        onPrepared(info);
    }
    void uploadFile(const FileTransferInfo& file, EndHandler onEnd, ProgressHandler) override {
        calls.push_back("upload " + file.guid);
        ends[file.guid] = std::move(onEnd);
    }
    void downloadFile(const FileTransferInfo& file, const Place& place, EndHandler onEnd,
                      ProgressHandler) override {
        calls.push_back("download " + file.guid + " to " + place.path);
        ends[file.guid] = std::move(onEnd);
    }
    void stopTransfer(const std::string& guid) override {
        if (ends.erase(guid)) calls.push_back("stop " + guid);
    }

    void end(const std::string& guid, common::FileProblem problem = {}) {
        ends.extract(guid).mapped()(problem, "/home/anna/saved.txt");
    }

    // What is wrong with the next file that is prepared.
    common::FileProblem problem{};
    std::map<std::string, FileTransferInfo> files;
    std::map<std::string, EndHandler> ends;
    std::vector<std::string> calls;
};

// A session on a machine of its own, in which the test plays the servers, the customer's windows and the
// clock.
class TestSession : private ISessionControllerClient {
public:
    explicit TestSession(SessionHost host = SessionHost::Own) : params(values, host) {
        params.setSessionId("4711");
        params.setWebsocketUrl("wss://127.0.0.1:9");
        startProcess();
    }

    // Another process goes on with what the former one has left.
    void startProcess() {
        session = nullptr;
        rights.emplace(*safeStore, params.hasCustomer(), [this] { return word(); });
        // Somebody sits there, with windows in which nothing is asked.
        rights->setCustomer(customer);
        rights->set(consent::Obstacle::NoWindows, false);
        rights->set(consent::Obstacle::QuestionOpen, false);
        link = new FakeLink;
        session = std::make_unique<SessionController>(
            scheduler, std::unique_ptr<common::IConnectionController>(link), params, *rights, *safeStore,
            *safeStore, links, fileManager);
        session->addObserver(this);
        session->startSession();
        // The windows are there.
        session->sendChatHistory();
        settle();
    }

    // What the customer has clicked in the windows.
    consent::CustomersWord word() const {
        const auto folder = machine.folder() / "windows";
        std::filesystem::create_directory(folder);
        return consent::CustomersWord(folder);
    }
    // Whether a technician may help, and see the files.
    void answer(bool isYes) {
        word().answer(isYes);
        session->remoteControlAnswered(!isYes, false);
        rights->answer(isYes);
        settle();
    }
    void answerFiles(bool isYes) {
        session->filesAnswered(isYes);
        settle();
    }

    void settle() { scheduler.queue->settle(); }
    void advance(std::int64_t milliseconds) { scheduler.queue->advance(milliseconds); }

    void connect() {
        link->isOpen = true;
        link->delegate()->onConnected({}, 0, {}, {});
        settle();
    }
    void disconnect(bool willReconnect = true) {
        link->isOpen = false;
        link->delegate()->onDisconnected(willReconnect);
        settle();
    }
    void receive(const Bytes& message) {
        link->delegate()->onMessage(message);
        settle();
    }
    void customerWrites(const std::string& text, const std::string& id = {}) {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                     helper::ApplicationType::AttendedUi,
                     persistence::json_serialize(ChatMessage{0, id, {}, {text}, true, false}));
        settle();
    }

    // The texts of what the servers have got of the customer's chat.
    std::vector<std::string> sentChat() const {
        std::vector<std::string> texts;
        for (const auto& bytes : link->sent) {
            const auto* message = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(bytes.data());
            const auto* event = message->payload_as_CustomerSessionEventPayload();
            const auto* chat = event ? event->event_as_ChatMessage() : nullptr;
            if (chat) texts.push_back(chat->text()->str());
        }
        return texts;
    }
    std::vector<std::string> shownChat() const {
        std::vector<std::string> texts;
        for (const auto& message : links.toUi) {
            if (const auto* chat = std::get_if<ChatMessage>(&message)) texts.push_back(chat->message.value);
        }
        return texts;
    }
    template <typename Message>
    std::size_t count() const {
        return std::count_if(links.toUi.begin(), links.toUi.end(),
                             [](const auto& message) { return std::holds_alternative<Message>(message); });
    }
    std::size_t countSent(ClientPayload type) const {
        return std::count_if(link->sent.begin(), link->sent.end(), [type](const auto& bytes) {
            return flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(bytes.data())->payload_type() == type;
        });
    }

    // What the servers have got since the last call as answers to its question for remote control, as
    // numbers.
    std::string takeAnswers() const {
        std::string answers;
        for (const auto& bytes : std::exchange(link->sent, {})) {
            const auto* message = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(bytes.data());
            const auto* status = message->payload_as_CustomerStatusPayload();
            const auto* answer = status ? status->status_as_RemoteControlPermissionResponse() : nullptr;
            if (answer) answers += std::to_string(static_cast<int>(answer->response()));
        }
        return answers;
    }

    // Who sits there when a process starts.
    std::string customer = "Paula";
    const TestMachine machine;
    common::ComputerParams values;
    SessionParams params;
    std::optional<consent::TechnicianRights> rights;
    ManualScheduler scheduler;
    FakeLinks links;
    FakeLink* link = nullptr;
    FakeFileManager fileManager;
    const std::shared_ptr<network::INetworkConnectivity> way =
        std::make_shared<network::NetworkConnectivity>();
    std::unique_ptr<common::ISafeStore> safeStore = common::createSafeStore(values);
    std::unique_ptr<SessionController> session;
    std::string course;
    std::optional<StopType> end;

private:
    void onSessionControllerPickedUp() override { course += "picked up, "; }
    void onSessionControllerHold() override { course += "on hold, "; }
    void onSessionControllerDone(const common::AttendedStopReason& reason) override { end = reason.type; }
};

} // namespace testsession
