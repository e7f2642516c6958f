/*
 * Fills the popups that compare two saves, and reports the player's pick as a save number through
 * onChosen. OnEnter keeps the SaveChoice that it is given, because the taps that come later need
 * its names, levels and callback again. A pick goes through a confirmation question first, unless
 * the other save is taken while this device has none. What happens to the saves after that is up
 * to the callback.
 */
#include "ui/screens/account/save_choice.h"

#include "foundation/values/money.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "ui/frame/dialogs.h"

COMPONENT(UIPopup_Item_UserDataInfo)
POPUP(UIPopup_GameDataSelect)
POPUP(UIPopup_DeviceChange)
POPUP(UIPopup_GameDataLoad)

// The numbers of the two saves. They are the indices in `go_Newest`, which marks the newer save, and the values that
// SaveChoice::onChosen gets.
constexpr int localSaveIndex = 0, otherSaveIndex = 1;

void UIPopup_Item_UserDataInfo::Set(const UserDataServer& data) {
  using Function::MoneyFormatter::GetMoneyString;
  const ExpProgress progress(data.lv, data.exp);
  Face->Show(data.profileID, data.profileFrame);
  text_Name->SetText(data.name);
  SpriteManager::GetNameEffect(data.profileName, *text_Name);
  text_Lv->SetText(Translate("Label_Level") + " " + std::to_string(data.lv));
  img_Exp->fillRatio = progress.ratio;
  text_Exp->SetText(progress.text);
  text_Energy->SetText(GetMoneyString(data.energy, CurrencyType::Energy));
  text_Jewel->SetText(GetMoneyString(data.jewel, CurrencyType::Gem));
  text_Crystal->SetText(GetMoneyString(data.crystal, CurrencyType::Crystal));
  // In a time written as "YYYY-MM-DD hh:mm:ss", the first 16 characters end after the minutes. A
  // shorter text is shown whole, since substr accepts a length beyond the end.
  constexpr size_t lengthWithoutSeconds = 16;
  text_SaveTime->SetText(data.saveTime.substr(0, lengthWithoutSeconds));
}

void SaveChoicePopup::OnEnter(SaveChoice choice) {
  choice_ = std::move(choice);
  const std::optional<UserDataServer>& localSave = choice_.localSave;
  const bool hasLocalSave = localSave.has_value();
  closeButton->SetActive(choice_.canClose);
  localEmpty->SetActive(!hasLocalSave);
  localDinerPicture->SetActive(hasLocalSave);
  localDataInfo->Owner().SetActive(hasLocalSave);
  if (hasLocalSave) localDataInfo->Set(*localSave);
  serverDataInfo->Set(choice_.otherSave);
  keepLocalButton->SetTranslationKey(hasLocalSave ? "Desc_KeepThis" : "Button_NewDiner");
  if (!hasLocalSave) Speech->SetTranslationKey("Desc_DataLoad");
  // The 0 only stands in for a missing save; the checks of hasLocalSave below keep it from marking
  // the other save as newer. With times 100 and 200, the other save is marked; with equal times,
  // neither is.
  const int localSaveTime = hasLocalSave ? localSave->GetTimestamp() : 0,
            otherSaveTime = choice_.otherSave.GetTimestamp();
  go_Newest[localSaveIndex].SetActive(hasLocalSave && localSaveTime > otherSaveTime);
  go_Newest[otherSaveIndex].SetActive(hasLocalSave && localSaveTime < otherSaveTime);
}

void SaveChoicePopup::OnSelectLocal() {
  const UserDataServer& otherSave = choice_.otherSave;
  // The save to keep is named first and the one to give up second, so the arguments are in the
  // reverse order of those in OnSelectServer.
  if (choice_.localSave)
    ConfirmChoice(localSaveIndex, FormatText(Translate("Desc_DataKeepConfirm"), choice_.localSave->name,
                                             choice_.localSave->lv, otherSave.name, otherSave.lv));
  else
    ConfirmChoice(localSaveIndex, FormatText(Translate("Desc_DataNewGameConfirm"), otherSave.name, otherSave.lv));
}

void SaveChoicePopup::OnSelectServer() {
  const UserDataServer& otherSave = choice_.otherSave;
  const bool deletesLocalSave = choice_.localSave.has_value();
  // Without a local save, nothing on this device is given up, so no question is needed.
  if (!deletesLocalSave) return choice_.onChosen(otherSaveIndex);
  ConfirmChoice(otherSaveIndex, FormatText(Translate("Desc_DataSelectConfirm"), otherSave.name, otherSave.lv,
                                           choice_.localSave->name, choice_.localSave->lv));
}

void SaveChoicePopup::ConfirmChoice(int chosenIndex, const std::string& question) {
  // The answer comes later, when this popup may be gone. The handle then tests as false, where a
  // plain `this` would dangle. If the player declines, the popup and its choice stay as they are.
  UIPopup_GeneralConfirm::Open(question, [self = Handle(*this), chosenIndex](bool isConfirmed) {
    if (isConfirmed && self) self->choice_.onChosen(chosenIndex);
  });
}
