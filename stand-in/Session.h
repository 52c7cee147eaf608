#pragma once

#include <functional>
#include <map>
#include <string_view>

#include "Journal.h"
#include "Json.h"
#include "SessionMessages.h"
#include "SharedFiles.h"

// A support session, from the PIN that a customer gets to its end. What happens in it is a list of events:
// the client gets each as it happens, and all of them whenever it comes back.
class Session {
public:
    // The computer at the other end.
    class Client {
    public:
        virtual ~Client() = default;
        virtual void sendMessage(std::string message) = 0;
        virtual void dismiss() = 0;
    };
    using TellPage = std::function<void(const Json& event)>;

    struct Facts {
        unsigned number = 0; // for people
        std::string id;
        std::string pin;
        // Where nobody sits at the computer: its device, and who has opened the session there.
        unsigned device = 0;
        std::string technician;
        // First whoever is signed in there.
        bool isAsked = false;
    };
    // The events are those that the journal has kept. It gets the coming ones.
    Session(Facts facts, SessionMessages& messages, TellPage tellPage, Journal journal,
            const std::vector<std::string>& events = {});

    const Facts& facts() const { return _facts; }
    // Under which a client finds the session's parameters.
    std::string parametersPath() const { return "/downloadApplet?session=" + _facts.id; }
    bool hasEnded() const { return _stage == Stage::Ended; }
    bool hasCustomer() const { return _client && !hasEnded(); }
    // In a few words, for people.
    std::string description() const;
    // How it stands, for the page, which gets every change of it as an event. The whole has the events and
    // the client's latest statuses too.
    Json state() const;
    Json whole() const;
    // The client's latest of each kind, as JSON.
    const std::map<std::string, std::string>& statuses() const { return _statuses; }

    // -- What the technician does. Each throws with the reason when it can't be done.

    // Asks the customer for remote control. Clients don't ask while somebody helps, so the session is on hold
    // until the answer.
    void ask(std::string_view technician);
    void pickUp(std::string_view technician);
    void handOver(std::string_view technician);
    void hold();
    void resume();
    void chat(std::string_view text);
    // Returns the file's identifier.
    std::string offerFile(std::string_view name, std::shared_ptr<StoredFile> bytes);
    void cancelFile(const std::string& guid);
    void end();
    // Any event, and any other message, as the schema calls them. The latter need a client that is there.
    void happen(std::string_view type, const Json& event = {});
    void send(std::string_view type, const Json& payload);
    void command(std::string_view type, const Json& command);
    // Somebody has opened the view of the customer's computer, or closed it. The client reports for as long
    // as there is anybody.
    void look(bool isLooking);

    // -- What the client does.

    void join(Client& client, const SolvaneProtocol::ClientMessage& hello);
    void leave();
    bool isWith(const Client& client) const { return _client == &client; }
    void take(const SolvaneProtocol::ClientMessage& message);

    // -- What comes of their files.

    SharedFiles& files() { return _files; }
    void startFetching(const std::string& guid);
    void finishFile(const std::string& guid);
    void tellProgress(const std::string& guid, std::uint64_t done, std::uint64_t size) const;

private:
    enum class Stage { Waiting, Arrived, PickedUp, OnHold, Ended };
    enum class Answer { None, Asked, Accepted, Denied, NoUser };

    void learn(SessionEvent event);
    void takeEvent(const SolvaneProtocol::CustomerSessionEventPayload& event);
    void takeFileEvent(const SharedFiles::Payload& event);
    void takeAnswer(SolvaneProtocol::PermissionResponse response);
    void stayWithoutAnswer(Answer otherwise);
    void continueHelp();
    void share();
    void adaptReports();
    void tellState() const { _tellPage(state()); }
    void tellPage(const SolvaneProtocol::ClientMessage& message);

    const Facts _facts;
    SessionMessages& _messages;
    const TellPage _tellPage;
    const Journal _journal;

    std::vector<SessionEvent> _events;
    SharedFiles _files;
    // What follows from them.
    Stage _stage = Stage::Waiting;
    std::string _technician;
    bool _isShared = false;
    bool _isPaused = false;
    bool _isRecorded = false;

    // Gone when the service is restarted.
    Client* _client = nullptr;
    int _viewers = 0;
    // What the client was told last.
    bool _isReporting = false;
    std::string _computer;
    Answer _answer;
    // The last answer that somebody gave was a no.
    bool _isRefused = false;
    bool _resumesAfterAnswer = false;
    // The last of each kind.
    std::map<std::string, std::string> _statuses;
};
