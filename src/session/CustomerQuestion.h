#pragma once

#include "interprocess/messages/AttendedMessages.h"
#include "text/Random.h"

namespace solvane::service {

// What the customer is being asked at the moment. Each time has an id of its own, and only an answer with it
// says yes: windows that were busy may still have the question of a former process open, and a technician's
// click on it.
class CustomerQuestion {
public:
    const interprocess::ipcmessages::QuestionId& ask() { return _id = common::util::generateUuid(); }

    // Whether the answer counts. A no always does.
    template <typename Answer>
    bool takes(const Answer& answer) {
        const bool isAsked = _id && answer.questionId == _id;
        if (isAsked) _id.reset();
        return isAsked || answer.decline;
    }

private:
    interprocess::ipcmessages::QuestionId _id;
};

} // namespace solvane::service
