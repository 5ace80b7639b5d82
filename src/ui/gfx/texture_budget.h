#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

namespace vh {

class WallClock;

// The account of the video memory that our own textures and buffers take, and the cap on it. When the driver
// refuses an allocation all the same, creation pauses and the cap drops below what is in use; after a quiet
// time it comes back. Main thread only.
class TextureBudget {
  public:
    static constexpr std::uint64_t mib = 1 << 20;
    static constexpr std::uint64_t noLimit = UINT64_MAX;

    explicit TextureBudget(const WallClock& wallClock) : clock(wallClock) {}
    TextureBudget(const TextureBudget&) = delete;
    TextureBudget& operator=(const TextureBudget&) = delete;

    // Sets the cap that the player chose, which ends a tightening. Returns false when it was that already.
    bool configure(std::uint64_t limit);

    // The whole test before creating `need` bytes: creation is not paused, and there is room.
    bool admits(std::uint64_t need) { return !heldOff() && hasRoom(need); }
    // True for three seconds after a failure.
    bool heldOff() const;
    // Lifts a tightened cap whose time is over, then compares.
    bool hasRoom(std::uint64_t need);
    // True while creation is paused or the cap is tightened.
    bool underStress();

    // Whoever is refused by the driver calls this.
    void noteFail();
    void relax();

    std::uint64_t bytes() const { return used; }
    std::uint64_t cap() const { return current; }
    std::uint64_t configuredCap() const { return configured; }
    std::uint64_t creates() const { return created; }
    std::size_t textures() const { return created - destroyed; }

  private:
    friend class BudgetShare;
    friend class Texture;

    const WallClock& clock;
    std::uint64_t used = 0, created = 0, destroyed = 0;
    std::uint64_t configured = 1280 * mib, current = configured;
    std::uint64_t holdUntil = 0;
    std::uint64_t recoverAt = 0;  // 0 while the cap is not tightened
    std::uint64_t quietMs = 60'000;
    int failures = 0;
};

// Bytes of video memory outside the renderer's textures, such as an OpenGL buffer. They count while this
// lives.
class BudgetShare {
  public:
    BudgetShare() = default;
    BudgetShare(TextureBudget& account, std::uint64_t byteCount) : budget(&account), size(byteCount) {
        account.used += size;
    }
    BudgetShare(BudgetShare&& other) noexcept
        : budget(std::exchange(other.budget, nullptr)), size(std::exchange(other.size, 0)) {}
    BudgetShare& operator=(BudgetShare other) noexcept {
        std::swap(budget, other.budget);
        std::swap(size, other.size);
        return *this;
    }
    ~BudgetShare() {
        if (budget) budget->used -= size;
    }

    std::uint64_t bytes() const { return size; }

  private:
    TextureBudget* budget = nullptr;
    std::uint64_t size = 0;
};

}  // namespace vh
