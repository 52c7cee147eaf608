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

// A blank for each character that shows nothing, also for those that count as letters.
QChar toBlank(QChar character) {
    constexpr char16_t inkless[] = {0x115F, 0x1160, 0x2800, 0x3164, 0xFFA0};
    const bool isBlank = character.category() == QChar::Other_Control ||
                         std::find(std::begin(inkless), std::end(inkless), character) != std::end(inkless);
    return isBlank ? QChar(' ') : character;
}

// Leaves out every sign that looks like the end of a quotation, or like a question to the customer. What
// stays are letters, the other signs of the keyboard, and apostrophes inside of words.
QString inQuotation(const QString& name) {
    constexpr uint apostrophes[] = {'\'', 0x2019, 0x02BC, 0x05F3, 0x05F4},
                   joiners[] = {0x00B7, 0x0F0B, 0x200C, 0x200D, 0x2026, 0x30FB, 0xFF08, 0xFF09};
    const auto isOneOf = [](const auto& signs, uint character) {
        return std::find(std::begin(signs), std::end(signs), character) != std::end(signs);
    };
    const auto isInWords = [](uint character) {
        // Unicode counts these accents, apostrophes and primes as letters.
        const bool isSign =
            (character >= 0x02B0 && character < 0x0300) || character == 0xA78B || character == 0xA78C;
        return QChar::isLetterOrNumber(character) && !isSign;
    };
    const auto all = name.toUcs4();
    QString result;
    for (int i = 0; i < all.size(); ++i) {
        const bool isAfterWord =
            i > 0 && (isInWords(all[i - 1]) || QChar::isMark(all[i - 1]) || isOneOf(joiners, all[i - 1]));
        const bool isApostrophe =
            isOneOf(apostrophes, all[i]) && isAfterWord && i + 1 < all.size() && isInWords(all[i + 1]);
        const bool isSign = (all[i] < 0x80 && !isOneOf("\"'`?", all[i])) || isOneOf(joiners, all[i]) ||
                            QChar::isSpace(all[i]) || QChar::category(all[i]) == QChar::Punctuation_Dash;
        if (isInWords(all[i]) || isApostrophe || isSign || (QChar::isMark(all[i]) && isAfterWord))
            result += QString::fromUcs4(&all[i], 1);
    }
    return result;
}

// At most one digit behind the point: many people would read "2.861 MB" as thousands.
QString describeSize(qint64 size) {
    // A technician's offer tells the size in whole kilobytes.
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
    // A "name" of megabytes would hold up the windows.
    constexpr std::size_t longestRead = 1'000;
    QString result;
    for (const auto character : QString::fromStdString(name.substr(0, longestRead))) {
        // Some languages and emojis are written with these two.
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
    auto text = fitted(inQuotation(name), letters);
    // The customer has to see that the technician has no name.
    if (text.trimmed().isEmpty()) text = "?";
    // No line breaks inside of the name.
    const QLocale locale;
    const QString space = locale.language() == QLocale::French ? QString(QChar::Nbsp) : QString();
    return locale.quoteString(space + isolated(text).replace(' ', QChar::Nbsp) + space);
}

QString fileNameOf(const QString& path) {
    // No file system has longer names, and a name of megabytes would hold up the windows.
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
    // Windows takes these names for devices, whatever their ending.
    static const QRegularExpression device("^(con|prn|aux|nul|com\\d|lpt\\d)(\\.|$)",
                                           QRegularExpression::CaseInsensitiveOption);
    return device.match(name).hasMatch() ? '_' + name : name;
}

QString describeFile(const QString& name, qint64 size) {
    return '\'' + isolated(inQuotation(name), leftToRightIsolate) + "' (" + describeSize(size) + ')';
}
