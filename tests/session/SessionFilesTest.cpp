#include "session/SessionController.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"

using namespace servicemessages;
using namespace testsession;
using namespace SolvaneProtocol::FileTransfer::FileTransferEvents;
using namespace SolvaneProtocol::FileTransfer::FileBrowserCommands;
using Lines = std::vector<std::string>;
using Happened = FileTransferEvent;
using Party = FileTransferParty;
using Status = common::FileTransferInfo::Status;
using Problem = common::FileProblem;

namespace {

// One thing that happens to a file.
Event file(FileTransferEvent type, const std::string& guid, Party party = Party::Customer,
           const std::string& name = "notes.txt", int kibibytes = 3, bool needsNobody = false) {
    constexpr auto fileTransfer =
        events::SessionEvent::SolvaneProtocol_FileTransfer_FileTransferEvents_FileTransferEventPayload;
    return {guid + EnumNameFileTransferEvent(type), 5, fileTransfer, [=](Builder& builder) {
                const auto id = builder.CreateString(guid);
                // The other tables hold less, and the rest is skipped.
                const auto table = type == Happened::FileOffered
                                       ? CreateFileOffered(builder, id, builder.CreateString(name), kibibytes,
                                                           needsNobody, party)
                                             .Union()
                                       : CreateFileTransferCancelled(builder, id, party).Union();
                return CreateFileTransferEventPayload(builder, type, table).Union();
            }};
}

struct FileSession : TestSession {
    // With a technician, who may have been there before this process.
    explicit FileSession(std::vector<Event> history = {}, SessionHost host = SessionHost::Own)
        : TestSession(host), events(std::move(history)) {
        events.insert(events.begin(), pickedUp("1", 1));
        comeBack();
    }

    void happens(const Event& event) {
        events.push_back(event);
        receive(event.live());
    }
    void comeBack() {
        connect();
        receive(accepted(events));
    }

    // What the servers have got about files since the last call.
    Lines told() const {
        Lines lines;
        for (const auto& bytes : std::exchange(link->sent, {})) {
            const auto* message = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(bytes.data());
            if (const auto* response = message->payload_as_FileBrowserResponsePayload()) {
                if (const auto* permission = response->response_as_FileBrowserPermission())
                    lines.push_back(EnumNameFileBrowserPermissionState(permission->state()));
                if (const auto* content = response->response_as_FolderContent())
                    lines.push_back(std::to_string(content->entries() ? content->entries()->size() : 0) +
                                    " entries, " + EnumNameFolderResult(content->result()));
            }
            const auto* event = message->payload_as_CustomerSessionEventPayload();
            const auto* file = event ? event->event_as_FileTransferEventPayload() : nullptr;
            if (!file) continue;
            lines.push_back(EnumNameFileTransferEvent(file->event_type()));
        }
        return lines;
    }
    // What has been done with the files since then.
    Lines done() { return std::exchange(fileManager.calls, {}); }

    // What the customer sees of a file now.
    common::FileTransferInfo shown(const std::string& guid) const {
        common::FileTransferInfo latest;
        for (const auto& message : links.toUi) {
            const auto* item = std::get_if<FileTransferItem>(&message);
            if (item && item->info.guid == guid) latest = item->info;
        }
        return latest;
    }

    std::vector<Event> events;
};

} // namespace

TEST_CASE("A customer's file leaves once, however often the link is away") {
    FileSession session;
    session.happens(hold("2", 2));
    session.session->requestFileSend("/home/anna/report.pdf");
    session.settle();
    // It waits for the technician.
    CHECK(session.told() == Lines{});
    session.happens(back("3", 3));
    CHECK(session.told() == Lines{"FileOffered"});
    // Nobody knows whether it has arrived.
    session.disconnect();
    session.comeBack();
    CHECK(session.told() == Lines{"FileOffered"});
    CHECK(session.done() == Lines{});
    session.happens(file(Happened::FileOffered, "own-1"));
    CHECK(session.done() == Lines{"upload own-1"});
    CHECK(session.shown("own-1").status == Status::InProgress);

    session.disconnect();
    session.fileManager.end("own-1");
    session.settle();
    CHECK(session.told() == Lines{});
    session.comeBack();
    CHECK(session.told() == Lines{"FileUploaded"});
    session.happens(file(Happened::FileUploaded, "own-1"));
    CHECK(session.shown("own-1").status == Status::Finished);
    session.happens(file(Happened::FileDownloadStarted, "own-1"));
    session.happens(file(Happened::FileTransferFinished, "own-1"));
    session.disconnect();
    session.comeBack();
    CHECK(session.told() == Lines{});
    CHECK(session.done() == Lines{});
    CHECK(session.shown("own-1").status == Status::Finished);
}

TEST_CASE("The next process goes on with a file of the customer's until the servers have it") {
    const std::string path = "/home/anna/report.pdf";
    FileSession session;
    const auto startProcess = [&] {
        session.fileManager.files = {{"another", {}}};
        session.fileManager.ends.clear();
        session.startProcess();
        session.comeBack();
    };
    session.disconnect();
    session.session->requestFileSend(path);
    session.settle();
    // After a restart of the computer, the servers may answer before they have signed in.
    const auto customer = session.customer;
    if (GENERATE(true, false)) session.customer.clear();
    startProcess();
    session.customer = customer;
    session.rights->setCustomer(customer);
    session.settle();
    CHECK(session.told() == Lines{"FileOffered"});
    CHECK(session.shown("own-1").path == path);
    // The servers have heard of it, and got nothing.
    session.events.push_back(file(Happened::FileOffered, "own-1"));
    startProcess();
    CHECK(session.told() == Lines{});
    CHECK(session.done() == Lines{"upload own-1"});
    CHECK(session.shown("own-1").path == path);
    session.events.push_back(file(Happened::FileUploaded, "own-1"));
    startProcess();
    CHECK(session.told() == Lines{});
    CHECK(session.done() == Lines{});
    CHECK(session.shown("own-1").status == Status::Finished);
}

TEST_CASE("The customer takes a technician's file, and has it when all of it is there") {
    FileSession session;
    session.happens(file(Happened::FileOffered, "a", Party::Technician, "..\\..\\Windows/system.ini"));
    CHECK(session.shown("a").name == "system.ini");
    CHECK(session.shown("a").sender == "Anna");
    session.happens(file(Happened::FileUploaded, "a"));
    CHECK(session.shown("a").status == Status::New);

    session.happens(hold("2", 6));
    session.session->requestFileDownload("a", "/tmp/mine.ini", 0);
    session.settle();
    CHECK(session.done() == Lines{});
    CHECK(session.shown("a").problem == Problem::OnHold);
    session.happens(back("3", 7));
    CHECK(session.done() == Lines{"download a to /tmp/mine.ini"});
    CHECK(session.told() == Lines{"FileDownloadStarted"});
    session.happens(file(Happened::FileDownloadStarted, "a"));
    // The customer chooses another place.
    session.fileManager.end("a", Problem::NotWritable);
    session.settle();
    CHECK(session.shown("a").status == Status::New);
    CHECK(session.shown("a").problem == Problem::NotWritable);
    // Started means started, and nothing else.
    session.disconnect();
    session.comeBack();
    CHECK(session.told() == Lines{});
    session.session->requestFileDownload("a", "/media/stick/mine.ini", 0);
    session.settle();
    CHECK(session.done() == Lines{"download a to /media/stick/mine.ini"});
    CHECK(session.told() == Lines{"FileDownloadStarted"});
    // The last bytes have left the servers, but the stick has been pulled out.
    session.happens(file(Happened::FileTransferFinished, "a"));
    CHECK(session.shown("a").status == Status::InProgress);
    session.fileManager.end("a", Problem::NotWritable);
    session.settle();
    // Nor does a new process believe that it is there.
    if (GENERATE(false, true)) {
        session.startProcess();
        session.comeBack();
        CHECK(session.done() == Lines{"download a to /media/stick/mine.ini"});
        session.fileManager.end("a", Problem::NotWritable);
        session.settle();
    }
    CHECK(session.shown("a").status == Status::New);
    CHECK(session.shown("a").problem == Problem::NotWritable);
    session.session->requestFileDownload("a", "/tmp/other.ini", 0);
    session.settle();
    CHECK(session.done() == Lines{"download a to /tmp/other.ini"});
    session.fileManager.end("a");
    session.settle();
    CHECK(session.shown("a").status == Status::Finished);
}

TEST_CASE("A cut way is waited out, and a file that is no more is told to both") {
    FileSession session;
    session.session->requestFileSend("/home/anna/report.pdf");
    session.settle();
    session.happens(file(Happened::FileOffered, "own-1"));
    CHECK(session.told() == Lines{"FileOffered"});
    for (int i = 0; i < 20; ++i) {
        CHECK(session.done() == Lines{"upload own-1"});
        session.fileManager.end("own-1", Problem::Cut);
        session.settle();
        CHECK(session.shown("own-1").problem == Problem::Cut);
        session.advance(10'000);
    }
    CHECK(session.told() == Lines{});
    session.fileManager.end("own-1", Problem::Changed);
    session.settle();
    CHECK(session.shown("own-1").status == Status::Failed);
    CHECK(session.told() == Lines{"FileTransferCancelled"});
    session.advance(60'000);
    CHECK(session.done() == Lines{"upload own-1"});

    session.fileManager.problem = Problem::Unreadable;
    session.session->requestFileSend("/home/anna/gone.pdf");
    session.settle();
    CHECK(session.shown("own-2").problem == Problem::Unreadable);
    CHECK(session.told() == Lines{"FileOffered", "FileTransferCancelled"});
}

TEST_CASE("A file stands in the chat between the lines that it was sent between") {
    const auto technicians = events::MessageSource::Technician;
    const FileSession session({chat("2", 2, technicians, "hello"),
                               file(Happened::FileOffered, "a", Party::Technician),
                               chat("3", 6, technicians, "here it is")});
    Lines lines;
    for (const auto& message : session.links.toUi) {
        if (const auto* const line = std::get_if<ChatMessage>(&message)) lines.push_back(line->message.value);
        if (const auto* const item = std::get_if<FileTransferItem>(&message))
            lines.push_back(item->info.name);
    }
    CHECK(lines == Lines{"hello", "notes.txt", "here it is"});
}

TEST_CASE("A cancelled file stops at once, and both sides hear who it was") {
    FileSession session;
    session.session->requestFileSend("/home/anna/report.pdf");
    session.settle();
    session.happens(file(Happened::FileOffered, "own-1"));
    session.happens(file(Happened::FileOffered, "b", Party::Technician));
    session.session->requestFileDownload("b", "/tmp/b", 0);
    session.settle();
    session.disconnect();
    session.told();
    session.done();
    session.session->cancelFileSend("own-1");
    session.session->cancelFileSend("b");
    session.settle();
    CHECK(session.done() == Lines{"stop own-1", "stop b"});
    CHECK(session.shown("own-1").status == Status::Cancelled);
    session.comeBack();
    CHECK(session.told() == Lines{"FileTransferCancelled", "FileTransferCancelled"});
    CHECK(session.done() == Lines{});

    session.happens(file(Happened::FileOffered, "a", Party::Technician));
    session.happens(file(Happened::FileUploaded, "a"));
    session.session->requestFileDownload("a", "/tmp/a", 0);
    session.settle();
    session.done();
    session.happens(file(Happened::FileTransferCancelled, "a", Party::Technician));
    CHECK(session.done() == Lines{"stop a"});
    CHECK(session.shown("a").cancelledBy == "Anna");
    // Too late: there is nothing left to stop.
    session.told();
    session.session->cancelFileSend("a");
    session.settle();
    CHECK(session.told() == Lines{});
}

TEST_CASE("No file leaves that this client has not prepared") {
    const FileSession session({
        file(Happened::FileOffered, "foreign", Party::Customer, "/etc/passwd"),
        file(Happened::FileOffered, "sent"),
        file(Happened::FileUploaded, "sent"),
        file(Happened::FileOffered, "half here", Party::Technician),
        file(Happened::FileUploaded, "half here"),
        file(Happened::FileDownloadStarted, "half here"),
        file(Happened::FileOffered, "here", Party::Technician),
        file(Happened::FileUploaded, "here"),
        file(Happened::FileDownloadStarted, "here"),
        file(Happened::FileTransferFinished, "here"),
        file(Happened::FileOffered, "waiting", Party::Technician),
        file(Happened::FileUploaded, "waiting"),
    });
    CHECK(session.fileManager.calls == Lines{});
    CHECK(session.told() == Lines{"FileTransferCancelled"});
    CHECK(session.shown("foreign").status == Status::Failed);
    CHECK(session.shown("sent").status == Status::Finished);
    // The servers still have it.
    CHECK(session.shown("half here").status == Status::New);
    CHECK(session.shown("here").status == Status::Finished);
    CHECK(session.shown("waiting").status == Status::New);
}

TEST_CASE("A file that the customer has taken does not grow while the client starts again") {
    const int size = GENERATE(3, 2'000'000'000);
    FileSession session;
    session.happens(file(Happened::FileOffered, "1", Party::Technician));
    session.disconnect();
    session.session->requestFileDownload("1", "/home/anna/notes.txt", 0);
    session.settle();
    session.startProcess();
    session.connect();
    session.receive(
        accepted({pickedUp("1", 1), file(Happened::FileOffered, "1", Party::Technician, "notes.txt", size)}));
    CHECK(session.done() == (size == 3 ? Lines{"download 1 to /home/anna/notes.txt"} : Lines{}));
}

TEST_CASE("A file waits for the user who has named its place, whoever signs in meanwhile") {
    FileSession session;
    const auto offered = file(Happened::FileOffered, "1", Party::Technician);
    session.happens(offered);
    session.disconnect();
    session.session->requestFileDownload("1", "/home/paula/notes.txt", 0);
    session.settle();
    const auto comesBack = [&](const std::string& customer) {
        session.customer = customer;
        session.startProcess();
        session.connect();
        session.receive(accepted({pickedUp("1", 1), offered}));
        return session.done();
    };
    // Nobody, as after a restart of the computer, and another one.
    CHECK(comesBack("") == Lines{});
    CHECK(comesBack("Tom") == Lines{});
    CHECK(comesBack("Paula") == Lines{"download 1 to /home/paula/notes.txt"});
}

TEST_CASE("Nobody looks into the customer's folders or takes a file before the customer allows it") {
    FileSession session;
    const auto ask = [&](FileBrowserCommand type) {
        Builder builder;
        const auto path = builder.CreateString("/home/anna");
        const auto command =
            CreateFileBrowserCommandPayload(builder, type, CreateBrowseFolder(builder, path).Union());
        session.receive(finish(builder, command));
        return session.told();
    };
    const auto answer = [&](bool isDeclined) {
        session.answerFiles(!isDeclined);
        return session.told();
    };
    using Command = FileBrowserCommand;
    const Lines refused{"0 entries, PermissionDenied"}, listed{"1 entries, Listed"};

    CHECK(ask(Command::BrowseFolder) == refused);
    CHECK(ask(Command::RequestFile) == Lines{"Declined"});
    CHECK(ask(Command::RequestPermission) == Lines{"Asking"});
    CHECK(ask(Command::BrowseFolder) == refused);
    CHECK(answer(true) == Lines{"Declined"});
    CHECK(ask(Command::BrowseFolder) == refused);
    ask(Command::RequestPermission);
    CHECK(answer(false) == Lines{"Granted"});
    CHECK(ask(Command::BrowseFolder) == listed);
    // Files follow the same word as the screen.
    session.rights->set(consent::Obstacle::Refused, true);
    CHECK(ask(Command::BrowseFolder) == refused);
    CHECK(ask(Command::RequestFile) == Lines{"Declined"});
    session.rights->answer(true);
    CHECK(ask(Command::BrowseFolder) == listed);
    CHECK(ask(Command::RequestFile) == Lines{"FileOffered"});
    session.happens(file(Happened::FileOffered, "own-1"));
    // What is on its way waits where nobody could stop it, and while the customer is asked once more. It
    // stops for good at a no.
    CHECK(session.done() == Lines{"upload own-1"});
    session.rights->set(consent::Obstacle::NoWindows, true);
    CHECK(session.done() == Lines{"stop own-1"});
    session.rights->set(consent::Obstacle::NoWindows, false);
    CHECK(session.done() == Lines{"upload own-1"});
    session.rights->set(consent::Obstacle::QuestionOpen, true);
    CHECK(ask(Command::RequestPermission) == Lines{"Asking"});
    CHECK(session.done() == Lines{"stop own-1"});
    session.answerFiles(true);
    session.rights->set(consent::Obstacle::QuestionOpen, false);
    CHECK(session.told() == Lines{"Granted"});
    CHECK(session.done() == Lines{"upload own-1"});
    session.rights->set(consent::Obstacle::Refused, true);
    CHECK(session.done() == Lines{"stop own-1"});
    session.rights->answer(true);
    session.happens(file(Happened::FileTransferCancelled, "own-1"));
    session.told();
    session.happens(hold("2", 2));
    CHECK(ask(Command::RequestPermission) == Lines{"Asking", "Declined"});
    session.happens(back("3", 3));

    // Nor are they open to another technician, with whom nobody has asked.
    CHECK(ask(Command::BrowseFolder) == listed);
    session.happens(pickedUp("4", 4, "Ben"));
    CHECK(ask(Command::RequestPermission) == Lines{"Asking"});
    session.answer(true);
    CHECK(ask(Command::BrowseFolder) == refused);

    // An answer that is given while the link is away.
    ask(Command::RequestPermission);
    session.disconnect();
    CHECK(answer(true) == Lines{});
    session.comeBack();
    CHECK(session.told() == Lines{"Declined"});
    CHECK(ask(Command::BrowseFolder) == refused);

    // The next process asks anew.
    ask(Command::RequestPermission);
    CHECK(answer(false) == Lines{"Granted"});
    session.startProcess();
    session.comeBack();
    session.told();
    CHECK(ask(Command::BrowseFolder) == refused);

    // Nobody sees the question behind a locked screen, and the technician needs mouse and keys to sign in.
    const auto happensTo = [](common::SessionChangeEvent change) {
        common::events::EventBus::instance().post(
            std::make_shared<common::events::LogonSessionChangeEvent>(change));
    };
    happensTo(common::SessionChangeEvent::Locked);
    CHECK(ask(Command::RequestPermission) == Lines{"Asking", "Declined"});
    happensTo(common::SessionChangeEvent::Unlocked);
    CHECK(ask(Command::RequestPermission) == Lines{"Asking"});
}

TEST_CASE("What the customer has allowed one technician ends with the question for the next one") {
    FileSession session;
    session.session->requestFileBrowserPermission();
    session.settle();
    session.answerFiles(true);
    const auto send = [&](const std::string& guid, TransferType type) {
        session.fileManager.prepareFileTransfer("/home/anna/" + guid, type, [&](const auto& info) {
            session.session->sendTransferGuid(info);
            session.settle();
        });
        session.happens(file(Happened::FileOffered, guid));
    };
    send("own-1", TransferType::Requested);
    send("own-2", TransferType::LogFile);
    CHECK(session.done() == Lines{"upload own-1", "upload own-2"});
    session.happens(hold("4", 4));
    Builder builder;
    session.receive(command(
        builder, commands::CreateRemoteControlPermissionRequest(builder, builder.CreateString("Ben"))));
    CHECK(session.done() == Lines{"stop own-1", "stop own-2"});
    send("own-3", TransferType::LogFile);
    CHECK(session.done() == Lines{});
    session.answer(true);
    CHECK_FALSE(session.rights->may(consent::Right::ReadFiles));
}

TEST_CASE("A file that the customer stops is none of the others") {
    FileSession session;
    session.session->requestFileBrowserPermission();
    session.settle();
    session.answerFiles(true);
    for (const auto* const guid : {"own-1", "own-2"}) {
        session.session->sendRequestedFile("/home/anna/report.pdf");
        session.settle();
        session.happens(file(Happened::FileOffered, guid));
    }
    REQUIRE(session.done() == Lines{"upload own-1", "upload own-2"});
    session.told();
    session.session->cancelFileSend("own-1");
    session.settle();
    CHECK(session.told() == Lines{"FileTransferCancelled"});
    CHECK(session.done() == Lines{"stop own-1"});
    CHECK(session.rights->may(consent::Right::ReadFiles));
}

TEST_CASE("What the customer sends is theirs, whoever helps, and whatever a technician may do") {
    FileSession session;
    session.happens(hold("2", 2));
    session.session->requestFileSend("/home/anna/report.pdf");
    session.settle();
    session.rights->set(consent::Obstacle::Refused, true);
    session.happens(pickedUp("3", 3, "Ben"));
    CHECK(session.told() == Lines{"FileOffered"});
    session.happens(file(Happened::FileOffered, "own-1"));
    CHECK(session.done() == Lines{"upload own-1"});
}

TEST_CASE("Where nobody sits, nobody is asked for the files") {
    FileSession session({}, SessionHost::Agent);
    session.told();
    session.session->requestFileBrowserPermission();
    session.settle();
    CHECK(session.told() == Lines{"Asking", "Granted"});
    CHECK(session.rights->may(consent::Right::ReadFiles));
    // A technician who read "Granted" in a pause would try again and again.
    session.rights->set(consent::Obstacle::Refused, true);
    session.session->requestFileBrowserPermission();
    session.settle();
    CHECK(session.told() == Lines{"Asking", "Declined"});
}

TEST_CASE("A technician's file that needs nobody to take it comes by itself, unless the customer says no") {
    FileSession session({}, GENERATE(SessionHost::Own, SessionHost::Agent));
    const auto offered = [&](const char* guid) {
        session.happens(file(Happened::FileOffered, guid, Party::Technician, "notes.txt", 3, true));
        CHECK(session.shown(guid).isAutoDownload);
        // As the windows do then.
        session.session->requestFileDownload(guid, std::string("/home/anna/") + guid, 0);
        session.settle();
    };
    session.rights->set(consent::Obstacle::Refused, true);
    offered("a");
    CHECK(session.done() == Lines{});
    session.rights->answer(true);
    session.settle();
    CHECK(session.done() == Lines{"download a to /home/anna/a"});
    // Also while it is on its way.
    session.rights->set(consent::Obstacle::Refused, true);
    session.settle();
    CHECK(session.done() == Lines{"stop a"});
    session.rights->answer(true);
    session.settle();
    CHECK(session.done() == Lines{"download a to /home/anna/a"});
    session.rights->ask("Anna");
    session.settle();
    CHECK(session.done() == Lines{"stop a"});
    session.answer(true);
    CHECK(session.done() == Lines{"download a to /home/anna/a"});
    // Nobody would choose another place.
    session.told();
    session.fileManager.end("a", Problem::NoRoom);
    session.settle();
    CHECK(session.shown("a").status == Status::Failed);
    CHECK(session.told() == Lines{"FileTransferCancelled"});
    // One that the customer does not want says nothing about the next one.
    offered("b");
    session.session->cancelFileSend("b");
    session.settle();
    CHECK(session.done() == Lines{"download b to /home/anna/b", "stop b"});
    offered("c");
    CHECK(session.done() == Lines{"download c to /home/anna/c"});
}
