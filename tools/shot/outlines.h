// Draws invisible shapes in front of a picture. They help to find out why a projectile misses, why a button ignores
// taps, or why a guest makes a detour.
//
//   red    the shapes of colliders that have a layer
//   violet the boxes of widgets; green: those with a TouchTarget
//   blue   the paths of moving characters, and the obstacles on their paths
#pragma once

class Painter;
class World;

void DrawOutlines(World& world, Painter& painter);
