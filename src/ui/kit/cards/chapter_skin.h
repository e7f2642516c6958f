// Shows a different picture for each chapter, in the Image or FigureImage of the same object. ApplyChapterSkins sets
// the chapter for all ChapterSkins of a scene:
//
//   {"name": "Wall", "Image": {}, "ChapterSkin": {"pictureNameFormat": "battle/wall-{0}"}}
//   ApplyChapterSkins(Owner(), 2);
#pragma once

#include <string>

#include "engine/world/template.h"

class ChapterSkin : public Component {
 public:
  void Set(int chapter);

  std::string pictureNameFormat;  // the name of the picture; {0} is replaced by the chapter
  FIELDS(pictureNameFormat)
};

void ApplyChapterSkins(const Object& scene, int chapter);  // updates all ChapterSkins in `scene`
