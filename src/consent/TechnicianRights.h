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
    Declined,
    Paused,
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
    // A technician without a name is somebody, too.
    static constexpr char unnamed[] = "?";

    // The store must outlive the object. Where nobody has to sit, the files need no answer.
    TechnicianRights(common::ISafeStore& store, bool hasCustomer,
                     std::function<CustomersWord()> word = CustomersWord::ofWhoIsThere);

    bool may(Right right) const { return (_obstacles & obstaclesTo(right)) == 0; }
    // Whether nothing else keeps the technician from it.
    bool mayWithout(Obstacle obstacle, Right right) const {
        return (_obstacles & obstaclesTo(right) & ~bit(obstacle)) == 0;
    }
    bool stands(Obstacle obstacle) const { return (_obstacles & bit(obstacle)) != 0; }
    // The customer has said no, whoever else stands in the way.
    bool isRefused() const {
        return stands(Obstacle::Declined) || stands(Obstacle::Paused) || stands(Obstacle::Ended);
    }
    void set(Obstacle obstacle, bool stands);

    // Until the customer has answered whether this one may, nobody may do anything.
    void ask(const std::string& technician);
    std::string asker() const;
    void answer(bool isYes);
    // What the windows have written down, though nobody may have told it.
    void heed() { heed(_obstacles); }
    // The customer has said yes to who helps, whatever they had said before. The windows have taken it back
    // before they say so: a later no stands.
    void resume();

    // Who sits there, nobody perhaps, and who helps. The files are for these two alone.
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
    // Asked, Declined, Paused and Ended.
    static constexpr Obstacles customersWord = 0b1111;
    static Obstacles obstaclesTo(Right right);
    Obstacles closedFiles() const { return _hasCustomer ? bit(Obstacle::FilesNotAllowed) : 0; }
    void heed(Obstacles obstacles);
    void change(Obstacles obstacles);

    common::ISafeStore& _store;
    const bool _hasCustomer;
    const std::function<CustomersWord()> _word;
    Obstacles _obstacles;
    std::string _customer, _technician;
    mutable boost::signals2::signal<void()> _changed;
};

} // namespace consent
