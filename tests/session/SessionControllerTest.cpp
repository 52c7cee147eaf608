#include "session/SessionController.h"

#include <random>

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "session/UiController.h"
#include "support/LogLines.h"

using namespace servicemessages;
using namespace testsession;
using events::MessageSource;
using helper::ApplicationType;

TEST_CASE("A session goes on in the state that the technician has left it in") {
    // Whole seconds: hold and return may bear the same time.
    const std::vector<Event> events{pickedUp("1", 5), hold("2", 6), back("3", 6), hold("4", 6), back("5", 6)};
    TestSession test;
    test.connect();
    test.receive(accepted(events));
    CHECK(test.course.substr(test.course.size() - 11) == "picked up, ");
    CHECK(test.params.getLastEventId() == "5");

    test.course.clear();
    test.disconnect();
    test.connect();
    test.receive(accepted({pickedUp("1", 5), hold("2", 6), back("3", 6), hold("4", 6)}));
    CHECK(test.course.substr(test.course.size() - 9) == "on hold, ");
}

TEST_CASE("Every line of the chat is there once on each side") {
    const auto customers = MessageSource::Customer;
    const auto technicians = MessageSource::Technician;
    TestSession test;
    // Before the servers listen.
    test.customerWrites("too early");
    test.connect();
    test.customerWrites("still too early");
    CHECK(test.sentChat().empty());
    test.receive(accepted({pickedUp("1", 1), chat("2", 2, technicians, "hello")}));
    CHECK(test.sentChat() == std::vector<std::string>{"too early", "still too early"});
    test.receive(chat("3", 3, customers, "too early").live());
    test.receive(chat("4", 3, customers, "still too early").live());

    // The link dies: one line has arrived and its return has not, the other one is lost.
    test.customerWrites("arrived");
    test.customerWrites("lost");
    test.disconnect();
    test.connect();
    test.link->sent.clear();
    test.receive(accepted({pickedUp("1", 1), chat("2", 2, technicians, "hello"),
                           chat("3", 3, customers, "too early"), chat("4", 3, customers, "still too early"),
                           chat("5", 4, customers, "arrived"), chat("6", 5, technicians, "are you there?")}));
    CHECK(test.sentChat() == std::vector<std::string>{"lost"});
    test.receive(chat("7", 6, customers, "lost").live());
    const std::vector<std::string> all{"hello",   "too early",      "still too early",
                                       "arrived", "are you there?", "lost"};
    CHECK(test.shownChat() == all);

    // All of it again for a user interface that has just come, also while the link is away.
    test.disconnect();
    test.links.toUi.clear();
    test.session->sendChatHistory();
    test.settle();
    CHECK(test.shownChat() == all);
    CHECK(std::get<ChatMessage>(test.links.toUi.front()).time == 2000);
}

TEST_CASE("New windows get the whole chat in its order, whatever has come while there were none") {
    using Client = interprocess::IIpcControllerClient;
    const auto technicians = MessageSource::Technician;
    const std::string windows = helper::toString(ApplicationType::AttendedUi);
    TestSession test;
    test.connect();
    test.receive(accepted({pickedUp("1", 1), chat("2", 2, technicians, "one")}));
    test.links.notify(&Client::onIpcLinkLost, windows);
    test.links.toUi.clear();
    test.receive(chat("3", 3, technicians, "two").live());
    CHECK(test.shownChat().empty());
    test.links.notify(&Client::onIpcClientConnected, windows);
    test.receive(chat("4", 4, technicians, "three").live());
    test.session->sendChatHistory();
    test.settle();
    CHECK(test.shownChat() == std::vector<std::string>{"one", "two", "three"});
    // Only what they see for the first time is news.
    std::vector<bool> areOld;
    for (const auto& message : test.links.toUi) {
        if (const auto* const line = std::get_if<ChatMessage>(&message)) areOld.push_back(line->history);
    }
    CHECK(areOld == std::vector<bool>{true, false, false});

    // The computer restarts, and the link is still away.
    test.disconnect();
    test.links.toUi.clear();
    test.startProcess();
    CHECK(test.shownChat() == std::vector<std::string>{"one", "two", "three"});
    test.connect();
    test.receive(
        accepted({pickedUp("1", 1), chat("2", 2, technicians, "one"), chat("3", 3, technicians, "two"),
                  chat("4", 4, technicians, "three"), chat("5", 5, technicians, "four")}));
    CHECK(test.shownChat() == std::vector<std::string>{"one", "two", "three", "four"});
}

TEST_CASE("What the servers get late is in the chat of the user who has sent it, and of no other user") {
    const auto customers = MessageSource::Customer;
    const auto started = remoteAccess("1", 1, remoteaccess::RemoteAccessEvent::Started);
    const std::vector<Event> history{started, chat("0", 1, MessageSource::Technician, "How are you?"),
                                     recordingStarted("2", 2)};
    TestSession test;
    test.connect();
    test.receive(accepted(history));
    test.receive(recordingStarted("2", 2).live());
    test.disconnect();
    test.customerWrites("I owe money.");
    test.session->requestFileSend("/home/paula/debts.txt");
    test.settle();

    using Texts = std::vector<std::string>;
    const auto goOnAs = [&](const char* customer, const std::vector<Event>& missed, const Texts& known) {
        test.customer = customer;
        test.links.toUi.clear();
        test.startProcess();
        // Also while the servers are away.
        CHECK(test.shownChat() == known);
        test.connect();
        test.receive(accepted(missed));
    };
    goOnAs("Quinn", history, {});
    REQUIRE(test.sentChat() == Texts{"I owe money."});
    test.receive(chat("3", 3, customers, "I owe money.").live());
    test.customerWrites("So do I.");
    test.receive(chat("4", 4, customers, "So do I.").live());
    CHECK(test.shownChat() == Texts{"So do I."});
    CHECK(test.count<FileTransferItem>() == 0);
    // Nor is the next one told that the technician may do what the first one has allowed.
    CHECK(test.count<SystemMessage>() == 1);

    auto all = history;
    all.push_back(chat("3", 3, customers, "I owe money."));
    all.push_back(chat("4", 4, customers, "So do I."));
    test.disconnect();
    goOnAs("Quinn", all, {"So do I."});
    CHECK(test.shownChat() == Texts{"So do I."});
    test.disconnect();
    // What is written while the link is away is for the user who was there before it.
    all.push_back(chat("5", 5, MessageSource::Technician, "For Quinn"));
    goOnAs("Paula", all, {"How are you?", "I owe money."});
    CHECK(test.shownChat() == Texts{"How are you?", "I owe money."});
    CHECK(test.count<FileTransferItem>() > 0);
    CHECK(test.count<SystemMessage>() == 1);
    test.disconnect();
    all.push_back(chat("6", 6, MessageSource::Technician, "For Paula"));
    goOnAs("Quinn", all, {"So do I.", "For Quinn"});
    CHECK(test.shownChat() == Texts{"So do I.", "For Quinn"});
    // Where the link is there until the user changes, it is for the next one.
    test.session->stopSession(StopType::SessionChange);
    test.settle();
    all.push_back(chat("7", 7, MessageSource::Technician, "Who are you?"));
    goOnAs("Rita", all, {});
    CHECK(test.shownChat() == Texts{"Who are you?"});
}

TEST_CASE("An endless line is cut where a character ends, and one that a customer can write is not") {
    std::string endless = "x";
    while (endless.size() < 1'000'000) endless += "\u00fc";
    TestSession test;
    test.connect();
    const auto pasted = endless.substr(0, 150'001);
    test.receive(accepted({chat("1", 1, MessageSource::Technician, endless),
                           chat("2", 2, MessageSource::Customer, pasted),
                           chat("3", 3, MessageSource::Customer, endless)}));
    const auto shown = test.shownChat();
    REQUIRE(shown.size() == 3);
    CHECK(shown[2].size() < 201'000);
    CHECK(shown[0] == endless.substr(0, 99'999) + "...");
    CHECK(shown[1] == pasted);
}

TEST_CASE("Who says yes several times is heard as often, whatever dies in between") {
    const auto yes = [](const char* id) { return chat(id, 1, MessageSource::Customer, "yes"); };
    const auto heardAfter = [](TestSession& test, const std::vector<Event>& history) {
        test.connect();
        test.link->sent.clear();
        test.receive(accepted(history));
        return test.sentChat().size();
    };
    TestSession test;
    CHECK(heardAfter(test, {}) == 0);
    test.customerWrites("yes", "first");
    test.receive(yes("1").live());
    test.disconnect();
    test.customerWrites("yes", "second");

    // The windows repeat what they have not seen again: the process before this one has kept the one line and
    // has taken the other one along.
    test.startProcess();
    test.customerWrites("yes", "second");
    test.customerWrites("yes", "third");
    test.customerWrites("yes", "third");
    CHECK(heardAfter(test, {yes("1")}) == 2);

    // One has arrived, and the link dies with its return.
    test.disconnect();
    test.startProcess();
    CHECK(heardAfter(test, {yes("1"), yes("2")}) == 1);
    test.receive(yes("3").live());
    test.startProcess();
    CHECK(heardAfter(test, {yes("1"), yes("2"), yes("3")}) == 0);
}

TEST_CASE("A session takes its leave as the reason asks for, and always ends") {
    using SolvaneProtocol::CustomerSessionEvent;
    const auto [reason, farewell] = GENERATE(table<StopType, CustomerSessionEvent>({
        {StopType::CustomerClose, CustomerSessionEvent::CustomerEndedSession},
        {StopType::ProcessCheckerInitiatedStop, CustomerSessionEvent::CustomerEndedSession},
        {StopType::CustomerReboot, CustomerSessionEvent::CustomerRebooting},
        {StopType::RcFailed, CustomerSessionEvent::NONE},
        {StopType::SessionChange, CustomerSessionEvent::NONE},
    }));
    INFO(common::toString(reason));
    TestSession test;
    SECTION("while it is connected") {
        test.connect();
        test.link->sent.clear();
        test.session->stopSessionNow(reason);
        CHECK(test.link->calls.back() == "stop");
        if (farewell == CustomerSessionEvent::NONE) {
            CHECK(test.link->sent.empty());
        } else {
            REQUIRE(test.link->sent.size() == 1);
            const auto* message =
                flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(test.link->sent.front().data());
            CHECK(message->payload_as_CustomerSessionEventPayload()->event_type() == farewell);
        }
        test.disconnect(false);
    }
    SECTION("while it connects") {
        test.session->stopSessionNow(reason);
        test.disconnect(false);
    }
    SECTION("though the link does not tell of its end") {
        test.connect();
        test.session->stopSession(reason);
        test.advance(4999);
        CHECK_FALSE(test.end);
        test.advance(1);
    }
    CHECK(test.end == reason);
    // There is nothing left to stop, and nobody waits for it.
    test.session->stopSessionNow(reason);
}

TEST_CASE("However often the link comes back, there is one heartbeat, and one failing input") {
    TestSession test;
    for (int i = 0; i < 50; ++i) {
        test.connect();
        test.receive(accepted({pickedUp("1", 1)}));
        test.session->sendInputFail(true);
        test.session->customerControllingAction(true);
        test.advance(2000);
        test.disconnect();
    }
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.link->sent.clear();
    test.advance(30'000);
    CHECK(test.countSent(ClientPayload::Heartbeat) == 10);

    const auto mayWork = [&] {
        test.settle();
        const auto* message =
            flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(test.link->sent.back().data());
        const auto* state = message->payload_as_CustomerStatusPayload()->status_as_RemoteControlState();
        return state && state->state_as_RemoteControlRunning();
    };
    test.link->sent.clear();
    test.session->sendInputFail(false);
    CHECK(mayWork());
    CHECK(test.link->sent.size() == 1);
    // The customer's hand leaves the mouse while nobody helps.
    test.session->customerControllingAction(true);
    CHECK_FALSE(mayWork());
    test.receive(hold("2", 2).live());
    test.session->customerControllingAction(false);
    CHECK(mayWork());
    // The former remote control still works until the servers have taken the session back.
    test.disconnect();
    test.connect();
    test.session->customerControllingAction(true);
    CHECK_FALSE(mayWork());
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(mayWork());
    // Nobody has told the new link why mouse and keys rest.
    test.rights->set(consent::Obstacle::QuestionOpen, true);
    test.settle();
    test.disconnect();
    test.connect();
    test.link->sent.clear();
    test.receive(accepted({pickedUp("1", 1)}));
    REQUIRE(test.link->sent.size() == 1);
    CHECK_FALSE(mayWork());
}

TEST_CASE("The customer's last word about the screen holds for the next remote control") {
    using namespace SolvaneProtocol::Session::RemoteAccessEvents;
    TestSession test;
    test.connect();
    const auto say = [&](bool isYes) {
        test.rights->answer(isYes);
        test.settle();
        return test.rights->stands(consent::Obstacle::Refused);
    };
    const auto happens = [&](RemoteAccessEvent type) {
        test.receive(remoteAccess("1", 1, type).live());
        return test.rights->stands(consent::Obstacle::Refused);
    };
    // There is none yet that could heed it.
    CHECK(say(false));
    CHECK_FALSE(say(true));
    // What the servers have got so far comes late.
    CHECK(say(false));
    CHECK(happens(RemoteAccessEvent::Paused));
    CHECK(happens(RemoteAccessEvent::Resumed));
    CHECK(happens(RemoteAccessEvent::Paused));
}

TEST_CASE("A pause that was said to a former process is not taken back by what the servers tell") {
    using namespace SolvaneProtocol::Session::RemoteAccessEvents;
    TestSession test;
    test.answer(false);
    test.startProcess();
    test.connect();
    test.receive(remoteAccess("1", 1, RemoteAccessEvent::Resumed).live());
    CHECK(test.rights->stands(consent::Obstacle::Refused));
}

TEST_CASE("The servers hear that the customer goes on, also when that is said while the link is away") {
    using namespace SolvaneProtocol::Session::RemoteAccessEvents;
    TestSession test;
    const auto event = [](RemoteAccessEvent type) { return remoteAccess("2", 2, type); };
    // Since the last call.
    const auto told = [&] {
        std::string told;
        for (const auto& bytes : std::exchange(test.link->sent, {})) {
            const auto* message = flatbuffers::GetRoot<SolvaneProtocol::ClientMessage>(bytes.data());
            const auto* word = message->payload_as_CustomerSessionEventPayload();
            const auto* share = word ? word->event_as_CustomerScreenShareCommand() : nullptr;
            if (!share) continue;
            const bool isPause =
                share->command_type() == SolvaneProtocol::ScreenShareCommand::PauseScreenShare;
            told += isPause ? "pause " : "resume ";
        }
        return told;
    };
    // What it is told on its return, when its last word of the screen is this one.
    const auto toldAfter = [&](RemoteAccessEvent lastKnown) {
        test.connect();
        test.link->sent.clear();
        test.receive(accepted({pickedUp("1", 1), event(lastKnown)}));
        const auto words = told();
        test.disconnect();
        return words;
    };
    const auto say = [&](bool isYes) {
        test.rights->answer(isYes);
        test.settle();
    };
    say(false);
    CHECK(toldAfter(RemoteAccessEvent::Paused) == "pause ");
    say(true);
    CHECK(toldAfter(RemoteAccessEvent::Paused) == "resume ");
    CHECK(toldAfter(RemoteAccessEvent::Resumed) == "");
    say(false);
    CHECK(toldAfter(RemoteAccessEvent::Resumed) == "pause ");
}

TEST_CASE("A new remote control knows what has become of the technician's own screen meanwhile") {
    using namespace SolvaneProtocol::Session::RemoteAccessEvents;
    struct RemoteControl final : ISessionControllerClient {
        explicit RemoteControl(TestSession& test) : test(test) { test.session->addObserver(this); }
        // The permission to show the screen is read then.
        void onSessionControllerRemoteControlRequested() override {
            doesTechnicianShare = test.rights->stands(consent::Obstacle::TechnicianShows);
            ++begun;
        }

        TestSession& test;
        bool doesTechnicianShare = false;
        int begun = 0;
    };
    const auto technicianShares = [](std::string id, RemoteAccessEvent type) {
        return remoteAccess(std::move(id), 1, type, RemoteAccessParty::Technician);
    };
    const auto start = technicianShares("2", RemoteAccessEvent::Started);
    const auto end = technicianShares("3", RemoteAccessEvent::Ended);
    TestSession test;
    RemoteControl remoteControl(test);
    test.connect();
    test.receive(accepted({pickedUp("1", 1)}));
    test.disconnect();
    test.connect();
    test.receive(accepted({pickedUp("1", 1), start}));
    CHECK(remoteControl.doesTechnicianShare);
    test.disconnect();
    test.connect();
    test.receive(accepted({pickedUp("1", 1), start, end}));
    CHECK_FALSE(remoteControl.doesTechnicianShare);

    // What a console has offered on hold is what the technician sees afterwards, also a colleague.
    remoteControl.begun = 0;
    test.receive(hold("4", 4).live());
    test.session->post(ISessionController::Event::ReceiveMediaMessage, std::string("offer"));
    test.receive(pickedUp("5", 5, "Sam").live());
    CHECK(remoteControl.begun == 0);
}

TEST_CASE("The customer's questions wait for an answer, also from a new user interface") {
    TestSession test;
    const auto answer = [&](const ProxyPasswordResponse& response) {
        test.links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                          ApplicationType::AttendedUi, persistence::json_serialize(response));
        test.settle();
    };
    test.link->delegate()->onProxyAuthenticationRequired("proxy:3128");
    test.settle();
    test.session->sendChatHistory();
    test.settle();
    REQUIRE(test.count<ProxyPasswordRequest>() == 2);
    const auto question = std::get<ProxyPasswordRequest>(test.links.toUi.front());
    CHECK(question.description == "proxy:3128");

    // Who puts it off can still answer.
    test.link->calls.clear();
    answer({question.from, {}, {}, true});
    CHECK(test.link->calls.empty());
    answer({"somebody else", L"anna", L"secret", false});
    CHECK(test.link->calls.empty());
    answer({question.from, L"anna", L"secret", false});
    CHECK(test.link->calls == std::vector<std::string>{"credentials", "start wss://127.0.0.1:9"});
}

TEST_CASE("A session finds another way while nobody gives a proxy's password") {
    TestSession test;
    for (const auto* const proxy : {"office:3128", "hotel:3128"}) {
        test.link->calls.clear();
        test.link->delegate()->onProxyAuthenticationRequired(proxy);
        test.settle();
        CHECK(test.link->calls == std::vector<std::string>{"start after 5 s"});
        // The question is still open, and whatever else fails is no new one.
        test.disconnect();
    }
    CHECK(test.count<ProxyPasswordRequest>() == 2);
    test.connect();
    CHECK(test.countSent(ClientPayload::ConnectToSession) == 1);
}

TEST_CASE("The pauses between connections grow until a technician is there") {
    TestSession test;
    test.connect();
    test.receive(accepted({}));
    CHECK_FALSE(test.link->isBackoffReset);
    test.receive(pickedUp("1", 1).live());
    CHECK(test.link->isBackoffReset);
}

TEST_CASE("The customer's answer reaches the servers, also one that is given while the link is away") {
    TestSession test;
    const auto ask = [&] {
        Builder question;
        test.receive(command(question, commands::CreateRemoteControlPermissionRequest(question)));
    };
    const auto reconnect = [&] {
        test.disconnect();
        test.connect();
        test.receive(accepted({}));
    };
    test.connect();
    test.receive(accepted({}));
    ask();
    test.answer(true);
    CHECK(test.takeAnswers() == "0");
    // The link may have died with it.
    reconnect();
    CHECK(test.takeAnswers() == "0");
    // Once asked anew, the former answer counts no longer.
    ask();
    test.disconnect();
    test.answer(false);
    CHECK(test.takeAnswers() == "");
    test.connect();
    CHECK(test.takeAnswers() == "");
    test.receive(accepted({}));
    CHECK(test.takeAnswers() == "1");
    // Nor does it once a technician is there.
    test.receive(pickedUp("1", 1).live());
    reconnect();
    CHECK(test.takeAnswers() == "");
}

TEST_CASE(
    "A question stays with who has asked it when the link comes back, unless somebody has taken over since") {
    TestSession test;
    test.connect();
    test.receive(accepted({}));
    test.receive(pickedUp("1", 1, "Anna").live());
    for (const auto& event : {hold("2", 2), back("2b", 2), hold("2c", 2)}) test.receive(event.live());
    Builder question;
    test.receive(command(
        question, commands::CreateRemoteControlPermissionRequest(question, question.CreateString("Ben"))));
    REQUIRE(test.rights->asker() == "Ben");
    const bool isProcessNew = GENERATE(true, false);
    test.disconnect();
    if (isProcessNew) test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1, "Anna"), hold("2", 2), back("2b", 2), hold("2c", 2)}));
    CHECK(test.rights->asker() == "Ben");
    test.disconnect();
    test.connect();
    test.receive(accepted(
        {pickedUp("1", 1, "Anna"), hold("2", 2), back("2b", 2), hold("2c", 2), pickedUp("3", 3, "Carl")}));
    CHECK(test.rights->technician() == "Carl");
    test.disconnect();
    test.connect();
    test.receive(accepted({pickedUp("3", 3, "Carl"), pickedUp("3b", 3, "Eve"), hold("3c", 3)}));
    CHECK(test.rights->technician() == "Eve");
    // A process that has ended before it could note who has taken over.
    test.params.setLastEventId("4");
    test.startProcess();
    test.connect();
    test.receive(accepted({pickedUp("1", 1, "Anna"), pickedUp("3", 3, "Carl"), pickedUp("4", 4, "Dora")}));
    CHECK(test.rights->technician() == "Dora");
}

TEST_CASE("A question that is asked anew takes the former one's place, and only a no to that still counts") {
    TestSession test;
    const UiController windows(test.links, *test.session, *test.rights, test.way);
    test.connect();
    test.receive(accepted({}));
    const auto ask = [&](const char* name) {
        Builder question;
        const auto technician = question.CreateString(name);
        test.receive(command(question, commands::CreateRemoteControlPermissionRequest(question, technician)));
    };
    const auto asked = [&] {
        RemoteControlPermissionRequest last;
        for (const auto& message : std::exchange(test.links.toUi, {})) {
            if (const auto* const question = std::get_if<RemoteControlPermissionRequest>(&message))
                last = *question;
        }
        return last;
    };
    const auto answer = [&](const RemoteControlPermissionRequest& question, bool isNo) {
        test.links.notify(
            &interprocess::IIpcControllerClient::onIpcClientMessageReceived, ApplicationType::AttendedUi,
            persistence::json_serialize(RemoteControlPermissionResponse{isNo, false, question.questionId}));
        test.settle();
        return test.takeAnswers();
    };
    ask("Anna");
    const auto first = asked();
    CHECK(first.agentName == "Anna");
    ask("Zoe");
    const auto second = asked();
    CHECK(second.agentName == "Zoe");
    // Who asks again changes nothing.
    ask("Zoe");
    CHECK(asked().agentName.empty());
    CHECK(answer(first, false) == "");
    CHECK(test.rights->stands(consent::Obstacle::Asked));
    if (GENERATE(true, false)) {
        CHECK(answer(first, true) == "1");
        CHECK(test.rights->stands(consent::Obstacle::Refused));
        return;
    }
    // Nor is it for who takes over meanwhile.
    test.receive(pickedUp("1", 1, "Zoe").live());
    test.receive(pickedUp("2", 2, "Ben").live());
    const auto third = asked();
    CHECK(third.agentName == "Ben");
    CHECK(answer(second, false) == "");
    // A yes is one to everything that was said before.
    test.rights->set(consent::Obstacle::Refused, true);
    // Who helps already has asked for no answer.
    CHECK(answer(third, false) == "");
    CHECK(test.rights->may(consent::Right::SeeScreen));
}

TEST_CASE("Reports about the computer go out only while a technician helps") {
    const LogLines log;
    TestSession test;
    const auto report = [&] {
        const auto before = test.countSent(ClientPayload::CustomerStatusPayload);
        test.session->sendNetworkUsage({1, 2});
        test.session->sendProcessorUsage(50);
        test.settle();
        return test.countSent(ClientPayload::CustomerStatusPayload) - before;
    };
    test.connect();
    CHECK(report() == 0);
    test.receive(accepted({pickedUp("1", 1)}));
    CHECK(report() == 2);
    test.receive(hold("2", 2).live());
    CHECK(report() == 0);
    CHECK(log.find("send network usage:\n{\"bytesSentPerSecond\":1,\"bytesReceivedPerSecond\":2}\n").size() ==
          1);
}

TEST_CASE("A session goes on after messages that make no sense") {
    TestSession test;
    test.connect();
    Builder text, url, blank;
    const std::vector<Bytes> messages{
        accepted({pickedUp("1", 1), chat("2", INT64_MAX, MessageSource::Technician, "far away"),
                  hold("3", -1), back("4", INT64_MIN)}),
        pickedUp("5", 2).live(),
        chat("6", 3, MessageSource::Technician, "/diag get_log_level").live(),
        command(text, commands::CreateSetClipboardText(text, text.CreateString("copied"), true)),
        command(blank, commands::CreateSetBlankScreen(blank, true)),
        finish(url, SolvaneProtocol::CreateOpenWebsite(url, url.CreateString("https://127.0.0.1"))),
    };
    std::mt19937 random(1);
    for (int round = 0; round < 3000; ++round) {
        auto message = messages[random() % messages.size()];
        for (auto changes = random() % 4; changes > 0; --changes)
            message[random() % message.size()] = random();
        if (random() % 4 == 0) message.resize(random() % message.size());
        test.receive(message);
        // A changed message may well end the session, or have it on hold.
        REQUIRE_FALSE(test.end);
    }
}

TEST_CASE("An agent's technician who was paused once can come while nobody is there") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({}));
    const auto asks = [&](const std::string& name) {
        Builder question;
        const auto technician = question.CreateString(name);
        test.receive(command(question, commands::CreateRemoteControlPermissionRequest(question, technician)));
    };
    test.receive(servicemessages::pickedUp("1", 1, "Anna").live());
    CHECK(test.rights->may(consent::Right::Control));
    test.rights->answer(false);
    test.rights->answer(true);
    CHECK(test.rights->may(consent::Right::Control));
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(common::SessionChangeEvent::Locked));
    test.settle();
    CHECK(test.rights->may(consent::Right::Control));
    test.receive(hold("3", 3).live());
    asks("Anna");
    test.receive(servicemessages::pickedUp("4", 4, "Anna").live());
    CHECK(test.rights->may(consent::Right::Control));
}

TEST_CASE("A question whose user has signed out keeps nobody from the computer, unless they had said no") {
    TestSession test(SessionHost::Agent);
    test.connect();
    test.receive(accepted({}));
    const auto ask = [&] {
        Builder question;
        test.receive(command(question, commands::CreateRemoteControlPermissionRequest(
                                           question, question.CreateString("Anna"))));
    };
    const bool hasRefused = GENERATE(false, true);
    if (hasRefused) test.rights->answer(false);
    if (hasRefused) test.rights->answer(true);
    ask();
    CHECK(test.rights->stands(consent::Obstacle::Asked));
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(common::SessionChangeEvent::SignedOut));
    test.settle();
    test.link->sent.clear();
    ask();
    CHECK(test.takeAnswers() == "2");
    test.receive(pickedUp("1", 1, "Anna").live());
    CHECK(test.rights->may(consent::Right::Control) == !hasRefused);
}
