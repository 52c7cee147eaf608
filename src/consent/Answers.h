#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace consent {

// What the customer is asked in a technician's name.
enum class Question { Control, Files, UnattendedAccess, Elevation };
enum class Answer {
    // Never asked.
    None,
    // An answer is wanted.
    Open,
    Yes,
    No,
    // The question's time was over.
    Silence,
    // Nobody was there to be asked. Whoever comes is.
    Unasked,
};

// All that has been said in the session, by each user of the computer to each technician. Whoever is new to
// the other begins without an answer. It is written whole at each change, and outlives the process, which a
// technician can have crash.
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
    // Who has begun the session.
    const std::string& firstCustomer() const { return _record.firstCustomer; }
    // Nobody else has sat there.
    bool isOnlyCustomer() const { return _record.isOnlyCustomer; }

    // That of who sits there, or has just left. Each user has a pause of their own, and finds it again.
    void setPaused(bool isPaused);
    // Everybody but this technician needs a new yes from who sits there, or did last.
    void endYesBut(const std::string& technician);
    bool isPaused() const;

    // Nobody may be there, though somebody is signed in.
    void distrustSilence();

    // Whoever comes needs a yes.
    void welcomeNobody();

    // Who sits there has said no, and the windows are still to say to which question.
    void refuse();
    // By who sits there, or has just left.
    bool areFilesAllowed() const;
    // The technician may read no files, also if they have just asked. False when that is known.
    bool refuseFiles();
    // The technician wants a new answer, which is no at once where the customer has a rest from the question.
    void require(Question question, bool isResting);
    // Who has the session needs a new one for the control.
    void reopen();
    // Nobody is there to give one for the control.
    void pass();
    // Each time that the question is shown has an id of its own, and only an answer with it says yes: windows
    // that were busy may still have that of a former process open, and a technician's click on it.
    const std::string& show(Question question);
    // To who sits there, for who asks now.
    bool isShown(Question question) const;
    // Whether the answer counts. A no always does.
    bool take(Question question, const std::optional<std::string>& id, Answer answer);

    // To who asks.
    Answer latest(Question question) const;
    // To who has the session.
    Answer control() const { return controlOf(technician()); }
    // Whether who sits there has let in anybody who could come back.
    bool isAnybodyLetIn() const;
    // Whether who sits there, or did last, has been asked for the control, in whoever's name, and has not
    // answered that yet.
    bool isUnanswered() const;
    // Whether who sits there, or did last, has said no to the technician; or to another one, and nothing to
    // this one.
    bool isRefused() const;
    // Whether anybody has ever been kept out, also if they were allowed later, or has come while nobody was
    // there.
    bool hasRefused() const { return _record.hasRefused; }
    // Whether who sits there lets in whoever comes.
    bool isWelcome() const;

    // What is written down.
    struct Said {
        // Who was asked, for whom, and for what.
        std::string user;
        std::string technician;
        Question question = {};
        Answer answer = {};
        // The last yes or no. Another question takes back a yes, and never a no.
        Answer word = {};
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
        bool hasRefused = false;
        std::vector<std::string> paused;
        std::vector<std::string> unanswered;
        std::vector<Said> said;
    };

private:
    const std::string& askerOf(Question question) const {
        return question == Question::Control ? asker() : technician();
    }
    Answer controlOf(const std::string& technician) const;
    Said find(const std::string& user, const std::string& technician, Question question) const;
    Said& at(const std::string& user, const std::string& technician, Question question);
    void set(const std::string& user, const std::string& technician, Question question, Answer answer);
    void openControl(const std::string& technician);
    // What was allowed with the answer before holds no more.
    void beginControl(const std::string& user, const std::string& technician, Answer answer);
    void endWelcome(const std::string& user);
    void save();

    common::ISafeStore& _store;
    const bool _hasCustomer;
    Record _record;
    std::string _customer;
    // Those on the screen: their ids, and whose answer they want.
    struct Shown {
        std::string id;
        std::string user;
        std::string technician;
    };
    std::map<Question, Shown> _shown;
};

} // namespace consent
