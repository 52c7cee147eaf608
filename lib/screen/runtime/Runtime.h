#pragma once

#include "screen/text/String.h"
#include "windef.h"

// Tells the library the name and version of its program. Call this before any other part of the library.
// Returns false when the version of Windows can't be read.
bool QDMInit(const wchar_t* application, const wchar_t* company, const wchar_t* product, DWORD major,
             DWORD minor, DWORD build, DWORD revision, DWORD flags);
void QDMDeinit();

// The values given to QDMInit. Empty before that.
struct CQDMIdentity {
    CQDMString application, company, product;
    CQDMStringA companyA;
    // "1.2.3.4", and "1.2.4" without the build. Empty when all numbers are 0.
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
