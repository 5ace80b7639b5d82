#include "sim/core/member_count.h"

#include "sim/core/owned.h"

#include <any>
#include <array>
#include <atomic>
#include <functional>
#include <gtest/gtest.h>
#include <map>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// Not in an unnamed namespace: clang then asks for the definition of a conversion that nobody calls.
namespace vh::sim::counted {

struct Inner {
    int a = 0, b = 0;
    std::array<int, 3> c{};
};
template <class Last>
struct EndsWith {
    int first = 0;
    Inner inner;
    Last last;
};

}  // namespace vh::sim::counted

namespace vh::sim {
namespace {

using counted::EndsWith, counted::Inner;

// Whoever adds a member of any of these types to a record must be noticed.
template <class... Last>
void expectAllToCount() {
    (static_cast<void>([] { static_assert(memberCount<EndsWith<Last>>() == 3); }), ...);
}

TEST(MemberCount, CountsMembersOfEveryKind) {
    enum class Choice : std::uint8_t { One };
    expectAllToCount<bool, Choice, double, const int*, Inner, std::array<Inner, 4>, std::string,
                     std::vector<Inner>, std::map<int, Inner>, std::optional<int>, std::optional<Inner>,
                     std::variant<int, Inner>, std::any, std::function<void()>, std::unique_ptr<Inner>,
                     std::atomic<int>, Owned<Inner>>();

    struct Narrow {
        bool one : 1, two : 1, three : 1;
        alignas(64) int four[2];
    };
    static_assert(memberCount<Narrow>() == 5);
    struct Empty {};
    static_assert(memberCount<Empty>() == 0);
}

}  // namespace
}  // namespace vh::sim
