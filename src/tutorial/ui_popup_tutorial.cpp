/*
 * Shows the guide with one text of a tutorial, types it letter by letter and keeps her away from
 * what the player has to see. OnEnter stores the tap callback and passes the type and number to
 * SetTutorial, which finds the table entry, starts the typing and chooses a place. From then on,
 * OnLateUpdate moves the guide again if the highlight moves, and adds letters in real time, so a
 * paused battle doesn't stop them. OnClick first completes the text, and with the next tap hands
 * control back to the waiting tutorial.
 */
#include "tutorial/ui_popup_tutorial.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/world/world.h"
#include "media/positions.h"
#include "restaurant/out_game_stage.h"
#include "tables/language.h"
#include "tutorial/conditions.h"
#include "tutorial/ui_tutorial.h"
#include "ui/screens/heroes/collection.h"
#include "ui/screens/heroes/hero_change.h"
#include "ui/screens/heroes/hero_info.h"

POPUP(UIPopup_Tutorial)

using enum TutorialType;

namespace {
// The values are indices into Places, so both must keep the same order. Highest can be requested
// by the table, but MoveGuideAwayFromHighlight doesn't try it as an alternative.
enum GuidePlace : uint8_t { Top, Middle, Bot, Highest };
struct TutorialText {
  TutorialType type;
  int textNo;  // the number of the text; 0 if the tutorial has only this text
  const char* key;
  GuidePlace place;
};
// SetTutorial takes the first entry that fits. An entry with number 0 fits any number, so it must
// be the only one of its type.
constexpr TutorialText tutorialTexts[] = {
    {Tutorial_TouchToGetExp, 1, "Tuto_FirstTouchToGetExp_01", Bot},
    {Tutorial_TouchToGetExp, 2, "Tuto_FirstTouchToGetExp_02", Bot},
    {Tutorial_Evolution, 0, "Tuto_Evolution_02", Middle},
    {Tutorial_RecipeGet, 0, "Tuto_RecipeGet_01", Bot},
    {Tutorial_FacilityOpen_FirePit, 1, "Tuto_FacilityOpen_FirePit_01", Bot},
    {Tutorial_FacilityOpen_FirePit, 2, "Tuto_FacilityOpen_FirePit_02", Bot},
    {Tutorial_FacilityOpen_Table, 1, "Tuto_FacilityOpen_Table_01", Bot},
    {Tutorial_FacilityOpen_Table, 2, "Tuto_FacilityOpen_Table_02", Bot},
    {Tutorial_FacilityOpen_Table, 3, "Tuto_FacilityOpen_Table_03", Bot},
    {Tutorial_GetTip, 0, "Tuto_FirstTip_01", Top},
    {Tutorial_AutoCollect, 0, "Tuto_AutoCollect_01", Bot},
    {Tutorial_StageStart, 1, "Tuto_Hunt_01", Top},
    {Tutorial_StageStart, 2, "Tuto_Hunt_02", Top},
    {Tutorial_SpeedUp_OutGame, 0, "Tuto_SpeedUp_OutGame_01", Middle},
    {Tutorial_RecruitHero, 1, "Tuto_HeroRecruit_01", Middle},
    {Tutorial_RecruitHero, 2, "Tuto_HeroRecruit_02", Highest},
    {Tutorial_UpgradeHero, 1, "Tuto_HeroUpgrade_01", Middle},
    {Tutorial_UpgradeHero, 2, "Tuto_HeroUpgrade_02", Top},
    {Tutorial_UpgradeHero, 3, "Tuto_HeroUpgrade_03", Top},
    {Tutorial_UpgradeHero, 4, "Tuto_HeroUpgrade_04", Top},
    {Tutorial_Restaurant_Welcome, 1, "Tuto_RestaurantWelcome_01", Middle},
    {Tutorial_Restaurant_Welcome, 2, "Tuto_RestaurantWelcome_02", Middle},
    {Tutorial_Talent, 1, "Tuto_Talent_01", Middle},
    {Tutorial_Talent, 2, "Tuto_Talent_02", Top},
    {Tutorial_Dungeon, 1, "Tuto_DungeonOpen_01", Middle},
    {Tutorial_Dungeon, 2, "Tuto_DungeonOpen_02", Bot},
    {Tutorial_Dungeon, 3, "Tuto_DungeonOpen_03", Top},
    {Tutorial_ChapterOpen, 1, "Tuto_ChapterOpen_01", Middle},
    {Tutorial_ChapterOpen, 2, "Tuto_ChapterOpen_02", Top},
    {Tutorial_FocusLevelUpSelect, 0, "Tuto_Evolution_01", Bot},
    {Tutorial_Attendance, 0, "Tuto_DailyQuest_01", Middle},
    {Tutorial_IngredientRunout, 0, "Tuto_Ingredient_01", Middle},
    {Tutorial_StageSweep, 1, "Tuto_StageSweep_01", Bot},
    {Tutorial_StageSweep, 2, "Tuto_StageSweep_02", Top},
    {Tutorial_RecruitHero_Special, 1, "Tuto_HeroRecruitSpecial_01", Middle},
    {Tutorial_RecruitHero_Special, 2, "Tuto_HeroRecruitSpecial_02", Bot},
    {Tutorial_RecruitHero_Special, 3, "Tuto_HeroRecruitSpecial_03", Top},
    {Tutorial_RecruitHero_Special, 4, "Tuto_HeroRecruitSpecial_04", Top},
    {Tutorial_HeroEquip, 1, "Tuto_HeroEquip_01", Middle},
    {Tutorial_HeroEquip, 2, "Tuto_HeroEquip_02", Top},
    {Tutorial_HeroEquip, 3, "Tuto_HeroEquip_03", Top},
    {Tutorial_HeroEquip, 4, "Tuto_HeroEquip_04", Bot},
    {Tutorial_HeroEquip, 5, "Tuto_HeroEquip_05", Middle},
    {Tutorial_HeroEquip, 6, "Tuto_HeroEquip_06", Top},
    {Tutorial_Rift, 1, "Tuto_Rift_01", Middle},
    {Tutorial_Rift, 2, "Tuto_Rift_02", Top},
    {Tutorial_Rift, 3, "Tuto_Rift_03", Top},
    {Tutorial_Rift, 4, "Tuto_Rift_04", Top},
    {Tutorial_InfinityTower, 1, "Tuto_InfinityTower_01", Middle},
    {Tutorial_InfinityTower, 2, "Tuto_InfinityTower_02", Bot},
    {Tutorial_InfinityTower, 3, "Tuto_InfinityTower_03", Top},
};

// Areas that merely touch don't overlap. With x ranges of 0 to 100 and 100 to 200, the test 100 <
// 100 fails.
bool DoOverlap(const Rect& a, const Rect& b) {
  return a.min.x < b.max.x && b.min.x < a.max.x && a.min.y < b.max.y && b.min.y < a.max.y;
}

// Returns the areas that the guide shouldn't cover, such as the tables with guests.
std::vector<Rect> GetImportantAreas() {
  std::vector<Rect> importantAreas;
  const auto addUpperPart = [&importantAreas](const Object* widget) {
    if (!widget) return;
    constexpr float coveredRatio = 0.36f;  // the guide may cover the lower third of the widget
    Rect area = Box::Find(*widget)->CanvasArea();
    // The y axis points up, so raising the minimum cuts off the lower part. For a height of 500,
    // the lowest 180 may be covered.
    area.min.y += area.Size().y * coveredRatio;
    importantAreas.push_back(area);
  };
  // The two hero popups are tested before the pages, because they lie on top of them and hide what
  // is below.
  if (const UIPopup_HeroChange* page = UIPopup_HeroChange::Instance()) {
    // The guide may cover the hero's legs and the empty space above him, but not his upper body.
    constexpr float tallestHero = 880, legsRatio = 0.45f;
    Rect hero = Box::Find(*page->Owner().Find("Screen/Stage"))->CanvasArea();
    // The height is limited before the legs are cut off, since the ratio refers to the limited
    // height. An area from 0 to 1000 becomes 0 to 880, and then 396 to 880.
    hero.max.y = std::min(hero.max.y, hero.min.y + tallestHero);
    hero.min.y += hero.Size().y * legsRatio;
    return {hero};
  }
  if (const UIPopup_HeroInfo* card = UIPopup_HeroInfo::Instance()) {
    addUpperPart(card->Owner().Find("item/Top"));
    return importantAreas;
  }
  // Any other open popup gives an empty list, and then just the highlight decides where the guide
  // stands.
  if (!OutGameStage::IsInstance() || OpenPopupCount() > 0) return importantAreas;
  if (IsOnPage<MenuType::Collection>()) {
    addUpperPart(UIOutGame_MenuPage_Collection::Instance()->Owner().Find("Team/Heroes"));
    return importantAreas;
  }
  if (!IsOnPage<MenuType::Main>()) return importantAreas;
  const Camera* camera = OutGameStage::Instance()->Owner().Find<Camera>("Camera");
  for (const FacilityObject* facility : OutGameStage::Instance()->Facility.FacilityObjects()) {
    // Tables below level 1 don't count. Without a camera, no table can be converted to a screen
    // position, so the list stays empty.
    if (facility->facilityType != FacilityType::Table || facility->Lv < 1 || !camera) continue;
    // The size is given in UI units around the table's centre. A table at (500, 300) protects x
    // from 300 to 700 and y from 170 to 430.
    const Vec2 table = Function::WorldToUISpace(*camera, facility->Owner().WorldPosition()), halfSize{200, 130};
    importantAreas.push_back({table - halfSize, table + halfSize});
  }
  return importantAreas;
}
}  // namespace

void UIPopup_Tutorial::OnEnter(TutorialType type, int textNo, std::function<void()> onTapped) {
  // Must be read before the callback is moved away. Without a callback, the button that takes the
  // tap is switched off, and the tutorial waits for something else.
  const bool waitsForTap = onTapped != nullptr;
  btn_Close->SetActive(waitsForTap);
  onTapped_ = std::move(onTapped);
  isPositionFixed_ = false;
  SetTutorial(type, textNo);
}

// For example, Tutorial_FacilityOpen_Table with number 3 finds Tuto_FacilityOpen_Table_03, while
// Tutorial_Evolution finds its single text with any number.
void UIPopup_Tutorial::SetTutorial(TutorialType type, int textNo) {
  textNo_ = textNo;
  for (const TutorialText& tutorialText : tutorialTexts) {
    const bool hasOnlyOneText = tutorialText.textNo == 0;
    const bool isWantedText = tutorialText.type == type && (hasOnlyOneText || tutorialText.textNo == textNo);
    if (!isWantedText) continue;
    guidePlaceIndex_ = tutorialText.place;
    StartTyping(Translate(tutorialText.key));
    return MoveGuideAwayFromHighlight();
  }
  // An unknown number leaves the guide where she was, with an empty text. It counts as completely
  // typed in the next update, so a tutorial that waits for a tap can still go on.
  LogError("There is no text for step {} of {}", textNo, Name(type));
  StartTyping("");
}

// ---- position ----

// Moves the guide to a place where she covers neither the highlight nor an important area, if there is such a place.
void UIPopup_Tutorial::MoveGuideAwayFromHighlight() {
  const Rect highlight = UITutorial::Instance() ? UITutorial::Instance()->GetHandAndTargetArea() : Rect();
  const std::vector<Rect> importantAreas = GetImportantAreas();
  // Calculates what it would cost to put the guide, at her current size, in the centre of a place.
  // Covering the highlight costs 2 and an important area 1, so she prefers to cover a table if no
  // place is free.
  const auto getOverlapCost = [&](size_t placeIndex) {
    const Vec2 center = Places[placeIndex].CanvasArea().Center(), halfSize = go_Guide->CanvasArea().Size() * 0.5f;
    const Rect guide{center - halfSize, center + halfSize};
    // A highlight without width means that nothing is highlighted, so it never adds a cost.
    const bool coversHighlight = highlight.Size().x > 0 && DoOverlap(guide, highlight);
    const bool coversImportantArea =
        std::ranges::any_of(importantAreas, [&](const Rect& area) { return DoOverlap(guide, area); });
    constexpr int highlightCost = 2, importantAreaCost = 1;
    return (coversHighlight ? highlightCost : 0) + (coversImportantArea ? importantAreaCost : 0);
  };
  // A place must be strictly better to replace the current one, so the guide doesn't jump between
  // equal places from frame to frame. If Bot costs 2, Top 1 and Middle 0, the loop goes from Bot
  // to Top and then to Middle, and she is moved once, after the loop.
  for (const size_t candidateIndex : {size_t(Top), size_t(Bot), size_t(Middle)})
    if (getOverlapCost(candidateIndex) < getOverlapCost(guidePlaceIndex_)) guidePlaceIndex_ = candidateIndex;
  go_Guide->SetAnchor(Places[guidePlaceIndex_].anchor);
  go_Guide->SetPosition(Places[guidePlaceIndex_].position);
}

// ---- text ----

void UIPopup_Tutorial::StartTyping(std::string text) {
  targetText_ = std::move(text);
  shownBytes_ = 0;
  secondsSinceLetter_ = 0;
  isTyping_ = true;
  Object& arrowForNextTap = *go_Anchor;
  arrowForNextTap.SetActive(false);
  ShowTypedText();
}

// Adds the letters that aren't typed yet as transparent text, so that words don't jump to the next line.
void UIPopup_Tutorial::ShowTypedText() {
  // shownBytes_ must lie between two letters, because a cut inside a UTF-8 sequence would leave
  // broken characters in both parts.
  const std::string typedPart = targetText_.substr(0, shownBytes_), missingPart = targetText_.substr(shownBytes_);
  txt_Speech->SetText(missingPart.empty() ? typedPart : typedPart + "<color=#00000000>" + missingPart + "</color>");
}

void UIPopup_Tutorial::OnLateUpdate(float) {
  if (!isPositionFixed_) MoveGuideAwayFromHighlight();  // the highlighted object may move
  if (!isTyping_) return;
  const auto isTextComplete = [this] { return shownBytes_ >= targetText_.size(); };
  // The later bytes of a letter have the form 10xxxxxx. For é, stored as C3 A9, the first step
  // ends before A9, which matches, so the loop takes A9 as well and shows both bytes together.
  const auto isInsideLetter = [this] { return (targetText_[shownBytes_] & 0xc0) == 0x80; };  // see UTF-8
  const size_t previousShownBytes = shownBytes_;
  secondsSinceLetter_ += GetWorld().time.realFrameSeconds;
  // A slow frame can add several letters, and the remaining time is kept. If the interval were
  // 0.03 seconds, a frame of 0.1 would add three letters and carry over 0.01.
  while (secondsSinceLetter_ >= typingInterval && !isTextComplete()) {
    secondsSinceLetter_ -= typingInterval;
    do ++shownBytes_;
    while (!isTextComplete() && isInsideLetter());
  }
  // Text that has been typed to its end takes the same path as text the player skips, so the arrow
  // appears in both cases.
  if (isTextComplete())
    SkipTyping();
  else if (shownBytes_ != previousShownBytes)
    ShowTypedText();
}

void UIPopup_Tutorial::SkipTyping() {
  isTyping_ = false;
  shownBytes_ = targetText_.size();
  ShowTypedText();
  Object& arrowForNextTap = *go_Anchor;
  // Without a callback, a tap on the guide leads nowhere, so the arrow stays hidden.
  const bool waitsForTap = onTapped_ != nullptr;
  arrowForNextTap.SetActive(waitsForTap);
}

void UIPopup_Tutorial::OnClick() {
  if (isTyping_) return SkipTyping();
  // The button is switched off before the callback runs, because the callback can continue the
  // tutorial and open the next text, for which OnEnter switches it on again.
  btn_Close->SetActive(false);
  // The callback is taken out before it is called. Clearing onTapped_ afterwards could erase the
  // callback of a text that was opened during the call.
  if (const auto onTapped = std::exchange(onTapped_, nullptr)) onTapped();
}
