// The valid ranges of numbers in clips, particles, cameras, texts, widgets and path grids.
#include "engine/base/ranges.h"

#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/list.h"
#include "engine/view/widgets/widget.h"
#include "engine/world/path.h"

namespace {
// Durations of particle effects may be ten times as long, 600 seconds.
constexpr double minute = 60;  // all times are in seconds
}

// Each entry names a field and gives its lowest and highest value. Some lower limits are above 0
// because the code divides by the value: a particle's age by its lifetime, for example. The
// `duration` of Particles may be 0, since 0 selects the recipe's duration.
RANGES(PathGrid, {"cellSize", 0.05, 10})

RANGES(ClipEvent, {"time", 0, minute})
RANGES(ClipTrack, {"delay", 0, minute})
RANGES(Clip, {"length", 0.01, minute})
RANGES(ClipPlayer, {"speed", 0, 100})

RANGES(ParticleEmitter, {"start", 0, minute}, {"count", 0, 1000}, {"repeatInterval", 0, minute}, {"rate", 0, 1000},
       {"life", 0.01, minute}, {"radius", 0, 100}, {"speed", -100, 100}, {"spread", 0, 360}, {"drag", 0, 100},
       {"size", 0, 100}, {"sizes", 0, 100})
RANGES(ParticleRecipe, {"duration", 0.01, 10 * minute})
RANGES(Particles, {"duration", 0, 10 * minute}, {"speed", 0, 100})

RANGES(Camera, {"halfHeight", 0.1, 100})
RANGES(Box, {"anchor", -1, 2}, {"pivot", -1, 2})
RANGES(TextStyle, {"size", 1, 1000}, {"outline", 0, 100})
RANGES(Label, {"maxWidth", 0, 10000})
RANGES(List, {"entriesPerLine", 1, 50})
RANGES(Grid, {"cellSize", 0, 10000}, {"columns", 0, 50})
