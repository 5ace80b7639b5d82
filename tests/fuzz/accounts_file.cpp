#include "server/accounts/accounts_file.h"

// Whatever reads as an accounts file must survive being written and read again.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::srv;
    AccountMap accounts;
    try {
        accounts = parseAccounts({reinterpret_cast<const char*>(data), size}, "fuzz");
    } catch (const std::runtime_error&) {
        return 0;
    }
    if (parseAccounts(accountsText(accounts), "fuzz") != accounts) __builtin_trap();
    return 0;
}
