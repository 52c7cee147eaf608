#pragma once

#include <string>

#include "winnls.h"

namespace common {

// The name of the locale as the client's texts use it ("pt-br"), or nothing when there are none in its
// language.
std::string supportedLocaleName(LCID locale);

// The same for the thread's locale, or for its language alone when only that is supported.
std::string getThreadLocaleName();

} // namespace common
