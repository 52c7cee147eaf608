#include "screen/providers/ProviderFactory.h"

#include <algorithm>

#include "screen/capture/IQDMScreen.h"
#include "screen/providers/FullscreenUpdatedProvider.h"

namespace {

struct Row {
    QDMProvider provider;
    std::unique_ptr<IQDMScreenUpdateProvider> (*create)();
};

template <typename Provider>
std::unique_ptr<IQDMScreenUpdateProvider> create() {
    return std::make_unique<Provider>();
}

constexpr Row providers[] = {
    {QDMFullscreenUpdatedProvider, create<CQDMFullscreenUpdatedProvider>},
};

} // namespace

IQDMScreenUpdateProvider* CQDMSingletonProviderFactory::GetScreenUpdateProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    if (const auto made = _providers.find(provider); made != _providers.end()) return made->second.get();
    const auto* const row =
        std::find_if(std::begin(providers), std::end(providers),
                     [&](const Row& candidate) { return candidate.provider == provider; });
    if (row == std::end(providers)) return nullptr;
    return (_providers[provider] = row->create()).get();
}

void CQDMSingletonProviderFactory::ReleaseProvider(DWORD provider) {
    const std::lock_guard lock(_mutex);
    _providers.erase(provider);
}
