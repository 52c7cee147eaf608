#pragma once

#include <string>

// A crash report in the form of the monitoring server: a web form with fields and files. It is stored in the
// same form, which people can read.
class Report {
public:
    Report();

    void addField(const std::string& name, const std::string& value);
    void addFile(const std::string& name, const std::string& fileName, const std::string& content);

    std::string text() const;

    // The text between the parts. The server must be told which it is.
    static std::string boundaryOf(const std::string& text);

private:
    void addPart(const std::string& disposition, const std::string& content);

    const std::string _boundary;
    std::string _parts;
};
