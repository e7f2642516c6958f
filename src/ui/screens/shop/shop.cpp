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
  if (page != PageNo) Owner().Get<Scroll>()->SetPosition({0, 1});
}

void UIOutGame_Shop_Page::Refresh() {
  for (const UIOutGame_Shop_Content* section : Owner().GetAllInTree<UIOutGame_Shop_Content>(true))
    if (section->tutorial != TutorialType::None)
      section->Owner().SetActive(UserDataManager::IsClearTutorial(section->tutorial));
  for (UIItem_Shop_HeroRecruitList_Special* audition : Owner().GetAllInTree<UIItem_Shop_HeroRecruitList_Special>(true))
    audition->Refresh(true);
}

void UIOutGame_Shop_Page::OnFocus(const Object& target) {
  constexpr float distanceFromTop = 400;  // from the top of the visible area to the target
  Scroll& scroll = *Owner().Get<Scroll>();
  const Box* targetBox = Box::Find(target);
  const float height = scroll.GetBox().Area().Size().y;
  if (targetBox && height > 0)
    scroll.ScrollSmoothlyTo(scroll.GetPositionFor(*targetBox, {0.5f, std::max(0.5f, 1 - distanceFromTop / height)}));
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
  const bool isOpened = focused == menuType && !Owner().IsActive();
  UIOutGame_MenuPage::SetPage(focused);
  if (focused != menuType) return pageController->OutPage();
  EnterShopItems(Owner());
  pageController->SetPage(isOpened ? int(ShopPage::Package) : pageController->CurrentPage);
  areBadgesDirty_ = true;
}

void UIOutGame_MenuPage_Shop::LateFrame(float) {
  if (!std::exchange(areBadgesDirty_, false)) return;
  pageController->RefreshNoti();
  RefreshNoti();
}

void UIOutGame_MenuPage_Shop::OnFocus(const std::string& shopID) {
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(menuType, true);
  if (const UIItem_Shop_Package* package = GetPackageList(shopID)) Focus(package);
}

UIItem_Shop_Package* UIOutGame_MenuPage_Shop::GetPackageList(const std::string& shopID) const {
  for (UIItem_Shop_Package* package : Owner().GetAllInTree<UIItem_Shop_Package>(true))
    if (package->shopID == shopID) return package;
  return nullptr;
}

void UIOutGame_MenuPage_Shop::OnFocus(ShopContent content) {
  UIOutGame_NavigatorController::Instance()->OnFocusMenu(menuType, true);
  for (const UIOutGame_Shop_Content* section : Owner().GetAllInTree<UIOutGame_Shop_Content>(true))
    if (section->content == content) return Focus(section);
}

void UIOutGame_MenuPage_Shop::Focus(const Component* target) {
  UIOutGame_Shop_Page* page = target->Owner().GetInParents<UIOutGame_Shop_Page>();
  if (!page) return;
  pageController->SetPage(page->PageNo);
  page->OnFocus(target->Owner());
}
