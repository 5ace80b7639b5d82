#pragma once

// Art must come out the same on every machine, and the sine of a platform's library does not.
namespace vh::demo {

constexpr double sine(double degrees) {
    while (degrees > 180) degrees -= 360;
    while (degrees < -180) degrees += 360;
    if (degrees > 90) degrees = 180 - degrees;
    if (degrees < -90) degrees = -180 - degrees;
    const double x = degrees * 0.017453292519943295, q = x * x;
    return x * (1 - q / 6 * (1 - q / 20 * (1 - q / 42 * (1 - q / 72 * (1 - q / 110)))));
}
constexpr double cosine(double degrees) { return sine(degrees + 90); }

}  // namespace vh::demo
