#pragma once

#include <cstddef>
#include <utility>

// The language cannot say how many members a record has. But it says whether a record can be begun with so
// many values, and one more than it has members is too many.
namespace vh::sim {

// Stands for a value of whatever type a member has. There never is one.
struct AnyValue {
    template <class T>
    operator T() const noexcept;
};

template <class Record, std::size_t... value>
consteval bool takes(std::index_sequence<value...>) {
    return requires { Record{(static_cast<void>(value), AnyValue())...}; };
}

// Returns the number of a plain record's members. A member that is a record or a std::array counts as one, a
// plain array as many as it has elements. No member may be a reference: the count would stop before it.
template <class Record, std::size_t known = 0>
consteval std::size_t memberCount() {
    if constexpr (takes<Record>(std::make_index_sequence<known + 1>())) {
        return memberCount<Record, known + 1>();
    } else {
        return known;
    }
}

}  // namespace vh::sim
