#include "session/CustomerQuestion.h"

#include <algorithm>
#include <sstream>

#include "common/Clock.h"

namespace solvane::service {
namespace {

std::int64_t restAfter(int noes) {
    constexpr std::int64_t longest = 10 * 60'000;
    std::int64_t rest = noes > 0 ? 1500 : 0;
    for (int i = 1; i < noes && rest < longest; ++i) rest *= 8;
    return std::min(rest, longest);
}

} // namespace

void RestAfterNo::onAnswer(bool isNo) const {
    if (!isNo) return void(_store.removeValue(_key));
    _store.setValue(
        _key, std::to_string(read().count + 1) + ' ' + std::to_string(common::util::getCurrentTimeMillis()));
}

bool RestAfterNo::lasts() const {
    const auto [count, last] = read();
    const auto time = common::util::getCurrentTimeMillis() - last;
    // A clock that has been set back would make it endless.
    return time >= 0 && time < restAfter(count - _freeNoes);
}

RestAfterNo::Noes RestAfterNo::read() const {
    Noes noes;
    std::istringstream(_store.getValue(_key)) >> noes.count >> noes.last;
    return noes;
}

} // namespace solvane::service
