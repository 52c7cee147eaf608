#include "widgets/Texts.h"

#include <algorithm>
#include <map>

#include <QRegularExpression>

#include "text/ByteSize.h"

namespace {

constexpr QChar leftToRightIsolate(0x2066);
constexpr QChar firstStrongIsolate(0x2068);
constexpr QChar popDirectionalIsolate(0x2069);

QString isolated(const QString& value, QChar direction = firstStrongIsolate) {
    const bool hasRightToLeft = std::any_of(value.begin(), value.end(), [](QChar character) {
        return character.direction() == QChar::DirR || character.direction() == QChar::DirAL;
    });
    return hasRightToLeft ? direction + value + popDirectionalIsolate : value;
}

} // namespace

QString fill(const QString& text, const QStringList& values) {
    static const QRegularExpression place("%([0-9])");
    std::map<int, QString> valuesByPlace;
    for (auto match = place.globalMatch(text); match.hasNext();) {
        valuesByPlace.emplace(match.next().captured(1).toInt(), QString());
    }
    int used = 0;
    for (auto& [number, value] : valuesByPlace) {
        value = used < values.size() ? isolated(values[used]) : '%' + QString::number(number);
        ++used;
    }

    QString filled;
    int end = 0;
    for (auto match = place.globalMatch(text); match.hasNext();) {
        const auto found = match.next();
        filled += text.mid(end, found.capturedStart() - end);
        filled += valuesByPlace[found.captured(1).toInt()];
        end = found.capturedEnd();
    }
    return filled + text.mid(end);
}

QString fileNameOf(const QString& path) {
    const int folder = std::max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
    const QString forbidden = "<>:\"|?*";
    QString name;
    for (const auto character : path.mid(folder + 1)) {
        const auto category = character.category();
        if (category == QChar::Other_Control || category == QChar::Other_Format) continue;
        name += forbidden.contains(character) ? QChar('_') : character;
    }
    return name;
}

QString describeFile(const QString& name, qint64 size) {
    // An offer tells whole kilobytes only.
    const auto length = size > 0 ? common::util::formatByteSize(static_cast<quint64>(size)) : "< 1 KB";
    return '\'' + isolated(name, leftToRightIsolate) + "' (" + QString::fromStdString(length) + ')';
}
