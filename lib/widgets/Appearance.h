#pragma once

#include <chrono>

#include <QColor>

// Sizes, colours and times of the customer's windows by which tests find them on the screen. Tests and
// windows take them from here, so that a change reaches both.
namespace appearance {

// The chat has this width, and no question has.
inline constexpr int chatWidth = 400;
// The button in the sharing bar that ends the session has this colour.
inline constexpr QColor endButton(42, 98, 193);
// Around each screen that the technician sees.
inline constexpr Qt::GlobalColor frame = Qt::yellow;

// A question without an answer counts as a no after this time, and the one about control as a yes.
inline constexpr std::chrono::seconds untilNo(10);
inline constexpr std::chrono::seconds untilYes(19);
// Before this time, the customer can't have read a question, and its yes is grey.
inline constexpr std::chrono::milliseconds reading(500);

} // namespace appearance
