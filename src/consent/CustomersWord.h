#pragma once

#include <filesystem>
#include <utility>

#include "common/Folders.h"
#include "system/UsersFolder.h"

namespace consent {

// What the customer says against the technician: that nobody may help, by "Not now" or "Pause Sharing", or
// that the session is over. It counts from that moment on, whatever crashes then.
enum class No { Refused, Ended };

// Each no is a file in the folder of a user's windows, which write it before they tell anybody, and take it
// back with the yes that follows. The main process only looks there.
class CustomersWord {
public:
    explicit CustomersWord(std::filesystem::path folder = common::util::getUsersFolder())
        : _folder(std::move(folder)) {}
    // Of the user at the computer, for the main process.
    static CustomersWord in(const std::filesystem::path& installation) {
        return CustomersWord(common::util::usersFoldersIn(installation).ofWindows);
    }
    static CustomersWord ofUser() { return in(common::util::getModuleDirectory()); }
    // What all users have said to a former session.
    static void forgetAll();

    // Whether a technician may help. The latest answer counts.
    void answer(bool isYes) const { isYes ? takeBack(No::Refused) : add(No::Refused); }
    void add(No no) const;
    void takeBack(No no) const;
    // The user can keep the folder from answering. Then nothing is said.
    bool stands(No no) const;

private:
    std::filesystem::path fileOf(No no) const;

    std::filesystem::path _folder;
};

} // namespace consent
