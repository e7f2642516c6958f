#include "ui/frame/page.h"

COMPONENT(UIPageController)
COMPONENT(UIPageController_Item)

void UIPageController_Item::Initialize(int no, std::function<void(int)> callback) {
  PageNo = no;
  Object* choice = tab ? tab->Find("go_DisableTabObject") : nullptr;
  if (Button* button = choice ? choice->Get<Button>() : nullptr)
    clicked_ = button->clicked.Listen([this, callback = std::move(callback)] { callback(PageNo); });
}

void UIPageController_Item::SetPage(int page) {
  const bool isChosen = page == PageNo;
  if (tab) {
    if (Object* on = tab->Find("go_EnableTabObject")) on->SetActive(isChosen);
    if (Object* off = tab->Find("go_DisableTabObject")) off->SetActive(!isChosen);
  }
  Owner().SetActive(isChosen);
  if (isChosen) Refresh();
}

void UIPageController_Item::SetNoti(bool active) {
  if (Object* notice = tab ? tab->Find("go_Noties") : nullptr) notice->SetActive(active);
}

void UIPageController::Initialize() {
  items_ = Owner().All<UIPageController_Item>(true);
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
