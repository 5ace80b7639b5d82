#include "client/bodies/geometry_pool.h"

#include "client/frame/frame.h"
#include "client/work/thread_pool.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr std::uint32_t noSlot = UINT32_MAX;
constexpr FrameTime idleTime{31, 2001}, retainTime{0, 4000};
constexpr std::size_t idleBytes = 32 << 20, idleCount = 8192, retainBytes = 8 << 20;

}  // namespace

void GeometryPool::stockUp(ThreadPool& threads) {
    constexpr std::size_t entries = 2000, usualVertices = 460, usualShadowPoints = 520;
    stock.resize(entries);
    threads.parallelFor(stock.size(), [&](std::size_t first, std::size_t end) {
        for (std::unique_ptr<UnitGeom>& geom : std::span(stock).subspan(first, end - first)) {
            if (!geom) geom = std::make_unique<UnitGeom>();
            // Filling the lists is what touches their memory.
            geom->vertices.resize(usualVertices);
            geom->sources.resize(usualVertices);
            geom->shadow.opaque.resize(usualShadowPoints);
            geom->clear();
        }
    });
}

std::unique_ptr<UnitGeom> GeometryPool::takeEntry() {
    if (stock.empty()) return std::make_unique<UnitGeom>();
    std::unique_ptr<UnitGeom> geom = std::move(stock.back());
    stock.pop_back();
    return geom;
}

void GeometryPool::beginClaims(const Frame& frame, std::uint64_t nowMs) {
    now = {now.frames + 1, nowMs};
    claimed.clear();
    if (slotById.size() < frame.idToSlot.size()) slotById.resize(frame.idToSlot.size(), noSlot);
}

void GeometryPool::claim(const Frame& frame, const UnitR& unit) {
    if (frame.unit(unit.id) != &unit) return;
    std::uint32_t index = slotOf(unit.id);
    if (index != noSlot && slots[index].touched.frames == now.frames) return;
    if (index != noSlot && (slots[index].epoch != frame.epoch || slots[index].type != unit.type))
        release(std::exchange(index, noSlot));

    if (index == noSlot) {
        const render::RenderHandle handle = handles.acquire();
        index = slotById[static_cast<std::size_t>(unit.id)] = handle.index;
        slots.resize(handles.size());
        std::unique_ptr<UnitGeom>& kept = slots[index].geom;
        slots[index] = {kept ? std::move(kept) : takeEntry(), unit.id, frame.epoch, unit.type, now};
        slots[index].geom->handle = handle;
    }
    slots[index].touched = now;
    claimed.push_back({&unit, slots[index].geom.get()});
}

// Drops the oldest of the listed slots until the rest is within both limits.
void GeometryPool::keepWithin(std::vector<std::uint32_t>& list, std::size_t mostBytes, std::size_t mostCount,
                              auto&& drop) {
    std::size_t bytes = 0;
    for (const std::uint32_t index : list) bytes += slots[index].geom->bytes();
    if (bytes <= mostBytes && list.size() <= mostCount) return;

    std::ranges::sort(list, {},
                      [&](std::uint32_t index) { return std::pair(slots[index].touched.ms, index); });
    for (std::size_t i = 0; bytes > mostBytes || list.size() - i > mostCount; ++i) {
        bytes -= slots[list[i]].geom->bytes();
        drop(list[i]);
    }
}

void GeometryPool::endClaims(const Frame& frame) {
    idle.clear();
    released.clear();
    const auto releaseAndList = [&](std::uint32_t index) {
        release(index);
        released.push_back(index);
    };
    for (std::uint32_t index = 0; index < slots.size(); ++index) {
        Slot& slot = slots[index];
        if (slot.id < 0) {
            if (now.isAtLeast(retainTime, slot.touched)) slot.geom.reset();
            if (slot.geom) released.push_back(index);
        } else if (slot.touched.frames != now.frames) {
            const UnitR* unit = frame.unit(slot.id);
            const bool exists = unit && unit->type == slot.type && frame.epoch == slot.epoch;
            if (exists && !now.isAtLeast(idleTime, slot.touched)) idle.push_back(index);
            else releaseAndList(index);
        }
    }
    keepWithin(idle, idleBytes, idleCount, releaseAndList);
    keepWithin(released, retainBytes, SIZE_MAX, [&](std::uint32_t index) { slots[index].geom.reset(); });

    while (!slots.empty() && !slots.back().geom) slots.pop_back();
    handles.trim(slots.size());
}

UnitGeom* GeometryPool::find(std::int32_t id) const {
    const std::uint32_t index = slotOf(id);
    return index != noSlot && slots[index].touched.frames == now.frames ? slots[index].geom.get() : nullptr;
}

void GeometryPool::clearEntries() {
    for (Slot& slot : slots)
        if (slot.geom) slot.geom->clear();
}

std::uint32_t GeometryPool::slotOf(std::int32_t id) const {
    if (static_cast<std::size_t>(id) >= slotById.size()) return noSlot;
    const std::uint32_t index = slotById[static_cast<std::size_t>(id)];
    return index < slots.size() && slots[index].id == id ? index : noSlot;
}

void GeometryPool::release(std::uint32_t index) {
    Slot& slot = slots[index];
    handles.release(slot.geom->handle);
    slot.geom->clear();
    slot.id = -1;
    slot.touched = now;
}

}  // namespace vh::client
