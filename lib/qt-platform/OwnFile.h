#pragma once

#include <QFile>

#include "common/SharedFile.h"

// Opens a file for reading, unless another user of the computer may have put it there. It has no name from
// then on.
inline bool openOwn(QFile& file) {
    const int descriptor = common::openOwnFile(file.fileName().toStdString());
    return descriptor >= 0 && file.open(descriptor, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle);
}
