#pragma once

#include <stdexcept>
#include <string>

namespace vh::test {

// The text of the fault that the work ends with, or "none".
template <class Work>
std::string faultOf(Work work) {
    try {
        work();
    } catch (const std::runtime_error& fault) {
        return fault.what();
    }
    return "none";
}

}  // namespace vh::test
