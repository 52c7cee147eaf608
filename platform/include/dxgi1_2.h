#pragma once

// Pictures of the monitors from the graphics system.
// Real, on X11: there is one adapter, with an output for each monitor. The X server needs RANDR, DAMAGE,
// XFIXES and MIT-SHM.

#include <cstdint>

#include "objbase.h"
#include "securitybaseapi.h"
#include "wingdi.h"

constexpr HRESULT E_ACCESSDENIED = static_cast<HRESULT>(0x80070005);
constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
constexpr HRESULT DXGI_ERROR_INVALID_CALL = static_cast<HRESULT>(0x887A0001);
constexpr HRESULT DXGI_ERROR_NOT_FOUND = static_cast<HRESULT>(0x887A0002);
constexpr HRESULT DXGI_ERROR_MORE_DATA = static_cast<HRESULT>(0x887A0003);
constexpr HRESULT DXGI_ERROR_UNSUPPORTED = static_cast<HRESULT>(0x887A0004);
constexpr HRESULT DXGI_ERROR_ACCESS_LOST = static_cast<HRESULT>(0x887A0026);
constexpr HRESULT DXGI_ERROR_WAIT_TIMEOUT = static_cast<HRESULT>(0x887A0027);

struct DXGI_ADAPTER_DESC1 {
    WCHAR Description[128];
    UINT VendorId;
    UINT DeviceId;
    UINT SubSysId;
    UINT Revision;
    LUID AdapterLuid;
};

// The rotation of the picture, compared with what the user sees.
enum DXGI_MODE_ROTATION {
    DXGI_MODE_ROTATION_IDENTITY = 1,
    DXGI_MODE_ROTATION_ROTATE90,
    DXGI_MODE_ROTATION_ROTATE180,
    DXGI_MODE_ROTATION_ROTATE270,
};

struct DXGI_OUTPUT_DESC {
    WCHAR DeviceName[32];
    RECT DesktopCoordinates;
    BOOL AttachedToDesktop;
    DXGI_MODE_ROTATION Rotation;
    HMONITOR Monitor;
};

struct DXGI_OUTDUPL_POINTER_POSITION {
    // The upper left corner of the shape, on the output.
    POINT Position;
    BOOL Visible;
};

struct DXGI_OUTDUPL_FRAME_INFO {
    // 0 when only the pointer has changed.
    std::int64_t LastPresentTime;
    // The time of the pointer's position, in one order for all outputs. 0 when the pointer has not changed.
    std::int64_t LastMouseUpdateTime;
    DXGI_OUTDUPL_POINTER_POSITION PointerPosition;
    // 0 when the shape has not changed since it was last read.
    UINT PointerShapeBufferSize;
};

constexpr UINT DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MONOCHROME = 1;
constexpr UINT DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR = 2;
constexpr UINT DXGI_OUTDUPL_POINTER_SHAPE_TYPE_MASKED_COLOR = 4;
struct DXGI_OUTDUPL_POINTER_SHAPE_INFO {
    UINT Type;
    UINT Width;
    UINT Height;
    UINT Pitch;
    POINT HotSpot;
};

// The inheritance is virtual, since a texture is both.
struct IDXGIResource : virtual IUnknown {};

// Used by one thread.
struct IDXGIOutputDuplication : IUnknown {
    // Waits for a change on the output. The first call returns at once. Moves of the pointer only count after
    // the caller has read its shape.
    virtual HRESULT AcquireNextFrame(UINT milliseconds, DXGI_OUTDUPL_FRAME_INFO* information,
                                     IDXGIResource** desktop) = 0;
    virtual HRESULT GetFramePointerShape(UINT size, void* shape, UINT* required,
                                         DXGI_OUTDUPL_POINTER_SHAPE_INFO* information) = 0;
    virtual HRESULT ReleaseFrame() = 0;
};

struct IDXGIOutput : IUnknown {
    virtual HRESULT GetDesc(DXGI_OUTPUT_DESC* description) = 0;
};
struct IDXGIOutput1 : IDXGIOutput {
    // Returns E_ACCESSDENIED when the calling thread's desktop is not the visible one.
    virtual HRESULT DuplicateOutput(IUnknown* device, IDXGIOutputDuplication** duplication) = 0;
};

struct IDXGIAdapter1 : IUnknown {
    virtual HRESULT GetDesc1(DXGI_ADAPTER_DESC1* description) = 0;
    virtual HRESULT EnumOutputs(UINT index, IDXGIOutput** output) = 0;
};

struct IDXGIFactory1 : IUnknown {
    virtual HRESULT EnumAdapters1(UINT index, IDXGIAdapter1** adapter) = 0;
    // Returns false when the monitors have changed since the factory was made. Used by one thread.
    virtual BOOL IsCurrent() = 0;
};

HRESULT CreateDXGIFactory1(IDXGIFactory1** factory);
