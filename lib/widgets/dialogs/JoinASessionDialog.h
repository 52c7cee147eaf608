#pragma once

#include <functional>
#include <string>

#include "widgets/dialogs/EntryDialog.h"

// Asks for the support key, which the technician tells by phone.
class JoinASessionDialog final : public EntryDialog {
    Q_OBJECT

public:
    // The handler is only called with a whole key of nine digits.
    explicit JoinASessionDialog(std::function<void(const std::string& supportKey)> onResult);

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void confirm() override;

    const std::function<void(const std::string&)> _onResult;
    QLineEdit* const _key;
};
