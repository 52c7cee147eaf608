#pragma once

#include <functional>
#include <string>

#include <QLineEdit>

#include "widgets/dialogs/Dialog.h"

// The way to the service leads through a proxy that asks who we are.
class ProxyCredentialsDialog final : public Dialog {
    Q_OBJECT

public:
    using ResultHandler =
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>;

    // Called exactly once. Whatever closes the dialog without both entries cancels.
    ProxyCredentialsDialog(ResultHandler onResult, QWidget* parent);

    // Which proxy asks: its host and port.
    void setProxyInfo(const QString& proxy);

    void done(int result) override;

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void confirm();

    const ResultHandler _onResult;
    QLabel* const _title;
    QLineEdit* const _user;
    QLineEdit* const _password;
};
