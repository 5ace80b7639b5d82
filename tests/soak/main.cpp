#include "net/link/crypto.h"
#include "platform/quit.h"
#include "platform/this_process.h"
#include "tests/soak/children.h"
#include "tests/soak/soak.h"

#include <cstdio>
#include <cstdlib>
#include <vector>

namespace vh::soak {
namespace {

std::uint32_t number(const std::string& text) { return static_cast<std::uint32_t>(std::stoul(text)); }

net::GameOptions rulesOf(const std::string& hex) {
    Bytes bytes(hex.size() / 2);
    if (!crypto::fromHex(hex, bytes)) throw std::runtime_error("a child got unreadable rules");
    net::Reader reader(bytes);
    net::GameOptions rules;
    net::get(reader, rules);
    return rules;
}

void runChild(const std::vector<std::string>& words) {
    const ChildPlan plan{
        words[1], words[2],         words[3],         static_cast<std::uint16_t>(number(words[4])),
        words[5], number(words[6]), rulesOf(words[7])};
    platform::catchQuitSignals();
    const platform::ParentWatch parent(number(words[8]), platform::requestQuit);
    if (plan.role == "vandal") runVandal(plan);
    else runClient(plan);
}

}  // namespace
}  // namespace vh::soak

int main(int argc, char** argv) try {
    using namespace vh::soak;
    const std::vector<std::string> words(argv + 1, argv + argc);
    vh::platform::prepareToServe();
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    setenv("VH_CHECK", "1", 1);  // All servers and clients look for faults in their Worlds.
    if (words.size() == 4 && words[0] == "--minutes" && words[2] == "--seed")
        return runSoak(std::chrono::minutes(number(words[1])), number(words[3])) ? 0 : 1;
    if (words.size() != 9 || words[0] != "--child")
        throw std::runtime_error("usage: vhsoak --minutes N --seed S");
    runChild(words);
    return 0;
} catch (const std::exception& fault) {
    std::fprintf(stderr, "vhsoak: %s\n", fault.what());
    return 1;
}
