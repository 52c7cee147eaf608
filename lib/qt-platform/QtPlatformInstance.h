#pragma once

// Makes sure that the process has only one Qt platform. While this object lives, Qt's log lines go to the
// logger "QtPlatform".
class QtPlatformInstance {
public:
    // Ends the process when there is already another platform.
    explicit QtPlatformInstance(const char* platformName);
    ~QtPlatformInstance();
    QtPlatformInstance(const QtPlatformInstance&) = delete;
    QtPlatformInstance& operator=(const QtPlatformInstance&) = delete;
};
