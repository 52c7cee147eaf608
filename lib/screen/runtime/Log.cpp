#include "screen/runtime/Log.h"

void QDMLog(QDMLogLevel level, const char* tag, const char* facility, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    CQDMLogger::LogV(QDMGetLogger().get(), level, tag, facility, format, arguments);
    va_end(arguments);
}
