#include "base/detmath.h"

#include <cmath>
#include <cstdint>

namespace vh::detmath {

namespace {

struct Turned {
    double sine = 0.0, cosine = 0.0;
};

// Both functions of x, from their series around the nearest quarter turn.
Turned turn(double x) {
    if (!std::isfinite(x)) return {};
    const double quarter = std::floor(x * 0.6366197723675814 + 0.5);
    // Half of pi in two parts: the first has few enough digits for its product to be exact.
    const double r = (x - quarter * 1.5707963267341256) - quarter * 6.077100506506192e-11;
    const double s = r * r;

    constexpr double sineTerms[] = {
        -1.0 / 1307674368000.0, 1.0 / 6227020800.0, -1.0 / 39916800.0, 1.0 / 362880.0,
        -1.0 / 5040.0,          1.0 / 120.0,        -1.0 / 6.0};
    constexpr double cosineTerms[] = {
        1.0 / 20922789888000.0, -1.0 / 87178291200.0, 1.0 / 479001600.0, -1.0 / 3628800.0,
        1.0 / 40320.0,          -1.0 / 720.0,         1.0 / 24.0,        -1.0 / 2.0};
    double p = 0.0, q = 0.0;
    for (const double term : sineTerms) p = p * s + term;
    for (const double term : cosineTerms) q = q * s + term;
    const double sine = r + r * (s * p);
    const double cosine = 1.0 + s * q;

    switch (static_cast<std::int64_t>(quarter) & 3) {
        case 0:
            return {sine, cosine};
        case 1:
            return {cosine, -sine};
        case 2:
            return {-sine, -cosine};
        default:
            return {-cosine, sine};
    }
}

}  // namespace

double atan(double x) {  // error below 5e-16
    if (x != x) return x;
    const bool negative = x < 0;
    double a = negative ? -x : x;
    const bool inverse = a > 1.0;
    if (inverse) a = 1.0 / a;
    // Halving the angle twice makes the series short.
    a = a / (1.0 + std::sqrt(1.0 + a * a));
    a = a / (1.0 + std::sqrt(1.0 + a * a));
    const double s = a * a;
    double p = 0.0;
    for (int n = 21; n > 1; n -= 2) p = s * (1.0 / n - p);
    double result = 4.0 * (a - a * p);
    if (inverse) result = 1.5707963267948966 - result;
    return negative ? -result : result;
}

double sinExact(double x) { return turn(x).sine; }
double cosExact(double x) { return turn(x).cosine; }
float sin(float x) { return static_cast<float>(turn(x).sine); }
float cos(float x) { return static_cast<float>(turn(x).cosine); }

}  // namespace vh::detmath
