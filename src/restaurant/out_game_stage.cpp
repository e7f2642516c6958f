#include "restaurant/out_game_stage.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/world/overlap.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/chance.h"
#include "foundation/values/text_format.h"
#include "media/input_manager.h"
#include "media/positions.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/restaurant_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "restaurant/customer.h"
#include "restaurant/room_effects.h"
#include "restaurant/staff.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/restaurant.h"

COMPONENT(OutGameStage)

void OutGameStage::Begin(int restaurantNo) {
  RestaurantNo = restaurantNo;
  Ingredient.CountStock();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] { Ingredient.CountStock(); });
  Listen(Changed(PlayerTopic::Deck), [this] { Staff.SwapStaff(); });
  Listen(Changed(PlayerTopic::Food), [this] { Customer.GenerateCustomer(); });
  Facility.Initialize(*this);
  Customer.Initialize(*this);
  Staff.Initialize(*this);
  CheckRoom();
  speechTime_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
  if (InputManager::IsInstance())
    tapped_ = InputManager::Instance()->AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) {
      if (!Camera::All(GetWorld()).empty()) Tap(Camera::All(GetWorld()).front()->ScreenToWorld(pixel));
    });
  OpenRestaurant(false);
}

// What a room lacks costs it guests or cooks, and nothing else.
void OutGameStage::CheckRoom() const {
  for (const FacilityType type :
       {FacilityType::Entrance, FacilityType::StaffWait, FacilityType::Table, FacilityType::FirePit})
    if (std::ranges::none_of(Facility.FacilityObjects(), [type](const FacilityObject* facility) {
          return facility->facilityType == type && facility->InteractObjectCount() > 0;
        }))
      LogError("Restaurant {} has no place of the kind {}", RestaurantNo, Name(type));
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList())
    if (UserDataManager::UserResourceData.GetCurrency(food) > 0 && Table_Food::Instance()->GetFoodPriceData(food) <= 0)
      LogError("{} has no price: guests eat it for nothing", Name(food));
}

void OutGameStage::OpenRestaurant(bool newOpen) {
  if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) return;
  Staff.OpenRestaurant(Customer.OpenRestaurant(newOpen));
}

void OutGameStage::Clear() {
  tapped_.End();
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
  if ((speechTime_ -= seconds) < 0) {
    speechTime_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
    SetSpeech();
  }
  if ((playTime_ += seconds) <= 1) return;
  for (FacilityObject* table : Facility.GetOpenFacilityObject(FacilityType::Table))
    if (!table->Tip()) table->AddTip();  // what was left during a lesson
  UserDataManager::UserRestaurantData.AddRestaurantTime(isFast ? playTime_ * 2 : playTime_);
  playTime_ = 0;
}

void OutGameStage::SetSpeech() {
  constexpr int worthTelling = 30;
  NPCController* cook = Staff.GetRandomStaff();
  const bool isSeen = OpenPopupCount() == 0;
  if (const int sold = isSeen ? std::exchange(OfflineSales, 0) : 0; cook && sold >= worthTelling)
    return cook->Say(FormatText(Translate("Speech_SoldAway"), sold));
  const int speaker = GetRandom().Int(0, Staff.StaffCount() + Customer.CustomerCount());
  NPCController* npc = speaker < Staff.StaffCount() ? static_cast<NPCController*>(Staff.GetRandomStaff())
                                                    : static_cast<NPCController*>(Customer.GetRandomCustomer());
  if (npc) npc->SetSpeech(false, SpeechType::None);
}

// ---- what is seen ----

void OutGameStage::FitCamera(float top, float bottom) {
  Camera* camera = Owner().Find<Camera>("Camera");
  if (!camera) return;
  Object& place = camera->Owner();
  if (cameraHeight_ == 0) cameraHeight_ = camera->halfHeight, cameraY_ = place.Position().y;
  camera->halfHeight = cameraHeight_;
  place.SetPosition({place.Position().x, cameraY_});
  // As much as the menus cover of the field is added beyond its edges; the room's whole width is always seen.
  const float upper = 2 * field.y - Function::UIToWorldPoint(*camera, {0, top}).y;
  const float lower = 2 * field.x - Function::UIToWorldPoint(*camera, {0, bottom}).y;
  camera->halfHeight *= std::max(1.f, (upper - lower) / camera->VisibleArea().Size().y);
  place.SetPosition({place.Position().x, (upper + lower) / 2});
}

// ---- taps ----

Object* OutGameStage::Nearest(std::string_view layer, Vec2 place) const {
  Overlaps& overlaps = GetWorld().GetOverlaps();
  std::vector<Collider*> found;
  overlaps.InCircle(place, rayRadius, overlaps.Mask(layer), found);
  const auto distance = [&](const Collider* hit) { return (hit->Owner().WorldPosition() - place).Length(); };
  const auto nearest =
      std::min_element(found.begin(), found.end(), [&](auto* a, auto* b) { return distance(a) < distance(b); });
  return nearest == found.end() ? nullptr : &(*nearest)->Owner();
}

void OutGameStage::Tap(Vec2 place) {
  if (!Events.isForRoom()) return Events.elsewhereTapped.Emit();
  if (const Object* hit = Nearest("RestaurantTip", place))
    if (auto* tip = hit->GetInParents<Effect_Money_Tip>()) return tip->GetMoney(), Events.elsewhereTapped.Emit();
  if (const Object* hit = Nearest("RestaurantFacility", place))
    if (auto* facility = hit->GetInParents<FacilityObject>()) return Events.facilityTapped.Emit(*facility);
  Events.elsewhereTapped.Emit();
  if (const Object* hit = Nearest("NPC", place))
    if (auto* npc = hit->GetInParents<NPCController>()) npc->SetSpeech(true, SpeechType::None);
}
