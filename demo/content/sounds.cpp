/*
 * Synthesises the sound effects and unit replies as WAV files, and builds the two tables that say
 * which sound belongs to which event. The tables refer to sounds by file name without the folder,
 * so a name in soundTable, reports, weaponSounds or the button list has to change together with
 * its uses. Effects are mixed from the tones in soundTable, while replies are computed from a
 * voice's pitch, the side and a variant from 1 to 3. replyName is shared by soundClasses and
 * addSounds and keeps the names of the replies in step with their files.
 */
#include "demo/content/sounds.h"

#include "demo/content/units.h"
#include "demo/writers/wav.h"

#include <array>

namespace vh::demo {
namespace {

using enum Wave;

struct Sound {
    std::string_view name;
    // Given as a fraction where the number of samples matters: 65493 / 22050.0 stands for 65493
    // samples at 22050 a second. For a loop it must hold whole periods of each tone: the 8 seconds
    // of drone2 hold 440, 660 and 882 periods of 55, 82.5 and 110.25 Hz.
    double seconds;
    // Entries with fewer than three tones leave the rest at their defaults, and mix is still
    // handed the whole array.
    std::array<Tone, 3> tones;
    // Sets the rate for the mixing as well as the format of the file, so one entry can differ from
    // the others without further changes.
    SoundForm form = {};
    // Multiplies the finished mix, so it leaves the balance between the tones of one sound as it
    // is.
    double level = 1;  // against the others: what is heard all the time is soft
};

// Shared levels, so that the buttons or the order tones can be made softer or louder as a group.
constexpr double click = 0.3, ping = 0.4;

// Clicks of wood for buttons, pings for orders (a fifth says yes, a minor second no), sweeps for weapons.
// Tone: wave, start, length, from, to, fade, level, low-pass. clang-format would give each its own line.
// clang-format off
constexpr Sound soundTable[] = {
    {"bigbtn",   0.12, {{{Noise, 0, 0.01, 0, 0, 0.004, 0.5}, {Sine, 0, 0.12, 420, 400, 0.03}}}, {}, click},
    {"smlbtn",   0.10, {{{Noise, 0, 0.01, 0, 0, 0.004, 0.4}, {Sine, 0, 0.10, 640, 620, 0.025}}}, {}, click},
    {"butmain1", 0.14, {{{Noise, 0, 0.01, 0, 0, 0.004, 0.5}, {Sine, 0, 0.14, 500, 480, 0.035}}}, {}, click},
    {"exit",     0.24, {{{Sine, 0, 0.12, 600, 600, 0.04}, {Sine, 0.1, 0.14, 400, 400, 0.05}}}, {}, click},
    {"previous", 0.20, {{{Sine, 0, 0.10, 540, 540, 0.03}, {Sine, 0.08, 0.12, 450, 450, 0.04}}}, {}, click},
    {"options",  0.20, {{{Sine, 0, 0.10, 450, 450, 0.03}, {Sine, 0.08, 0.12, 540, 540, 0.04}}}, {}, click},
    {"skirm",    0.24, {{{Sine, 0, 0.12, 400, 400, 0.04}, {Sine, 0.1, 0.14, 600, 600, 0.05}}}, {}, click},
    {"more",     0.16, {{{Sine, 0, 0.08, 720, 720, 0.02}, {Sine, 0.06, 0.10, 900, 900, 0.03}}}, {}, click},
    {"side1",    0.30, {{{Saw, 0, 0.30, 220, 220, 0.08, 1, 1600}, {Saw, 0.08, 0.22, 330, 330, 0.07, 1, 1600}}}, {}, click},
    {"side2",    0.30, {{{Sine, 0, 0.30, 210, 208, 0.06}, {Sine, 0, 0.20, 579, 575, 0.03, 0.7}}}, {}, click},

    {"order1", 0.14, {{{Triangle, 0, 0.14, 523, 523, 0.04}}}, {}, ping},
    {"order2", 0.14, {{{Triangle, 0, 0.14, 587, 587, 0.04}}}, {}, ping},
    {"order3", 0.14, {{{Triangle, 0, 0.14, 659, 659, 0.04}}}, {}, ping},
    {"order4", 0.14, {{{Triangle, 0, 0.14, 784, 784, 0.04}}}, {}, ping},
    {"order5", 0.14, {{{Triangle, 0, 0.14, 880, 880, 0.04}}}, {}, ping},
    {"order6", 0.14, {{{Triangle, 0, 0.14, 1046, 1046, 0.04}}}, {}, ping},
    {"order7", 0.14, {{{Triangle, 0, 0.14, 1174, 1174, 0.04}}}, {}, ping},
    {"order8", 0.14, {{{Triangle, 0, 0.14, 1318, 1318, 0.04}}}, {}, ping},
    {"addbld", 0.20, {{{Triangle, 0, 0.08, 660, 660, 0.03}, {Triangle, 0.07, 0.13, 990, 990, 0.04}}}, {}, ping},
    {"subbld", 0.20, {{{Triangle, 0, 0.08, 990, 990, 0.03}, {Triangle, 0.07, 0.13, 660, 660, 0.04}}}, {}, ping},
    {"okbld",  0.24, {{{Triangle, 0, 0.24, 440, 440, 0.06}, {Triangle, 0, 0.24, 660, 660, 0.06}}}, {}, ping},
    {"nobld",  0.24, {{{Triangle, 0, 0.24, 440, 440, 0.06}, {Triangle, 0, 0.24, 466, 466, 0.06}}}, {}, ping},

    // What units report: up for on, in and begun, down for off, out and hidden.
    {"switchon",  0.40, {{{Triangle, 0, 0.30, 196, 392, 0.15, 1, 1200}, {Sine, 0.22, 0.18, 587, 587, 0.05, 0.5}}}},
    {"switchoff", 0.40, {{{Sine, 0, 0.18, 587, 587, 0.05, 0.5}, {Triangle, 0.06, 0.34, 392, 165, 0.15, 1, 1200}}}},
    {"begin",     0.45, {{{Sine, 0, 0.2, 392, 392, 0.06}, {Sine, 0.09, 0.2, 494, 494, 0.06}, {Sine, 0.18, 0.27, 587, 587, 0.08}}}},
    {"mend",      0.35, {{{Sine, 0, 0.15, 659, 659, 0.03}, {Sine, 0.1, 0.15, 659, 659, 0.03}, {Sine, 0.2, 0.15, 784, 784, 0.04}}}},
    {"busy",      0.30, {{{Triangle, 0, 0.15, 330, 330, 0.04}, {Triangle, 0.12, 0.18, 330, 330, 0.05}}}},
    {"hoist",     0.50, {{{Saw, 0, 0.36, 110, 165, 0.3, 0.5, 600}, {Sine, 0.34, 0.16, 180, 150, 0.04}}}},
    {"lower",     0.50, {{{Saw, 0, 0.36, 165, 110, 0.3, 0.5, 600}, {Sine, 0.34, 0.16, 120, 80, 0.04}}}},
    {"veil",      0.70, {{{Sine, 0, 0.7, 880, 440, 0.25, 1, 0, 0.08}, {Sine, 0, 0.7, 888, 446, 0.25, 1, 0, 0.08}}}},
    {"unveil",    0.70, {{{Sine, 0, 0.7, 440, 880, 0.25, 1, 0, 0.08}, {Sine, 0, 0.7, 446, 888, 0.25, 1, 0, 0.08}}}},

    {"underattack",  0.60, {{{Saw, 0, 0.18, 660, 660, 0.1, 1, 2500}, {Saw, 0.2, 0.18, 660, 660, 0.1, 1, 2500},
                             {Saw, 0.4, 0.20, 880, 880, 0.1, 1, 2500}}}, {11025, 1, 8}},
    {"unitcomplete", 0.70, {{{Sine, 0, 0.25, 523, 523, 0.1}, {Sine, 0.15, 0.25, 659, 659, 0.1},
                             {Sine, 0.3, 0.40, 784, 784, 0.15}}}, {48000, 1, 16}},
    // Exactly one slice of an archive.
    {"victory condition", 32746 / 22050.0, {{{Saw, 0, 0.5, 392, 392, 0.3, 1, 2000}, {Saw, 0.3, 0.5, 523, 523, 0.3, 1, 2000},
                                             {Saw, 0.6, 0.88, 784, 784, 0.4, 1, 2000}}}},

    {"spark",  0.12, {{{Saw, 0, 0.12, 2400, 900, 0.03, 1, 5000}}}},
    {"bolt",   0.22, {{{Saw, 0, 0.22, 1800, 300, 0.06, 1, 4000}, {Noise, 0, 0.05, 0, 0, 0.02, 0.3}}}},
    {"flame",  0.40, {{{Noise, 0, 0.40, 0, 0, 0.25, 1, 900}}}},
    {"thump",  0.35, {{{Sine, 0, 0.35, 160, 50, 0.1}, {Noise, 0, 0.12, 0, 0, 0.03, 0.6, 2500}}}},
    {"mortar", 0.60, {{{Sine, 0, 0.60, 110, 35, 0.18}, {Noise, 0, 0.30, 0, 0, 0.08, 0.7, 1200}}}},
    {"rocket", 0.70, {{{Noise, 0, 0.70, 0, 0, 0.3, 1, 1800}, {Saw, 0, 0.70, 90, 240, 0.3, 0.2, 800}}}},
    {"comet",  3.00, {{{Noise, 0, 3.00, 0, 0, 1.2, 1, 900, 0.2}, {Saw, 0, 3.00, 45, 190, 1.5, 0.4, 500, 0.3}}}},
    {"splash", 0.50, {{{Noise, 0, 0.50, 0, 0, 0.12, 1, 1400}, {Sine, 0.05, 0.2, 260, 520, 0.06, 0.4}}}},
    {"ray",    0.30, {{{Saw, 0, 0.30, 420, 440, 0.12, 0.8, 3000}, {Saw, 0, 0.30, 633, 660, 0.12, 0.6, 3000}}}},

    {"sparkhit",  0.10, {{{Noise, 0, 0.10, 0, 0, 0.02, 1, 4000}}}},
    {"bolthit",   0.20, {{{Noise, 0, 0.20, 0, 0, 0.04, 1, 2400}, {Sine, 0, 0.1, 300, 120, 0.04, 0.6}}}},
    {"flamehit",  0.30, {{{Noise, 0, 0.30, 0, 0, 0.08, 1, 700}}}},
    {"thumphit",  0.50, {{{Noise, 0, 0.50, 0, 0, 0.1, 1, 1500}, {Sine, 0, 0.3, 90, 40, 0.1}}}},
    // One byte more than a slice.
    {"mortarhit", 65493 / 22050.0, {{{Noise, 0, 2.9, 0, 0, 0.5, 1, 600}, {Sine, 0, 1.2, 70, 28, 0.4}}}, {22050, 1, 8}},
    {"rockethit", 0.60, {{{Noise, 0, 0.60, 0, 0, 0.12, 1, 2000}, {Sine, 0, 0.3, 120, 50, 0.1}}}},
    // The greatest of all: a crack, a blow to the stomach, and a roll that takes its time to die away.
    {"comethit",  5.50, {{{Noise, 0, 0.90, 0, 0, 0.15, 1.4, 3000}, {Sine, 0, 4.0, 64, 24, 1.1, 1},
                          {Noise, 0, 5.50, 0, 0, 1.6, 1.6, 260}}}, {}, 1.4},
    {"splashhit", 0.60, {{{Noise, 0, 0.60, 0, 0, 0.15, 1, 1000}}}},
    {"rayhit",    0.18, {{{Saw, 0, 0.18, 900, 200, 0.05, 1, 2600}}}},
    {"clang",     0.45, {{{Sine, 0, 0.45, 523, 520, 0.1}, {Sine, 0, 0.35, 1427, 1420, 0.06, 0.6},
                          {Noise, 0, 0.06, 0, 0, 0.02, 0.5}}}},
    {"crack",     0.25, {{{Noise, 0, 0.25, 0, 0, 0.03, 1, 3200}, {Sine, 0, 0.1, 240, 90, 0.04}}}, {22050, 2, 16}},

    // Whole periods, so that it loops without a click.
    {"drone2", 8, {{{Sine, 0, 8, 55, 55, 0, 1}, {Triangle, 0, 8, 82.5, 82.5, 0, 0.4}, {Sine, 0, 8, 110.25, 110.25, 0, 0.5}}}, {}, 0.18},
};
// clang-format on

constexpr std::string_view weaponSounds[] = {"spark",  "bolt",  "flame",  "thump", "mortar",
                                             "rocket", "comet", "splash", "ray"};

// From the event in a unit's sound class to the file that answers it. Units of both sides and of
// every class share these, unlike the replies, which have a voice of their own.
constexpr std::pair<std::string_view, std::string_view> reports[] = {
    {"activate", "switchon"}, {"deactivate", "switchoff"}, {"build", "begin"},
    {"repair", "mend"},       {"working", "busy"},         {"load", "hoist"},
    {"unload", "lower"},      {"cloak", "veil"},           {"uncloak", "unveil"}};

struct Voice {
    // The class completes the section name after the side's full prefix; the code goes into the
    // file name.
    std::string_view unitClass, code;
    // The first note in hertz; the second is derived from it in reply().
    double pitch;
};
constexpr Voice voices[] = {{"VEHICLE", "veh", 196}, {"WALKER", "wlk", 262},   {"SHIP", "shp", 131},
                            {"PLANE", "pln", 392},   {"BUILDING", "bld", 165}, {"CHIEF", "chf", 220}};

std::string replyName(std::size_t side, const Voice& voice, int variant) {
    // Only the first letter of the prefix is used: a prefix that starts with "t" gives "tveh1" for
    // the first vehicle reply. Two sides with the same first letter would overwrite each other's
    // files.
    return std::string(1, sides[side].prefix[0]) + std::string(voice.code) + std::to_string(variant);
}

// Two notes: one side plucks strings, the other strikes stone.
std::vector<double> reply(std::size_t side, double pitch, int variant) {
    // The variant picks the second note and must be 1, 2 or 3, since it indexes this array without
    // a check. From 196 Hz the second note is 294, 245 or 220.5.
    constexpr double steps[] = {1.5, 1.25, 1.125};
    std::vector<Tone> tones;
    // The second note begins while the first still sounds, so the two overlap.
    for (double start : {0.0, 0.12}) {
        const double note = start > 0 ? pitch * steps[variant - 1] : pitch;
        // The low-pass moves with the note, six times as high, so that low and high voices keep
        // the same colour. Any side but the first takes the other branch.
        if (side == 0) {
            tones.push_back({Saw, start, 0.3, note, note, 0.07, 1, note * 6});
        } else {
            tones.push_back({Sine, start, 0.25, note, note, 0.05});
            // A weaker, shorter partial at about 2.76 times the note is not a whole multiple of
            // it, and that makes the tone sound struck rather than sung.
            tones.push_back({Sine, start, 0.15, note * 2.76, note * 2.75, 0.03, 0.6});
        }
    }
    // Long enough for the last string, which ends at 0.12 + 0.3 = 0.42 seconds. The rate is that
    // of the default form, which addSounds also gives to writeWav for replies.
    return mix(tones, 0.45, SoundForm{}.rate);
}

}  // namespace

// Gives one section for each pair of side and voice, then one for each weapon's hit. It only names
// sounds; addSounds makes the files, and neither needs the other to run first.
std::vector<TdfSection> soundClasses() {
    std::vector<TdfSection> classes;
    for (std::size_t side = 0; side < sides.size(); ++side)
        for (const Voice& voice : voices) {
            TdfSection text{std::string(sides[side].prefix) + std::string(voice.unitClass)};
            // Three files per voice serve all the spoken events: selecting uses each variant once,
            // and the events below reuse them.
            for (int i = 1; i <= 3; ++i) text.add("select" + std::to_string(i), replyName(side, voice, i));
            // Variants 2 and 3 confirm an order. The first is named with the ending ".WAV" and the
            // second with none, while the files end in ".wav", so a lookup has to cope with a
            // different case and with a missing ending.
            for (int i = 1; i <= 2; ++i)
                text.add("ok" + std::to_string(i), replyName(side, voice, i + 1) + (i == 1 ? ".WAV" : ""));
            text.add("arrived1", replyName(side, voice, 1));
            text.add("attack1", replyName(side, voice, 1));
            text.add("attack2", replyName(side, voice, 2));
            text.add("patrol1", replyName(side, voice, 3));
            // Buildings have no word for these, only click tones.
            const bool building = voice.unitClass == "BUILDING";
            // "tone" and "_1" are not among the names in soundTable, so a check of names against
            // files has to let them pass. Only buildings get a move1 entry here.
            text.add("guard1", building ? "tone" : replyName(side, voice, 2));
            if (building) text.add("move1", "_1");
            for (const auto& [event, sound] : reports) text.add(std::string(event), std::string(sound));
            // The same sound that the interface plays for NOTOKTOBUILD, so a change to it is heard
            // in both places.
            text.add("cant1", "nobld");
            text.add("underattack", "underattack");
            text.add("unitcomplete", "unitcomplete");
            classes.push_back(std::move(text));
        }
    for (std::string_view weapon : weaponSounds) {
        // The section and its sound share this name: "spark" gives "sparkhit", which must also
        // stand in soundTable. A new weapon sound therefore needs two entries there.
        const std::string hit = std::string(weapon) + "hit";
        TdfSection text{hit};
        text.add("default", hit);
        text.add("metal1", hit);
        // A hit on metal has two versions, the weapon's own and a clang common to all weapons;
        // stone sounds the same whatever strikes it.
        text.add("metal2", "clang");
        text.add("stone", "crack");
        classes.push_back(std::move(text));
    }
    return classes;
}

// Turns the list into one section per button with a single "sound" key. Several buttons may share
// a sound, as SKIRMISH and MULTI do.
std::vector<TdfSection> interfaceSounds() {
    constexpr std::pair<std::string_view, std::string_view> buttons[] = {
        {"BIGBUTTON", "bigbtn"},
        {"SMLBUTTON", "smlbtn"},
        {"SMALLBUTTON", "smlbtn"},
        {"EXIT", "exit"},
        {"OPTIONS", "options"},
        {"SKIRMISH", "skirm"},
        {"PREVIOUS", "previous"},
        {"SIDESELECT", "side1"},
        {"SIDESELECT2", "side2"},
        {"MORE", "more"},
        {"MULTI", "skirm"},
        {"IMMEDIATEORDERS", "order1"},
        {"SPECIALORDERS", "order2"},
        {"SETMOVEORDERS", "order3"},
        {"SETFIREORDERS", "order4"},
        {"ORDERSBUTTON", "order5"},
        {"BUILDBUTTON", "order6"},
        {"NEXTBUILDMENU", "order7"},
        {"ADDBUILD", "addbld"},
        {"SUBBUILD", "subbld"},
        {"OKTOBUILD", "okbld"},
        {"NOTOKTOBUILD", "nobld"},
        {"BGM", "drone2"},
        {"BIGBUTTON", "smlbtn"},  // named again by a later hand: the first one counts
    };
    // A vector keeps the order and both BIGBUTTON entries; a map by name would lose the repeated
    // one, and sorting could change which comes first.
    std::vector<TdfSection> table;
    for (const auto& [key, sound] : buttons)
        table.push_back({std::string(key), {{"sound", std::string(sound)}}});
    return table;
}

// Adds the effects, then three replies for each voice of each side, which makes 18 files a side
// with the six voices above. An entry already in the map under the same path is replaced.
void addSounds(Files& files) {
    for (const Sound& sound : soundTable) {
        // Mixed at the rate that the file will state; with two different rates the sound would
        // play at the wrong pitch and length.
        std::vector<double> samples = mix(sound.tones, sound.seconds, sound.form.rate);
        for (double& sample : samples) sample *= sound.level;
        files["sounds/" + std::string(sound.name) + ".wav"] = writeWav(samples, sound.form);
    }
    // The loops must cover the same sides, voices and variants as soundClasses, or a section would
    // name a reply that has no file.
    for (std::size_t side = 0; side < sides.size(); ++side)
        for (const Voice& voice : voices)
            for (int variant = 1; variant <= 3; ++variant)
                files["sounds/" + replyName(side, voice, variant) + ".wav"] =
                    writeWav(reply(side, voice.pitch, variant), {});
    // An entry of zero bytes that is no sound, so code that walks this folder meets a file it has
    // to pass over.
    files["sounds/unsorted.txt"] = {};  // left behind by whoever packed the folder
}

}  // namespace vh::demo
