/*
 * Fills a bubble for one facility, places it on the canvas and handles its upgrade button. Refresh
 * sets the contents from the table rows of the current and next level and then calls Place.
 * OnClick_Upgrade hides the bubble and sets away_, the seconds until it returns. Frame counts
 * these down, and also closes the popup if the facility disappears or another popup opens.
 */
#include "ui/screens/restaurant/kitchen.h"

#include <algorithm>

#include "foundation/values/text_format.h"
#include "media/positions.h"
#include "media/sound_manager.h"
#include "restaurant/out_game_stage.h"
#include "tables/language.h"
#include "tables/restaurant.h"
#include "ui/frame/popup_manager.h"
#include "ui/kit/amounts/bubbles.h"

POPUP(UIPopup_Kitchen)

void UIPopup_Kitchen::Refresh(Handle<FacilityObject> facility) {
  facility_ = facility;
  if (!facility) return Close();
  const Table_Restaurant& table = *Table_Restaurant::Instance();
  const Table_Language& texts = *Table_Language::Instance();
  const auto row = [&](int level) {
    return table.GetFacilityData(facility->facilityType, facility->facilityNo, level);
  };
  img_Icon->SetPicture(facility->FacilitySprite());
  // Uses the row of level 1 if the current level has none, so that a facility that isn't built yet
  // can still have a name and description.
  const TableRestaurantFacilityData* data = row(facility->Lv) ? row(facility->Lv) : row(1);
  txt_Name->SetText(data ? data->Name() : "");
  txt_Desc->SetText(data ? FormatText(data->Desc(), facility->InteractObjectCount()) : "");

  const TableRestaurantFacilityData* next = row(facility->Lv + 1);
  go_ButtonMax->SetActive(!next);
  go_ButtonAvailable->SetActive(next && next->IsEnableUpgrade());
  // Together with the two lines above, this leaves one button object active: maximum, available or
  // unavailable.
  go_ButtonUnavailable->SetActive(next && !next->IsEnableUpgrade());
  go_ButtonAvailable->Get<Label>()->SetText(texts.GetLanguage(facility->Lv > 0 ? "Button_Decorate" : "Button_Build"));
  if (next) txt_Lock->SetText(FormatText(texts.GetLanguage("Desc_Facility_Lock"), next->Chapter, next->UnlockStage));
  go_Light->SetActive(!facility->State);
  away_ = 0;
  go_Bubble->SetActive(true);
  Place();
}

// Above what was tapped, or below it where it would hide the fires.
void UIPopup_Kitchen::Place() {
  if (Camera::All(GetWorld()).empty()) return;
  const auto onCanvas = [&](const FacilityObject& facility, Vec2 offset) {
    return Function::WorldToUISpace(*Camera::All(GetWorld()).front(), facility.Owner().WorldPosition() + offset);
  };
  // The sign of `side` selects the layout. At 1 the content starts 22 units above the point and
  // grows upwards; at -1 it starts 22 units below and grows downwards.
  const auto stand = [&](Vec2 position, float side) {
    place->SetPosition(position);
    content->pivot.y = side > 0 ? 0 : 1;
    content->SetPosition({0, 22 * side});
    contentTail->SetPicture(side > 0 ? "ui/bubble-tail" : "ui/bubble-tail-up");
    contentTail->GetBox().pivot.y = side > 0 ? 0 : 1;
    contentTail->GetBox().SetPosition({0, -10 * side});
  };
  // The first placement is also the measurement: isHidden compares the top of the content at this
  // place with the position of each fire pit. Only a table can then move below.
  stand(onCanvas(*facility_, facility_->center), 1);
  const auto isHidden = [&](const FacilityObject* other) {
    return other->facilityType == FacilityType::FirePit && content->CanvasArea().max.y > onCanvas(*other, {}).y;
  };
  if (facility_->facilityType == FacilityType::Table &&
      std::ranges::any_of(OutGameStage::Instance()->Facility.FacilityObjects(), isHidden))
    stand(onCanvas(*facility_, facility_->foot), -1);
  // Runs after the final placement, since `stand` sets the content's position anew.
  KeepInsideCanvas(*content);
}

// It makes room for any other popup, and comes back after an upgrade if there is more to have here now.
void UIPopup_Kitchen::Frame(float seconds) {
  // The count includes this popup, so it is above 1 only if another is open.
  if (!facility_ || UIPopupManager::Instance()->OpenPopupCount() > 1) return Close();
  // The subtraction runs only while away_ is positive. With 0.1 left and a frame of 0.25, it
  // becomes -0.15 and the code below runs once; from the next frame on, the first test returns.
  if (away_ <= 0 || (away_ -= seconds) > 0) return;
  if (!go_ButtonAvailable->IsActive()) return Close();
  go_Bubble->SetActive(true);
}

void UIPopup_Kitchen::OnClick_Upgrade() {
  if (!facility_ || !facility_->HasUpgrade()) return;
  OutGameStage::Instance()->Facility.UpgradeFacility(*facility_);
  Refresh(facility_);
  // Refresh resets away_ and shows the bubble, so the delay and the hiding must follow it.
  away_ = 1.2f;
  go_Bubble->SetActive(false);
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}
