#include "consent/CustomersWord.h"

#include <algorithm>

#include "common/OwnFile.h"
#include "common/SlowQuestions.h"
#include "common/logging/Logger.h"

namespace consent {
namespace {

constexpr std::chrono::milliseconds patience(500);

} // namespace

CustomersWord CustomersWord::in(const std::filesystem::path& installation) {
    return CustomersWord(common::util::usersFoldersIn(installation).ofWindows);
}

void CustomersWord::forgetAll() {
    static common::SlowQuestions<bool> questions;
    for (const auto& folders : common::util::findUsersFolders(common::util::getModuleDirectory())) {
        const auto forget = [word = CustomersWord(folders.ofWindows)] {
            for (const auto no : allNoes) word.takeBack(no);
            return true;
        };
        questions.get(folders.ofWindows.wstring(), false, forget, patience);
    }
}

std::filesystem::path CustomersWord::fileOf(No no) const {
    static constexpr const char* names[] = {"customer-refused", "customer-ended"};
    return _folder / names[static_cast<int>(no)];
}

void CustomersWord::add(No no) const {
    std::error_code failed;
    common::appendToOwnFile(fileOf(no), {});
    last_write_time(fileOf(no), std::filesystem::file_time_type::clock::now(), failed);
    if (failed) common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

void CustomersWord::takeBack(No no) const {
    std::error_code missing;
    std::filesystem::remove(fileOf(no), missing);
}

CustomersWord::Times CustomersWord::said() const {
    // Whoever asks while another thread does would have no answer.
    static thread_local common::SlowQuestions<Times> questions;
    const auto look = [word = *this] {
        Times times;
        std::transform(allNoes.begin(), allNoes.end(), times.begin(), [&](No no) {
            std::error_code missing;
            const auto time = last_write_time(word.fileOf(no), missing);
            return missing ? std::nullopt : std::optional(time);
        });
        return times;
    };
    return questions.get(_folder.wstring(), {}, look, patience);
}

} // namespace consent
