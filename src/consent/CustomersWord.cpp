#include "consent/CustomersWord.h"

#include "common/OwnFile.h"
#include "common/SlowQuestions.h"
#include "common/logging/Logger.h"

namespace consent {
namespace {

constexpr std::chrono::milliseconds patience(500);

} // namespace

void CustomersWord::forgetAll() {
    static common::SlowQuestions<bool> questions;
    for (const auto& folders : common::util::findUsersFolders(common::util::getModuleDirectory())) {
        const auto forget = [word = CustomersWord(folders.ofWindows)] {
            for (const auto no : {No::Refused, No::Ended}) word.takeBack(no);
            return true;
        };
        questions.get(folders.ofWindows.wstring(), false, forget, patience);
    }
}

std::filesystem::path CustomersWord::fileOf(No no) const {
    return _folder / (no == No::Refused ? "customer-refused" : "customer-ended");
}

void CustomersWord::add(No no) const {
    common::appendToOwnFile(fileOf(no), {});
    std::error_code missing;
    if (!exists(fileOf(no), missing))
        common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

void CustomersWord::takeBack(No no) const {
    std::error_code missing;
    std::filesystem::remove(fileOf(no), missing);
}

bool CustomersWord::stands(No no) const {
    // One for each thread: the same question at the same time would have no answer.
    static thread_local common::SlowQuestions<bool> questions;
    const auto look = [file = fileOf(no)] {
        std::error_code unknown;
        return exists(file, unknown);
    };
    return questions.get(fileOf(no).wstring(), false, look, patience);
}

} // namespace consent
