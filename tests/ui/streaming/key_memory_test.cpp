#include "ui/streaming/key_memory.h"

#include "tests/support/stream/hand_store.h"

#include <gtest/gtest.h>
#include <optional>

namespace vh {
namespace {

struct KeyMemory : testing::Test {
    std::shared_ptr<test::HandStore> store = std::make_shared<test::HandStore>();
    std::optional<StreamKeyMemory> memory;
    Secret key;

    void begin(bool remember) { memory.emplace(store, remember).check(); }
    void settle() {
        ASSERT_TRUE(memory->waitIdle(std::chrono::minutes(1)));
        memory->poll(key);
    }
};

TEST_F(KeyMemory, LoadsTheKeyAndWritesOnlyChanges) {
    store->kept = "stored";
    begin(true);
    memory->sync(key);  // The field is still empty, which must not erase anything.
    settle();
    EXPECT_EQ(key.view(), "stored");
    for (const char* edited : {"stored", "edited", "edited", ""}) {
        memory->sync(Secret(edited));
        settle();
        EXPECT_EQ(store->kept, edited);
    }
    EXPECT_EQ(store->writes, 2);
}

TEST_F(KeyMemory, KeepsAKeyThatWasTypedWhileTheStoreWasSlow) {
    store->kept = "stored";
    store->blocks = true;
    begin(true);
    EXPECT_FALSE(memory->setRemember(false, key));
    key = Secret("typed");
    store->cancel();
    settle();
    EXPECT_EQ(key.view(), "typed");
    EXPECT_FALSE(memory->keepsKey());
    memory->sync(key);
    memory.reset();
    EXPECT_EQ(store->kept, "typed");
}

TEST_F(KeyMemory, NeverClaimsWhatTheStoreHasNotDone) {
    store->kept = "stored";
    store->fails = true;
    begin(true);
    settle();
    EXPECT_EQ(memory->takeError(), "HAND STORE DID NOT RETURN THE KEY");
    EXPECT_FALSE(memory->keepsKey());

    EXPECT_TRUE(memory->setRemember(false, key));
    settle();
    EXPECT_EQ(memory->takeError(), "HAND STORE DID NOT DELETE THE KEY");
    EXPECT_TRUE(memory->remember());

    key = Secret("typed");
    memory->sync(key);
    settle();
    EXPECT_EQ(memory->takeError(), "HAND STORE DID NOT SAVE THE KEY");
    EXPECT_FALSE(memory->keepsKey());

    store->fails = false;
    memory->sync(key);
    settle();
    EXPECT_TRUE(memory->keepsKey());
    EXPECT_EQ(store->kept, "typed");
}

TEST_F(KeyMemory, RemembersNothingWithoutAStore) {
    store->missing = true;
    begin(false);
    settle();
    EXPECT_EQ(memory->unavailableReason(), "NO SYSTEM PASSWORD STORE");
    EXPECT_FALSE(memory->setRemember(true, Secret("typed")));
}

TEST_F(KeyMemory, AnOpenPromptDoesNotKeepTheProgramFromEnding) {
    store->blocks = true;
    begin(true);
    EXPECT_FALSE(memory->waitIdle(std::chrono::milliseconds(50)));
    memory.reset();
}

}  // namespace
}  // namespace vh
