#pragma once

#include <string>

#include "system/Sessions.h"

namespace common::util {

// Lets this thread of a service act as the user whom the service serves, until the end of the object. Changes
// nothing in processes of a user.
class AsConsoleUser {
public:
    AsConsoleUser() : AsConsoleUser(wts::GetServedSession()) {}
    // Acts as the user of that Windows session.
    explicit AsConsoleUser(unsigned long session);
    ~AsConsoleUser();
    AsConsoleUser(const AsConsoleUser&) = delete;
    AsConsoleUser& operator=(const AsConsoleUser&) = delete;

    // Whether this process is a service, and acts as a user.
    bool isOther() const { return _isOther; }
    // Whether this process is a service, and no user is signed in.
    bool isMissing() const { return _isMissing; }
    // domain\user, or empty when this process is no service.
    std::string name() const;

private:
    const unsigned long _session;
    bool _isOther = false, _isMissing = false;
};

} // namespace common::util
