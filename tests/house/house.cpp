// Fails for every #include in src that leaves the order of the libraries. The linker cannot do that for us:
// two static libraries that call each other link without a word. Fails also for a constant with a k in front
// of its name: constants are written like variables.
//
//     test_house ROOT PLAN
//
// PLAN is written by CMake, a line for each library: "name folder... : used...".

#include <cctype>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>

namespace {

namespace fs = std::filesystem;

struct Plan {
    std::map<std::string, std::string> libraryOfFolder;
    std::map<std::string, std::set<std::string>> reach;  // A library, those it uses, and all that they use.

    // The library of the innermost folder that has one; empty for a file outside all of them.
    std::string libraryOf(fs::path file) const {
        while (!(file = file.parent_path()).empty())
            if (const auto found = libraryOfFolder.find(file.generic_string());
                found != libraryOfFolder.end())
                return found->second;
        return {};
    }
};

// A library reaches only those that stand before it, so no order of the lines can allow a circle.
Plan readPlan(const fs::path& file) {
    Plan plan;
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string name, word;
        words >> name;
        while (words >> word && word != ":") plan.libraryOfFolder[word] = name;
        std::set<std::string> reach{name};
        while (words >> word)
            if (const auto used = plan.reach.find(word); used != plan.reach.end())
                reach.insert(used->second.begin(), used->second.end());
        plan.reach[name] = std::move(reach);
    }
    return plan;
}

// The World belongs to the thread that ticks it. The rest of the client reads frames, or asks at the door
// from a file whose name says so.
bool maySeeTheWorld(const std::string& file) {
    if (!file.starts_with("src/client/")) return true;
    if (!file.ends_with(".cpp")) return false;
    return file.ends_with("_world.cpp") || file.starts_with("src/client/driver/") ||
           file.starts_with("src/client/flow/") || file.starts_with("src/client/game/");
}

std::string objection(const Plan& plan, const std::string& file, const std::string& included) {
    const std::string from = plan.libraryOf(file), to = plan.libraryOf("src/" + included);
    if (from.empty()) return "this file lies in no library";
    if (to.empty()) return included + " lies in no library of src";
    if (!plan.reach.at(from).contains(to)) return from + " does not use " + to + ", which has " + included;
    if (included == "sim/world/world.h" && !maySeeTheWorld(file)) return "this file may not see the World";
    return {};
}

// Returns the first name outside of strings that is a k and a capital. What stands behind a "::" may be
// another library's.
std::string_view prefixedConstant(std::string_view line) {
    const auto isPartOfName = [&](std::size_t at) {
        return std::isalnum(static_cast<unsigned char>(line[at])) || line[at] == '_';
    };
    bool inString = false;
    for (std::size_t at = 0; at + 1 < line.size(); ++at) {
        if (line[at] == '"') inString = !inString;
        if (inString || line[at] != 'k' || !std::isupper(static_cast<unsigned char>(line[at + 1]))) continue;
        if (at > 0 && (isPartOfName(at - 1) || line[at - 1] == ':')) continue;
        std::size_t end = at;
        while (end < line.size() && isPartOfName(end)) ++end;
        return line.substr(at, end - at);
    }
    return {};
}

template <class Visit>
void eachLine(const fs::path& root, const char* folder, Visit&& visit) {
    for (const auto& entry : fs::recursive_directory_iterator(root / folder)) {
        if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
        const std::string file = entry.path().lexically_relative(root).generic_string();
        std::ifstream lines(entry.path());
        int number = 1;
        for (std::string line; std::getline(lines, line); ++number) visit(file, number, line);
    }
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) return std::fputs("usage: test_house ROOT PLAN\n", stderr), 2;
    const fs::path root = argv[1];
    const Plan plan = readPlan(argv[2]);
    constexpr std::string_view opening = "#include \"";

    int includes = 0, faults = 0;
    const auto report = [&](const std::string& file, int number, const std::string& fault) {
        std::printf("%s:%d: %s\n", file.c_str(), number, fault.c_str());
        ++faults;
    };
    eachLine(root, "src", [&](const std::string& file, int number, const std::string& line) {
        if (!line.starts_with(opening)) return;
        ++includes;
        const std::string included =
            line.substr(opening.size(), line.find('"', opening.size()) - opening.size());
        if (const std::string fault = objection(plan, file, included); !fault.empty())
            report(file, number, fault);
    });
    for (const char* const folder : {"src", "demo", "tests", "bench", "tools"})
        eachLine(root, folder, [&](const std::string& file, int number, const std::string& line) {
            if (const std::string_view name = prefixedConstant(line); !name.empty())
                report(file, number, std::string(name) + " has a k in front of its name");
        });
    std::printf("%d includes, %d faults\n", includes, faults);
    return includes == 0 || faults != 0;
}
