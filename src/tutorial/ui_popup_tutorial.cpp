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
enum Place : uint8_t { Top, Middle, Bot, Highest };
struct Line {
  TutorialType type;
  int step;  // 0: any
  const char* key;
  Place place;
};
constexpr Line lines[] = {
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

bool Overlap(const Rect& a, const Rect& b) {
  return a.min.x < b.max.x && b.min.x < a.max.x && a.min.y < b.max.y && b.min.y < a.max.y;
}

// What one wants to watch or look up meanwhile: the guests at their tables, the team, and the hero whose card
// is open or who wants a place.
std::vector<Rect> WorthSeeing() {
  std::vector<Rect> seen;
  const auto add = [&seen](const Object* widget) {  // she may cover its lower third
    if (!widget) return;
    Rect area = Box::Find(*widget)->CanvasArea();
    area.min.y += area.Size().y * 0.36f;
    seen.push_back(area);
  };
  if (const UIPopup_HeroChange* page = UIPopup_HeroChange::Instance()) {
    Rect hero = Box::Find(*page->Owner().Find("Screen/Stage"))->CanvasArea();
    hero.max.y = std::min(hero.max.y, hero.min.y + 880);  // as tall as he gets; above him she has room in tall windows
    hero.min.y += hero.Size().y * 0.45f;
    return {hero};
  }
  if (const UIPopup_HeroInfo* card = UIPopup_HeroInfo::Instance()) {
    add(card->Owner().Find("item/Top"));
    return seen;
  }
  if (!OutGameStage::IsInstance() || OpenPopupCount() > 0) return seen;
  if (IsOn<MenuType::Collection>()) {
    add(UIOutGame_MenuPage_Collection::Instance()->Owner().Find("Team/Heroes"));
    return seen;
  }
  if (!IsOn<MenuType::Main>()) return seen;
  const Camera* camera = OutGameStage::Instance()->Owner().Find<Camera>("Camera");
  for (const FacilityObject* place : OutGameStage::Instance()->Facility.FacilityObjects()) {
    if (place->facilityType != FacilityType::Table || place->Lv < 1 || !camera) continue;
    const Vec2 table = Function::WorldToUISpace(*camera, place->Owner().WorldPosition()), around{200, 130};
    seen.push_back({table - around, table + around});
  }
  return seen;
}
}  // namespace

void UIPopup_Tutorial::OnEnter(TutorialType type, int step, std::function<void()> callback) {
  btn_Close->SetActive(callback != nullptr);
  touchCallback_ = std::move(callback);
  isHushed_ = false;
  SetTutorial(type, step);
}

void UIPopup_Tutorial::SetTutorial(TutorialType type, int step) {
  step_ = step;
  for (const Line& line : lines)
    if (line.type == type && (line.step == 0 || line.step == step)) {
      place_ = line.place;
      StartTyping(Translate(line.key));
      return Stand();
    }
  LogError("Nobody has words for step {} of {}", step, Name(type));
  StartTyping("");
}

// ---- her place ----

void UIPopup_Tutorial::Stand() {
  const Rect lit = UITutorial::Instance() ? UITutorial::Instance()->HighlightedArea() : Rect();
  const std::vector<Rect> seen = WorthSeeing();
  const auto cost = [&](size_t place) {
    const Vec2 middle = Places[place].CanvasArea().Center(), half = go_Guide->CanvasArea().Size() * 0.5f;
    const Rect guide{middle - half, middle + half};
    const bool hidesLit = lit.Size().x > 0 && Overlap(guide, lit);
    return 2 * hidesLit + std::ranges::any_of(seen, [&](const Rect& area) { return Overlap(guide, area); });
  };
  for (const size_t other : {size_t(Top), size_t(Bot), size_t(Middle)})
    if (cost(other) < cost(place_)) place_ = other;
  go_Guide->SetAnchor(Places[place_].anchor);
  go_Guide->SetPosition(Places[place_].position);
}

// ---- her words ----

void UIPopup_Tutorial::StartTyping(std::string text) {
  targetText_ = std::move(text);
  shown_ = 0;
  timer_ = 0;
  isTyping_ = true;
  go_Anchor->SetActive(false);
  ShowLetters();
}

// The letters to come are there already, but not seen: so no word jumps to another line.
void UIPopup_Tutorial::ShowLetters() {
  txt_Speech->SetText(shown_ < targetText_.size() ? targetText_.substr(0, shown_) + "<color=#00000000>" +
                                                        targetText_.substr(shown_) + "</color>"
                                                  : targetText_);
}

void UIPopup_Tutorial::LateFrame(float) {
  if (!isHushed_) Stand();  // what is lit may move
  if (!isTyping_) return;
  const size_t before = shown_;
  for (timer_ += GetWorld().time.realFrame; timer_ >= typingInterval && shown_ < targetText_.size();
       timer_ -= typingInterval)
    do ++shown_;
    while (shown_ < targetText_.size() && (targetText_[shown_] & 0xc0) == 0x80);  // a whole letter
  if (shown_ >= targetText_.size())
    SkipTyping();
  else if (shown_ != before)
    ShowLetters();
}

void UIPopup_Tutorial::SkipTyping() {
  isTyping_ = false;
  shown_ = targetText_.size();
  ShowLetters();
  go_Anchor->SetActive(touchCallback_ != nullptr);
}

void UIPopup_Tutorial::OnClick() {
  if (isTyping_) return SkipTyping();
  btn_Close->SetActive(false);
  if (const auto callback = std::exchange(touchCallback_, nullptr)) callback();
}
