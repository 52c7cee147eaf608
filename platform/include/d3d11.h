#pragma once

// The parts of a graphics device that are needed to read a picture.
// Simulated: there is no graphics memory. A copy shares the pixels until the next picture is taken.

#include "dxgi1_2.h"

enum DXGI_FORMAT { DXGI_FORMAT_B8G8R8A8_UNORM = 87 };
enum D3D11_USAGE { D3D11_USAGE_STAGING = 3 };
enum D3D11_MAP { D3D11_MAP_READ = 1 };
constexpr UINT D3D11_CPU_ACCESS_READ = 0x20000;
constexpr UINT D3D11_SDK_VERSION = 7;

enum D3D_DRIVER_TYPE { D3D_DRIVER_TYPE_UNKNOWN };
enum D3D_FEATURE_LEVEL {
    D3D_FEATURE_LEVEL_9_1 = 0x9100,
    D3D_FEATURE_LEVEL_9_2 = 0x9200,
    D3D_FEATURE_LEVEL_9_3 = 0x9300,
    D3D_FEATURE_LEVEL_10_0 = 0xA000,
    D3D_FEATURE_LEVEL_10_1 = 0xA100,
    D3D_FEATURE_LEVEL_11_1 = 0xB100,
};

struct DXGI_SAMPLE_DESC {
    UINT Count;
    UINT Quality;
};
struct D3D11_TEXTURE2D_DESC {
    UINT Width;
    UINT Height;
    UINT MipLevels;
    UINT ArraySize;
    DXGI_FORMAT Format;
    DXGI_SAMPLE_DESC SampleDesc;
    D3D11_USAGE Usage;
    UINT BindFlags;
    UINT CPUAccessFlags;
    UINT MiscFlags;
};
struct D3D11_MAPPED_SUBRESOURCE {
    void* pData;
    UINT RowPitch;
    UINT DepthPitch;
};

struct ID3D11Resource : virtual IUnknown {};
struct ID3D11Texture2D : ID3D11Resource {
    virtual void GetDesc(D3D11_TEXTURE2D_DESC* description) = 0;
};

struct ID3D11Device : IUnknown {
    virtual HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC* description, const void* pixels,
                                    ID3D11Texture2D** texture) = 0;
};
struct ID3D11DeviceContext : IUnknown {
    virtual void CopyResource(ID3D11Resource* target, ID3D11Resource* source) = 0;
    // The pixels can also be written, so that the caller can draw into the picture.
    virtual HRESULT Map(ID3D11Resource* resource, UINT part, D3D11_MAP type, UINT flags,
                        D3D11_MAPPED_SUBRESOURCE* mapped) = 0;
    virtual void Unmap(ID3D11Resource* resource, UINT part) = 0;
};

HRESULT D3D11CreateDevice(IDXGIAdapter1* adapter, D3D_DRIVER_TYPE type, HMODULE software, UINT flags,
                          const D3D_FEATURE_LEVEL* levels, UINT levelCount, UINT version,
                          ID3D11Device** device, D3D_FEATURE_LEVEL* level, ID3D11DeviceContext** context);
