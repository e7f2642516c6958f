// The popup in which the player changes his profile picture, the frame of the picture and the style of his name.
#pragma once

#include "engine/view/widgets/list.h"
#include "ui/frame/page.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/profile_picture.h"

#define PROFILE_PARTS(X) X(Avatar, 0) X(Frame, 1) X(Name, 2)
ENUM(ProfilePart, int, PROFILE_PARTS)

// One tab of the popup. New items have a badge until the player leaves the tab.
class UIPopup_ProfileSelect_Page : public UIPageController_Item {
 public:
  ProfilePart profilePart = ProfilePart::Avatar;
  FIELDS_AFTER(UIPageController_Item, profilePart)

  void Initialize(int pageNo, std::function<void(int)> onTabTapped) override;
  void SetPage(int chosenPageNo) override;
  void OnExit() override;
  void SetNoti() override;

  bool IsChange() const;        // whether the selected item isn't the one that the player uses now
  void ApplySelection() const;  // changes the profile to the selected item
  Signal<> selectionChanged;

 private:
  void ShowOwnedItems();
  void ShowItem(Object& cell, const std::string& itemId);
  void SelectItem(const std::string& itemId);
  void RemoveNewBadges();
  WIDGET(List, Choices)
  std::vector<std::string> ownedIds_;
  std::string selectedId_;
};

class UIPopup_ProfileSelect_Item : public UIPart {
 public:
  void Show(ProfilePart profilePart, const std::string& itemId, bool isSelected, bool isNew,
            std::function<void()> onSelect);

 private:
  void OnClickSelect() { onSelect_(); }
  void OnClick_Info();
  OPTIONAL_WIDGET(UIProfilePicture, Face)  // each tab has its own layout, with only some of these widgets
  OPTIONAL_WIDGET(Label, txt_PlayerName)
  WIDGETS(Object, go_Select)
  WIDGET(Object, go_NewNoti)
  OPTIONAL_WIDGET(Object, go_Info)
  CLICKS(OnClickSelect, OnClick_Info)
  std::string itemId_;
  std::function<void()> onSelect_;
};

class UIPopup_ProfileSelect : public UIPopup<UIPopup_ProfileSelect> {
 public:
  void Initialize() override;
  void OnEnter();
  void OnExit() override;

 private:
  bool IsChange() const;
  void RefreshButton();
  void OnClick_Change();
  WIDGET(UIPageController, Pages)
  WIDGET(Object, go_Button_Active)
  WIDGET(Object, go_Button_Deactive)
  CLICKS(OnClick_Change)
};
