// Pages, of which one is shown at a time, and tabs to choose it. A page's object has its content, and names its tab. A
// tab has parts with fixed names, which change when it is chosen:
//
//   {"use": "layouts/kit/tab", "name": "HeroTab"}         // go_EnableTabObject, go_DisableTabObject, go_Noties
//   {"name": "Heroes", "HeroPage": {"tab": "HeroTab"}}    // class HeroPage : public UIPageController_Item
#pragma once

#include <functional>

#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

class UIPageController_Item : public UIPart {
 public:
  virtual void Initialize(int no, std::function<void(int)> callback);  // an override must call it first
  virtual void OnEnter() {}
  virtual void OnExit() {}
  virtual void SetPage(int page);             // an override must call it first
  virtual void OutPage() {}                   // another page of the menu was chosen
  virtual void Refresh() {}                   // called each time the page is chosen
  virtual void SetNoti() { SetNoti(false); }  // sets whether the tab has a mark for the player
  void SetNoti(bool active);

  int PageNo = 0;
  Ref<Object> tab;
  FIELDS(tab)

 private:
  Subscription clicked_;
};

class UIPageController : public Component {
 public:
  void Initialize();  // doesn't show a page yet
  void OnEnter();
  void OnExit();
  void OutPage();
  void SetPage(int page);  // also called when the screen is shown again
  void RefreshNoti();

  template <class T>
  T* GetPage() const {  // the first of this kind, or null
    for (UIPageController_Item* item : items_)
      if (T* page = dynamic_cast<T*>(item)) return page;
    return nullptr;
  }
  template <class T>
  T* GetPage(int no) const {
    return no >= 0 && no < int(items_.size()) ? dynamic_cast<T*>(items_[size_t(no)]) : nullptr;
  }

  int CurrentPage = 0;

 private:
  std::vector<UIPageController_Item*> items_;  // all pages below it, in the order of the tree
};
