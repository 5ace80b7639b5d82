#pragma once

#include <memory>

namespace vh::net {

// An object of a C library, with the function that frees it: Owned<X509, X509_free>.
template <auto release>
struct Releaser {
    void operator()(auto* object) const { release(object); }
};
template <class Object, auto release>
using Owned = std::unique_ptr<Object, Releaser<release>>;

}  // namespace vh::net
