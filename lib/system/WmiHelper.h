#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/logging/ILogger.h"
#include "wbemcli.h"

// Asks Windows about the computer. Use and destroy it on the thread that made it. After a failure it stays
// invalid.
class WmiHelper {
public:
    // The text for a missing value.
    static constexpr auto noValue = L"(nullptr)";

    // The text for the log about each failure. Its code follows.
    struct Texts {
        bool isWarning;
        const char* com;
        const char* security;
        const char* locator;
        const char* server;
        const char* blanket;
        const char* query;
    };

    explicit WmiHelper(std::unique_ptr<common::ILogger> logger);
    WmiHelper(std::unique_ptr<common::ILogger> logger, const Texts& texts);
    ~WmiHelper();
    WmiHelper(const WmiHelper&) = delete;
    WmiHelper& operator=(const WmiHelper&) = delete;

    bool initialize();
    using Row = std::vector<std::wstring>;
    // The values of these properties, for each object of the class.
    std::vector<Row> queryValues(const std::wstring& className, const std::vector<std::wstring>& properties);
    // The same as one text for each object, with commas between the values.
    std::vector<std::wstring> query(const std::wstring& className,
                                    const std::vector<std::wstring>& properties);

private:
    struct Release {
        void operator()(IUnknown* object) const { object->Release(); }
    };
    template <typename T>
    using Owner = std::unique_ptr<T, Release>;

    bool connect();
    Row describe(IWbemClassObject& object, const std::vector<std::wstring>& properties) const;
    void invalidate();
    void report(const char* text, HRESULT code) const;

    Owner<IWbemLocator> _locator;
    Owner<IWbemServices> _services;
    const std::unique_ptr<common::ILogger> _logger;
    const Texts _texts;
    // Whether CoUninitialize is still to be called.
    bool _isComInitialized = false;
};
