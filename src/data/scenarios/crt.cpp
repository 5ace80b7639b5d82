/*
 * Converts scenarios between their binary form and a Scenario in memory, which uses the seats and
 * lists of version 3 whatever the file's version. Reader and Writer go through the sections in the
 * same order: version, type settings, units, rule lists, regions. The version comes first because
 * kills and the neutral owner are stored differently in older ones. Reader gives up at the first
 * fault and `parse` turns that into version 0, while `write` moves to version 3 when an older one
 * cannot hold the content.
 */
#include "data/scenarios/crt.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vh::crt {
namespace {

constexpr std::size_t nameWidth = 256, argumentWidth = 64, unitPadding = 20;
// These are bytes in the file and must agree with the `fill` and `put` functions. A unit is two
// names of 256, eight words, the kills and 20 of padding: 512 + 32 + 4 + 20 = 568.
constexpr std::size_t settingSize = 272, unitSize = 568, ruleSize = 324, regionSize = 272;
// The least a record can take: a group has two counts, a list has one.
constexpr std::size_t emptyGroupSize = 8, emptyListSize = 4;
constexpr std::uint32_t mostRecords = 100000, mostLists = 64;

// Versions 1 and 2 have eight seats, so their neutral owner and his list come two places earlier.
constexpr std::int32_t oldNeutralOwner = 8;
constexpr std::size_t firstNewList = 9, newLists = 2;
// Version 1 counts kills in fives.
constexpr std::int32_t killsPerStep = 5, mostKillSteps = 429496729;

// The tolerance lets a version such as 2.995 pass as 3. Its exact bits are kept for writing.
bool isVersion(float word, float version) { return std::abs(word - version) <= 0.01F; }
bool isOld(float word) { return isVersion(word, 1) || isVersion(word, 2); }

// Thrown by Reader and caught in `parse`, so callers do not meet it.
struct Damaged {};

class Reader {
  public:
    explicit Reader(ByteView file) : bytes(file) {}

    Scenario scenario() {
        Scenario read;
        version = read.version = std::bit_cast<float>(word());
        if (!isOld(version) && !isVersion(version, 3)) throw Damaged{};
        read.typeSettings.resize(count(mostRecords, settingSize));
        for (TypeSetting& setting : read.typeSettings) fill(setting);
        read.units.resize(count(mostRecords, unitSize));
        for (PlacedUnit& unit : read.units) fill(unit);
        read.ruleLists.resize(count(mostLists, emptyListSize));
        // The first list is charged neutralOwner times against the limit on work, the others once.
        for (std::size_t list = 0; list < read.ruleLists.size(); ++list)
            read.ruleLists[list] = groups(list == 0 ? neutralOwner : 1);
        read.regions.resize(count(mostRecords, regionSize));
        for (Region& region : read.regions) fill(region);

        // An old file with ten lists has the neutral owner's at 9. Two empty lists go in before
        // it, so it ends at 11, where version 3 has it.
        if (isOld(version) && read.ruleLists.size() > firstNewList)
            read.ruleLists.insert(read.ruleLists.begin() + firstNewList, newLists, {});
        return read;
    }

  private:
    std::size_t take(std::size_t size) {
        // The check comes before the move, so `at` never passes the end of the file.
        if (!fits(bytes, at, size)) throw Damaged{};
        at += size;
        return at - size;
    }
    std::int32_t word() { return i32At(bytes, take(4)); }
    std::string text(std::size_t width) { return textAt(bytes, take(width), width); }
    std::int32_t kills() {
        const std::int32_t stored = word();
        // The clamp keeps the product within 32 bits: 429496729 * 5 = 2147483645.
        return isVersion(version, 1) ? std::clamp(stored, -mostKillSteps, mostKillSteps) * killsPerStep
                                     : stored;
    }

    // A count is believed only when the rest of the file can hold so many records.
    std::size_t count(std::uint32_t most, std::size_t leastSize) {
        // As unsigned, a stored -1 is 4294967295 and fails the limit like other negative counts.
        const auto number = static_cast<std::uint32_t>(word());
        if (number > most || !fits(bytes, at, std::uint64_t{number} * leastSize)) throw Damaged{};
        return number;
    }
    std::size_t countOfWork(std::size_t leastSize, std::uint64_t runners) {
        const std::size_t number = count(mostRecords, leastSize);
        // `work` adds up over the whole file, groups and rules alike, so many lists of modest size
        // can reach the limit together. It is checked before the caller makes room for the
        // records.
        work += number * runners;
        if (work > mostRules) throw Damaged{};
        return number;
    }

    void fill(TypeSetting& setting) {
        setting.typeName = text(nameWidth);
        for (std::int32_t* value : {&setting.healthPercent, &setting.armorPercent, &setting.damagePercent})
            *value = word();
        setting.kills = kills();
    }

    void fill(PlacedUnit& unit) {
        unit.typeName = text(nameWidth);
        unit.unitName = text(nameWidth);
        // The order is that of the file, with `z` between the two cells, and must match the one in
        // `put`.
        for (std::int32_t* value : {&unit.cellX, &unit.z, &unit.cellY, &unit.owner, &unit.healthPercent,
                                    &unit.armorPercent, &unit.damagePercent, &unit.heading})
            *value = word();
        unit.kills = kills();
        take(unitPadding);
        if (isOld(version) && unit.owner == oldNeutralOwner) unit.owner = neutralOwner;
    }

    void fill(Region& region) {
        // The field takes 256 bytes in the file, but at most the first 64 are kept.
        region.name = textAt(bytes, take(nameWidth), argumentWidth);
        // A name of blanks alone gives npos + 1 = 0 and becomes empty.
        region.name.erase(region.name.find_last_not_of(' ') + 1);
        for (std::int32_t* value : {&region.x1, &region.y1, &region.x2, &region.y2}) *value = word();
    }

    std::vector<RuleGroup> groups(std::uint64_t runners) {
        std::vector<RuleGroup> list(countOfWork(emptyGroupSize, runners));
        for (RuleGroup& group : list)
            for (std::vector<Rule>* rules : {&group.conditions, &group.actions}) {
                rules->resize(countOfWork(ruleSize, runners));
                for (Rule& rule : *rules) {
                    rule.opcode = word();
                    for (std::string& argument : rule.args) argument = text(argumentWidth);
                }
            }
        return list;
    }

    ByteView bytes;
    std::size_t at = 0;
    float version = 0;
    std::uint64_t work = 0;
};

bool isNewList(std::size_t list) { return list >= firstNewList && list < firstNewList + newLists; }

bool fitsEightSeats(const Scenario& scenario) {
    for (std::size_t list = 0; list < scenario.ruleLists.size(); ++list)
        if (isNewList(list) && !scenario.ruleLists[list].empty()) return false;
    return std::ranges::none_of(scenario.units, [](const PlacedUnit& unit) {
        // Owners between the old and the new neutral one have no seat in old versions. Written
        // there, owner 8 would come back as neutral.
        return unit.owner >= oldNeutralOwner && unit.owner < neutralOwner;
    });
}

struct Writer {
    float version;
    Bytes bytes{};

    void word(std::int32_t value) {
        bytes.resize(bytes.size() + 4);
        setU32(bytes, bytes.size() - 4, static_cast<std::uint32_t>(value));
    }
    void count(std::size_t number) { word(static_cast<std::int32_t>(number)); }
    // Division drops the remainder: in version 1, 12 kills are stored as 2 and read back as 10.
    void kills(std::int32_t value) { word(isVersion(version, 1) ? value / killsPerStep : value); }
    void zeros(std::size_t size) { bytes.resize(bytes.size() + size); }
    // A text is always cut so that a zero follows it.
    void text(std::string_view value, std::size_t width) {
        // A field of 64 keeps at most 63 characters; the rest of it stays zero.
        const ByteView kept = viewOf(value.substr(0, width - 1));
        zeros(width);
        std::ranges::copy(kept, bytes.end() - static_cast<std::ptrdiff_t>(width));
    }

    // For nested vectors this calls itself, so each list of groups gets its own count before its
    // records.
    template <class Record>
    void put(const std::vector<Record>& records) {
        count(records.size());
        for (const Record& record : records) put(record);
    }
    void put(const TypeSetting& setting) {
        text(setting.typeName, nameWidth);
        for (const std::int32_t value : {setting.healthPercent, setting.armorPercent, setting.damagePercent})
            word(value);
        kills(setting.kills);
    }
    void put(const PlacedUnit& unit) {
        text(unit.typeName, nameWidth);
        text(unit.unitName, nameWidth);
        const std::int32_t owner =
            isOld(version) && unit.owner == neutralOwner ? oldNeutralOwner : unit.owner;
        for (const std::int32_t value : {unit.cellX, unit.z, unit.cellY, owner, unit.healthPercent,
                                         unit.armorPercent, unit.damagePercent, unit.heading})
            word(value);
        kills(unit.kills);
        zeros(unitPadding);
    }
    void put(const RuleGroup& group) {
        put(group.conditions);
        put(group.actions);
    }
    void put(const Rule& rule) {
        word(rule.opcode);
        for (const std::string& argument : rule.args) text(argument, argumentWidth);
    }
    void put(const Region& region) {
        text(region.name, argumentWidth);
        zeros(nameWidth - argumentWidth);
        for (const std::int32_t value : {region.x1, region.y1, region.x2, region.y2}) word(value);
    }
};

}  // namespace

Scenario parse(ByteView file) {
    try {
        return Reader(file).scenario();
    } catch (const Damaged&) {
        return {.version = 0};
    }
}

Bytes write(const Scenario& scenario) {
    // Version 0, the mark of a failed parse, is written as 3, and so is an old version whose
    // content needs the later seats.
    const bool keepsVersion = scenario.version != 0 && (!isOld(scenario.version) || fitsEightSeats(scenario));
    Writer file{keepsVersion ? scenario.version : 3};
    std::vector<std::vector<RuleGroup>> lists;
    // Undoes the insertion made on reading, 12 lists back to 10. Nothing is lost, since an old
    // version is kept only when these lists are empty.
    for (std::size_t list = 0; list < scenario.ruleLists.size(); ++list)
        if (!isOld(file.version) || !isNewList(list)) lists.push_back(scenario.ruleLists[list]);

    file.word(std::bit_cast<std::int32_t>(file.version));
    file.put(scenario.typeSettings);
    file.put(scenario.units);
    file.put(lists);
    file.put(scenario.regions);
    // A member of a local is not moved by itself, so without std::move the bytes would be copied.
    return std::move(file.bytes);
}

}  // namespace vh::crt
