// The child process of the platform's tests, the same on every system.
//
// test_child echo WORD...   prints each word and a '|', and ends with code 3
// test_child sleep          does nothing for ten minutes

#include "platform/this_process.h"

#include <cstdio>
#include <span>
#include <thread>

int main(int count, char** words) {
    const std::vector<std::string> arguments = vh::platform::programArguments(count, words).value();
    if (arguments.at(0) == "sleep") std::this_thread::sleep_for(std::chrono::minutes(10));
    for (const std::string& word : std::span(arguments).subspan(1)) std::printf("%s|", word.c_str());
    return 3;
}
