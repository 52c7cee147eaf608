#pragma once

#include <string>

#include <QString>
#include <QStringList>

// Puts the values in the places of "%0", "%1" and so on, the first one in the place with the lowest number.
// All at once: a value may contain what looks like a place. A value that is written from right to left does
// not turn the text around it.
QString fill(const QString& text, const QStringList& values);

// What somebody else calls a person or a computer, as a name that can stand in our sentences: one line that
// is not too long, without characters that turn the writing around.
QString nameOf(const std::string& name);

// Such a name in the middle of a sentence: in our language's quotation marks, which nobody can end from
// inside, so that it never reads as a part of what we say or ask. The limit is longer than people's names
// are, and too short to argue.
QString quote(const QString& name, int letters = 40);

// Its beginning, if it has more letters or is wider than so many: some are as wide as a sentence.
QString fitted(const QString& text, int letters);

// What somebody else calls a file, as a name that is safe to show and to suggest: without folders and without
// characters that can't be seen or turn the writing around, which make an ".exe" look like a ".pdf". So do
// many blanks in front of it, which become one. Those that Windows allows in no name become "_". Of a name
// that is too long for any file, the end.
QString fileNameOf(const QString& path);

// "'report.pdf' (2 KB)", for a name from fileNameOf. The name's ending is always the last thing in the
// quotes.
QString describeFile(const QString& name, qint64 size);
