#pragma once

#include <cstdarg>
#include <string>

// From the worst to the least, with the numbers that the library's logs have.
enum class QDMLogLevel { Critical = 2, Error, Warning, Info = 6, Debug, Trace };

// Every line of the library passes here. Tag and facility tell who speaks.
void QDMLog(QDMLogLevel level, const char* tag, const char* facility, const char* format, ...)
    __attribute__((format(printf, 4, 5)));
void QDMLogV(QDMLogLevel level, const char* tag, const char* facility, const char* format,
             std::va_list arguments) __attribute__((format(printf, 4, 0)));

// A class of the screen server that speaks under a name of its own.
template <typename Class>
class TQDMLogFacilityW {
protected:
    explicit TQDMLogFacilityW(std::string facility = {}) : _facility(std::move(facility)) {}

    void Log(QDMLogLevel level, const char* format, ...) const __attribute__((format(printf, 3, 4))) {
        std::va_list arguments;
        va_start(arguments, format);
        QDMLogV(level, "ScrSrv", _facility.c_str(), format, arguments);
        va_end(arguments);
    }

private:
    const std::string _facility;
};
