#pragma once

#include <string>
#include <vector>

#include "system/ISafeStore.h"

namespace solvane::service {

// What the customer has said, a line each, until the service returns it with the session's events. What was
// said while the link was away outlives the process, protected: people write about themselves.
class UnreturnedLines {
public:
    // Where a session has its lines, and the files that it offers.
    static constexpr char chatKey[] = "UnreturnedChatLines";
    static constexpr char filesKey[] = "UnofferedFiles";
    // The next session of an agent has another technician.
    static void forgetSession(common::ISafeStore& store);

    // The store must outlive the object, and has the lines under the key.
    UnreturnedLines(common::ISafeStore& store, std::string key);

    void add(const std::string& line) { _lines.push_back(line); }
    void remove(const std::string& line);
    bool has(const std::string& line) const;
    // From now on they may be lost with the process.
    void keep();

    const std::vector<std::string>& all() const { return _lines; }

private:
    common::ISafeStore& _store;
    const std::string _key;
    std::vector<std::string> _lines;
    bool _areKept = false;
};

} // namespace solvane::service
