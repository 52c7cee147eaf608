#pragma once

#include <array>
#include <filesystem>
#include <optional>
#include <utility>

#include "common/Folders.h"
#include "system/UsersFolder.h"

namespace consent {

// What the customer says against the technician: that nobody may help, by "Not now" or "Pause Sharing", or
// that the session is over. It counts from that moment on, whatever crashes then.
enum class No { Refused, Ended };
inline constexpr std::array allNoes{No::Refused, No::Ended};

// Each no is a file in the folder of a user's windows, which write it before they tell anybody, and take it
// back with the yes that follows. The main process only looks there.
class CustomersWord {
public:
    // When each was said that stands.
    using Times = std::array<std::optional<std::filesystem::file_time_type>, allNoes.size()>;

    explicit CustomersWord(std::filesystem::path folder = common::util::getUsersFolder())
        : _folder(std::move(folder)) {}
    // Of who sits there now, for the main process.
    static CustomersWord in(const std::filesystem::path& installation);
    static CustomersWord ofWhoIsThere() { return in(common::util::getModuleDirectory()); }
    // What was said to a former session, whoever did.
    static void forgetAll();

    void add(No no) const;
    void takeBack(No no) const;
    // Whether a technician may help. The latest answer counts.
    void answer(bool isYes) const { isYes ? takeBack(No::Refused) : add(No::Refused); }
    bool stands(No no) const { return said()[static_cast<std::size_t>(no)].has_value(); }
    // Whose folder it is can keep it from answering: then nothing is said.
    Times said() const;

private:
    std::filesystem::path fileOf(No no) const;

    std::filesystem::path _folder;
};

} // namespace consent
