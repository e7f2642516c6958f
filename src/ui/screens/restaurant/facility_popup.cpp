/*
 * Shows one facility in a bubble and lets the player build or upgrade it. Refresh reads the table
 * rows of the current and the next level, sets the texts and buttons, and places the bubble. After
 * an upgrade, OnClick_Upgrade hides the bubble and starts a countdown. OnUpdate runs it down and
 * then either shows the bubble again or closes the popup. It also closes the popup when the
 * facility is gone or another popup opens.
 */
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
  const auto findLevelRow = [&](int level) {
    return table.GetFacilityData(facility->facilityType, facility->facilityNo, level);
  };
  img_Icon->SetPicture(facility->FacilitySprite());
  const TableRestaurantFacilityData* currentRow = findLevelRow(facility->Lv);
  // A facility whose level has no row, such as level 0, is described by the row of level 1.
  const TableRestaurantFacilityData* shownRow = currentRow ? currentRow : findLevelRow(1);
  txt_Name->SetText(shownRow ? shownRow->Name() : "");
  txt_Desc->SetText(shownRow ? FormatText(shownRow->Desc(), facility->InteractObjectCount()) : "");

  const TableRestaurantFacilityData* nextRow = findLevelRow(facility->Lv + 1);
  go_ButtonMax->SetActive(!nextRow);
  // One of the three button objects is active at a time: the maximum without a next row, otherwise
  // available or unavailable, depending on whether the next row can be bought now.
  const bool canUpgrade = nextRow && nextRow->IsEnableUpgrade();
  go_ButtonAvailable->SetActive(canUpgrade);
  go_ButtonUnavailable->SetActive(nextRow && !canUpgrade);
  go_ButtonAvailable->Get<Label>()->SetText(Translate(facility->Lv > 0 ? "Button_Decorate" : "Button_Build"));
  if (nextRow) txt_Lock->SetText(FormatText(Translate("Desc_Facility_Lock"), nextRow->Chapter, nextRow->UnlockStage));
  const bool isBuilt = facility->State;
  go_Light->SetActive(!isBuilt);
  secondsUntilBubbleShown_ = 0;
  go_Bubble->SetActive(true);
  PlaceBubbleAtFacility();
}

// Places the bubble above the facility. If the bubble of a table would cover a fire pit, places it below the table.
void UIPopup_Kitchen::PlaceBubbleAtFacility() {
  if (Camera::All(GetWorld()).empty()) return;
  const auto getCanvasPosition = [&](const FacilityObject& facility, Vec2 offset) {
    return Function::WorldToUISpace(*Camera::All(GetWorld()).front(), facility.Owner().WorldPosition() + offset);
  };
  // A direction of 1 puts the bottom edge of the content 22 units above the anchor. A direction of
  // -1 mirrors this: the top edge lies 22 units below it, and the tail uses the other picture.
  const auto placeBubble = [&](Vec2 position, float direction) {
    bubbleAnchor->SetPosition(position);
    content->pivot.y = direction > 0 ? 0 : 1;
    content->SetPosition({0, 22 * direction});
    contentTail->SetPicture(direction > 0 ? "ui/bubble-tail" : "ui/bubble-tail-up");
    contentTail->GetBox().pivot.y = direction > 0 ? 0 : 1;
    contentTail->GetBox().SetPosition({0, -10 * direction});
  };
  constexpr float above = 1, below = -1;
  // The bubble must be placed above first, because isCoveredFirePit measures the area that the
  // content takes up there.
  placeBubble(getCanvasPosition(*facility_, facility_->center), above);
  const auto isCoveredFirePit = [&](const FacilityObject* other) {
    return other->facilityType == FacilityType::FirePit &&
           content->CanvasArea().max.y > getCanvasPosition(*other, {}).y;
  };
  if (facility_->facilityType == FacilityType::Table &&
      std::ranges::any_of(OutGameStage::Instance()->Facility.FacilityObjects(), isCoveredFirePit))
    placeBubble(getCanvasPosition(*facility_, facility_->foot), below);
  // Comes last, because placeBubble would overwrite the correction. It moves only the content; the
  // anchor stays at the facility.
  MoveIntoCanvas(*content);
}

// Waits a moment after an upgrade. Then shows the next upgrade, or closes the popup if there is no next upgrade.
void UIPopup_Kitchen::OnUpdate(float seconds) {
  // This popup is counted too, so only a count above 1 means that another one is open.
  const bool isOtherPopupOpen = UIPopupManager::Instance()->OpenPopupCount() > 1;
  if (!facility_ || isOtherPopupOpen) return Close();
  const bool isBubbleHidden = secondsUntilBubbleShown_ > 0;
  if (!isBubbleHidden) return;
  // With updates of 0.5 seconds, a delay of 1.2 goes to 0.7, 0.2 and -0.3, so the third update
  // ends the wait. After that the value is no longer positive, and the check above skips this
  // part.
  secondsUntilBubbleShown_ -= seconds;
  if (secondsUntilBubbleShown_ > 0) return;
  // Refresh has already set this button for the new level, so it tells whether another upgrade can
  // follow.
  if (!go_ButtonAvailable->IsActive()) return Close();
  go_Bubble->SetActive(true);
}

void UIPopup_Kitchen::OnClick_Upgrade() {
  if (!facility_ || !facility_->HasUpgrade()) return;
  OutGameStage::Instance()->Facility.UpgradeFacility(*facility_);
  Refresh(facility_);
  constexpr float bubbleDelayAfterUpgrade = 1.2f;
  // Must come after Refresh, which sets the countdown to 0 and shows the bubble.
  secondsUntilBubbleShown_ = bubbleDelayAfterUpgrade;
  go_Bubble->SetActive(false);
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}
