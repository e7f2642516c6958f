#include "ui/screens/shop/recruit_result.h"

#include <algorithm>

#include "engine/world/template.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"
#include "ui/screens/heroes/hero_info.h"

POPUP(UIPopup_HeroRecruitResult)

using enum CurrencyType;

namespace {
constexpr float slotDelay = 0.3f;  // seconds between two cards
// Seconds into the animation of a legend's card, which is enlarged at first. It begins to shrink, then it reaches its
// place.
constexpr float legendFallTime = 0.2f, legendLandingTime = 0.27f;
}  // namespace

void UIPopup_HeroRecruitResult::Initialize() {
  Listen(RecruitAnimation().event, [this](const ClipEvent& event) {
    if (event.name != "NewHero" || introducedCount_ > 0 || newHeroes_.empty()) return;
    RecruitAnimation().speed = 0;
    OpenNewHeroPopup([this] { RecruitAnimation().speed = 1; });
  });
}

void UIPopup_HeroRecruitResult::OnEnter(CurrencyType price, CurrencyType recruit, std::vector<CharacterType> heroes,
                                        std::vector<CharacterType> newHeroes, std::vector<int> soulStones) {
  price_ = price;
  newHeroes_ = std::move(newHeroes);
  allNewHeroes_.insert(allNewHeroes_.end(), newHeroes_.begin(), newHeroes_.end());
  introducedCount_ = 0;
  txt_Title->SetKey(GetRecruitTitleKey(recruit));
  txt_PitySystem->SetText(MakePityText(recruit));
  go_SilverBell->SetActive(recruit == Hero_Silver);
  go_GoldenBell->SetActive(recruit == Hero_Gold);
  for (const auto& [ticket, recruitButton] :
       {std::pair(HeroTicket_Silver, &*m_slotItem_Silver), {HeroTicket_Gold, &*m_slotItem_Gold}}) {
    recruitButton->Owner().SetActive(ticket == price && recruitButton->CanPay());
    recruitButton->Refresh();
  }

  const Tier highestTier =
      heroes.empty() ? Tier::Normal : GetHeroTier(*std::ranges::max_element(heroes, {}, GetHeroTier));
  ApplyTierSkins(Owner(), highestTier);
  MakeCards(heroes, soulStones);
  const std::string clipName =
      heroes.size() > 1 ? "Many" : Name(highestTier == Tier::Rare ? Tier::Normal : highestTier);
  PlaceFigures(std::move(heroes));
  RecruitAnimation().speed = 1;
  RecruitAnimation().Play("shows/recruit#" + clipName);
}

void UIPopup_HeroRecruitResult::Destroy() {
  for (const CharacterType hero : allNewHeroes_) Hooks::Get().CheckPackage_HeroGrowth_NewHero(hero);
  Hooks::Get().CheckPackage_HeroRecruit_Bell();
}

// ---- cards ----

// Arranges the cards in lines of up to four cards. The lines are about equally long, and symmetric from top to bottom.
// A single card is enlarged.
void UIPopup_HeroRecruitResult::MakeCards(const std::vector<CharacterType>& heroes,
                                          const std::vector<int>& soulStones) {
  for (const Object* container : {&*m_content, &*go_Lights})
    while (!container->Children().empty()) container->Children().back()->Destroy();
  const int count = int(heroes.size()), lines = (count + 3) / 4;
  constexpr float fullSizeLines = 3;
  m_content->SetScale(count == 1 ? 1.7f : std::min(1.f, fullSizeLines / float(lines)));
  int cardIndex = 0;
  legendTweens_.clear();
  for (int line = 0; line < lines; ++line) {
    const int endIndex = (2 * (line + 1) * count + lines) / (2 * lines);  // rounded to the nearest integer
    Object& row = CreateObject("layouts/cells/recruit-line", *m_content);
    for (; cardIndex < endIndex; ++cardIndex) {
      const CharacterType hero = heroes[size_t(cardIndex)];
      const float delay = count == 1 ? 0 : slotDelay * float(cardIndex + 1);
      UIItem_Slot_Hero_Currency& card = MakeCard(row, delay, GetHeroTier(hero) == Tier::Legend);
      if (GetHeroTier(hero) == Tier::Legend) {
        if (count > 1) legendTweens_.emplace_back(*card.Owner().Parent()->Get<TweenScale>());
        card.Initialize(HeroPiece_Legend, true);
        card.SetTextCount(1);
        card.SetEffect(true);
        continue;
      }
      card.Initialize(hero,
                      {.ActiveNoti = Contains(newHeroes_, hero),
                       .ActiveLevel = true,
                       .ActiveLevelUp = true,
                       .ActiveGauge = true,
                       .ActiveAwake = true},
                      [hero](UIItem_Slot&) {
                        if (UserDataManager::UserHeroData.GetHeroCardLevel(hero) >= 1)
                          UIPopup_HeroInfo::Open(hero, false);
                      });
      card.SetEffect(false);
      card.SetChange(Contains(soulStones, cardIndex), 0.8f + slotDelay * float(count - 1));
    }
  }
  for (const auto& legendTween : legendTweens_) AddLegendLight(*legendTween);
}

UIItem_Slot_Hero_Currency& UIPopup_HeroRecruitResult::MakeCard(Object& line, float delay, bool isLegend) {
  Object& holder = CreateObject(isLegend && delay > 0 ? "layouts/cells/legend-pop" : "layouts/cells/reward-pop", line);
  Box::GetOrAdd(holder).SetSize(isLegend ? Vec2{270, 334} : Vec2{238, 296});
  Object& card = CreateObject("layouts/cells/hero-currency-slot", holder);
  card.SetIndex(0);
  auto& box = Box::GetOrAdd(card);
  box.SetAnchor({{0, 0}, {1, 1}});
  box.SetOffsets({}, {});
  TweenScale& popTween = GetOrAddComponent<TweenScale>(holder);
  popTween.onPlayStartDelay = delay;
  popTween.Play();
  return *card.Get<UIItem_Slot_Hero_Currency>();
}

// Adds a light behind a legend's card, which appears when the card reaches its place. Also moves the pivot of the card
// so that it stays on the screen while it is enlarged.
void UIPopup_HeroRecruitResult::AddLegendLight(const Tween& legendTween) {
  constexpr float enlargedScale = 2.5f;  // factor of the card's size
  const Rect lightArea = Box::GetOrAdd(*go_Lights).CanvasArea();
  auto& card = Box::GetOrAdd(legendTween.Owner());
  const Vec2 cardOffset = card.CanvasArea().Center() - lightArea.Center();
  const float maxOffset = (lightArea.Size().x - enlargedScale * card.size.x) / 2;
  card.pivot.x += (cardOffset.x - std::clamp(cardOffset.x, -maxOffset, maxOffset)) / (enlargedScale - 1) / card.size.x;
  card.MarkLayoutDirty();

  Object& light = CreateObject("layouts/cells/legend-light", *go_Lights);
  Box::GetOrAdd(light).SetPosition(cardOffset);
  TweenScale& growTween = GetOrAddComponent<TweenScale>(light);
  growTween.onPlayStartDelay = legendTween.onPlayStartDelay + legendLandingTime;
  growTween.Play();
}

// Shows some of the recruited heroes in random free places beside the bell. Legends have no figure there.
void UIPopup_HeroRecruitResult::PlaceFigures(std::vector<CharacterType> heroes) {
  std::vector<FigureImage*> freeFigures(img_Heroes.begin(), img_Heroes.end());
  for (FigureImage* figure : freeFigures) figure->Owner().SetActive(false);
  while (!freeFigures.empty() && !heroes.empty()) {
    const CharacterType hero = GetRandom().Pick(heroes);
    heroes.erase(std::ranges::find(heroes, hero));
    if (GetHeroTier(hero) == Tier::Legend) continue;
    FigureImage* figure = GetRandom().Pick(freeFigures);
    std::erase(freeFigures, figure);
    figure->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
    figure->Owner().SetActive(true);
  }
}

// ---- new heroes ----

void UIPopup_HeroRecruitResult::OpenNewHeroPopup(std::function<void()> onDone) {
  isIntroducing_ = introducedCount_ < newHeroes_.size();
  // The cards are hidden meanwhile, because they would show which heroes are new.
  m_content->SetActive(!isIntroducing_);
  if (!isIntroducing_) return onDone();
  const CharacterType hero = newHeroes_[introducedCount_++];
  const Handle<UIPopup_HeroRecruitResult> self = this;
  OpenPopup("UIPopup_NewHeroInfo_" + Name(GetHeroTier(hero)), hero, price_,
            std::function<void()>([self, onDone = std::move(onDone)] {
              if (self) self->OpenNewHeroPopup(onDone);
            }));
}

bool UIPopup_HeroRecruitResult::TrySkipAnimations() {
  if (!skip_->IsActive()) return false;
  OnClick_Skip();
  return true;
}

void UIPopup_HeroRecruitResult::OnClick_Skip() {
  if (isIntroducing_) return;
  RecruitAnimation().speed = 0;
  OpenNewHeroPopup([this] {
    RecruitAnimation().speed = 1;
    Skip();
  });
}

void UIPopup_HeroRecruitResult::Skip() {
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  SkipAnimations(Owner());
  // Lets the cards of all legends shrink at once. Otherwise the enlarged cards would cover each other and the buttons.
  for (const auto& legendTween : legendTweens_)
    if (legendTween) legendTween->curTime = std::max(legendTween->curTime, legendFallTime);
}
