// The keyring of Linux needs a bus of its own, and has its test in the folder `credentials`.
#ifdef _WIN32

#include "platform/credentials/store.h"

#include <gtest/gtest.h>

namespace vh::credstore {
namespace {

TEST(CredentialManager, KeepsTheLatestKeyUntilItIsErased) {
    const auto store = system({"Test service", "test account"});
    ASSERT_EQ(store->probe(), "");
    Secret key;
    EXPECT_TRUE(store->store(Secret("first-key")) && store->store(Secret("sécond-key")));
    EXPECT_EQ(store->load(key), Store::Loaded::Found);
    EXPECT_EQ(key.view(), "sécond-key");
    EXPECT_TRUE(store->erase() && store->erase());
    EXPECT_EQ(store->load(key), Store::Loaded::Nothing);
}

}  // namespace
}  // namespace vh::credstore

#endif
