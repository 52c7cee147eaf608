#pragma once

// What can be seen: monitors, the pointer, desktops, and windows that show something.
// Real, on X11. The screen is the one that DISPLAY names.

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

// To windows with a frame, when the monitors have changed.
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
// All of them, or until the procedure says FALSE.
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
// The graphics adapters, or one adapter's monitors. Here each monitor has an adapter of its own.
BOOL EnumDisplayDevicesW(LPCWSTR adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD flags);

constexpr DWORD ENUM_CURRENT_SETTINGS = 0xFFFFFFFF;
struct DEVMODEW {
    WORD dmSize;
    POINT dmPosition;
    // As a pixel lies in memory.
    DWORD dmBitsPerPel;
    DWORD dmPelsWidth;
    DWORD dmPelsHeight;
};
// Of the primary monitor when no adapter is named.
BOOL EnumDisplaySettingsW(LPCWSTR adapter, DWORD mode, DEVMODEW* settings);

BOOL GetCursorPos(POINT* position);

// What the pointer looks like. A cursor here is always the one that is shown now.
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
    // None: the colours have their transparency with them.
    HANDLE hbmMask;
    // The caller deletes it.
    HANDLE hbmColor;
};
BOOL GetIconInfo(HCURSOR cursor, ICONINFO* information);

// The desktop that now has the screen: the user's, or that of the logon screen while the session is locked or
// waits for a user, which only the system may open.
using HDESK = void*;
constexpr DWORD GENERIC_ALL = 0x10000000;
HDESK OpenInputDesktop(DWORD flags, BOOL inherit, DWORD access);
// Not to be closed.
HDESK GetThreadDesktop(DWORD thread);
constexpr int UOI_NAME = 2;
BOOL GetUserObjectInformationW(HANDLE object, int index, void* value, DWORD size, DWORD* required);
// Whose screen the thread sees from now on.
BOOL SetThreadDesktop(HDESK desktop);
BOOL CloseDesktop(HDESK desktop);
// Their names. The station is this process's own, whatever is given.
using DESKTOPENUMPROCW = BOOL (*)(LPWSTR name, LPARAM parameter);
BOOL EnumDesktopsW(HANDLE station, DESKTOPENUMPROCW visit, LPARAM parameter);

// The window that has the user's attention, of whatever program; null when there is none.
HWND GetForegroundWindow();
// Gives the user's attention, and with it the keyboard, to a window that had it.
BOOL SetForegroundWindow(HWND window);
// The same for any window, also a minimised one, as with the keys that change between them.
void SwitchToThisWindow(HWND window, BOOL asByKeys);
// The desktop itself, which has the attention when nothing else has it; null when there is none.
HWND GetShellWindow();
// Whatever takes a click there; null for the desktop.
HWND WindowFromPoint(POINT point);
constexpr UINT USER_DEFAULT_SCREEN_DPI = 96;
UINT GetDpiForSystem();
// Returns 0 when there is no such window.
DWORD GetWindowThreadProcessId(HWND window, DWORD* processId);

// The windows that people see, of whatever program, until the function returns FALSE. Those that belong to
// another window are not among them. They can be asked for what follows.
using WNDENUMPROC = BOOL (*)(HWND window, LPARAM parameter);
BOOL EnumWindows(WNDENUMPROC visit, LPARAM parameter);
// Both cut the text to the buffer.
int GetWindowTextW(HWND window, LPWSTR text, int size);
// "xterm.XTerm"
int GetClassNameW(HWND window, LPWSTR name, int size);

// As much of windows that show something as an overlay needs: one with WS_EX_LAYERED and WS_EX_TRANSPARENT
// that is painted in a plain colour. It lies above all others, mouse and keys go through it, and where
// nothing was painted one sees what is below.

constexpr DWORD WS_POPUP = 0x80000000;
constexpr DWORD WS_EX_TOPMOST = 0x00000008;
constexpr DWORD WS_EX_TRANSPARENT = 0x00000020;
constexpr DWORD WS_EX_TOOLWINDOW = 0x00000080;
constexpr DWORD WS_EX_LAYERED = 0x00080000;

using HBRUSH = void*;
// Red is the lowest byte.
using COLORREF = DWORD;

constexpr DWORD LWA_COLORKEY = 1;
// What has this colour is not seen.
BOOL SetLayeredWindowAttributes(HWND window, COLORREF key, BYTE alpha, DWORD flags);

BOOL IsWindow(HWND window);
// Of any program's window, with its frame.
BOOL GetWindowRect(HWND window, RECT* area);

// The next one above that can be seen, whatever it is, or the one that a menu or a dialog belongs to; null
// when there is none.
constexpr UINT GW_HWNDPREV = 3;
constexpr UINT GW_OWNER = 4;
HWND GetWindow(HWND window, UINT relation);

// With HWND_TOPMOST any window comes above all others, and stays where it is. Otherwise an overlay gets its
// place, and the order stays.
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(static_cast<LONG_PTR>(-1));
constexpr UINT SWP_NOSIZE = 0x0001;
constexpr UINT SWP_NOMOVE = 0x0002;
constexpr UINT SWP_NOZORDER = 0x0004;
constexpr UINT SWP_NOACTIVATE = 0x0010;
constexpr UINT SWP_ASYNCWINDOWPOS = 0x4000;
BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags);

// SW_HIDE or SW_SHOWNOACTIVATE. Whether it was visible before.
BOOL ShowWindow(HWND window, int command);

HDC GetDC(HWND window);
int ReleaseDC(HWND window, HDC context);
HBRUSH CreateSolidBrush(COLORREF colour);
// A brush or a bitmap.
BOOL DeleteObject(HANDLE object);
int FillRect(HDC context, const RECT* area, HBRUSH brush);

constexpr UINT RDW_INVALIDATE = 0x0001;
constexpr UINT RDW_UPDATENOW = 0x0100;
// What was painted is gone.
BOOL RedrawWindow(HWND window, const RECT* area, HANDLE region, UINT flags);

// Pictures of the screen: from a monitor, or from all of them, into memory.

// "DISPLAY" without a device is the whole desktop.
HDC CreateDCW(LPCWSTR driver, LPCWSTR device, LPCWSTR port, const DEVMODEW* settings);
HDC CreateCompatibleDC(HDC context);
BOOL DeleteDC(HDC context);

constexpr DWORD BI_RGB = 0;
struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth;
    // Below zero when the rows come from the top.
    LONG biHeight;
    WORD biPlanes;
    WORD biBitCount;
    DWORD biCompression;
};
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
};
constexpr UINT DIB_RGB_COLORS = 0;
// With 32 bits for a pixel, or 16, of which red, green and blue have five each, or 8, which are the number of
// a colour. Nobody here looks at those colours.
HANDLE CreateDIBSection(HDC context, const BITMAPINFO* about, UINT usage, void** pixels, HANDLE section,
                        DWORD offset);
// Tells what a bitmap is like when there is no room for pixels, or reads its rows in the order that is asked
// for.
int GetDIBits(HDC context, HANDLE bitmap, UINT start, UINT count, void* pixels, BITMAPINFO* about,
              UINT usage);
// What is drawn in memory is drawn into the bitmap. Returns the former one.
HANDLE SelectObject(HDC context, HANDLE bitmap);

struct PALETTEENTRY {
    BYTE peRed;
    BYTE peGreen;
    BYTE peBlue;
    BYTE peFlags;
};
// The colours that the pixels of the screen have the numbers of. Returns how many; 0 when they are colours
// themselves.
UINT GetSystemPaletteEntries(HDC context, UINT start, UINT count, PALETTEENTRY* entries);

constexpr DWORD SRCCOPY = 0x00CC0020;
// Needs no source.
constexpr DWORD BLACKNESS = 0x00000042;
constexpr DWORD CAPTUREBLT = 0x40000000;
// While the logon screen is shown, of which there is no picture, it gives a plain surface.
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation);

// Pictures of single windows, which the X server keeps for as long as somebody has a compatible bitmap or a
// window's context open. They are whole, whatever covers the window, and go to a compatible bitmap only.

// Lies where it is drawn into fastest. From there a part can be copied into a DIB section.
HANDLE CreateCompatibleBitmap(HDC context, int width, int height);
HWND GetDesktopWindow();
// Fails for one that can't be seen. The desktop's own shows what lies below all windows. Once the window has
// closed or was hidden, nothing comes from it any more, even when the window opens again.
HDC GetWindowDC(HWND window);

// What can be seen of the desktop's windows, menus and hints too, the topmost first. Both tell how things are
// at the moment of the enumeration.
BOOL EnumDesktopWindows(HDESK desktop, WNDENUMPROC visit, LPARAM parameter);
struct WINDOWINFO {
    DWORD cbSize;
    RECT rcWindow;
    // WS_CAPTION, but for menus and the like.
    DWORD dwStyle;
};
BOOL GetWindowInfo(HWND window, WINDOWINFO* information);
// With the desktop's window, nothing changes on the screen until the same thread calls it with null. Until
// then it may ask for nothing but what stands in this section.
BOOL LockWindowUpdate(HWND window);
