#include "qt-platform/MachineAuthorities.h"

#include <QSslConfiguration>
#include <QSslSocket>

#include "wincrypt.h"

void trustMachineAuthorities() {
    const auto store = CertOpenSystemStoreA(0, "ROOT");
    if (!store) return;
    const auto known = QSslConfiguration::defaultConfiguration().caCertificates();
    QList<QSslCertificate> authorities;
    for (PCCERT_CONTEXT each = nullptr; (each = CertEnumCertificatesInStore(store, each));) {
        const auto bytes = reinterpret_cast<const char*>(each->pbCertEncoded);
        const QSslCertificate authority({bytes, static_cast<int>(each->cbCertEncoded)}, QSsl::Der);
        if (!known.contains(authority)) authorities << authority;
    }
    CertCloseStore(store, 0);
    if (authorities.isEmpty()) return;

        // This function is deprecated in Qt, which recommends a TLS configuration instead. With one, Qt would
        // no longer look up the system's authorities when a server needs them. All of them would have to be
        // loaded here, which takes a tenth of a second.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    QSslSocket::addDefaultCaCertificates(authorities);
#pragma GCC diagnostic pop
}
