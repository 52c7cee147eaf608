#include "crashpad.h"

namespace crashpad {

bool CrashpadClient::StartHandler(const std::filesystem::path&, const std::filesystem::path&,
                                  const std::filesystem::path&, const std::string&,
                                  const std::map<std::string, std::string>&, const std::vector<std::string>&,
                                  bool, bool) {
    return false;
}

} // namespace crashpad
