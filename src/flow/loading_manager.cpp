#include "flow/loading_manager.h"

#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "ui/frame/farewell.h"

COMPONENT(UILoading)
COMPONENT(UILoading_Title)
COMPONENT(UILoading_InGame)
COMPONENT(LoadingManager)

namespace {
constexpr int inFront = 500;
}

void UILoading_Title::LoadingStart(float gauge) {
  from_ = shown_ = target_ = gauge;
  passed_ = length_ = 0;
  loadingGauge->amount = gauge;
  auto picture = logos.find(LocalizeManager::CurrentLanguage());
  if (picture == logos.end()) picture = logos.find(LanguageType::NONE);
  if (picture != logos.end()) logo->SetPicture(picture->second);
}

void UILoading_Title::SetLoadingGauge(float fillAmount, float seconds) {
  from_ = shown_;
  target_ = fillAmount;
  passed_ = 0;
  length_ = seconds;
}

void UILoading_Title::Frame(float seconds) {
  passed_ += seconds;
  shown_ = length_ > 0 ? Lerp(from_, target_, std::min(passed_ / length_, 1.f)) : target_;
  loadingGauge->amount = shown_;
}

void UILoading_InGame::LoadingStart(float) {
  const Table_Tips* tips = Session::Current().IsInitialize ? Table_Tips::Instance() : nullptr;
  const TableTipData* drawn = tips ? tips->GetRandomTip() : nullptr;
  tip->SetActive(drawn != nullptr);
  if (!drawn) return;
  text->SetText("TIP : " + Translate(drawn->Text));
  const size_t index = size_t(drawn->ImgIndex);
  if (drawn->Type == CurrencyType::Hero)
    image->SetPicture(SpriteManager::GetCharacterSprite(CharacterType(drawn->ImgIndex), 3));
  else if (!pictures.empty())
    image->SetPicture(pictures[index < pictures.size() ? index : 0]);
}

void LoadingManager::SetLoading(bool isTitle) {
  Current().Owner().SetActive(false);
  isTitle_ = isTitle;
}

void LoadingManager::SetActiveUILoading(bool active) {
  if (!active) {
    constexpr int inFrontOfGains = 1001;  // which may fly already
    if (Canvas& screen = *canvas->Get<Canvas>(); screen.order == inFront) screen.SetOrder(inFrontOfGains);
    PlayClosingAnimation(*canvas);
  }
  Current().Owner().SetActive(active);
  Current().LoadingStart(0);
  canvas->SetActive(active);
}

void LoadingManager::Frame(float) {
  constexpr int behindPopups = 50;
  canvas->Get<Canvas>()->SetOrder(isTitle_ && OpenPopupCount() > 0 ? behindPopups : inFront);
}

void LoadingManager::SetUILoadingGauge(float fillAmount, float seconds) {
  Current().SetLoadingGauge(fillAmount, seconds);
}
