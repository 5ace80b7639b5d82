#include "client/frame/event_queue.h"

#include <algorithm>
#include <iterator>

namespace vh::client {

namespace {

// Which events a full list gives up. Warnings and replies keep the oldest: the first word matters.
enum class Keep { Newest, Oldest };

// Calls visit(list of `a`, the same list of `b`, its bound, what it keeps).
template <class Visit>
void eachList(TickEvents& a, TickEvents& b, Visit&& visit) {
    visit(a.sounds, b.sounds, 256, Keep::Newest);
    visit(a.unitSounds, b.unitSounds, 4096, Keep::Newest);
    visit(a.hits, b.hits, 4096, Keep::Newest);
    visit(a.attacked, b.attacked, 256, Keep::Oldest);
    visit(a.speech, b.speech, 256, Keep::Oldest);
    visit(a.weaponAnimations, b.weaponAnimations, 65536, Keep::Newest);
    visit(a.shots, b.shots, 65536, Keep::Newest);
    visit(a.flights, b.flights, 65536, Keep::Newest);
    visit(a.smokeTicks, b.smokeTicks, 65536, Keep::Newest);
    visit(a.messages, b.messages, 256, Keep::Newest);
}

template <class Event>
void moveFront(std::vector<Event>& from, typename std::vector<Event>::iterator end, std::vector<Event>& to) {
    std::move(from.begin(), end, std::back_inserter(to));
    from.erase(from.begin(), end);
}

constexpr std::size_t mostSpareSmoke = 32;

}  // namespace

void EventQueue::add(TickEvents& fresh) {
    const std::lock_guard lock(mutex);
    eachList(fresh, queued, [](auto& from, auto& to, std::ptrdiff_t bound, Keep keep) {
        moveFront(from, from.end(), to);
        const std::ptrdiff_t excess = std::ssize(to) - bound;
        if (excess <= 0) return;
        const auto first = keep == Keep::Newest ? to.begin() : to.end() - excess;
        to.erase(first, first + excess);
    });
    if (spareSmoke.empty()) return;
    fresh.smokeTicks.push_back(std::move(spareSmoke.back()));
    spareSmoke.pop_back();
}

const TickEvents& EventQueue::takeDue(std::uint32_t tick) {
    for (SmokeTick& used : due.smokeTicks) {
        used.scriptEmissions.clear(), used.endedUnits.clear();
        used.smoke.clear(), used.endedSmoke.clear();
    }
    const std::lock_guard lock(mutex);
    for (SmokeTick& used : due.smokeTicks)
        if (spareSmoke.size() < mostSpareSmoke) spareSmoke.push_back(std::move(used));
    eachList(queued, due, [tick](auto& from, auto& to, std::ptrdiff_t, Keep) {
        to.clear();
        moveFront(from, std::ranges::find_if(from, [tick](const auto& event) { return event.tick > tick; }),
                  to);
    });
    return due;
}

void EventQueue::clear() {
    const std::lock_guard lock(mutex);
    eachList(queued, due, [](auto& a, auto& b, std::ptrdiff_t, Keep) { a.clear(), b.clear(); });
}

}  // namespace vh::client
