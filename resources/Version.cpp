// The version that Windows reads from a program's file: see winver.h. The file's signature covers it.

#include <array>
#include <utility>

#include "lib/common/Constants.h"

namespace {

#ifndef IS_NEXT
constexpr char step = 0;
#else
constexpr char step = IS_NEXT;
#endif

// The next version has a higher first digit.
template <std::size_t... Index>
constexpr std::array<char, sizeof...(Index)> copy(std::index_sequence<Index...>) {
    return {static_cast<char>(common::clientVersion[Index] + (Index == 0 ? step : 0))...};
}

[[gnu::section(".version"), gnu::used]] constexpr auto version =
    copy(std::make_index_sequence<sizeof(common::clientVersion)>());

} // namespace
