#include "ui/screens/relics/relic_evolution_result.h"

#include "engine/view/clip.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/kit/rewards/show.h"

POPUP(UIPopup_Relicinfo_Evolve_Result)

void UIPopup_Relicinfo_Evolve_Result::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->event, [this](const ClipEvent& event) {
    if (event.name == "EffectNewAbility") EffectNewAbility();
  });
}

void UIPopup_Relicinfo_Evolve_Result::OnEnter(int relicKey, std::vector<UserRelicInfo> used) {
  const UserRelicInfo* relic = UserDataManager::UserRelicData.GetUserRelicInfo(relicKey);
  if (!relic || used.empty()) return Close();
  row_ = &RelicRow(*relic);
  SetTier(Owner(), relic->Tier);
  SetTier(*go_Step1, used[0].Tier);
  txt_Title->SetText(row_->Name());
  for (Image* picture : img_Relics)
    picture->SetPicture(SpriteManager::GetRelicSprite("Relic_" + std::to_string(row_->RealID)));
  for (size_t i = 0; i < item_Relics.size(); ++i) ShowRelic(item_Relics[i], i < used.size() ? &used[i] : nullptr);
  img_Tier->SetPicture("icon/Tier_" + Name(relic->Tier));
  txt_NewLevel->SetText(std::to_string(relic->Lv));
  txt_Common->SetText(row_->DefaultAbilityTitle());
  txt_Now->SetText(RelicValue(RelicRow(used[0]), used[0].Lv));
  txt_Next->SetText(RelicValue(*row_, relic->Lv));
  ShowRelicAbilities(Abilities, relic->RealID, used[0].Tier);
}

void UIPopup_Relicinfo_Evolve_Result::EffectNewAbility() {
  if (!row_) return;
  UIAbilityRow& row = Abilities[size_t(row_->Tier())];
  ShowRelicAbility(row, *row_, AbilityState::New);
  row.Owner().Get<ClipPlayer>()->Play();
  SoundManager::ActiveSound(SoundType::OutGame_Upgrade);
  row_ = nullptr;
}

void UIPopup_Relicinfo_Evolve_Result::OnClick_Skip() {
  if (!Owner().Get<ClipPlayer>()->IsPlaying()) return;
  EffectNewAbility();
  SkipAnimations(Owner());
}
