// Takes the look of a chapter: beside an Image or a FigureImage, whose picture it chooses. One call dresses a scene.
//
//   {"name": "Wall", "Image": {}, "ChapterLook": {"family": "battle/wall-{0}"}}
//   SetChapter(Owner(), 2);
#pragma once

#include <string>

#include "engine/world/template.h"

class ChapterLook : public Component {
 public:
  void Set(int chapter);

  std::string family;  // {0} is the chapter
  FIELDS(family)
};

void SetChapter(const Object& scene, int chapter);
