/*
 * Collects what the popups show about a battle. GetBattleRewards turns the reward lists in the
 * player's resource data into entries, and UIPopup_GameResult_Item shows one entry. The damage
 * meter reads the damage from the battle's board and gives the heroes of the deck one row each, as
 * long as there are rows. A row counts down in OnUpdate and then lets its gauge rise, while the
 * gauge's callback keeps the percentage in step.
 */
#include "ui/screens/battle/battle_summary.h"

#include <algorithm>

#include "battle/board/board.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/cards/hero_figure.h"

COMPONENT(UIPopup_GameResult_Item)
COMPONENT(UIPopup_Item_DamageMeter)
COMPONENT(UIPopup_Item_DamageMeter_Item)

std::string GetBattleName() {
  const BattleSetup& setup = InGameStage::Instance()->Setup;
  if (setup.stageType == StageType::Normal) return FormatText("{0}-{1}", setup.chapterNo, setup.stageNo);
  const char* textKey = setup.stageType == StageType::Dungeon_InfinityTower ? "Desc_Floor" : "Desc_DungeonLevel";
  return FormatText(Translate(textKey), setup.stageNo);
}

// ---- rewards ----

static bool IsProfileItem(CurrencyType type) {
  return type == CurrencyType::ProfileFrame || type == CurrencyType::ProfileNameEffect;
}

std::vector<UICurrencyItemData> GetBattleRewards() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  std::vector<CurrencyType> types = resources.InGameRewardListDictionary2.Keys();
  // Sorting by enum value gives the rewards a fixed order that doesn't depend on the order of the
  // dictionary's keys.
  std::sort(types.begin(), types.end());
  std::vector<UICurrencyItemData> rewards;
  for (const CurrencyType type : types) {
    if (type == CurrencyType::CrystalJar) continue;  // the jar fills without being shown to the player
    // The meaning of the numbers depends on the currency: levels for rift stones, indexes for
    // profile items, amounts for the rest. Rift stones of levels 2, 2 and 5 give three entries
    // with the amount 1 and the texts "2", "2" and "5".
    const auto& amountsOrIds = resources.InGameRewardListDictionary2[type];
    if (type == CurrencyType::RiftStone)
      for (const BigInteger level : amountsOrIds) rewards.push_back({type, 1, level.ToString()});
    else if (IsProfileItem(type))
      for (const BigInteger profileItemIndex : amountsOrIds) rewards.push_back({type, profileItemIndex});
    else if (const BigInteger sum = resources.GetInGameRewardCurrency(type); sum > 0)
      rewards.push_back({type, sum});
  }
  return rewards;
}

void UIPopup_GameResult_Item::SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) {
  UICurrency::SetCurrency(type, value, countText);
  type_ = type;
  go_2X->SetActive(false);
  // For a profile item the value is an index and not an amount, so it gets no "x" text.
  if (IsProfileItem(type)) return;
  if (Function::IsFood(type)) img_Currency->SetPicture(SpriteManager::GetRecipeSprite());
  std::string count = txt_Currency->text;
  if (Function::IsFood(type))
    count = value.ToString();
  else if (Function::IsIngredient(type))
    count = Function::GetIngredientString(value.ToInt());
  const bool hasLevelText = !countText.empty();
  // The text passed in is a level and not a count, so the cell stands for one piece and shows
  // "x1".
  if (hasLevelText) count = "1";
  txt_Currency->Owner().SetActive(true);
  txt_Currency->SetText("x" + count);
}

// Call this after SetCurrency, which stores the type and hides the badge again.
void UIPopup_GameResult_Item::SetDouble() {
  go_2X->SetActive(Function::IsIngredient(type_) || Function::IsStone(type_));
}

// ---- damage ----

void UIPopup_Item_DamageMeter::Set(bool isImmediate) {
  const InGameCharacterController& board = *InGameStage::Instance()->Board;
  const float totalDamage = board.GetCharacterDamage();
  float maxDamage = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    maxDamage = std::max(maxDamage, board.GetCharacterDamage(hero));
  size_t rowIndex = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) {
    // An empty slot takes no row, so the rows stay together and the delays have no gap. With the
    // default delays, the third hero starts after 0.8 + 2 * 0.06 = 0.92 seconds.
    if (hero == CharacterType::None || rowIndex >= items.size()) continue;
    UIPopup_Item_DamageMeter_Item& row = items[rowIndex];
    const float startDelay = firstRowDelay + delayPerRow * float(rowIndex);
    row.Owner().SetActive(true);
    row.Set(hero, totalDamage, startDelay, isImmediate);
    row.SetIsBest(board.GetCharacterDamage(hero) >= maxDamage);
    ++rowIndex;
  }
  for (; rowIndex < items.size(); ++rowIndex) items[rowIndex].Owner().SetActive(false);
}

void UIPopup_Item_DamageMeter_Item::Set(CharacterType characterType, float totalDamage, float startDelay,
                                        bool isImmediate) {
  img_Character->SetPicture(SpriteManager::GetCharacterSprite(characterType, int(HeroCrop::Head)));
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(characterType);
  txt_CharacterName->SetText(heroData ? heroData->Name() : "");
  const float heroDamage = InGameStage::Instance()->Board->GetCharacterDamage(characterType);
  // Without any damage the ratio is 0, which avoids a division by zero. 300 of 1200 damage gives
  // 0.25, shown as 25 percent.
  damageRatio_ = totalDamage > 0 ? heroDamage / totalDamage : 0;
  secondsUntilGaugeStart_ = startDelay;
  // For an immediate row this keeps OnUpdate from starting the animation later.
  hasGaugeStarted_ = isImmediate;
  SetText(0);
  slider->Initialize(
      0, 1, [this](float shownRatio) { SetText(shownRatio); }, [this] { SetText(damageRatio_); });
  if (!isImmediate) return;
  slider->SetTarget(damageRatio_, withoutAnimation);
  SetText(damageRatio_);
}

void UIPopup_Item_DamageMeter_Item::SetIsBest(bool isBest) {
  slider->Owner().Get<Image>()->SetPicture(isBest ? "ui/gauge-gold" : "ui/gauge-experience");
}

void UIPopup_Item_DamageMeter_Item::OnUpdate(float seconds) {
  if (hasGaugeStarted_) return;
  secondsUntilGaugeStart_ -= seconds;
  // The gauge starts in the first update that brings the countdown below 0. The flag then makes
  // later updates return at once, so the target is set once.
  if (secondsUntilGaugeStart_ >= 0) return;
  hasGaugeStarted_ = true;
  slider->SetTarget(damageRatio_, withAnimation);
}

void UIPopup_Item_DamageMeter_Item::SetText(float ratio) {
  txt_DamageMeter->SetText("[" + Function::FormatNumber(ratio * 100) + "%]");
}
