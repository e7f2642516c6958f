// Speech bubbles that explain a tapped widget, or list what is in it. A bubble closes with the next tap anywhere; this
// tap also reaches the widget behind the bubble. A bubble also closes when its owner, the tapped widget, is hidden or
// destroyed.
//
// All positions are canvas positions, as WorldPosition() of a widget returns them.
#pragma once

#include "tables/table.h"
#include "ui/frame/popup.h"

// Moves the body of a bubble so that it is completely on the screen. The tail of the bubble must not be a child of the
// body, because it has to keep pointing to the owner.
void MoveIntoCanvas(Box& body);

class UIPopup_CurrencyBubble : public IUIPopup {
 public:
  void Initialize() override;

 protected:
  // Moves the bubble above or below `position`. Opens it below if there isn't enough space above.
  void PlaceBubble(Handle<Object> owner, Vec2 position, bool isBelow = false);
  void Frame(float seconds) override;

 private:
  WIDGET(PassThrough, uiPassThroughClick)
  WIDGET(Object, anchorPoint)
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

// Opens a bubble above `picture` that explains the currency. Does nothing if there is no text for this currency.
void ShowCurrencyBubble(Object& owner, const Object& picture, CurrencyType type);
