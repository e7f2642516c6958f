/*
 * Shows the gold on a table until it is collected, and keeps the clip of a cooking tool at the
 * speed of the room. The tip holds a handle to its table and reads the amount from the saved data,
 * so Generate must set the table before Refresh. GetMoney pays out and ends in ReturnEffect, which
 * also resets the table's tip.
 */
#include "restaurant/room_effects.h"

#include "engine/view/clip.h"
#include "foundation/values/money.h"
#include "media/effect_manager.h"
#include "media/effect_texts.h"
#include "media/positions.h"
#include "media/sound_manager.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "restaurant/facility.h"
#include "restaurant/out_game_stage.h"

COMPONENT(Effect_Money_Tip)
COMPONENT(Effect_InteractObject)

void Effect_Money_Tip::Generate(FacilityObject& table) { table_ = table; }

void Effect_Money_Tip::Refresh() {
  const BigInteger gold = UserDataManager::UserRestaurantData.GetTableGold(table_->facilityNo);
  const std::string amountText = Function::MoneyFormatter::GetMoneyString(gold, CurrencyType::Gold);
  moneyText->SetText(amountText);
  // An amount of four letters has three extra ones; with a shift of 10 the group moves to x = -30.
  const float extraLetterCount = float(amountText.size()) - 1;
  if (amountGroup) amountGroup->SetPosition({-shiftPerLetter * extraLetterCount, amountGroup->Position().y});
}

void Effect_Money_Tip::GetMoney() {
  if (!table_) return;
  UserRestaurantData& restaurantData = UserDataManager::UserRestaurantData;
  // Read before the gold is collected, because the flying coins need the amount.
  const BigInteger gold = restaurantData.GetTableGold(table_->facilityNo);
  const Vec2 worldPosition = Owner().WorldPosition();
  EffectManager::Generate<Effect_Money>(EffectType::Resource_Money, worldPosition, gold);
  const std::vector<Camera*>& cameras = Camera::All(GetWorld());
  const Vec2 canvasPosition = cameras.empty() ? Vec2() : Function::WorldToUISpace(*cameras.front(), worldPosition);
  restaurantData.CollectTableGold(table_->facilityNo, canvasPosition);
  UserDataManager::AddClearTutorial(TutorialType::Tutorial_GetTip);
  SoundManager::ActiveSound(SoundType::OutGame_EarnTip);
  ReturnEffect();
}

void Effect_Money_Tip::ReturnEffect() {
  // The table is told before the base class takes the effect back.
  if (table_) table_->ResetTip();
  Effect::ReturnEffect();
}

void Effect_InteractObject::OnUpdate(float) {
  if (ClipPlayer* tool = Owner().Get<ClipPlayer>()) tool->speed = OutGameStage::Instance()->SpeedUp();
}
