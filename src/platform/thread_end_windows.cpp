// MinGW frees a thread's thread_local variables first and runs their destructors afterwards, so a vector
// among them reads its pointers from freed memory. The compiler registers each destructor with the function
// below, and this definition takes the place of the library's.

#include <cxxabi.h>
#include <new>
#include <pthread.h>

namespace vh::platform {
namespace {

struct Destructor {
    void (*run)(void*);
    void* object;
    Destructor* earlier;
};

pthread_key_t latest;

void runAll(void* first) {
    for (auto* next = static_cast<Destructor*>(first); next;) {
        const Destructor due = *next;
        delete next;
        due.run(due.object);
        next = due.earlier;
    }
}

// Keys are cleaned up in the order in which they were made, and the memory of the variables hangs on a key as
// well. So this one is made before any other code of the program runs. The main thread's variables last to
// the end of the process.
[[gnu::constructor(101)]] void makeKey() { pthread_key_create(&latest, runAll); }

}  // namespace
}  // namespace vh::platform

extern "C" int __cxxabiv1::__cxa_thread_atexit(void (*run)(void*), void* object, void*) noexcept {
    using namespace vh::platform;
    auto* const added =
        new (std::nothrow) Destructor{run, object, static_cast<Destructor*>(pthread_getspecific(latest))};
    return added ? pthread_setspecific(latest, added) : -1;
}
