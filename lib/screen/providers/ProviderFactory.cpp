#include "screen/providers/ProviderFactory.h"

#include <algorithm>

#include "screen/capture/IQDMScreen.h"
#include "screen/providers/FullscreenUpdatedProvider.h"

namespace {

template <typename Interface>
struct Row {
    QDMProvider provider;
    std::unique_ptr<Interface> (*create)();
};

template <typename Interface, typename Provider>
std::unique_ptr<Interface> create() {
    return std::make_unique<Provider>();
}

constexpr Row<IQDMScreenUpdateProvider> screenProviders[] = {
    {QDMFullscreenUpdatedProvider, create<IQDMScreenUpdateProvider, CQDMFullscreenUpdatedProvider>},
};

constexpr Row<IQDMMouseUpdateProvider> mouseProviders[] = {
    {QDMMouseShapeProvider, create<IQDMMouseUpdateProvider, CQDMMouseShapeProvider>},
    {QDMMouseMovePollProvider, create<IQDMMouseUpdateProvider, CQDMMouseMovePollProvider>},
};

template <typename Interface, std::size_t size>
Interface* getOrMake(std::map<DWORD, std::unique_ptr<Interface>>& made, const Row<Interface> (&rows)[size],
                     DWORD provider) {
    if (const auto known = made.find(provider); known != made.end()) return known->second.get();
    const auto* const row =
        std::find_if(std::begin(rows), std::end(rows),
                     [&](const Row<Interface>& candidate) { return candidate.provider == provider; });
    if (row == std::end(rows)) return nullptr;
    return (made[provider] = row->create()).get();
}

} // namespace

IQDMScreenUpdateProvider* CQDMSingletonProviderFactory::GetScreenUpdateProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    return getOrMake(_screenProviders, screenProviders, provider);
}

IQDMMouseUpdateProvider* CQDMSingletonProviderFactory::GetMouseUpdateProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    return getOrMake(_mouseProviders, mouseProviders, provider);
}

void CQDMSingletonProviderFactory::ReleaseProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    _screenProviders.erase(provider);
    _mouseProviders.erase(provider);
}
