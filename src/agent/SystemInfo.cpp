#include "agent/SystemInfo.h"

#include <vector>

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/split.hpp>

#include "text/Text.h"

namespace solvane::unattended {
namespace {

AccountInfo toAccount(const std::wstring& userName) {
    std::vector<std::wstring> parts;
    boost::algorithm::split(parts, userName, boost::algorithm::is_any_of(L"\\"));
    return parts.size() < 2 ? AccountInfo() : AccountInfo{parts[1], parts[0]};
}

} // namespace

SystemInfo::SystemInfo(std::unique_ptr<common::ITaskQueue> taskQueue)
    : SystemInfoBase(std::move(taskQueue)),
      _account(toAccount(_information.getUserName())),
      _environment(_information.collectOperatingEnvironment()) {
    _logger.info("This computer is %s, %s", text::toUtf8(_environment.computerName).c_str(),
                 text::toUtf8(_environment.osName).c_str());
}

} // namespace solvane::unattended
