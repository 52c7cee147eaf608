#pragma once

#include <string>

// A crash report as the monitoring server takes it: a form whose fields and files lie one below the other.
// That is also how it is kept, since a person can read it as it is.
class Report {
public:
    Report();

    void addField(const std::string& name, const std::string& value);
    void addFile(const std::string& name, const std::string& fileName, const std::string& content);

    std::string text() const;

    // The boundary between its parts, which the server must be told.
    static std::string boundaryOf(const std::string& text);

private:
    void addPart(const std::string& disposition, const std::string& content);

    const std::string _boundary;
    std::string _parts;
};
