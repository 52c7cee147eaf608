#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <utility>

#include "common/Folders.h"

namespace consent {

// What the customer says against the technician. It counts from that moment on, whatever crashes then.
enum class No { Asked, Declined, Paused, Ended, Leaving };

// Each no is a file in the application-data folder, where every process of the client finds it at its
// start. Whoever hears it first writes it down before telling anybody, which are mostly the windows. Only the
// process that holds the session takes one back: it has heard the yes from the customer.
//
// Asked stands for a question for remote control without an answer, and Leaving for a click that ends the
// session and still has to be confirmed.
class CustomersWord {
public:
    explicit CustomersWord(std::filesystem::path folder = common::util::getAppDataFolder())
        : _folder(std::move(folder)) {}

    bool stands(No no) const;
    void add(No no) const;
    // How often it has been said since it was last taken back.
    std::int64_t count(No no) const;
    // False when it has been said again since somebody counted: a yes may be heard long after it was said.
    bool takeBack(No no, std::optional<std::int64_t> known = {}) const;
    // For the next session with this computer.
    void forget() const;

private:
    std::filesystem::path fileOf(No no) const;

    const std::filesystem::path _folder;
};

} // namespace consent
