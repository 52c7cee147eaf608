#include "system/WmiHelper.h"

#include <boost/algorithm/string/join.hpp>

#include "system/Computer.h"
#include "text/Text.h"

namespace {

constexpr WmiHelper::Texts usualTexts = {false,
                                         "CoInitialize failed. Error: %d",
                                         "Initialize Security failed.",
                                         "CoCreateInstance failed. Error: %d",
                                         "ConnectServer failed. Error: %d",
                                         "CoSetProxyBlanket failed. Error: %d",
                                         "ExecQuery failed. Error: %d"};

std::wstring toText(const VARIANT& value) {
    switch (value.vt) {
        case VT_NULL:
            return WmiHelper::noValue;
        case VT_I4:
            return std::to_wstring(value.lVal);
        case VT_BSTR:
            return value.bstrVal;
    }
    return L"(unhandled type: " + std::to_wstring(value.vt) + L')';
}

} // namespace

WmiHelper::WmiHelper(std::unique_ptr<common::ILogger> logger) : WmiHelper(std::move(logger), usualTexts) {}

WmiHelper::WmiHelper(std::unique_ptr<common::ILogger> logger, const Texts& texts)
    : _logger(std::move(logger)), _texts(texts) {}

WmiHelper::~WmiHelper() {
    invalidate();
}

bool WmiHelper::initialize() {
    if (const auto result = CoInitialize(nullptr); FAILED(result)) {
        report(_texts.com, result);
        return false;
    }
    _isComInitialized = true;
    if (connect()) return true;
    invalidate();
    return false;
}

bool WmiHelper::connect() {
    if (!common::util::initializeSecurity()) {
        report(_texts.security, 0);
        return false;
    }
    void* locator = nullptr;
    if (const auto result =
            CoCreateInstance(CLSID_WbemLocator, nullptr, CLSCTX_INPROC_SERVER, IID_IWbemLocator, &locator);
        FAILED(result)) {
        report(_texts.locator, result);
        return false;
    }
    _locator.reset(static_cast<IWbemLocator*>(locator));

    IWbemServices* services = nullptr;
    if (const auto result = _locator->ConnectServer(L"ROOT\\CIMV2", nullptr, nullptr, nullptr, 0, nullptr,
                                                    nullptr, &services);
        FAILED(result)) {
        report(_texts.server, result);
        return false;
    }
    _services.reset(services);

    const auto result =
        CoSetProxyBlanket(services, RPC_C_AUTHN_WINNT, RPC_C_AUTHZ_NONE, nullptr, RPC_C_AUTHN_LEVEL_CALL,
                          RPC_C_IMP_LEVEL_IMPERSONATE, nullptr, EOAC_NONE);
    if (FAILED(result)) report(_texts.blanket, result);
    return !FAILED(result);
}

void WmiHelper::report(const char* text, HRESULT code) const {
    if (!text) return;
    _texts.isWarning ? _logger->warning(text, code) : _logger->error(text, code);
}

void WmiHelper::invalidate() {
    _services.reset();
    _locator.reset();
    if (_isComInitialized) CoUninitialize();
    _isComInitialized = false;
}

std::vector<std::wstring> WmiHelper::query(const std::wstring& className,
                                           const std::vector<std::wstring>& properties) {
    std::vector<std::wstring> texts;
    for (const auto& row : queryValues(className, properties))
        texts.push_back(boost::algorithm::join(row, L", "));
    return texts;
}

std::vector<WmiHelper::Row> WmiHelper::queryValues(const std::wstring& className,
                                                   const std::vector<std::wstring>& properties) {
    if (!_services) {
        _logger->error("Wmi Helper is not valid");
        return {};
    }
    const auto text = L"SELECT * FROM " + className;
    IEnumWbemClassObject* found = nullptr;
    const auto result = _services->ExecQuery(
        L"WQL", text.c_str(), WBEM_FLAG_FORWARD_ONLY | WBEM_FLAG_RETURN_IMMEDIATELY, nullptr, &found);
    if (FAILED(result)) {
        report(_texts.query, result);
        invalidate();
        return {};
    }
    const Owner<IEnumWbemClassObject> objects(found);
    std::vector<Row> rows;
    while (true) {
        IWbemClassObject* next = nullptr;
        ULONG count = 0;
        objects->Next(WBEM_INFINITE, 1, &next, &count);
        if (count == 0) return rows;
        const Owner<IWbemClassObject> object(next);
        rows.push_back(describe(*object, properties));
    }
}

WmiHelper::Row WmiHelper::describe(IWbemClassObject& object,
                                   const std::vector<std::wstring>& properties) const {
    Row row;
    for (const auto& property : properties) {
        VARIANT value{};
        if (FAILED(object.Get(property.c_str(), 0, &value, nullptr, nullptr))) {
            _logger->warning("Cannot get value for key: %s", text::toUtf8(property).c_str());
            continue;
        }
        row.push_back(toText(value));
        VariantClear(&value);
    }
    return row;
}
