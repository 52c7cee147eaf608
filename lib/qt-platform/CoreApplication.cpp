#include "qt-platform/CoreApplication.h"

namespace {

// The loop that Qt borrows from GLib is woken for each event that another thread posts, its own only while it
// sleeps: a download takes two thirds of the time. The choice is made at the start of each of Qt's threads,
// and the environment can only be changed while there are no others.
void useOwnLoop() {
    qputenv("QT_NO_GLIB", "1");
}
Q_CONSTRUCTOR_FUNCTION(useOwnLoop)

} // namespace

std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues) {
    QCoreApplication::setLibraryPaths({});
    return std::make_unique<QCoreApplication>(argumentCount, argumentValues);
}
