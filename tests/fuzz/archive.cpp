/*
 * Unpacks fuzzed bytes as an archive and traps if an entry's length differs from its listed size.
 */
#include "tests/fuzz/archive_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    readArchive(data, size, vh::hpi::retailVersion, [](const vh::hpi::Entry& entry, const vh::Bytes& bytes) {
        if (bytes.size() != entry.size) __builtin_trap();
    });
    return 0;
}
