#include "platform/system/Wmi.h"

#include <algorithm>
#include <cwchar>
#include <string>

#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "wbemcli.h"

namespace platform {
namespace {

// Each class has one object.
struct Property {
    const wchar_t* className;
    const wchar_t* name;
    std::wstring (*read)();
};
constexpr Property properties[] = {
    {L"Win32_ComputerSystemProduct", L"UUID", productUuid},
};

struct Object final : IWbemClassObject {
    explicit Object(std::wstring name) : className(std::move(name)) {}

    HRESULT Get(LPCWSTR name, LONG, VARIANT* value, void*, void*) override {
        for (const auto& property : properties) {
            if (className != property.className || std::wcscmp(name, property.name) != 0) continue;
            std::wstring text;
            const auto error = database::errorCodeOf([&] {
                text = property.read();
                return ERROR_SUCCESS;
            });
            value->vt = VT_BSTR;
            value->bstrVal = wcsdup(text.c_str());
            return HRESULT_FROM_WIN32(error);
        }
        return WBEM_E_NOT_FOUND;
    }

    const std::wstring className;
};

struct Result final : IEnumWbemClassObject {
    explicit Result(std::wstring name) : className(std::move(name)) {}

    HRESULT Next(LONG, ULONG, IWbemClassObject** object, ULONG* returned) override {
        *returned = className.empty() ? 0 : 1;
        *object = className.empty() ? nullptr : new Object(std::move(className));
        className.clear();
        return S_OK;
    }

    std::wstring className;
};

struct Services final : IWbemServices {
    HRESULT ExecQuery(BSTR, BSTR query, LONG, void*, IEnumWbemClassObject** result) override {
        constexpr std::wstring_view start = L"SELECT * FROM ";
        std::wstring_view name = query;
        if (name.substr(0, start.size()) == start) name.remove_prefix(start.size());
        const bool isKnown = std::any_of(std::begin(properties), std::end(properties),
                                         [&](const auto& property) { return name == property.className; });
        if (!isKnown) return WBEM_E_INVALID_CLASS;
        *result = new Result(std::wstring(name));
        return S_OK;
    }
};

struct Locator final : IWbemLocator {
    HRESULT ConnectServer(BSTR, BSTR, BSTR, BSTR, LONG, BSTR, void*, IWbemServices** services) override {
        *services = new Services;
        return S_OK;
    }
};

} // namespace

IWbemLocator* makeWmiLocator() {
    return new Locator;
}

} // namespace platform

HRESULT VariantClear(VARIANT* value) {
    if (value->vt == VT_BSTR) std::free(value->bstrVal);
    value->vt = VT_NULL;
    return S_OK;
}
