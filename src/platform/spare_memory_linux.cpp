#include "platform/spare_memory.h"

#include <malloc.h>

namespace vh::platform {

void releaseSpareMemory() { malloc_trim(0); }

}  // namespace vh::platform
