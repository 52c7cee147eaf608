#pragma once

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "common/Folders.h"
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
};

// Each no is a file in the folder of the user who says it, where every process of the client finds it at its
// start. Whoever hears it first writes it down before telling anybody, which are mostly the windows. Only the
// process that holds the session takes one back: it has heard the yes from the customer. The windows do so
// where they have asked themselves, whether to end the session.
class CustomersWord {
public:
    using Time = std::filesystem::file_time_type;

    // Of whom this process serves.
    explicit CustomersWord(std::filesystem::path folder = common::util::getUsersFolder())
        : _folder(std::move(folder)) {}
    // The same while nobody is known.
    static CustomersWord of(const std::string& user);
    // Theirs in another installation, such as an agent.
    static CustomersWord in(const std::filesystem::path& installation) {
        return CustomersWord(common::util::usersFolderIn(installation));
    }
    // Of all who have ever sat here.
    static std::vector<CustomersWord> ofEverybody(
        const std::filesystem::path& appData = common::util::getAppDataFolder());

    const std::filesystem::path& folder() const { return _folder; }

    bool stands(No no) const;
    // When they last kept the technician out; nothing where that does not stand.
    std::optional<Time> lastRefusal() const { return lastOf({No::Declined, No::Paused, No::Ended}); }
    // Or somebody else, or were about to send them away.
    std::optional<Time> lastToAnybody() const {
        return std::max(lastRefusal(), lastOf({No::Leaving, No::ToSomebody}));
    }
    // Also in another client.
    std::optional<Time> lastNo() const;
    bool hasRefusedAnybody() const { return lastNo().has_value(); }
    // Before a session, so that the first no finds room on a disk that takes no new file.
    bool keepRoom() const;
    void add(No no) const;
    // How often it has been said since it was last taken back.
    std::int64_t count(No no) const;
    // Whether that was a moment ago: a longer one with each time, and at most ten minutes.
    bool isFresh(No no) const;
    // False when it has been said again since somebody counted: a yes may be heard long after it was said.
    bool takeBack(No no, std::optional<std::int64_t> known = {}) const;
    // When somebody was last refused in another client; nothing when that is over. It may be told any number
    // of times: what the customer has gone on from here is no news.
    void hear(const std::filesystem::path& client, std::optional<Time> refusal) const;
    void forgetHeard() const;
    // At the end of the session.
    void forget() const;
    // The same while somebody still sits there: who has said any no begins the next session with a pause,
    // which a click ends, and keeps the rest from what they have been asked.
    void keepForNext() const;

private:
    static constexpr char heard[] = ".refused";

    std::optional<Time> lastOf(std::initializer_list<No> noes) const;
    // Those of the customer's, with this in their name.
    std::vector<std::filesystem::path> files(const std::string& part) const;
    std::filesystem::path fileOf(No no) const;

    std::filesystem::path _folder;
};

} // namespace consent
