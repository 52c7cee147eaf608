#pragma once

// Windows, and the messages of a thread.
// Simulated: a window only receives messages and shows nothing. Messages come from this process, and from the
// machine when the session changes (see platform/desktop/MachineMessages.h). SIGTERM sends WM_CLOSE to all
// windows.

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

// The second parameter of WM_QUERYENDSESSION and WM_ENDSESSION. It is 0 for a shutdown.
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

// Waits until the user clicks the only button. Returns 0 without a screen.
constexpr UINT MB_ICONWARNING = 0x00000030;
constexpr int IDOK = 1;
int MessageBoxW(HWND owner, LPCWSTR text, LPCWSTR title, UINT type);

constexpr DWORD WS_CAPTION = 0x00C00000;
constexpr DWORD WS_SYSMENU = 0x00080000;

// Classes belong to the process. `instance` is ignored.
ATOM RegisterClassA(const WNDCLASSA* windowClass);
ATOM RegisterClassW(const WNDCLASSW* windowClass);
BOOL UnregisterClassA(LPCSTR className, HINSTANCE instance);
BOOL UnregisterClassW(LPCWSTR className, HINSTANCE instance);

// The window belongs to the calling thread, which must handle its messages. Only that thread can destroy it.
// The window is destroyed when the thread ends.
HWND CreateWindowExA(DWORD extendedStyle, LPCSTR className, LPCSTR title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HANDLE menu, HINSTANCE instance, void* parameter);
HWND CreateWindowExW(DWORD extendedStyle, LPCWSTR className, LPCWSTR title, DWORD style, int x, int y,
                     int width, int height, HWND parent, HANDLE menu, HINSTANCE instance, void* parameter);
BOOL DestroyWindow(HWND window);
// Destroys the window on WM_CLOSE, and agrees to the end of a session.
LRESULT DefWindowProcW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

constexpr int GWLP_USERDATA = -21;
LONG_PTR GetWindowLongPtrW(HWND window, int index);
LONG_PTR SetWindowLongPtrW(HWND window, int index, LONG_PTR value);

// A timer has at most one waiting message. A procedure of its own is not supported.
UINT_PTR SetTimer(HWND window, UINT_PTR timer, UINT milliseconds, void* procedure);
BOOL KillTimer(HWND window, UINT_PTR timer);

BOOL PostMessageW(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
// Fails until the thread has asked for a message or has made a window. A thread of another process only gets
// the message if it has a window.
BOOL PostThreadMessageW(DWORD thread, UINT message, WPARAM wParam, LPARAM lParam);
void PostQuitMessage(int exitCode);
// Returns the number of a message that programs define by name. The same name has the same number in all
// processes.
UINT RegisterWindowMessageA(LPCSTR name);

// A thread handles messages in this order: those sent to its windows, posted messages, WM_QUIT, timers.
constexpr UINT PM_NOREMOVE = 0;
constexpr UINT PM_REMOVE = 1;
// Used instead of a window: only returns messages that were posted to the thread itself.
inline const HWND ThreadMessagesOnly = reinterpret_cast<HWND>(static_cast<LONG_PTR>(-1));
BOOL PeekMessageW(MSG* message, HWND window, UINT first, UINT last, UINT remove);
// Returns 0 for WM_QUIT, and -1 for a window that does not exist.
BOOL GetMessageW(MSG* message, HWND window, UINT first, UINT last);
BOOL TranslateMessage(const MSG* message);
LRESULT DispatchMessageW(const MSG* message);

// The text in the clipboard. Real, on X11: all programs on the screen share it.
constexpr UINT CF_UNICODETEXT = 13;
DWORD GetClipboardSequenceNumber();
// Fails while another thread has opened the clipboard, and without a screen.
BOOL OpenClipboard(HWND owner);
BOOL CloseClipboard();
BOOL EmptyClipboard();
BOOL IsClipboardFormatAvailable(UINT format);
// Returns UTF-16 text with a final zero. It belongs to the clipboard and is valid until that is closed. Waits
// up to half a minute for the program that has copied the text.
HANDLE GetClipboardData(UINT format);
// Takes ownership of the memory.
HANDLE SetClipboardData(UINT format, HANDLE memory);

// -- Injected mouse and keyboard input. Real, on X11, where all programs can tell it from the user's own.
// While the logon screen is visible, only releases of keys and buttons are accepted.

// The extra information of injected input, or 0 for other input. The message is an event of the X server. The
// caller must pass all events that the thread receives, in their order.
LPARAM GetMessageExtraInfo(const void* message);

// The time of the last input by the user or by a program.
struct LASTINPUTINFO {
    UINT cbSize;
    // As GetTickCount counts it.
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
// Only supports keys. Returns the number of injected events. Letters are written as if Caps Lock were off.
UINT SendInput(UINT count, const INPUT* inputs, int size);

constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_SWAPBUTTON = 23;
constexpr int SM_XVIRTUALSCREEN = 76;
constexpr int SM_YVIRTUALSCREEN = 77;
constexpr int SM_CXVIRTUALSCREEN = 78;
constexpr int SM_CYVIRTUALSCREEN = 79;
constexpr int SM_SERVERR2 = 89;
// Not 0 while the session of this process ends.
constexpr int SM_SHUTTINGDOWN = 0x2000;
// Returns 0 without a screen.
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

// All windows share the keyboard layout that the user has chosen.
using HKL = void*;
HKL GetKeyboardLayout(DWORD thread);
constexpr UINT MAPVK_VK_TO_VSC = 0;
constexpr UINT MAPVK_VSC_TO_VK_EX = 3;
constexpr UINT MAPVK_VK_TO_VSC_EX = 4;
UINT MapVirtualKeyExW(UINT code, UINT type, HKL layout);
// Returns the virtual key, and in the next byte the keys to hold: 1 Shift, 2 Ctrl, 4 Alt. -1 when no key
// writes the character.
std::int16_t VkKeyScanExW(WCHAR character, HKL layout);
// Returns what a key writes together with the held keys: one character, none, or -1 for a dead key. A held
// key has the highest bit set in its state. Dead keys are not remembered.
int ToUnicodeEx(UINT key, UINT scanCode, const BYTE* keyStates, LPWSTR text, int size, UINT flags,
                HKL layout);
// Returns 256 states. The highest bit means held, the lowest one means switched on.
BOOL GetKeyboardState(BYTE* keyStates);

// Locks the screen of this process's session.
BOOL LockWorkStation();
// Ends the session, which also ends the caller. Returns at once. No other operation is supported.
constexpr UINT EWX_LOGOFF = 0;
BOOL ExitWindowsEx(UINT flags, DWORD reason);

// The appearance and behaviour of the desktop. The wallpaper is that of this process's session: a path, or an
// empty text. It is lost at the end of the session. 16 and 17 refer to the X server's screen saver. All
// others are numbers in the registry of the thread's user, under "Control Panel\\Desktop", and have no other
// effect.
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
