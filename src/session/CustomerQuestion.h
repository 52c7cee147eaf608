#pragma once

#include <algorithm>
#include <chrono>
#include <map>
#include <string>
#include <utility>

#include "interprocess/messages/AttendedMessages.h"
#include "text/Random.h"

namespace solvane::service {

// Who has just said no is not asked the same again for a while, and with each no for a longer one. The first
// is short: it may have been a mistake.
class RestAfterNo {
public:
    using Clock = std::chrono::steady_clock;

    explicit RestAfterNo(bool isFirstFree = false) : _isFree(isFirstFree) {}

    void onAnswer(bool isNo) {
        if (isNo && std::exchange(_isFree, false)) return;
        _length = isNo ? std::min(_length == Clock::duration::zero() ? first : 8 * _length, longest)
                       : Clock::duration::zero();
        _end = Clock::now() + _length;
    }
    bool lasts() const { return Clock::now() < _end; }

private:
    static constexpr Clock::duration first = std::chrono::milliseconds(1500),
                                     longest = std::chrono::minutes(10);

    bool _isFree;
    Clock::duration _length{};
    Clock::time_point _end{};
};

// What the customer is being asked at the moment. Each time has an id of its own, and only an answer with it
// says yes: windows that were busy may still have the question of a former process open, and a technician's
// click on it.
class CustomerQuestion {
public:
    // False when this technician has just had the answer: it is still no.
    bool mayAsk(const std::string& technician = {}) const {
        const auto found = _rests.find(technician);
        return found == _rests.end() || !found->second.lasts();
    }
    const interprocess::ipcmessages::QuestionId& ask(const std::string& technician = {}) {
        _technician = technician;
        return _id = common::util::generateUuid();
    }

    // Whether the answer counts. A no always does.
    template <typename Answer>
    bool takes(const Answer& answer) {
        const bool isAsked = _id && answer.questionId == _id;
        if (isAsked) _id.reset();
        if (isAsked) _rests[_technician].onAnswer(answer.decline);
        return isAsked || answer.decline;
    }

private:
    interprocess::ipcmessages::QuestionId _id;
    std::string _technician;
    std::map<std::string, RestAfterNo> _rests;
};

} // namespace solvane::service
