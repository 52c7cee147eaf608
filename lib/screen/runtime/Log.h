#pragma once

// From the worst to the least, with the numbers that the library's logs have.
enum class QDMLogLevel { Critical = 2, Error, Warning, Info = 6, Debug, Trace };

// Every line of the library passes here. Tag and facility tell who speaks.
void QDMLog(QDMLogLevel level, const char* tag, const char* facility, const char* format, ...)
    __attribute__((format(printf, 4, 5)));
