// The popup with all chapters. Each chapter is a branch of the diner and has a card. The player can see the goals of a
// chapter and change to it.
#pragma once

#include <vector>

#include "engine/view/widgets/scroll.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/gauges.h"
#include "ui/screens/stages/diner_picture.h"

class UIPopup_ChapterSelect_Item : public UIPart {
 public:
  void Initialize(int chapter, std::function<void(UIPopup_ChapterSelect_Item&)> onSelect);
  void Refresh();

  int Chapter = 0;

 private:
  void OnClick_Select() { onSelect_(*this); }
  WIDGET(UIDinerPicture, Diner)
  WIDGET(Object, go_Enable)
  WIDGET(Object, go_Disable)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Progress)
  WIDGET(Image, img_Lock)
  WIDGET(Label, txt_Lock)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Object, go_Current)
  WIDGET(Object, go_Noti)
  CLICKS(OnClick_Select)
  std::function<void(UIPopup_ChapterSelect_Item&)> onSelect_;
};

// The details of a chapter, with buttons to open its goals or to change to it.
class UIPopup_ChapterSelect_Info : public UIPart {
 public:
  void Show(int chapter);
  void Refresh();
  Object& Button_Enable() const { return *go_ChapterSelect_Enable; }

 private:
  void OnClick_ChapterAchievement();
  void OnClick_Enter();  // changes to this chapter, and loads its restaurant
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Progress)
  WIDGET(GaugeFillAnimation, gauge)
  WIDGET(Object, go_Noti)
  WIDGET(Object, go_ChapterSelect_Enable)
  WIDGET(Object, go_ChapterSelect_Disable)
  WIDGET(Label, txt_ChapterLock)
  WIDGET(Object, go_Current)
  CLICKS(OnClick_ChapterAchievement, OnClick_Enter)
  int chapter_ = 0;
};

class UIPopup_ChapterSelect : public UIPopup<UIPopup_ChapterSelect> {
 public:
  void Initialize() override;
  void OnEnter();

  void OnRelease() { SelectOrDeselectItem(nullptr); }  // hides the details of the selected chapter
  void RefreshNoti();
  void ScrollToItem(int itemIndex);                               // from 0
  UIPopup_ChapterSelect_Item* GetChapterItem(int chapter) const;  // null if the chapter has no card
  UIPopup_ChapterSelect_Info& Info() const { return *info; }
  bool ActiveInfoPopup() const { return selectedItem_ != nullptr; }

 private:
  void SelectOrDeselectItem(UIPopup_ChapterSelect_Item* item);
  WIDGET(Scroll, Scrollrect)
  WIDGET(Object, rt_Content)
  WIDGET(UIPopup_ChapterSelect_Info, info)
  CLICKS(OnRelease)
  std::vector<UIPopup_ChapterSelect_Item*> items_;  // in the order of the chapters
  UIPopup_ChapterSelect_Item* selectedItem_ = nullptr;
};

// The popup that presents a newly unlocked chapter. It shows the chapter's diner, and the picture of its last stage.
class UIPopup_ChapterSelect_New : public UIPopup<UIPopup_ChapterSelect_New> {
 public:
  void OnEnter(int chapter);

 private:
  void OnClick_SkipDelays();
  WIDGET(UIDinerPicture, Diner)
  WIDGET(Label, txt_Branch)
  WIDGET(UIPopup_ChapterSelect_Info, info)
  CLICKS(OnClick_SkipDelays)
};
