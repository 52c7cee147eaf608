#include <algorithm>
#include <cstdlib>

#include "ntsecapi.h"
#include "platform/security/SecretTable.h"
#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/system/Identity.h"
#include "platform/system/Object.h"
#include "text/Text.h"

namespace {

using namespace platform;

struct Policy final : Object {
    explicit Policy(DWORD granted) : access(granted) {}
    const DWORD access;
};

bool allows(LSA_HANDLE policy, DWORD access) {
    const auto opened = objectOf<Policy>(policy);
    return opened && (opened->access & access) == access;
}

std::string toUtf8(const LSA_UNICODE_STRING& text) {
    return text::toUtf8({text.Buffer, text.Length / sizeof(wchar_t)});
}

std::string nameOf(const LSA_UNICODE_STRING& name) {
    return "private:" + toUtf8(name);
}

// Everything is in one block, so that one call releases it.
LSA_UNICODE_STRING* makeString(const std::wstring& text) {
    const auto size = text.size() * sizeof(wchar_t);
    auto* const string = static_cast<LSA_UNICODE_STRING*>(std::malloc(sizeof(LSA_UNICODE_STRING) + size));
    if (!string) return nullptr;
    string->Length = string->MaximumLength = static_cast<WORD>(size);
    string->Buffer = reinterpret_cast<LPWSTR>(string + 1);
    std::copy(text.begin(), text.end(), string->Buffer);
    return string;
}

template <typename Work>
NTSTATUS statusOf(Work&& work) {
    try {
        return work();
    } catch (const database::Error&) {
        return STATUS_ACCESS_DENIED;
    }
}

} // namespace

NTSTATUS LsaOpenPolicy(const LSA_UNICODE_STRING*, const LSA_OBJECT_ATTRIBUTES*, DWORD access,
                       LSA_HANDLE* policy) {
    return statusOf([&] {
        if (!threadIdentity().isAdministrator()) return STATUS_ACCESS_DENIED;
        *policy = openHandle(std::make_shared<Policy>(access));
        return STATUS_SUCCESS;
    });
}

NTSTATUS LsaStorePrivateData(LSA_HANDLE policy, const LSA_UNICODE_STRING* name,
                             const LSA_UNICODE_STRING* data) {
    if (!allows(policy, POLICY_CREATE_SECRET)) return STATUS_ACCESS_DENIED;
    return statusOf([&] {
        const auto& owner = systemAccount().sid;
        if (!data) return deleteSecret(owner, nameOf(*name)) ? STATUS_SUCCESS : STATUS_OBJECT_NAME_NOT_FOUND;
        const auto content = toUtf8(*data);
        return storeSecret(owner, nameOf(*name), {content.begin(), content.end()}) ? STATUS_SUCCESS
                                                                                   : STATUS_ACCESS_DENIED;
    });
}

NTSTATUS LsaRetrievePrivateData(LSA_HANDLE policy, const LSA_UNICODE_STRING* name,
                                LSA_UNICODE_STRING** data) {
    if (!allows(policy, POLICY_GET_PRIVATE_INFORMATION)) return STATUS_ACCESS_DENIED;
    return statusOf([&] {
        const auto content = findSecret(systemAccount().sid, nameOf(*name));
        if (!content) return STATUS_OBJECT_NAME_NOT_FOUND;
        *data = makeString(text::toWide({reinterpret_cast<const char*>(content->data()), content->size()}));
        return *data ? STATUS_SUCCESS : STATUS_ACCESS_DENIED;
    });
}

NTSTATUS LsaFreeMemory(void* memory) {
    std::free(memory);
    return STATUS_SUCCESS;
}

NTSTATUS LsaClose(LSA_HANDLE policy) {
    closeHandle(policy);
    return STATUS_SUCCESS;
}
