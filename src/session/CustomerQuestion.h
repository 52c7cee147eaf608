#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "interprocess/messages/AttendedMessages.h"
#include "system/ISafeStore.h"
#include "text/Random.h"

namespace solvane::service {

// Who has just said no is not asked the same again for a while, and with each no for a longer one. The first
// is short: it may have been a mistake. It outlives the process, which a technician can have crash.
class RestAfterNo {
public:
    // The store must outlive the object. So many times, a no has no such consequence.
    RestAfterNo(common::ISafeStore& store, const std::string& question, int freeNoes = 0)
        : _store(store), _key("RestAfterNo " + question), _freeNoes(freeNoes) {}

    void onAnswer(bool isNo) const;
    bool lasts() const;

private:
    struct Noes {
        int count = 0;
        std::int64_t last = 0;
    };
    Noes read() const;

    common::ISafeStore& _store;
    const std::string _key;
    const int _freeNoes;
};

// What the customer is being asked at the moment. Each time has an id of its own, and only an answer with it
// says yes: windows that were busy may still have the question of a former process open, and a technician's
// click on it.
class CustomerQuestion {
public:
    // The store must outlive the object.
    CustomerQuestion(common::ISafeStore& store, std::string name) : _store(store), _name(std::move(name)) {}

    // False when this technician has just had the answer: it is still no.
    bool mayAsk(const std::string& technician = {}) const { return !restOf(technician).lasts(); }
    const interprocess::ipcmessages::QuestionId& ask(const std::string& technician = {}) {
        _technician = technician;
        return _id = common::util::generateUuid();
    }

    // Whether the answer counts. A no always does.
    template <typename Answer>
    bool takes(const Answer& answer) {
        const bool isAsked = _id && answer.questionId == _id;
        if (isAsked) _id.reset();
        if (isAsked) restOf(_technician).onAnswer(answer.decline);
        return isAsked || answer.decline;
    }

private:
    RestAfterNo restOf(const std::string& technician) const { return {_store, _name + ' ' + technician}; }

    common::ISafeStore& _store;
    const std::string _name;
    interprocess::ipcmessages::QuestionId _id;
    std::string _technician;
};

} // namespace solvane::service
