// What a program file tells about itself: see winver.h. It stands among what a signature covers.

#include <array>
#include <utility>

#include "lib/common/Constants.h"

namespace {

template <std::size_t... Index>
constexpr std::array<char, sizeof...(Index)> copy(std::index_sequence<Index...>) {
    return {common::clientVersion[Index]...};
}

[[gnu::section(".version"), gnu::used]] constexpr auto version =
    copy(std::make_index_sequence<sizeof(common::clientVersion)>());

} // namespace
