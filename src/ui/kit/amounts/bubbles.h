// Bubbles that tell what a tapped thing is, or what is in it. One closes with the next tap anywhere, which also presses
// what it hits, and as soon as the thing it belongs to is gone or switched off.
//
// A place is that of the canvas, as WorldPosition() of any widget gives it.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

// Moves a bubble's body into the screen. Its tail, which is no child of it, stays where it points to.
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

// What a currency is, above its picture. Nothing comes where the texts say nothing about it.
void ShowCurrencyBubble(Object& owner, const Object& picture, CurrencyType type);
