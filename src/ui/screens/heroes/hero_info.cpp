/*
 * Shows one hero and the buttons for what the player can do with him. Signals about heroes, the
 * deck or resources only set a flag, and OnLateUpdate then refreshes once, however many signals
 * came in the frame. Refresh chooses the active buttons and lets ShowUpgradeCosts fill in the
 * prices and badges. All queries use the hero in CharacterType, so OnEnter stores it first. A step
 * to a neighbour in the deck runs OnEnter again in the same popup.
 */
#include "ui/screens/heroes/hero_info.h"

#include <algorithm>

#include "foundation/ids/currency_kinds.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_upgrade_popup.h"

POPUP(UIPopup_HeroInfo)
POPUP(UIPopup_HeroInfo_Default)

void UIPopup_HeroInfo::Initialize() {
  for (Signal<>* signal : {&PlayerDataChanged(PlayerTopic::Heroes), &PlayerDataChanged(PlayerTopic::Deck),
                           &UserResourceManager::OnRefreshResource(CurrencyType::None)})
    Listen(*signal, [this] { needsRefresh_ = true; });
}

void UIPopup_HeroInfo::OnEnter(::CharacterType hero, bool hasButtonsToOtherHeroes) {
  CharacterType = hero;
  go_Button_Prev->SetActive(hasButtonsToOtherHeroes);
  go_Button_Next->SetActive(hasButtonsToOtherHeroes);
  heroPanel_->Set(HeroLevels::GetPlayerHeroLevels(hero));
  Refresh();
}

void UIPopup_HeroInfo::OnLateUpdate(float) {
  if (!needsRefresh_) return;
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(CharacterType);
  // Leaves out SetMiddle, so that the skill that the player has selected stays selected after an
  // upgrade.
  heroPanel_->SetTop(levels);
  heroPanel_->SetBot(levels);
  Refresh();
}

void UIPopup_HeroInfo::Refresh() {
  needsRefresh_ = false;
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(CharacterType);
  const bool isMaxLevel = levels.IsMaxLevel(), isFullyAwake = levels.IsFullyAwake();
  // Level 0 stands for a hero that the player doesn't own.
  go_Bottom->SetActive(levels.level > 0);
  go_Equip->SetActive(!UserDataManager::UserHeroData.IsEquip(CharacterType));
  go_Upgrade->SetActive(!isMaxLevel);
  go_Awake->SetActive(!isFullyAwake);
  // Infusion comes last: a hero at the maximum level with awakenings left gets the awakening
  // button, but not this one.
  go_Infusion->SetActive(isMaxLevel && isFullyAwake);
  const bool hasButton =
      go_Equip->IsActive() || go_Upgrade->IsActive() || go_Awake->IsActive() || go_Infusion->IsActive();
  go_MaxLevel->SetActive(!hasButton);
  ShowUpgradeCosts(levels);
}

// Shows the price of the next awakening, level or infusion. A badge on a button means that the player can pay.
//
// Doesn't hide all costs first to show the needed costs again: hiding a cost, even for a moment, would cancel the
// player's tap on it.
void UIPopup_HeroInfo::ShowUpgradeCosts(const HeroLevels& levels) {
  const Table_Character& table = *Table_Character::Instance();
  const CharacterData* heroData = levels.level > 0 ? table.GetCharacterData(CharacterType) : nullptr;
  if (!heroData) return;  // the player doesn't own the hero, so go_Bottom hides all costs
  if (levels.IsFullyAwake())
    go_Card->Hide();
  else
    go_Card->ShowCards(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType),
                       table.GetAwakeNeedCardCount(heroData->Tier, levels.awakening));
  // Must follow ShowCards, which sets the amounts that IsAffordable compares. A fully awake hero
  // has no card price, so his badge is off regardless of the amounts.
  go_Noti_Awake->SetActive(!levels.IsFullyAwake() && go_Card->IsAffordable());

  // The row of the present level holds the price of the step to the next one.
  const CharacterUpgradeData* levelUpgrade = table.GetCharacterUpgradeData(heroData->Tier, levels.level);
  const CharacterInfusionData* infusion = table.GetCharacterInfusionData(heroData->Tier);
  constexpr size_t forLevel = 0, forInfusion = 1;
  // At the maximum level this is the infusion price, which stays hidden until the hero is fully
  // awake too.
  UICost& stones = go_Stone[levels.IsMaxLevel() ? forInfusion : forLevel];
  if (!levels.IsMaxLevel() && levelUpgrade) {
    stones.Show(Function::GetStoneType(heroData->Type), levelUpgrade->Currency_Stone);
    go_Currency->Show(levelUpgrade->CurrencyType, levelUpgrade->Currency_Money);
  } else {
    go_Currency->Hide();
    if (levels.IsMaxLevel() && levels.IsFullyAwake() && infusion)
      stones.Show(Function::GetHeroPice(heroData->Tier), infusion->GetNeedStoneCount(levels.infusion));
    else
      stones.Hide();
  }
  // Has to run after each price was shown or hidden, because the list is visible only while it
  // contains a visible price.
  go_IngdList->SetActive(go_Card->Owner().IsActive() || stones.Owner().IsActive() || go_Currency->Owner().IsActive());
  // A hidden price counts as payable. An infusion costs no money, so its badge depends on the
  // stones alone.
  const auto canPay = [](const UICost& cost) {
    const bool isNeeded = cost.Owner().IsActive();
    return !isNeeded || cost.IsAffordable();
  };
  for (Object* badge : go_Noti_Upgrade) badge->SetActive(canPay(stones) && canPay(*go_Currency));
}

// Does nothing for a hero at level 0, since he can't be upgraded or put into the deck.
template <class Popup>
static void OpenIfOwned(CharacterType hero) {
  if (HeroLevels::GetPlayerHeroLevels(hero).level > 0) Popup::Open(hero);
}
void UIPopup_HeroInfo::OnClick_Equip() { OpenIfOwned<UIPopup_HeroChange>(CharacterType); }
void UIPopup_HeroInfo::OnClick_Upgrade() { OpenIfOwned<UIPopup_HeroUpgrade_Level>(CharacterType); }
void UIPopup_HeroInfo::OnClick_Awake() { OpenIfOwned<UIPopup_HeroUpgrade_Awake>(CharacterType); }
void UIPopup_HeroInfo::OnClick_Infusion() { OpenIfOwned<UIPopup_HeroUpgrade_Infusion>(CharacterType); }

void UIPopup_HeroInfo::OnClick_Step(int direction) {
  const UserHeroData& heroes = UserDataManager::UserHeroData;
  std::vector<::CharacterType> deckHeroes;
  for (int slotNo = 1; slotNo <= int(heroes.GetDeck().size()); ++slotNo)
    deckHeroes.push_back(heroes.GetDeck(heroes.CurrentDeckNo, slotNo));
  // Without the empty slots, a step goes straight to the next hero, even across a gap in the deck.
  std::erase(deckHeroes, ::CharacterType::None);
  const int heroCount = int(deckHeroes.size());
  const int shownHeroIndex = int(std::ranges::find(deckHeroes, CharacterType) - deckHeroes.begin());
  if (shownHeroIndex == heroCount) return;  // the deck doesn't contain the shown hero any more
  // Wraps around at both ends. With 5 heroes, a step back from index 0 gives (0 - 1 + 5) % 5 = 4,
  // and a step forward from 4 gives (4 + 1 + 5) % 5 = 0. The added heroCount keeps the dividend
  // from being negative. The count isn't 0 here, because an empty deck has already returned above.
  const int nextHeroIndex = (shownHeroIndex + direction + heroCount) % heroCount;
  constexpr bool hasButtonsToOtherHeroes = true;
  OnEnter(deckHeroes[size_t(nextHeroIndex)], hasButtonsToOtherHeroes);
}
