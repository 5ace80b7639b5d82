#pragma once

#include "data/archives/archive.h"

#include <algorithm>
#include <functional>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

// Opens `bytes` as an archive of that version and reads what is in it, as far as its files are of ordinary
// size.
inline void readArchive(const std::uint8_t* data, std::size_t size, std::uint32_t version,
                        const std::function<void(const vh::hpi::Entry&, vh::Bytes)>& use) {
    vh::Bytes bytes(data, data + size);
    if (bytes.size() < 32) bytes.resize(32);
    std::ranges::copy(std::string_view("HAPI"), bytes.begin());
    for (std::size_t i = 0; i < 4; ++i) bytes[4 + i] = static_cast<std::uint8_t>(version >> 8 * i);

    // A file in memory: the reader wants a path, and a disk would be the slowest part by far.
    static const int file = memfd_create("archive", 0);
    if (ftruncate(file, 0) != 0 ||
        pwrite(file, bytes.data(), bytes.size(), 0) != static_cast<ssize_t>(bytes.size()))
        __builtin_trap();
    try {
        const vh::hpi::Archive archive("/proc/self/fd/" + std::to_string(file));
        std::uint64_t total = 0;
        for (const vh::hpi::Entry& entry : archive.entries) {
            total += entry.size + 1000;
            if (total > 16 << 20) break;
            try {
                use(entry, archive.read(entry));
            } catch (const std::runtime_error&) {}
            // Screens ask for the heads and ends of large files alone.
            try {
                const std::uint64_t head = entry.size / 3, tail = entry.size - head;
                if (archive.readPart(entry, 0, head).size() != head ||
                    archive.readPart(entry, tail, head).size() != head)
                    __builtin_trap();
            } catch (const std::runtime_error&) {}
        }
    } catch (const std::runtime_error&) {}
}
