/*
 * Connects tabs with pages and passes the screen's events on to the pages. A tapped tab reports
 * its page number to the controller, whose SetPage tells each page the choice, so that a page
 * shows or hides itself.
 */
#include "ui/frame/page.h"

COMPONENT(UIPageController)
COMPONENT(UIPageController_Item)

void UIPageController_Item::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  PageNo = pageNo;
  Object* unselectedTab = tab ? tab->Find("go_DisableTabObject") : nullptr;
  // Listens only to the unselected look of the tab, which SetPage hides once the page is chosen.
  if (Button* button = unselectedTab ? unselectedTab->Get<Button>() : nullptr)
    tabSubscription_ = button->clicked.Listen([this, onTabTapped = std::move(onTabTapped)] { onTabTapped(PageNo); });
}

void UIPageController_Item::SetPage(int chosenPageNo) {
  const bool isChosen = chosenPageNo == PageNo;
  if (tab) {
    if (Object* selectedTab = tab->Find("go_EnableTabObject")) selectedTab->SetActive(isChosen);
    if (Object* unselectedTab = tab->Find("go_DisableTabObject")) unselectedTab->SetActive(!isChosen);
  }
  Owner().SetActive(isChosen);
  // Also runs if the page was already chosen, so a repeated SetPage refreshes it.
  if (isChosen) Refresh();
}

void UIPageController_Item::SetNoti(bool isBadgeVisible) {
  if (Object* badge = tab ? tab->Find("go_Noties") : nullptr) badge->SetActive(isBadgeVisible);
}

void UIPageController::Initialize() {
  // Hidden pages must be found too, or they would get no number and couldn't be chosen.
  pages_ = Owner().GetAllInTree<UIPageController_Item>(includeHidden);
  const auto onTabTapped = [this](int pageNo) { SetPage(pageNo); };
  for (size_t pageNo = 0; pageNo < pages_.size(); ++pageNo) pages_[pageNo]->Initialize(int(pageNo), onTabTapped);
  CurrentPage = 0;
}

void UIPageController::OnEnter() {
  for (UIPageController_Item* item : pages_) item->OnEnter();
}
void UIPageController::OnExit() {
  for (UIPageController_Item* item : pages_) item->OnExit();
}
void UIPageController::OutPage() {
  for (UIPageController_Item* item : pages_) item->OutPage();
}

void UIPageController::SetPage(int page) {
  // Set first, so that a page's Refresh already reads the new number.
  CurrentPage = page;
  for (UIPageController_Item* item : pages_) item->SetPage(page);
}

void UIPageController::RefreshNoti() {
  for (UIPageController_Item* item : pages_) item->SetNoti();
}
