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

COMPONENT(UIPopup_GameResult_Item)
COMPONENT(UIPopup_Item_DamageMeter)
COMPONENT(UIPopup_Item_DamageMeter_Item)

std::string GetBattleName() {
  const BattleSetup& setup = InGameStage::Instance()->Setup;
  if (setup.stageType == StageType::Normal) return FormatText("{0}-{1}", setup.chapterNo, setup.stageNo);
  const char* key = setup.stageType == StageType::Dungeon_InfinityTower ? "Desc_Floor" : "Desc_DungeonLevel";
  return FormatText(Translate(key), setup.stageNo);
}

// ---- rewards ----

// Whether this is a part of the player's profile. Its value is an index, not an amount.
static bool IsProfileItem(CurrencyType type) {
  return type == CurrencyType::ProfileFrame || type == CurrencyType::ProfileNameEffect;
}

std::vector<UICurrencyItemData> GetBattleRewards() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  std::vector<CurrencyType> types = resources.InGameRewardListDictionary2.Keys();
  std::sort(types.begin(), types.end());
  std::vector<UICurrencyItemData> rewards;
  for (const CurrencyType type : types) {
    if (type == CurrencyType::CrystalJar) continue;  // the player doesn't see how the crystal jar fills
    const auto& entries = resources.InGameRewardListDictionary2[type];
    if (type == CurrencyType::RiftStone)
      for (const BigInteger level : entries) rewards.push_back({type, 1, level.ToString()});
    else if (IsProfileItem(type))
      for (const BigInteger index : entries) rewards.push_back({type, index});
    else if (const BigInteger sum = resources.GetInGameRewardCurrency(type); sum > 0)
      rewards.push_back({type, sum});
  }
  return rewards;
}

void UIPopup_GameResult_Item::SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) {
  UICurrency::SetCurrency(type, value, countText);
  type_ = type;
  go_2X->SetActive(false);
  if (IsProfileItem(type)) return;
  if (Function::IsFood(type)) img_Currency->SetPicture(SpriteManager::GetRecipeSprite());
  const std::string count = Function::IsFood(type)         ? value.ToString()
                            : Function::IsIngredient(type) ? Function::GetIngredientString(value.ToInt())
                                                           : txt_Currency->text;
  txt_Currency->Owner().SetActive(true);
  txt_Currency->SetText("x" + (countText.empty() ? count : "1"));
}

void UIPopup_GameResult_Item::SetDouble() {
  go_2X->SetActive(Function::IsIngredient(type_) || Function::IsStone(type_));
}

// ---- damage ----

void UIPopup_Item_DamageMeter::Set(bool direct) {
  const InGameCharacterController& board = *InGameStage::Instance()->Board;
  const float all = board.GetCharacterDamage();
  float maxDamage = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    maxDamage = std::max(maxDamage, board.GetCharacterDamage(hero));
  size_t row = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && row < items.size()) {
      items[row].Owner().SetActive(true);
      items[row].Set(hero, all, wait + delay * float(row), direct);
      items[row].SetIsBest(board.GetCharacterDamage(hero) >= maxDamage);
      ++row;
    }
  for (; row < items.size(); ++row) items[row].Owner().SetActive(false);
}

void UIPopup_Item_DamageMeter_Item::Set(CharacterType characterType, float allDamage, float delay, bool direct) {
  img_Character->SetPicture(SpriteManager::GetCharacterSprite(characterType, -2));
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(characterType);
  txt_CharacterName->SetText(row ? row->Name() : "");
  ratio_ = allDamage > 0 ? InGameStage::Instance()->Board->GetCharacterDamage(characterType) / allDamage : 0;
  delay_ = delay;
  hasStarted_ = direct;
  SetText(0);
  slider->Initialize(
      0, 1, [this](float ratio) { SetText(ratio); }, [this] { SetText(ratio_); });
  if (!direct) return;
  slider->SetTarget(ratio_, true);
  SetText(ratio_);
}

void UIPopup_Item_DamageMeter_Item::SetIsBest(bool isBest) {
  slider->Owner().Get<Image>()->SetPicture(isBest ? "ui/gauge-gold" : "ui/gauge-experience");
}

void UIPopup_Item_DamageMeter_Item::Frame(float seconds) {
  if (hasStarted_ || (delay_ -= seconds) >= 0) return;
  hasStarted_ = true;
  slider->SetTarget(ratio_, false);
}

void UIPopup_Item_DamageMeter_Item::SetText(float ratio) {
  txt_DamageMeter->SetText("[" + Function::FormatNumber(ratio * 100) + "%]");
}
