#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "system/ISafeStore.h"

namespace consent {

// What the customer is asked in a technician's name.
enum class Question { Control, Files, UnattendedAccess, Elevation };
enum class Answer {
    Yes,
    No,
    // The question's time was over.
    Silence,
    // Nobody was there to be asked. Whoever comes is.
    Unasked,
};

// What each user of the computer has answered each technician. Whoever is new to the other begins without an
// answer. It outlives the process, which a technician can have crash.
class Answers {
public:
    // The store must outlive the object.
    explicit Answers(common::ISafeStore& store);

    // Between whom the questions are from now on: nobody has to sit there, or to have a name. The servers
    // don't repeat who has asked, so the next process finds the technician here.
    void setCustomer(const std::string& user);
    void setTechnician(const std::string& name);
    const std::string& customer() const { return _customer; }
    // Also while nobody is there, and in a process before this one.
    std::string lastCustomer() const;
    // Who has begun the session.
    std::string firstCustomer() const;
    const std::string& technician() const { return _technician; }

    // The technician wants a new answer, which is no at once where the customer has a rest from the question.
    void require(Question question, bool isResting);
    void forget(Question question);
    // The customer's pause is for who helps meanwhile. Whoever has gone before its end needs a new yes.
    void pause();
    void resume();
    bool wasPaused() const;
    // Each time that the question is shown has an id of its own, and only an answer with it says yes: windows
    // that were busy may still have that of a former process open, and a technician's click on it.
    const std::string& show(Question question, bool isCustomerThere);
    // Whether the answer counts. A no always does.
    bool take(Question question, const std::optional<std::string>& id, Answer answer);
    // Without a question: who begins a session wants to be helped by whoever comes.
    void allowEverybody(Question question);

    // How the customer has left the session, and finds it again whoever has sat there in between.
    void leave(bool isPaused);
    bool wasLeftPaused() const;
    // Nobody has left it to somebody else.
    bool isOnlyCustomer() const { return !hasKeyWith(leftPrefix); }

    // The latest one; none while the question is open.
    std::optional<Answer> latest(Question question) const;
    bool isOpen(Question question) const;
    // Whether the customer has been asked, in whoever's name, and has not answered that yet.
    bool isUnanswered(Question question) const;
    // Whether anybody has ever been kept out, also if they were allowed later.
    bool hasRefused() const;
    // Whether anybody has ever been asked, or has allowed it.
    bool isKnown(Question question) const;

private:
    static constexpr char leftPrefix[] = "Left ";
    static constexpr char refusedKey[] = "Refused";

    bool hasKeyWith(const std::string& prefix) const;
    std::string pausedKey() const;
    std::string keyForEverybody(Question question, const std::string& user) const;
    std::string keyForEverybody(Question question) const { return keyForEverybody(question, _customer); }
    std::string keyOf(Question question, const std::string& user) const;
    std::string keyOf(Question question) const { return keyOf(question, _customer); }

    common::ISafeStore& _store;
    std::string _customer;
    std::string _technician;
    // Those on the screen: their ids, and whose answer they want.
    struct Shown {
        std::string id;
        std::string key;
    };
    std::map<Question, Shown> _shown;
};

} // namespace consent
