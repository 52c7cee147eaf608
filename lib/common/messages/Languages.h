#pragma once

#include <string>

#include "winnls.h"

namespace common {

// The name by which the client's texts know the locale, such as "pt-br". Nothing when there are no texts in
// its language.
std::string supportedLocaleName(LCID locale);

// The same for this thread's locale, or for its language alone.
std::string getThreadLocaleName();

} // namespace common
