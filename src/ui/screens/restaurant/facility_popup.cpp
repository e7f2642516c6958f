#include "ui/screens/restaurant/facility_popup.h"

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
  const auto findRow = [&](int level) {
    return table.GetFacilityData(facility->facilityType, facility->facilityNo, level);
  };
  img_Icon->SetPicture(facility->FacilitySprite());
  const TableRestaurantFacilityData* row = findRow(facility->Lv) ? findRow(facility->Lv) : findRow(1);
  txt_Name->SetText(row ? row->Name() : "");
  txt_Desc->SetText(row ? FormatText(row->Desc(), facility->InteractObjectCount()) : "");

  const TableRestaurantFacilityData* next = findRow(facility->Lv + 1);
  go_ButtonMax->SetActive(!next);
  go_ButtonAvailable->SetActive(next && next->IsEnableUpgrade());
  go_ButtonUnavailable->SetActive(next && !next->IsEnableUpgrade());
  go_ButtonAvailable->Get<Label>()->SetText(Translate(facility->Lv > 0 ? "Button_Decorate" : "Button_Build"));
  if (next) txt_Lock->SetText(FormatText(Translate("Desc_Facility_Lock"), next->Chapter, next->UnlockStage));
  go_Light->SetActive(!facility->State);
  hiddenTime_ = 0;
  go_Bubble->SetActive(true);
  UpdatePosition();
}

// Places the bubble above the facility. For a table, it is placed below if it would cover a fire pit otherwise.
void UIPopup_Kitchen::UpdatePosition() {
  if (Camera::All(GetWorld()).empty()) return;
  const auto getCanvasPosition = [&](const FacilityObject& facility, Vec2 offset) {
    return Function::WorldToUISpace(*Camera::All(GetWorld()).front(), facility.Owner().WorldPosition() + offset);
  };
  const auto placeBubble = [&](Vec2 position, float direction) {
    bubbleAnchor->SetPosition(position);
    content->pivot.y = direction > 0 ? 0 : 1;
    content->SetPosition({0, 22 * direction});
    contentTail->SetPicture(direction > 0 ? "ui/bubble-tail" : "ui/bubble-tail-up");
    contentTail->GetBox().pivot.y = direction > 0 ? 0 : 1;
    contentTail->GetBox().SetPosition({0, -10 * direction});
  };
  placeBubble(getCanvasPosition(*facility_, facility_->center), 1);
  const auto isCovered = [&](const FacilityObject* other) {
    return other->facilityType == FacilityType::FirePit &&
           content->CanvasArea().max.y > getCanvasPosition(*other, {}).y;
  };
  if (facility_->facilityType == FacilityType::Table &&
      std::ranges::any_of(OutGameStage::Instance()->Facility.FacilityObjects(), isCovered))
    placeBubble(getCanvasPosition(*facility_, facility_->foot), -1);
  MoveIntoCanvas(*content);
}

// Closes when another popup opens. After an upgrade the bubble is hidden for a moment, and appears again if the next
// upgrade is available.
void UIPopup_Kitchen::Frame(float seconds) {
  if (!facility_ || UIPopupManager::Instance()->OpenPopupCount() > 1) return Close();
  if (hiddenTime_ <= 0 || (hiddenTime_ -= seconds) > 0) return;
  if (!go_ButtonAvailable->IsActive()) return Close();
  go_Bubble->SetActive(true);
}

void UIPopup_Kitchen::OnClick_Upgrade() {
  if (!facility_ || !facility_->HasUpgrade()) return;
  OutGameStage::Instance()->Facility.UpgradeFacility(*facility_);
  Refresh(facility_);
  hiddenTime_ = 1.2f;
  go_Bubble->SetActive(false);
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}
