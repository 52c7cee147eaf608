#include "agent/SystemInfo.h"

#include <vector>

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/split.hpp>

#include "system/SystemInformation.h"

namespace solvane::unattended {
namespace {

AccountInfo toAccount(const std::wstring& userName) {
    std::vector<std::wstring> parts;
    boost::algorithm::split(parts, userName, boost::algorithm::is_any_of(L"\\"));
    return parts.size() < 2 ? AccountInfo() : AccountInfo{parts[1], parts[0]};
}

} // namespace

SystemInfo::SystemInfo()
    : _account(toAccount(SystemInformation().getUserName())),
      _environment(SystemInformation().collectOperatingEnvironment()) {}

} // namespace solvane::unattended
