#pragma once

#include <functional>
#include <map>
#include <string_view>

#include "Journal.h"
#include "Json.h"
#include "SessionMessages.h"
#include "SharedFiles.h"

// A support session, from its PIN to its end. It is a list of events. The client gets each new event at once,
// and the whole list when it connects again.
class Session {
public:
    // The client on the customer's computer.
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
        // For a session on a device without the need for a user: the device, and the technician who has
        // opened the session.
        unsigned device = 0;
        std::string technician;
        // Whether the signed-in user is asked first.
        bool isAsked = false;
    };
    // `events` are those that the journal has stored. New ones are added to the journal.
    Session(Facts facts, SessionMessages& messages, TellPage tellPage, Journal journal,
            const std::vector<std::string>& events = {});

    const Facts& facts() const { return _facts; }
    // The path at which a client gets the session's parameters.
    std::string parametersPath() const { return "/downloadApplet?session=" + _facts.id; }
    bool hasEnded() const { return _stage == Stage::Ended; }
    bool hasCustomer() const { return _client && !hasEnded(); }
    // A short description for people.
    std::string description() const;
    // The state for the page. Each change is sent as an event. The whole state includes the events and the
    // latest statuses of the client.
    Json state() const;
    Json whole() const;
    // The latest status of each kind, as JSON.
    const std::map<std::string, std::string>& statuses() const { return _statuses; }

    // -- Actions of the technician. Each throws the reason when it is not possible.

    // Asks the customer for remote control. Clients don't ask while a technician helps, so the session is on
    // hold until the answer.
    void ask(std::string_view technician);
    void pickUp(std::string_view technician);
    void handOver(std::string_view technician);
    void hold();
    void resume();
    void chat(std::string_view text);
    // Returns the id of the file.
    std::string offerFile(std::string_view name, std::shared_ptr<StoredFile> bytes);
    void cancelFile(const std::string& guid);
    void end();
    // Send any event or any other message, by its name in the schema. Messages need a connected client.
    void happen(std::string_view type, const Json& event = {});
    void send(std::string_view type, const Json& payload);
    void command(std::string_view type, const Json& command);
    // A window has opened or closed the view of the customer's computer. The client reports while a view is
    // open.
    void look(bool isLooking);

    // -- Messages of the client.

    void join(Client& client, const SolvaneProtocol::ClientMessage& hello);
    void leave();
    bool isWith(const Client& client) const { return _client == &client; }
    void take(const SolvaneProtocol::ClientMessage& message);

    // -- Results of file transfers.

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
    // The state that follows from the events.
    Stage _stage = Stage::Waiting;
    std::string _technician;
    bool _isShared = false;
    bool _isPaused = false;
    bool _isRecorded = false;

    // Null after a restart of this program.
    Client* _client = nullptr;
    int _viewers = 0;
    // What the client was told last.
    bool _isReporting = false;
    std::string _computer;
    Answer _answer;
    // Whether the customer's last answer was a refusal.
    bool _isRefused = false;
    bool _resumesAfterAnswer = false;
    // The latest status of each kind.
    std::map<std::string, std::string> _statuses;
};
