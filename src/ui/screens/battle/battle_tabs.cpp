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

constexpr float tooltipDuration = 3;  // game seconds

// ---- items ----

void UIInGame_LeftTabController::OnEnter() {
  go_Revive_Tooltip->SetActive(false);
  berserkSeconds_ = -1;
  go_Fx_DamageBuff->SetActive(false);
  const bool hasItems =
      UserDataManager::IsClearTutorial(TutorialType::Tutorial_SpecialItem) && !Stage().IsResourceDungeon();
  for (const Widgets<Object>* buttonStates : {&go_Item_Revive, &go_Item_Recovery, &go_Item_DamageBuff})
    for (Object* buttonState : *buttonStates) buttonState->SetActive(false);
  if (hasItems) RefreshButton();
  for (const CurrencyType item : {InGameItem_Berserk, InGameItem_Revive, InGameItem_Heal})
    if (hasItems)
      activeSubscriptions_.push_back(UserResourceManager::OnRefreshResource(item).Listen([this] { RefreshButton(); }));
  activeSubscriptions_.push_back(
      Stage().Events.heroSpawned.Listen([this](CharacterType hero) { CreateActiveSkillButton(hero); }));
}

void UIInGame_LeftTabController::OnExit() {
  UIBattleController::OnExit();
  for (const auto& [hero, button] : activeSkillButtons_)
    if (button) button->Destroy();
  activeSkillButtons_.clear();
}

// The label shows how many of an item the player owns, and the icon is dimmed if he owns none. The button changes to
// its used-up version when this battle allows no more uses.
void UIInGame_LeftTabController::RefreshButton() {
  const InGameSkillController& skill = *Stage().Skill;
  const auto showItem = [](CurrencyType item, bool canUseMore, const Widgets<Object>& buttonStates,
                           const Widgets<Label>& counts) {
    buttonStates[0].SetActive(canUseMore);
    buttonStates[1].SetActive(!canUseMore);
    const BigInteger owned = UserDataManager::UserResourceData.GetCurrency(item);
    if (Image* icon = buttonStates[0].Find<Image>("Icon")) icon->tint.a = owned > 0 ? 255 : 115;
    for (Label* count : counts) count->SetText(owned >= 10 ? "9+" : owned.ToString());
  };
  showItem(InGameItem_Revive, skill.RemainReviveCount > 0, go_Item_Revive, txt_Item_Revive);
  showItem(InGameItem_Heal, skill.RemainHealCount > 0, go_Item_Recovery, txt_Item_Recovery);
  showItem(InGameItem_Berserk, skill.RemainDamageBuffCount > 0 || berserkSeconds_ >= 0, go_Item_DamageBuff,
           txt_Item_DamageBuff);
  if (berserkSeconds_ < 0) return;  // an active berserk item shows its time instead of the number of items
  if (Image* icon = go_Item_DamageBuff[0].Find<Image>("Icon")) icon->tint.a = 255;
  for (Label* count : txt_Item_DamageBuff) count->SetText(FormatText("{0}s", berserkSeconds_));
}

void UIInGame_LeftTabController::Frame(float seconds) {
  if (go_Revive_Tooltip->IsActive() && (reviveTooltipTime_ -= seconds) < 0) go_Revive_Tooltip->SetActive(false);
  const float secondsLeft = Stage().Time->BerserkTime;
  if (const int shownSeconds = secondsLeft > 0 ? int(secondsLeft) : -1;
      std::exchange(berserkSeconds_, shownSeconds) != shownSeconds) {
    go_Fx_DamageBuff->SetActive(shownSeconds >= 0);
    RefreshButton();
  }
}

// Reviving is offered when the wall is destroyed. Until then, the button only explains this.
void UIInGame_LeftTabController::OnClick_Revive() {
  if (Stage().Skill->RemainReviveCount < 1) return;
  go_Revive_Tooltip->SetActive(true);
  reviveTooltipTime_ = tooltipDuration;
}
void UIInGame_LeftTabController::OnClick_Recovery() {
  if (Stage().Skill->RequireUsableItem(InGameItem_Heal)) UIPopup_UseItem_Default::Open(InGameItem_Heal);
}
void UIInGame_LeftTabController::OnClick_DamageBuff() {
  if (Stage().Skill->RequireUsableItem(InGameItem_Berserk)) UIPopup_UseItem_Default::Open(InGameItem_Berserk);
}

// ---- active skills ----

void UIInGame_LeftTabController::CreateActiveSkillButton(CharacterType type) {
  if (activeSkillButtons_.contains(type) || !Table_Skill::Instance()->GetFinisher(type)) return;
  Object& button = CreateObject("layouts/pages/active-skill", *ActiveSkills);
  for (Image* icon : button.GetAllInTree<Image>(true))
    if (icon->Owner().Name() == "Icon")
      icon->SetPicture(SpriteManager::GetSkillSprite(std::to_string(int(type)) + "_Active"));
  button.Find<Button>("Enable_Skill")->argument = int(type);
  activeSkillButtons_[type] = &button;
}

void UIInGame_LeftTabController::OnClickActiveSkillButton(CharacterType type) {
  CharacterController* hero = Stage().Board->GetCharacterController(type);
  if (!hero) return;
  hero->Attack->GenerateActiveSkill();
  SetActiveSkillButtonState(type, false);
}

void UIInGame_LeftTabController::SetActiveSkillButtonState(CharacterType type, bool enable) {
  const auto button = activeSkillButtons_.find(type);
  if (button == activeSkillButtons_.end() || !button->second) return;
  button->second->Find("Enable_Skill")->SetActive(enable);
  button->second->Find("Disable_Skill")->SetActive(!enable);
}

// ---- pause, speed, auto-collect ----

void UIInGame_RightTabController::OnEnter() {
  Refresh();
  ListenTo(Stage().Delegate->TimeScaleInfoChange, [this](float speed, bool) {
    for (Label* label : txt_TimeScale) label->SetText(FormatText("X{0:F1}", speed));
  });
  txt_UnlockSpeed->SetText(
      FormatText(Translate("Desc_InGameSpeed_Condition"), GameConfigManager::Instance()->SpeedUp_OpenStageLevel));
  go_UnlockSpeed->SetActive(false);
}

void UIInGame_RightTabController::Refresh() {
  const GameConfigManager& config = *GameConfigManager::Instance();
  const StageType battle = Stage().Setup.stageType;
  using enum TutorialType;
  go_SpeedButton->SetActive(Contains(config.SpeedUpOpenStageTypeList, battle));
  const bool isAutoCollecting = UserDataManager::AutoCollect();
  go_AutoCollectButton_Enable->SetActive(isAutoCollecting);
  go_AutoCollectButton_Disable->SetActive(!isAutoCollecting);
  Stage().Collect->AutoCollect = isAutoCollecting && Stage().State == InGameState::Play;
  go_AutoCollectButton->SetActive(
      Session::Current().CurrentTutorial == Tutorial_AutoCollect ||
      (UserDataManager::IsClearTutorial(Tutorial_AutoCollect) && Contains(config.AutoCollectStageTypeList, battle)));
  go_PauseButton->SetActive(UserDataManager::IsClearTutorial(Tutorial_Restaurant_Welcome));
}

void UIInGame_RightTabController::Frame(float seconds) {
  if (go_UnlockSpeed->IsActive() && (unlockTooltipTime_ -= seconds) < 0) go_UnlockSpeed->SetActive(false);
}

void UIInGame_RightTabController::OnClick_Pause() { UIPopup_StagePause::Open(); }

void UIInGame_RightTabController::OnClick_TimeScale() {
  if (Stage().GetStageLevel() >= GameConfigManager::Instance()->SpeedUp_OpenStageLevel)
    return Stage().Time->ChangeTimeScale();
  go_UnlockSpeed->SetActive(true);
  unlockTooltipTime_ = tooltipDuration;
}

void UIInGame_RightTabController::OnClick_AutoCollect() {
  UserDataManager::SetAutoCollect(!UserDataManager::AutoCollect());
  Refresh();
}
