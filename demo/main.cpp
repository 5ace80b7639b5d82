#include "demo/installation.h"

int main() { return 0; }
