#include "qt-platform/CoreApplication.h"

#include <openssl/crypto.h>

namespace {

// With GLib's event loop, a download takes three times as long: the loop is woken for each posted event. Qt
// reads this variable when a thread starts, and the environment can't be changed safely while there are other
// threads.
void useOwnLoop() {
    qputenv("QT_NO_GLIB", "1");
}
Q_CONSTRUCTOR_FUNCTION(useOwnLoop)

// Qt's network thread still runs while the process ends, and would crash in OpenSSL after its clean-up. The
// configuration file of OpenSSL can name libraries to load, from a folder that any user may be able to
// create. Only the first call can set these options.
void keepOpenSsl() {
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT | OPENSSL_INIT_NO_LOAD_CONFIG, nullptr);
}
Q_CONSTRUCTOR_FUNCTION(keepOpenSsl)

} // namespace

std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues) {
    QCoreApplication::setLibraryPaths({});
    return std::make_unique<QCoreApplication>(argumentCount, argumentValues);
}
