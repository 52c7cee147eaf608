#include "platform/state/FoldCase.h"

#include <locale.h>
#include <wctype.h>

namespace platform {

std::wstring foldCase(std::wstring_view name) {
    static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    std::wstring folded(name);
    for (auto& letter : folded) {
        letter = static_cast<wchar_t>(locale ? towupper_l(letter, locale) : towupper(letter));
    }
    return folded;
}

} // namespace platform
