#pragma once

// Queries about the computer.
// Simulated: only the objects and properties that the client uses.

#include "guiddef.h"
#include "objbase.h"

using BSTR = LPCWSTR;

enum VARTYPE : WORD { VT_NULL = 1, VT_I4 = 3, VT_BSTR = 8 };
struct VARIANT {
    VARTYPE vt;
    union {
        LONG lVal;
        LPWSTR bstrVal;
    };
};
HRESULT VariantClear(VARIANT* value);

struct IWbemClassObject : IUnknown {
    virtual HRESULT Get(LPCWSTR name, LONG flags, VARIANT* value, void* type, void* flavor) = 0;
};

struct IEnumWbemClassObject : IUnknown {
    // Returns one object at a time, and none at the end.
    virtual HRESULT Next(LONG timeout, ULONG count, IWbemClassObject** object, ULONG* returned) = 0;
};

constexpr LONG WBEM_FLAG_RETURN_IMMEDIATELY = 0x10;
constexpr LONG WBEM_FLAG_FORWARD_ONLY = 0x20;
constexpr LONG WBEM_INFINITE = -1;
constexpr HRESULT WBEM_E_NOT_FOUND = static_cast<HRESULT>(0x80041002);
constexpr HRESULT WBEM_E_INVALID_CLASS = static_cast<HRESULT>(0x80041010);

struct IWbemServices : IUnknown {
    // Only accepts SELECT * FROM a class.
    virtual HRESULT ExecQuery(BSTR language, BSTR query, LONG flags, void* context,
                              IEnumWbemClassObject** result) = 0;
};

struct IWbemLocator : IUnknown {
    virtual HRESULT ConnectServer(BSTR resource, BSTR user, BSTR password, BSTR locale, LONG flags,
                                  BSTR authority, void* context, IWbemServices** services) = 0;
};

constexpr GUID CLSID_WbemLocator{
    0x4590F811, 0x1D3A, 0x11D0, {0x89, 0x1F, 0x00, 0xAA, 0x00, 0x4B, 0x2E, 0x24}};
constexpr GUID IID_IWbemLocator{0xDC12A687, 0x737F, 0x11CF, {0x88, 0x4D, 0x00, 0xAA, 0x00, 0x4B, 0x2E, 0x24}};
