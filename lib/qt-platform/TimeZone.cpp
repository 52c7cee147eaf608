#include "qt-platform/TimeZone.h"

#include <QLocale>
#include <QTimeZone>

#include "text/Text.h"

std::wstring getTimeZoneName() {
    const auto name =
        QTimeZone::systemTimeZone().displayName(QTimeZone::StandardTime, QTimeZone::LongName, QLocale());
    return text::toWide(name.toStdString());
}
