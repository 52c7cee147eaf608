#pragma once

#include <vector>

#include <QString>

// Words that look alike.
struct Words {
    QString text;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
};

// As much of a message as is laid out in a moment, whatever stands in it: about a page.
using Passage = std::vector<Words>;
QString textOf(const Passage& passage);

// All that somebody has written, in the order in which it is read; a message without words has one empty
// passage. Markup can make words bold, italic or underlined, and begin a new line. Nothing else of it counts,
// and nothing that it names is loaded. Takes no longer than the message is long.
std::vector<Passage> passagesOf(const QString& message);
