/*
 * Builds a data set from files in memory; when two paths give the same key, the later file wins.
 */
#include "tests/support/data_set.h"

namespace vh::test {

hpi::Vfs dataSet(const std::vector<DataFile>& files) {
    hpi::FileMap held;
    for (const DataFile& file : files) held[hpi::MountSet::key(std::string(file.path))] = file.bytes;
    hpi::Vfs data;
    data.modOverlay = std::make_shared<const hpi::FileMap>(std::move(held));
    return data;
}

}  // namespace vh::test
