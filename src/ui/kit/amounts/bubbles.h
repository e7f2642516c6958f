// Speech bubbles that explain a widget, or list its contents. The explained widget is called the bubble's owner. The
// next tap on the screen closes the bubble. A bubble also closes when its owner is hidden or destroyed.
//
// All positions are canvas coordinates, like those that WorldPosition() returns.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

// If a part of the bubble is outside the screen, moves the bubble inside. The bubble's tail must stay in its place, so
// the tail must not be a child of `bubble`.
void MoveIntoCanvas(Box& bubble);

class UIPopup_CurrencyBubble : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  // Shows the bubble above `position`. If `isBelow` is true or there isn't enough space above, shows the bubble below.
  void PlaceBubble(Handle<Object> bubbleOwner, Vec2 position, bool isBelow = false);
  void OnUpdate(float seconds) override;

 private:
  WIDGET(PassThrough, uiPassThroughClick)
  WIDGET(Object, anchorPoint)
  WIDGET(Box, content)
  WIDGET(Image, contentTail)
  Handle<Object> bubbleOwner_;
};

class UIPopup_CurrencyBubbleDesc : public UIPopup<UIPopup_CurrencyBubbleDesc, UIPopup_CurrencyBubble> {
 public:
  void OnEnter(Handle<Object> bubbleOwner, Vec2 position, std::string title, std::string desc, std::string picture = {},
               bool isBelow = false);

 private:
  WIDGET(Image, img_Icon)
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
};

class UIPopup_CurrencyBubbleList : public UIPopup<UIPopup_CurrencyBubbleList, UIPopup_CurrencyBubble> {
 public:
  void OnEnter(Handle<Object> bubbleOwner, Vec2 position, Rewards rewards, std::string title = {});

 private:
  WIDGET(Object, rt_Content)
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
};

// Explains the currency in a bubble above `explainedWidget`, which is `bubbleOwner` or a part of it. Does nothing if
// there is no text for this currency.
void ShowCurrencyBubble(Object& bubbleOwner, const Object& explainedWidget, CurrencyType type);
