#pragma once

#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace common {

// The passwords that users of this computer have left with the agent, each their own, so that a session can
// sign them in. They lie in the agent's protected store.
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
    // They sit here now. False when they have left none.
    bool welcome(const std::wstring& user);

    // A store that holds only this one, for the tools program: the parameter "Encrypted" beside this "Salt".
    static std::string seal(const Entry& entry, const std::string& salt);

private:
    // With none, or with one that comes first.
    void replace(const std::wstring& user, std::vector<Entry> entries);

    ISafeStore& _store;
};

} // namespace common
