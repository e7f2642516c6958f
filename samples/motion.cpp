#include "samples/sample.h"

// Several animation curves side by side, each kind of tween, and a clip that shows a sign.
SAMPLE(Motion) { Make("samples/motion", world.Root()); }

// A gift whose parts appear one after another, all animated by one clip.
SAMPLE(Show) { Make("samples/show", world.Root()); }
