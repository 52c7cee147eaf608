#include "system/AutologonCredentials.h"

#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "system/SystemInformation.h"
#include "text/Base64.h"
#include "text/json/JsonRecord.h"

namespace common {

JSON_RECORD(AutologonCredentials::Entry, user, password)

namespace {

constexpr char allKey[] = "AutologonCredentials";
constexpr char member[] = "users";

// The keys for a single user, for the tools program and from earlier agents.
constexpr char storedKey[] = "CredentialsStored";
constexpr char userKey[] = "Username";
constexpr char passwordKey[] = "Password";

} // namespace

std::vector<AutologonCredentials::Entry> AutologonCredentials::all() const {
    std::vector<Entry> all;
    if (const auto kept = _store.getValue(allKey); !kept.empty())
        persistence::deserializeUnder(member, kept, all);
    if (_store.hasValue(storedKey)) {
        all.push_back({util::base64DecodeToWString(_store.getValue(userKey)),
                       util::base64DecodeToWString(_store.getValue(passwordKey))});
    }
    return all;
}

void AutologonCredentials::keep(const std::wstring& user, const std::wstring& password) {
    replace(user, {{user, password}});
}

void AutologonCredentials::forget(const std::wstring& user) {
    replace(user, {});
}

bool AutologonCredentials::welcome(const std::wstring& user) {
    const auto all = this->all();
    for (const auto& entry : all) {
        if (entry.user != user) continue;
        if (&entry != &all.front()) keep(user, entry.password);
        return true;
    }
    return false;
}

void AutologonCredentials::replace(const std::wstring& user, std::vector<Entry> entries) {
    for (const auto& entry : all()) {
        if (entry.user != user) entries.push_back(entry);
    }
    _store.setValue(allKey, persistence::serializeUnder(member, entries));
    for (const auto* const key : {storedKey, userKey, passwordKey}) _store.removeValue(key);
}

std::string AutologonCredentials::seal(const Entry& entry, const std::string& salt) {
    ComputerParams params;
    params.setValue(param::HostId, computeHostId());
    params.setValue(param::Salt, salt);
    const auto store = createSafeStore(params);
    store->setValue(userKey, util::base64Encode(entry.user));
    store->setValue(passwordKey, util::base64Encode(entry.password));
    store->setValue(storedKey, "1");
    return params.getValue(param::Encrypted);
}

} // namespace common
