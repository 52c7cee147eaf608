/*
 * Checks when the controller withdraws an open question about remote control. The test acts as the
 * processes at the other end: it notifies the listeners of a stub link, and the controller answers
 * by calls to a stub window provider. One flag there holds the state that is checked: a request
 * raises it and a withdrawal clears it. What matters is the kind of process that connects.
 */
#include "ui/UiController.h"

#include <catch2/catch.hpp>

#include "common/params/ComputerParams.h"
#include "support/ManualTaskQueue.h"

using helper::ApplicationType;
using namespace interprocess::ipcmessages;

namespace {

struct Links : interprocess::IIpcController {
    bool start() override { return true; }
    bool send(const ApplicationType&, const std::string&) override { return true; }
    void connectToService(const std::string&) override {}
    void disconnectApplication(const ApplicationType&, bool) override {}
    bool sendSync(const ApplicationType&, const std::string&) override { return true; }
    void disable() override {}
};

struct Windows final : IAppletUiProvider {
    void setCloseable(Closeable*) override {}
    void setTitle(const std::string&) override {}
    void showProxyCredentialsDialog(
        const std::wstring&, const std::string&,
        std::function<void(bool, const std::wstring&, const std::wstring&)>) override {}
    void showUnattendedPermissionDialog(const std::string&, std::function<void(bool, bool)>) override {}
    void showRemoteControlPermissionDialog(const std::string&, bool,
                                           std::function<void(bool, bool)>) override {
        isAsking = true;
    }
    void showFileBrowserPermissionDialog(const std::string&, std::function<void(bool, bool)>) override {}
    void showEndSessionConfirmationDialog(std::function<void(bool)>) override {}
    void setQuestionsHandler(std::function<void(bool)>) override {}
    void withdrawQuestions() override { isAsking = false; }
    void withdrawProxyQuestion() override {}
    void openUrl(const std::string&) override {}
    void setClipboardHandler(std::function<void()>) override {}
    void showAccess(const TechnicianAccess&) override {}
    void setPauseHandler(std::function<void(bool)>) override {}
    void showMonitors(const DisplayChanged&) override {}
    IChatWindow* getChatWindow() override { return nullptr; }

    // Follows the question about remote control alone; the other dialogs leave it as it is, so a
    // test about them would need flags of its own.
    bool isAsking = false;
};

} // namespace

TEST_CASE(
    "A question stays when the agent's own link comes after its session's, and goes with a new session "
    "process") {
    using Client = interprocess::IIpcControllerClient;
    // Declared before the controller, like the windows, the queue and the params, so that they are
    // destroyed only after it.
    Links links;
    Windows windows;
    ManualTaskQueue queue;
    const common::ComputerParams params;
    solvane::ui::UiController controller(windows, links, queue, params);
    const auto connect = [&](ApplicationType kind) {
        links.notify(&Client::onIpcClientConnected, std::string(helper::toString(kind)));
    };

    // The first one hears that nothing is open.
    windows.isAsking = true;
    // The flag was raised by hand, so the check below proves a call of withdrawQuestions and not
    // just the initial false.
    connect(ApplicationType::Attended);
    CHECK_FALSE(windows.isAsking);
    links.notify(&Client::onIpcClientMessageReceived, ApplicationType::Attended,
                 persistence::json_serialize(RemoteControlPermissionRequest{"Alex", "1"}));
    // The question came over the Attended link, so a connection of the other kind must not touch
    // it.
    connect(ApplicationType::Unattended);
    CHECK(windows.isAsking);
    // The same kind a second time means a new session process, and the former one's question goes.
    connect(ApplicationType::Attended);
    CHECK_FALSE(windows.isAsking);
}
