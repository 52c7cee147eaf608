#include "qt-platform/CoreApplication.h"

#include <openssl/crypto.h>

namespace {

// The loop that Qt borrows from GLib is woken for each event that another thread posts, its own only while it
// sleeps: a download takes two thirds of the time. The choice is made at the start of each of Qt's threads,
// and the environment can only be changed while there are no others.
void useOwnLoop() {
    qputenv("QT_NO_GLIB", "1");
}
Q_CONSTRUCTOR_FUNCTION(useOwnLoop)

// Qt's thread for requests still ends while the process does, and crashes in OpenSSL when that has cleaned
// up. What OpenSSL keeps goes with the process anyway. And its settings can name libraries to load, from a
// folder that others may be able to make. Only its first caller can ask for this.
void keepOpenSsl() {
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT | OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
}
Q_CONSTRUCTOR_FUNCTION(keepOpenSsl)

} // namespace

std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues) {
    QCoreApplication::setLibraryPaths({});
    return std::make_unique<QCoreApplication>(argumentCount, argumentValues);
}
