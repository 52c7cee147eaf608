#include "qt-platform/MachineAuthorities.h"

#include <QSslConfiguration>

#include "wincrypt.h"

void trustMachineAuthorities() {
    const auto store = CertOpenSystemStoreA(0, "ROOT");
    if (!store) return;
    QList<QSslCertificate> authorities;
    for (PCCERT_CONTEXT each = nullptr; (each = CertEnumCertificatesInStore(store, each));) {
        const auto bytes = reinterpret_cast<const char*>(each->pbCertEncoded);
        authorities << QSslCertificate({bytes, static_cast<int>(each->cbCertEncoded)}, QSsl::Der);
    }
    CertCloseStore(store, 0);
    if (authorities.isEmpty()) return;

    auto configuration = QSslConfiguration::defaultConfiguration();
    configuration.setCaCertificates(QSslConfiguration::systemCaCertificates() + authorities);
    QSslConfiguration::setDefaultConfiguration(configuration);
}
