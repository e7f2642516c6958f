// The menu page of the shop. It has three scrollable tabs: packages, heroes and resources.
#pragma once

#include "engine/view/widgets/scroll.h"
#include "foundation/ids/tutorial_type.h"
#include "ui/frame/page.h"
#include "ui/screens/home/menu.h"

#define SHOP_PAGES(X) X(Package, 0) X(Hero, 1) X(Asset, 2)
ENUM(ShopPage, int, SHOP_PAGES)

// clang-format off
#define SHOP_CONTENTS(X) \
  X(Gold, 0) X(Gem, 1) X(Energy, 2) X(SilverBell, 3) X(GoldenBell, 4) X(SilverBox_Relic, 5) X(GoldenBox_Relic, 6) \
  X(Bell, 7) X(Crystal, 8) X(SpecialItem, 9) X(SpecialRecruit, 10) X(DailyShop, 11) X(Exchange, 12)
ENUM(ShopContent, int, SHOP_CONTENTS)
// clang-format on

// These functions are defined in ui/screens/home/menu_badges.cpp, together with the rules of all other badges.
bool HasShopBadge(ShopPage page);  // whether this tab of the shop has a badge
bool CanAffordAnyExchange();       // whether the player can pay for an exchange of the Miracle Box

class UIItem_Shop_Package;

// A section of a tab. If `tutorial` is set, the section is hidden until this tutorial is done.
class UIOutGame_Shop_Content : public UIPart {
 public:
  ShopContent content = ShopContent::Gold;
  TutorialType tutorial = TutorialType::None;
  FIELDS(content, tutorial)
};

class UIOutGame_Shop_Page : public UIPageController_Item {
 public:
  void SetPage(int page) override;
  void Refresh() override;
  void SetNoti() override { UIPageController_Item::SetNoti(HasShopBadge(ShopPage(PageNo))); }
  void OnFocus(const Object& target);  // scrolls smoothly to `target`, but stops if the player scrolls

  // Stops or allows the scrolling of this tab.
  void SetLockScroll(bool isLocked) { Owner().Get<Scroll>()->SetEnabled(!isLocked); }
};

class UIOutGame_MenuPage_Shop : public UIOutGame_MenuPage<UIOutGame_MenuPage_Shop> {
 public:
  void Initialize() override;
  void OnEnter() override { pageController->OnEnter(); }
  void OnExit() override { pageController->OnExit(); }
  void SetPage(::MenuType focused) override;

  // Opens the shop and scrolls to a package or section.
  void OnFocus(const std::string& shopID);
  void OnFocus(ShopContent content);
  UIItem_Shop_Package* GetPackageList(const std::string& shopID) const;  // also finds hidden packages
  UIPageController& PageController() const { return *pageController; }

 protected:
  void OnLateUpdate(float seconds) override;

 private:
  void ScrollTo(const Component* packageOrSection);
  WIDGET(UIPageController, pageController)
  bool areBadgesDirty_ = true;  // whether the badges must be refreshed at the end of this frame
};
