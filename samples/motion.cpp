#include "samples/sample.h"

// Several animation curves side by side, each kind of tween, and a clip that shows a sign.
SAMPLE(Motion) { CreateObject("samples/motion", world.Root()); }

// A gift whose parts appear one after another, all animated by one clip.
SAMPLE(Show) { CreateObject("samples/show", world.Root()); }
