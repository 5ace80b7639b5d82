#include "platform/spare_memory.h"

#include <malloc.h>

namespace vh::platform {

void releaseSpareMemory() { _heapmin(); }

}  // namespace vh::platform
