// What a picture doesn't show, drawn on top of it: why did this shot miss, why does that button not hear the finger,
// why does a guest walk around there?
//
//   red    the shapes of colliders that others can meet
//   violet the boxes of a layout; green: those that take a finger
//   blue   the ways of those who walk, and what stands in their way
#pragma once

class Painter;
class World;

void DrawOutlines(World& world, Painter& painter);
