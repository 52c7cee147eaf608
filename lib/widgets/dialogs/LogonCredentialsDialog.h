#pragma once

#include <functional>
#include <future>
#include <string>

#include "widgets/dialogs/EntryDialog.h"

// Asks for the password of the user who is signed in, until it is the right one.
class LogonCredentialsDialog final : public EntryDialog {
    Q_OBJECT

public:
    using ResultHandler = std::function<void(const std::wstring& user, const std::wstring& password)>;

    // The handler is only called with a password that Windows has accepted.
    explicit LogonCredentialsDialog(ResultHandler onResult);
    // Waits for a check that is under way.
    ~LogonCredentialsDialog() override;

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;

private:
    void confirm() override;
    void onChecked(const QString& password, bool isRight);

    const ResultHandler _onResult;
    QLineEdit* const _user;
    QLineEdit* const _password;
    std::future<void> _check;
};
