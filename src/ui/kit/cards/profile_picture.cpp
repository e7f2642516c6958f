/*
 * Shows a player's picture and frame by their ids, and computes the ratio and text of the progress
 * within a level from the level table.
 */
#include "ui/kit/cards/profile_picture.h"

#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"
#include "tables/progress.h"

COMPONENT(UIProfilePicture)

void UIProfilePicture::Show(const std::string& picture, const std::string& frame) {
  SpriteManager::GetProfileSprite(picture, *img_Profile);
  img_ProfileBG->tint = SpriteManager::GetProfileSpriteBGColor(picture);
  SpriteManager::GetProfileFrame(frame, *img_ProfileFrame);
}

ExpProgress ExpProgress::GetPlayerExpProgress() { return {UserDataManager::Level(), UserDataManager::Exp()}; }

ExpProgress::ExpProgress(int playerLevel, float exp) {
  const Table_Level& table = *Table_Level::Instance();
  const TableLevelData* level = table.GetTableLevelData(playerLevel);
  // The highest level is the one without a next entry in the table. An unknown level is treated
  // the same way, and ratio keeps its default of 1.
  if (!level || !table.GetTableLevelData(playerLevel + 1)) {
    text = Translate("Desc_MaxLevel");
    return;
  }
  // 120 of 300 gives 0.4. If the level needs no exp, ratio stays 1.
  if (level->Exp > 0) ratio = exp / float(level->Exp);
  text = FormatText("{0}/{1}", int(exp), level->Exp);
}
