/*
 * Shows one of two loading screens on a shared canvas and passes progress on to it. SetLoading
 * hides the present screen and picks the next one; SetActiveUILoading must follow to show it, and
 * restarts it from 0. Later gauge calls only set a target, which the title screen approaches in
 * its own updates.
 */
#include "flow/loading_manager.h"

#include "foundation/runtime/localize_manager.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/session.h"
#include "media/sprite_manager.h"
#include "tables/language.h"
#include "tables/profile.h"
#include "tables/skill.h"
#include "ui/frame/closing_animation.h"

COMPONENT(UILoading)
COMPONENT(UILoading_Title)
COMPONENT(UILoading_InGame)
COMPONENT(LoadingManager)

namespace {
constexpr int normalCanvasOrder = 500;
}

void UILoading_Title::LoadingStart(float progress) {
  startProgress_ = shownProgress_ = targetProgress_ = progress;
  secondsSinceMoveStart_ = totalMoveSeconds_ = 0;
  loadingGauge->fillRatio = progress;
  auto languageLogo = logos.find(LocalizeManager::CurrentLanguage());
  if (languageLogo == logos.end()) languageLogo = logos.find(LanguageType::NONE);
  if (languageLogo != logos.end()) logo->SetPicture(languageLogo->second);
}

void UILoading_Title::SetLoadingGauge(float progress, float seconds) {
  startProgress_ = shownProgress_;
  targetProgress_ = progress;
  secondsSinceMoveStart_ = 0;
  totalMoveSeconds_ = seconds;
}

void UILoading_Title::OnUpdate(float seconds) {
  secondsSinceMoveStart_ += seconds;
  // A duration of 0 puts the bar at its target and avoids a division by zero.
  const float moveRatio = totalMoveSeconds_ > 0 ? std::min(secondsSinceMoveStart_ / totalMoveSeconds_, 1.f) : 1;
  shownProgress_ = Lerp(startProgress_, targetProgress_, moveRatio);
  loadingGauge->fillRatio = shownProgress_;
}

void UILoading_InGame::LoadingStart(float) {
  const bool areTablesLoaded = Session::Current().HasLoadedScene;
  const Table_Tips* tipTable = areTablesLoaded ? Table_Tips::Instance() : nullptr;
  const TableTipData* randomTip = tipTable ? tipTable->GetRandomTip() : nullptr;
  tip->SetActive(randomTip != nullptr);
  if (!randomTip) return;
  text->SetText("TIP : " + Translate(randomTip->Text));
  const bool isAboutHero = randomTip->Type == CurrencyType::Hero;
  if (isAboutHero) {
    image->SetPicture(SpriteManager::GetCharacterSprite(CharacterType(randomTip->ImgIndex), maxStep));
  } else if (!pictures.empty()) {
    const size_t pictureIndex = size_t(randomTip->ImgIndex);
    // An index outside the list shows the first picture. A negative one counts as outside too,
    // since the cast to size_t makes it huge.
    image->SetPicture(pictures[pictureIndex < pictures.size() ? pictureIndex : 0]);
  }
}

void LoadingManager::SetLoading(bool isTitle) {
  GetCurrentScreen().Owner().SetActive(false);
  usesTitleScreen_ = isTitle;
}

void LoadingManager::SetActiveUILoading(bool active) {
  if (!active) {
    constexpr int orderInFrontOfRewards = 1001;  // icons of rewards may already be flying
    Canvas& canvas = *loadingCanvas->Get<Canvas>();
    // If OnUpdate has put the canvas behind an open popup, it stays there, so that the closing
    // screen doesn't cover the popup.
    if (canvas.order == normalCanvasOrder) canvas.SetOrder(orderInFrontOfRewards);
    PlayClosingAnimation(*loadingCanvas);
  }
  GetCurrentScreen().Owner().SetActive(active);
  constexpr float startProgress = 0;
  GetCurrentScreen().LoadingStart(startProgress);
  loadingCanvas->SetActive(active);
}

void LoadingManager::OnUpdate(float) {
  constexpr int orderBehindPopups = 50;
  const bool isPopupOverTitle = usesTitleScreen_ && OpenPopupCount() > 0;
  loadingCanvas->Get<Canvas>()->SetOrder(isPopupOverTitle ? orderBehindPopups : normalCanvasOrder);
}

void LoadingManager::SetUILoadingGauge(float progress, float seconds) {
  // Has no effect on the picture with a tip, which keeps the empty SetLoadingGauge of its base
  // class.
  GetCurrentScreen().SetLoadingGauge(progress, seconds);
}
