/*
 * Hands the program's arguments to the client, or returns 2 when there are none to be had.
 */
#include "app/client.h"
#include "platform/cpus.h"
#include "platform/this_process.h"

int main(int argc, char** argv) {
    vh::platform::launchCpus();  // Before anything narrows them.
    const auto arguments = vh::platform::programArguments(argc, argv);
    return arguments ? vh::app::runClient(*arguments) : 2;
}
