#include "platform/cpus.h"
#include "platform/this_process.h"
#include "server/command_line.h"
#include "server/serve.h"
#include "server/status.h"

#include <cstdio>

namespace vh::srv {
namespace {

int serverMain(std::span<const std::string> arguments) try {
    const CommandLine line = readCommandLine(arguments, platform::environmentValue);
    switch (line.action) {
        case CommandLine::Action::Help:
            std::fputs(usageText(), stdout);
            break;
        case CommandLine::Action::Version:
            std::printf("vhserver (ZE ruzeze) %s (build %s)\n", version, buildName);
            break;
        case CommandLine::Action::Status:
            std::fputs(queryStatus(line.options.port).json().c_str(), stdout);
            break;
        case CommandLine::Action::Serve:
            platform::prepareToServe();
            return serve(line.options);
    }
    return 0;
} catch (const std::exception& fault) {
    std::fprintf(stderr, "vhserver: %s\n", fault.what());
    return 1;
}

}  // namespace
}  // namespace vh::srv

int main(int argc, char** argv) {
    vh::platform::launchCpus();
    const auto arguments = vh::platform::programArguments(argc, argv);
    return arguments ? vh::srv::serverMain(*arguments) : 2;
}
