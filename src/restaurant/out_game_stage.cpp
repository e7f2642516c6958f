#include "restaurant/out_game_stage.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/world/overlap.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/game_random.h"
#include "foundation/values/text_format.h"
#include "media/input_manager.h"
#include "media/positions.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "restaurant/customer.h"
#include "restaurant/room_effects.h"
#include "restaurant/staff.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/restaurant.h"

COMPONENT(OutGameStage)

void OutGameStage::Begin(int restaurantNo) {
  RestaurantNo = restaurantNo;
  Ingredient.UpdateSoldOut();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] { Ingredient.UpdateSoldOut(); });
  Listen(PlayerDataChanged(PlayerTopic::Deck), [this] { Staff.SwapStaff(); });
  Listen(PlayerDataChanged(PlayerTopic::Food), [this] { Customer.GenerateCustomer(); });
  Facility.Initialize(*this);
  Customer.Initialize(*this);
  Staff.Initialize(*this);
  LogMissingParts();
  speechDelay_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
  if (InputManager::IsInstance())
    tapSubscription_ = InputManager::Instance()->AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) {
      if (!Camera::All(GetWorld()).empty()) Tap(Camera::All(GetWorld()).front()->ScreenToWorld(pixel));
    });
  OpenRestaurant(false);
}

// Logs which parts are missing in the room. Without them, the restaurant has fewer guests or cooks, but still works.
void OutGameStage::LogMissingParts() const {
  for (const FacilityType type :
       {FacilityType::Entrance, FacilityType::StaffWait, FacilityType::Table, FacilityType::FirePit})
    if (std::ranges::none_of(Facility.FacilityObjects(), [type](const FacilityObject* facility) {
          return facility->facilityType == type && facility->InteractObjectCount() > 0;
        }))
      LogError("Restaurant {} has no facility of the type {}", RestaurantNo, Name(type));
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList())
    if (UserDataManager::UserResourceData.GetCurrency(food) > 0 && Table_Food::Instance()->GetFoodPriceData(food) <= 0)
      LogError("The dish {} has no price, so guests don't pay for it", Name(food));
}

void OutGameStage::OpenRestaurant(bool newOpen) {
  if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) return;
  Staff.OpenRestaurant(Customer.OpenRestaurant(newOpen));
}

void OutGameStage::Clear() {
  tapSubscription_.End();
  Facility.Clear();
  Customer.Clear();
  Staff.Clear();
  Ingredient.Clear();
}

void OutGameStage::SendSales(CurrencyType food, int count, const BigInteger& gold) const {
  const TableFoodData* row = Table_Food::Instance()->GetFoodData(food);
  if (row) QuestManager::SendUserEventAction(UserEventType::SellDish, count, row->Chapter);
  QuestManager::SendUserEventAction(UserEventType::FoodRevenue, gold);
  QuestManager::SendUserEventAction(UserEventType::RestaurantRevenue, gold);
}

void OutGameStage::Frame(float seconds) {
  const bool isFast = UserDataManager::UserRestaurantData.IsRestaurantSpeedUp();
  speedUp_ = isFast ? GameConfigManager::Instance()->RestaurantSpeedUp : 1;
  Customer.Update();
  Staff.Update();
  if ((speechDelay_ -= seconds) < 0) {
    speechDelay_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
    SetSpeech();
  }
  if ((unsavedPlayTime_ += seconds) <= 1) return;
  for (FacilityObject* table : Facility.GetOpenFacilityObject(FacilityType::Table))
    if (!table->Tip()) table->AddTip();  // gold that wasn't shown during a tutorial
  UserDataManager::UserRestaurantData.AddRestaurantTime(isFast ? unsavedPlayTime_ * 2 : unsavedPlayTime_);
  unsavedPlayTime_ = 0;
}

void OutGameStage::SetSpeech() {
  constexpr int minReportedSales = 30;
  NPCController* cook = Staff.GetRandomStaff();
  const bool isRoomVisible = OpenPopupCount() == 0;
  if (const int soldDishes = isRoomVisible ? std::exchange(OfflineSales, 0) : 0; cook && soldDishes >= minReportedSales)
    return cook->Say(FormatText(Translate("Speech_SoldAway"), soldDishes));
  const int speakerIndex = GetRandom().Int(0, Staff.StaffCount() + Customer.CustomerCount());
  NPCController* npc = speakerIndex < Staff.StaffCount() ? static_cast<NPCController*>(Staff.GetRandomStaff())
                                                         : static_cast<NPCController*>(Customer.GetRandomCustomer());
  if (npc) npc->SetSpeech(false, SpeechType::None);
}

// ---- camera ----

void OutGameStage::FitCamera(float top, float bottom) {
  Camera* camera = Owner().Find<Camera>("Camera");
  if (!camera) return;
  Object& cameraObject = camera->Owner();
  if (cameraHeight_ == 0) cameraHeight_ = camera->halfHeight, cameraY_ = cameraObject.Position().y;
  camera->halfHeight = cameraHeight_;
  cameraObject.SetPosition({cameraObject.Position().x, cameraY_});
  // Shifts the visible area by as much as the menus cover. It never gets smaller than in the template, so that the
  // whole width of the room is visible.
  const float upper = 2 * visibleRange.y - Function::UIToWorldPoint(*camera, {0, top}).y;
  const float lower = 2 * visibleRange.x - Function::UIToWorldPoint(*camera, {0, bottom}).y;
  camera->halfHeight *= std::max(1.f, (upper - lower) / camera->VisibleArea().Size().y);
  cameraObject.SetPosition({cameraObject.Position().x, (upper + lower) / 2});
}

// ---- taps ----

Object* OutGameStage::FindNearest(std::string_view layer, Vec2 position) const {
  Overlaps& overlaps = GetWorld().GetOverlaps();
  std::vector<Collider*> colliders;
  overlaps.FindInCircle(position, rayRadius, overlaps.GetLayerMask(layer), colliders);
  const auto distanceTo = [&](const Collider* collider) {
    return (collider->Owner().WorldPosition() - position).Length();
  };
  const auto nearest = std::min_element(colliders.begin(), colliders.end(),
                                        [&](auto* a, auto* b) { return distanceTo(a) < distanceTo(b); });
  return nearest == colliders.end() ? nullptr : &(*nearest)->Owner();
}

void OutGameStage::Tap(Vec2 position) {
  if (!Events.canRoomHandleTaps()) return Events.elsewhereTapped.Emit();
  if (const Object* hit = FindNearest("RestaurantTip", position))
    if (auto* tip = hit->GetInParents<Effect_Money_Tip>()) return tip->GetMoney(), Events.elsewhereTapped.Emit();
  if (const Object* hit = FindNearest("RestaurantFacility", position))
    if (auto* facility = hit->GetInParents<FacilityObject>()) return Events.facilityTapped.Emit(*facility);
  Events.elsewhereTapped.Emit();
  if (const Object* hit = FindNearest("NPC", position))
    if (auto* npc = hit->GetInParents<NPCController>()) npc->SetSpeech(true, SpeechType::None);
}
