#include "ui/screens/shop/recruit_result.h"

#include <algorithm>

#include "engine/world/template.h"
#include "foundation/values/chance.h"
#include "foundation/values/lists.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/kit/rewards/show.h"
#include "ui/screens/heroes/hero_info.h"

POPUP(UIPopup_HeroRecruitResult)

using enum CurrencyType;

namespace {
constexpr float slotDelay = 0.3f;
constexpr float untilItFalls = 0.2f, untilItStrikes = 0.27f;  // how long a legend's card hangs over the others
}  // namespace

void UIPopup_HeroRecruitResult::Initialize() {
  Listen(Show().event, [this](const ClipEvent& event) {
    if (event.name != "NewHero" || introduced_ > 0 || newHeroes_.empty()) return;
    Show().speed = 0;
    OpenNewHeroPopup([this] { Show().speed = 1; });
  });
}

void UIPopup_HeroRecruitResult::OnEnter(CurrencyType price, CurrencyType recruit, std::vector<CharacterType> heroes,
                                        std::vector<CharacterType> newHeroes, std::vector<int> soulStones) {
  price_ = price;
  newHeroes_ = std::move(newHeroes);
  welcomed_.insert(welcomed_.end(), newHeroes_.begin(), newHeroes_.end());
  introduced_ = 0;
  txt_Title->SetKey(RecruitTitle(recruit));
  txt_PitySystem->SetText(PityText(recruit));
  go_SilverBell->SetActive(recruit == Hero_Silver);
  go_GoldenBell->SetActive(recruit == Hero_Gold);
  for (const auto& [ticket, again] :
       {std::pair(HeroTicket_Silver, &*m_slotItem_Silver), {HeroTicket_Gold, &*m_slotItem_Gold}}) {
    again->Owner().SetActive(ticket == price && again->CanPay());
    again->Refresh();
  }

  const Tier best = heroes.empty() ? Tier::Normal : TierOf(*std::ranges::max_element(heroes, {}, TierOf));
  SetTier(Owner(), best);
  MakeCards(heroes, soulStones);
  const std::string show = heroes.size() > 1 ? "Many" : Name(best == Tier::Rare ? Tier::Normal : best);
  PlaceFigures(std::move(heroes));
  Show().speed = 1;
  Show().Play("shows/recruit#" + show);
}

void UIPopup_HeroRecruitResult::Destroy() {
  for (const CharacterType hero : welcomed_) Hooks::Get().CheckPackage_HeroGrowth_NewHero(hero);
  Hooks::Get().CheckPackage_HeroRecruit_Bell();
}

// ---- cards ----

// In lines of at most four, as even as they can be and of the same shape from above and below; a single one is large.
void UIPopup_HeroRecruitResult::MakeCards(const std::vector<CharacterType>& heroes,
                                          const std::vector<int>& soulStones) {
  for (const Object* old : {&*m_content, &*go_Lights})
    while (!old->Children().empty()) old->Children().back()->Destroy();
  const int count = int(heroes.size()), lines = (count + 3) / 4;
  constexpr float linesWithRoom = 3;
  m_content->SetScale(count == 1 ? 1.7f : std::min(1.f, linesWithRoom / float(lines)));
  int made = 0;
  strikes_.clear();
  for (int line = 0; line < lines; ++line) {
    const int end = (2 * (line + 1) * count + lines) / (2 * lines);  // rounded
    Object& row = Make("layouts/cells/recruit-line", *m_content);
    for (; made < end; ++made) {
      const CharacterType hero = heroes[size_t(made)];
      const float delay = count == 1 ? 0 : slotDelay * float(made + 1);
      UIItem_Slot_Hero_Currency& card = MakeCard(row, delay, TierOf(hero) == Tier::Legend);
      if (TierOf(hero) == Tier::Legend) {
        if (count > 1) strikes_.emplace_back(*card.Owner().Parent()->Get<TweenScale>());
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
      card.SetChange(Contains(soulStones, made), 0.8f + slotDelay * float(count - 1));
    }
  }
  for (const auto& strike : strikes_) LightUp(*strike);
}

UIItem_Slot_Hero_Currency& UIPopup_HeroRecruitResult::MakeCard(Object& line, float delay, bool isLegend) {
  Object& holder = Make(isLegend && delay > 0 ? "layouts/cells/legend-pop" : "layouts/cells/reward-pop", line);
  Box::GetOrAdd(holder).SetSize(isLegend ? Vec2{270, 334} : Vec2{238, 296});
  Object& card = Make("layouts/cells/hero-currency-slot", holder);
  card.SetIndex(0);
  auto& box = Box::GetOrAdd(card);
  box.SetAnchor({{0, 0}, {1, 1}});
  box.SetOffsets({}, {});
  TweenScale& pop = PartOf<TweenScale>(holder);
  pop.onPlayStartDelay = delay;
  pop.Play();
  return *card.Get<UIItem_Slot_Hero_Currency>();
}

// Light stays where it has struck. As long as it hangs there, it keeps within the screen.
void UIPopup_HeroRecruitResult::LightUp(const Tween& strike) {
  constexpr float hangs = 2.5f;  // times its size
  const Rect room = Box::GetOrAdd(*go_Lights).CanvasArea();
  auto& card = Box::GetOrAdd(strike.Owner());
  const Vec2 place = card.CanvasArea().Center() - room.Center();
  const float most = (room.Size().x - hangs * card.size.x) / 2;
  card.pivot.x += (place.x - std::clamp(place.x, -most, most)) / (hangs - 1) / card.size.x;
  card.MarkLayoutDirty();

  Object& light = Make("layouts/cells/legend-light", *go_Lights);
  Box::GetOrAdd(light).SetPosition(place);
  TweenScale& grow = PartOf<TweenScale>(light);
  grow.onPlayStartDelay = strike.onPlayStartDelay + untilItStrikes;
  grow.Play();
}

// Some of them stand beside the bell, wherever there is a place.
void UIPopup_HeroRecruitResult::PlaceFigures(std::vector<CharacterType> heroes) {
  std::vector<FigureImage*> places(img_Heroes.begin(), img_Heroes.end());
  for (FigureImage* place : places) place->Owner().SetActive(false);
  while (!places.empty() && !heroes.empty()) {
    const CharacterType hero = GetRandom().Pick(heroes);
    heroes.erase(std::ranges::find(heroes, hero));
    if (TierOf(hero) == Tier::Legend) continue;
    FigureImage* place = GetRandom().Pick(places);
    std::erase(places, place);
    place->SetFigure(SpriteManager::GetCharacterSprite(hero, 1));
    place->Owner().SetActive(true);
  }
}

// ---- new ones ----

void UIPopup_HeroRecruitResult::OpenNewHeroPopup(std::function<void()> end) {
  isIntroducing_ = introduced_ < newHeroes_.size();
  m_content->SetActive(!isIntroducing_);  // the cards wait, and give nobody away
  if (!isIntroducing_) return end();
  const CharacterType hero = newHeroes_[introduced_++];
  const Handle<UIPopup_HeroRecruitResult> self = this;
  OpenPopup("UIPopup_NewHeroInfo_" + Name(TierOf(hero)), hero, price_,
            std::function<void()>([self, end = std::move(end)] {
              if (self) self->OpenNewHeroPopup(end);
            }));
}

bool UIPopup_HeroRecruitResult::TrySkipAnimations() {
  if (!skip_->IsActive()) return false;
  OnClick_Skip();
  return true;
}

void UIPopup_HeroRecruitResult::OnClick_Skip() {
  if (isIntroducing_) return;
  Show().speed = 0;
  OpenNewHeroPopup([this] {
    Show().speed = 1;
    Skip();
  });
}

void UIPopup_HeroRecruitResult::Skip() {
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  SkipAnimations(Owner());
  for (const auto& strike : strikes_)  // at once, or several would hang before each other and the buttons
    if (strike) strike->curTime = std::max(strike->curTime, untilItFalls);
}
