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
// The frame around each screen that the technician sees has this colour.
inline constexpr Qt::GlobalColor frame = Qt::yellow;

// Without an answer, a question counts as a no after this time.
inline constexpr std::chrono::seconds untilNo(10);
// Without an answer, the question whether the technician may control counts as a yes after this time.
inline constexpr std::chrono::seconds untilYes(19);
// The yes of a question is grey for this time, in which the customer can't have read the question.
inline constexpr std::chrono::milliseconds reading(500);

} // namespace appearance
