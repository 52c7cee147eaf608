#pragma once

#include <functional>
#include <string>

#include <boost/signals2/signal.hpp>

#include "consent/CustomersWord.h"
#include "system/ISafeStore.h"

namespace consent {

// What a technician can do at the customer's. Each command, message and channel names the one that it needs.
enum class Right {
    // By a question, which windows that are still to come ask then.
    AskCustomer,
    // With what the customer copies.
    SeeScreen,
    // Mouse, keys and whiteboard.
    Control,
    // Whatever else changes what the customer has.
    Change,
    ReadFiles,
};

// Why a technician may not. Each stands from the start of the process, until its owner takes it away.
enum class Obstacle {
    // The customer's word, which the next process finds in the session's store. Kept by its number.
    Asked,
    Refused,
    Ended,
    // Nobody has picked the session up, or it is on hold.
    NobodyHelps,
    // The customer has a desktop, and no windows in which to pause and to end the session.
    NoWindows,
    // What the technician clicks now could be the answer.
    QuestionOpen,
    // The technician shows a screen of their own.
    TechnicianShows,
    // The customer has been told that the technician sees the screen, and of nothing more.
    OnlyLooks,
    FilesNotAllowed,
};

// The gate: decides what the technician may do at this moment, for the whole process. Lives on the main
// thread.
//
//   The customer                            The technician
//   says "Let's start", "Resume Sharing"    may help
//   says "Not now", "Pause Sharing"         sees nothing and does nothing
//   has not answered yet                    the same
//   is silent until the question's end      may help, unless the customer has said no before in this session
//   ends the session                        sees nothing and does nothing, for good
class TechnicianRights {
public:
    // The store must outlive the object. Where nobody has to sit at the computer, the files need no answer.
    TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                     std::function<CustomersWord()> word = CustomersWord::ofUser);

    bool may(Right right) const { return (_obstacles & obstaclesTo(right)) == 0; }
    // Whether something that takes its time goes on, waits or ends. Neither a technician who is away for a
    // moment nor a question for the customer stops it.
    enum class Answer { Yes, Hold, Refuse };
    Answer mayGoOn(Right right) const;
    bool stands(Obstacle obstacle) const { return (_obstacles & bit(obstacle)) != 0; }
    // The customer has said no, whatever else stands in the way.
    bool isRefused() const { return stands(Obstacle::Refused) || stands(Obstacle::Ended); }
    void set(Obstacle obstacle, bool stands);

    // Until the customer has answered whether this technician may help, nobody may do anything.
    void ask(const std::string& technician);
    bool isAskedFor(const std::string& technician) const;
    // The technician whom the customer has been asked for last, or has let help since.
    const std::string& asker() const { return _asker; }
    // The customer's latest word on whether they are helped, be it to the question or by the sharing bar. It
    // ends the question, and whatever no they have said before.
    void answer(bool isYes);
    // Reads what the windows have written down, though nobody may have told it.
    void heed() { heed(_obstacles); }

    // The customer has said no once in this session. From then on silence is no yes, and they are asked for
    // each new technician.
    bool hasRefused() const { return _hasRefused; }

    // The user at the computer, if any, and the technician who helps. A yes to the files is for these two
    // alone.
    const std::string& customer() const { return _customer; }
    const std::string& technician() const { return _technician; }
    void setCustomer(const std::string& user);
    // A technician picks the session up or takes it over. Returns whether the customer has to be asked for
    // this technician first.
    bool setTechnician(const std::string& name);

    // Called at once whenever something has changed, until the subscription ends.
    using Subscription = boost::signals2::scoped_connection;
    [[nodiscard]] Subscription onChange(std::function<void()> listener) const {
        return _changed.connect(std::move(listener));
    }

private:
    using Obstacles = unsigned;

    static constexpr Obstacles bit(Obstacle obstacle) { return 1U << static_cast<unsigned>(obstacle); }
    // Asked, Refused and Ended.
    static constexpr Obstacles customersWord = 0b111;
    static Obstacles obstaclesTo(Right right);
    Obstacles closedFiles() const { return _hasCustomer ? bit(Obstacle::FilesNotAllowed) : 0; }
    void heed(Obstacles obstacles);
    void setAsker(const std::string& technician);
    void change(Obstacles obstacles);

    common::ISafeStore& _store;
    const bool _hasCustomer;
    const std::function<CustomersWord()> _word;
    Obstacles _obstacles;
    std::string _asker, _customer, _technician;
    bool _hasRefused;
    mutable boost::signals2::signal<void()> _changed;
};

} // namespace consent
