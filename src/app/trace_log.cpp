#include "app/trace_log.h"

#include "data/scenarios/crt.h"

#include <stdexcept>
#include <string>

namespace vh::app {

namespace {

std::string inQuotes(const std::string& text) {
    constexpr char digits[] = "0123456789abcdef";
    std::string result = "\"";
    for (const char letter : text) {
        const auto byte = static_cast<unsigned char>(letter);
        if (byte < ' ' || byte == 0x7F) result += {'\\', 'x', digits[byte >> 4], digits[byte & 15]};
        else if (letter == '"' || letter == '\\') result += {'\\', letter};
        else result += letter;
    }
    return result + '"';
}

std::string recordOf(int tick, int player, int group, int action, const crt::Rule* rule) {
    std::string line = "tick=" + std::to_string(tick) + " player=" + std::to_string(player + 1) +
                       " group=" + std::to_string(group + 1);
    if (action < 0) return line + " FIRED\n";
    line += " action=" + std::to_string(action + 1);
    if (rule) {
        line += " opcode=" + std::to_string(rule->opcode);
        for (const std::string& argument : rule->args) line += ' ' + inQuotes(argument);
    }
    return line + '\n';
}

}  // namespace

std::filesystem::path scenarioTracePath(const std::filesystem::path& logFolder,
                                        const std::filesystem::path& snapshot) {
    const std::filesystem::path folder = snapshot.parent_path().filename();
    return (logFolder / "playtest-logs" / (folder.empty() ? snapshot.stem() : folder)).concat(".log");
}

ScenarioTraceLog::ScenarioTraceLog(const std::filesystem::path& file, std::uint64_t limit)
    : bytesLeft(limit) {
    std::filesystem::create_directories(file.parent_path());
    out.open(file, std::ios::binary | std::ios::trunc);
    if (!out) throw std::runtime_error("Cannot create trigger execution log");
    out << "VH Test Map trigger execution log\n"
           "Ticks are game ticks (30 per second); player, group and action numbers are 1-based.\n"
           "Action records describe attempted execution, not successful outcomes.\n"
        << std::flush;
}

void ScenarioTraceLog::append(int tick, int player, int group, int action, const crt::Rule* rule) {
    if (!out.is_open()) return;
    const std::string line = recordOf(tick, player, group, action, rule);
    if (line.size() > bytesLeft) {
        out << "LOG LIMIT REACHED; further records omitted.\n";
        return out.close();
    }
    bytesLeft -= line.size();
    // The author reads it while the game runs, and after it has crashed.
    if (!(out << line << std::flush)) out.close();
}

}  // namespace vh::app
