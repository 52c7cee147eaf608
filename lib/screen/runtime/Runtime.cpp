#include "screen/runtime/Runtime.h"

#include "sysinfoapi.h"

namespace {

CQDMIdentity identity;

CQDMString toString(const wchar_t* text) {
    return CQDMString(text ? text : L"");
}

} // namespace

bool QDMInit(const wchar_t* application, const wchar_t* company, const wchar_t* product, DWORD major,
             DWORD minor, DWORD build, DWORD revision, DWORD) {
    OSVERSIONINFOW system{};
    system.dwOSVersionInfoSize = sizeof system;
    if (!GetVersionExW(&system)) return false;

    identity = {};
    identity.application = toString(application);
    identity.company = toString(company);
    identity.product = toString(product);
    QDMAssign(identity.companyA, identity.company.GetView());
    if (major == 0 && minor == 0 && build == 0 && revision == 0) return true;
    identity.version.Format(L"%u.%u.%u.%u", major, minor, build, revision);
    identity.shortVersion.Format(L"%u.%u.%u", major, minor, revision);
    return true;
}

void QDMDeinit() {
    identity = {};
}

const CQDMIdentity& QDMGetIdentity() {
    return identity;
}
