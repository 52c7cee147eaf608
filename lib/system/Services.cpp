#include "system/Services.h"

#include <boost/assert.hpp>

#include "Text.h"
#include "common/Logger.h"

namespace common::serviceutils {

std::wstring getServiceName(helper::ApplicationType type, const IParams* params, bool legacy) {
    using helper::ApplicationType;
    if (type == ApplicationType::Attended) return L"VDKRemoteSupport_attended";
    if (type != ApplicationType::Unattended && type != ApplicationType::CustomerAttendedApp) {
        Logger("common::serviceutils::getServiceName")
            .warning("This type of app does not have a service name.");
        return {};
    }
    BOOST_ASSERT_MSG(params, "params null");
    if (!params) return {};
    return (legacy ? L"QDMRemoteSupport_" : L"VDKRemoteSupport_") +
           text::toWide(params->getValue("CompanyId")) +
           (type == ApplicationType::CustomerAttendedApp ? L"_onetime" : L"");
}

} // namespace common::serviceutils
