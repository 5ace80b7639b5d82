#pragma once

#include "base/version.h"
#include "server/limits/options.h"

#include <functional>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>

namespace vh::srv {

constexpr const char* buildName = "v0.0.1";

// Returns the value of an environment variable, if it is set.
using Environment = std::function<std::optional<std::string>(const std::string& name)>;

// The server cannot run as it was asked to. The text is for whoever typed the command.
struct UsageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct CommandLine {
    enum class Action : std::uint8_t { Serve, Status, Help, Version };
    Action action = Action::Serve;
    Options options;
};

// Throws UsageError for the first bad argument, and for options that do not make a safe server. `--cpus`
// takes effect at once, because the options that count processors depend on it.
CommandLine readCommandLine(std::span<const std::string> arguments, const Environment& environment);

const char* usageText();

}  // namespace vh::srv
