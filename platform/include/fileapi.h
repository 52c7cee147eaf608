#pragma once

// Files by handle.
// Real, on files of Linux. Only the owner can use a new file or folder, as in a user's profile.

#include "windef.h"
#include "winerror.h"

constexpr DWORD GENERIC_READ = 0x80000000;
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

// Other users can't read a new file. Linux ignores the share mode: an open file can always be opened again. A
// link is followed. With FILE_FLAG_OPEN_REPARSE_POINT the link itself is opened, and can only be queried.
HANDLE CreateFileW(LPCWSTR name, DWORD access, DWORD shareMode, void* security, DWORD disposition,
                   DWORD attributes, HANDLE templateFile);
// Fails with ERROR_ALREADY_EXISTS also when there is a file with this name.
BOOL CreateDirectoryW(LPCWSTR name, void* security);
BOOL ReadFile(HANDLE file, void* data, DWORD size, DWORD* read, void* overlapped);
// Writes all bytes or fails.
BOOL WriteFile(HANDLE file, const void* data, DWORD size, DWORD* written, void* overlapped);
BOOL FlushFileBuffers(HANDLE file);

// Two handles with the same numbers belong to the same file.
struct BY_HANDLE_FILE_INFORMATION {
    // FILE_ATTRIBUTE_REPARSE_POINT for a link, and for everything that is neither file nor folder.
    DWORD dwFileAttributes;
    DWORD dwVolumeSerialNumber;
    DWORD nNumberOfLinks;
    DWORD nFileIndexHigh;
    DWORD nFileIndexLow;
};
BOOL GetFileInformationByHandle(HANDLE file, BY_HANDLE_FILE_INFORMATION* information);
// Fails when another handle has locked any of these bytes. They may lie behind the end of the file. Closing
// the file unlocks them.
BOOL LockFile(HANDLE file, DWORD offsetLow, DWORD offsetHigh, DWORD sizeLow, DWORD sizeHigh);

BOOL DeleteFileW(LPCWSTR name);
// Processes that have loaded the old file keep it.
BOOL CopyFileW(LPCWSTR from, LPCWSTR to, BOOL failIfExists);
// The only supported delayed operation is a deletion at the next restart. `to` is null for it.
BOOL MoveFileExW(LPCWSTR from, LPCWSTR to, DWORD flags);
// Replaces a file, and keeps its owner and rights. A replaced file that is not a program becomes private. A
// running program can only be moved to the backup.
BOOL ReplaceFileW(LPCWSTR replaced, LPCWSTR replacement, LPCWSTR backup, DWORD flags, void*, void*);

// Lists the root folder as "/./", since many callers give "/" another meaning, and the other disks and
// network drives, for example "/home/". Each text has a final zero, and the list has one more. Returns the
// length without that last zero. When the buffer is too small, returns the needed length with it.
DWORD GetLogicalDriveStringsW(DWORD length, LPWSTR buffer);
constexpr UINT DRIVE_NO_ROOT_DIR = 1;
constexpr UINT DRIVE_REMOVABLE = 2;
constexpr UINT DRIVE_FIXED = 3;
constexpr UINT DRIVE_REMOTE = 4;
constexpr UINT DRIVE_CDROM = 5;
UINT GetDriveTypeW(LPCWSTR root);
// Reads the label of a disk, and the name of its file system. Sizes are in characters.
BOOL GetVolumeInformationW(LPCWSTR root, LPWSTR label, DWORD labelSize, DWORD* serialNumber,
                           DWORD* longestName, DWORD* flags, LPWSTR fileSystem, DWORD fileSystemSize);
// Reads how much this user can still write, the size of the disk, and its free space. Blocks while a network
// drive does not answer.
BOOL GetDiskFreeSpaceExW(LPCWSTR root, std::uint64_t* available, std::uint64_t* total, std::uint64_t* free);
