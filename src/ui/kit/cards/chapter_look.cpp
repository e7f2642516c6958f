#include "ui/kit/cards/chapter_look.h"

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/text_format.h"

COMPONENT(ChapterLook)

void ChapterLook::Set(int chapter) {
  const std::string name = FormatText(family, chapter);
  if (Image* image = Owner().Get<Image>()) image->SetPicture(name);
  if (FigureImage* figure = Owner().Get<FigureImage>()) figure->SetFigure(name);
}

void SetChapter(const Object& scene, int chapter) {
  for (ChapterLook* look : scene.All<ChapterLook>(true)) look->Set(chapter);
}
