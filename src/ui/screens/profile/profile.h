// The popups that show a profile. In his own profile, the player can change his name and picture.
#pragma once

#include <optional>

#include "engine/view/widgets/figure_image.h"
#include "foundation/values/profile_records.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_picture.h"
#include "ui/kit/cards/slots.h"

class UIPopup_Profile_Base : public IUIPopup {
 protected:
  void Show(UserProfile profile);
  void ShowName(const std::string& name, const std::string& effect);
  // Shows the player's best results in the rift. Values below 1 are shown as "-".
  void ShowBestRiftResults(int bestLevel, const BigInteger& bestPoints, int bestRank);

  UserProfile myProfile;
  WIDGET(UIProfilePicture, Face)

 private:
  WIDGET(Label, txt_Name)
  WIDGET(Label, txt_Level)
  WIDGET(Label, txt_ChapterNum)
  WIDGET(Label, txt_RiftLevel)
  WIDGET(Label, txt_RiftPoint)
  WIDGET(Label, txt_RiftRank)
};

class UIPopup_Profile_Mine : public UIPopup<UIPopup_Profile_Mine, UIPopup_Profile_Base> {
 public:
  void Initialize() override;
  void OnEnter();

 private:
  void RefreshExp();
  void RefreshImage();
  void RefreshName();
  void RefreshNoti();
  void OnClick_EditName();
  void OnClick_CopyID();
  void OnClick_ChangeProfile();
  WIDGET(Label, txt_UserID)
  WIDGET(Image, img_Gauge)
  WIDGET(Label, txt_Exp)
  WIDGET(Label, txt_ChapterName)
  WIDGET(Object, go_NameChangeNoti)
  WIDGET(Object, go_ProfileChangeNoti)
  CLICKS(OnClick_EditName, OnClick_CopyID, OnClick_ChangeProfile)
};

// Shows the profile of another player. If `profile` is empty, the popup closes at once.
class UIPopup_Profile_Other : public UIPopup<UIPopup_Profile_Other, UIPopup_Profile_Base> {
 public:
  void OnEnter(std::optional<UserProfile> profile = {});

 private:
  // Shows the heroes and relics in the profile. An empty hero slot shows a default hero.
  void SetOtherHero();
  WIDGET(Label, txt_PartyPower)
  WIDGET(Label, txt_TotalPower)
  WIDGETS(FigureImage, Friends)  // figures of the other heroes of the team, beside the picture
  WIDGETS(UIItem_Slot_Hero, item_Heroes)
  WIDGETS(UIItem_Slot_Relic, itemRelics)
  WIDGETS(Object, go_BlankRelics)
};
