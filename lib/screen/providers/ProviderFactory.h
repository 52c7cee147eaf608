#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "screen/mouse/MouseProviders.h"
#include "screen/providers/IQDMScreenUpdateProvider.h"

// Makes each provider when the first one asks for it, and once for all.
class CQDMSingletonProviderFactory {
public:
    // Null when there is no such provider.
    IQDMScreenUpdateProvider* GetScreenUpdateProvider(DWORD provider);
    IQDMMouseUpdateProvider* GetMouseUpdateProvider(DWORD provider);
    void ReleaseProvider(DWORD provider);

private:
    std::mutex _mutex;
    std::map<DWORD, std::unique_ptr<IQDMScreenUpdateProvider>> _screenProviders;
    std::map<DWORD, std::unique_ptr<IQDMMouseUpdateProvider>> _mouseProviders;
};
