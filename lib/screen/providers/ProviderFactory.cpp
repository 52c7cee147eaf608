#include "screen/providers/ProviderFactory.h"

#include <algorithm>

#include "screen/capture/IQDMScreen.h"
#include "screen/mouse/MouseProviders.h"
#include "screen/providers/AccessibilityHookProvider.h"
#include "screen/providers/FullscreenUpdatedProvider.h"
#include "screen/providers/MirrorDriverProvider.h"
#include "screen/providers/PalettePollProvider.h"
#include "screen/providers/SvhookProvider.h"
#include "screen/providers/WindowMsgProvider.h"

namespace {

using Factory = CQDMSingletonProviderFactory;

template <typename Interface>
struct Row {
    QDMProvider provider;
    std::shared_ptr<Interface> (*create)(Factory& factory);
};

template <typename Interface, typename Provider>
std::shared_ptr<Interface> create(Factory&) {
    return std::make_shared<Provider>();
}

template <typename Interface>
std::shared_ptr<Interface> shareHook(Factory& factory) {
    return factory.GetHook();
}

template <typename Interface>
std::shared_ptr<Interface> shareAccessibilityHook(Factory& factory) {
    return factory.GetAccessibilityHook();
}

std::shared_ptr<IQDMScreenUpdateProvider> createMirrorDriver(Factory& factory) {
    return CQDMMirrorDriverProvider::Create(factory.GetEventDispatcher(), factory.GetDriverFinder());
}

std::shared_ptr<IQDMScreenUpdateProvider> createWindowMsg(Factory& factory) {
    return CQDMWindowMsgProvider::Create(factory.GetEventDispatcher());
}

constexpr Row<IQDMScreenUpdateProvider> screenProviders[] = {
    {QDMMirrorDriverProvider, createMirrorDriver},
    {QDMHookProvider, shareHook<IQDMScreenUpdateProvider>},
    {QDMWindowMsgProvider, createWindowMsg},
    {QDMAccessibilityHookProvider, shareAccessibilityHook<IQDMScreenUpdateProvider>},
    {QDMPalettePollProvider, create<IQDMScreenUpdateProvider, CQDMPalettePollProvider>},
    {QDMFullscreenUpdatedProvider, create<IQDMScreenUpdateProvider, CQDMFullscreenUpdatedProvider>},
};

constexpr Row<IQDMMouseUpdateProvider> mouseProviders[] = {
    {QDMHookProvider, shareHook<IQDMMouseUpdateProvider>},
    {QDMAccessibilityHookProvider, shareAccessibilityHook<IQDMMouseUpdateProvider>},
    {QDMMouseShapeProvider, create<IQDMMouseUpdateProvider, CQDMMouseShapeProvider>},
    {QDMMouseMovePollProvider, create<IQDMMouseUpdateProvider, CQDMMouseMovePollProvider>},
    {QDMMouseHookProvider, shareHook<IQDMMouseUpdateProvider>},
};

template <typename Interface, std::size_t size>
Interface* getOrMake(Factory& factory, std::map<DWORD, std::shared_ptr<Interface>>& made,
                     const Row<Interface> (&rows)[size], DWORD provider) {
    if (const auto known = made.find(provider); known != made.end()) return known->second.get();
    const auto* const row =
        std::find_if(std::begin(rows), std::end(rows),
                     [&](const Row<Interface>& candidate) { return candidate.provider == provider; });
    if (row == std::end(rows)) return nullptr;
    auto created = row->create(factory);
    return created ? (made[provider] = std::move(created)).get() : nullptr;
}

} // namespace

IQDMScreenUpdateProvider* CQDMSingletonProviderFactory::GetScreenUpdateProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    return getOrMake(*this, _screenProviders, screenProviders, provider);
}

IQDMMouseUpdateProvider* CQDMSingletonProviderFactory::GetMouseUpdateProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    return getOrMake(*this, _mouseProviders, mouseProviders, provider);
}

void CQDMSingletonProviderFactory::ReleaseProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    _screenProviders.erase(provider);
    _mouseProviders.erase(provider);
}

std::shared_ptr<CQDMSvhookProvider> CQDMSingletonProviderFactory::GetHook() {
    auto hook = _hook.lock();
    if (!hook) _hook = hook = CQDMSvhookProvider::Create(!_isDeferralDisabled);
    return hook;
}

std::shared_ptr<CQDMAccessibilityHookProvider> CQDMSingletonProviderFactory::GetAccessibilityHook() {
    auto hook = _accessibilityHook.lock();
    if (!hook) _accessibilityHook = hook = CQDMAccessibilityHookProvider::Create();
    return hook;
}
