// The shop: packages, recruits, and supplies, each on a page of its own that scrolls.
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

// Whether something there can be had for nothing, or for what the player has no other use for. The code of both stands
// with that of the other dots, in ui/screens/home/menu_notices.cpp.
bool HasShopBadge(ShopPage page);
bool CanExchange();

class UIItem_Shop_Package;

// A section: others lead the player there. It may wait for a lesson.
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
  void OnFocus(const Object& target);  // scrolls there, until the player does
  void SetLockScroll(bool isLocked) { Owner().Get<Scroll>()->SetEnabled(!isLocked); }
};

class UIOutGame_MenuPage_Shop : public UIOutGame_MenuPage<UIOutGame_MenuPage_Shop> {
 public:
  void Initialize() override;
  void OnEnter() override { pageController->OnEnter(); }
  void OnExit() override { pageController->OnExit(); }
  void SetPage(::MenuType focused) override;

  // Opens the shop where a package or a section stands.
  void OnFocus(const std::string& shopID);
  void OnFocus(ShopContent content);
  UIItem_Shop_Package* GetPackageList(const std::string& shopID) const;  // its cell, also if nobody gets to see it
  UIPageController& PageController() const { return *pageController; }

 protected:
  void LateFrame(float seconds) override;

 private:
  void Focus(const Component* target);
  WIDGET(UIPageController, pageController)
  bool isStale_ = true;  // the dots of the tabs
};
