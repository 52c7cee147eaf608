#pragma once

#include "screen/text/String.h"
#include "windef.h"

// Tells the library for whom it works, before any other part of it is used. False when the system does not
// say which one it is. Nothing has to be loaded or bound: whatever the library needs of the system is there.
bool QDMInit(const wchar_t* application, const wchar_t* company, const wchar_t* product, DWORD major,
             DWORD minor, DWORD build, DWORD revision, DWORD flags);
void QDMDeinit();

// What it was told; empty before.
struct CQDMIdentity {
    CQDMString application, company, product;
    CQDMStringA companyA;
    // "1.2.3.4", and "1.2.4": without the build. Empty when all of them are 0.
    CQDMString version, shortVersion;
};
const CQDMIdentity& QDMGetIdentity();
inline const wchar_t* QDMGetProductName() {
    return QDMGetIdentity().product.GetText();
}
inline const wchar_t* QDMGetCompanyName() {
    return QDMGetIdentity().company.GetText();
}
inline const char* QDMGetCompanyNameA() {
    return QDMGetIdentity().companyA.GetText();
}
