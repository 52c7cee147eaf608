#pragma once

#include <string>

#include "system/Sessions.h"

namespace common::util {

// While it lives, this thread of a process of the system account acts as the user whom that serves. Other
// processes are that user's already, and stay who they are.
class AsConsoleUser {
public:
    AsConsoleUser() : AsConsoleUser(wts::GetServedSession()) {}
    // As the user of that session.
    explicit AsConsoleUser(unsigned long session);
    ~AsConsoleUser();
    AsConsoleUser(const AsConsoleUser&) = delete;
    AsConsoleUser& operator=(const AsConsoleUser&) = delete;

    // Whether this is a service, and somebody is signed in there.
    bool isOther() const { return _isOther; }
    // Whether this is a service, and nobody is.
    bool isMissing() const { return _isMissing; }
    // domain\user of whom a service acts as.
    std::string name() const;

private:
    const unsigned long _session;
    bool _isOther = false, _isMissing = false;
};

} // namespace common::util
