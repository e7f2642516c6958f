/*
 * Shows a card for each chapter and one shared details panel, which moves below the tapped card.
 * Initialize() creates the cards, and OnEnter() resets the selection, scrolls to the current
 * chapter and presents a newly opened one. Cards report taps through a callback to
 * SelectOrDeselectItem(), the only place that changes selectedItem_. Quest signals lead to
 * RefreshNoti(), which updates the cards and, if a chapter is selected, the panel.
 */
#include "ui/screens/stages/chapter_select.h"

#include <cmath>

#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/session.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/quest_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/chapters.h"
#include "playerdata/rules/claims.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "tables/stage.h"
#include "tables/stage_number.h"
#include "ui/kit/rewards/skip_animations.h"
#include "ui/screens/goals/chapter_achievement.h"
#include "ui/screens/stages/stage_card.h"

POPUP(UIPopup_ChapterSelect)
POPUP(UIPopup_ChapterSelect_New)
COMPONENT(UIPopup_ChapterSelect_Item)
COMPONENT(UIPopup_ChapterSelect_Info)

namespace {
std::string TranslateWithNumber(const char* key, int number) { return FormatText(Translate(key), number); }
// Rounds down, so that 100% appears only when the ratio reaches 1. For example, 0.999 gives 99%.
std::string FormatPercent(float ratio) { return FormatText("{0}%", int(std::floor(ratio * 100))); }
}  // namespace

// ---- the card of a chapter ----

void UIPopup_ChapterSelect_Item::Initialize(int chapter, std::function<void(UIPopup_ChapterSelect_Item&)> onSelect) {
  Chapter = chapter;
  // Must not be empty, because a tap calls it without a check.
  onSelect_ = std::move(onSelect);
  // The gauge gets its range before Refresh() sets its target.
  gauge->Initialize(emptyGauge, fullGauge);
  const bool isReleased = Table_InGameStage::Instance()->IsPlayableChapterLevel(chapter);
  Diner->Owner().SetActive(isReleased);
  if (isReleased) Diner->Show(chapter);
  txt_Title->SetText(TranslateWithNumber("Desc_Branch", chapter));
  // The card after the last playable chapter can't be unlocked yet, so it gets a cup and another
  // text instead of the lock.
  img_Lock->SetPicture(isReleased ? "icon/menu-lock" : "ui/cup");
  const int previousChapter = chapter - 1;
  // Both texts receive the number of the chapter before: the card of chapter 4 names chapter 3.
  txt_Lock->SetText(TranslateWithNumber(isReleased ? "Desc_ChapterLock" : "Desc_ChapterSoon", previousChapter));
  Refresh();
}

void UIPopup_ChapterSelect_Item::Refresh() {
  const Chapters::State state = Chapters::GetState(Chapter);
  // Only the Hidden state removes the card. In other states that aren't Open, it stays visible
  // with go_Disable.
  Owner().SetActive(state != Chapters::State::Hidden);
  const bool isOpen = state == Chapters::State::Open;
  go_Enable->SetActive(isOpen);
  go_Disable->SetActive(!isOpen);
  const bool isCurrent = Chapter == UserDataManager::SelectedChapterNo();
  go_Current->SetActive(isCurrent);
  constexpr float normalHeight = 500;
  // The card of the current chapter is taller than the others.
  const float extraHeight = isCurrent ? 250 : 0, dinerPictureOffset = -0.6f * extraHeight;
  Box& card = *Box::Find(Owner());
  // The current card becomes 750 high, the others 500. Setting the height on each refresh also
  // shrinks a card whose chapter is no longer the current one.
  card.SetSize({card.size.x, normalHeight + extraHeight});
  // Equal offsets for both corners move the picture without changing its size: by -150 on the
  // current card, by 0 on the others.
  Box::Find(Diner->Owner())->SetCornerOffsetsFromAnchor({0, dinerPictureOffset}, {0, dinerPictureOffset});
  go_Noti->SetActive(isOpen && Claims::HasClaimableChapterReward(Chapter));
  const float progress = Claims::GetChapterProgress(Chapter);
  gauge->SetTarget(progress, withoutAnimation);
  txt_Progress->SetText(FormatPercent(progress));
}

// ---- the details of a chapter ----

void UIPopup_ChapterSelect_Info::Show(int chapter) {
  // Must be set before Refresh(), which reads it. The click handlers use it too.
  chapter_ = chapter;
  gauge->Initialize(emptyGauge, fullGauge);
  txt_Title->SetText(Translate(FormatText("ChapterName_Normal_{0:D2}", chapter)));
  const bool isCurrent = chapter == UserDataManager::SelectedChapterNo();
  const bool isOpen = Chapters::GetState(chapter) == Chapters::State::Open;
  go_Current->SetActive(isCurrent);
  // The two objects aren't opposites: if the chapter is open and already the current one, neither
  // is shown.
  go_ChapterSelect_Enable->SetActive(!isCurrent && isOpen);
  go_ChapterSelect_Disable->SetActive(!isOpen);
  const int previousChapter = chapter - 1;
  txt_ChapterLock->SetText(TranslateWithNumber("Desc_ChapterLock", previousChapter));
  Refresh();
}

void UIPopup_ChapterSelect_Info::Refresh() {
  const float progress = Claims::GetChapterProgress(chapter_);
  gauge->SetTarget(progress, withoutAnimation);
  txt_Progress->SetText(FormatPercent(progress));
  go_Noti->SetActive(Claims::HasClaimableChapterReward(chapter_));
}

void UIPopup_ChapterSelect_Info::OnClick_ChapterAchievement() { UIPopup_ChapterAchievement::Open(chapter_); }

void UIPopup_ChapterSelect_Info::OnClick_Enter() {
  // While a scene is loading, the first check stops the tap before Select() can change the
  // chapter. If Select() refuses the chapter, the scene stays as it is.
  if (Session::Current().IsLoading || !Chapters::Select(chapter_)) return;
  Session::Current().IsLastClearStage = false;
  SceneChanger::Get().ChangeToRestaurant();
}

// ---- the popup ----

void UIPopup_ChapterSelect::Initialize() {
  // The last card announces the next chapter, which can't be played yet.
  const int comingSoonChapter = Table_InGameStage::Instance()->MaxChapter + 1;
  // If MaxChapter is 10, this creates eleven cards. Chapter 1 gets index 0, which is why OnEnter()
  // subtracts 1 before it scrolls.
  for (int chapter = 1; chapter <= comingSoonChapter; ++chapter) {
    auto* item = CreateObject("layouts/cells/chapter-card", *rt_Content).Get<UIPopup_ChapterSelect_Item>();
    item->Initialize(chapter, [this](UIPopup_ChapterSelect_Item& tappedItem) { SelectOrDeselectItem(&tappedItem); });
    items_.push_back(item);
  }
  for (const QuestType type : {QuestType::Chapter, QuestType::ChapterProgress})
    Listen(QuestManager::OnQuestRefresh(type), [this] { RefreshNoti(); });
}

void UIPopup_ChapterSelect::OnEnter() {
  // Passing null deselects whatever was selected and hides the details.
  SelectOrDeselectItem(nullptr);
  const int currentItemIndex = UserDataManager::SelectedChapterNo() - 1;
  ScrollToItem(currentItemIndex);
  int newChapter = 0;
  for (const UIPopup_ChapterSelect_Item* item : items_) {
    const bool isOpen = Chapters::GetState(item->Chapter) == Chapters::State::Open;
    const bool isReleased = Table_InGameStage::Instance()->IsPlayableChapterLevel(item->Chapter);
    // The cards are in ascending order and a later match replaces an earlier one, so of several
    // new chapters the highest is presented.
    if (isOpen && isReleased && UserDataManager::IsNewOpenChapter(item->Chapter)) newChapter = item->Chapter;
  }
  // Must come after the loop, which still reads these marks, and before the signal, so that
  // listeners find them already cleared.
  UserDataManager::ClearNewOpenChapter();
  QuestManager::SendQuestRefresh(QuestType::ChapterProgress);  // removes the badge of the button on the main page
  if (newChapter > 0) UIPopup_ChapterSelect_New::Open(newChapter);
}

void UIPopup_ChapterSelect::ScrollToItem(int itemIndex) {
  // Without cards, the upper limit of the clamp would be -1, below its lower limit, which
  // std::clamp doesn't allow.
  if (items_.empty()) return;
  const size_t nearestItemIndex = size_t(std::clamp(itemIndex, 0, int(items_.size()) - 1));
  Scrollrect->SetPosition(Scrollrect->GetScrollRatioToShow(*Box::Find(items_[nearestItemIndex]->Owner())));
}

void UIPopup_ChapterSelect::RefreshNoti() {
  // Without a selection the panel is hidden, and Show() refreshes it when it opens.
  if (selectedItem_) info->Refresh();
  for (UIPopup_ChapterSelect_Item* item : items_) item->Refresh();
}

UIPopup_ChapterSelect_Item* UIPopup_ChapterSelect::GetChapterItem(int chapter) const {
  for (UIPopup_ChapterSelect_Item* item : items_)
    if (item->Chapter == chapter) return item;
  return nullptr;
}

// Shows the details of a chapter below its card. A second tap on the card hides them.
void UIPopup_ChapterSelect::SelectOrDeselectItem(UIPopup_ChapterSelect_Item* item) {
  const bool isReleased = item && Table_InGameStage::Instance()->IsPlayableChapterLevel(item->Chapter);
  const bool isSecondTap = item == selectedItem_;
  // A tap on the card of a chapter that isn't released also ends here with null, so it closes open
  // details instead of moving them.
  selectedItem_ = isReleased && !isSecondTap ? item : nullptr;
  // Hiding the panel first makes the activation below a real change, even if the details move
  // directly from one card to another.
  info->Owner().SetActive(false);
  if (!selectedItem_) return;
  constexpr int lastIndex = -1;
  info->Owner().SetSiblingIndex(lastIndex);  // so that the details don't count in the index of the card
  // A card at index 2 puts the details at index 3. Had they stayed above the card, its index would
  // have been one too high.
  info->Owner().SetSiblingIndex(selectedItem_->Owner().Index() + 1);
  info->Owner().SetActive(true);  // plays the opening animation
  info->Show(selectedItem_->Chapter);
  Scrollrect->ScrollSmoothlyTo(Scrollrect->GetScrollRatioToShow(*Box::Find(info->Owner())));
}

// ---- a new chapter ----

void UIPopup_ChapterSelect_New::OnEnter(int chapter) {
  // The count doesn't depend on the chapter, so the same stage number is used for each new
  // chapter.
  const int lastStage = Function::GetStageCount();
  Owner().Find<UIPopup_StageList_ListItem_StageInfo>("Place")->Show(chapter, lastStage);
  Diner->Show(chapter);
  txt_Branch->SetText(TranslateWithNumber("Desc_Branch", chapter));
  info->Show(chapter);
}

void UIPopup_ChapterSelect_New::OnClick_SkipDelays() { SkipAnimations(Owner()); }
