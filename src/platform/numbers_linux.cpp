/*
 * Parses with strtod_l in a "C" locale that the first call creates and later calls share.
 */
#include "platform/numbers.h"

#include <locale.h>
#include <stdlib.h>

namespace vh {

double numberAt(const char* text, const char** end) {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    char* stopped = nullptr;
    const double number = strtod_l(text, &stopped, plain);
    *end = stopped;
    return number;
}

}  // namespace vh
