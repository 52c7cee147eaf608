#pragma once

#include <string>

#include "text/Random.h"

namespace consent {

// What the customer is being asked. Each time has an id of its own, and only an answer with it says yes:
// windows that were busy may still have an older one open. A no always counts.
class CustomerQuestion {
public:
    const std::string& ask() { return _id = common::util::generateUuid(); }

    template <typename Answer>
    bool takes(const Answer& answer) {
        const bool isAsked = !_id.empty() && answer.questionId == _id;
        if (isAsked) _id.clear();
        return isAsked || answer.decline;
    }

private:
    std::string _id;
};

} // namespace consent
