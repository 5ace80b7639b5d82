#pragma once

// The system's main header, without the macros `min` and `max` and without the parts that few programs use.
// Only the Windows sources of src/platform include this, and before any other header of the system.
#ifndef NOMINMAX
#define NOMINMAX
#endif
#define WIN32_LEAN_AND_MEAN
#include <windows.h>
