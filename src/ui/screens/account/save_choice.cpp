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
  text_SaveTime->SetText(data.saveTime.substr(0, 16));  // without seconds
}

void SaveChoicePopup::OnEnter(SaveChoice choice) {
  choice_ = std::move(choice);
  const std::optional<UserDataServer>& mine = choice_.localSave;
  closeButton->SetActive(choice_.canClose);
  localEmpty->SetActive(!mine);
  Diner->SetActive(mine.has_value());
  localDataInfo->Owner().SetActive(mine.has_value());
  if (mine) localDataInfo->Set(*mine);
  serverDataInfo->Set(choice_.otherSave);
  Keep->SetKey(mine ? "Desc_KeepThis" : "Button_NewDiner");
  if (!mine) Speech->SetKey("Desc_DataLoad");  // there is only one save to choose
  const int localTime = mine ? mine->GetTimestamp() : 0, serverTime = choice_.otherSave.GetTimestamp();
  const int newestIndex = !mine || localTime == serverTime ? -1 : localTime < serverTime;
  for (int i = 0; i < int(go_Newest.size()); ++i) go_Newest[size_t(i)].SetActive(i == newestIndex);
}

void SaveChoicePopup::OnSelectLocal() {
  const UserDataServer& other = choice_.otherSave;
  if (choice_.localSave)
    ConfirmChoice(0, FormatText(Translate("Desc_DataKeepConfirm"), choice_.localSave->name, choice_.localSave->lv,
                                other.name, other.lv));
  else
    ConfirmChoice(0, FormatText(Translate("Desc_DataNewGameConfirm"), other.name, other.lv));
}

void SaveChoicePopup::OnSelectServer() {
  const UserDataServer& other = choice_.otherSave;
  if (!choice_.localSave) return choice_.onChosen(1);  // no save is deleted, so no confirmation is needed
  ConfirmChoice(1, FormatText(Translate("Desc_DataSelectConfirm"), other.name, other.lv, choice_.localSave->name,
                              choice_.localSave->lv));
}

void SaveChoicePopup::ConfirmChoice(int chosen, const std::string& question) {
  UIPopup_GeneralConfirm::Open(question, [self = Handle(*this), chosen](bool yes) {
    if (yes && self) self->choice_.onChosen(chosen);
  });
}
