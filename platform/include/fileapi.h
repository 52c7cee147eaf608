#pragma once

// Files by handle.
// Real, on files of Linux. A new file or folder is its owner's alone, as in a user's profile.

#include "windef.h"
#include "winerror.h"

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD FILE_ALL_ACCESS = 0x1F01FF;
constexpr DWORD GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_SHARE_READ = 1;
constexpr DWORD FILE_SHARE_WRITE = 2;
constexpr DWORD FILE_SHARE_DELETE = 4;
constexpr DWORD CREATE_NEW = 1;
constexpr DWORD CREATE_ALWAYS = 2;
constexpr DWORD OPEN_EXISTING = 3;
constexpr DWORD OPEN_ALWAYS = 4;
constexpr DWORD FILE_APPEND_DATA = 4;
constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
constexpr DWORD FILE_ATTRIBUTE_REPARSE_POINT = 0x400;
constexpr DWORD FILE_FLAG_OPEN_REPARSE_POINT = 0x200000;
constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
constexpr DWORD MOVEFILE_DELAY_UNTIL_REBOOT = 4;

// Other users of the computer can't read a new file.
// Linux keeps nobody from opening a file that is open, whatever the share mode.
// A link is followed, or with FILE_FLAG_OPEN_REPARSE_POINT opened itself, which then can only be looked at.
HANDLE CreateFileW(LPCWSTR name, DWORD access, DWORD shareMode, void* security, DWORD disposition,
                   DWORD attributes, HANDLE templateFile);
// ERROR_ALREADY_EXISTS also when a file has that name.
BOOL CreateDirectoryW(LPCWSTR name, void* security);
// Writes all of it or fails.
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void* overlapped);
BOOL FlushFileBuffers(HANDLE file);

// Two handles with the same numbers stand for one file.
struct BY_HANDLE_FILE_INFORMATION {
    // FILE_ATTRIBUTE_REPARSE_POINT for a link, and for whatever else is neither a file nor a folder.
    DWORD dwFileAttributes;
    DWORD dwVolumeSerialNumber;
    DWORD nNumberOfLinks;
    DWORD nFileIndexHigh;
    DWORD nFileIndexLow;
};
BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* information);
// Fails when other handles have locked any of these bytes, of which there may be none in the file yet.
// Closing the file unlocks them.
BOOL LockFile(HANDLE file, DWORD offsetLow, DWORD offsetHigh, DWORD sizeLow, DWORD sizeHigh);

BOOL DeleteFileW(LPCWSTR name);
// A process that has the old file loaded keeps it.
BOOL CopyFileW(LPCWSTR from, LPCWSTR to, BOOL failIfExists);
// What is put off until the machine restarts can only be a deletion, for which `to` is null.
BOOL MoveFileExW(LPCWSTR from, LPCWSTR to, DWORD flags);
// Takes the place of an existing file and keeps that one's owner and rights, except that nobody else may read
// what is no program. One that runs can only move to the backup.
BOOL ReplaceFileW(LPCWSTR replaced, LPCWSTR replacement, LPCWSTR backup, DWORD flags, void*, void*);

// The root folder as "/./", since "/" alone means something else to many, and the other disks and network
// drives, as in "/home/": each with its zero, and one more at the end. The length that it takes without the
// last one; when there is no room, the length that is needed with it.
DWORD GetLogicalDriveStringsW(DWORD length, LPWSTR buffer);
constexpr UINT DRIVE_NO_ROOT_DIR = 1;
constexpr UINT DRIVE_REMOVABLE = 2;
constexpr UINT DRIVE_FIXED = 3;
constexpr UINT DRIVE_REMOTE = 4;
constexpr UINT DRIVE_CDROM = 5;
UINT GetDriveTypeW(LPCWSTR root);
// The name that was given to the disk, and that of its file system. Sizes are in characters.
BOOL GetVolumeInformationW(LPCWSTR root, LPWSTR label, DWORD labelSize, DWORD* serialNumber,
                           DWORD* longestName, DWORD* flags, LPWSTR fileSystem, DWORD fileSystemSize);
// What this user may still write, what there is, and what is free. Blocks while a network drive does not
// answer.
BOOL GetDiskFreeSpaceExW(LPCWSTR root, std::uint64_t* available, std::uint64_t* total, std::uint64_t* free);
