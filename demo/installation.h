#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <map>
#include <span>
#include <string>
#include <string_view>

// The demo installation: a small, complete, original data set in the formats of the classic game. Everything
// runs on it, so nobody needs game data to build, test or try the programs.
namespace vh::demo {

// Every file of the installation before it is packed, by its data path. Spellings vary on purpose, as they
// do in real installations; no two paths may differ only in letter case.
using Files = std::map<std::string, Bytes>;

void addTexts(Files& files);     // gamedata, sounds
void addUnits(Files& files);     // everything of addUnitTexts, then models, scripts, unit pictures, wrecks
void addArt(Files& files);       // palettes, textures, animations
void addMaps(Files& files);      // maps with their scenario files, terrain sections
void addCampaign(Files& files);  // missions with their maps and briefings
void addScreens(Files& files);   // the front end: screens, backdrops, buttons, fonts, cursors
void addMovies(Files& files);    // the guilds' marks, the intro and the ends of the campaigns

// The part of addUnits that is text: unit files, weapons, build menus and the features that units leave
// behind. These name what the rest of addUnits draws: the wreck objects3d/<unit>_dead.3do with its picture,
// sequence <unit>_dead of anims/corpses.gaf; one heap for each footprint, sequence heap2x2 and so on of
// anims/heaps.gaf; the shots objects3d/{lance,eelshot,egg,cinder}.3do.
void addUnitTexts(Files& files);

// Pictures of everything, for the eyes of whoever changes the art.
void drawSheets(const Files& files, const std::filesystem::path& folder);

// The functions above by the name that `vhdemo --only` asks for.
struct Group {
    std::string_view name;
    void (*add)(Files&);
};
std::span<const Group> groups();

// The files of the groups named, parted by commas; of all when none is.
Files makeFiles(std::string_view only = {});

// Packs the files into the archives of an installation. All of them are complete on the disk before the first
// gets its name. Refuses a folder whose archives are not from here: they may be somebody's own game.
void writeInstallation(const Files& files, const std::filesystem::path& folder);

// Every file by itself, for whoever wants to change one of them in a mod.
void writeUnpacked(const Files& files, const std::filesystem::path& folder);

}  // namespace vh::demo
