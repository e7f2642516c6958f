/*
 * Turns the state of the running battle into a label, reward cells and damage gauges. The free
 * functions read the stage and the rewards collected in the resource data. A reward cell remembers
 * its type in SetCurrency, which therefore has to run before SetDouble. The damage meter measures
 * the heroes of the deck and gives each a row with its own delay. From then on the row works
 * alone: Frame counts the delay down and starts the gauge, whose callbacks write the percentage.
 */
#include "ui/screens/battle/earned.h"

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

std::string BattleNumber() {
  const BattleSetup& call = InGameStage::Instance()->Setup;
  if (call.stageType == StageType::Normal) return FormatText("{0}-{1}", call.chapterNo, call.stageNo);
  const char* key = call.stageType == StageType::Dungeon_InfinityTower ? "Desc_Floor" : "Desc_DungeonLevel";
  return FormatText(Translate(key), call.stageNo);
}

// ---- gains ----

// Of the profile: there is one of each, and its amount is its index.
static bool IsDecoration(CurrencyType type) {
  return type == CurrencyType::ProfileFrame || type == CurrencyType::ProfileNameEffect;
}

std::vector<UICurrencyItemData> GetBattleRewards() {
  const UserResourceData& resources = UserDataManager::UserResourceData;
  std::vector<CurrencyType> types = resources.InGameRewardListDictionary2.Keys();
  // Sorting by id keeps the cells in one order, however the dictionary lists its keys.
  std::sort(types.begin(), types.end());
  std::vector<UICurrencyItemData> earned;
  for (const CurrencyType type : types) {
    if (type == CurrencyType::CrystalJar) continue;  // fills unseen
    const auto& entries = resources.InGameRewardListDictionary2[type];
    // Rift stones and decorations get a cell per entry, because their entries are levels or
    // indices and not amounts: frames 3 and 5 must not become 8. Other types are totalled, and a
    // total of 0 gives no cell.
    if (type == CurrencyType::RiftStone)
      for (const BigInteger level : entries) earned.push_back({type, 1, level.ToString()});
    else if (IsDecoration(type))
      for (const BigInteger index : entries) earned.push_back({type, index});
    else if (const BigInteger sum = resources.GetInGameRewardCurrency(type); sum > 0)
      earned.push_back({type, sum});
  }
  return earned;
}

void UIPopup_GameResult_Item::SetCurrency(CurrencyType type, const BigInteger& value, const std::string& countText) {
  // The base goes first: the count below may reuse the text found in txt_Currency.
  UICurrency::SetCurrency(type, value, countText);
  type_ = type;
  go_2X->SetActive(false);
  if (IsDecoration(type)) return;
  if (Function::IsFood(type)) img_Currency->SetPicture(SpriteManager::GetRecipeSprite());
  const std::string count = Function::IsFood(type)         ? value.ToString()
                            : Function::IsIngredient(type) ? Function::GetIngredientString(value.ToInt())
                                                           : txt_Currency->text;
  txt_Currency->Owner().SetActive(true);
  // A cell with its own count text stands for one thing, so a rift stone of level 5 gets "x1".
  txt_Currency->SetText("x" + (countText.empty() ? count : "1"));
}

void UIPopup_GameResult_Item::SetDouble() {
  go_2X->SetActive(Function::IsIngredient(type_) || Function::IsStone(type_));
}

// ---- damage ----

void UIPopup_Item_DamageMeter::Set(bool direct) {
  const InGameCharacterController& board = *InGameStage::Instance()->Board;
  const float all = board.GetCharacterDamage();
  float most = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    most = std::max(most, board.GetCharacterDamage(hero));
  size_t row = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (hero != CharacterType::None && row < items.size()) {
      items[row].Owner().SetActive(true);
      // Empty deck slots use up no row and no delay. By default the third hero's gauge waits 0.8 +
      // 2 * 0.06 = 0.92 seconds.
      items[row].Set(hero, all, wait + delay * float(row), direct);
      items[row].SetBest(board.GetCharacterDamage(hero) >= most);
      ++row;
    }
  for (; row < items.size(); ++row) items[row].Owner().SetActive(false);
}

void UIPopup_Item_DamageMeter_Item::Set(CharacterType characterType, float allDamage, float delay, bool direct) {
  img_Character->SetPicture(SpriteManager::GetCharacterSprite(characterType, -2));
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(characterType);
  txt_CharacterName->SetText(row ? row->Name() : "");
  // Without any damage the share is 0 instead of a division by zero; 30 of 120 gives 0.25, shown
  // as 25 percent.
  share_ = allDamage > 0 ? InGameStage::Instance()->Board->GetCharacterDamage(characterType) / allDamage : 0;
  delay_ = delay;
  active_ = direct;
  SetText(0);
  slider->Initialize(
      0, 1, [this](float share) { SetText(share); }, [this] { SetText(share_); });
  if (!direct) return;
  slider->SetTarget(share_, true);
  SetText(share_);
}

void UIPopup_Item_DamageMeter_Item::SetBest(bool isBest) {
  slider->Owner().Get<Image>()->SetPicture(isBest ? "ui/gauge-gold" : "ui/gauge-experience");
}

void UIPopup_Item_DamageMeter_Item::Frame(float seconds) {
  // While active_ is set the delay is left alone, so the gauge starts just once per Set.
  if (active_ || (delay_ -= seconds) >= 0) return;
  active_ = true;
  slider->SetTarget(share_, false);
}

void UIPopup_Item_DamageMeter_Item::SetText(float share) {
  txt_DamageMeter->SetText("[" + Function::FormatNumber(share * 100) + "%]");
}
