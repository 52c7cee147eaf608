#pragma once

#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "session/ISessionController.h"
#include "session/Worker.h"

namespace solvane::service {

// Has the technician's input rest while the customer has any question in front of them, also one that the
// windows ask by themselves, or that a process before this one has asked. Only the windows know. So it rests
// from the start until they have spoken, however busy they are, or until there are none.
//
// Lives on the main thread.
class QuestionWatch final : private interprocess::IIpcControllerClient {
public:
    // They must outlive the object.
    QuestionWatch(interprocess::IIpcController& ipcController, ISessionController& session,
                  common::ITaskScheduler& scheduler);
    ~QuestionWatch() override;

    // As the windows say.
    void setOpen(bool areOpen);

private:
    // IIpcControllerClient
    void onIpcClientConnected(const std::string& name) override;
    void onIpcClientDisconnected(const std::string& name) override;

    void look();
    void onSeen(bool areThere);

    interprocess::IIpcController& _ipcController;
    ISessionController& _session;
    bool _areLinked = false;
    Worker _worker;
};

} // namespace solvane::service
