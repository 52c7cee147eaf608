#pragma once

#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace common {

// The passwords that users of this computer have left with the agent, so that a session can sign them in.
// Each user leaves their own. The agent's protected store has them.
class AutologonCredentials {
public:
    struct Entry {
        // domain\user
        std::wstring user;
        std::wstring password;
    };

    // The store must outlive the object.
    explicit AutologonCredentials(ISafeStore& store) : _store(store) {}

    // The latest user comes first.
    std::vector<Entry> all() const;
    void keep(const std::wstring& user, const std::wstring& password);
    void forget(const std::wstring& user);
    // For a user who has signed in: moves their password to the front. Returns false when they have left
    // none.
    bool welcome(const std::wstring& user);

    // Protects one password for the tools program. Returns the parameter "Encrypted", to be used with this
    // "Salt".
    static std::string seal(const Entry& entry, const std::string& salt);

private:
    // Replaces the user's entry by these, which come first.
    void replace(const std::wstring& user, std::vector<Entry> entries);

    ISafeStore& _store;
};

} // namespace common
