#pragma once

#include "data/scripts/cob.h"
#include "demo/writers/writers.h"

#include <string>
#include <utility>
#include <vector>

namespace vh::test {

// A word of script code: an instruction or a number.
struct Word {
    Word(cob::Opcode code) : value(static_cast<std::uint32_t>(code)) {}
    Word(std::int64_t number) : value(static_cast<std::uint32_t>(number)) {}
    std::uint32_t value;
};
using Code = std::vector<Word>;

// A script file in the making. Offsets of tables follow from the lists.
struct ScriptSource {
    std::vector<std::pair<std::string, Code>> scripts;
    std::vector<std::string> pieces = {};
    std::uint32_t statics = 0;
    std::vector<std::string> sounds = {};
    std::uint32_t version = 6;

    Bytes bytes() const {
        demo::Writer file;
        for (int i = 0; i < 13; ++i) file.u32(0);
        const std::uint32_t header[] = {version, static_cast<std::uint32_t>(scripts.size()),
                                        static_cast<std::uint32_t>(pieces.size()), 0, statics};
        for (std::size_t i = 0; i < 5; ++i) file.patch32(4 * i, header[i]);

        file.patch32(36, file.at());
        std::vector<std::uint32_t> starts;
        std::uint32_t words = 0;
        for (const auto& [name, code] : scripts) {
            starts.push_back(words);
            words += static_cast<std::uint32_t>(code.size());
            for (const Word word : code) file.u32(word.value);
        }
        file.patch32(12, words);
        file.patch32(24, file.at());
        for (const std::uint32_t start : starts) file.u32(start);

        std::vector<std::string> names;
        for (const auto& [name, code] : scripts) names.push_back(name);
        addNames(file, 28, names);
        addNames(file, 32, pieces);
        if (version == 6)
            addNames(file, 44, sounds), file.patch32(48, static_cast<std::uint32_t>(sounds.size()));
        return file.bytes;
    }

    cob::File load(std::string_view name = "unit") const { return cob::load(bytes(), name); }

  private:
    static void addNames(demo::Writer& file, std::size_t field, const std::vector<std::string>& names) {
        std::vector<std::uint32_t> offsets;
        for (const std::string& name : names) {
            offsets.push_back(file.at());
            file.text(name);
            file.u8(0);
        }
        file.patch32(field, file.at());
        for (const std::uint32_t offset : offsets) file.u32(offset);
    }
};

}  // namespace vh::test
