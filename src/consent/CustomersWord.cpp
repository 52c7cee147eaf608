#include "consent/CustomersWord.h"

#include <fstream>

#include "common/logging/Logger.h"

namespace consent {

std::filesystem::path CustomersWord::fileOf(No no) const {
    static constexpr const char* names[] = {"customer-declined", "customer-paused", "customer-ended",
                                            "customer-leaving"};
    return _folder / names[static_cast<int>(no)];
}

// On a full disk, too, there is room for an empty file.
bool CustomersWord::stands(No no) const {
    std::error_code unknown;
    return std::filesystem::exists(fileOf(no), unknown);
}

std::int64_t CustomersWord::count(No no) const {
    std::error_code missing;
    const auto size = std::filesystem::file_size(fileOf(no), missing);
    return missing ? 0 : static_cast<std::int64_t>(size);
}

void CustomersWord::add(No no) const {
    std::ofstream(fileOf(no), std::ios::app) << '.';
    if (!stands(no)) common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> known) const {
    if (known && count(no) > *known) return false;
    std::error_code ignored;
    std::filesystem::remove(fileOf(no), ignored);
    return true;
}

void CustomersWord::forget() const {
    for (const auto no : {No::Declined, No::Paused, No::Ended, No::Leaving}) takeBack(no);
}

void CustomersWord::keepForNext() const {
    if (refuses() && !stands(No::Paused)) add(No::Paused);
    for (const auto no : {No::Declined, No::Ended, No::Leaving}) takeBack(no);
}

} // namespace consent
