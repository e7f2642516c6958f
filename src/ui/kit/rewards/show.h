// Big moments are shows: clips that switch parts on, which then play clips of their own. Whoever can't wait taps.
#pragma once

#include "engine/world/object.h"

// Everything below has come, as if the show were over. Loops go on. Events that were skipped don't come.
void SkipShow(Object& root);
void EndDrumroll();  // once the prize is out; SkipShow does
