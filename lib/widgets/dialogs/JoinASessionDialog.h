#pragma once

#include <functional>
#include <string>

#include "widgets/dialogs/EntryDialog.h"

// Asks for the key that a technician has read out.
class JoinASessionDialog final : public EntryDialog {
    Q_OBJECT

public:
    // Only called with a whole key: its nine digits.
    explicit JoinASessionDialog(std::function<void(const std::string& supportKey)> onResult);

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void confirm() override;

    const std::function<void(const std::string&)> _onResult;
    QLineEdit* const _key;
};
