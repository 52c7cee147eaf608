/*
 * Each no is an empty marker file, and its existence is the whole message: a new no appends
 * nothing to the file, a yes deletes it, and a reader only looks whether it is there.
 */
#include "consent/CustomersWord.h"

#include "common/Files.h"
#include "common/logging/Logger.h"

namespace consent {

void CustomersWord::forgetAll() {
    for (const auto& folders : common::util::findUsersFolders(common::util::getModuleDirectory()))
        for (const auto no : {No::Refused, No::Ended}) CustomersWord(folders.ofWindows).takeBack(no);
}

std::filesystem::path CustomersWord::fileOf(No no) const {
    return _folder / (no == No::Refused ? "customer-refused" : "customer-ended");
}

void CustomersWord::add(No no) const {
    if (!common::appendToFile(fileOf(no), {}))
        common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

void CustomersWord::takeBack(No no) const {
    // With an error code remove() doesn't throw, and a yes without an earlier no simply finds no
    // file.
    std::error_code missing;
    std::filesystem::remove(fileOf(no), missing);
}

bool CustomersWord::stands(No no) const {
    std::error_code unknown;
    return exists(fileOf(no), unknown);
}

} // namespace consent
