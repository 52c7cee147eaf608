#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "common/tasks/ITaskQueue.h"
#include "qt-platform/IProxyAuthenticator.h"
#include "qt-platform/ProxySearch.h"

class QAuthenticator;
class QNetworkProxy;
class QObject;
class QUrl;

namespace common::credentialstorage {
class ICredentialStorage;
}

class ProxyAuthenticator final : public IProxyAuthenticator {
public:
    enum class State {
        NoCredentials,
        // The owner has been asked and has not answered yet.
        CredentialsRequested,
        CredentialsSet,
        // Given to a proxy that has not let anything through yet.
        CredentialsTried,
        CredentialsAccepted,
    };
    using AcceptedHandler = std::function<void(const std::string& host, std::uint16_t port,
                                               const std::wstring& user, const std::wstring& password)>;
    // Which credentials a connection has already given to its proxy.
    using Given = std::uint32_t;

    // The storage may be null and must outlive the authenticator.
    ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage,
                       std::unique_ptr<common::ITaskQueue> queue);
    ~ProxyAuthenticator() override;

    void loadStoredCredentials();
    // Called on the main thread.
    void setAcceptedHandler(AcceptedHandler handler);

    // Answers a proxy with the credentials that there are. True when the owner is to be asked for other ones,
    // which happens once until they come; without anybody to ask, the proxy gets no answer.
    bool answerProxy(const QNetworkProxy& proxy, QAuthenticator& answer, Given& given, bool canAsk);
    // Some proxies don't ask a second time when the credentials are wrong, and only refuse the connection, as
    // they do in any other trouble. Finds out which it was, and calls back unless the asker goes before. To
    // be called on the asker's thread.
    void examineRefusal(const QUrl& target, QObject& asker, std::function<void(bool areRefused)> done);
    // After a connection that failed on its way, the computer may be in another network. Every one calls the
    // other before it starts, and so takes the way that is set then, whoever sets it.
    void wayFailed();
    void chooseWay();
    State state() const;

    // IProxyAuthenticator
    bool hasProxy() const override;
    void setCredentials(const std::wstring& user, const std::wstring& password) override;
    void requestingCredentials() override;
    bool isRequestingCredentials() const override;
    void requestCancelled() override;
    void credentialsTried() override;
    void credentialsAccepted() override;
    bool hasCredentials() const override;
    bool updateHostInformation() override;
    std::string host() const override;
    std::uint16_t port() const override;
    std::wstring user() const override;
    std::wstring password() const override;

private:
    void keep(const std::wstring& user, const std::wstring& password);
    bool enter(State state);
    void reportAccepted() const;

    common::credentialstorage::ICredentialStorage* const _storage;
    const std::unique_ptr<common::ITaskQueue> _queue;

    // Held while a new way is looked for, so that nobody starts without one.
    std::mutex _wayMutex;
    // Guards what follows. Recursive, so that one step can be made of others.
    mutable std::recursive_mutex _mutex;
    ProxyHost _proxy;
    std::wstring _user;
    std::wstring _password;
    // Grows with every new pair.
    Given _version = 0;
    bool _areRefused = false;
    bool _hasWayFailed = false;
    // Whose question the owner has been asked.
    ProxyHost _asking;
    State _state = State::NoCredentials;
    AcceptedHandler _acceptedHandler;
};
