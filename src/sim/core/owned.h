#pragma once

#include "sim/core/require.h"

#include <memory>
#include <utility>

namespace vh::sim {

// A pointer to an object of one's own, or null. Copying it copies the object, so a record that holds one
// needs no copy operations of its own, and no two Worlds share a mutable record. Whoever looks behind a null
// ends the match and not the whole server.
template <class T>
class Owned {
  public:
    Owned() = default;
    Owned(std::unique_ptr<T> object) : held(std::move(object)) {}
    Owned(const Owned& other) : held(copyOf(other.held)) {}
    Owned(Owned&&) noexcept = default;
    Owned& operator=(Owned other) noexcept {
        held = std::move(other.held);
        return *this;
    }

    template <class... Args>
    T& emplace(Args&&... args) {
        held = std::make_unique<T>(std::forward<Args>(args)...);
        return *held;
    }
    void reset() { held.reset(); }

    explicit operator bool() const { return held != nullptr; }
    T* get() { return held.get(); }
    const T* get() const { return held.get(); }
    T& operator*() { return *operator->(); }
    const T& operator*() const { return *operator->(); }
    T* operator->() {
        require(held != nullptr, "a record is used that its owner does not have");
        return held.get();
    }
    const T* operator->() const {
        require(held != nullptr, "a record is used that its owner does not have");
        return held.get();
    }

  private:
    // A base class that is stored through its subclasses says how it copies itself.
    static std::unique_ptr<T> copyOf(const std::unique_ptr<T>& object) {
        if (!object) return nullptr;
        if constexpr (requires { std::unique_ptr<T>(object->clone()); }) {
            return object->clone();
        } else {
            return std::make_unique<T>(*object);
        }
    }

    std::unique_ptr<T> held;
};

// Worker pools, scratch memory and what a tick puts out for the client belong to one World. A copy starts
// with a fresh T and an assigned World keeps its own, so that the defaulted member-wise copy of a World is
// right and every other new member is copied unless somebody wraps it.
template <class T>
struct NotCopied : T {
    NotCopied() = default;
    NotCopied(const NotCopied&) : T() {}
    NotCopied& operator=(const NotCopied&) { return *this; }
};

// What can be worked out again from the state beside it. Copies and assigned objects start without it.
template <class T>
struct Recomputed : T {
    Recomputed() = default;
    Recomputed(const Recomputed&) : T() {}
    Recomputed(Recomputed&&) noexcept = default;
    Recomputed& operator=(const Recomputed&) { return *this = Recomputed(); }
    Recomputed& operator=(Recomputed&&) noexcept = default;
};

}  // namespace vh::sim
