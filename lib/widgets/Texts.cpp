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

// Also for what has no ink but counts as a letter or a sign.
QChar toBlank(QChar character) {
    constexpr char16_t inkless[] = {0x115F, 0x1160, 0x2800, 0x3164, 0xFFA0};
    const bool isBlank = character.category() == QChar::Other_Control ||
                         std::find(std::begin(inkless), std::end(inkless), character) != std::end(inkless);
    return isBlank ? QChar(' ') : character;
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

QString nameOf(const std::string& name) {
    constexpr int longest = 80;
    QString result;
    for (const auto character : QString::fromStdString(name)) {
        // These two are a part of how some languages and pictures are written.
        const bool isJoiner = character == QChar(0x200C) || character == QChar(0x200D);
        if (character.category() != QChar::Other_Format || isJoiner) result += toBlank(character);
    }
    result = result.simplified();
    return result.size() > longest ? result.left(longest) + "..." : result;
}

QString fileNameOf(const QString& path) {
    // No file system has longer ones, and to measure one of megabytes would hold up the windows.
    constexpr int longest = 255;
    const int folder = std::max(path.lastIndexOf('/'), path.lastIndexOf('\\'));
    const QString forbidden = "<>:\"|?*";
    QString name;
    for (const auto character : path.mid(folder + 1)) {
        const auto category = character.category();
        if (category == QChar::Other_Control || category == QChar::Other_Format) continue;
        name += forbidden.contains(character) ? QChar('_') : toBlank(character);
    }
    return name.simplified().right(longest);
}

QString describeFile(const QString& name, qint64 size) {
    // An offer tells whole kilobytes only.
    const auto length = size > 0 ? common::util::formatByteSize(static_cast<quint64>(size)) : "< 1 KB";
    return '\'' + isolated(name, leftToRightIsolate) + "' (" + QString::fromStdString(length) + ')';
}
