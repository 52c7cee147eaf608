#pragma once

#include <string>

namespace solvane::service {

// What a technician may set by "/diag set_param": how things look, how much is logged, how often something
// happens, and how the screen is captured. A key belongs into the table only if no value of it can decide
// whose the session is, where it leads, what is started or removed, or what the customer has allowed.
//
// The value counts where the session's process reads it from then on. What only others read, or only at their
// start, stays as it was.
struct SettableParam {
    // Null for every other key.
    static const SettableParam* find(const std::string& key);

    bool accepts(const std::string& value) const;

    const char* key;
    // The numbers that make sense. Without any, it is the name of a language.
    int least = 0;
    int most = 0;
};

} // namespace solvane::service
