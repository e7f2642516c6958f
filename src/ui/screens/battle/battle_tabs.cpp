/*
 * Runs the buttons beside the battle. OnEnter sets up the widgets and listens to the battle, and
 * OnUpdate counts the tooltips down and follows the berserk clock. On the left, a change in the
 * owned items or in the shown berserk seconds leads to RefreshButton, and a spawned hero with an
 * active skill gets a button that is kept until OnExit. On the right, Refresh derives the visible
 * buttons and the collector's state from the player's settings, the tutorials and the type of
 * battle.
 */
#include "ui/screens/battle/battle_tabs.h"

#include <algorithm>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/player_skills.h"
#include "battle/stage/clock.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "foundation/values/lists.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/skill.h"
#include "ui/screens/battle/stage_pause.h"
#include "ui/screens/battle/use_item.h"

COMPONENT(UIInGame_LeftTabController)
COMPONENT(UIInGame_RightTabController)

using enum CurrencyType;

constexpr float tooltipSeconds = 3;  // game seconds

// ---- items ----

void UIInGame_LeftTabController::OnEnter() {
  go_Revive_Tooltip->SetActive(false);
  // Reset before RefreshButton runs below, because that method reads this value. If the effect is
  // already running, the next OnUpdate notices the difference and shows it.
  shownBerserkSeconds_ = noBerserkSeconds;
  go_Fx_DamageBuff->SetActive(false);
  const bool areItemsAvailable =
      UserDataManager::IsClearTutorial(TutorialType::Tutorial_SpecialItem) && !Stage().IsResourceDungeon();
  for (const Widgets<Object>* buttonStates : {&go_Item_Revive, &go_Item_Recovery, &go_Item_DamageBuff})
    for (Object* buttonState : *buttonStates) buttonState->SetActive(false);
  if (areItemsAvailable) RefreshButton();
  for (const CurrencyType item : {InGameItem_Berserk, InGameItem_Revive, InGameItem_Heal})
    if (areItemsAvailable)
      activeSubscriptions_.push_back(UserResourceManager::OnRefreshResource(item).Listen([this] { RefreshButton(); }));
  activeSubscriptions_.push_back(
      Stage().Events.heroSpawned.Listen([this](CharacterType hero) { CreateActiveSkillButton(hero); }));
}

void UIInGame_LeftTabController::OnExit() {
  // The subscriptions go first, so that no spawn event can add a button while the buttons are
  // being removed.
  UIBattleController::OnExit();
  // These buttons were created during the battle and aren't part of the layout, so they have to be
  // destroyed here. Otherwise the next OnEnter would start with old ones.
  for (const auto& [hero, button] : activeSkillButtons_)
    if (button) button->Destroy();
  activeSkillButtons_.clear();
}

// Updates the item buttons. Each button shows how many items of its type the player owns.
void UIInGame_LeftTabController::RefreshButton() {
  const InGameSkillController& skill = *Stage().Skill;
  static constexpr size_t usable = 0, usedUp = 1;  // the two versions of a button
  static constexpr uint8_t opaque = 255, dimmed = 115;
  const auto showItemButton = [](CurrencyType item, bool canUseMore, const Widgets<Object>& buttonStates,
                                 const Widgets<Label>& countLabels) {
    // The version depends on the uses left in this battle, not on the number of owned items. With
    // uses left but no items, the usable version stays and its icon is dimmed.
    buttonStates[usable].SetActive(canUseMore);
    buttonStates[usedUp].SetActive(!canUseMore);
    const BigInteger owned = UserDataManager::UserResourceData.GetCurrency(item);
    if (Image* icon = buttonStates[usable].Find<Image>("Icon")) icon->tint.a = owned > 0 ? opaque : dimmed;
    for (Label* countLabel : countLabels) countLabel->SetText(owned >= 10 ? "9+" : owned.ToString());
  };
  showItemButton(InGameItem_Revive, skill.RemainReviveCount > 0, go_Item_Revive, txt_Item_Revive);
  showItemButton(InGameItem_Heal, skill.RemainHealCount > 0, go_Item_Recovery, txt_Item_Recovery);
  const bool isBerserk = shownBerserkSeconds_ != noBerserkSeconds;
  // Berserk counts as usable even after the last use, because the running effect shows its
  // countdown on the usable version.
  showItemButton(InGameItem_Berserk, skill.RemainDamageBuffCount > 0 || isBerserk, go_Item_DamageBuff,
                 txt_Item_DamageBuff);
  if (!isBerserk) return;
  // While the heroes are berserk, the button shows the remaining time instead of the number of items.
  if (Image* icon = go_Item_DamageBuff[usable].Find<Image>("Icon")) icon->tint.a = opaque;
  for (Label* label : txt_Item_DamageBuff) label->SetText(FormatText("{0}s", shownBerserkSeconds_));
}

void UIInGame_LeftTabController::OnUpdate(float seconds) {
  if (go_Revive_Tooltip->IsActive()) {
    reviveTooltipSecondsLeft_ -= seconds;
    if (reviveTooltipSecondsLeft_ < 0) go_Revive_Tooltip->SetActive(false);
  }
  const float secondsLeft = Stage().Time->BerserkTime;
  // The seconds are cut to whole numbers: 4.7 becomes 4, and the last part of a second shows 0.
  // That is why "no effect" is -1 and not 0. The buttons are refreshed when this whole number
  // changes, not in each frame.
  const int secondsToShow = secondsLeft > 0 ? int(secondsLeft) : noBerserkSeconds;
  if (secondsToShow == shownBerserkSeconds_) return;
  shownBerserkSeconds_ = secondsToShow;
  go_Fx_DamageBuff->SetActive(secondsToShow != noBerserkSeconds);
  RefreshButton();
}

// Only explains the revive item. The player can use this item in the popup that opens when the wall is destroyed.
void UIInGame_LeftTabController::OnClick_Revive() {
  if (Stage().Skill->RemainReviveCount < 1) return;
  go_Revive_Tooltip->SetActive(true);
  reviveTooltipSecondsLeft_ = tooltipSeconds;
}
void UIInGame_LeftTabController::OnClick_Recovery() {
  if (Stage().Skill->CanUseItemOrShowReason(InGameItem_Heal)) UIPopup_UseItem_Default::Open(InGameItem_Heal);
}
void UIInGame_LeftTabController::OnClick_DamageBuff() {
  if (Stage().Skill->CanUseItemOrShowReason(InGameItem_Berserk)) UIPopup_UseItem_Default::Open(InGameItem_Berserk);
}

// ---- active skills ----

void UIInGame_LeftTabController::CreateActiveSkillButton(CharacterType hero) {
  const bool hasActiveSkill = Table_Skill::Instance()->GetActiveSkill(hero);
  // If the event comes again for the same hero, the existing button stays.
  if (!hasActiveSkill || activeSkillButtons_.contains(hero)) return;
  Object& button = CreateObject("layouts/pages/active-skill", *ActiveSkills);
  // Hidden objects are included, so that the icon in a version that isn't shown now also gets its
  // picture.
  for (Image* icon : button.GetAllInTree<Image>(includeHidden))
    if (icon->Owner().Name() == "Icon")
      icon->SetPicture(SpriteManager::GetSkillSprite(std::to_string(int(hero)) + "_Active"));
  button.Find<Button>("Enable_Skill")->argument = int(hero);
  activeSkillButtons_[hero] = &button;
}

void UIInGame_LeftTabController::OnClickActiveSkillButton(CharacterType hero) {
  CharacterController* heroOnBoard = Stage().Board->GetCharacterController(hero);
  if (!heroOnBoard) return;
  heroOnBoard->Attack->GenerateActiveSkill();
  constexpr bool isReady = false;
  SetActiveSkillButtonState(hero, isReady);
}

void UIInGame_LeftTabController::SetActiveSkillButtonState(CharacterType hero, bool isReady) {
  const auto heroAndButton = activeSkillButtons_.find(hero);
  // A hero without an active skill has no button, so callers needn't check this first.
  if (heroAndButton == activeSkillButtons_.end() || !heroAndButton->second) return;
  const Object& button = *heroAndButton->second;
  button.Find("Enable_Skill")->SetActive(isReady);
  button.Find("Disable_Skill")->SetActive(!isReady);
}

// ---- pause, speed, auto-collect ----

void UIInGame_RightTabController::OnEnter() {
  Refresh();
  // ListenTo also calls the handler at once, so the labels are right from the start. A speed of
  // 1.5 shows as "X1.5".
  ListenTo(Stage().Delegate->TimeScaleInfoChange, [this](float speed, bool) {
    for (Label* label : txt_TimeScale) label->SetText(FormatText("X{0:F1}", speed));
  });
  txt_UnlockSpeed->SetText(
      FormatText(Translate("Desc_InGameSpeed_Condition"), GameConfigManager::Instance()->SpeedUp_OpenStageLevel));
  go_UnlockSpeed->SetActive(false);
}

void UIInGame_RightTabController::Refresh() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const StageType battleType = Stage().Setup.stageType;
  using enum TutorialType;
  go_SpeedButton->SetActive(Contains(config.SpeedUpOpenStageTypeList, battleType));
  const bool isAutoCollecting = UserDataManager::AutoCollect();
  go_AutoCollectButton_Enable->SetActive(isAutoCollecting);
  go_AutoCollectButton_Disable->SetActive(!isAutoCollecting);
  // The collector is turned on only if the setting is on and the battle is in Play at this moment.
  // A call in another state turns it off without changing the setting, and Refresh has to run
  // again in Play to turn it on.
  Stage().DropCollector->AutoCollect = isAutoCollecting && Stage().State == InGameState::Play;
  const bool isTutorialRunning = Session::Current().CurrentTutorial == Tutorial_AutoCollect;
  const bool isTutorialDone = UserDataManager::IsClearTutorial(Tutorial_AutoCollect);
  const bool canAutoCollect = isTutorialDone && Contains(config.AutoCollectStageTypeList, battleType);
  // While the tutorial runs, the button shows in any type of battle, even though the tutorial
  // isn't done yet.
  go_AutoCollectButton->SetActive(isTutorialRunning || canAutoCollect);
  go_PauseButton->SetActive(UserDataManager::IsClearTutorial(Tutorial_Restaurant_Welcome));
}

void UIInGame_RightTabController::OnUpdate(float seconds) {
  if (!go_UnlockSpeed->IsActive()) return;
  unlockTooltipSecondsLeft_ -= seconds;
  if (unlockTooltipSecondsLeft_ < 0) go_UnlockSpeed->SetActive(false);
}

void UIInGame_RightTabController::OnClick_Pause() { UIPopup_StagePause::Open(); }

void UIInGame_RightTabController::OnClick_TimeScale() {
  // Reaching the required level is enough: if it is 20, level 20 can change the speed and level 19
  // gets the tooltip.
  const bool isSpeedUnlocked = Stage().GetStageLevel() >= GameConfigManager::Instance()->SpeedUp_OpenStageLevel;
  if (isSpeedUnlocked) return Stage().Time->ChangeTimeScale();
  go_UnlockSpeed->SetActive(true);
  unlockTooltipSecondsLeft_ = tooltipSeconds;
}

void UIInGame_RightTabController::OnClick_AutoCollect() {
  // The setting is changed first because Refresh reads it.
  UserDataManager::SetAutoCollect(!UserDataManager::AutoCollect());
  Refresh();
}
