// Stores all loaded pictures and their vector art. Only code that draws pictures needs this class.
#pragma once

#include "engine/draw/picture.h"

class PictureStore {
 public:
  static const Picture& Load(std::string_view name);
  static int Index(const Picture& picture) { return picture.index_; }  // counted from 0
  static const ArtSource& Source(const Picture& picture) { return Source(Index(picture)); }
  static const ArtSource& Source(int index);

 private:
  struct All;
  static All& Get();
};
