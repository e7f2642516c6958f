/*
 * Runs the upgrade popups, where the field `upgrade` selects the values, the texts and the price.
 * A tap on the button performs the upgrade and starts the clip. The result follows at once or, if
 * resultTimeInClip is above 0, when OnLateUpdate sees that the clip has reached this time. Signals
 * about changed heroes set needsRefresh_, but the refresh waits while a result is pending, so that
 * the new values don't appear before their effect. The end of the clip, or a skip, leads to
 * ResetForNextUpgrade, which makes the popup ready for another upgrade.
 */
#include "ui/screens/heroes/hero_upgrade_popup.h"

#include <algorithm>
#include <cmath>

#include "engine/world/world.h"
#include "foundation/ids/currency_kinds.h"
#include "foundation/values/numbers.h"
#include "foundation/values/text_format.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"
#include "ui/screens/heroes/hero_panel.h"
#include "ui/screens/rewards/reward_received.h"

COMPONENT(UIStatChange)
POPUP(UIPopup_HeroUpgrade_Level)
POPUP(UIPopup_HeroUpgrade_Awake)
POPUP(UIPopup_HeroUpgrade_Infusion)

void UIStatChange::Show(float value, float nextValue) {
  const auto formatWithUnit = [this](float number) { return Function::FormatNumber(number) + unit; };
  // An empty second text means that there is no change to show.
  UIValueChange::Show(formatWithUnit(value), nextValue != value ? formatWithUnit(nextValue) : "");
  // Values of 100 or more are shown without decimals. Their gain is rounded too, so that the shown numbers add up.
  const bool hasDecimals = value < 100;
  // From 199.6 to 204.3 the gain is 204 - 199 = 5, although the exact difference is 4.7.
  const float gain = hasDecimals ? nextValue - value : std::floor(nextValue) - std::floor(value);
  txt_Gain->SetText("+" + formatWithUnit(gain));
  // Without growth the gain is hidden, so the player doesn't see "+0" or a plus sign before a
  // negative number.
  txt_Gain->Owner().SetActive(nextValue > value);
}

void HeroUpgradePopup::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] { needsRefresh_ = true; });
  // A clip that plays to its end resets the popup in the same way as a skip.
  if (ClipPlayer* clipPlayer = Owner().Get<ClipPlayer>()) Listen(clipPlayer->ended, [this] { ResetForNextUpgrade(); });
}

void HeroUpgradePopup::OnEnter(::CharacterType hero) {
  CharacterType = hero;
  if (const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(hero)) {
    ApplyTierSkins(Owner(), heroData->Tier);
    if (txt_Name) txt_Name->SetText(heroData->Name());
  }
  img_Hero->SetArt(SpriteManager::GetCharacterSprite(hero));
  // Needs CharacterType, so it can't run before the hero is stored.
  ResetForNextUpgrade();
}

void HeroUpgradePopup::OnLateUpdate(float) {
  // The early return leaves needsRefresh_ set, so the old values stay until the result is due, and
  // the refresh follows in that same frame. The clip is read without a check: a layout with a
  // resultTimeInClip above 0 must have a ClipPlayer.
  if (isResultPending_) {
    if (Owner().Get<ClipPlayer>()->GetClipTime() < resultTimeInClip) return;
    ShowUpgradeResult();
  }
  if (needsRefresh_) Refresh();
  // Runs even without a refresh, because the popup listens only for changes of heroes, while the
  // player's currencies may change too.
  DimUpgradeButtonIfTooExpensive();
}

// Shows on the button whether the player can pay for the upgrade.
void HeroUpgradePopup::DimUpgradeButtonIfTooExpensive() {
  // Hidden prices don't count, so a free level, which hides its stone price, isn't blocked by old
  // amounts. The search through the whole popup also covers layouts without a money price.
  const auto isTooExpensive = [](const UICost* cost) { return cost->Owner().IsActive() && !cost->IsAffordable(); };
  const bool canPay = std::ranges::none_of(Owner().GetAllInTree<UICost>(), isTooExpensive);
  SetAffordableStyle(*go_EnableButton, canPay);
}

void HeroUpgradePopup::Refresh() {
  needsRefresh_ = false;
  const CharacterData* heroData = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!heroData) return;
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(CharacterType);
  switch (upgrade) {
    case HeroUpgrade::Level: return ShowLevelUpgrade(*heroData, levels);
    case HeroUpgrade::Awake: return ShowAwakeningUpgrade(*heroData, levels);
    case HeroUpgrade::Infusion: return ShowInfusionUpgrade(*heroData, levels);
  }
}

void HeroUpgradePopup::ShowLevelUpgrade(const CharacterData& heroData, const HeroLevels& levels) {
  const bool canUpgrade = !levels.IsMaxLevel();
  // At the maximum level both levels are equal, so each UIStatChange below shows a single value
  // without a gain.
  const int nextLevel = canUpgrade ? levels.level + 1 : levels.level;
  txt_Desc->SetTranslationKey(canUpgrade              ? "Desc_Level_Upgrade"
                              : levels.IsFullyAwake() ? "Desc_Level_Upgrade_Full_Awake"
                                                      : "Desc_Level_Upgrade_Full");
  txt_PrevLevel->SetText(std::to_string(levels.level));
  levelChange_->Show(float(levels.level), float(nextLevel));
  powerChange_->Show(heroData.GetRating(levels.level), heroData.GetRating(nextLevel));
  supportChange_->Show(heroData.GetSupporting(levels.level), heroData.GetSupporting(nextLevel));
  txt_Cheer->SetText(MakeSupportText(heroData, levels.level));
  txt_Reached->SetText(FormatText(Translate("Label_LevelReached"), levels.level));
  // Must happen before the return below, so that this part also disappears at the maximum level,
  // where no price is set.
  go_LevelUp->SetActive(canUpgrade);
  const CharacterUpgradeData* levelUpgrade =
      Table_Character::Instance()->GetCharacterUpgradeData(heroData.Tier, levels.level);
  if (!canUpgrade || !levelUpgrade) return;
  if (levelUpgrade->IsFreeUpgrade(CharacterType)) {
    materialCost->Hide();
    return money->ShowFree();
  }
  materialCost->Show(Function::GetStoneType(heroData.Type), levelUpgrade->Currency_Stone);
  money->Show(levelUpgrade->CurrencyType, levelUpgrade->Currency_Money);
}

void HeroUpgradePopup::ShowAwakeningUpgrade(const CharacterData& heroData, const HeroLevels& levels) {
  const bool canUpgrade = !levels.IsFullyAwake();
  txt_Desc->SetTranslationKey(canUpgrade ? "Desc_Awake_Upgrade" : "Desc_Awake_UpgradeComplete");
  txt_PrevLevel->SetText(std::to_string(levels.awakening));
  txt_NextLevel->SetText(std::to_string(levels.awakening + 1));
  for (Object* object : go_NextLevel) object->SetActive(canUpgrade);
  constexpr int noNewAwakening = 0;
  // With awakening 2, number 3 is marked as new: the player sees in advance which ability the
  // upgrade would bring. A fully awake hero passes 0, which is also the default for no new
  // ability.
  const int newAwakeningNo = canUpgrade ? levels.awakening + 1 : noNewAwakening;
  ShowAwakeAbilitiesAndGetNewRow(abilities, levels, newAwakeningNo);
  go_LevelUp->SetActive(canUpgrade);
  if (!canUpgrade) return;
  // Takes the present awakening, so it returns the cards needed for the step to the next one.
  materialCost->ShowCards(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType),
                          Table_Character::Instance()->GetAwakeNeedCardCount(heroData.Tier, levels.awakening));
}

void HeroUpgradePopup::ShowInfusionUpgrade(const CharacterData& heroData, const HeroLevels& levels) {
  // An infusion raises the maximum level, so it's offered only to a hero who has reached the
  // present one.
  const bool canUpgrade = levels.IsMaxLevel();
  const CharacterInfusionData* infusion = Table_Character::Instance()->GetCharacterInfusionData(heroData.Tier);
  const int maxLevel = levels.GetMaxLevel();
  // With a maximum of 50 and an AddLevel of 10, the popup shows 50 and 60. Without an infusion row
  // in the table, both numbers stay 50.
  const int nextMaxLevel = canUpgrade && infusion ? maxLevel + infusion->AddLevel : maxLevel;
  const int nextInfusion = canUpgrade ? levels.infusion + 1 : levels.infusion;
  txt_Desc->SetTranslationKey(canUpgrade ? "Desc_HeroInfusion" : "Desc_Level_Infusion_Full");
  levelChange_->Show(float(maxLevel), float(nextMaxLevel));
  // Compares both ratings at the same level, so the gain comes from the infusion alone and not
  // from the levels that it makes possible.
  powerChange_->Show(heroData.GetRating(levels.level, levels.infusion), heroData.GetRating(levels.level, nextInfusion));
  go_LevelUp->SetActive(canUpgrade);
  if (canUpgrade && infusion)
    materialCost->Show(Function::GetHeroPice(heroData.Tier), infusion->GetNeedStoneCount(levels.infusion));
}

void HeroUpgradePopup::OnClick_Upgrade() {
  // Each function returns whether the upgrade took place. The code below plays the clip only after
  // a success and otherwise points at the price that is too high.
  const bool wasUpgraded = upgrade == HeroUpgrade::Level   ? UpgradeHero(CharacterType)
                           : upgrade == HeroUpgrade::Awake ? AwakenHero(CharacterType)
                                                           : InfuseHero(CharacterType);
  if (!wasUpgraded) {
    if (isResultPending_) return;  // the player can't see yet that the price has changed
    Refresh();                     // makes sure that the popup shows the price of the next upgrade
    for (UICost* cost : Owner().GetAllInTree<UICost>()) cost->ShakeIfTooExpensive();
    return;
  }
  SetUpgradeRewardPopupVisible(false);
  if (ClipPlayer* clipPlayer = Owner().Get<ClipPlayer>()) clipPlayer->Play();
  // With 0 the result appears immediately. With 1.5, OnLateUpdate waits until the clip has played
  // for 1.5 seconds.
  isResultPending_ = resultTimeInClip > 0;
  if (!isResultPending_) ShowUpgradeResult();
}

void HeroUpgradePopup::ShowUpgradeResult() {
  isResultPending_ = false;
  heroAnimation_->Play("ui/hero#cheer");
  // The other upgrades have no ability row to mark. Their new values come with the next refresh.
  if (upgrade != HeroUpgrade::Awake) return;
  // Refreshing here also clears needsRefresh_. Otherwise OnLateUpdate would refresh right after
  // this method and replace the marking of the row below.
  Refresh();
  const HeroLevels levels = HeroLevels::GetPlayerHeroLevels(CharacterType);
  // After a step from awakening 2 to 3, Refresh has marked ability 3 as open and ability 4 as new.
  // This call marks 3 as new instead and plays the clip of its row. An awakening without an
  // ability returns no row.
  if (UIAbilityRow* newRow = ShowAwakeAbilitiesAndGetNewRow(abilities, levels, levels.awakening))
    newRow->Owner().Get<ClipPlayer>()->Play();
}

// Ends the animation of an upgrade and shows the result.
void HeroUpgradePopup::OnClick_Skip() {
  const ClipPlayer* clipPlayer = Owner().Get<ClipPlayer>();
  if (!clipPlayer || !clipPlayer->IsPlaying()) return;
  if (isResultPending_)  // the skipped part of the clip would have played this sound
    SoundManager::ActiveSound(upgrade == HeroUpgrade::Awake ? SoundType::OutGame_TADA : SoundType::OutGame_Upgrade);
  SkipAnimations(Owner());
  ResetForNextUpgrade();
}

// Shows the hero and his current values, without an upgrade animation.
void HeroUpgradePopup::ResetForNextUpgrade() {
  // Refresh shows the result anyway, so OnLateUpdate must not present it a second time.
  isResultPending_ = false;
  Refresh();
  // The hero sleeps until his last awakening. In the popups for levels and infusions he just
  // stands idle.
  const bool isHeroAsleep =
      upgrade == HeroUpgrade::Awake && !HeroLevels::GetPlayerHeroLevels(CharacterType).IsFullyAwake();
  heroAnimation_->Play(isHeroAsleep ? "ui/hero#sleep" : "ui/hero#idle 1");
  SetUpgradeRewardPopupVisible(true);
}

// The reward popup is hidden during the animation of an upgrade.
void HeroUpgradePopup::SetUpgradeRewardPopupVisible(bool isVisible) {
  UIPopup_RewardReceived* rewardPopup = UIPopup_RewardReceived::Instance();
  // Does nothing if the state is already right. Otherwise each reset, including the one on entry,
  // would restart the animation of a reward popup that is already visible.
  if (!rewardPopup || rewardPopup->Owner().IsActive() == isVisible) return;
  rewardPopup->Owner().SetActive(isVisible);
  if (isVisible) rewardPopup->ActiveAnimation();
}
