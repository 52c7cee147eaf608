#include "widgets/Texts.h"

#include <algorithm>
#include <map>

#include <QFontMetrics>
#include <QGuiApplication>
#include <QLocale>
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

// What ends a quotation, or looks so. An apostrophe inside a word does not.
QString withoutQuotationMarks(const QString& text) {
    constexpr char16_t apostrophes[] = {'\'', 0x2019, 0x02BC, 0x05F3, 0x05F4};
    constexpr char16_t others[] = {'"',    '`',    0x00B4, 0x02B9, 0x02BA, 0x02BB, 0x02BD, 0x02CA,
                                   0x02CB, 0x02DD, 0x02EE, 0x201A, 0x201E, 0x2032, 0x2033, 0x2034,
                                   0x2035, 0x2036, 0x2037, 0x301D, 0x301E, 0x301F, 0xFF02, 0xFF07};
    const auto isOneOf = [](const auto& marks, QChar character) {
        return std::find(std::begin(marks), std::end(marks), character) != std::end(marks);
    };
    const auto isInWord = [&](int place) {
        return place > 0 && place + 1 < text.size() && text[place - 1].isLetterOrNumber() &&
               text[place + 1].isLetterOrNumber();
    };
    QString result;
    for (int i = 0; i < text.size(); ++i) {
        const auto category = text[i].category();
        const bool isMark = category == QChar::Punctuation_InitialQuote ||
                            category == QChar::Punctuation_FinalQuote || isOneOf(others, text[i]) ||
                            isOneOf(apostrophes, text[i]);
        if (!isMark || (isOneOf(apostrophes, text[i]) && isInWord(i))) result += text[i];
    }
    return result;
}

// One digit behind the point at most: half of the world reads "2.861 MB" as thousands, and the other half
// does so with the point that its own numbers have.
QString describeSize(qint64 size) {
    // An offer tells whole kilobytes only.
    if (size <= 0) return "< 1 KB";
    const auto parts =
        QString::fromStdString(common::util::formatByteSize(static_cast<quint64>(size))).split(' ');
    const auto value = parts[0].toDouble();
    auto number = QString::number(value, 'f', value < 10 ? 1 : 0);
    if (number.endsWith(".0")) number.chop(2);
    return number.replace('.', QLocale().decimalPoint()) + ' ' + parts[1];
}

QString shortened(const QString& text, int longest) {
    return text.size() > longest ? text.left(longest) + "..." : text;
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
    // One of megabytes is no name either.
    constexpr std::size_t longestRead = 1'000;
    QString result;
    for (const auto character : QString::fromStdString(name.substr(0, longestRead))) {
        // These two are a part of how some languages and pictures are written.
        const bool isJoiner = character == QChar(0x200C) || character == QChar(0x200D);
        if (character.category() != QChar::Other_Format || isJoiner) result += toBlank(character);
    }
    return shortened(result.simplified(), longest);
}

QString fitted(const QString& text, int letters) {
    const QFontMetrics metrics(QGuiApplication::font());
    return metrics.elidedText(shortened(text, letters), Qt::ElideRight,
                              letters * metrics.horizontalAdvance('n'));
}

QString quote(const QString& name, int letters) {
    const auto text = fitted(withoutQuotationMarks(name), letters);
    // Stays in one piece where there is room for it.
    const QLocale locale;
    const QString space = locale.language() == QLocale::French ? QString(QChar::Nbsp) : QString();
    return locale.quoteString(space + isolated(text).replace(' ', QChar::Nbsp) + space);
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
    name = name.simplified().right(longest);
    // The system takes these for devices, whatever their ending.
    static const QRegularExpression device("^(con|prn|aux|nul|com\\d|lpt\\d)(\\.|$)",
                                           QRegularExpression::CaseInsensitiveOption);
    return device.match(name).hasMatch() ? '_' + name : name;
}

QString describeFile(const QString& name, qint64 size) {
    return '\'' + isolated(withoutQuotationMarks(name), leftToRightIsolate) + "' (" + describeSize(size) +
           ')';
}
