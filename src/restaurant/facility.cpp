/*
 * Keeps the look and the state of one part of the restaurant in step with the saved data.
 * Initialize collects the spots and dishes, and the public calls then change State, Lv or OpenArea
 * and end in ApplyBuildState, which derives what is shown from these three fields. A built
 * facility hands its spots to the stage's Interact controller, where guests and cooks find them.
 * The gold on a table is read from the saved data, and the facility holds only a handle to the
 * effect that shows it.
 */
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
#include "playerdata/saving/game_callbacks.h"
#include "restaurant/out_game_manager.h"
#include "restaurant/out_game_stage.h"
#include "restaurant/room_effects.h"
#include "tables/restaurant.h"

COMPONENT(FacilityObject)

void FacilityObject::Initialize() {
  // Hidden children are included because parts of an unbuilt facility may be inactive at this
  // moment. The order of this list gives each spot the number that GetInteractObject expects.
  spots_ = Owner().GetAllInTree<InteractObject>(includeHidden);
  for (int no = 0; no < InteractObjectCount(); ++no) {
    InteractObject& spot = *spots_[size_t(no)];
    spot.Facility = this;
    spot.No = no;
  }
  // The names must run from Dish1 without a gap, since the first missing number ends the search.
  // Dish1 belongs to seat 0.
  for (int seat = 1; Sprite* dish = Owner().Find<Sprite>(fmt::format("Dish{}", seat)); ++seat)
    dishSprites_.push_back(dish);
  for (int seat = 0; seat < int(dishSprites_.size()); ++seat) SetFood(seat, CurrencyType::None);
  const bool isAlwaysBuilt = facilityType == FacilityType::StaffWait || facilityType == FacilityType::Entrance;
  if (isAlwaysBuilt) OutGameStage::Instance()->Interact.AddInteractObjects(*this);
  ApplyBuildState();
}

void FacilityObject::Clear() {
  for (InteractObject* spot : spots_) spot->Clear();
  // ReturnEffect calls ResetTip on this facility, so the handle is empty afterwards.
  if (tipEffect_) tipEffect_->ReturnEffect();
}

void FacilityObject::Open() {
  // A second call does nothing, so the spots are registered only once and Upgrade can call this
  // for new and built facilities alike.
  if (State) return;
  State = true;
  UpdateLevel();
  OutGameStage::Instance()->Interact.AddInteractObjects(*this);
  if (facilityType == FacilityType::Table) AddTip();
}

void FacilityObject::Upgrade() {
  Open();
  // Open returns at once for a facility that was already built, so the new level must be read
  // here.
  UpdateLevel();
  OutGameStage::Instance()->Upgrade.UpgradeFacility(*this);
  if (ClipPlayer* built = Owner().Find<ClipPlayer>("Built")) built->Play();
  if (Particles* confetti = Owner().Find<Particles>("Confetti")) confetti->Play();
}

void FacilityObject::UpdateLevel() {
  Lv = UserDataManager::UserRestaurantData.GetOpenFacilityLevel(facilityType, facilityNo);
  ApplyBuildState();
}

void FacilityObject::CheckArea(bool openArea) {
  OpenArea = openArea;
  ApplyBuildState();
}

bool FacilityObject::HasUpgrade() const {
  // At level 0 this asks for level 1, so the same test covers building and upgrading. Without data
  // for a next level the result is false.
  const auto* nextLevel = Table_Restaurant::Instance()->GetFacilityData(facilityType, facilityNo, Lv + 1);
  return nextLevel && OpenArea && nextLevel->IsEnableUpgrade();
}

const std::string& FacilityObject::FacilitySprite() const {
  static const std::string noPicture;
  const Sprite* levelSprite = Owner().Find<Sprite>(fmt::format("Look{}", std::clamp(Lv, 1, 3)));
  return levelSprite ? levelSprite->picture : noPicture;
}

void FacilityObject::ApplyBuildState() {
  const auto setChildShown = [this](std::string_view childName, bool isShown) {
    if (Object* child = Owner().Find(childName)) child->SetActive(isShown);
  };
  // Exactly one of "Before", "Area" and "Built" is shown: an unbuilt facility shows "Area" if
  // OpenArea is set and "Before" otherwise.
  const bool isBuilt = State, canBeBuilt = !State && OpenArea;
  setChildShown("Before", !isBuilt && !canBeBuilt);
  setChildShown("Area", canBeBuilt);
  setChildShown("Built", isBuilt);
  // Level 0 shows Look1, and a level above 3 keeps Look3.
  for (int level = 1; level <= 3; ++level) setChildShown(fmt::format("Look{}", level), level == std::clamp(Lv, 1, 3));
  setChildShown("Notice", HasUpgrade());
  for (const Ref<Object>& connectedObject : connectedObjects)
    if (connectedObject) connectedObject->SetActive(isBuilt);
  if (Collider* tapArea = Owner().Get<Collider>()) tapArea->SetEnabled(isBuilt || canBeBuilt);
}

// ---- tables ----

Effect_Money_Tip* FacilityObject::Tip() const { return tipEffect_.Get(); }

void FacilityObject::SetFood(int seat, CurrencyType food) {
  if (dishSprites_.empty()) return;
  // A seat number past the last dish uses the first dish, so a table with one dish can serve
  // several seats.
  Sprite& dish = *dishSprites_[seat < int(dishSprites_.size()) ? size_t(seat) : 0];
  const bool hasFood = food != CurrencyType::None;
  dish.Owner().SetActive(hasFood);
  if (hasFood) dish.SetPicture(SpriteManager::GetSprite(food));
}

void FacilityObject::AddTip() {
  const bool hasGold = UserDataManager::UserRestaurantData.GetTableGold(facilityNo) > 0;
  if (!hasGold) return;
  // The first gold on a table starts a tutorial, so this gold appears only when no other tutorial is running.
  const bool isTipTutorialDone = UserDataManager::IsClearTutorial(TutorialType::Tutorial_GetTip);
  const bool isTutorialRunning = Session::Current().CurrentTutorial != TutorialType::None;
  if (!isTipTutorialDone && isTutorialRunning) return;
  // An effect that already lies on the table is kept, and only its amount is refreshed below.
  if (!tipEffect_) {
    const Vec2 tipPosition = Owner().WorldPosition() + tipOffset;
    tipEffect_ = EffectManager::Generate<Effect_Money_Tip>(EffectType::Resource_Money_Tip, tipPosition, *this);
    const bool areEntryPopupsOpen = !OutGameManager::IsInstance() || OutGameManager::Instance()->OpenSequence();
    constexpr bool onStart = false;
    if (Session::Current().IsInRestaurant() && !areEntryPopupsOpen)
      GameCallbacks::Get().CheckOnEnterOutGamePage(onStart);
  }
  if (tipEffect_) tipEffect_->Refresh();
}
