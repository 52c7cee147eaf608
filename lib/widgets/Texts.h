#pragma once

#include <string>

#include <QString>
#include <QStringList>

// Texts that hold what a technician or a server calls a person, a computer or a file. Such a name can't pass
// for a part of the client's own sentences, and can't turn the direction in which they are written.

// Puts the values in the places of "%0", "%1" and so on: the first value in the place with the lowest number.
// A "%1" inside a value stays as it is.
QString fill(const QString& text, const QStringList& values);

// The name of a person or a computer: one line of at most 80 letters.
QString nameOf(const std::string& name);

// A name from nameOf in quotation marks, for the middle of a sentence. The name can't end the quotation. The
// limit is longer than people's names are, and too short for a message to the customer.
QString quote(const QString& name, int letters = 40);

// The beginning of a text that has more letters than that, or is wider.
QString fitted(const QString& text, int letters);

// A file's name that is safe to show and to suggest for saving:
//
// | In the technician's name                          | Here                                             |
// |---------------------------------------------------|--------------------------------------------------|
// | folders                                           | left out                                         |
// | characters that can't be seen or turn the writing | left out: they make an ".exe" look like a ".pdf" |
// | several blanks                                    | one blank                                        |
// | characters that Windows allows in no name         | "_"                                              |
// | more letters than a file's name can have          | the end of the name                              |
QString fileNameOf(const QString& path);

// "'report.pdf' (2 KB)", for a name from fileNameOf. The name's ending always stands last in the quotes.
QString describeFile(const QString& name, qint64 size);
