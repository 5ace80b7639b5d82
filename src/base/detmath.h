#pragma once

// Transcendental functions that give every peer the same bits. They use only operations that IEEE 754 rounds
// exactly, in one fixed order; the maths library's own differ between systems, so the simulation never calls
// them.
namespace vh::detmath {

double atan(double x);

// Both return 0 for an argument that is not finite.
float sin(float x);
float cos(float x);

// These give the sine and the cosine before they are rounded to single precision.
double sinExact(double x);
double cosExact(double x);

}  // namespace vh::detmath
