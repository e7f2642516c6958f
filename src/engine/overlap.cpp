/*
 * Creates and destroys an empty state; a step does nothing.
 */
#include "engine/overlap.h"

struct Overlaps::State {};
Overlaps::Overlaps(World&) {}
Overlaps::~Overlaps() = default;
void Overlaps::Step(float) {}
