#pragma once

#include <chrono>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "consent/CustomersWord.h"
#include "system/ISafeStore.h"

namespace consent {

// What the customer is asked in a technician's name. Stored by its number, as the answer is.
enum class Question { Control, Files, UnattendedAccess, Elevation };
enum class Answer {
    // Never asked, or it holds no more.
    None,
    // An answer is wanted.
    Open,
    Yes,
    No,
    // The question's time was over.
    Silence,
};
// Whether a technician may control the computer, as far as its user has a say in it.
enum class Access {
    Allowed,
    // As long as nobody is there who could be asked.
    Unasked,
    Asked,
    Refused,
};

// Who has touched neither mouse nor keys for so long has gone.
constexpr std::chrono::milliseconds longestRest = std::chrono::minutes(10);

// Whom the customer lets in, and who waits for an answer. There is one rule: a no ends every yes, and only a
// yes that follows lets anybody in again. With a PIN, that is a matter of each user of the computer; with an
// agent, where they may only have changed to another account, a no is for all of them, and outlives the
// session. It is written whole at each change, and outlives the process, which a technician can have crash.
class Answers {
public:
    // The store must outlive the object. Where somebody has to sit, who begins the session wants to be helped
    // by whoever comes.
    Answers(common::ISafeStore& store, bool hasCustomer);

    // Who sits there from now on, nobody perhaps, and who has the session, also on hold.
    void setCustomer(const std::string& user);
    void setTechnician(const std::string& name);
    const std::string& customer() const { return _customer; }
    const std::string& technician() const { return _record.technician; }
    // For whom the question for the control is: a colleague can ask meanwhile. The servers don't repeat it,
    // so the next process finds it here.
    void setAsker(const std::string& name);
    const std::string& asker() const { return _record.asker; }
    // Also while nobody is there, and in a process before this one.
    const std::string& lastCustomer() const { return _record.lastCustomer; }
    // Who has begun the session, and nobody before anybody has come.
    const std::string& firstCustomer() const { return _record.firstCustomer; }
    // Who has begun the session has asked for help with their own desktop; an agent is there for everybody's.
    bool isFor(const std::string& user) const { return !_hasCustomer || user == firstCustomer(); }
    // Nobody else has sat there.
    bool isOnlyCustomer() const { return _record.isOnlyCustomer; }

    // -- What the customer says by themselves: who sits there, or has just left

    // Whether that is new: each counts once, whichever process hears it. It is written with what follows.
    bool hears(const CustomersWord& word, No no);
    void say(const CustomersWord& word, No no);
    // Or may have said it.
    void doubt(const CustomersWord& word, No no);
    // The same for one of whom only its time is known.
    void doubt(CustomersWord::Time said);
    // Ends the pause that stands. It was one for all, and its end is for whose name stood beside it. Each
    // user has their own, and finds it again.
    void resume();
    bool isPaused() const;
    // With an agent, who was refused waits for "Resume", also who comes after a no to somebody else.
    void pauseRefused();
    // What they have said while others sat here, or nobody.
    void catchUp(const CustomersWord& word);

    // Whoever comes needs a yes, and who helps goes on.
    void welcomeNobody();
    // As long as nobody else can have been there.
    void keepOnly(const std::string& user);
    // Nobody may be there, though somebody is signed in.
    void distrustSilence();

    // -- What they are asked

    // The technician wants a new answer, which is no at once where the customer has a rest from the question.
    void require(Question question, bool isResting);
    // Nobody is there to give one for the control: whoever comes is asked.
    void pass();
    // Each time that the question is shown has an id of its own, and only an answer with it says yes: windows
    // that were busy may still have that of a former process open, and a technician's click on it.
    const std::string& show(Question question);
    // To who sits there, for who asks now.
    bool isShown(Question question) const;
    // Whether a yes to the one for the control would end the pause.
    bool isAskedToResume() const;
    // Whether the answer counts. A no always does.
    bool take(Question question, const std::optional<std::string>& id, Answer answer);

    // To who asks.
    Answer latest(Question question) const;
    // To who has the session.
    Answer control() const { return controlOf(technician()); }
    // Anybody, and have allowed who helps now nothing since. Who has not answered has not allowed it either.
    bool hasRefusedFiles() const;
    Access accessOf(const std::string& technician, bool isAway) const;
    // Whether who sits there, or did last, has left anybody's question for the control unanswered.
    bool isLeftOpen() const;
    bool isLetIn(const std::string& user, const std::string& technician) const;
    // Whether who sits there has let in anybody who could come back.
    bool isAnybodyLetIn() const;

    // Who has said no to anybody, or may have. They are that until they have gone.
    const std::vector<std::string>& refusers() const { return _record.refusers; }
    bool hasRefused() const;
    // Whether a question that nobody answers says yes.
    bool isSilenceYes() const { return _record.isSilenceTrusted && _record.refusers.empty(); }

    // -- Between an agent's sessions

    // Nothing has been written there yet.
    bool isNew() const { return _isNew; }
    void endSession();
    // Counts what was said since the session, and keeps it for the next one.
    void heed(const CustomersWord& word);
    void forget();

    // What is written down.
    struct Said {
        // Who was asked, for whom, and for what.
        std::string user;
        std::string technician;
        Question question = {};
        Answer answer = {};
    };
    struct Record {
        std::string technician;
        std::string asker;
        std::string firstCustomer;
        std::string lastCustomer;
        bool isOnlyCustomer = true;
        // To the first customer, until anybody asks them, or they keep one out. Where nobody has to sit, to
        // everybody, until anybody is asked.
        bool isAnybodyWelcome = true;
        bool isSilenceTrusted = true;
        std::vector<std::string> paused;
        std::vector<std::string> refusers;
        std::vector<Said> said;
        // The yeses since the last no. With an agent, they are for the next session, too, whatever is asked
        // and not answered in this one.
        std::vector<Said> letIn;
        // When each no was last said that has counted here, by its file.
        std::map<std::string, std::string> heard;
    };

private:
    const std::string& askerOf(Question question) const {
        return question == Question::Control ? asker() : technician();
    }
    Answer controlOf(const std::string& technician) const;
    // Whose answer it is: what they have allowed at their desktop is not for the logon screen.
    const std::string& userOf(Question question) const {
        return question == Question::Control ? lastCustomer() : customer();
    }
    // To anybody.
    bool hasSaid(const std::string& user, Question question, bool (*isMeant)(Answer)) const;
    Answer find(const std::string& user, const std::string& technician, Question question) const;
    void set(const std::string& user, const std::string& technician, Question question, Answer answer);
    void letIn(const std::string& user, const std::string& technician);
    void endYes(const std::function<bool(const Said&)>& isMeant);
    void refuse(Question question, const std::string& user);
    void pause();
    // To all whom they have let in, and with an agent other users, too.
    void refuse(const std::string& user);
    // Something else than the control: who helps goes on, for this session.
    void refuseAside(const std::string& user);
    void letHelperStay();
    bool isWelcome() const;
    void endWelcome(const std::string& user);
    void save();

    common::ISafeStore& _store;
    const bool _hasCustomer;
    const bool _isNew;
    Record _record;
    std::string _customer;
    // Those on the screen: their ids, and whose answer they want.
    struct Shown {
        std::string id;
        std::string user;
        std::string technician;
        // Since then, and a yes says nothing of it.
        bool hasPaused = false;
    };
    std::map<Question, Shown> _shown;
};

} // namespace consent
