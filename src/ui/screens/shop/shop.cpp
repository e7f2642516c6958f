/*
 * Runs the menu page of the shop and its tabs. A change of menu reaches SetPage, which lets the
 * items of the shop refresh themselves and then selects a tab. Both OnFocus functions of the page
 * go to the shop through the navigator first; ScrollTo then selects the tab with the target and
 * scrolls to it. Signals about currencies, packages and the audition just set areBadgesDirty_,
 * from which OnLateUpdate refreshes the badges.
 */
#include "ui/screens/shop/shop.h"

#include <algorithm>

#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "ui/screens/shop/shop_recruits.h"

COMPONENT(UIOutGame_Shop_Content)
COMPONENT(UIOutGame_Shop_Page)
COMPONENT(UIOutGame_MenuPage_Shop)

// ---- one page ----

void UIOutGame_Shop_Page::SetPage(int page) {
  UIPageController_Item::SetPage(page);
  // A tab that isn't selected loses its scroll position, so the player doesn't return to the
  // middle of a list.
  if (page != PageNo) Owner().Get<Scroll>()->SetPosition({0, 1});
}

void UIOutGame_Shop_Page::Refresh() {
  constexpr bool onEnterPage = true;
  for (const UIOutGame_Shop_Content* section : Owner().GetAllInTree<UIOutGame_Shop_Content>(includeHidden))
    if (section->tutorial != TutorialType::None)
      section->Owner().SetActive(UserDataManager::IsClearTutorial(section->tutorial));
  // With onEnterPage, an audition without heroes gets new ones at once instead of closing its
  // curtain first.
  for (UIItem_Shop_HeroRecruitList_Special* audition :
       Owner().GetAllInTree<UIItem_Shop_HeroRecruitList_Special>(includeHidden))
    audition->Refresh(onEnterPage);
}

void UIOutGame_Shop_Page::OnFocus(const Object& target) {
  constexpr float distanceFromTop = 400;  // units between the upper edge of the visible area and the target
  Scroll& scroll = *Owner().Get<Scroll>();
  const Box* targetBox = Box::Find(target);
  const float visibleHeight = scroll.GetBox().Area().Size().y;
  if (!targetBox || visibleHeight <= 0) return;
  constexpr float horizontalCenter = 0.5f, minVerticalAlignment = 0.5f;  // positions in the visible area, from 0 to 1
  // With a visible height of 1600, the target is aligned at 1 - 400 / 1600 = 0.75. With 600 the
  // result would be 0.33, so the lower limit puts the target in the middle.
  const float verticalAlignment = 1 - distanceFromTop / visibleHeight;
  const Vec2 alignment{horizontalCenter, std::max(minVerticalAlignment, verticalAlignment)};
  scroll.ScrollSmoothlyTo(scroll.GetScrollRatioToShow(*targetBox, alignment));
}

// ---- the shop ----

void UIOutGame_MenuPage_Shop::Initialize() {
  UIOutGame_MenuPage::Initialize();
  pageController->Initialize();
  const auto markDirty = [this] { areBadgesDirty_ = true; };
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::None), markDirty);
  Listen(PlayerDataChanged(PlayerTopic::Packages), markDirty);
  Listen(PlayerDataChanged(PlayerTopic::SpecialRecruit), markDirty);
}

void UIOutGame_MenuPage_Shop::SetPage(::MenuType focused) {
  // Must be read before the base class handles the change, because the page could be active
  // afterwards.
  const bool isBeingOpened = focused == menuType && !Owner().IsActive();
  UIOutGame_MenuPage::SetPage(focused);
  if (focused != menuType) return pageController->OutPage();
  CallOnEnterOfShopItems(Owner());
  pageController->SetPage(isBeingOpened ? int(ShopPage::Package) : pageController->CurrentPage);
  areBadgesDirty_ = true;
}

void UIOutGame_MenuPage_Shop::OnLateUpdate(float) {
  // Clears the flag while reading it, so several signals in one frame cost one refresh.
  if (!std::exchange(areBadgesDirty_, false)) return;
  pageController->RefreshNoti();
  RefreshNoti();
}

void UIOutGame_MenuPage_Shop::OnFocus(const std::string& shopID) {
  constexpr bool skipAnimation = true;
  // Must come before ScrollTo: opening the shop selects the tab Package, which would undo an
  // earlier choice of tab.
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(menuType, skipAnimation);
  if (const UIItem_Shop_Package* package = GetPackageList(shopID)) ScrollTo(package);
}

UIItem_Shop_Package* UIOutGame_MenuPage_Shop::GetPackageList(const std::string& shopID) const {
  for (UIItem_Shop_Package* package : Owner().GetAllInTree<UIItem_Shop_Package>(includeHidden))
    if (package->shopID == shopID) return package;
  return nullptr;
}

void UIOutGame_MenuPage_Shop::OnFocus(ShopContent content) {
  constexpr bool skipAnimation = true;
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(menuType, skipAnimation);
  for (const UIOutGame_Shop_Content* section : Owner().GetAllInTree<UIOutGame_Shop_Content>(includeHidden))
    if (section->content == content) return ScrollTo(section);
}

void UIOutGame_MenuPage_Shop::ScrollTo(const Component* packageOrSection) {
  UIOutGame_Shop_Page* page = packageOrSection->Owner().GetInSelfOrParents<UIOutGame_Shop_Page>();
  if (!page) return;
  // Selecting the tab first also leaves its scroll position alone, since SetPage resets just the
  // other tabs.
  pageController->SetPage(page->PageNo);
  page->OnFocus(packageOrSection->Owner());
}
