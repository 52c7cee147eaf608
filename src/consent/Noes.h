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
    // To a question, each time.
    ToControl,
    ToFiles,
    ToUnattendedAccess,
    ToElevation,
    // To somebody. That may be who begins the next one, and a yes to a colleague
    // takes nothing of it back.
    ToSomebody,
    // To somebody in another client, which has written it down here. There is one for each.
    Elsewhere,
};
constexpr int otherClients = 8;
No elsewhereBy(const std::filesystem::path& client);
constexpr auto allNoes = [] {
    std::array<No, static_cast<int>(No::Elsewhere) + otherClients> all{};
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = static_cast<No>(i);
    return all;
}();

// A folder in which each no is a file, as old as when it was last said. One side writes there: by default the
// customer's windows do, before they tell anybody. In an agent's, the user's other clients do it, too.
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
    // Names that time; 0 for none.
    static std::int64_t number(const std::optional<Time>& said) {
        return said ? said->time_since_epoch().count() : 0;
    }
    // How often it has been said since it was last taken back.
    std::int64_t count(No no) const;
    // Whether that was a moment ago: a longer one with each time, and at most ten minutes.
    bool isFresh(No no) const;

    // So that the first no finds room on a disk that takes no new file.
    bool keepRoom() const;
    void add(No no, Time said = Time::clock::now()) const;
    void takeBack(No no) const;

private:
    std::filesystem::path _folder;
};

} // namespace consent
