#pragma once

// Windows and the messages of a thread.
// Simulated: a window here is an address for messages and shows nothing. Its messages come from this process,
// and from the machine when something happens to the session (see platform/desktop/MachineMessages.h).
// SIGTERM reaches every window as WM_CLOSE.

#include "windef.h"

using ATOM = WORD;
using WNDPROC = LRESULT (*)(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

struct WNDCLASSA {
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra;
    int cbWndExtra;
    HINSTANCE hInstance;
    HANDLE hIcon;
    HANDLE hCursor;
    HANDLE hbrBackground;
    LPCSTR lpszMenuName;
    LPCSTR lpszClassName;
};

struct WNDCLASSW {
    UINT style;
    WNDPROC lpfnWndProc;
    int cbClsExtra;
    int cbWndExtra;
    HINSTANCE hInstance;
    HANDLE hIcon;
    HANDLE hCursor;
    HANDLE hbrBackground;
    LPCWSTR lpszMenuName;
    LPCWSTR lpszClassName;
};

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

constexpr UINT WM_NULL = 0x0000;
constexpr UINT WM_CLOSE = 0x0010;
constexpr UINT WM_QUERYENDSESSION = 0x0011;
constexpr UINT WM_QUIT = 0x0012;
constexpr UINT WM_ENDSESSION = 0x0016;
constexpr UINT WM_TIMER = 0x0113;
constexpr UINT WM_WTSSESSION_CHANGE = 0x02B1;
constexpr UINT WM_DWMCOMPOSITIONCHANGED = 0x031E;
constexpr UINT WM_USER = 0x0400;

// The second parameter of WM_QUERYENDSESSION and WM_ENDSESSION; 0 for a shutdown.
constexpr DWORD ENDSESSION_CLOSEAPP = 0x00000001;
constexpr DWORD ENDSESSION_LOGOFF = 0x80000000;

// The first parameter of WM_WTSSESSION_CHANGE.
constexpr DWORD WTS_CONSOLE_CONNECT = 1;
constexpr DWORD WTS_CONSOLE_DISCONNECT = 2;
constexpr DWORD WTS_REMOTE_CONNECT = 3;
constexpr DWORD WTS_SESSION_LOGON = 5;
constexpr DWORD WTS_SESSION_LOGOFF = 6;
constexpr DWORD WTS_SESSION_LOCK = 7;
constexpr DWORD WTS_SESSION_UNLOCK = 8;

// Waits for the user's click on its only button; 0 where there is no screen.
constexpr UINT MB_ICONWARNING = 0x00000030;
constexpr int IDOK = 1;
int MessageBoxW(HWND owner, LPCWSTR text, LPCWSTR title, UINT type);

BOOL IsWindowVisible(HWND window);

constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_SYSMENU = 0x00080000;

// Classes belong to the process; `instance` is not looked at.
ATOM RegisterClassA(const WNDCLASSA* windowClass);
ATOM RegisterClassW(const WNDCLASSW* windowClass);
BOOL UnregisterClassA(LPCSTR className, HINSTANCE instance);
BOOL UnregisterClassW(LPCWSTR className, HINSTANCE instance);

// The window belongs to the calling thread, which pumps its messages and alone can destroy it. It goes with
// the thread at the latest.
HWND CreateWindowExA(DWORD extendedStyle, LPCSTR className, LPCSTR title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HANDLE menu, HINSTANCE instance, void* parameter);
HWND CreateWindowExW(DWORD extendedStyle, LPCWSTR className, LPCWSTR title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HANDLE menu, HINSTANCE instance, void* parameter);
BOOL DestroyWindow(HWND window);
// Destroys the window on WM_CLOSE and lets a session end.
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

constexpr int GWLP_USERDATA = -21;
LONG_PTR GetWindowLongPtrW(HWND window, int index);
LONG_PTR SetWindowLongPtrW(HWND window, int index, LONG_PTR value);

// A timer brings at most one message at a time. It has no procedure but the window's.
UINT_PTR SetTimer(HWND window, UINT_PTR timer, UINT milliseconds, void* procedure);
BOOL KillTimer(HWND window, UINT_PTR timer);

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Fails until the thread has asked for a message or made a window. A thread of another process hears it if
// that has a window.
BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);
// A message of one's own that other programs may know too. The same name has the same number everywhere.
UINT RegisterWindowMessageA(LPCSTR name);

// The order of a thread's messages: those sent to its windows, which are handled on the way; posted ones;
// WM_QUIT, once nothing posted is left; timers.
constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;
// In place of a window: only what was posted to the thread itself.
inline const HWND ThreadMessagesOnly = reinterpret_cast<HWND>(static_cast<LONG_PTR>(-1));
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
// 0 for WM_QUIT, -1 for a window that does not exist.
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last);
BOOL TranslateMessage(const MSG* message);
LRESULT DispatchMessageW(const MSG* message);

// Real, on X11: tells when another window has the user's attention, and when windows have changed places. A
// hook hears one of these, the first in its range. The procedure runs on the thread that set it, while that
// pumps its messages; only the event is told.
using HWINEVENTHOOK = struct WinEventHook*;
using WINEVENTPROC = void (*)(HWINEVENTHOOK hook, DWORD event, HWND window, LONG object, LONG child,
                              DWORD thread, DWORD time);
constexpr DWORD EVENT_SYSTEM_FOREGROUND = 0x0003;
constexpr DWORD EVENT_OBJECT_REORDER = 0x8004;
constexpr DWORD WINEVENT_OUTOFCONTEXT = 0x0000;
constexpr DWORD WINEVENT_SKIPOWNPROCESS = 0x0002;
HWINEVENTHOOK SetWinEventHook(DWORD first, DWORD last, HANDLE module, WINEVENTPROC procedure, DWORD process,
                              DWORD thread, DWORD flags);
BOOL UnhookWinEvent(HWINEVENTHOOK hook);

// The clipboard's text. Real, on X11: the programs on the screen share it.
constexpr UINT CF_UNICODETEXT = 13;
DWORD GetClipboardSequenceNumber();
// Fails while another thread has it open, and without a screen.
BOOL OpenClipboard(HWND owner);
BOOL CloseClipboard();
BOOL EmptyClipboard();
BOOL IsClipboardFormatAvailable(UINT format);
// Movable memory with UTF-16 text up to a zero. It stays the clipboard's, and valid until that is closed.
// Waits for the program that has copied it, up to half a minute.
HANDLE GetClipboardData(UINT format);
// Takes the memory over.
HANDLE SetClipboardData(UINT format, HANDLE memory);

// -- Mouse and keys that a program plays. Real, on X11, where everybody can tell them from what the user
// does. Nothing arrives while the logon screen has the computer's screen, but for the end of what is held.

// What was said with input that was played, and 0 for all else. The message is an event as the X server sends
// it. Whoever wants to know shows all here that the thread receives, in its order.
LPARAM GetMessageExtraInfo(const void* message);

// When anybody last touched mouse or keyboard, be it a program.
struct LASTINPUTINFO {
    UINT cbSize;
    // As GetTickCount was then.
    DWORD dwTime;
};
BOOL GetLastInputInfo(LASTINPUTINFO* info);

constexpr DWORD MOUSEEVENTF_MOVE = 0x0001;
constexpr DWORD MOUSEEVENTF_LEFTDOWN = 0x0002;
constexpr DWORD MOUSEEVENTF_LEFTUP = 0x0004;
constexpr DWORD MOUSEEVENTF_RIGHTDOWN = 0x0008;
constexpr DWORD MOUSEEVENTF_RIGHTUP = 0x0010;
constexpr DWORD MOUSEEVENTF_MIDDLEDOWN = 0x0020;
constexpr DWORD MOUSEEVENTF_MIDDLEUP = 0x0040;
constexpr DWORD MOUSEEVENTF_WHEEL = 0x0800;
constexpr DWORD MOUSEEVENTF_HWHEEL = 0x1000;
constexpr DWORD MOUSEEVENTF_VIRTUALDESK = 0x4000;
constexpr DWORD MOUSEEVENTF_ABSOLUTE = 0x8000;
// Places are absolute, from 0 to 65535 across the whole desktop.
void mouse_event(DWORD flags, DWORD dx, DWORD dy, DWORD data, ULONG_PTR extraInfo);

constexpr DWORD KEYEVENTF_EXTENDEDKEY = 0x0001;
constexpr DWORD KEYEVENTF_KEYUP = 0x0002;
constexpr DWORD KEYEVENTF_UNICODE = 0x0004;
constexpr DWORD KEYEVENTF_SCANCODE = 0x0008;
struct KEYBDINPUT {
    WORD wVk;
    WORD wScan;
    DWORD dwFlags;
    DWORD time;
    ULONG_PTR dwExtraInfo;
};
constexpr DWORD INPUT_KEYBOARD = 1;
struct INPUT {
    DWORD type;
    KEYBDINPUT ki;
};
// Keys only. Returns how many could be played. Letters are written as if Caps Lock were off.
UINT SendInput(UINT count, const INPUT* inputs, int size);

constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_SWAPBUTTON = 23;
constexpr int SM_XVIRTUALSCREEN = 76;
constexpr int SM_YVIRTUALSCREEN = 77;
constexpr int SM_CXVIRTUALSCREEN = 78;
constexpr int SM_CYVIRTUALSCREEN = 79;
constexpr int SM_SERVERR2 = 89;
// Not 0 while the process's session ends.
constexpr int SM_SHUTTINGDOWN = 0x2000;
// 0 without a screen.
int GetSystemMetrics(int index);

constexpr int VK_SHIFT = 0x10;
constexpr int VK_CONTROL = 0x11;
constexpr int VK_MENU = 0x12;
constexpr int VK_PAUSE = 0x13;
constexpr int VK_CAPITAL = 0x14;
constexpr int VK_SNAPSHOT = 0x2C;
constexpr int VK_LWIN = 0x5B;
constexpr int VK_RWIN = 0x5C;
constexpr int VK_NUMLOCK = 0x90;
constexpr int VK_LSHIFT = 0xA0;
constexpr int VK_RSHIFT = 0xA1;
constexpr int VK_LCONTROL = 0xA2;
constexpr int VK_RCONTROL = 0xA3;
constexpr int VK_LMENU = 0xA4;
constexpr int VK_RMENU = 0xA5;

// All windows share one keyboard layout: the one that the user has chosen.
using HKL = void*;
HKL GetKeyboardLayout(DWORD thread);
constexpr UINT MAPVK_VK_TO_VSC = 0;
constexpr UINT MAPVK_VSC_TO_VK_EX = 3;
constexpr UINT MAPVK_VK_TO_VSC_EX = 4;
UINT MapVirtualKeyExW(UINT code, UINT type, HKL layout);
// The virtual key, and in the next byte what to hold: 1 Shift, 2 Ctrl, 4 Alt. -1 when no key writes it.
std::int16_t VkKeyScanExW(WCHAR character, HKL layout);
// What a key writes while those are held whose state has the highest bit: one character, none, or -1 for a
// dead key, which is not remembered.
int ToUnicodeEx(UINT key, UINT scanCode, const BYTE* keyStates, LPWSTR text, int size, UINT flags,
                HKL layout);
// 256 states. The highest bit: it is down; the lowest: it is on.
BOOL GetKeyboardState(BYTE* keyStates);

// The screen of this process's session.
BOOL LockWorkStation();
// Returns at once. Ending the session is all that can be asked for; it ends the caller too.
constexpr UINT EWX_LOGOFF = 0;
BOOL ExitWindowsEx(UINT flags, DWORD reason);

// How the desktop looks and behaves. The picture on it is that of this process's session: a path, empty when
// there is none. It stays for as long as the session, since nothing here writes it to the user's profile. The
// X server's own screen saver is meant by 16 and 17. All the others are numbers in the registry, under
// "Control Panel\\Desktop" of whom the thread acts as, and change nothing else.
constexpr UINT SPI_GETSCREENSAVEACTIVE = 16;
constexpr UINT SPI_SETSCREENSAVEACTIVE = 17;
constexpr UINT SPI_SETDESKWALLPAPER = 0x0014;
constexpr UINT SPI_GETANIMATION = 0x0048;
constexpr UINT SPI_SETANIMATION = 0x0049;
constexpr UINT SPI_GETDESKWALLPAPER = 0x0073;
constexpr UINT SPIF_SENDCHANGE = 0x0002;
struct ANIMATIONINFO {
    UINT cbSize;
    int iMinAnimate;
};
BOOL SystemParametersInfoW(UINT action, UINT size, void* value, UINT flags);
