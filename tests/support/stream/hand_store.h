#pragma once

#include "platform/credentials/store.h"

#include <atomic>

namespace vh::test {

// A password store in memory that fails or blocks when it is told to. Look at it only while it is idle.
struct HandStore final : credstore::Store {
    std::string kept;
    int writes = 0;
    bool fails = false, missing = false;
    std::atomic<bool> blocks = false;

    std::string name() const override { return "HAND STORE"; }
    std::string probe() override { return missing ? credstore::noStore : ""; }

    Loaded load(Secret& key) override {
        blocks.wait(true);
        if (fails || kept.empty()) return fails ? Loaded::Failed : Loaded::Nothing;
        key = Secret(kept);
        return Loaded::Found;
    }
    bool store(const Secret& key) override {
        ++writes;
        if (!fails) kept = key.view();
        return !fails;
    }
    bool erase() override { return store({}); }

    void cancel() override {
        blocks = false;
        blocks.notify_all();
    }
};

}  // namespace vh::test
