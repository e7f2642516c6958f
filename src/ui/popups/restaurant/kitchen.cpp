/*
 * Shows one facility of the restaurant beside its place in the world, with its texts and the state
 * of its next upgrade. Refresh fills the whole popup and runs again after an upgrade; Frame closes
 * it when the facility is gone or another popup opens. The facility is held by a Handle, which is
 * tested before use because the object can vanish while the popup is open.
 */
#include "ui/popups/restaurant/kitchen.h"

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
  // A level without a row of its own, such as that of a facility not yet built, borrows the texts
  // of level 1.
  const TableRestaurantFacilityData* data = row(facility->Lv) ? row(facility->Lv) : row(1);
  txt_Name->SetText(data ? data->Name() : "");
  txt_Desc->SetText(data ? FormatText(data->Desc(), facility->InteractObjectCount()) : "");

  // The row of the next level decides which one of the three buttons shows: without such a row it
  // is the one for the maximum, otherwise IsEnableUpgrade chooses between the other two.
  const TableRestaurantFacilityData* next = row(facility->Lv + 1);
  go_ButtonMax->SetActive(!next);
  go_ButtonAvailable->SetActive(next && next->IsEnableUpgrade());
  go_ButtonUnavailable->SetActive(next && !next->IsEnableUpgrade());
  go_ButtonAvailable->Get<Label>()->SetText(texts.GetLanguage(facility->Lv > 0 ? "Button_Upgrade" : "Button_Build"));
  if (next) txt_Lock->SetText(FormatText(texts.GetLanguage("Desc_Facility_Lock"), next->Chapter, next->UnlockStage));

  const std::vector<Camera*>& cameras = Camera::All(GetWorld());
  const Vec2 middle = facility->Owner().WorldPosition() + facility->middle;
  if (!cameras.empty()) place->SetPosition(Function::WorldToUISpace(*cameras.front(), middle));
  // An earlier Refresh may have left the content shifted sideways, so x returns to 0 before it is
  // fitted into the canvas again.
  content->SetPosition({0, content->position.y});
  KeepInsideCanvas(*content);
}

// It makes room for any other popup.
void UIPopup_Kitchen::Frame(float) {
  // This popup is itself one of the open ones, hence more than 1.
  if (!facility_ || UIPopupManager::Instance()->OpenPopupCount() > 1) Close();
}

void UIPopup_Kitchen::OnClick_Upgrade() {
  if (!facility_ || !facility_->HasUpgrade()) return;
  OutGameStage::Instance()->Facility.UpgradeFacility(*facility_);
  Refresh(facility_);
  fx_Upgrade->Play();
  SoundManager::ActiveSound(SoundType::OutGame_Achieve);
}
