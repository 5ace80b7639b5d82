#include "platform/numbers.h"

#include <locale.h>
#include <stdlib.h>

namespace vh {

double numberAt(const char* text, const char** end) {
    static const _locale_t plain = _create_locale(LC_ALL, "C");
    char* stopped = nullptr;
    const double number = _strtod_l(text, &stopped, plain);
    *end = stopped;
    return number;
}

}  // namespace vh
