#pragma once

#include <functional>
#include <string>
#include <utility>

#include "widgets/dialogs/EntryDialog.h"

// The way to the service leads through a proxy that asks who we are.
class ProxyCredentialsDialog final : public EntryDialog {
    Q_OBJECT

public:
    using ResultHandler =
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>;

    // Called exactly once each time it is shown. Whatever closes the dialog without both entries cancels.
    ProxyCredentialsDialog(ResultHandler onResult, QWidget* parent);
    void setResultHandler(ResultHandler onResult) { _onResult = std::move(onResult); }

    // Which proxy asks: its host and port. Whatever else stands there is no sentence of ours.
    void setProxyInfo(const std::string& proxy);
    bool isFor(const std::string& proxy) const;

    // The proxy does not take what this user has entered for it.
    void setRefusedUser(const std::wstring& user);

    // Without the dialog, the rest of a password would go to the window behind it.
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
