#pragma once

#include <string>

#include "widgets/dialogs/Dialog.h"

// What somebody who asks for help is asked for: version, company and environment, to be copied.
class AboutDialog final : public Dialog {
    Q_OBJECT

public:
    AboutDialog(const std::string& companyId, const std::string& environment);
};
