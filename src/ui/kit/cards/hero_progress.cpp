/*
 * Reads a hero's level, awakening and cards from the player's data and shows them, or hides the
 * widget if the level is below 1.
 */
#include "ui/kit/cards/hero_progress.h"

#include <fmt/format.h>

#include <algorithm>

#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIHeroProgress)

void UIHeroProgress::Show(CharacterType hero) {
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(hero);
  Owner().SetActive(levels.level > 0);
  if (levels.level < 1) return;
  txt_Level->SetText(fmt::format("{} {}", Translate("Label_Level"), levels.level));
  go_Stars->SetActive(levels.awakening > 0);
  txt_Stars->SetText(std::to_string(levels.awakening));
  const int neededCards = Table_Character::Instance()->GetAwakeNeedCardCount(GetHeroTier(hero), levels.awakening);
  const float ownedCards = float(UserDataManager::UserHeroData.GetHeroCardCount(hero));
  // With 15 of 20 cards, the bar is at 0.75, and surplus cards don't raise it above 1. The divisor
  // is at least 1, so a needed number of 0 can't cause a division by zero.
  img_Progress->fillRatio = levels.IsFullyAwake() ? 1 : std::min(1.f, ownedCards / float(std::max(neededCards, 1)));
}
