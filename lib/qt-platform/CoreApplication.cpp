#include "qt-platform/CoreApplication.h"

std::unique_ptr<QCoreApplication> createCoreApplication(int& argumentCount, char** argumentValues) {
    QCoreApplication::setLibraryPaths({});
    return std::make_unique<QCoreApplication>(argumentCount, argumentValues);
}
