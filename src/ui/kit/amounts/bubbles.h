// Bubbles that explain a tapped thing, or show its contents. A bubble closes with the next tap anywhere, which also
// presses what is under the finger. It also closes when its owner is hidden or destroyed.
//
// Positions are in the canvas, as WorldPosition() of any widget returns them.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

// Moves the body of a bubble into the screen. Its tail isn't a child of the body, and keeps pointing to the owner.
void KeepInsideCanvas(Box& body);

class UIPopup_CurrencyBubble : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  void Place(Handle<Object> owner, Vec2 position, bool isBelow = false);
  void Frame(float seconds) override;

 private:
  WIDGET(PassThrough, uiPassThroughClick)
  WIDGET(Object, place)
  WIDGET(Box, content)
  WIDGET(Image, contentTail)
  Handle<Object> owner_;
};

class UIPopup_CurrencyBubbleDesc : public UIPopup<UIPopup_CurrencyBubbleDesc, UIPopup_CurrencyBubble> {
 public:
  void OnEnter(Handle<Object> owner, Vec2 position, std::string title, std::string desc, std::string picture = {},
               bool isBelow = false);

 private:
  WIDGET(Image, img_Icon)
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
};

class UIPopup_CurrencyBubbleList : public UIPopup<UIPopup_CurrencyBubbleList, UIPopup_CurrencyBubble> {
 public:
  void OnEnter(Handle<Object> owner, Vec2 position, Rewards rewards, std::string title = {});

 private:
  WIDGET(Object, rt_Content)
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
};

// Explains a currency, above its picture. If there is no text for it, no bubble opens.
void ShowCurrencyBubble(Object& owner, const Object& picture, CurrencyType type);
