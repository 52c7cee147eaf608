#include "ui/Outbox.h"

#include <catch2/catch.hpp>

#include "common/params/Parameters.h"
#include "platform/state/Accounts.h"
#include "session/TestSession.h"
#include "session/UiController.h"
#include "support/ActAs.h"
#include "text/Random.h"

using namespace servicemessages;
using namespace testsession;

namespace {

// An agent's, in the place of the one before.
struct Session : TestSession {
    explicit Session(SessionHost host = SessionHost::Own) : TestSession(host) { begin(); }
    void begin() { values.setValue(param::SessionSalt, common::util::generateUuid()); }
};

// The customer's windows, and the way from them to a session's process, which may hang.
class Windows final : public interprocess::IIpcController {
    TestSession& _test;

public:
    explicit Windows(TestSession& test) : _test(test) {}

    bool send(const helper::ApplicationType&, const std::string& json) override {
        if (!isHanging) {
            _test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                               helper::ApplicationType::AttendedUi, json);
            _test.settle();
        }
        return true;
    }
    // What the session has shown since the last call.
    void look() {
        for (const auto& message : std::exchange(_test.links.toUi, {})) {
            if (const auto* line = std::get_if<ChatMessage>(&message)) outbox.onLineReturned(*line);
            if (const auto* item = std::get_if<FileTransferItem>(&message)) {
                outbox.onFile(item->info, false);
                file = item->info;
            }
        }
    }

    bool start() override { return true; }
    void connectToService(const std::string&) override {}
    void disconnectApplication(const helper::ApplicationType&, bool) override {}
    bool sendSync(const helper::ApplicationType& to, const std::string& json) override {
        return send(to, json);
    }
    void disable() override {}

    bool isHanging = false;
    // As it was shown last.
    common::FileTransferInfo file;
    ManualTaskQueue queue;
    solvane::ui::Outbox outbox{*this, queue, _test.values};
};

} // namespace

TEST_CASE("An impatient customer's lines all arrive, though the process that got the first one hung") {
    using Texts = std::vector<std::string>;
    Session test;
    Windows windows(test);
    test.connect();
    test.receive(accepted({}));
    windows.isHanging = true;
    windows.outbox.write("yes");
    windows.isHanging = false;

    test.startProcess();
    test.connect();
    test.receive(accepted({}));
    windows.outbox.onMainProcessConnected();
    windows.outbox.write("hello?");
    windows.outbox.write("yes");
    CHECK(test.sentChat() == Texts{"hello?"});
    test.receive(chat("1", 1, events::MessageSource::Customer, "hello?").live());
    windows.look();
    windows.queue.advance(solvane::ui::Outbox::patienceMs);
    CHECK(test.sentChat() == Texts{"hello?", "yes", "yes"});

    // What has come back is never repeated.
    test.receive(chat("2", 2, events::MessageSource::Customer, "yes").live());
    windows.look();
    test.startProcess();
    test.connect();
    test.receive(accepted({chat("1", 1, events::MessageSource::Customer, "hello?"),
                           chat("2", 2, events::MessageSource::Customer, "yes")}));
    windows.outbox.onMainProcessConnected();
    windows.queue.advance(solvane::ui::Outbox::patienceMs);
    CHECK(test.sentChat() == Texts{"yes"});
    windows.outbox.write("yes");
    windows.queue.advance(solvane::ui::Outbox::patienceMs);
    CHECK(test.sentChat() == Texts{"yes", "yes"});
}

TEST_CASE("What the servers have got is not said again, though they answer only the next process, and late") {
    const auto line = chat("1", 1, events::MessageSource::Customer, "yes");
    Session test;
    Windows windows(test);
    test.connect();
    test.receive(accepted({}));
    windows.outbox.write("yes");

    test.startProcess();
    windows.outbox.onMainProcessConnected();
    windows.queue.advance(60'000);
    test.connect();
    test.receive(accepted({line}));
    windows.look();
    windows.queue.advance(60'000);
    CHECK(test.sentChat().empty());
}

TEST_CASE("A file that the customer has cancelled does not come, though who hears it does not know it yet") {
    using namespace SolvaneProtocol::FileTransfer::FileTransferEvents;
    using Status = common::FileTransferInfo::Status;
    const Event offered{
        "2", 2,
        events::SessionEvent::SolvaneProtocol_FileTransfer_FileTransferEvents_FileTransferEventPayload,
        [](Builder& builder) {
            const auto file =
                CreateFileOffered(builder, builder.CreateString("a"), builder.CreateString("notes.txt"), 3,
                                  true, FileTransferParty::Technician);
            return CreateFileTransferEventPayload(builder, FileTransferEvent::FileOffered, file.Union())
                .Union();
        }};
    Session test(SessionHost::Agent);
    std::optional<UiController> service;
    const auto listen = [&] { service.emplace(test.links, *test.session, *test.rights, test.way); };
    listen();
    Windows windows(test);
    test.connect();
    test.receive(accepted({pickedUp("1", 1), offered}));
    windows.look();
    REQUIRE(windows.file.status == Status::New);
    windows.isHanging = true;
    windows.outbox.cancelFile("a");
    windows.isHanging = false;

    // It hears of the file from the servers, which may be away for longer than the customer's hands rest.
    service.reset();
    test.startProcess();
    listen();
    windows.outbox.onMainProcessConnected();
    windows.queue.advance(60'000);
    test.connect();
    test.receive(accepted({pickedUp("1", 1), offered}));
    windows.look();
    // Nor do windows that take all by themselves.
    windows.outbox.saveFile("a", "/home/anna/notes.txt");
    windows.look();
    CHECK(windows.file.status == Status::Cancelled);
    CHECK(test.fileManager.calls.empty());
}

TEST_CASE("What a customer has not sent yet is there for them and this session alone") {
    Session test;
    const auto seen = [&] {
        const Windows windows(test);
        auto texts = windows.outbox.unsentLines();
        texts.push_back(windows.outbox.draft());
        return texts;
    };
    using Texts = std::vector<std::string>;
    {
        Windows windows(test);
        windows.isHanging = true;
        windows.outbox.write("I owe money.");
        windows.outbox.keepDraft("My PIN is 47");
    }
    {
        const ActAs next({platform::putAccount(L"Quinn", false).sid, 2, false});
        CHECK(seen() == Texts{""});
    }
    CHECK(seen() == Texts{"I owe money.", "My PIN is 47"});
    test.begin();
    CHECK(seen() == Texts{""});
}
