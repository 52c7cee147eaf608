#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <utility>

#include "system/UsersFolder.h"

namespace consent {

// What the customer says against the technician. It counts from that moment on, whatever crashes then.
enum class No {
    Declined,
    Paused,
    Ended,
    // A click that ends the session and still has to be confirmed.
    Leaving,
    // To a question, each time: the customer has a rest from it. They also have it from one that nobody has
    // let them answer.
    ToControl,
    ToFiles,
    ToUnattendedAccess,
    ToElevation,
    // To anything else that somebody wants.
    ToSomebody,
    // Whichever, in another client of the same user.
    Elsewhere,
};
constexpr No allNoes[] = {
    No::Declined,           No::Paused,      No::Ended,      No::Leaving,   No::ToControl, No::ToFiles,
    No::ToUnattendedAccess, No::ToElevation, No::ToSomebody, No::Elsewhere,
};
// Those that are more than a rest.
inline constexpr std::array refusals{No::Declined, No::Paused,     No::Ended,    No::Leaving,
                                     No::ToFiles,  No::ToSomebody, No::Elsewhere};

// A folder in which each no is a file, as old as when it was last said. One side writes there: by default the
// customer's windows do, before they tell anybody. In an agent's, the user's other clients write the one
// that is for them.
class Noes {
public:
    using Time = std::filesystem::file_time_type;

    explicit Noes(std::filesystem::path folder = common::util::getUsersFolder())
        : _folder(std::move(folder)) {}
    // Of the same user's windows in another installation, such as an agent.
    static Noes in(const std::filesystem::path& installation) {
        return Noes(common::util::usersFoldersIn(installation).ofWindows);
    }

    const std::filesystem::path& folder() const { return _folder; }
    std::filesystem::path fileOf(No no) const;

    // Nothing where it does not stand.
    std::optional<Time> last(No no) const;
    bool stands(No no) const { return last(no).has_value(); }
    // When anybody was last kept out here, or was about to be.
    std::optional<Time> lastToAnybody() const;
    // How often it has been said since it was last taken back.
    std::int64_t count(No no) const;
    // Whether that was a moment ago: a longer one with each time, and at most ten minutes.
    bool isFresh(No no) const;

    // So that the first no finds room on a disk that takes no new file.
    bool keepRoom() const;
    void add(No no, Time said = Time::clock::now()) const;
    void takeBack(No no) const;

    static std::optional<Time> timeOf(const std::filesystem::path& file);

private:
    std::filesystem::path _folder;
};

} // namespace consent
