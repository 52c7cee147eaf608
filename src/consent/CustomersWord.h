#pragma once

#include <filesystem>
#include <utility>

#include "common/Folders.h"
#include "system/UsersFolder.h"

namespace consent {

// The two ways in which a customer says no: "Not now" and "Pause Sharing" refuse help, "End Session" ends the
// session.
enum class No { Refused, Ended };

// Keeps each no as a file in the user's folder, so that no crash loses it. The windows write the file before
// they tell the main process, and remove it with the next yes. The main process only reads it.
class CustomersWord {
public:
    explicit CustomersWord(std::filesystem::path folder = common::util::getUsersFolder())
        : _folder(std::move(folder)) {}
    // The word of the user at the computer, for the main process.
    static CustomersWord in(const std::filesystem::path& installation) {
        return CustomersWord(common::util::usersFoldersIn(installation).ofWindows);
    }
    static CustomersWord ofUser() { return in(common::util::getModuleDirectory()); }
    // At the end of a session, for all users of the computer.
    static void forgetAll();

    // The customer's answer whether the technician may help. The latest one counts.
    void answer(bool isYes) const { isYes ? takeBack(No::Refused) : add(No::Refused); }
    void add(No no) const;
    void takeBack(No no) const;
    // False as well for a folder that the user has made unreadable.
    bool stands(No no) const;

private:
    std::filesystem::path fileOf(No no) const;

    std::filesystem::path _folder;
};

} // namespace consent
