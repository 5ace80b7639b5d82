/*
 * Looks NVIDIA's functions up in its shared library, which the first call loads, and otherwise has
 * busiestCard read the kernel's folder of cards.
 */
#include "platform/gpu_usage_system.h"

#include <dlfcn.h>

namespace vh::platform::system {

void* nvidiaFunction(const char* name) {
    static void* const library = dlopen("libnvidia-ml.so.1", RTLD_NOW | RTLD_LOCAL);
    return library ? dlsym(library, name) : nullptr;
}

GpuSample ownGpuSample() { return busiestCard("/sys/class/drm"); }

}  // namespace vh::platform::system
