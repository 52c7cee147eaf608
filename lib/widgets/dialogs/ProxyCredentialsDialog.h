#pragma once

#include <functional>
#include <string>
#include <utility>

#include "widgets/dialogs/EntryDialog.h"

// Asks for the user and the password of the proxy on the way to the servers.
class ProxyCredentialsDialog final : public EntryDialog {
    Q_OBJECT

public:
    using ResultHandler =
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>;

    // The handler is called once each time the dialog is shown.
    ProxyCredentialsDialog(ResultHandler onResult, QWidget* parent);
    void setResultHandler(ResultHandler onResult) { _onResult = std::move(onResult); }

    // The proxy's host and port.
    void setProxyInfo(const std::string& proxy);
    bool isFor(const std::string& proxy) const;

    // Says that the proxy has refused this user's password.
    void setRefusedUser(const std::wstring& user);

    // Whether the customer has begun to type. Then the dialog has to stay: the rest of the password would go
    // to the window behind it.
    bool isBeingFilled() const;

    void done(int result) override;

protected:
    void showEvent(QShowEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void confirm() override;

    ResultHandler _onResult;
    QString _proxy;
    QLabel* const _title;
    QLineEdit* const _user;
    QLineEdit* const _password;
};
