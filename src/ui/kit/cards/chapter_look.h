// Shows the picture for a chapter, in the Image or FigureImage beside it. One call of SetChapter updates a whole scene.
//
//   {"name": "Wall", "Image": {}, "ChapterSkin": {"family": "battle/wall-{0}"}}
//   SetChapter(Owner(), 2);
#pragma once

#include <string>

#include "engine/world/template.h"

class ChapterSkin : public Component {
 public:
  void Set(int chapter);

  std::string family;  // the picture's name; {0} is the chapter
  FIELDS(family)
};

void SetChapter(const Object& scene, int chapter);
