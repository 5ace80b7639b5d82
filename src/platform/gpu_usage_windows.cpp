/*
 * Supplies the Windows sources of a GpuSample: the functions of NVIDIA's library, and a sample
 * made from performance counters. For the latter, ownGpuSample collects twice with a pause
 * between, turns the counters into plain lists, adds the adapters that DXGI reports and leaves the
 * choice to aggregate. The LUID is what ties a counter to its adapter. Failing to read the engines
 * gives an empty sample, while missing memory counters or adapters only leave their part out.
 */
#include "base/files.h"
#include "platform/gpu_usage_system.h"

#include <memory>
#include <vector>

// clang-format off
#include <windows.h>
#include <dxgi.h>
#include <pdh.h>
#include <pdhmsg.h>
// clang-format on

namespace vh::platform::system {
namespace {

// Never from the current folder or the search path, where anybody may have put one.
HMODULE loadNvidiaLibrary() {
    if (const HMODULE library = LoadLibraryExW(L"nvml.dll", nullptr, LOAD_LIBRARY_SEARCH_SYSTEM32))
        return library;
    constexpr DWORD longestPath = 32768;
    std::vector<wchar_t> path(longestPath);
    const DWORD length = ExpandEnvironmentStringsW(L"%ProgramW6432%\\NVIDIA Corporation\\NVSMI\\nvml.dll",
                                                   path.data(), longestPath);
    // The length includes the closing null, and one above the buffer's size means the path did not
    // fit. Windows leaves an undefined variable in the text as it was, so a leading % means there
    // is no such folder.
    if (length == 0 || length > longestPath || path[0] == L'%') return nullptr;
    // The second flag lets the library find its own dependencies beside it. It needs a full path.
    return LoadLibraryExW(path.data(), nullptr,
                          LOAD_LIBRARY_SEARCH_SYSTEM32 | LOAD_LIBRARY_SEARCH_DLL_LOAD_DIR);
}

// Asks for the size first, then for the items. A null counter, an error or three lost races give
// an empty list.
std::vector<GpuCounter> counters(PDH_HCOUNTER counter) {
    using Item = PDH_FMT_COUNTERVALUE_ITEM_W;
    // Without NOCAP100 the system would cut values at 100 itself.
    constexpr DWORD format = PDH_FMT_DOUBLE | PDH_FMT_NOCAP100, mostBytes = 16 << 20;
    constexpr auto moreData = static_cast<PDH_STATUS>(PDH_MORE_DATA);
    // Processes come and go between the question for the size and the one for the items.
    for (int attempt = 0; counter && attempt < 3; ++attempt) {
        DWORD bytes = 0, count = 0;
        if (PdhGetFormattedCounterArrayW(counter, format, &bytes, &count, nullptr) != moreData ||
            bytes == 0 || bytes > mostBytes)
            break;
        // The names lie in the same buffer behind the items, so `bytes` is more than count times
        // the size of an Item. The added one makes up for the division rounding down.
        std::vector<Item> items(bytes / sizeof(Item) + 1);
        const PDH_STATUS status = PdhGetFormattedCounterArrayW(counter, format, &bytes, &count, items.data());
        // The list has outgrown the buffer since the first question, so both are asked again.
        if (status == moreData) continue;
        if (status != ERROR_SUCCESS || count > items.size()) break;

        std::vector<GpuCounter> valid;
        for (const Item& item : std::span(items).first(count))
            if (item.szName && item.FmtValue.CStatus <= PDH_CSTATUS_NEW_DATA)
                valid.push_back({utf8(item.szName), item.FmtValue.doubleValue});
        return valid;
    }
    return {};
}

std::vector<GpuAdapter> hardwareAdapters() {
    IDXGIFactory1* factory = nullptr;
    if (FAILED(CreateDXGIFactory1(IID_PPV_ARGS(&factory)))) return {};
    std::vector<GpuAdapter> adapters;
    IDXGIAdapter1* adapter = nullptr;
    // Indexes run from 0 until the first one that fails, which is how the end of the list shows.
    for (UINT index = 0; SUCCEEDED(factory->EnumAdapters1(index, &adapter)); ++index) {
        DXGI_ADAPTER_DESC1 about{};
        if (SUCCEEDED(adapter->GetDesc1(&about)) && !(about.Flags & DXGI_ADAPTER_FLAG_SOFTWARE))
            adapters.push_back({static_cast<std::uint32_t>(about.AdapterLuid.HighPart),
                                about.AdapterLuid.LowPart, utf8(about.Description),
                                about.DedicatedVideoMemory});
        // Must come before the next round, which overwrites the pointer.
        adapter->Release();
    }
    factory->Release();
    return adapters;
}

}  // namespace

void* nvidiaFunction(const char* name) {
    static const HMODULE library = loadNvidiaLibrary();
    return library ? reinterpret_cast<void*>(GetProcAddress(library, name)) : nullptr;
}

GpuSample ownGpuSample() {
    PDH_HQUERY query = nullptr;
    if (PdhOpenQueryW(nullptr, 0, &query) != ERROR_SUCCESS) return {};
    // Closes the query on each return below. The counters belong to it, so it has to outlive the
    // calls that read them.
    const std::unique_ptr<void, decltype(&PdhCloseQuery)> closing(query, PdhCloseQuery);
    PDH_HCOUNTER engines = nullptr, memories = nullptr;
    if (PdhAddEnglishCounterW(query, L"\\GPU Engine(*)\\Utilization Percentage", 0, &engines) !=
        ERROR_SUCCESS)
        return {};
    // This one may fail: counters() answers a null counter with an empty list, and the sample then
    // shows no memory in use.
    PdhAddEnglishCounterW(query, L"\\GPU Adapter Memory(*)\\Dedicated Usage", 0, &memories);

    // A load is the difference between two readings.
    if (PdhCollectQueryData(query) != ERROR_SUCCESS) return {};
    // The time over which the load is measured, and most of what a caller waits for.
    Sleep(200);
    if (PdhCollectQueryData(query) != ERROR_SUCCESS) return {};
    return aggregate(counters(engines), counters(memories), hardwareAdapters());
}

}  // namespace vh::platform::system
