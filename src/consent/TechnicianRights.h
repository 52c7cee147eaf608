#pragma once

#include <functional>
#include <set>
#include <utility>

#include <boost/signals2/signal.hpp>

#include "consent/Answers.h"
#include "consent/CustomersWord.h"

namespace consent {

// What a technician can do at the customer's. Each command, message and channel names the one that it needs.
enum class Right {
    // By a question. Windows that are still to come ask it then.
    AskCustomer,
    SeeScreen,
    // Mouse, keys and whiteboard.
    Control,
    // Whatever else changes what the customer has. Who is away has not allowed that by going.
    Change,
    ReadFiles,
    GetClipboard,
};

// Why a technician may not. All of them stand until somebody who knows better takes them away.
enum class Obstacle {
    // The customer's word. Who sits there now has not answered whoever helps now.
    Asked,
    Declined,
    Paused,
    Ended,
    // Nobody was there to be asked.
    Unasked,
    // Nobody has picked the session up, or it is on hold.
    NobodyHelps,
    // The customer has nowhere to pause and to end the session.
    NoWindows,
    // Or does not read there for long that somebody may do anything.
    Unseen,
    // What is clicked now could be the answer.
    QuestionOpen,
    // They have said that the session is to end, and are being asked whether they mean it.
    Leaving,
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
    using WordOf = std::function<CustomersWord(const std::string& user)>;
    // Nobody is spared a rule by having no name.
    static constexpr char unnamed[] = "?";
    // Knows what the customer has said to the processes before this one. Where nobody has to sit, the files
    // need no answer. The store must outlive the object.
    TechnicianRights(common::ISafeStore& store, bool hasCustomer, WordOf wordOf = CustomersWord::of)
        : _hasCustomer(hasCustomer),
          _answers(store, hasCustomer),
          _wordOf(std::move(wordOf)),
          _word(_wordOf(_answers.lastCustomer())) {
        heed();
    }

    bool may(Right right) const;
    bool stands(Obstacle obstacle) const { return (standing() & bit(obstacle)) != 0; }
    // The customer has said no, whoever else stands in the way.
    bool isRefused() const {
        return stands(Obstacle::Declined) || stands(Obstacle::Paused) || stands(Obstacle::Ended);
    }
    // Or to somebody who could come back.
    bool hasRefusedAnybody() const { return isRefused() || _answers.hasRefused(); }
    bool hasRefusedFiles() const { return _answers.hasRefusedFiles(); }
    // Who has refused somebody sits there, and who has not begun the session has never asked for help.
    bool isSilenceYes() const {
        return !isRefused() && _answers.isSilenceYes() && isFor(_answers.customer()) &&
               !(_isSomebodyThere && _isSomebodyThere());
    }
    void distrustSilence() { _answers.distrustSilence(); }
    // Who works at the computer while a question for the control waits is no silence.
    void setHands(std::function<bool()> isSomebodyThere) { _isSomebodyThere = std::move(isSomebodyThere); }
    // At an agent's, they have touched something of late.
    bool isSomebodyThere() const { return !isAway() && (!_isSomebodyThere || _isSomebodyThere()); }
    // Also who is asked for again, once the customer has had their rest.
    void lookForHands() {
        const std::pair now(isSilenceYes(), isAsked(Question::Control));
        if (std::exchange(_lastLook, now) != now) _changed();
    }
    // Whether nothing else keeps the technician from it.
    bool mayWithout(Obstacle obstacle, Right right) const;
    void set(Obstacle obstacle, bool stands);
    // By a password that its user has left for that: nobody has come who could be asked. Holds for these two,
    // until the screen is locked again.
    void setOpenedUnattended(bool isOpened);

    // The customer's word, which is on the disk before it counts here.
    void say(No no);
    // By a click on "Resume", beside which this one was named. Not where a pause has been made after what was
    // known of.
    void resume(std::optional<std::int64_t> known = {}, const std::optional<std::string>& technician = {});
    // A click is lost, and may have been on "Pause" or "End Session". Everybody needs a new yes, and silence
    // is none, nor in the next session.
    void doubt();
    // What others have written down of it since.
    void heed();
    // Of who sits there, or did last.
    const CustomersWord& word() const { return _word; }

    // The session has no process before this one.
    bool isNew() const { return _answers.isNew(); }
    // Who has begun the session. They may have left before it could ask who sits there.
    void setFirstCustomer(const std::string& user);
    // Nobody comes unasked any more, nor by silence.
    void welcomeNobody();
    // Who sits there, nobody perhaps, and who helps: what others have allowed others is not allowed them. Who
    // is away can't be asked, and needs no windows.
    void setCustomer(const std::string& user, bool isAway);
    void setTechnician(const std::string& name);
    // For whom the control is asked next: a colleague perhaps, while the session is on hold. What the one who
    // has it may do stays as it is.
    void setAsker(const std::string& name);
    const std::string& customer() const { return _answers.customer(); }
    const std::string& technician() const { return _answers.technician(); }
    const std::string& asker() const { return _answers.asker(); }
    // For whom a file is that the customer sends now. On hold, they may have let in a colleague.
    const std::string& recipient() const {
        return latest(Question::Control) == Answer::Yes ? asker() : technician();
    }
    bool isLeftOpen() const { return _answers.isLeftOpen(); }
    // Whether they may come back at any time, whoever has the session now.
    bool isAnybodyLetIn() const { return _answers.isAnybodyLetIn(); }
    // Whose desktop the session may open by itself.
    bool isFor(const std::string& user) const { return _answers.isFor(user); }
    // The same where nobody is signed in: whoever has sat there meanwhile keeps others' closed, and so does
    // whose user would refuse who helps.
    bool mayBegin(const std::string& user) const {
        return (_answers.firstCustomer().empty() || user == _answers.lastCustomer()) &&
               (_answers.refusers().empty() || _answers.isLetIn(user, technician()));
    }
    // Whether all that has been said in the session is for who sits there.
    bool isOnlyCustomer() const { return _answers.isOnlyCustomer(); }

    // The technician wants an answer. What was allowed before holds no more. False when it is still no.
    bool require(Question question);
    // For the control, where nobody is there to give one. False where that lets nobody in.
    bool passUnasked();
    // Whether it is to be on the screen.
    bool isAsked(Question question) const;
    // By a question that is on the screen, whose yes ends the pause.
    bool isAskedToResume() const { return isAsked(Question::Control) && _answers.isAskedToResume(); }
    // The id that the answer has to have.
    const std::string& show(Question question);
    // Whether who helps now has an answer with it: it counts for the one in whose name the question was. No
    // time runs out for somebody who can't read it.
    bool hear(Question question, Answer answer, const std::optional<std::string>& id = {});
    // As the windows say it.
    template <typename Response>
    bool hear(Question question, const Response& response) {
        return hear(question,
                    response.timeout   ? Answer::Silence
                    : response.decline ? Answer::No
                                       : Answer::Yes,
                    response.questionId);
    }
    // With the session, or for somebody else's. Who has refused somebody has a rest after a question that
    // nobody has let them answer: the next one could come at once, again and again.
    void withdrawQuestion() const;
    // To who asks.
    Answer latest(Question question) const { return _answers.latest(question); }
    // To who has the session.
    Answer control() const { return _answers.control(); }

    // Called at once whenever something has changed, for whoever shows or does something that lasts. Ends
    // with the subscription.
    using Subscription = boost::signals2::scoped_connection;
    [[nodiscard]] Subscription onChange(std::function<void()> listener) const {
        return _changed.connect(std::move(listener));
    }

private:
    using Obstacles = unsigned;

    static constexpr Obstacles bit(Obstacle obstacle) { return 1U << static_cast<unsigned>(obstacle); }
    Obstacles obstaclesTo(Right right) const;
    Obstacles standing() const;
    void change(Obstacles obstacles);
    // Nobody can be asked, also at a screen that a stored password has opened for the technician alone.
    bool isAway() const {
        return _isCustomerAway || customer().empty() || (_isOpenedUnattended && isFor(customer()));
    }
    bool isRefusedBeside() const;
    // With what they have said while others sat here, or nobody.
    void catchUp(const CustomersWord& word);
    void heedRemoteUsers();
    // Also pauses who comes to an agent's after a no.
    void applyAnswers();
    bool isAnswerDue(Question question) const;

    const bool _hasCustomer;
    Answers _answers;
    const WordOf _wordOf;
    CustomersWord _word;
    // At an agent's, all who have worked from another computer since: who says no there may leave at once.
    std::set<std::string> _remoteUsers;
    Obstacles _obstacles = ~0U & ~(bit(Obstacle::Unseen) | bit(Obstacle::Ended) | bit(Obstacle::OnlyLooks) |
                                   bit(Obstacle::Leaving));
    bool _isCustomerAway = false;
    bool _isOpenedUnattended = false;
    std::function<bool()> _isSomebodyThere;
    std::pair<bool, bool> _lastLook;
    mutable boost::signals2::signal<void()> _changed;
};

} // namespace consent
