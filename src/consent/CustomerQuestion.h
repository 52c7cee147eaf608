#pragma once

#include <string>

#include "text/Random.h"

namespace consent {

// A question for the customer. It gets a new id each time it is asked, and a yes counts only with that id:
// busy windows may still show an older question. A no always counts.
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
