#include "system/WmiHelper.h"

#include <boost/algorithm/string/join.hpp>

#include "system/Computer.h"
#include "text/Text.h"

namespace {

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

WmiHelper::WmiHelper(std::unique_ptr<common::ILogger> logger) : _logger(std::move(logger)) {}

WmiHelper::~WmiHelper() {
    invalidate();
}

bool WmiHelper::initialize() {
    if (const auto result = CoInitialize(nullptr); FAILED(result)) {
        _logger->error("CoInitialize failed. Error: %d", result);
        return false;
    }
    _isComInitialized = true;
    if (connect()) return true;
    invalidate();
    return false;
}

bool WmiHelper::connect() {
    if (!common::util::initializeSecurity()) {
        _logger->error("Initialize Security failed.");
        return false;
    }
    void* locator = nullptr;
    if (const auto result =
            CoCreateInstance(CLSID_WbemLocator, nullptr, CLSCTX_INPROC_SERVER, IID_IWbemLocator, &locator);
        FAILED(result)) {
        _logger->error("CoCreateInstance failed. Error: %d", result);
        return false;
    }
    _locator.reset(static_cast<IWbemLocator*>(locator));

    IWbemServices* services = nullptr;
    if (const auto result = _locator->ConnectServer(L"ROOT\\CIMV2", nullptr, nullptr, nullptr, 0, nullptr,
                                                    nullptr, &services);
        FAILED(result)) {
        _logger->error("ConnectServer failed. Error: %d", result);
        return false;
    }
    _services.reset(services);

    const auto result =
        CoSetProxyBlanket(services, RPC_C_AUTHN_WINNT, RPC_C_AUTHZ_NONE, nullptr, RPC_C_AUTHN_LEVEL_CALL,
                          RPC_C_IMP_LEVEL_IMPERSONATE, nullptr, EOAC_NONE);
    if (FAILED(result)) _logger->error("CoSetProxyBlanket failed. Error: %d", result);
    return !FAILED(result);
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
        _logger->error("ExecQuery failed. Error: %d", result);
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
