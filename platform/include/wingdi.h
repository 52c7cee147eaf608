#pragma once

// The screen: monitors, the pointer, desktops, and visible windows.
// Real, on X11. The environment variable DISPLAY names the screen.

#include "shellapi.h"
#include "winuser.h"

// Right and bottom are the first pixels outside.
struct RECT {
    LONG left;
    LONG top;
    LONG right;
    LONG bottom;
};
struct POINT {
    LONG x;
    LONG y;
};

// Sent to windows with a frame when the monitors have changed.
constexpr UINT WM_DISPLAYCHANGE = 0x007E;

using HMONITOR = void*;

constexpr DWORD MONITORINFOF_PRIMARY = 1;
struct MONITORINFOEXW {
    DWORD cbSize;
    RECT rcMonitor;
    RECT rcWork;
    DWORD dwFlags;
    WCHAR szDevice[32];
};
BOOL GetMonitorInfoW(HMONITOR monitor, MONITORINFOEXW* information);

using HDC = void*;
using MONITORENUMPROC = BOOL (*)(HMONITOR monitor, HDC context, RECT* area, LPARAM parameter);
// Lists all monitors until the procedure returns FALSE.
BOOL EnumDisplayMonitors(HDC context, const RECT* clip, MONITORENUMPROC procedure, LPARAM parameter);

constexpr DWORD DISPLAY_DEVICE_ATTACHED_TO_DESKTOP = 1;
constexpr DWORD DISPLAY_DEVICE_ATTACHED = 2;
constexpr DWORD DISPLAY_DEVICE_MIRRORING_DRIVER = 8;
struct DISPLAY_DEVICEW {
    DWORD cb;
    WCHAR DeviceName[32];
    WCHAR DeviceString[128];
    DWORD StateFlags;
};
// Lists the graphics adapters, or the monitors of one adapter. Here each monitor has an adapter of its own.
BOOL EnumDisplayDevicesW(LPCWSTR adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD flags);

constexpr DWORD ENUM_CURRENT_SETTINGS = 0xFFFFFFFF;
struct DEVMODEW {
    WORD dmSize;
    POINT dmPosition;
    // The bits of a pixel in memory.
    DWORD dmBitsPerPel;
    DWORD dmPelsWidth;
    DWORD dmPelsHeight;
};
// Without an adapter, returns the settings of the primary monitor.
BOOL EnumDisplaySettingsW(LPCWSTR adapter, DWORD mode, DEVMODEW* settings);

BOOL GetCursorPos(POINT* position);

// The image of the pointer. Here a cursor always means the one that is visible now.
using HCURSOR = void*;
constexpr DWORD CURSOR_SHOWING = 1;
struct CURSORINFO {
    DWORD cbSize;
    DWORD flags;
    HCURSOR hCursor;
    POINT ptScreenPos;
};
BOOL GetCursorInfo(CURSORINFO* information);
struct ICONINFO {
    BOOL fIcon;
    DWORD xHotspot;
    DWORD yHotspot;
    // Always null: the colours include their transparency.
    HANDLE hbmMask;
    // The caller must delete it.
    HANDLE hbmColor;
};
BOOL GetIconInfo(HCURSOR cursor, ICONINFO* information);

// The visible desktop: the user's, or that of the logon screen while the session is locked or waits for a
// user. Only the system can open the latter.
using HDESK = void*;
constexpr DWORD GENERIC_ALL = 0x10000000;
HDESK OpenInputDesktop(DWORD flags, BOOL inherit, DWORD access);
// Don't close the result.
HDESK GetThreadDesktop(DWORD thread);
constexpr int UOI_NAME = 2;
BOOL GetUserObjectInformationW(HANDLE object, int index, void* value, DWORD size, DWORD* required);
// Attaches the thread to a desktop.
BOOL SetThreadDesktop(HDESK desktop);
BOOL CloseDesktop(HDESK desktop);
// Lists the names of the desktops. The station is always that of this process.
using DESKTOPENUMPROCW = BOOL (*)(LPWSTR name, LPARAM parameter);
BOOL EnumDesktopsW(HANDLE station, DESKTOPENUMPROCW visit, LPARAM parameter);

// The active window of any program, or null.
HWND GetForegroundWindow();
// Activates a window and gives it the keyboard. Only works for a window that was active before.
BOOL SetForegroundWindow(HWND window);
// Activates any window, also a minimised one, as Alt+Tab does.
void SwitchToThisWindow(HWND window, BOOL asByKeys);
// The window of the desktop itself, which is active when no other window is. Null when there is none.
HWND GetShellWindow();
// Returns 0 when there is no such window.
DWORD GetWindowThreadProcessId(HWND window, DWORD* processId);

// Lists the windows of all programs until the function returns FALSE. The functions below accept the listed
// windows.
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter);
BOOL EnumWindows(WNDENUMPROC visit, LPARAM parameter);
BOOL IsWindowVisible(HWND window);
// The window that a dialog belongs to. Null for all others.
HWND GetParent(HWND window);
// Both cut a text that is too long.
int GetWindowTextW(HWND window, LPWSTR text, int size);
// For example "xterm.XTerm".
int GetClassNameW(HWND window, LPWSTR name, int size);

// The part that an overlay needs: a window with WS_EX_LAYERED and WS_EX_TRANSPARENT, painted in one colour.
// It lies above all others. Mouse and keys go through it, and unpainted areas are transparent.

constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020;
constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
constexpr DWORD WS_EX_LAYERED = 0x00080000;

using HBRUSH = void*;
// Red is the lowest byte.
using COLORREF = DWORD;

constexpr DWORD LWA_COLORKEY = 1;
// Pixels of this colour are transparent.
BOOL SetLayeredWindowAttributes(HWND window, COLORREF key, BYTE alpha, DWORD flags);

BOOL IsWindow(HWND window);
// The area with the frame, for windows of all programs.
BOOL GetWindowRect(HWND window, RECT* area);

// With HWND_TOPMOST, raises any window above all others. Otherwise moves an overlay and keeps the order.
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(static_cast<LONG_PTR>(-1));
constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_ASYNCWINDOWPOS = 0x4000;
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);

// Accepts SW_HIDE and SW_SHOWNOACTIVATE. Returns whether the window was visible before.
BOOL ShowWindow(HWND window, int command);

HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC context);
HBRUSH CreateSolidBrush(COLORREF colour);
// Deletes a brush or a bitmap.
BOOL DeleteObject(HANDLE object);
int FillRect(HDC context, const RECT* area, HBRUSH brush);

constexpr UINT RDW_INVALIDATE = 0x0001;
constexpr UINT RDW_UPDATENOW = 0x0100;
// Removes everything that was painted.
BOOL RedrawWindow(HWND window, const RECT* area, HANDLE region, UINT flags);

// Functions that copy pictures of a monitor, or of all monitors, into memory.

// "DISPLAY" without a device means the whole desktop.
HDC CreateDCW(LPCWSTR driver, LPCWSTR device, LPCWSTR port, const DEVMODEW* settings);
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);

constexpr DWORD BI_RGB = 0;
struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth;
    // Negative when the first row is the top one.
    LONG biHeight;
    WORD biPlanes;
    WORD biBitCount;
    DWORD biCompression;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
};
constexpr UINT DIB_RGB_COLORS = 0;
// Supports 32 bits for each pixel, 16 bits with five for each colour, and 8 bits for the number of a colour.
// The table of those colours is not used here.
HANDLE CreateDIBSection(HDC context, const BITMAPINFO* about, UINT usage, void** pixels, HANDLE section,
                        DWORD offset);
// Without a buffer, describes the bitmap. Otherwise reads its rows in the wanted order.
int GetDIBits(HDC context, HANDLE bitmap, UINT start, UINT count, void* pixels, BITMAPINFO* about,
              UINT usage);
// Makes later drawing in this context go to the bitmap. Returns the former bitmap.
HANDLE SelectObject(HDC context, HANDLE bitmap);

struct PALETTEENTRY {
    BYTE peRed;
    BYTE peGreen;
    BYTE peBlue;
    BYTE peFlags;
};
// The table of colours for screens whose pixels are numbers. Returns its size. 0 for other screens.
UINT GetSystemPaletteEntries(HDC context, UINT start, UINT count, PALETTEENTRY* entries);

constexpr DWORD SRCCOPY = 0x00CC0020;
// Needs no source.
constexpr DWORD BLACKNESS = 0x00000042;
// While the logon screen is visible, the result is a plain colour: there is no picture of it.
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation);

// Pictures of single windows. The X server keeps them while a compatible bitmap or a window's context is
// open. They are complete, also where another window covers them, and can only be copied to a compatible
// bitmap.

// A bitmap in the memory of the X server. Parts of it can be copied into a DIB section.
HANDLE CreateCompatibleBitmap(HDC context, int width, int height);
HWND GetDesktopWindow();
// Fails for an invisible window. The context of the desktop's window shows what lies below all windows. After
// the window was closed or hidden, the context gives no more pictures, even when the window opens again.
HDC GetWindowDC(HWND window);

// Lists all visible windows with menus and tooltips, the topmost first. The list and the data of the windows
// are those of the time of the call.
BOOL EnumDesktopWindows(HDESK desktop, WNDENUMPROC visit, LPARAM parameter);
struct WINDOWINFO {
    DWORD cbSize;
    RECT rcWindow;
};
BOOL GetWindowInfo(HWND window, WINDOWINFO* information);
// With the desktop's window, stops all changes of the screen until the same thread calls this with null.
// Meanwhile the thread may only use the functions of this section.
BOOL LockWindowUpdate(HWND window);
