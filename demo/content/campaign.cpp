#include "demo/content/missions.h"
#include "demo/content/units.h"
#include "demo/installation.h"
#include "demo/parallel.h"
#include "demo/writers/tdf.h"
#include "demo/writers/wav.h"

// The campaigns: missions with their maps, orders and briefings.
namespace vh::demo {
namespace {

struct Way {
    std::string_view type;
    int humanStock, computerStock;  // of metal and of energy
};
constexpr Way ways[] = {{"Easy", 1500, 500}, {"Medium", 1000, 1000}, {"Hard", 700, 1500}};

TdfSection schema(const Mission& mission, int difficulty, std::size_t number) {
    const Way& way = ways[difficulty];
    TdfSection text{"Schema " + std::to_string(number)};
    text.add("type", way.type);
    text.addAll("aiprofile=default;surfacemetal=3;mohometal=40;");
    for (std::string_view stock : {"metal", "energy"}) {
        text.add("human" + std::string(stock), way.humanStock);
        text.add("computer" + std::string(stock), way.computerStock);
    }
    TdfSection units{"units"};
    for (const MissionUnit& unit : mission.units) {
        if (unit.from > difficulty) continue;
        TdfSection placed{"unit" + std::to_string(units.sections.size())};
        placed.add("unitname", unit.unit);
        if (!unit.name.empty()) placed.add("ident", unit.name);
        placed.add("player", unit.player);
        placed.add("xpos", unit.x * 16);
        placed.add("zpos", unit.z * 16);
        const bool facesNorth = unit.player == 1 && unitNamed(unit.unit).unit.speed > 0;
        placed.add("angle", facesNorth ? 0 : 180);
        placed.add("healthpercentage", 100);
        if (!unit.orders.empty()) placed.add("initialmission", unit.orders);
        units.sections.push_back(std::move(placed));
    }
    text.sections.push_back(std::move(units));
    return text;
}

// A mission is also a map for two: its header and first schema are those of any other.
TdfSection scenario(const Mission& mission) {
    const std::string& file = mission.plan.file;
    TdfSection header = scenarioOf(mission.plan);
    header.addAll(mission.goals);
    for (std::string_view key : {"useonlyunits", "brief", "narration", "glamour", "glamoursound"})
        header.add(key, file);
    header.add("maxunits", 200);
    const std::size_t others = header.sections.size();
    for (auto& [key, value] : header.values)
        if (key == "schemacount") value = std::to_string(others + std::size(ways));
    for (int difficulty = 0; difficulty < 3; ++difficulty)
        header.sections.push_back(schema(mission, difficulty, others + static_cast<std::size_t>(difficulty)));
    return header;
}

std::vector<TdfSection> allowed(std::string_view codes) {
    std::vector<TdfSection> names;
    for (const Unit& unit : units())
        if (codes.find(unit.code) != std::string_view::npos)
            for (const Side& side : sides) names.push_back({unitName(side, unit)});
    return names;
}

Bytes briefing(const Mission& mission) {
    const std::string_view text = mission.briefing;
    Bytes bytes(text.begin(), text.end());
    // The game breaks the lines where its page ends. Only empty lines are meant.
    for (std::size_t i = 1; i + 1 < text.size(); ++i)
        if (text[i] == '\n' && text[i - 1] != '\n' && text[i + 1] != '\n') bytes[i] = ' ';
    // The text ends here. What follows is an old draft that nobody cut off.
    if (mission.plan.file == "tarn02")
        for (char c : std::string_view("\xFF the frost comes in thirty minutes")) bytes.push_back(c);
    return bytes;
}

// Nobody speaks: a horn far away, the same few notes again and again.
Bytes signal(double pitch) {
    constexpr double steps[] = {1, 1.5, 1.3333, 1, 1.125, 1.5, 2, 1.5};
    std::vector<Tone> tones;
    for (int i = 0; i < 16; ++i) {
        const double note = pitch * steps[i % 8];
        tones.push_back({Wave::Triangle, 0.6 * i, 0.9, note, note, 0.35, i < 8 ? 1.0 : 0.6, 900});
    }
    const SoundForm form{11025, 1, 8};
    return writeWav(mix(tones, 10, form.rate), form);
}

TdfSection chapter(int number, const Plan& plan) {
    return {"MISSION" + std::to_string(number),
            {{"missionfile", plan.file + ".ota"}, {"missionname", plan.title}}};
}

}  // namespace

void addCampaign(Files& files) {
    const std::vector<Mission> all = missions();
    const std::vector<Bytes> maps =
        onAllProcessors(all.size(), [&](std::size_t i) { return writeTnt(buildMap(all[i].plan)); });
    for (std::size_t i = 0; i < all.size(); ++i) {
        const std::string& name = all[i].plan.file;
        files["maps/" + name + ".tnt"] = maps[i];
        files["maps/" + name + ".ota"] = writeTdf(name + ".ota", {{scenario(all[i])}});
        files["camps/useonly/" + name + ".tdf"] = writeTdf(name + ".tdf", allowed(all[i].allowed));
        files["camps/briefs/" + name + ".txt"] = briefing(all[i]);
        files["camps/briefs/" + name + ".wav"] = signal(all[i].pitch);
    }

    // The last one is for both sides.
    const struct {
        std::string_view file, side;
        std::size_t first, second;
    } campaigns[] = {
        {"Tarn campaign", "TARN", 0, 1}, {"Scree campaign", "SCREE", 2, 3}, {"Crossing", "ALL", 0, 2}};
    for (const auto& [file, side, first, second] : campaigns) {
        const std::string path = "camps/" + std::string(file) + ".tdf";
        files[path] = writeTdf(path, {{{"HEADER", {{"campaignside", std::string(side)}}},
                                       chapter(0, all[first].plan),
                                       chapter(1, all[second].plan)}});
    }
}

}  // namespace vh::demo
