#include "restaurant/facility.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/view/clip.h"
#include "engine/view/particles.h"
#include "engine/world/overlap.h"
#include "engine/world/path.h"
#include "foundation/runtime/session.h"
#include "media/effect_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "restaurant/out_game_manager.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/room_effects.h"
#include "tables/restaurant.h"

COMPONENT(FacilityObject)

void FacilityObject::Initialize() {
  spots_ = Owner().GetAllInTree<InteractObject>(true);
  for (int no = 0; no < InteractObjectCount(); ++no) spots_[size_t(no)]->Facility = this, spots_[size_t(no)]->No = no;
  for (int seat = 1; Sprite* dish = Owner().Find<Sprite>(fmt::format("Dish{}", seat)); ++seat) dishes_.push_back(dish);
  for (int seat = 0; seat < int(dishes_.size()); ++seat) SetFood(seat, CurrencyType::None);
  if (facilityType == FacilityType::StaffWait || facilityType == FacilityType::Entrance)
    OutGameStage::Instance()->Interact.AddInteractObjects(*this);
  UpdateSprites();
}

void FacilityObject::Clear() {
  for (InteractObject* spot : spots_) spot->Clear();
  if (tip_) tip_->ReturnEffect();
}

void FacilityObject::Open() {
  if (State) return;
  State = true;
  UpdateLevel();
  OutGameStage::Instance()->Interact.AddInteractObjects(*this);
  if (facilityType == FacilityType::Table) AddTip();
}

void FacilityObject::Upgrade() {
  Open();
  UpdateLevel();
  OutGameStage::Instance()->Upgrade.UpgradeFacility(*this);
  if (ClipPlayer* built = Owner().Find<ClipPlayer>("Built")) built->Play();
  if (Particles* confetti = Owner().Find<Particles>("Confetti")) confetti->Play();
}

void FacilityObject::UpdateLevel() {
  Lv = UserDataManager::UserRestaurantData.GetOpenFacilityLevel(facilityType, facilityNo);
  UpdateSprites();
}

void FacilityObject::CheckArea(bool openArea) {
  OpenArea = openArea;
  UpdateSprites();
}

bool FacilityObject::HasUpgrade() const {
  const auto* next = Table_Restaurant::Instance()->GetFacilityData(facilityType, facilityNo, Lv + 1);
  return next && OpenArea && next->IsEnableUpgrade();
}

const std::string& FacilityObject::FacilitySprite() const {
  static const std::string noPicture;
  const Sprite* levelSprite = Owner().Find<Sprite>(fmt::format("Look{}", std::clamp(Lv, 1, 3)));
  return levelSprite ? levelSprite->picture : noPicture;
}

void FacilityObject::UpdateSprites() {
  const auto show = [this](std::string_view part, bool isShown) {
    if (Object* child = Owner().Find(part)) child->SetActive(isShown);
  };
  show("Before", !State && !OpenArea);
  show("Area", !State && OpenArea);
  show("Built", State);
  for (int level = 1; level <= 3; ++level) show(fmt::format("Look{}", level), level == std::clamp(Lv, 1, 3));
  show("Notice", HasUpgrade());
  for (const Ref<Object>& connected : connectedObjects)
    if (connected) connected->SetActive(State);
  if (Collider* touch = Owner().Get<Collider>()) touch->SetEnabled(State || OpenArea);
}

// ---- tables ----

Effect_Money_Tip* FacilityObject::Tip() const { return tip_.Get(); }

void FacilityObject::SetFood(int seat, CurrencyType food) {
  if (dishes_.empty()) return;
  Sprite& dish = *dishes_[seat < int(dishes_.size()) ? size_t(seat) : 0];
  dish.Owner().SetActive(food != CurrencyType::None);
  if (food != CurrencyType::None) dish.SetPicture(SpriteManager::GetSprite(food));
}

void FacilityObject::AddTip() {
  if (UserDataManager::UserRestaurantData.GetTableGold(facilityNo) <= 0) return;
  const bool isTutorialDone = UserDataManager::IsClearTutorial(TutorialType::Tutorial_GetTip);
  // During other tutorials, the player can't collect the gold, so it isn't shown yet.
  if (!isTutorialDone && Session::Current().CurrentTutorial != TutorialType::None) return;
  if (!tip_) {
    tip_ =
        EffectManager::Generate<Effect_Money_Tip>(EffectType::Resource_Money_Tip, Owner().WorldPosition() + tip, *this);
    const bool isOpening = !OutGameManager::IsInstance() || OutGameManager::Instance()->OpenSequence();
    if (Session::Current().IsInDiner() && !isOpening) Hooks::Get().CheckOnEnterOutGamePage(false);
  }
  if (tip_) tip_->Refresh();
}
