/*
 * Shows the gold that lies on a table and pays it out. The amount stays in the restaurant data
 * under the table's number, and the effect holds only a handle to the table. Generate sets that
 * handle before Refresh and GetMoney read the amount.
 */
#include "restaurant/money_tip.h"

#include "foundation/money.h"
#include "foundation/positions.h"
#include "playerdata/resource_manager.h"
#include "playerdata/restaurant_data.h"
#include "playerdata/user_data_manager.h"
#include "restaurant/facility.h"
#include "services/effect_manager.h"
#include "services/effect_texts.h"
#include "services/sound_manager.h"

COMPONENT(Effect_Money_Tip)

void Effect_Money_Tip::Generate(FacilityObject& table) { table_ = table; }

void Effect_Money_Tip::Refresh() {
  const BigInteger gold = UserDataManager::UserRestaurantData.GetTableGold(table_->facilityNo);
  moneyText->SetText(Function::MoneyFormatter::GetMoneyString(gold, CurrencyType::Gold));
}

// The data grants it at once; what flies only shows it.
void Effect_Money_Tip::GetMoney() {
  if (!table_) return;
  UserRestaurantData& data = UserDataManager::UserRestaurantData;
  // Read before the collection below, because the flying effect needs the amount.
  const BigInteger gold = data.GetTableGold(table_->facilityNo);
  // With nothing to collect, the effect disappears without a sound and without completing the
  // tutorial.
  if (gold <= 0) return ReturnEffect();
  EffectManager::Generate<Effect_Money>(EffectType::Resource_Money, Owner().WorldPosition(), gold);
  data.CollectTableGold(table_->facilityNo);
  UserDataManager::AddClearTutorial(TutorialType::Tutorial_GetTip);
  SoundManager::ActiveSound(SoundType::OutGame_EarnTip);
  ReturnEffect();
}

void Effect_Money_Tip::ReturnEffect() {
  // The table must forget this effect, so that its next AddTip creates a new one instead of
  // refreshing a returned one.
  if (table_) table_->ResetTip();
  Effect::ReturnEffect();
}
