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

void UIStatChange::Show(float value, float next) {
  const auto text = [this](float number) { return Function::FormatNumber(number) + unit; };
  UIValueChange::Show(text(value), next != value ? text(next) : "");
  // From 100 on, the values are shown without decimals. Then the gain is the difference of the values as they are
  // shown.
  txt_Gain->SetText("+" + text(value < 100 ? next - value : std::floor(next) - std::floor(value)));
  txt_Gain->Owner().SetActive(next > value);
}

void HeroUpgradePopup::Initialize() {
  Listen(PlayerDataChanged(PlayerTopic::Heroes), [this] { isDirty_ = true; });
  if (ClipPlayer* player = Owner().Get<ClipPlayer>()) Listen(player->ended, [this] { ShowIdleState(); });
}

void HeroUpgradePopup::OnEnter(::CharacterType hero) {
  CharacterType = hero;
  if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero)) {
    ApplyTierSkins(Owner(), row->Tier);
    if (txt_Name) txt_Name->SetText(row->Name());
  }
  img_Hero->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
  ShowIdleState();
}

void HeroUpgradePopup::LateFrame(float) {
  if (isRevealPending_) {
    if (Owner().Get<ClipPlayer>()->GetClipTime() < resultTime) return;
    ShowResult();
  }
  if (isDirty_) Refresh();
  UpdateUpgradeButton();
}

// The button can be tapped even if the player can't pay. The tap then shakes the price, and may open an offer.
void HeroUpgradePopup::UpdateUpgradeButton() {
  const bool canPay = std::ranges::none_of(
      Owner().GetAllInTree<UICost>(), [](const UICost* cost) { return cost->Owner().IsActive() && !cost->IsEnough(); });
  SetAffordable(*go_EnableButton, canPay);
}

void HeroUpgradePopup::Refresh() {
  isDirty_ = false;
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!row) return;
  const HeroLevels levels = HeroLevels::GetPlayerHero(CharacterType);
  switch (upgrade) {
    case HeroUpgrade::Level: return ShowLevel(*row, levels);
    case HeroUpgrade::Awake: return ShowAwakening(*row, levels);
    case HeroUpgrade::Infusion: return ShowInfusion(*row, levels);
  }
}

void HeroUpgradePopup::ShowLevel(const CharacterData& row, const HeroLevels& levels) {
  const bool canUpgrade = !levels.IsMaxLevel();
  const int next = levels.level + canUpgrade;
  txt_Desc->SetKey(canUpgrade              ? "Desc_Level_Upgrade"
                   : levels.IsFullyAwake() ? "Desc_Level_Upgrade_Full_Awake"
                                           : "Desc_Level_Upgrade_Full");
  txt_PrevLevel->SetText(std::to_string(levels.level));
  level->Show(float(levels.level), float(next));
  power->Show(row.GetRating(levels.level), row.GetRating(next));
  support->Show(row.GetSupporting(levels.level), row.GetSupporting(next));
  txt_Cheer->SetText(MakeSupportText(row, levels.level));
  txt_Reached->SetText(FormatText(Translate("Label_LevelReached"), levels.level));
  go_LevelUp->SetActive(canUpgrade);
  const CharacterUpgradeData* levelUpgrade =
      Table_Character::Instance()->GetCharacterUpgradeData(row.Tier, levels.level);
  if (!canUpgrade || !levelUpgrade) return;
  if (levelUpgrade->IsFreeUpgrade(CharacterType)) {
    stones->Hide();
    return money->ShowFree();
  }
  stones->Show(Function::GetStoneType(row.Type), levelUpgrade->Currency_Stone);
  money->Show(levelUpgrade->CurrencyType, levelUpgrade->Currency_Money);
}

void HeroUpgradePopup::ShowAwakening(const CharacterData& row, const HeroLevels& levels) {
  const bool canUpgrade = !levels.IsFullyAwake();
  txt_Desc->SetKey(canUpgrade ? "Desc_Awake_Upgrade" : "Desc_Awake_UpgradeComplete");
  txt_PrevLevel->SetText(std::to_string(levels.awakening));
  txt_NextLevel->SetText(std::to_string(levels.awakening + 1));
  for (Object* object : go_NextLevel) object->SetActive(canUpgrade);
  ShowAwakeAbilities(abilities, levels, canUpgrade ? levels.awakening + 1 : 0);
  go_LevelUp->SetActive(canUpgrade);
  if (!canUpgrade) return;
  stones->ShowCards(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType),
                    Table_Character::Instance()->GetAwakeNeedCardCount(row.Tier, levels.awakening));
}

void HeroUpgradePopup::ShowInfusion(const CharacterData& row, const HeroLevels& levels) {
  const bool canUpgrade = levels.IsMaxLevel();
  const CharacterInfusionData* infusion = Table_Character::Instance()->GetCharacterInfusionData(row.Tier);
  const int cap = levels.GetMaxLevel();
  txt_Desc->SetKey(canUpgrade ? "Desc_HeroInfusion" : "Desc_Level_Infusion_Full");
  level->Show(float(cap), float(canUpgrade && infusion ? cap + infusion->AddLevel : cap));
  power->Show(row.GetRating(levels.level, levels.infusion), row.GetRating(levels.level, levels.infusion + canUpgrade));
  go_LevelUp->SetActive(canUpgrade);
  if (canUpgrade && infusion)
    stones->Show(Function::GetHeroPice(row.Tier), infusion->GetNeedStoneCount(levels.infusion));
}

void HeroUpgradePopup::OnClick_Upgrade() {
  const bool isDone = upgrade == HeroUpgrade::Level   ? UpgradeHero(CharacterType)
                      : upgrade == HeroUpgrade::Awake ? AwakenHero(CharacterType)
                                                      : InfuseHero(CharacterType);
  if (!isDone) {
    if (isRevealPending_) return;  // ignores more taps until the result of the last upgrade is visible
    Refresh();                     // shows the price of the next upgrade, in case the popup still shows the old one
    for (UICost* cost : Owner().GetAllInTree<UICost>()) cost->ShakeIfTooExpensive();
    return;
  }
  SetRewardPopupVisible(false);
  if (ClipPlayer* player = Owner().Get<ClipPlayer>()) player->Play();
  isRevealPending_ = resultTime > 0;
  if (!isRevealPending_) ShowResult();
}

void HeroUpgradePopup::ShowResult() {
  isRevealPending_ = false;
  figure_->Play("ui/hero#cheer");
  if (upgrade != HeroUpgrade::Awake) return;
  Refresh();
  const HeroLevels levels = HeroLevels::GetPlayerHero(CharacterType);
  if (UIAbilityRow* newRow = ShowAwakeAbilities(abilities, levels, levels.awakening))
    newRow->Owner().Get<ClipPlayer>()->Play();
}

// Skips the animation of an upgrade and shows its result.
void HeroUpgradePopup::OnClick_Skip() {
  const ClipPlayer* player = Owner().Get<ClipPlayer>();
  if (!player || !player->IsPlaying()) return;
  if (isRevealPending_)  // plays the sound that belongs to the skipped part
    SoundManager::ActiveSound(upgrade == HeroUpgrade::Awake ? SoundType::OutGame_TADA : SoundType::OutGame_Upgrade);
  SkipAnimations(Owner());
  ShowIdleState();
}

// Shows the hero between two upgrades. In the awakening popup, a hero that can still be awakened sleeps.
void HeroUpgradePopup::ShowIdleState() {
  isRevealPending_ = false;
  Refresh();
  const bool isAsleep = upgrade == HeroUpgrade::Awake && !HeroLevels::GetPlayerHero(CharacterType).IsFullyAwake();
  figure_->Play(isAsleep ? "ui/hero#sleep" : "ui/hero#idle 1");
  SetRewardPopupVisible(true);
}

// An upgrade may also open a reward popup. It stays hidden until the hero's animation has ended.
void HeroUpgradePopup::SetRewardPopupVisible(bool isVisible) {
  UIPopup_RewardReceived* popup = UIPopup_RewardReceived::Instance();
  if (!popup || popup->Owner().IsActive() == isVisible) return;
  popup->Owner().SetActive(isVisible);
  if (isVisible) popup->ActiveAnimation();
}
