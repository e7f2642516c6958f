/*
 * Shows a hero's next level, awakening or infusion with its price, and celebrates each step that
 * the player buys. OnClick_Upgrade changes the player's data first; a change to the heroes marks
 * the popup as stale, and LateFrame redraws it. If secret is positive, LateFrame holds the redraw
 * back until the clip has reached that second, and then calls Reveal. The end of the clip or a
 * skip leads to Rest, which prepares the next step and brings back a reward popup that was hidden
 * for the celebration.
 */
#include "ui/screens/heroes/upgrade.h"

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
#include "playerdata/saving/player_changes.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/kit/rewards/show.h"
#include "ui/screens/heroes/hero_panel.h"
#include "ui/screens/rewards/reward_received.h"

COMPONENT(UIStatChange)
POPUP(UIPopup_HeroUpgrade_Level)
POPUP(UIPopup_HeroUpgrade_Awake)
POPUP(UIPopup_HeroUpgrade_Infusion)

void UIStatChange::Show(float now, float next) {
  // From 980.6 to 1040.2 the gain is 1040 - 980 = 60, which fits the whole numbers on both sides;
  // the plain difference would be 59.6. Equal values leave the second number empty and hide the
  // gain.
  const auto text = [this](float value) { return Function::FormatNumber(value) + unit; };
  UIChange::Show(text(now), next != now ? text(next) : "");
  // Large numbers are shown whole, and so is what lies between them.
  txt_Gain->SetText("+" + text(now < 100 ? next - now : std::floor(next) - std::floor(now)));
  txt_Gain->Owner().SetActive(next > now);
}

void HeroUpgradePopup::Initialize() {
  // Leaves the redraw to LateFrame, so several changes in one frame cost one redraw, and the
  // result doesn't show before the reveal.
  Listen(Changed(PlayerTopic::Heroes), [this] { isStale_ = true; });
  if (ClipPlayer* show = Owner().Get<ClipPlayer>()) Listen(show->ended, [this] { Rest(); });
}

void HeroUpgradePopup::OnEnter(::CharacterType hero) {
  // Set before Rest, because Refresh looks up the hero by it.
  CharacterType = hero;
  if (const CharacterData* row = Table_Character::Instance()->GetCharacterData(hero)) {
    SetTier(Owner(), row->Tier);
    if (txt_Name) txt_Name->SetText(row->Name());
  }
  img_Hero->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
  Rest();
}

void HeroUpgradePopup::LateFrame(float) {
  if (isSecret_) {
    // With a secret of 1.5, a frame at 1.4 returns here, and the first one at 1.5 or later reveals
    // the result. If the popup is still stale then, it is redrawn in the same frame.
    if (Owner().Get<ClipPlayer>()->Position() < secret) return;
    Reveal();
  }
  if (isStale_) Refresh();
  ShowIfPaid();
}

// Who can't pay may still tap: then the price answers, and an offer may come.
void HeroUpgradePopup::ShowIfPaid() {
  // Costs on inactive objects don't count, so a price left over on a hidden one can't make the
  // button look unaffordable.
  const bool isPaid = std::ranges::none_of(
      Owner().All<UICost>(), [](const UICost* cost) { return cost->Owner().IsActive() && !cost->IsEnough(); });
  ShowCanPay(*go_EnableButton, isPaid);
}

void HeroUpgradePopup::Refresh() {
  isStale_ = false;
  const CharacterData* row = Table_Character::Instance()->GetCharacterData(CharacterType);
  if (!row) return;
  const HeroLevels levels = HeroLevels::Of(CharacterType);
  switch (upgrade) {
    case HeroUpgrade::Level: return ShowLevel(*row, levels);
    case HeroUpgrade::Awake: return ShowAwakening(*row, levels);
    case HeroUpgrade::Infusion: return ShowInfusion(*row, levels);
  }
}

void HeroUpgradePopup::ShowLevel(const CharacterData& row, const HeroLevels& levels) {
  const bool canGrow = !levels.IsAtCap();
  // canGrow adds 1 or 0. At the cap, both sides are equal, and the stat rows show no growth.
  const int next = levels.level + canGrow;
  txt_Desc->SetKey(canGrow                 ? "Desc_Level_Upgrade"
                   : levels.IsFullyAwake() ? "Desc_Level_Upgrade_Full_Awake"
                                           : "Desc_Level_Upgrade_Full");
  txt_PrevLevel->SetText(std::to_string(levels.level));
  level->Show(float(levels.level), float(next));
  power->Show(row.GetRating(levels.level), row.GetRating(next));
  support->Show(row.GetSupporting(levels.level), row.GetSupporting(next));
  txt_Cheer->SetText(CheerText(row, levels.level));
  txt_Reached->SetText(FormatText(Translate("Label_LevelReached"), levels.level));
  go_LevelUp->SetActive(canGrow);
  const CharacterUpgradeData* price = Table_Character::Instance()->GetCharacterUpgradeData(row.Tier, levels.level);
  if (!canGrow || !price) return;
  if (price->IsFreeUpgrade(CharacterType)) {
    stones->Hide();
    return money->ShowFree();
  }
  stones->Show(Function::GetStoneType(row.Type), price->Currency_Stone);
  money->Show(price->CurrencyType, price->Currency_Money);
}

void HeroUpgradePopup::ShowAwakening(const CharacterData& row, const HeroLevels& levels) {
  const bool canGrow = !levels.IsFullyAwake();
  txt_Desc->SetKey(canGrow ? "Desc_Awake_Upgrade" : "Desc_Awake_UpgradeComplete");
  txt_PrevLevel->SetText(std::to_string(levels.awakening));
  txt_NextLevel->SetText(std::to_string(levels.awakening + 1));
  for (Object* next : go_NextLevel) next->SetActive(canGrow);
  // Asks for the awakening that comes next, or 0 if none is left.
  ShowAwakeAbilities(abilities, levels, canGrow ? levels.awakening + 1 : 0);
  go_LevelUp->SetActive(canGrow);
  if (!canGrow) return;
  stones->ShowCards(UserDataManager::UserHeroData.GetHeroCardCount(CharacterType),
                    Table_Character::Instance()->GetAwakeNeedCardCount(row.Tier, levels.awakening));
}

void HeroUpgradePopup::ShowInfusion(const CharacterData& row, const HeroLevels& levels) {
  // The reverse of ShowLevel: an infusion needs a hero at the cap. A cap of 50 with an AddLevel of
  // 10 shows 50 and 60; below the cap, both numbers are 50.
  const bool canGrow = levels.IsAtCap();
  const CharacterInfusionData* infusion = Table_Character::Instance()->GetCharacterInfusionData(row.Tier);
  const int cap = levels.Cap();
  txt_Desc->SetKey(canGrow ? "Desc_HeroInfusion" : "Desc_Level_Infusion_Full");
  level->Show(float(cap), float(canGrow && infusion ? cap + infusion->AddLevel : cap));
  power->Show(row.GetRating(levels.level, levels.infusion), row.GetRating(levels.level, levels.infusion + canGrow));
  go_LevelUp->SetActive(canGrow);
  if (canGrow && infusion) stones->Show(Function::GetHeroPice(row.Tier), infusion->GetNeedStoneCount(levels.infusion));
}

void HeroUpgradePopup::OnClick_Upgrade() {
  const bool isDone = upgrade == HeroUpgrade::Level   ? UpgradeHero(CharacterType)
                      : upgrade == HeroUpgrade::Awake ? AwakenHero(CharacterType)
                                                      : InfuseHero(CharacterType);
  if (!isDone) {
    if (isSecret_) return;  // who taps twice waits for the light, too
    Refresh();              // the price may still be that of the step before
    for (UICost* cost : Owner().All<UICost>()) cost->ShakeIfTooExpensive();
    return;
  }
  // Comes after the upgrade, because the upgrade itself may bring up the reward popup.
  SetRewardPopupVisible(false);
  if (ClipPlayer* show = Owner().Get<ClipPlayer>()) show->Play();
  isSecret_ = secret > 0;
  if (!isSecret_) Reveal();
}

void HeroUpgradePopup::Reveal() {
  isSecret_ = false;
  figure_->Play("ui/hero#cheer");
  if (upgrade != HeroUpgrade::Awake) return;
  // The order matters. Refresh shows the abilities for the next awakening and clears isStale_; the
  // call below then shows them for the one just reached. If isStale_ stayed set, LateFrame would
  // redraw and undo that.
  Refresh();
  const HeroLevels levels = HeroLevels::Of(CharacterType);
  if (UIAbilityRow* reached = ShowAwakeAbilities(abilities, levels, levels.awakening))
    reached->Owner().Get<ClipPlayer>()->Play();
}

// Who can't wait sees how it ends.
void HeroUpgradePopup::OnClick_Skip() {
  const ClipPlayer* show = Owner().Get<ClipPlayer>();
  if (!show || !show->IsPlaying()) return;
  if (isSecret_)  // its fanfare would be skipped, too
    SoundManager::ActiveSound(upgrade == HeroUpgrade::Awake ? SoundType::OutGame_TADA : SoundType::OutGame_Upgrade);
  SkipAnimations(Owner());
  Rest();
}

// Between two steps: who has something to awaken for still sleeps.
void HeroUpgradePopup::Rest() {
  // A skip can come before the reveal. If this stayed set, LateFrame would still celebrate a step
  // that is already over.
  isSecret_ = false;
  Refresh();
  const bool sleeps = upgrade == HeroUpgrade::Awake && !HeroLevels::Of(CharacterType).IsFullyAwake();
  figure_->Play(sleeps ? "ui/hero#sleep" : "ui/hero#idle 1");
  SetRewardPopupVisible(true);
}

// A step may bring something besides. The news of it wait until the hero was celebrated.
void HeroUpgradePopup::SetRewardPopupVisible(bool isShown) {
  UIPopup_RewardReceived* notice = UIPopup_RewardReceived::Instance();
  // Rest can run again without a new step, for example when a popup is opened, and the notice must
  // not replay its animation if it is already visible.
  if (!notice || notice->Owner().IsActive() == isShown) return;
  notice->Owner().SetActive(isShown);
  if (isShown) notice->ActiveAnimation();
}
