#include "consent/CustomersWord.h"

#include "common/SharedFile.h"
#include "common/logging/Logger.h"

namespace consent {

std::filesystem::path CustomersWord::fileOf(No no) const {
    static constexpr const char* names[] = {"customer-asked", "customer-declined", "customer-paused",
                                            "customer-ended"};
    return _folder / names[static_cast<int>(no)];
}

bool CustomersWord::stands(No no) const {
    std::error_code unknown;
    return std::filesystem::exists(std::filesystem::symlink_status(fileOf(no), unknown)) &&
           !common::isOthers(fileOf(no));
}

std::int64_t CustomersWord::count(No no) const {
    std::error_code unknown;
    return stands(no) ? static_cast<std::int64_t>(std::filesystem::file_size(fileOf(no), unknown)) : 0;
}

void CustomersWord::add(No no) const {
    if (!stands(no)) common::removeForeign(fileOf(no));
    common::appendToSharedFile(fileOf(no), ".");
    if (!stands(no)) common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

bool CustomersWord::takeBack(No no, std::optional<std::int64_t> known) const {
    if (known && count(no) > *known) return false;
    std::error_code ignored;
    std::filesystem::remove_all(fileOf(no), ignored);
    return true;
}

void CustomersWord::forget() const {
    for (const auto no : {No::Asked, No::Declined, No::Paused, No::Ended}) takeBack(no);
}

} // namespace consent
