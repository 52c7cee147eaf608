#pragma once

#include <vector>

#include <QString>

// A message of the chat in passages that the windows can lay out quickly.

// Words in one style.
struct Words {
    QString text;
    bool isBold = false;
    bool isItalic = false;
    bool isUnderlined = false;
};

// About a page of a message.
using Passage = std::vector<Words>;
QString textOf(const Passage& passage);

// A message without words has one empty passage. Markup can make words bold, italic or underlined, and begin
// a new line. The rest of it is left out, and no file or image that it names is loaded.
std::vector<Passage> passagesOf(const QString& message);
