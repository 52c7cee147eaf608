#pragma once

#include <functional>
#include <string>

#include <boost/signals2/signal.hpp>

#include "consent/CustomersWord.h"
#include "system/ISafeStore.h"

namespace consent {

// What a technician can do at the customer's. Each command, message and channel names the one that it needs.
enum class Right {
    // By a question. Windows that are still to come ask it then.
    AskCustomer,
    SeeScreen,
    // Mouse, keys and whiteboard.
    Control,
    // Whatever else changes what the customer has.
    Change,
    ReadFiles,
    GetClipboard,
};

// Why a technician may not. All of them stand until somebody who knows better takes them away.
enum class Obstacle {
    // The customer's word, which the next process finds in the session's store. Kept by its number.
    Asked,
    Refused,
    Ended,
    // Nobody has picked the session up, or it is on hold.
    NobodyHelps,
    // The customer has a desktop, and nowhere to pause and to end the session.
    NoWindows,
    // What is clicked now could be the answer.
    QuestionOpen,
    // Instead of the customer's screen, the technician's own is shown.
    TechnicianShows,
    // The customer has been told that the technician can see the screen, and of nothing more.
    OnlyLooks,
    FilesNotAllowed,
};

// Decides what the technician may do at this moment: for the whole process, and nobody else does. Lives on
// the main thread.
class TechnicianRights {
public:
    // The store must outlive the object. Where nobody has to sit, the files need no answer.
    TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                     std::function<CustomersWord()> word = CustomersWord::ofWhoIsThere);

    bool may(Right right) const { return (standing() & obstaclesTo(right)) == 0; }
    // Whether nothing else keeps the technician from it.
    bool mayWithout(Obstacle obstacle, Right right) const {
        return (standing() & obstaclesTo(right) & ~bit(obstacle)) == 0;
    }
    // Whether something that takes its time goes on, waits or ends. Neither a technician who is away for a
    // moment nor a question for the customer stops it.
    enum class Answer { Yes, Hold, Refuse };
    Answer mayGoOn(Right right) const;
    bool stands(Obstacle obstacle) const { return (standing() & bit(obstacle)) != 0; }
    // The customer has said no, whoever else stands in the way.
    bool isRefused() const { return stands(Obstacle::Refused) || stands(Obstacle::Ended); }
    void set(Obstacle obstacle, bool stands);

    // Until the customer has answered whether this technician may, nobody may do anything.
    void ask(const std::string& technician);
    // Whom the latest question or answer was about.
    const std::string& asker() const { return _asker; }
    // The customer's latest word on whether they are helped, be it to the question or by the sharing bar. It
    // ends whatever no they have said before.
    void answer(bool isYes);
    // What the windows have written down, though nobody may have told it.
    void heed() { heed(_obstacles); }
    // Once in this session. From then on silence is no yes, and the customer is asked for each new
    // technician.
    bool hasRefused() const { return _hasRefused; }
    // The customer has said no once, or has a question open, and that was about another technician.
    bool isStranger() const;
    // The servers don't name the technician who returns from hold. A yes that the customer has given
    // meanwhile was for this return.
    void comeBack();

    // The user at the computer, nobody perhaps, and the technician who helps. The files are for these two
    // alone.
    const std::string& customer() const { return _customer; }
    const std::string& technician() const { return _technician; }
    void setCustomer(const std::string& user);
    void setTechnician(const std::string& name);

    // Called at once whenever something has changed, for whoever shows or does something that lasts. Ends
    // with the subscription.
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
    Obstacles standing() const { return _obstacles | (isQuestionDue() ? bit(Obstacle::Asked) : 0); }
    bool isQuestionDue() const { return isStranger() && !(_obstacles & bit(Obstacle::NobodyHelps)); }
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
