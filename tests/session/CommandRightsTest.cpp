// Each of the technician's commands, against a customer who does not want it.

#include <chrono>
#include <optional>
#include <set>
#include <thread>

#include <catch2/catch.hpp>

#include "common/events/SessionChangeEvent.h"
#include "screen/input/InputHook.h"
#include "session/CustomersWindows.h"
#include "session/SystemInfo.h"
#include "session/TestSession.h"
#include "session/UiController.h"
#include "support/CustomerHand.h"
#include "support/Installation.h"
#include "support/LogCapture.h"
#include "support/MachineScreen.h"
#include "system/Sessions.h"
#include "text/Text.h"

using namespace consent;
using namespace servicemessages;
using namespace testsession;
using namespace SolvaneProtocol;
namespace files = SolvaneProtocol::FileTransfer::FileBrowserCommands;

namespace {

std::int64_t now() {
    return static_cast<std::int64_t>(GetTickCount64());
}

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

// The one whom the windows find.
void beginWithServedUser(TestSession& test) {
    test.safeStore->clear();
    test.customer = text::toUtf8(common::wts::GetServedUserName());
    test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
}

// As somebody does who sits there.
void touchMouse() {
    const CQDMTerminalInputHookHelper hand(nullptr);
    const auto start = GetTickCount64();
    CustomerHand().click();
    REQUIRE(Installation::waitFor([&] { return hand.GetLastLocalTick() >= start; }));
}

} // namespace

TEST_CASE("No command does anything against the customer's word, and every one does its work with it") {
    const std::string all =
        "restart page elevation agent clipboard sign-in blank no-wallpaper question file ";
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.answer(Question::Files, Answer::Yes);
    CHECK(tryEverything(test) == all);

    test.answer(Question::Files, Answer::Yes);
    const auto no = GENERATE(No::Declined, No::Paused, No::Ended);
    INFO(static_cast<int>(no));
    test.rights->say(no);
    for (const auto right : {Right::SeeScreen, Right::Control, Right::ReadFiles, Right::GetClipboard})
        CHECK_FALSE(test.rights->may(right));
    CHECK(tryEverything(test) == "");
    // Nor in the next process, which has heard of it from nobody.
    test.startProcess();
    test.connect();
    if (no == No::Ended) return;
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(tryEverything(test) == "");
    no == No::Paused ? test.rights->resume() : test.answer(Question::Control, Answer::Yes);
    CHECK(test.rights->may(Right::Control));
    // A no ends every yes.
    CHECK(test.rights->may(Right::ReadFiles) == (no == No::Paused));
}

TEST_CASE("Whatever comes from a technician takes a right, but for what neither does nor tells anything") {
    // These alone. The last ones of the customer's commands have no row.
    const std::set<std::string> free{
        "Heartbeat", "ConnectToSessionAccepted", "ConnectToSessionRejected", "SessionEventPayload",
        "MediaMessage", "CustomerCommandPayload", "FileBrowserCommandPayload",
        //
        "RemoteControlPermissionRequest", "StartSystemInfoPolling", "StopSystemInfoPolling",
        "CheckVDKV4StoredCredentials", "UserCredentialRequest", "StartRemoteView", "EndRemoteView",
        "StartRemoteControl", "EndRemoteControl"};
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.rights->say(No::Paused);
    const auto isRefused = [&](const std::string& name, auto create) {
        // Behind the names of its namespaces.
        if (name == "NONE" || free.count(name.substr(name.rfind('_') + 1))) return true;
        Builder builder;
        const auto message = create(builder);
        const LogCapture log;
        test.receive(message);
        return !log.find("the customer does not allow it now").empty();
    };
    // Without its fields, one table is as good as any other.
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
    SECTION("yes") {
        test.answer(Question::Control, Answer::Yes);
        CHECK(test.rights->may(Right::SeeScreen));
    }
    SECTION("nobody knows whether they are there") {
        test.answer(Question::Control, Answer::Silence);
        CHECK_FALSE(test.rights->may(Right::SeeScreen));
    }
    SECTION("no") {
        test.answer(Question::Control, Answer::No);
        CHECK_FALSE(test.rights->may(Right::SeeScreen));
    }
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
    const auto windows = test.clicks();
    const auto hear = [&](const ScreenShare& change) {
        test.session->customerScreenShareStateChanged(change);
    };
    // While the main process hangs, the customer presses the button again and again.
    windows.add(No::Paused);
    const ScreenShare resumed{ScreenShareState::CustomerResumed,
                              windows.last(No::Paused)->time_since_epoch().count()};
    windows.add(No::Paused);
    hear({ScreenShareState::CustomerPaused});
    hear(resumed);
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    // It crashes before the last word.
    test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    hear({ScreenShareState::CustomerResumed, windows.last(No::Paused)->time_since_epoch().count()});
    CHECK(test.rights->may(Right::SeeScreen));
}

TEST_CASE("A technician may do nothing for long that the customer can't read") {
    TestSession test;
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    test.connect();
    test.links.areBusy = true;
    const auto hear = [&](const IpcMessage& message) {
        test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                          helper::ApplicationType::AttendedUi, persistence::json_serialize(message));
    };
    // The windows live, and have other things to show first.
    const bool comesAndGoes = GENERATE(false, true);
    const auto isStopped = [&] {
        const bool hasBegun = test.rights->may(Right::SeeScreen);
        for (int second = 0; second < 2; ++second) {
            hear(ProcessVersionResponse{});
            for (const bool isOnHold : {true, false})
                if (comesAndGoes) test.rights->set(Obstacle::NobodyHelps, isOnHold);
        }
        return hasBegun && !test.rights->may(Right::SeeScreen);
    };
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(isStopped());
    const auto access = std::get<TechnicianAccess>(test.links.toUi.back());
    REQUIRE(access.isThere);
    hear(AccessShown{access.number});
    CHECK_FALSE(isStopped());
    // Nor after a pause.
    hear(ScreenShare{ScreenShareState::CustomerPaused});
    hear(ScreenShare{ScreenShareState::CustomerResumed});
    CHECK(isStopped());
    hear(AccessShown{std::get<TechnicianAccess>(test.links.toUi.back()).number});
    CHECK(test.rights->may(Right::SeeScreen));
}

TEST_CASE("What the windows have only written down counts as soon as they are gone") {
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CustomersWindows windows(
        *test.rights, true, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [] {});
    windows.setLinked(true);
    const auto no = GENERATE(No::Paused, No::Ended);
    test.clicks().add(no);
    windows.setLinked(false);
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
    for (const auto right : {Right::Control, Right::GetClipboard}) CHECK_FALSE(test.rights->may(right));
    test.session->sendChatHistory();
    test.settle();
    const auto told = test.count<SystemMessage>();
    // Whatever the servers call it: this line is in the chat.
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
    test.rights->require(Question::Control);
    test.answer(Question::Control, Answer::Yes);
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
    test.rights->setCustomer("Dora", false);
    test.answer(Question::Control, Answer::No);
    CHECK(reads() == std::vector{common::SystemMessage::ScreenSharingPaused});
}

TEST_CASE("Who is let in after the service has told of it has a line then, and none before") {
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
    test.answer(Question::Control, Answer::Yes);
    test.advance(3000);
    REQUIRE(test.count<SystemMessage>() == 1);
    CHECK(std::get<SystemMessage>(test.links.toUi.back()).message ==
          common::SystemMessage::RemoteControlConnected);
    // A later question takes their hands off for its time alone.
    test.rights->set(consent::Obstacle::QuestionOpen, true);
    test.advance(3000);
    test.rights->set(consent::Obstacle::QuestionOpen, false);
    test.advance(3000);
    CHECK(test.count<SystemMessage>() == 1);
}

TEST_CASE("Where nobody has to sit, the windows are waited for as long as somebody may have them") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    CustomersWindows windows(
        *test.rights, false, *test.scheduler.queue, test.machine.folder() / "seen",
        [] { FAIL("The session ends"); }, [] {});
    // They may crash before anybody sees them.
    test.settle();
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    windows.setLinked(true);
    windows.hearQuestions(false, {});
    // Nothing has been drawn yet; then there has to be time for a click, also for who has to open the screen.
    const auto needsTimeToPause = [&] {
        for (int sign = 0; sign < 3; ++sign) {
            test.settle();
            CHECK_FALSE(test.rights->may(Right::SeeScreen));
            windows.hear();
        }
        test.settle();
        CHECK(test.rights->may(Right::Control));
    };
    needsTimeToPause();
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(common::SessionChangeEvent::Unlocked));
    needsTimeToPause();
    windows.setLinked(false);
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    // They can't be started any more, and nobody else could mend that.
    test.advance(300'000);
    CHECK(test.rights->may(Right::Control));
}

TEST_CASE("Windows that hang are as good as none, and make room for new ones in the end") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    int ends = 0;
    const MachineScreen screen;
    CustomersWindows windows(
        *test.rights, true, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [&] { ++ends; });
    windows.setLinked(true);
    windows.hearQuestions(false, now());
    for (int second = 0; second < 60; ++second) {
        windows.hear();
        test.advance(1000);
    }
    CHECK(test.rights->may(Right::SeeScreen));
    test.advance(5000);
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    // A click on "Pause" may have waited there.
    windows.hear();
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    for (int sign = 0; sign < 2; ++sign) windows.hear();
    CHECK(test.rights->may(Right::SeeScreen));
    CHECK(ends == 0);
    touchMouse();
    test.advance(60'000);
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    CHECK(ends == 1);
    // What was clicked there is lost, perhaps a pause.
    windows.setLinked(false);
    windows.setLinked(true);
    windows.hearQuestions(false, now());
    for (int sign = 0; sign < 3; ++sign) windows.hear();
    test.advance(10'000);
    CHECK_FALSE(test.rights->may(Right::SeeScreen));
    CHECK(test.rights->stands(consent::Obstacle::Paused));
}

TEST_CASE("Whoever has clicked where the windows had just been is asked in the new ones") {
    TestSession test;
    beginWithServedUser(test);
    const MachineScreen screen;
    CustomersWindows windows(
        *test.rights, true, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [] {});
    const auto areReplaced = [&](bool isTouched) {
        windows.setLinked(false);
        if (isTouched) touchMouse();
        windows.setLinked(true);
        windows.hearQuestions(false, now());
        for (int sign = 0; sign < 3; ++sign) windows.hear();
        test.settle();
        return test.rights->may(Right::SeeScreen);
    };
    CHECK(areReplaced(false));
    CHECK_FALSE(areReplaced(true));
}

TEST_CASE("The same where the client has begun anew, unless the customer has just let it") {
    TestSession test;
    beginWithServedUser(test);
    const MachineScreen screen;
    // As an agent has it, whichever session goes.
    const CQDMTerminalInputHookHelper hand(nullptr);
    std::optional<CustomersWindows> windows;
    const auto maySeeAgain = [&] {
        windows.reset();
        windows.emplace(
            *test.rights, true, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [] {});
        windows->setLinked(true);
        windows->hearQuestions(false, now());
        for (int sign = 0; sign < 3; ++sign) windows->hear();
        test.settle();
        return test.rights->may(Right::SeeScreen);
    };
    REQUIRE(maySeeAgain());
    windows->forget();
    touchMouse();
    CHECK(maySeeAgain());
    // They had gone before it ends, and nobody has missed them yet.
    windows->setLinked(false);
    windows->heedLostClicks();
    touchMouse();
    CHECK_FALSE(maySeeAgain());
}

TEST_CASE(
    "Who has touched the computer before a question, and not answered it, is not silent when it comes "
    "again") {
    TestSession test;
    beginWithServedUser(test);
    const MachineScreen screen;
    CustomersWindows windows(
        *test.rights, true, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [] {});
    const auto askForZoe = [&] {
        test.rights->setAsker("Zoe");
        test.rights->require(Question::Control);
        test.rights->show(Question::Control);
    };
    test.answer(Question::Control, Answer::Yes);
    askForZoe();
    test.advance(1000);
    CHECK(test.rights->isSilenceYes());
    touchMouse();
    CHECK_FALSE(test.rights->isSilenceYes());
    // Who helps comes back, and goes once more.
    test.rights->setAsker(test.rights->technician());
    test.advance(3000);
    askForZoe();
    CHECK_FALSE(test.rights->isSilenceYes());
}

TEST_CASE("Nobody has behind a lock what may have been refused in windows that hang") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    const MachineScreen screen;
    CustomersWindows windows(
        *test.rights, false, *test.scheduler.queue, test.machine.folder() / "seen", [] {}, [] {});
    windows.setLinked(true);
    windows.hearQuestions(false, {});
    const auto change = [&](common::SessionChangeEvent event) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(event));
        test.settle();
    };
    const auto lock = [&](bool isTouched) {
        change(common::SessionChangeEvent::Unlocked);
        for (int sign = 0; sign < 3; ++sign) windows.hear();
        REQUIRE(test.rights->may(Right::ReadFiles));
        if (isTouched) touchMouse();
        test.advance(3000);
        change(common::SessionChangeEvent::Locked);
    };
    // Where nobody has touched anything, nothing was refused.
    lock(false);
    CHECK(test.rights->may(Right::ReadFiles));
    lock(true);
    CHECK_FALSE(test.rights->may(Right::ReadFiles));
}

TEST_CASE("Who may not see the screen is not told what is open there, and hears it afterwards") {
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
    test.rights->say(No::Paused);
    Builder start;
    test.receive(command(start, commands::CreateStartSystemInfoPolling(start)));
    CHECK_FALSE(tell());
    test.rights->resume();
    CHECK(tell());
    // What was collected before a no comes after it.
    test.rights->say(No::Paused);
    test.session->sendSystemInfo({});
    CHECK_FALSE(tell());
}
