#include "widgets/chat/Passages.h"

#include <algorithm>
#include <map>
#include <utility>

#include <QTextDocument>

namespace {

// A passage ends at the first blank after `passageLength` characters, and after `longestPassage` in any case.
constexpr int passageLength = 1'500;
constexpr int longestPassage = 2'000;
// Qt's time for a line grows with the square of the changes between bold, italic and plain words.
constexpr std::size_t mostLooks = 200;
// Qt breaks no line between joined signs, and takes seconds to draw an endless one.
constexpr int mostJoiners = 50;

class Writer {
public:
    // In markup only tags break a line, and several blanks are one.
    explicit Writer(bool isMarkup) : _isMarkup(isMarkup) {}

    void write(QChar character) {
        if (_isMarkup && character.isSpace() && character != QChar::Nbsp) {
            _hasBlank = true;
        } else {
            if (std::exchange(_hasBlank, false) && !_isLineEmpty) append(' ');
            append(character);
            _isLineEmpty = false;
        }
    }
    void breakLine(bool isParagraph) {
        if (!isParagraph || !_isLineEmpty) append('\n');
        _hasBlank = false;
        _isLineEmpty = true;
    }

    // How many tags of each kind are open.
    int bold = 0, italic = 0, underlined = 0;

    std::vector<Passage> finish() {
        if (_passages.size() > 1 && _length == 0) _passages.pop_back();
        for (auto& passage : _passages) {
            if (!passage.empty()) trimEnd(passage);
        }
        return std::move(_passages);
    }

private:
    static void trimEnd(Passage& passage) {
        auto& text = passage.back().text;
        while (!text.isEmpty() && text.back().isSpace()) text.chop(1);
    }

    void append(QChar character) {
        if (_length == 0 && character.isSpace()) return;
        if (character.isSpace()) _joiners = 0;
        const bool isJoiner = character == QChar(0x200D) || character == QChar(0x2060);
        if (isJoiner && ++_joiners > mostJoiners) return;
        const Words look{{}, bold > 0, italic > 0, underlined > 0};
        const auto isAlike = [&](const Words& words) {
            return words.isBold == look.isBold && words.isItalic == look.isItalic &&
                   words.isUnderlined == look.isUnderlined;
        };
        auto& passage = _passages.back();
        if (passage.empty() || !isAlike(passage.back())) passage.push_back(look);
        passage.back().text += character;
        ++_length;
        const bool isLong = _length >= longestPassage || passage.size() >= mostLooks;
        const bool isInside = character.isHighSurrogate();
        if ((isLong && !isInside) || (_length >= passageLength && character.isSpace())) {
            _passages.emplace_back();
            _length = 0;
        }
    }

    const bool _isMarkup;
    std::vector<Passage> _passages{1};
    int _length = 0;
    int _joiners = 0;
    bool _hasBlank = false;
    bool _isLineEmpty = true;
};

// The counter for a tag that changes how words look. Null for any other tag.
int* lookOf(const QString& tag, Writer& writer) {
    if (tag == "b" || tag == "strong") return &writer.bold;
    if (tag == "i" || tag == "em") return &writer.italic;
    return tag == "u" ? &writer.underlined : nullptr;
}

bool isParagraph(const QString& tag) {
    static const QStringList tags{"p",  "div", "li", "ul", "ol", "table", "tr",        "pre",
                                  "h1", "h2",  "h3", "h4", "h5", "h6",    "blockquote"};
    return tags.contains(tag);
}

class MarkupReader {
public:
    explicit MarkupReader(const QString& markup) : _markup(markup) {}

    std::vector<Passage> read() {
        while (_position < _markup.size()) {
            const auto character = _markup[_position];
            const bool isRead = (character == '<' && readTag()) || (character == '&' && readSign());
            if (isRead) continue;
            if (_hidden.isEmpty()) _writer.write(character);
            ++_position;
        }
        return _writer.finish();
    }

private:
    // False when the "<" begins no tag.
    bool readTag() {
        if (_position >= _lastTag) return false;
        int start = _position + 1;
        const bool isEnd = _markup[start] == '/';
        if (isEnd) ++start;
        int length = 0;
        while (_markup[start + length].isLetterOrNumber()) ++length;
        // Returns before the search for a ">", which would be slow in a text with thousands of "<".
        if (length == 0 && _markup[start] != '!' && _markup[start] != '?') return false;
        const QString mark = _markup.midRef(_position, 4) == "<!--" ? "-->" : ">";
        const int end = _markup.indexOf(mark, _position);
        if (end < 0) {
            _lastTag = _position;
            return false;
        }
        _position = end + mark.size();
        if (length > 0) follow(_markup.mid(start, std::min(length, longestName)).toLower(), isEnd);
        return true;
    }

    void follow(const QString& tag, bool isEnd) {
        if (!_hidden.isEmpty()) {
            if (isEnd && tag == _hidden) _hidden.clear();
        } else if (!isEnd && (tag == "style" || tag == "script" || tag == "title")) {
            _hidden = tag;
        } else if (auto* const look = lookOf(tag, _writer)) {
            *look = std::max(0, *look + (isEnd ? -1 : 1));
        } else if (tag == "br" || isParagraph(tag)) {
            _writer.breakLine(tag != "br");
        }
    }

    bool readSign() {
        static const std::map<QString, QChar> signs{{"amp", '&'},  {"lt", '<'},    {"gt", '>'},
                                                    {"quot", '"'}, {"apos", '\''}, {"nbsp", QChar::Nbsp}};
        const int end = _markup.midRef(_position, longestName).indexOf(';');
        if (end < 0) return false;
        const auto name = _markup.mid(_position + 1, end - 1);
        QString text;
        if (const auto sign = signs.find(name); sign != signs.end()) {
            text = sign->second;
        } else if (name.startsWith('#')) {
            const bool isHexadecimal = name.mid(1, 1).toLower() == "x";
            const uint code = name.mid(isHexadecimal ? 2 : 1).toUInt(nullptr, isHexadecimal ? 16 : 10);
            if (code >= ' ' && code <= QChar::LastValidCodePoint) text = QString::fromUcs4(&code, 1);
        }
        if (text.isEmpty()) return false;
        if (_hidden.isEmpty()) {
            for (const auto character : text) _writer.write(character);
        }
        _position += end + 1;
        return true;
    }

    static constexpr int longestName = 12;

    const QString& _markup;
    Writer _writer{true};
    int _position = 0;
    // No tag ends behind this place, so none is looked for there.
    int _lastTag = _markup.size();
    // The open tag whose content is not shown, such as "script".
    QString _hidden;
};

// Line breaks and tabs stay.
QString withoutControls(QString text) {
    text.replace("\r\n", "\n");
    text.replace(QChar::LineSeparator, '\n');
    const auto end = std::remove_if(text.begin(), text.end(), [](QChar character) {
        return character.category() == QChar::Other_Control && character != '\n' && character != '\t';
    });
    text.truncate(static_cast<int>(end - text.begin()));
    return text;
}

} // namespace

QString textOf(const Passage& passage) {
    QString text;
    for (const auto& words : passage) text += words.text;
    return text;
}

std::vector<Passage> passagesOf(const QString& message) {
    const auto text = withoutControls(message);
    if (Qt::mightBeRichText(text)) return MarkupReader(text).read();
    Writer writer(false);
    for (const auto character : text) writer.write(character);
    return writer.finish();
}
