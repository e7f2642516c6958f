#include "ui/frame/page.h"

COMPONENT(UIPageController)
COMPONENT(UIPageController_Item)

void UIPageController_Item::Initialize(int no, std::function<void(int)> callback) {
  PageNo = no;
  Object* unselectedTab = tab ? tab->Find("go_DisableTabObject") : nullptr;
  if (Button* button = unselectedTab ? unselectedTab->Get<Button>() : nullptr)
    tabSubscription_ = button->clicked.Listen([this, callback = std::move(callback)] { callback(PageNo); });
}

void UIPageController_Item::SetPage(int page) {
  const bool isChosen = page == PageNo;
  if (tab) {
    if (Object* selectedTab = tab->Find("go_EnableTabObject")) selectedTab->SetActive(isChosen);
    if (Object* unselectedTab = tab->Find("go_DisableTabObject")) unselectedTab->SetActive(!isChosen);
  }
  Owner().SetActive(isChosen);
  if (isChosen) Refresh();
}

void UIPageController_Item::SetNoti(bool active) {
  if (Object* badge = tab ? tab->Find("go_Noties") : nullptr) badge->SetActive(active);
}

void UIPageController::Initialize() {
  items_ = Owner().GetAllInTree<UIPageController_Item>(true);
  for (size_t no = 0; no < items_.size(); ++no) items_[no]->Initialize(int(no), [this](int page) { SetPage(page); });
  CurrentPage = 0;
}

void UIPageController::OnEnter() {
  for (UIPageController_Item* item : items_) item->OnEnter();
}
void UIPageController::OnExit() {
  for (UIPageController_Item* item : items_) item->OnExit();
}
void UIPageController::OutPage() {
  for (UIPageController_Item* item : items_) item->OutPage();
}

void UIPageController::SetPage(int page) {
  CurrentPage = page;
  for (UIPageController_Item* item : items_) item->SetPage(page);
}

void UIPageController::RefreshNoti() {
  for (UIPageController_Item* item : items_) item->SetNoti();
}
