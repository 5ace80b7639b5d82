// Fails for every #include in src that leaves the order of the libraries. The linker cannot do that for us:
// two static libraries that call each other link without a word.
//
//     test_house ROOT PLAN
//
// PLAN is written by CMake, a line for each library: "name folder... : used...".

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

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) return std::fputs("usage: test_house ROOT PLAN\n", stderr), 2;
    const fs::path root = argv[1];
    const Plan plan = readPlan(argv[2]);
    constexpr std::string_view opening = "#include \"";

    int includes = 0, faults = 0;
    for (const auto& entry : fs::recursive_directory_iterator(root / "src")) {
        if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
        const std::string file = entry.path().lexically_relative(root).generic_string();
        std::ifstream lines(entry.path());
        int number = 1;
        for (std::string line; std::getline(lines, line); ++number) {
            if (!line.starts_with(opening)) continue;
            ++includes;
            const std::string included =
                line.substr(opening.size(), line.find('"', opening.size()) - opening.size());
            const std::string fault = objection(plan, file, included);
            if (fault.empty()) continue;
            std::printf("%s:%d: %s\n", file.c_str(), number, fault.c_str());
            ++faults;
        }
    }
    std::printf("%d includes, %d out of order\n", includes, faults);
    return includes == 0 || faults != 0;
}
