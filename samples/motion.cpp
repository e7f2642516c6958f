#include "samples/sample.h"

// What moves by itself: a row of curves side by side, each kind of tween, and a clip that brings in a sign.
SAMPLE(Motion) { Make("samples/motion", world.Root()); }

// A gift whose parts come one after another, all moved by one clip.
SAMPLE(Show) { Make("samples/show", world.Root()); }
