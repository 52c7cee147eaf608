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
    return std::filesystem::exists(std::filesystem::symlink_status(fileOf(no), unknown));
}

void CustomersWord::add(No no) const {
    if (!stands(no) && !common::appendToSharedFile(fileOf(no), {}))
        common::Logger("CustomersWord").error("%s can't be written", fileOf(no).c_str());
}

void CustomersWord::takeBack(No no) const {
    std::error_code ignored;
    std::filesystem::remove_all(fileOf(no), ignored);
}

void CustomersWord::forget() const {
    for (const auto no : {No::Asked, No::Declined, No::Paused, No::Ended}) takeBack(no);
}

} // namespace consent
