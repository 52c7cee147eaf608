#pragma once

#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace solvane::service {

// What the customer has written, until the service returns it as a line of the chat. What was written while
// the link was away outlives the process, protected: people write about themselves.
class UnreturnedLines {
public:
    // It must outlive the object.
    explicit UnreturnedLines(common::ISafeStore& store);

    void add(const std::string& line) { _lines.push_back(line); }
    void remove(const std::string& line);
    // From now on they may be lost with the process.
    void keep();

    const std::vector<std::string>& all() const { return _lines; }

private:
    common::ISafeStore& _store;
    std::vector<std::string> _lines;
    bool _areKept = false;
};

} // namespace solvane::service
