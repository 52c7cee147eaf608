#pragma once

#include <functional>

#include <boost/signals2/signal.hpp>

#include "consent/CustomersWord.h"

namespace consent {

// What a technician can do at the customer's. Each command, message and channel names the one that it needs.
enum class Right {
    // By a question. Windows that are still to come ask it then.
    AskCustomer,
    SeeScreen,
    // Mouse, keys and whiteboard, and whatever else comes in front of the customer's eyes.
    Control,
    ChangeComputer,
    ReadFiles,
    GetClipboard,
};

// Why a technician may not. All of them stand until somebody who knows better takes them away.
enum class Obstacle {
    // The customer's word.
    Asked,
    Declined,
    Paused,
    Ended,
    // Nobody has picked the session up, or it is on hold.
    NobodyHelps,
    // The customer has nowhere to pause and to end the session.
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
    // Knows what the customer has said to the processes before this one.
    explicit TechnicianRights(CustomersWord word = CustomersWord()) : _word(std::move(word)) { heed(); }

    bool may(Right right) const;
    bool stands(Obstacle obstacle) const { return (_obstacles & bit(obstacle)) != 0; }
    // The customer has said no, whoever else stands in the way.
    bool isRefused() const {
        return stands(Obstacle::Declined) || stands(Obstacle::Paused) || stands(Obstacle::Ended);
    }
    // Whether it was all that keeps the technician from it, if anything does.
    bool mayWithout(Obstacle obstacle, Right right) const;
    void set(Obstacle obstacle, bool stands);
    // Who is not there can't be asked, and needs no windows.
    void setCustomerAway(bool isAway);

    // The customer's word, which is on the disk before it counts here.
    void say(No no);
    void takeBack(No no, std::optional<std::int64_t> known = {});
    // What others have written down of it since.
    void heed();

    // Called at once whenever something has changed, for whoever shows or does something that lasts. Ends
    // with the subscription.
    using Subscription = boost::signals2::scoped_connection;
    [[nodiscard]] Subscription onChange(std::function<void()> listener) const {
        return _changed.connect(std::move(listener));
    }

private:
    using Obstacles = unsigned;

    static constexpr Obstacles bit(Obstacle obstacle) { return 1U << static_cast<unsigned>(obstacle); }
    static Obstacles obstaclesTo(Right right);
    Obstacles standing() const;
    void change(Obstacles obstacles, bool isCustomerAway);

    const CustomersWord _word;
    Obstacles _obstacles = ~0U & ~(bit(Obstacle::Asked) | bit(Obstacle::Declined) | bit(Obstacle::Paused) |
                                   bit(Obstacle::Ended) | bit(Obstacle::OnlyLooks));
    bool _isCustomerAway = false;
    mutable boost::signals2::signal<void()> _changed;
};

} // namespace consent
