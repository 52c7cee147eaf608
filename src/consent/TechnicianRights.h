#pragma once

#include <functional>
#include <string>

#include <boost/signals2/signal.hpp>

#include "consent/CustomersWord.h"
#include "system/ISafeStore.h"

namespace consent {

// What a technician can do on the customer's computer. Each command names the right that it needs.
enum class Right {
    // Have a question shown to the customer. New windows show it again.
    AskCustomer,
    // The clipboard as well.
    SeeScreen,
    // What runs on the computer, and how busy it is.
    SeeSystem,
    // Mouse, keys and whiteboard.
    Control,
    // Everything else that changes something on the computer.
    Change,
    ReadFiles,
};

// Why a technician may not do something. Most obstacles stand from the start of the process, until the code
// that knows better removes them.
enum class Obstacle {
    // The customer's word. The session's store keeps these three, by their number: the next main process may
    // begin with nobody signed in, and so without a user's file that tells of a no.
    Asked,
    Refused,
    Ended,
    // No technician has picked the session up, or it is on hold.
    NobodyHelps,
    // The customer has a desktop, but no windows in which to pause or end the session.
    NoWindows,
    // A click of the technician could answer the customer's question.
    QuestionOpen,
    // The customer sees the screen of the technician.
    TechnicianShows,
    // It is a remote view, without mouse and keys.
    OnlyLooks,
    FilesNotAllowed,
};

// The gate: decides what the technician may do at this moment. The main process has one, on its main thread.
//
//   The customer                            The technician
//   says "Let's start", "Resume Sharing"    may help
//   says "Not now", "Pause Sharing"         sees nothing and does nothing
//   has not answered yet                    the same
//   is silent until the question's end      may help, unless the customer has said no before in this session
//   ends the session                        sees nothing and does nothing, for good
class TechnicianRights {
public:
    // The store must outlive the object. Without a customer, as in most sessions of an agent, the technician
    // sees the files without a question.
    TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                     std::function<CustomersWord()> word = CustomersWord::ofUser);

    bool may(Right right) const { return (_obstacles & obstaclesTo(right)) == 0; }
    // Whether a long task, such as the transfer of a file, goes on, waits or ends. It goes on while the
    // session is on hold or a question is open.
    enum class Answer { Yes, Hold, Refuse };
    Answer mayGoOn(Right right) const;
    bool stands(Obstacle obstacle) const { return (_obstacles & bit(obstacle)) != 0; }
    // Whether the customer has refused help or ended the session.
    bool isRefused() const { return stands(Obstacle::Refused) || stands(Obstacle::Ended); }
    void set(Obstacle obstacle, bool stands);

    // The customer is asked whether the technician may help. Until the answer no technician may do anything.
    void ask(const std::string& technician);
    bool isAskedFor(const std::string& technician) const;
    // The technician of the latest question, or the one who has come to help since.
    const std::string& asker() const { return _asker; }
    // The customer answers the question, or clicks "Pause Sharing" or "Resume Sharing". Each of them closes
    // the question, and a yes ends every no before it.
    void answer(bool isYes);
    // Reads the customer's word from the disk. The windows may have crashed before they could tell it.
    void readWord() { change(_obstacles | wordOnDisk()); }

    // Whether the customer has said no once in this session. From then on silence is no yes, and each new
    // technician needs a yes.
    bool hasRefused() const { return _hasRefused; }

    // The user at the computer, empty with nobody signed in, and the technician who helps. A yes to the files
    // is for these two alone.
    const std::string& customer() const { return _customer; }
    const std::string& technician() const { return _technician; }
    void setCustomer(const std::string& user);
    // A technician picks the session up or takes it over. Returns whether the customer has to be asked for
    // this technician first.
    bool setTechnician(const std::string& name);

    // Calls the listener at each change, until the subscription ends.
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
    Obstacles wordOnDisk() const;
    void setAsker(const std::string& technician);
    // The listeners hear of another user or technician even if that changes no obstacle.
    void change(Obstacles obstacles, bool isOther = false);

    common::ISafeStore& _store;
    const bool _hasCustomer;
    const std::function<CustomersWord()> _word;
    Obstacles _obstacles;
    std::string _asker, _customer, _technician;
    bool _hasRefused;
    mutable boost::signals2::signal<void()> _changed;
};

} // namespace consent
