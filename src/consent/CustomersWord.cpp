#include "consent/CustomersWord.h"

#include <chrono>

#include "common/OwnFile.h"
#include "common/SlowQuestions.h"
#include "text/Text.h"

namespace consent {
namespace {

// A folder that takes longer may never answer.
constexpr auto patience = std::chrono::milliseconds(500);

} // namespace

CustomersWord CustomersWord::of(const std::string& user) {
    const auto installation = common::util::getModuleDirectory();
    return user.empty() ? CustomersWord()
                        : CustomersWord(common::util::usersFoldersIn(installation, text::toWide(user)));
}

std::vector<CustomersWord> CustomersWord::ofEverybody(const std::filesystem::path& installation) {
    std::vector<CustomersWord> words;
    for (const auto& folders : common::util::findUsersFolders(installation)) words.emplace_back(folders);
    return words;
}

std::filesystem::path CustomersWord::markOf(No no) const {
    return folder() / ("heard-" + _own.fileOf(no).filename().string());
}

std::optional<CustomersWord::Time> CustomersWord::unheard(No no) const {
    const auto click = _clicks.last(no);
    return click == Noes::timeOf(markOf(no)) ? std::nullopt : click;
}

void CustomersWord::copyClicks() const {
    // The windows take it back themselves.
    if (!_clicks.stands(No::Leaving)) _own.takeBack(No::Leaving);
    for (const auto no : allNoes) {
        const auto click = unheard(no);
        if (!click) continue;
        // One from the future is from before the clock was set back.
        if (const auto known = last(no); known < click || known > Time::clock::now()) _own.add(no, *click);
        // Where there was no room for it, it is still to be heard.
        if (!stands(no)) continue;
        std::error_code missing;
        common::appendToOwnFile(markOf(no), {});
        last_write_time(markOf(no), *click, missing);
    }
}

void CustomersWord::listen() const {
    // Whoever asks while another thread does would have no answer.
    static thread_local common::SlowQuestions<bool> questions;
    const auto copy = [word = *this] {
        word.copyClicks();
        return true;
    };
    questions.get(folder().wstring(), false, copy, patience);
}

bool CustomersWord::hasUnheardClick() const {
    return std::any_of(std::begin(allNoes), std::end(allNoes),
                       [this](No no) { return unheard(no).has_value(); });
}

bool CustomersWord::keepRoom() const {
    const auto hasRoom = [this](No no) {
        return Noes::timeOf(markOf(no)) || common::appendToOwnFile(markOf(no), {});
    };
    return _own.keepRoom() && std::all_of(std::begin(allNoes), std::end(allNoes), hasRoom);
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> answered) const {
    if (answered) listen();
    const auto heard = Noes::timeOf(markOf(no));
    if (answered && heard && *answered != heard->time_since_epoch().count()) return false;
    _own.takeBack(no);
    return true;
}

void CustomersWord::forget() const {
    listen();
    for (const auto no : allNoes) _own.takeBack(no);
}

void CustomersWord::keepForNext() const {
    const auto latest = lastToAnybody();
    if (latest && latest != last(No::ToSomebody)) _own.add(No::ToSomebody, *latest);
    std::error_code missing;
    for (const auto no : {No::Declined, No::Paused, No::Ended, No::Leaving}) {
        // Where that one has found no room.
        if (!_own.stands(No::ToSomebody)) rename(_own.fileOf(no), _own.fileOf(No::ToSomebody), missing);
        _own.takeBack(no);
    }
}

} // namespace consent
