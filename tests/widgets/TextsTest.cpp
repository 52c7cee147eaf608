#include "widgets/Texts.h"

#include <QDirIterator>
#include <QFile>
#include <QFontMetrics>
#include <QLocale>
#include <QRegularExpression>

#include "support/Built.h"
#include "widgets/WindowsFixture.h"
#include "widgets/chat/ChatText.h"

TEST_CASE("values take their places at once") {
    CHECK(fill("%0 sent %1.", {"%1", "a.pdf"}) == "%1 sent a.pdf.");
    CHECK(fill("%2, %1!", {"first", "second"}) == "second, first!");
    CHECK(fill("%0 and %0", {"a"}) == "a and a");
    CHECK(fill("%0 %1", {"a"}) == "a %1");
    CHECK(fill("100 %", {"a"}) == "100 %");
    // Kept together, so that the sentence around it stays in its order.
    CHECK(fill("<%0>", {"שלום"}) == QString("<\u2068שלום\u2069>"));
}

TEST_CASE("a file is called by what can be trusted of its name") {
    CHECK(fileNameOf("report.pdf") == "report.pdf");
    CHECK(fileNameOf("C:\\Users\\ann\\report.pdf") == "report.pdf");
    CHECK(fileNameOf("../../etc/passwd") == "passwd");
    CHECK(fileNameOf("a/b\\c") == "c");
    CHECK(fileNameOf("Con.txt") == "_Con.txt");
    CHECK(fileNameOf("contract.txt") == "contract.txt");
    // Shown as "invoice_exe.pdf".
    CHECK(fileNameOf(QString("invoice_\u202Efdp.exe")) == "invoice_fdp.exe");
    CHECK(fileNameOf("line\nbreak.txt") == "linebreak.txt");
    // The ending would stand outside of what is seen.
    CHECK(fileNameOf("invoice.pdf" + QString(90, ' ') + ".exe") == "invoice.pdf .exe");
    CHECK(fileNameOf(QString("invoice.pdf\u3164\u2800\u3000\u2028.exe")) == "invoice.pdf .exe");
    // In quotes, a dialog would take only a part of it for the name.
    CHECK(fileNameOf("The \"new\" plan: ready?.txt") == "The _new_ plan_ ready_.txt");
    CHECK(fileNameOf("דוח.pdf") == "דוח.pdf");
    CHECK(fileNameOf(QString(1'000'000, 'x') + ".exe") == QString(251, 'x') + ".exe");
}

TEST_CASE("a person's name stays a name in our sentences") {
    CHECK(nameOf("Anna M\u00fcller") == "Anna M\u00fcller");
    CHECK(nameOf("\u06cc\u200c\u06a9") == QString("\u06cc\u200c\u06a9"));
    CHECK(nameOf("Anna?\r\n\n\u2028 Press  Allow\t\u202Ewon") == "Anna? Press Allow won");
    CHECK(nameOf(std::string(5'000'000, 'x')).size() < 100);
}

TEST_CASE_METHOD(WindowsFixture, "Nobody ends a quotation from inside") {
    const QLocale before;
    QLocale::setDefault(QLocale("en"));
    // In one piece.
    CHECK(quote("Ann O'Brien") == QString("“Ann\u00A0O'Brien”"));
    CHECK(quote("Ann\" is „ne“w” ''x'' `y").simplified() == "“Ann is new x y”");
    CHECK(quote("Ann\u275E to send a file? \u275DYes\U0001F676").simplified() == "“Ann to send a file Yes”");
    for (const auto* const name :
         {"Zoe\u0308", "J.\u2010P.", "\U00020BB7\u7530", "\u30B9\u30FC", "\u06cc\u200c\u06a9",
          "\u09b0\u200d\u09cd\u09af", "\u30b8\u30e7\u30f3\u30fb\u30b9"})
        CHECK(quote(name).contains(name));
    QLocale::setDefault(QLocale("de"));
    CHECK(quote("Ann") == "„Ann“");
    QLocale::setDefault(QLocale("fr"));
    CHECK(quote("Ann") == QString("«\u00A0Ann\u00A0»"));
    QLocale::setDefault(before);
    CHECK(quote(QString(500, 'x')).size() < 50);
    // Words for a whole sentence, each of which is one letter: they pushed a question's buttons off the
    // screen.
    const QFontMetrics metrics(QGuiApplication::font());
    CHECK(metrics.horizontalAdvance(quote(QString(40, QChar(0xFDFD)))) <
          metrics.horizontalAdvance(QString(50, 'n')));
    CHECK(describeFile("Ann's plan' (1 KB) is safe.exe", 2048) == "'Ann's plan (1 KB) is safe.exe' (2 KB)");
}

TEST_CASE("A size is written as the customer's country writes numbers, and never looks like thousands") {
    const QLocale before;
    for (const auto& [locale, bytes, shown] : {std::tuple{"en_US", 1'536, "'a' (1.5 KB)"},
                                               {"de_DE", 1'536, "'a' (1,5 KB)"},
                                               {"de_DE", 700'000, "'a' (684 KB)"},
                                               {"en_US", 3'000'000, "'a' (2.9 MB)"}}) {
        QLocale::setDefault(QLocale(locale));
        CHECK(describeFile("a", bytes) == shown);
    }
    QLocale::setDefault(before);
}

TEST_CASE_METHOD(WindowsFixture, "words from right to left turn neither a sentence nor a file's ending") {
    const auto picture = [](const QString& text) {
        ChatText line(nullptr);
        line.setText(text);
        line.resize(300, 30);
        return line.grab().toImage();
    };
    constexpr QChar leftToRight(0x200E);
    const auto file = describeFile("דוח (2).pdf", 2048);
    CHECK(file.endsWith("' (2 KB)"));
    CHECK(describeFile("a.txt", 0) == "'a.txt' (< 1 KB)");
    for (const auto& text : {fill("%0 sent.", {file}), fill("%0 is here to help", {"דנה"}), file}) {
        INFO(text.toStdString());
        CHECK(picture(text) == picture(leftToRight + text));
    }
    CHECK(picture(file) == picture(leftToRight + file.left(1) + leftToRight + file.mid(2)));
    CHECK(picture("דנה.") != picture(leftToRight + QString("דנה.")));
}

TEST_CASE_METHOD(WindowsFixture, "Every text that a window asks for is in the catalogue") {
    // A method's class, a text asked for with its class, and a text.
    const QRegularExpression part(
        "^(?=\\S).*?(\\w+)::~?\\w+\\(|translate\\(\"(\\w+)\",\\s*\"(\\w+)\"|\\btr\\(\"(\\w+)\"|\"(QMSG_\\w+)"
        "\"",
        QRegularExpression::MultilineOption);
    int count = 0;
    QDirIterator files(QString::fromStdString(built("../lib/widgets")), {"*.cpp"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (files.hasNext()) {
        QFile file(files.next());
        REQUIRE(file.open(QIODevice::ReadOnly));
        QString currentClass;
        for (auto found = part.globalMatch(file.readAll()); found.hasNext();) {
            const auto match = found.next();
            if (match.lastCapturedIndex() == 1) {
                currentClass = match.captured(1);
                continue;
            }
            const auto key = match.captured(match.lastCapturedIndex());
            const auto context = match.lastCapturedIndex() == 3   ? match.captured(2)
                                 : match.lastCapturedIndex() == 4 ? currentClass
                                                                  : QString("QObject");
            INFO(file.fileName().toStdString() << ": " << context.toStdString() << ' ' << key.toStdString());
            CHECK(QCoreApplication::translate(context.toUtf8(), key.toUtf8()) != key);
            ++count;
        }
    }
    CHECK(count > 40);
}
