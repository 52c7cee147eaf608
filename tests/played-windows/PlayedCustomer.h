#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>

#include "common/logging/Logger.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"
#include "played-windows/Spectator.h"
#include "ui/Outbox.h"

namespace solvane::ui {

// The least customer. Over a local socket called "customer" it tells what a person would see, a line each:
//
//     connection lost        system SessionRecording        chat Anna: How can I help?
//     question RemoteControl Anna             file New report.pdf
//
// and does what a person would do: "look" (at everything so far), "say TEXT", "allow", "decline",
// "password USER PASSWORD", "pause", "resume", "copy TEXT", "close", "send PATH", and with the file that came
// last: "take PATH", "cancel"; "save NAME PATH" takes any. With "tell JSON" the windows say to the service
// what real ones would not. Nothing of it reaches a log.
class PlayedCustomer final : private interprocess::IIpcControllerClient {
public:
    // All but the parameters must outlive the object.
    PlayedCustomer(interprocess::IIpcController& ipcController, IQtSocketPlugin& platform,
                   common::ITaskQueue& queue, const common::IParams& params);
    ~PlayedCustomer() override;

private:
    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientMessageReceived(const helper::ApplicationType& from, const std::string& json) override;

    void addMessages();
    void see(const std::string& line) { _spectator.see(line); }
    void seeFile(const common::FileTransferInfo& file);
    void ask(const std::string& question, interprocess::ipcmessages::IpcMessage yes,
             interprocess::ipcmessages::IpcMessage no);
    void act(const std::string& verb, const std::string& rest);
    void answer(const std::string& verb, const std::string& rest);
    void share(bool isYes);
    void tellMainProcess(const interprocess::ipcmessages::IpcMessage& message);

    struct Question {
        std::string text;
        interprocess::ipcmessages::IpcMessage yes;
        interprocess::ipcmessages::IpcMessage no;
    };

    common::Logger _logger{"PlayedCustomer"};
    interprocess::IIpcController& _ipcController;
    interprocess::IpcMessageHandlers _messages;
    std::unordered_set<std::string> _messageIds;
    Outbox _outbox;
    std::map<std::string, common::FileTransferInfo> _files;
    std::string _lastFile;
    std::optional<Question> _question;
    bool _isClipboardShared = false;
    Spectator _spectator;
};

} // namespace solvane::ui
