#pragma once

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "common/Folders.h"
#include "consent/Noes.h"

namespace consent {

// What a user of the computer says against the technician, as the main process knows it: on the disk, where
// the next one finds it. The windows write each click into their own folder before they tell anybody. From
// there it is copied into a folder that only the main process writes to. So only that one takes a no back,
// and nobody waits for long for a folder in which whoever owns it can do what they like.
class CustomersWord {
public:
    using Time = Noes::Time;

    // Of whom this process serves.
    explicit CustomersWord(const common::util::UsersFolders& folders =
                               common::util::usersFoldersIn(common::util::getModuleDirectory()))
        : _clicks(folders.ofWindows), _own(folders.ofService) {}
    // The same while nobody is known.
    static CustomersWord of(const std::string& user);
    // Theirs in another installation, such as an agent.
    static CustomersWord in(const std::filesystem::path& installation) {
        return CustomersWord(common::util::usersFoldersIn(installation));
    }
    // Of all who have ever sat here.
    static std::vector<CustomersWord> ofEverybody(
        const std::filesystem::path& installation = common::util::getModuleDirectory());
    // Each user's has another one.
    const std::filesystem::path& folder() const { return _own.folder(); }
    std::string user() const { return common::util::userOf(folder()); }
    std::filesystem::path fileOf(No no) const { return _own.fileOf(no); }

    // Copies the clicks that are new, and waits a moment for them.
    void listen() const;
    // For others than the main process: also a click that it has not heard yet.
    bool isSaid(No no) const { return stands(no) || unheard(no); }
    bool hasUnheardClick() const;

    bool stands(No no) const { return _own.stands(no); }
    std::optional<Time> last(No no) const { return _own.last(no); }
    // When they last kept anybody out, or were about to; nothing where that does not stand.
    std::optional<Time> lastToAnybody() const { return _own.lastToAnybody(); }
    // Or in another client.
    std::optional<Time> lastNo() const { return std::max(lastToAnybody(), last(No::Elsewhere)); }
    bool hasRefusedAnybody() const { return lastNo().has_value(); }
    // Whether a question has just been answered so.
    bool isFresh(No no) const { return _own.isFresh(no); }

    // Before a session.
    bool keepRoom() const;
    // Now, or when it was said.
    void add(No no, std::optional<Time> said = {}) const { _own.add(no, said.value_or(Time::clock::now())); }
    // False when there is a later click than the one that is answered, which its time names.
    bool takeBack(No no, std::optional<std::int64_t> answered = {}) const;
    // At the end of the session.
    void forget() const;
    // The same while somebody still sits there, once it has listened. What stands is when they last said one,
    // and the rest from what they have been asked.
    void keepForNext() const;

private:
    // As old as the last click that was copied. It has its room from the beginning.
    std::filesystem::path markOf(No no) const;
    std::optional<Time> unheard(No no) const;
    void copyClicks() const;

    Noes _clicks;
    Noes _own;
};

} // namespace consent
