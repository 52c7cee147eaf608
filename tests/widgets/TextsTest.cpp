#include "widgets/Texts.h"

#include <catch2/catch.hpp>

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
    // Shown as "invoice_exe.pdf".
    CHECK(fileNameOf(QString("invoice_\u202Efdp.exe")) == "invoice_fdp.exe");
    CHECK(fileNameOf("line\nbreak.txt") == "linebreak.txt");
    CHECK(fileNameOf("דוח.pdf") == "דוח.pdf");
}
