#pragma once

#include "screen/runtime/Logger.h"

// All log lines of the library go through this function. Tag and facility name the source.
void QDMLog(QDMLogLevel level, const char* tag, const char* facility, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

// The base of classes that log under a name of their own.
template <typename Class>
class TQDMLogFacilityW {
protected:
    explicit TQDMLogFacilityW(std::string_view facility = {}) : _facility(facility) {}

    void Log(QDMLogLevel level, const char* format, ...) const __attribute__((format(printf, 3, 4))) {
        std::va_list arguments;
        va_start(arguments, format);
        CQDMLogger::LogV(QDMGetLogger().get(), level, "ScrSrv", _facility.GetText(), format, arguments);
        va_end(arguments);
    }

private:
    const CQDMStringA _facility;
};
