#pragma once

#include <memory>
#include <string>
#include <vector>

#include "common/logging/ILogger.h"
#include "wbemcli.h"

// Asks the system about the computer. Made, used and destroyed on one thread; once it has failed it stays
// invalid.
class WmiHelper {
public:
    // Stands for a value that an object doesn't have.
    static constexpr auto noValue = L"(nullptr)";

    // What the log says of each failure, with its code. Nothing where there is no text.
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
    // For each object of the class the values of these properties, without those that it doesn't have.
    std::vector<Row> queryValues(const std::wstring& className, const std::vector<std::wstring>& properties);
    // The same as one text for each object, joined by commas.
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
    // Whether our CoInitialize is still to be undone.
    bool _isComInitialized = false;
};
