/*
 * Turns interface keys into sound file names through a table that the first lookup reads from the
 * game data, and prints a line about a lookup when the environment asks for it. Parsing a text
 * directly also counts as loading, so a later lookup does not replace it.
 */
#include "media/audio/gui_sounds.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/text/tdf.h"

#include <cstdlib>

namespace vh::guisound {

void Table::parse(std::string_view tdfText) {
    entries.clear();
    loaded = true;
    const tdf::Node root = tdf::parseText(viewOf(tdfText), "allsound.tdf");
    for (const auto& [key, section] : root.orderedChildren()) {
        const std::string file = lowered(section->valueOr("sound", ""));
        // A bare name gets its ending: "click" becomes "click.wav". If a key comes twice, the
        // first entry stays.
        if (!file.empty()) entries.emplace(key, file.ends_with(".wav") ? file : file + ".wav");
    }
}

const std::string& Table::fileFor(const hpi::Vfs& data, std::string_view key) {
    // The flag is set before reading, so a missing table is not looked for again at every key.
    if (!std::exchange(loaded, true))  // the interface works as well in silence
        hpi::readOptional(
            data, "gamedata/allsound.tdf",
            [this](const Bytes& text) {
                parse({reinterpret_cast<const char*>(text.data()), text.size()});
                return true;
            },
            hpi::IfMissing::Reported);
    static const std::string none;
    const auto found = entries.find(lowered(key));
    return found == entries.end() ? none : found->second;
}

bool logging() {
    static const bool asked = [] {
        const char* const value = std::getenv("VH_GUISOUNDLOG");
        // Unset, empty or starting with 0 means no. The answer is kept for the whole run.
        return value && value[0] != '\0' && value[0] != '0';
    }();
    return asked;
}

void log(const Lookup& lookup) {
    if (!logging()) return;
    // A view need not end in a zero byte, which %s requires. The copies live until the call is
    // over.
    const auto text = [](std::string_view view) { return std::string(view); };
    logLine("gui sound: %s %s -> %s (%s) decoded=%d queued=%d", text(lookup.area).c_str(),
            text(lookup.detail).c_str(), text(lookup.key).c_str(),
            lookup.file.empty() ? "-" : text(lookup.file).c_str(), lookup.decoded, lookup.queued);
}

}  // namespace vh::guisound
