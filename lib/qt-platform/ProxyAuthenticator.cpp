#include "qt-platform/ProxyAuthenticator.h"

#include <QAuthenticator>
#include <QLoggingCategory>
#include <QNetworkProxy>

#include "qt-platform/ProxyProbe.h"
#include "system/ICredentialStorage.h"

namespace {

Q_LOGGING_CATEGORY(category, "ProxyAuthenticator")

constexpr auto storageKey = L"com.Ostrel.Solvane.ProxyCredentials";

} // namespace

ProxyAuthenticator::ProxyAuthenticator(common::credentialstorage::ICredentialStorage* storage,
                                       std::unique_ptr<common::ITaskQueue> queue)
    : _storage(storage), _queue(std::move(queue)) {}

ProxyAuthenticator::~ProxyAuthenticator() {
    _queue->finish([](bool&, std::uint32_t) {}, true);
}

void ProxyAuthenticator::loadStoredCredentials() {
    std::wstring user, password;
    if (!_storage || !_storage->load(storageKey, user, password)) {
        qCWarning(category, "Stored credentials cannot be loaded");
        return;
    }
    qCDebug(category, "Stored credentials are successfully loaded");
    keep(user, password);
}

void ProxyAuthenticator::setAcceptedHandler(AcceptedHandler handler) {
    const std::lock_guard lock(_mutex);
    _acceptedHandler = std::move(handler);
}

bool ProxyAuthenticator::answerProxy(const QNetworkProxy& proxy, QAuthenticator& answer, Given& given,
                                     bool canAsk) {
    qCInfo(category).noquote().nospace()
        << " proxy authentication required for " << proxy.hostName() << ":" << proxy.port();
    const std::lock_guard lock(_mutex);
    _proxy = {proxy.hostName(), proxy.port()};
    if (_state == State::CredentialsRequested && _asking == _proxy) {
        qCInfo(category, "proxy credentials already requested");
        return false;
    }

    // Several connections may be answered before the first of them gets through. Only one that is asked a
    // second time has learned that the credentials are wrong.
    if (hasCredentials() || (_state == State::CredentialsTried && given != _version && !_areRefused)) {
        qCInfo(category, "trying to authenticate with cached credentials");
        answer.setUser(QString::fromStdWString(_user));
        answer.setPassword(QString::fromStdWString(_password));
        given = _version;
        credentialsTried();
        return false;
    }
    if (canAsk) {
        requestingCredentials();
        _asking = _proxy;
    }
    return canAsk;
}

void ProxyAuthenticator::examineRefusal(const QUrl& target, QObject& asker,
                                        std::function<void(bool areRefused)> done) {
    std::unique_lock lock(_mutex);
    if (_state != State::CredentialsTried || !_proxy) {
        lock.unlock();
        return done(false);
    }
    new ProxyProbe(
        _proxy, target, QString::fromStdWString(_user), QString::fromStdWString(_password),
        [this, done = std::move(done), version = _version](bool areRefused) {
            {
                const std::lock_guard guard(_mutex);
                areRefused = areRefused && version == _version;
                if (areRefused) _areRefused = true;
            }
            done(areRefused);
        },
        &asker);
}

void ProxyAuthenticator::wayFailed() {
    const std::lock_guard lock(_mutex);
    _hasWayFailed = true;
}

void ProxyAuthenticator::chooseWay() {
    const std::lock_guard choice(_wayMutex);
    {
        const std::lock_guard lock(_mutex);
        if (!std::exchange(_hasWayFailed, false)) return;
    }
    forgetProxy();
    qCDebug(category, "%s",
            updateHostInformation() ? "Proxy host information is reconfigured." : "Proxy is disabled.");
}

ProxyAuthenticator::State ProxyAuthenticator::state() const {
    const std::lock_guard lock(_mutex);
    return _state;
}

bool ProxyAuthenticator::hasProxy() const {
    const std::lock_guard lock(_mutex);
    return static_cast<bool>(_proxy);
}

void ProxyAuthenticator::setCredentials(const std::wstring& user, const std::wstring& password) {
    if (!_storage || !_storage->save(storageKey, user, password))
        qCWarning(category, "failed to store credentials, only in-memory storage is available");
    keep(user, password);
    qCDebug(category, "new credentials have been set");
}

void ProxyAuthenticator::keep(const std::wstring& user, const std::wstring& password) {
    const std::lock_guard lock(_mutex);
    _user = user;
    _password = password;
    ++_version;
    _areRefused = false;
    _state = State::CredentialsSet;
}

bool ProxyAuthenticator::enter(State state) {
    const std::lock_guard lock(_mutex);
    return std::exchange(_state, state) != state;
}

void ProxyAuthenticator::requestingCredentials() {
    if (enter(State::CredentialsRequested)) qCDebug(category, "requesting credentials");
}

bool ProxyAuthenticator::isRequestingCredentials() const {
    return state() == State::CredentialsRequested;
}

void ProxyAuthenticator::requestCancelled() {
    const std::lock_guard lock(_mutex);
    if (_state == State::CredentialsRequested) enter(State::NoCredentials);
}

void ProxyAuthenticator::credentialsTried() {
    if (enter(State::CredentialsTried)) qCDebug(category, "stored credentials have been tried");
}

void ProxyAuthenticator::credentialsAccepted() {
    const std::lock_guard lock(_mutex);
    // While the owner is being asked, it can only be a connection that needed none.
    if (_state != State::CredentialsTried) return;
    _state = State::CredentialsAccepted;
    if (_acceptedHandler) {
        qCDebug(category, "credentials accepted handler have been invoked");
        _queue->push([this](bool&, std::uint32_t) { reportAccepted(); });
    }
    qCDebug(category, "stored credentials have been accepted");
}

void ProxyAuthenticator::reportAccepted() const {
    std::unique_lock lock(_mutex);
    const auto handler = _acceptedHandler;
    const auto proxy = _proxy;
    const auto user = _user, password = _password;
    lock.unlock();
    if (handler) handler(proxy.name.toStdString(), proxy.port, user, password);
}

bool ProxyAuthenticator::hasCredentials() const {
    const std::lock_guard lock(_mutex);
    return _state == State::CredentialsSet || _state == State::CredentialsAccepted;
}

bool ProxyAuthenticator::updateHostInformation() {
    const auto proxy = findProxy();
    const std::lock_guard lock(_mutex);
    _proxy = proxy;
    return hasProxy();
}

std::string ProxyAuthenticator::host() const {
    const std::lock_guard lock(_mutex);
    return _proxy.name.toStdString();
}

std::uint16_t ProxyAuthenticator::port() const {
    const std::lock_guard lock(_mutex);
    return _proxy.port;
}

std::wstring ProxyAuthenticator::user() const {
    const std::lock_guard lock(_mutex);
    return _user;
}

std::wstring ProxyAuthenticator::password() const {
    const std::lock_guard lock(_mutex);
    return _password;
}
