/*
 * Builds a picture name from each skin's pattern and the chapter, and gives it to the widgets
 * beside the skin.
 */
#include "ui/kit/cards/chapter_look.h"

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/text_format.h"

COMPONENT(ChapterSkin)

void ChapterSkin::Set(int chapter) {
  // The family "battle/wall-{0}" gives "battle/wall-2" for chapter 2.
  const std::string name = FormatText(family, chapter);
  if (Image* image = Owner().Get<Image>()) image->SetPicture(name);
  if (FigureImage* figure = Owner().Get<FigureImage>()) figure->SetFigure(name);
}

void SetChapter(const Object& scene, int chapter) {
  for (ChapterSkin* look : scene.All<ChapterSkin>(true)) look->Set(chapter);
}
