// Bubbles that tell what a tapped thing is, or what is in it. One closes with the next tap anywhere, which also presses
// what it hits, and as soon as the thing it belongs to is gone or switched off.
//
// A place is that of the canvas, as WorldPosition() of any widget gives it.
#pragma once

#include "tables/table.h"
#include "ui/kit/popup.h"

// Moves a bubble's body so that all of it is on the screen. Its tail is no child of it, and stays where it points to.
void KeepInsideCanvas(Box& body);

template <class T>
class UIPopup_CurrencyBubble : public UIPopup<T> {
 public:
  void Initialize() override {
    this->Listen(uiPassThroughClick->touched, [this] { this->Close(); });
  }

 protected:
  void Place(Handle<Object> owner, Vec2 position) {
    owner_ = owner;
    place->SetPosition(position);
    KeepInsideCanvas(*content);
  }
  void Frame(float) override {
    if (!owner_ || !owner_->IsActive()) this->Close();
  }

 private:
  WIDGET(PassThrough, uiPassThroughClick)
  WIDGET(Object, place)
  WIDGET(Box, content)
  Handle<Object> owner_;
};

class UIPopup_CurrencyBubbleDesc : public UIPopup_CurrencyBubble<UIPopup_CurrencyBubbleDesc> {
 public:
  void OnEnter(Handle<Object> owner, Vec2 position, std::string title, std::string desc);

 private:
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
};

class UIPopup_CurrencyBubbleList : public UIPopup_CurrencyBubble<UIPopup_CurrencyBubbleList> {
 public:
  void OnEnter(Handle<Object> owner, Vec2 position, Rewards rewards, std::string title = {});

 private:
  WIDGET(Object, rt_Content)
  WIDGET(Object, go_Title)
  WIDGET(Label, txt_Title)
};
