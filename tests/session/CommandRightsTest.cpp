// Each of the technician's commands, against a customer who does not want it.

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "session/UiController.h"

using namespace consent;
using namespace servicemessages;
using namespace testsession;
using namespace SolvaneProtocol;
namespace files = SolvaneProtocol::FileTransfer::FileBrowserCommands;

namespace {

// Writes down whatever a command leads to.
struct Witness final : ISessionControllerClient {
    explicit Witness(ISessionController& session) : session(session) { session.addObserver(this); }
    ~Witness() override { session.removeObserver(this); }

    void onSessionControllerFileBrowserPermissionRequest() override { seen += "question "; }
    void onSessionControllerOpenWebsite(const std::string&, const std::string&) override { seen += "page "; }
    void onSessionControllerSetClipboardText(const std::string&, bool) override { seen += "clipboard "; }
    void onSessionControllerRebootRequest(int) override { seen += "restart "; }
    void onSessionControllerServiceModeRequest(const std::string&, const std::string&) override {
        seen += "elevation ";
    }
    void onSessionControllerUnattendedInstallRequest(const std::string&, const std::string&) override {
        seen += "agent ";
    }
    void onSessionControllerToggleWallpaper(bool isShown) override {
        seen += isShown ? "wallpaper " : "no-wallpaper ";
    }
    void onSessionControllerInjectV4Credentials() override { seen += "sign-in "; }
    void onSessionControllerStartScreenBlanking() override { seen += "blank "; }

    ISessionController& session;
    std::string seen;
};

// All that there are: who adds one without a right finds it here.
std::string tryEverything(TestSession& test) {
    Witness witness(*test.session);
    test.fileManager.calls.clear();
    test.fileManager.files.clear();
    const auto send = [&](auto create) {
        Builder builder;
        test.receive(create(builder));
    };
    send([](auto& builder) { return finish(builder, CreateRebootRequest(builder, RebootMode::Forced)); });
    send([](auto& builder) { return finish(builder, CreateOpenWebsite(builder)); });
    for (const auto type : commands::EnumValuesCustomerCommand()) {
        if (type == commands::CustomerCommand::NONE ||
            type == commands::CustomerCommand::RemoteControlPermissionRequest)
            continue;
        send([type](auto& builder) {
            // Without its fields, one table is as good as any other.
            const auto table = type == commands::CustomerCommand::SetBlankScreen
                                   ? commands::CreateSetBlankScreen(builder, true).Union()
                                   : commands::CreateInjectVDKV4Credentials(builder).Union();
            return finish(builder, commands::CreateCustomerCommandPayload(builder, type, table));
        });
    }
    for (const auto type : files::EnumValuesFileBrowserCommand()) {
        if (type == files::FileBrowserCommand::NONE) continue;
        send([type](auto& builder) {
            const auto table = files::CreateRequestPermission(builder).Union();
            return finish(builder, files::CreateFileBrowserCommandPayload(builder, type, table));
        });
    }
    if (!test.fileManager.files.empty()) witness.seen += "file ";
    return witness.seen;
}

} // namespace

TEST_CASE("No command does anything against the customer's word, and every one does its work with it") {
    const std::string all =
        "restart page elevation agent clipboard sign-in blank no-wallpaper question file ";
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.rights->set(Obstacle::FilesNotAllowed, false);
    CHECK(tryEverything(test) == all);

    test.session->fileBrowserPermissionResponse(false);
    test.settle();
    const auto no = GENERATE(No::Asked, No::Declined, No::Paused, No::Ended);
    INFO(static_cast<int>(no));
    test.rights->say(no);
    for (const auto right :
         {Right::SeeScreen, Right::Control, Right::ChangeComputer, Right::ReadFiles, Right::GetClipboard})
        CHECK_FALSE(test.rights->may(right));
    CHECK(tryEverything(test) == "");
    // Nor in the next process, which has heard of it from nobody.
    test.startProcess();
    test.connect();
    if (no == No::Ended) return;
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(tryEverything(test) == "");
    test.rights->takeBack(no);
    CHECK(test.rights->may(Right::Control));
    CHECK(test.rights->may(Right::ReadFiles));
}

TEST_CASE(
    "Who has been asked and has not answered has not said yes, whoever picks the session up meanwhile") {
    TestSession test;
    test.connect();
    test.receive(accepted({}));
    auto windows = std::make_unique<UiController>(test.links, *test.session, *test.rights);
    Builder question;
    test.receive(command(question, commands::CreateRemoteControlPermissionRequest(question)));
    test.receive(pickedUp("1", 1).live());
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    windows = nullptr;
    test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK_FALSE(test.rights->may(Right::SeeScreen));

    // The windows are asked again, and what is answered then counts.
    windows = std::make_unique<UiController>(test.links, *test.session, *test.rights);
    test.links.toUi.clear();
    test.session->sendChatHistory();
    test.settle();
    REQUIRE(test.count<RemoteControlPermissionRequest>() == 1);
    SECTION("yes") {
        test.session->remoteControlPermissionAnswer(false, false);
        CHECK(test.rights->may(Right::SeeScreen));
    }
    SECTION("nobody is there") {
        test.session->remoteControlPermissionAnswer(false, true);
        CHECK(test.rights->may(Right::SeeScreen));
    }
    SECTION("no") {
        test.session->remoteControlPermissionAnswer(true, false);
        CHECK_FALSE(test.rights->may(Right::SeeScreen));
    }
}
