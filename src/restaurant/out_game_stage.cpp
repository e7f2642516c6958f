/*
 * Runs one restaurant: it sets up the controllers, advances them in each frame and turns taps into
 * signals, collected tips or speech. Begin connects changes of the player's data to the
 * controllers before it opens the restaurant, and Clear takes the setup down again. Guests are
 * handled before cooks throughout, because cooks work on the orders that guests produce. Speech
 * and saved play time run on their own timers inside OnUpdate.
 */
#include "restaurant/out_game_stage.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/world/overlap.h"
#include "foundation/runtime/popups.h"
#include "foundation/values/game_random.h"
#include "foundation/values/text_format.h"
#include "media/input_manager.h"
#include "media/positions.h"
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
  IngredientStock.UpdateSoldOut();
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), [this] { IngredientStock.UpdateSoldOut(); });
  Listen(PlayerDataChanged(PlayerTopic::Deck), [this] { Staff.SwapStaff(); });
  Listen(PlayerDataChanged(PlayerTopic::Food), [this] { Customer.GenerateCustomer(); });
  // Facilities come first, because the numbers of guests and cooks depend on the seats and fire
  // pits that exist.
  Facility.Initialize(*this);
  Customer.Initialize(*this);
  Staff.Initialize(*this);
  LogMissingData();
  secondsUntilSpeech_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
  if (InputManager::IsInstance())
    tapSubscription_ = InputManager::Instance()->AddListener(InputManager::Touch::M1_Down, [this](Vec2 pixel) {
      // Without a camera a tap has no position in the world, so it is dropped.
      const std::vector<Camera*>& cameras = Camera::All(GetWorld());
      if (!cameras.empty()) Tap(cameras.front()->ScreenToWorld(pixel));
    });
  constexpr bool newOpen = false;
  OpenRestaurant(newOpen);
}

// Logs errors in the restaurant's data: missing facilities, and dishes without a price.
void OutGameStage::LogMissingData() const {
  for (const FacilityType type :
       {FacilityType::Entrance, FacilityType::StaffWait, FacilityType::Table, FacilityType::FirePit}) {
    // A facility without any spot counts as missing, since nobody could use it.
    const bool exists = std::ranges::any_of(Facility.FacilityObjects(), [type](const FacilityObject* facility) {
      return facility->facilityType == type && facility->InteractObjectCount() > 0;
    });
    if (!exists) LogError("Restaurant {} has no facility of the type {}", RestaurantNo, Name(type));
  }
  for (const CurrencyType food : Table_Food::Instance()->GetCookableFoodIDList()) {
    // Dishes without a recipe are skipped, because the cooks can't make them yet.
    const bool hasRecipe = UserDataManager::UserResourceData.GetCurrency(food) > 0;
    const bool hasPrice = Table_Food::Instance()->GetFoodPriceData(food) > 0;
    if (hasRecipe && !hasPrice) LogError("The dish {} has no price, so guests don't pay for it", Name(food));
  }
}

void OutGameStage::OpenRestaurant(bool newOpen) {
  // Until the welcome tutorial is cleared, the call from Begin has no effect, and the restaurant
  // needs another call to open.
  if (!UserDataManager::IsClearTutorial(TutorialType::Tutorial_Restaurant_Welcome)) return;
  const std::vector<CustomerController*> waitingCustomers = Customer.OpenRestaurant(newOpen);
  Staff.OpenRestaurant(waitingCustomers);
}

void OutGameStage::Clear() {
  // Ended first, so that no tap can reach controllers that are already cleared.
  tapSubscription_.End();
  Facility.Clear();
  Customer.Clear();
  Staff.Clear();
  IngredientStock.Clear();
}

void OutGameStage::OnUpdate(float seconds) {
  const bool isFast = UserDataManager::UserRestaurantData.IsRestaurantSpeedUp();
  // Set before the controllers update, so that they see the current factor in the same frame.
  speedUp_ = isFast ? GameConfigManager::Instance()->RestaurantSpeedUp : 1;
  Customer.Update();
  Staff.Update();
  secondsUntilSpeech_ -= seconds;
  if (secondsUntilSpeech_ < 0) {
    secondsUntilSpeech_ = GetRandom().Float(speechTimeRange.x, speechTimeRange.y);
    SetSpeech();
  }
  unsavedPlaySeconds_ += seconds;
  constexpr float maxUnsavedSeconds = 1;
  // Everything below runs about once a second, so work needed in each frame belongs above. With
  // frames of 0.4 seconds, the sum passes 1 at the third frame, and 1.2 seconds are added, or 2.4
  // during a speed-up.
  if (unsavedPlaySeconds_ <= maxUnsavedSeconds) return;
  for (FacilityObject* table : Facility.GetOpenFacilityObject(FacilityType::Table))
    if (!table->Tip()) table->AddTip();  // during a tutorial, the gold may not have been shown yet
  UserDataManager::UserRestaurantData.AddRestaurantTime(isFast ? unsavedPlaySeconds_ * 2 : unsavedPlaySeconds_);
  unsavedPlaySeconds_ = 0;
}

void OutGameStage::SetSpeech() {
  constexpr int minReportedSales = 30;
  NPCController* cook = Staff.GetRandomStaff();
  // The restaurant doesn't handle taps while another page or a tutorial covers it.
  const bool isRoomVisible = OpenPopupCount() == 0 && Events.canRestaurantHandleTaps();
  if (cook && isRoomVisible) {
    // Taking the number also resets it, even if it is too small to report: 12 sales are dropped
    // silently, while 45 are announced. If there is no cook or the room is covered, the number is
    // kept for a later call.
    const int salesToReport = std::exchange(OfflineSales, 0);
    if (salesToReport >= minReportedSales) return cook->Say(FormatText(Translate("Speech_SoldAway"), salesToReport));
  }
  // The index only decides between cook and guest, in proportion to their numbers; the speaker is
  // then drawn separately. With 3 cooks, the indices 0 to 2 mean a cook.
  const int speakerIndex = GetRandom().Int(0, Staff.StaffCount() + Customer.CustomerCount());
  const bool isCook = speakerIndex < Staff.StaffCount();
  NPCController* speaker = isCook ? static_cast<NPCController*>(Staff.GetRandomStaff())
                                  : static_cast<NPCController*>(Customer.GetRandomCustomer());
  // The speaker is null if the chosen group is empty, and then nobody talks this time.
  if (speaker) speaker->SetSpeech(NPCController::notCausedByTap, SpeechType::None);
}

// ---- camera ----

void OutGameStage::FitCamera(float topMenuEdge, float bottomMenuEdge) {
  Camera* camera = Owner().Find<Camera>("Camera");
  if (!camera) return;
  Object& cameraObject = camera->Owner();
  // A half height of 0 marks that the template's values haven't been stored yet.
  const bool isFirstCall = initialCameraHalfHeight_ == 0;
  if (isFirstCall) initialCameraHalfHeight_ = camera->halfHeight, initialCameraY_ = cameraObject.Position().y;
  // Back to the template's view before measuring. Otherwise repeated calls would add zoom to zoom,
  // and the menu edges would be converted with the wrong scale.
  camera->halfHeight = initialCameraHalfHeight_;
  cameraObject.SetPosition({cameraObject.Position().x, initialCameraY_});
  // Zooms out until the part of the restaurant between the two heights in `roomBottomAndTop` fits between the menus.
  const float topMenuY = Function::UIToWorldPoint(*camera, {0, topMenuEdge}).y;
  const float bottomMenuY = Function::UIToWorldPoint(*camera, {0, bottomMenuEdge}).y;
  // Places the camera's top as far above the room's top as the menu edge lies below it. With a
  // room from -7.5 to 8.65 and menu edges at 7.65 and -6.5, the camera spans -8.5 to 9.65, so the
  // needed height is 18.15.
  const float cameraTop = 2 * roomBottomAndTop.y - topMenuY;
  const float cameraBottom = 2 * roomBottomAndTop.x - bottomMenuY;
  const float neededHeight = cameraTop - cameraBottom, initialHeight = camera->VisibleArea().Size().y;
  // The lower limit of 1 prevents zooming in closer than the template. For an initial height of 15
  // and a needed height of 18.15, the factor is 1.21.
  camera->halfHeight *= std::max(1.f, neededHeight / initialHeight);
  cameraObject.SetPosition({cameraObject.Position().x, (cameraTop + cameraBottom) / 2});
}

// ---- taps ----

Object* OutGameStage::FindTappedObject(std::string_view colliderLayer, Vec2 worldPosition) const {
  CollisionSystem& collisionSystem = GetWorld().GetCollisionSystem();
  std::vector<Collider*> tappedColliders;
  collisionSystem.FindInCircle(worldPosition, tapRadius, collisionSystem.GetLayerMask(colliderLayer), tappedColliders);
  const auto distanceTo = [&](const Collider* collider) {
    // Measured to the object's position, not to the edge of its collider, so the nearest position
    // wins among overlapping objects.
    return (collider->Owner().WorldPosition() - worldPosition).Length();
  };
  const auto nearest = std::min_element(tappedColliders.begin(), tappedColliders.end(),
                                        [&](auto* a, auto* b) { return distanceTo(a) < distanceTo(b); });
  return nearest == tappedColliders.end() ? nullptr : &(*nearest)->Owner();
}

void OutGameStage::Tap(Vec2 worldPosition) {
  // Menus still learn about the tap while the restaurant ignores it.
  if (!Events.canRestaurantHandleTaps()) return Events.tappedOutsideFacilities.Emit();
  // Tips are tested before facilities, so gold lying on a table is collected instead of selecting
  // the table. The collider may belong to a child object, hence the search through the parents.
  if (const Object* hit = FindTappedObject("RestaurantTip", worldPosition))
    if (auto* tip = hit->GetInSelfOrParents<Effect_Money_Tip>()) {
      tip->GetMoney();
      return Events.tappedOutsideFacilities.Emit();
    }
  if (const Object* hit = FindTappedObject("RestaurantFacility", worldPosition))
    if (auto* facility = hit->GetInSelfOrParents<FacilityObject>()) return Events.facilityTapped.Emit(*facility);
  // From here on no facility was hit, so this is sent whether or not a guest or cook is found
  // below.
  Events.tappedOutsideFacilities.Emit();
  if (const Object* hit = FindTappedObject("NPC", worldPosition))
    if (auto* npc = hit->GetInSelfOrParents<NPCController>())
      npc->SetSpeech(NPCController::causedByTap, SpeechType::None);
}
