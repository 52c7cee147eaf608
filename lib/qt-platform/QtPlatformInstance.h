#pragma once

// The claim of a Qt platform, of whatever kind, to be the only one in the process. While it lives, everything
// that Qt logs goes to the logger "QtPlatform".
class QtPlatformInstance {
public:
    // Ends the process when there is another platform.
    explicit QtPlatformInstance(const char* platformName);
    ~QtPlatformInstance();
    QtPlatformInstance(const QtPlatformInstance&) = delete;
    QtPlatformInstance& operator=(const QtPlatformInstance&) = delete;
};
