/*
 * Computes a 64-bit fingerprint of one shape from its texture, its drawing modes and its corners,
 * so that a changed look almost certainly gives another value.
 */
#include "engine/draw/painter_target.h"

#include <bit>

uint64_t HashOf(const PaintedShape& shape, const PaintedFrame& frame) {
  constexpr uint64_t factor = 0x9e3779b97f4a7c15;
  uint64_t hash = uint64_t(shape.textureIndex) << 32 | uint64_t(shape.blend) << 1 | uint64_t(shape.isUnfiltered);
  const auto addToHash = [&](uint64_t low, uint64_t high) {
    hash = (hash ^ (high << 32 | low)) * factor;
    hash ^= hash >> 29;
  };
  const auto getBits = [](float value) { return uint64_t(std::bit_cast<uint32_t>(value)); };
  // firstCorner and the box stay out of the hash, so a shape that only moves within the frame's
  // corner list keeps its value.
  for (int i = shape.firstCorner; i < shape.firstCorner + shape.cornerCount; ++i) {
    const SDL_Vertex& corner = frame.corners[size_t(i)];
    addToHash(getBits(corner.position.x), getBits(corner.position.y));
    addToHash(getBits(corner.tex_coord.x), getBits(corner.tex_coord.y));
    addToHash(std::bit_cast<uint32_t>(corner.color), 0);
  }
  return hash;
}
