#pragma once

#include <cstddef>
#include <pthread.h>

namespace vh::test {

// While it lives the system grants no thread, as in a container that has its share: none finds room for its
// stack.
class ThreadLimit {
  public:
    ThreadLimit() {
        pthread_getattr_default_np(&usual);
        pthread_attr_t impossible = usual;
        pthread_attr_setstacksize(&impossible, std::size_t{1} << 47);
        pthread_setattr_default_np(&impossible);
    }
    ~ThreadLimit() { pthread_setattr_default_np(&usual); }
    ThreadLimit(const ThreadLimit&) = delete;
    ThreadLimit& operator=(const ThreadLimit&) = delete;

  private:
    pthread_attr_t usual;
};

}  // namespace vh::test
