// A screen with several pages, of which one is shown at a time, and tabs to choose the page. The object of a page
// contains its widgets and names its tab. A tab has child objects with fixed names, which change when the page is
// chosen:
//
//   {"use": "layouts/kit/tab", "name": "HeroTab"}         // go_EnableTabObject, go_DisableTabObject, go_Noties
//   {"name": "Heroes", "HeroPage": {"tab": "HeroTab"}}    // class HeroPage : public UIPageController_Item
#pragma once

#include <functional>

#include "engine/world/template.h"
#include "ui/frame/ui_part.h"

class UIPageController_Item : public UIPart {
 public:
  // When the player taps the page's tab, `onTabTapped` is called with `pageNo`. Overrides must first call the function
  // of the base class.
  virtual void Initialize(int pageNo, std::function<void(int)> onTabTapped);
  virtual void OnEnter() {}
  virtual void OnExit() {}
  // Shows the page if its number is `chosenPageNo`, and hides it if not. Overrides must first call the function of the
  // base class.
  virtual void SetPage(int chosenPageNo);
  virtual void OutPage() {}                   // called when the player changes to another page of the menu
  virtual void Refresh() {}                   // called each time the page is chosen
  virtual void SetNoti() { SetNoti(false); }  // hides the tab's badge; overrides can show it
  void SetNoti(bool isBadgeVisible);

  int PageNo = 0;
  Ref<Object> tab;
  FIELDS(tab)

 private:
  Subscription tabSubscription_;
};

class UIPageController : public Component {
 public:
  void Initialize();  // finds the pages among the object's children; no page is visible yet
  void OnEnter();
  void OnExit();
  void OutPage();
  void SetPage(int page);  // chooses a page; must also be called when the screen is shown again, to refresh the page
  void RefreshNoti();

  template <class T>
  T* GetPage() const {  // the first page of this type, or null
    for (UIPageController_Item* item : pages_)
      if (T* page = dynamic_cast<T*>(item)) return page;
    return nullptr;
  }
  template <class T>
  T* GetPage(int pageNo) const {
    return pageNo >= 0 && pageNo < int(pages_.size()) ? dynamic_cast<T*>(pages_[size_t(pageNo)]) : nullptr;
  }

  int CurrentPage = 0;

 private:
  std::vector<UIPageController_Item*> pages_;  // in the order of the layout
};
