#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <fstream>
#include <random>
#include <string_view>

namespace vh::test {

// A folder of its own for one test, removed with everything in it.
class TempFolder {
  public:
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("vh-test-" + std::to_string(std::random_device{}()));

    TempFolder() { std::filesystem::create_directories(path); }
    ~TempFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
    TempFolder(const TempFolder&) = delete;
    TempFolder& operator=(const TempFolder&) = delete;

    // Makes the folders that lead to the file. Returns its full path.
    std::filesystem::path write(std::string_view name, ByteView bytes) const {
        const std::filesystem::path file = path / name;
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file, std::ios::binary)
            .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
        return file;
    }
    std::filesystem::path write(std::string_view name, std::string_view text) const {
        return write(name, viewOf(text));
    }
};

}  // namespace vh::test
