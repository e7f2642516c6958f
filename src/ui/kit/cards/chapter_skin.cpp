/*
 * Formats a picture name for the chapter and passes it to whichever picture widgets the object
 * has.
 */
#include "ui/kit/cards/chapter_skin.h"

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/text_format.h"

COMPONENT(ChapterSkin)

void ChapterSkin::Set(int chapter) {
  const std::string pictureName = FormatText(pictureNameFormat, chapter);
  if (Image* image = Owner().Get<Image>()) image->SetPicture(pictureName);
  if (FigureImage* figure = Owner().Get<FigureImage>()) figure->SetArt(pictureName);
}

void ApplyChapterSkins(const Object& scene, int chapter) {
  // Hidden objects are included, so that they have the right picture when they are shown later.
  for (ChapterSkin* skin : scene.GetAllInTree<ChapterSkin>(includeHidden)) skin->Set(chapter);
}
