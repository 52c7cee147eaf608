#pragma once

#include <string>

#include "widgets/dialogs/Dialog.h"

// What the maker's support asks a user for: version, company and environment, as texts to copy.
class AboutDialog final : public Dialog {
    Q_OBJECT

public:
    AboutDialog(const std::string& companyId, const std::string& environment);
};
