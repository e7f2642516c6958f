#include "samples/sample.h"

// What moves by itself: a row of curves side by side, each kind of tween, and a clip that brings in a sign.
SAMPLE(Motion) { Make("samples/motion", world.Root()); }
