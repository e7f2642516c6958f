// The menu page of the shop. It has three tabs that scroll: packages, heroes and resources.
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

// Return whether the tab or the Miracle Box needs a badge: whether it has something free, or something for currencies
// without another use. They are defined in ui/screens/home/menu_badges.cpp, with the rules of all other badges.
bool HasShopBadge(ShopPage page);
bool CanExchange();

class UIItem_Shop_Package;

// A section of a tab, to which OnFocus can scroll. It may be hidden until a tutorial is done.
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
  void OnFocus(const Object& target);  // scrolls to `target`; the player can stop that by scrolling

  // Stops the scrolling of this tab, or allows it again.
  void SetLockScroll(bool isLocked) { Owner().Get<Scroll>()->SetEnabled(!isLocked); }
};

class UIOutGame_MenuPage_Shop : public UIOutGame_MenuPage<UIOutGame_MenuPage_Shop> {
 public:
  void Initialize() override;
  void OnEnter() override { pageController->OnEnter(); }
  void OnExit() override { pageController->OnExit(); }
  void SetPage(::MenuType focused) override;

  // Open the shop and scroll to a package or a section.
  void OnFocus(const std::string& shopID);
  void OnFocus(ShopContent content);
  UIItem_Shop_Package* GetPackageList(const std::string& shopID) const;  // also finds hidden packages
  UIPageController& PageController() const { return *pageController; }

 protected:
  void LateFrame(float seconds) override;

 private:
  void Focus(const Component* target);
  WIDGET(UIPageController, pageController)
  bool areBadgesDirty_ = true;  // refreshes the badges of the tabs at the end of the frame
};
