/*
 * Compares a relic before and after its evolution and reveals the gained ability at the right
 * moment. OnEnter fills the popup but leaves the new ability out. EffectNewAbility adds it, called
 * either by the clip's event or by OnClick_Skip. Both share `evolvedRelicData_`, which is set
 * while the reveal is still due.
 */
#include "ui/screens/relics/relic_evolution_result.h"

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"

POPUP(UIPopup_Relicinfo_Evolve_Result)

void UIPopup_Relicinfo_Evolve_Result::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "EffectNewAbility") EffectNewAbility();
  });
}

void UIPopup_Relicinfo_Evolve_Result::OnEnter(int relicKey, std::vector<UserRelicInfo> relicsBeforeEvolution) {
  const UserRelicInfo* relic = UserDataManager::UserRelicData.GetUserRelicInfo(relicKey);
  // The first element is read below, so an empty list must end here.
  if (!relic || relicsBeforeEvolution.empty()) return Close();
  evolvedRelicData_ = &GetRelicData(*relic);
  ApplyTierSkins(Owner(), relic->Tier);
  // The owned relic has already evolved, so the old tier and level can come only from this copy.
  const UserRelicInfo& previousRelic = relicsBeforeEvolution[0];
  ApplyTierSkins(*go_PreviousTierBackground, previousRelic.Tier);
  txt_Title->SetText(evolvedRelicData_->Name());
  for (Image* picture : img_Relics)
    picture->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(evolvedRelicData_->RealID)));
  for (size_t i = 0; i < item_Relics.size(); ++i)
    ShowRelicInSlot(item_Relics[i], i < relicsBeforeEvolution.size() ? &relicsBeforeEvolution[i] : nullptr);
  img_Tier->SetPicture("icon/Tier_" + Name(relic->Tier));
  txt_NewLevel->SetText(std::to_string(relic->Lv));
  txt_DefaultAbilityTitle->SetText(evolvedRelicData_->DefaultAbilityTitle());
  txt_Now->SetText(GetDefaultAbilityText(GetRelicData(previousRelic), previousRelic.Lv));
  txt_Next->SetText(GetDefaultAbilityText(*evolvedRelicData_, relic->Lv));
  // Uses the old tier, so that the gained ability isn't given away before its reveal.
  ShowRelicAbilities(Abilities, relic->RealID, previousRelic.Tier);
}

void UIPopup_Relicinfo_Evolve_Result::EffectNewAbility() {
  const bool wasAlreadyShown = !evolvedRelicData_;
  if (wasAlreadyShown) return;
  // The rows are in the order of the tiers, so the new tier is the index of the gained ability's
  // row.
  UIAbilityRow& abilityRow = Abilities[size_t(evolvedRelicData_->Tier())];
  ShowRelicAbility(abilityRow, *evolvedRelicData_, AbilityState::New);
  abilityRow.Owner().Get<ClipPlayer>()->Play();
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  // Makes a second call return early, so sound and clip play once for each opening.
  evolvedRelicData_ = nullptr;
}

void UIPopup_Relicinfo_Evolve_Result::OnClick_Skip() {
  if (!Owner().Get<ClipPlayer>()->IsPlaying()) return;
  // Reveals the ability directly, so it doesn't depend on the clip still reaching its event. If
  // the event comes later, it does nothing.
  EffectNewAbility();
  SkipAnimations(Owner());
}
