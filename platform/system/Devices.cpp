/*
 * Lists the PCI and USB devices of the host for the device calls of Windows. SetupDiGetClassDevsW
 * reads them from /sys once and returns a pointer to the list as the handle. SetupDiEnumDeviceInfo
 * stores an index in DevInst, with which SetupDiGetDeviceRegistryPropertyW finds the entry again.
 * The caller owns the list until SetupDiDestroyDeviceInfoList deletes it. Readable names come from
 * the files pci.ids and usb.ids, and raw numbers or the device's own texts take their place when
 * these have none.
 */
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <string>
#include <vector>

#include "platform/system/Errors.h"
#include "setupapi.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

namespace fs = std::filesystem;

// A list of names by hexadecimal numbers. The devices of a maker, or the parts of a class, stand below it
// with one more tab.
class Names {
public:
    explicit Names(const char* path) {
        std::ifstream file(path);
        _text.assign(std::istreambuf_iterator<char>(file), {});
    }

    struct Found {
        std::string above;
        std::string below;
    };
    // The names are empty when the list has none.
    Found find(const std::string& number, const std::string& below) const {
        // The line break in front and the two blanks behind allow only a whole number at the start
        // of a line. The same number behind a tab, as an entry of another maker, does not match.
        const auto start = _text.find('\n' + number + "  ");
        if (start == std::string::npos) return {};
        const auto names = start + 1 + number.size() + 2;
        Found found{lineAt(names), {}};
        auto line = _text.find('\n', names);
        // Here line is the place of a line break, and the loop runs while a tab follows it, so it
        // stops at the next maker. Lines with two tabs are passed over, since their second tab
        // differs from the first digit of a number.
        for (; line != std::string::npos && _text.compare(line, 2, "\n\t") == 0;
             line = _text.find('\n', line + 1)) {
            if (_text.compare(line + 2, below.size(), below) != 0) continue;
            found.below = lineAt(line + 2 + below.size() + 2);
            break;
        }
        return found;
    }

private:
    std::string lineAt(std::size_t place) const {
        // In a last line without a line break, find returns npos. The length is then huge, and
        // substr cuts it at the end of the text.
        return _text.substr(place, _text.find('\n', place) - place);
    }

    std::string _text;
};

struct Device {
    std::wstring name;
    std::wstring type;
};

// Reads one line, without the "0x" of a number.
std::string read(const fs::path& file) {
    std::string text;
    std::ifstream stream(file);
    std::getline(stream, text);
    return text.compare(0, 2, "0x") == 0 ? text.substr(2) : text;
}

void addDevice(std::vector<Device>& devices, const std::string& maker, const std::string& name,
               const std::string& type) {
    // The blank is added only between two names, so a single one has no blank at its edge.
    const auto whole = maker.empty() || name.empty() ? maker + name : maker + ' ' + name;
    devices.push_back({text::toWide(whole), text::toWide(type)});
}

// Sorted by their place.
std::set<fs::path> foldersIn(const char* path) {
    // With the error code, a host without this bus gives an empty set instead of an exception.
    std::error_code ignored;
    return {fs::directory_iterator(path, ignored), fs::directory_iterator()};
}

void addPciDevices(std::vector<Device>& devices) {
    const auto folders = foldersIn("/sys/bus/pci/devices");
    if (folders.empty()) return;
    const Names names("/usr/share/misc/pci.ids");
    for (const auto& folder : folders) {
        const auto maker = read(folder / "vendor"), device = read(folder / "device"),
                   kind = read(folder / "class");
        // A class has six digits, of which the first four are used. For "030000", the list is
        // searched for "C 03" and, below it, "00". An unreadable file gives an empty text and is
        // left out here too.
        if (kind.size() != 6) continue;
        const auto known = names.find(maker, device);
        const auto type = names.find("C " + kind.substr(0, 2), kind.substr(2, 2));
        addDevice(devices, known.above.empty() ? "Vendor " + maker : known.above,
                  known.below.empty() ? "Device " + device : known.below,
                  type.below.empty() ? type.above : type.below);
    }
}

void addUsbDevices(std::vector<Device>& devices) {
    const auto folders = foldersIn("/sys/bus/usb/devices");
    if (folders.empty()) return;
    const Names names("/usr/share/misc/usb.ids");
    for (const auto& folder : folders) {
        // Interfaces of a device have no maker of their own.
        const auto maker = read(folder / "idVendor"), device = read(folder / "idProduct");
        if (maker.empty()) continue;
        const auto known = names.find(maker, device);
        addDevice(devices, known.above.empty() ? read(folder / "manufacturer") : known.above,
                  known.below.empty() ? read(folder / "product") : known.below, "USB");
    }
}

const std::vector<Device>& listOf(HDEVINFO devices) {
    // The cast can't check anything, so the handle must come from SetupDiGetClassDevsW and must
    // not have been destroyed.
    return *static_cast<const std::vector<Device>*>(devices);
}

} // namespace

HDEVINFO SetupDiGetClassDevsW(const GUID*, LPCWSTR, HWND, DWORD) {
    auto* const devices = new std::vector<Device>;
    addPciDevices(*devices);
    addUsbDevices(*devices);
    return devices;
}

BOOL SetupDiEnumDeviceInfo(HDEVINFO devices, DWORD index, SP_DEVINFO_DATA* device) {
    // This error tells a caller that counts up from 0 that the list has ended.
    if (index >= listOf(devices).size()) return platform::succeeded(ERROR_NO_MORE_ITEMS);
    device->DevInst = index;
    return TRUE;
}

BOOL SetupDiGetDeviceRegistryPropertyW(HDEVINFO devices, SP_DEVINFO_DATA* device, DWORD property, DWORD*,
                                       BYTE* buffer, DWORD size, DWORD* needed) {
    const auto& found = listOf(devices)[device->DevInst];
    // Every property other than the class gets the name.
    const auto& text = property == SPDRP_CLASS ? found.type : found.name;
    if (text.empty()) return platform::succeeded(ERROR_INVALID_DATA);
    // Counted in bytes with the closing zero, so "USB" needs four times the size of WCHAR. The
    // number is stored before the buffer is checked, so a caller can ask for it first without a
    // buffer.
    const auto length = static_cast<DWORD>((text.size() + 1) * sizeof(WCHAR));
    if (needed) *needed = length;
    if (!buffer || size < length) return platform::succeeded(ERROR_INSUFFICIENT_BUFFER);
    std::memcpy(buffer, text.c_str(), length);
    return TRUE;
}

BOOL SetupDiDestroyDeviceInfoList(HDEVINFO devices) {
    delete static_cast<std::vector<Device>*>(devices);
    return TRUE;
}
