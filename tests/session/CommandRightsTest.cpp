// Each of the technician's commands, against a customer who does not want it.

#include <chrono>
#include <set>
#include <thread>

#include <catch2/catch.hpp>

#include "common/events/SessionChangeEvent.h"
#include "session/CustomersWindows.h"
#include "session/SystemInfo.h"
#include "session/TestSession.h"
#include "session/UiController.h"
#include "support/LogLines.h"

using namespace consent;
using namespace servicemessages;
using namespace testsession;
using namespace SolvaneProtocol;
namespace files = SolvaneProtocol::FileTransfer::FileBrowserCommands;

namespace {

// Writes down whatever a command leads to.
struct Witness final : ISessionControllerClient {
    explicit Witness(TestSession& test) : test(test) { test.session->addObserver(this); }
    ~Witness() override { test.session->removeObserver(this); }

    void onSessionControllerFileBrowserPermissionRequest() override {
        seen += "question ";
        test.rights->set(Obstacle::QuestionOpen, true);
    }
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

    TestSession& test;
    std::string seen;
};

std::string tryEverything(TestSession& test) {
    Witness witness(test);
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
            // All tables without fields have the same bytes, so this one stands for each command.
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
    // What each command leads to, in the order of the protocol.
    const std::string all =
        "restart page elevation agent clipboard sign-in blank no-wallpaper question file ";
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.session->requestFileBrowserPermission();
    test.settle();
    test.answerFiles(true);
    CHECK(tryEverything(test) == all);
    test.answerFiles(true);

    const auto no = GENERATE(Obstacle::Refused, Obstacle::Ended);
    INFO(static_cast<int>(no));
    test.word().add(no == Obstacle::Refused ? consent::No::Refused : consent::No::Ended);
    test.rights->set(no, true);
    for (const auto right : {Right::SeeScreen, Right::Control, Right::ReadFiles})
        CHECK_FALSE(test.rights->may(right));
    // The customer can always be asked, except after the session's end.
    const std::string questions = no == Obstacle::Ended ? "" : "agent question ";
    CHECK(tryEverything(test) == questions);
    // Nor in the next process, which has heard of it from nobody.
    test.startProcess();
    test.connect();
    if (no == Obstacle::Ended) return;
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(tryEverything(test) == questions);
    test.rights->set(Obstacle::QuestionOpen, false);
    test.answer(true);
    CHECK(test.rights->may(Right::Control));
    // The files need a yes of their own.
    CHECK_FALSE(test.rights->may(Right::ReadFiles));
}

TEST_CASE("Every technician's command needs a right, unless it is listed as free") {
    // "UserCredentialRequest" and the commands that start or end a view have no row: the client ignores them.
    const std::set<std::string> free{
        "Heartbeat", "ConnectToSessionAccepted", "ConnectToSessionRejected", "SessionEventPayload",
        "MediaMessage", "CustomerCommandPayload", "FileBrowserCommandPayload",
        //
        "RemoteControlPermissionRequest", "StartSystemInfoPolling", "StopSystemInfoPolling",
        "CheckVDKV4StoredCredentials", "UserCredentialRequest", "StartRemoteView", "EndRemoteView",
        "StartRemoteControl", "EndRemoteControl", "UnattendedInstallRequest", "RequestPermission"};
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.rights->set(Obstacle::Refused, true);
    const auto isRefused = [&](const std::string& name, auto create) {
        // The list has the names without their namespaces.
        if (name == "NONE" || free.count(name.substr(name.rfind('_') + 1))) return true;
        Builder builder;
        const auto message = create(builder);
        const LogLines log;
        test.receive(message);
        return !log.find("the customer does not allow it now").empty();
    };
    // All tables without fields have the same bytes, so this one stands for each command.
    const auto table = [](Builder& builder) {
        return commands::CreateInjectVDKV4Credentials(builder).Union();
    };
    for (const auto type : EnumValuesServerPayload()) {
        const std::string name = EnumNameServerPayload(type);
        INFO(name);
        CHECK(isRefused(name, [&](Builder& builder) {
            builder.Finish(CreateMessage(builder, type, table(builder)));
            return Bytes(builder.GetBufferPointer(), builder.GetBufferPointer() + builder.GetSize());
        }));
    }
    for (const auto type : commands::EnumValuesCustomerCommand()) {
        const std::string name = commands::EnumNameCustomerCommand(type);
        INFO(name);
        CHECK(isRefused(name, [&](Builder& builder) {
            return finish(builder, commands::CreateCustomerCommandPayload(builder, type, table(builder)));
        }));
    }
    for (const auto type : files::EnumValuesFileBrowserCommand()) {
        const std::string name = files::EnumNameFileBrowserCommand(type);
        INFO(name);
        CHECK(isRefused(name, [&](Builder& builder) {
            return finish(builder, files::CreateFileBrowserCommandPayload(builder, type, table(builder)));
        }));
    }
}

TEST_CASE(
    "Who has been asked and has not answered has not said yes, whoever picks the session up meanwhile") {
    TestSession test;
    test.connect();
    test.receive(accepted({}));
    auto windows = std::make_unique<UiController>(test.links, *test.session, *test.rights, test.way);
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
    windows = std::make_unique<UiController>(test.links, *test.session, *test.rights, test.way);
    test.links.toUi.clear();
    test.session->sendChatHistory();
    test.settle();
    REQUIRE(test.count<RemoteControlPermissionRequest>() == 1);
    const bool isYes = GENERATE(true, false);
    test.answer(isYes);
    CHECK(test.rights->may(Right::SeeScreen) == isYes);
}

TEST_CASE("A command that comes with a question and the pick-up does not run ahead of the answer") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    Witness witness(test);
    // The main thread has been busy: all of it waits.
    const auto arrives = [&](const Bytes& message) { test.link->delegate()->onMessage(message); };
    arrives(hold("2", 2).live());
    Builder question, restart;
    arrives(command(question,
                    commands::CreateRemoteControlPermissionRequest(question, question.CreateString("Eve"))));
    arrives(pickedUp("3", 3, "Eve").live());
    arrives(finish(restart, CreateRebootRequest(restart, RebootMode::Forced)));
    bool wasSeen = false;
    const auto listening =
        test.rights->onChange([&] { wasSeen = wasSeen || test.rights->may(Right::SeeScreen); });
    test.settle();
    CHECK(witness.seen == "");
    CHECK_FALSE(wasSeen);
    CHECK(test.rights->stands(Obstacle::Asked));
}

TEST_CASE("A pause holds that follows a resumption of which nobody has heard yet") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    const auto hear = [&](bool isYes) {
        test.rights->answer(isYes);
        return test.rights->may(Right::SeeScreen);
    };
    // While the main process hangs, the customer presses the button again and again.
    test.word().add(No::Refused);
    CHECK_FALSE(hear(false));
    CHECK_FALSE(hear(true));
    // It crashes before the last word.
    test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    test.word().takeBack(No::Refused);
    CHECK(hear(true));
}

TEST_CASE("What the windows have only written down counts as soon as they are gone") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CustomersWindows windows(*test.rights, *test.scheduler.queue);
    windows.onQuestions(false);
    const auto no = GENERATE(No::Refused, No::Ended);
    test.word().add(no);
    windows.onLinkChanged();
    CHECK(test.rights->isRefused());
    test.settle();
    CHECK((std::count(test.link->calls.begin(), test.link->calls.end(), "stop") > 0) == (no == No::Ended));
}

TEST_CASE("Who has come to see the screen may do no more, until the customer hears of more") {
    using SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType;
    TestSession test;
    const auto begins = [](RemoteAccessType type) {
        return remoteAccess("2", 2, remoteaccess::RemoteAccessEvent::Started, {}, type);
    };
    test.connect();
    test.receive(accepted({pickedUp("1", 1), begins(RemoteAccessType::RemoteView)}));
    CHECK(test.rights->may(Right::SeeScreen));
    CHECK_FALSE(test.rights->may(Right::Control));
    test.session->sendChatHistory();
    test.settle();
    const auto told = test.count<SystemMessage>();
    // The customer reads in the chat that the technician may control the computer now.
    test.receive(begins(RemoteAccessType::RemoteControl).live());
    CHECK(test.rights->may(Right::Control));
    test.advance(3000);
    REQUIRE(test.count<SystemMessage>() == told + 1);
    CHECK(std::get<SystemMessage>(test.links.toUi.back()).message ==
          common::SystemMessage::RemoteControlConnected);
    test.receive(begins(RemoteAccessType::RemoteView).live());
    CHECK_FALSE(test.rights->may(Right::Control));
}

TEST_CASE("Who comes to a technician at work reads nothing of what the former user has allowed") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.receive(remoteAccess("2", 2, remoteaccess::RemoteAccessEvent::Started, {},
                              SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType::RemoteControl)
                     .live());
    const auto reads = [&] {
        test.advance(3000);
        test.links.toUi.clear();
        test.session->sendChatHistory();
        test.settle();
        std::vector<common::SystemMessage> lines;
        for (const auto& message : test.links.toUi) {
            if (const auto* const line = std::get_if<SystemMessage>(&message)) lines.push_back(line->message);
        }
        return lines;
    };
    CHECK(reads().size() == 1);
    // Dora has paused it when she was there before.
    test.word().add(consent::No::Refused);
    test.rights->setCustomer("Dora");
    CHECK(reads() == std::vector{common::SystemMessage::ScreenSharingPaused});
}

TEST_CASE("The chat names a technician once the servers have told of them, and not before") {
    TestSession test;
    test.connect();
    test.receive(accepted({}));
    Builder builder;
    test.receive(command(
        builder, commands::CreateRemoteControlPermissionRequest(builder, builder.CreateString("Anna"))));
    test.receive(pickedUp("1", 1).live());
    test.links.toUi.clear();
    test.receive(remoteAccess("2", 2, remoteaccess::RemoteAccessEvent::Started, {},
                              SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType::RemoteControl)
                     .live());
    test.advance(3000);
    CHECK(test.count<SystemMessage>() == 0);
    test.answer(true);
    test.advance(3000);
    REQUIRE(test.count<SystemMessage>() == 1);
    CHECK(std::get<SystemMessage>(test.links.toUi.back()).message ==
          common::SystemMessage::RemoteControlConnected);
    // A later question only interrupts the technician, and the chat doesn't tell of it.
    test.rights->set(consent::Obstacle::QuestionOpen, true);
    test.advance(3000);
    test.rights->set(consent::Obstacle::QuestionOpen, false);
    test.advance(3000);
    CHECK(test.count<SystemMessage>() == 1);
}

TEST_CASE("Where somebody has a desktop, nobody works before the customer's windows are there") {
    TestSession test(GENERATE(SessionHost::Own, SessionHost::Agent));
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CustomersWindows windows(*test.rights, *test.scheduler.queue);
    const auto mayAfter = [&](common::SessionChangeEvent change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
        return test.rights->may(Right::SeeScreen);
    };
    CHECK_FALSE(mayAfter(common::SessionChangeEvent::Unlocked));
    // Nobody misses them at the logon screen.
    CHECK(mayAfter(common::SessionChangeEvent::Locked));
    CHECK_FALSE(mayAfter(common::SessionChangeEvent::Unlocked));
    windows.onLinkChanged();
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    windows.onQuestions(true);
    CHECK(test.rights->may(Right::SeeScreen));
    CHECK_FALSE(test.rights->may(Right::Control));
    windows.onQuestions(false);
    CHECK(test.rights->may(Right::Control));
    windows.onLinkChanged();
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
}

TEST_CASE("A refused technician is told about the computer afterwards, also while showing their own screen") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    ManualScheduler clock;
    SystemInfo information(clock.createTaskQueue("SystemInfo"), *test.session, *test.rights);
    const auto tell = [&] {
        test.link->sent.clear();
        const auto end =
            std::chrono::steady_clock::now() + std::chrono::seconds(test.rights->isRefused() ? 1 : 20);
        while (std::chrono::steady_clock::now() < end &&
               test.countSent(ClientPayload::CustomerStatusPayload) == 0) {
            clock.queue->advance(1000);
            test.settle();
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return test.countSent(ClientPayload::CustomerStatusPayload) > 0;
    };
    test.rights->set(Obstacle::Refused, true);
    Builder start;
    test.receive(command(start, commands::CreateStartSystemInfoPolling(start)));
    CHECK_FALSE(tell());
    test.rights->answer(true);
    test.rights->set(Obstacle::TechnicianShows, true);
    CHECK(tell());
    // A report that was collected before a no is not sent after it.
    test.rights->set(Obstacle::Refused, true);
    test.session->sendSystemInfo({});
    CHECK_FALSE(tell());
}
