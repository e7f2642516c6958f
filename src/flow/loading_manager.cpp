#include "flow/loading_manager.h"

#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "ui/frame/closing_animation.h"

COMPONENT(UILoading)
COMPONENT(UILoading_Title)
COMPONENT(UILoading_InGame)
COMPONENT(LoadingManager)

namespace {
constexpr int normalOrder = 500;
}

void UILoading_Title::LoadingStart(float progress) {
  startProgress_ = shownProgress_ = targetProgress_ = progress;
  elapsedTime_ = duration_ = 0;
  loadingGauge->fillRatio = progress;
  auto picture = logos.find(LocalizeManager::CurrentLanguage());
  if (picture == logos.end()) picture = logos.find(LanguageType::NONE);
  if (picture != logos.end()) logo->SetPicture(picture->second);
}

void UILoading_Title::SetLoadingGauge(float progress, float seconds) {
  startProgress_ = shownProgress_;
  targetProgress_ = progress;
  elapsedTime_ = 0;
  duration_ = seconds;
}

void UILoading_Title::Frame(float seconds) {
  elapsedTime_ += seconds;
  shownProgress_ =
      duration_ > 0 ? Lerp(startProgress_, targetProgress_, std::min(elapsedTime_ / duration_, 1.f)) : targetProgress_;
  loadingGauge->fillRatio = shownProgress_;
}

void UILoading_InGame::LoadingStart(float) {
  const Table_Tips* tips = Session::Current().HasLoadedScene ? Table_Tips::Instance() : nullptr;
  const TableTipData* randomTip = tips ? tips->GetRandomTip() : nullptr;
  tip->SetActive(randomTip != nullptr);
  if (!randomTip) return;
  text->SetText("TIP : " + Translate(randomTip->Text));
  const size_t index = size_t(randomTip->ImgIndex);
  if (randomTip->Type == CurrencyType::Hero)
    image->SetPicture(SpriteManager::GetCharacterSprite(CharacterType(randomTip->ImgIndex), 3));
  else if (!pictures.empty())
    image->SetPicture(pictures[index < pictures.size() ? index : 0]);
}

void LoadingManager::SetLoading(bool isTitle) {
  Current().Owner().SetActive(false);
  isTitle_ = isTitle;
}

void LoadingManager::SetActiveUILoading(bool active) {
  if (!active) {
    constexpr int rewardsOrder = 1001;  // in front of reward icons, which may already be flying
    if (Canvas& screen = *canvas->Get<Canvas>(); screen.order == normalOrder) screen.SetOrder(rewardsOrder);
    PlayClosingAnimation(*canvas);
  }
  Current().Owner().SetActive(active);
  Current().LoadingStart(0);
  canvas->SetActive(active);
}

void LoadingManager::Frame(float) {
  constexpr int behindPopupsOrder = 50;
  canvas->Get<Canvas>()->SetOrder(isTitle_ && OpenPopupCount() > 0 ? behindPopupsOrder : normalOrder);
}

void LoadingManager::SetUILoadingGauge(float progress, float seconds) { Current().SetLoadingGauge(progress, seconds); }
