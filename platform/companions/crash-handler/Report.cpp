/*
 * Builds a web form body in memory. Fields and files are appended to one string as finished parts,
 * and text() returns a copy of it with the closing boundary line, so more parts can follow. The
 * boundary is drawn once per report and can be read back from the text alone.
 */
#include "Report.h"

#include <random>

namespace {

constexpr char lineEnd[] = "\r\n";

// So long that no attachment contains it by chance.
std::string makeBoundary() {
    std::random_device random;
    std::string boundary = "----crash-report-";
    for (int i = 0; i < 32; ++i) boundary += "0123456789abcdef"[random() % 16];
    return boundary;
}

// In the form that browsers send.
std::string quoted(const std::string& name) {
    // A quote becomes %22 and control characters such as line breaks are dropped, so a name cannot
    // end its header early: a"b becomes "a%22b".
    std::string text = "\"";
    for (const char c : name) {
        if (c == '"') {
            text += "%22";
        } else if (static_cast<unsigned char>(c) >= ' ') {
            text += c;
        }
    }
    return text + '"';
}

} // namespace

Report::Report() : _boundary(makeBoundary()) {}

void Report::addField(const std::string& name, const std::string& value) {
    addPart("name=" + quoted(name), value);
}

void Report::addFile(const std::string& name, const std::string& fileName, const std::string& content) {
    addPart("name=" + quoted(name) + "; filename=" + quoted(fileName) + lineEnd +
                "Content-Type: text/plain; charset=utf-8",
            content);
}

void Report::addPart(const std::string& disposition, const std::string& content) {
    _parts += "--" + _boundary + lineEnd + "Content-Disposition: form-data; " + disposition + lineEnd +
              lineEnd + content + lineEnd;
}

std::string Report::text() const {
    return _parts + "--" + _boundary + "--" + lineEnd;
}

std::string Report::boundaryOf(const std::string& text) {
    // A text that starts with "--abc" and a line end gives "abc". One that does not start with
    // "--", such as an empty file, gives an empty string.
    return text.compare(0, 2, "--") == 0 ? text.substr(2, text.find(lineEnd) - 2) : std::string();
}
