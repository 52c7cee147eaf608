#pragma once

#include <QFile>

#include "common/SharedFile.h"

// Each opens a file for reading by a function of common/SharedFile.h. It has no name from then on.
inline bool openBy(int (*open)(const std::filesystem::path&), QFile& file) {
    const int descriptor = open(file.fileName().toStdString());
    return descriptor >= 0 && file.open(descriptor, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
}

// Unless another user of the computer may have put it there.
inline bool openOwn(QFile& file) {
    return openBy(common::openOwnFile, file);
}

// Which somebody has chosen.
inline bool openChosen(QFile& file) {
    return openBy(common::openChosenFile, file);
}
