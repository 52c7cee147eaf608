#pragma once

#include <QDateTime>
#include <QFile>
#include <QFileInfo>

// A file on its way out. What others write to it meanwhile would make it a mixture of the old one and the
// new.
class SentFile final : public QFile {
public:
    using QFile::QFile;

    // Opened, and before anything is read.
    void begin() { _changed = fileTime(FileModificationTime); }
    // Whether the file still has all that has been read of it. A log that has only grown has.
    bool hasWhatWasRead();

    bool seek(qint64 position) override;

protected:
    qint64 readData(char* data, qint64 size) override;

private:
    static constexpr uint firstChecksum = 1;

    QDateTime _changed;
    qint64 _read = 0;
    // Quick, since gigabytes go through it, and nobody is to be kept from forging it.
    uint _checksum = firstChecksum;
};
