/*
 * Presents the result of a recruitment: new heroes are introduced one after another while the
 * animation is paused, and a card appears for each recruited hero. OnEnter prepares the popup and
 * starts the clip. The clip's NewHero event or a skip by the player then starts the chain of
 * OpenNewHeroPopup. Both share introducedHeroCount_, so no entry of newHeroes_ is introduced
 * twice.
 */
#include "ui/screens/shop/recruit_result.h"

#include <algorithm>

#include "engine/world/template.h"
#include "foundation/values/game_random.h"
#include "foundation/values/lists.h"
#include "media/sound_manager.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
#include "ui/kit/cards/tier_skin.h"
#include "ui/kit/rewards/skip_animations.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/heroes/new_hero.h"

POPUP(UIPopup_HeroRecruitResult)

using enum CurrencyType;

namespace {
constexpr float secondsBetweenCards = 0.3f;
// The card of a legendary hero is large at first, and then shrinks to its normal size.
constexpr float legendCardShrinkStartTime = 0.2f;  // seconds until the card begins to shrink
constexpr float legendCardShrinkEndTime = 0.27f;   // seconds until the card has its normal size
constexpr float pausedSpeed = 0, normalSpeed = 1;  // speeds of RecruitAnimation
}  // namespace

void UIPopup_HeroRecruitResult::Initialize() {
  Listen(RecruitAnimation().event, [this](const ClipEvent& event) {
    // A skip may have started the introductions before the clip reaches this event. The count is
    // then above 0, and the event must not start a second chain.
    const bool hasHeroesToIntroduce = introducedHeroCount_ == 0 && !newHeroes_.empty();
    if (event.name != "NewHero" || !hasHeroesToIntroduce) return;
    RecruitAnimation().speed = pausedSpeed;
    OpenNewHeroPopup([this] { RecruitAnimation().speed = normalSpeed; });
  });
}

void UIPopup_HeroRecruitResult::OnEnter(CurrencyType paidTicket, CurrencyType recruit,
                                        std::vector<CharacterType> heroes, std::vector<CharacterType> newHeroes,
                                        std::vector<int> soulStones) {
  paidTicket_ = paidTicket;
  newHeroes_ = std::move(newHeroes);
  // Reads newHeroes_, because the parameter has been moved from. Unlike newHeroes_, this list
  // isn't replaced by the next recruitment, so it grows until Destroy reads it.
  allNewHeroes_.insert(allNewHeroes_.end(), newHeroes_.begin(), newHeroes_.end());
  introducedHeroCount_ = 0;
  txt_Title->SetTranslationKey(GetRecruitTitleKey(recruit));
  constexpr bool isOnLightBackground = false;
  txt_PitySystem->SetText(MakePityText(recruit, isOnLightBackground));
  go_SilverBell->SetActive(recruit == Hero_Silver);
  go_GoldenBell->SetActive(recruit == Hero_Gold);
  for (const auto& [ticket, recruitButton] :
       {std::pair(HeroTicket_Silver, &*m_slotItem_Silver), {HeroTicket_Gold, &*m_slotItem_Gold}}) {
    // Offers another recruitment only for the ticket that paid for this one, and only while the
    // player can pay. With any other ticket, both buttons stay hidden.
    recruitButton->Owner().SetActive(ticket == paidTicket && recruitButton->CanPay());
    recruitButton->Refresh();
  }

  // An empty list has no maximum to dereference, so it counts as Normal.
  const Tier highestTier =
      heroes.empty() ? Tier::Normal : GetHeroTier(*std::ranges::max_element(heroes, {}, GetHeroTier));
  ApplyTierSkins(Owner(), highestTier);
  CreateCards(heroes, soulStones);
  // Several heroes share one clip whatever their tiers. A single Rare hero uses the clip of
  // Normal.
  const std::string clipName =
      heroes.size() > 1 ? "Many" : Name(highestTier == Tier::Rare ? Tier::Normal : highestTier);
  // Takes over the list of heroes, so it must come after the last use of `heroes`.
  ShowRandomHeroesBesideBell(std::move(heroes));
  RecruitAnimation().speed = normalSpeed;
  RecruitAnimation().Play("shows/recruit#" + clipName);
}

// Reports the new heroes of all recruitments shown by this popup, not just those of the last one.
// The bell check runs even if there were none.
void UIPopup_HeroRecruitResult::Destroy() {
  for (const CharacterType hero : allNewHeroes_) GameCallbacks::Get().CheckPackage_HeroGrowth_NewHero(hero);
  GameCallbacks::Get().CheckPackage_HeroRecruit_Bell();
}

// ---- cards ----

// Makes a card for each hero. A row has at most four cards, and all rows have about the same number of cards.
void UIPopup_HeroRecruitResult::CreateCards(const std::vector<CharacterType>& heroes,
                                            const std::vector<int>& soulStones) {
  m_content->DestroyChildren();
  go_Lights->DestroyChildren();
  // Adding 3 rounds the division up: 10 cards need 13 / 4 = 3 rows.
  const int cardCount = int(heroes.size()), rowCount = (cardCount + 3) / 4;
  constexpr float maxFullSizeRows = 3;
  // Up to 12 cards, in three rows, keep their full size. Five rows are scaled to 3 / 5 = 0.6, and
  // a single card is enlarged.
  m_content->SetScale(cardCount == 1 ? 1.7f : std::min(1.f, maxFullSizeRows / float(rowCount)));
  int cardIndex = 0;
  legendCardTweens_.clear();
  // Ten cards in three rows give the end indexes 3, 7 and 10, so the rows hold 3, 4 and 3 cards.
  // The last end index equals cardCount, so no card is left out.
  for (int rowIndex = 0; rowIndex < rowCount; ++rowIndex) {
    // The division rounds to the nearest integer.
    const int endIndex = (2 * (rowIndex + 1) * cardCount + rowCount) / (2 * rowCount);
    Object& cardRow = CreateObject("layouts/cells/recruit-line", *m_content);
    for (; cardIndex < endIndex; ++cardIndex) {
      const CharacterType hero = heroes[size_t(cardIndex)];
      // The first of several cards waits 0.3 seconds, the tenth 3 seconds. For a single card, the
      // delay of 0 also makes CreateCard choose the ordinary holder for a legendary hero.
      const float delaySeconds = cardCount == 1 ? 0 : secondsBetweenCards * float(cardIndex + 1);
      UIItem_Slot_Hero_Currency& card = CreateCard(cardRow, delaySeconds, GetHeroTier(hero) == Tier::Legend);
      if (GetHeroTier(hero) == Tier::Legend) {
        // The tween belongs to the holder that CreateCard puts around the card, hence the parent.
        // A single card has no enlarged reveal and isn't stored.
        if (cardCount > 1) legendCardTweens_.emplace_back(*card.Owner().Parent()->Get<TweenScale>());
        constexpr bool newNoti = true;
        card.Initialize(HeroPiece_Legend, newNoti);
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
                        if (UserDataManager::UserHeroData.GetHeroCardLevel(hero) >= 1) UIPopup_HeroInfo::Open(hero);
                      });
      card.SetEffect(false);
      const float secondsUntilAllShown = secondsBetweenCards * float(cardCount - 1);
      // `soulStones` contains card indexes, not heroes, so two cards of the same hero can differ.
      // All cards get the same time: for ten cards, 2.7 + 0.8 = 3.5 seconds, which is after the
      // last card's delay of 3 seconds.
      card.SetChange(Contains(soulStones, cardIndex), secondsUntilAllShown + 0.8f);
    }
  }
  // Waits until all rows are filled, because PrepareLegendReveal reads positions that further
  // cards could still change.
  for (const auto& legendCardTween : legendCardTweens_) PrepareLegendReveal(*legendCardTween);
}

// The holder has the size and the pop animation. The card inside is anchored to the holder's
// corners without offsets, so it fills the holder and scales with it.
UIItem_Slot_Hero_Currency& UIPopup_HeroRecruitResult::CreateCard(Object& cardRow, float delaySeconds, bool isLegend) {
  Object& cardHolder =
      CreateObject(isLegend && delaySeconds > 0 ? "layouts/cells/legend-pop" : "layouts/cells/reward-pop", cardRow);
  Box::GetOrAdd(cardHolder).SetSize(isLegend ? Vec2{270, 334} : Vec2{238, 296});
  Object& card = CreateObject("layouts/cells/hero-currency-slot", cardHolder);
  constexpr int behindAllSiblings = 0;
  card.SetSiblingIndex(behindAllSiblings);
  auto& cardBox = Box::GetOrAdd(card);
  cardBox.SetAnchor({{0, 0}, {1, 1}});
  cardBox.SetCornerOffsetsFromAnchor({}, {});
  TweenScale& popTween = GetOrAddComponent<TweenScale>(cardHolder);
  popTween.startDelay = delaySeconds;
  popTween.Play();
  return *card.Get<UIItem_Slot_Hero_Currency>();
}

// Adds a light behind the card of a legendary hero, and prevents the enlarged card from leaving the screen.
void UIPopup_HeroRecruitResult::PrepareLegendReveal(const Tween& cardTween) {
  constexpr float enlargedScale = 2.5f;  // factor of the card's size
  const Rect screenArea = Box::GetOrAdd(*go_Lights).CanvasArea();
  auto& cardBox = Box::GetOrAdd(cardTween.Owner());
  const Vec2 cardOffset = cardBox.CanvasArea().Center() - screenArea.Center();
  // This is how far the card's center may be from the screen's center while the enlarged card
  // still fits. For a screen width of 1080 and a card width of 270, it is (1080 - 675) / 2 =
  // 202.5.
  const float maxOffset = (screenArea.Size().x - enlargedScale * cardBox.size.x) / 2;
  const float distanceOutsideScreen = cardOffset.x - std::clamp(cardOffset.x, -maxOffset, maxOffset);
  // Scaling around a shifted pivot moves the center by the shift times the width times 1.5. A card
  // with offset 300 is 97.5 too far out, so the shift is 97.5 / 1.5 / 270, about 0.24. Cards that
  // fit get 0.
  const float pivotShiftToStayOnScreen = distanceOutsideScreen / (enlargedScale - 1) / cardBox.size.x;
  cardBox.pivot.x += pivotShiftToStayOnScreen;
  cardBox.MarkLayoutDirty();

  Object& light = CreateObject("layouts/cells/legend-light", *go_Lights);
  Box::GetOrAdd(light).SetPosition(cardOffset);
  TweenScale& growTween = GetOrAddComponent<TweenScale>(light);
  // The light waits until the card has its normal size. For the fourth card, that is 1.2 + 0.27 =
  // 1.47 seconds.
  growTween.startDelay = cardTween.startDelay + legendCardShrinkEndTime;
  growTween.Play();
}

// Shows some of the recruited heroes beside the bell, but no legendary heroes.
void UIPopup_HeroRecruitResult::ShowRandomHeroesBesideBell(std::vector<CharacterType> candidateHeroes) {
  std::vector<FigureImage*> freeFigures(img_Heroes.begin(), img_Heroes.end());
  for (FigureImage* figure : freeFigures) figure->Owner().SetActive(false);
  // Each pass removes one candidate, so the loop ends even if only legendary heroes are left,
  // which use up no figure. Only one copy is erased, so a hero recruited twice can appear twice.
  while (!freeFigures.empty() && !candidateHeroes.empty()) {
    const CharacterType hero = GetRandom().Pick(candidateHeroes);
    candidateHeroes.erase(std::ranges::find(candidateHeroes, hero));
    if (GetHeroTier(hero) == Tier::Legend) continue;
    FigureImage* figure = GetRandom().Pick(freeFigures);
    std::erase(freeFigures, figure);
    figure->SetArt(SpriteManager::GetCharacterSprite(hero));
    figure->Owner().SetActive(true);
  }
}

// ---- new heroes ----

// Introduces all new heroes, each in his own popup. Then shows the cards and calls `onAllHeroesIntroduced`.
void UIPopup_HeroRecruitResult::OpenNewHeroPopup(std::function<void()> onAllHeroesIntroduced) {
  isNewHeroPopupOpen_ = introducedHeroCount_ < newHeroes_.size();
  m_content->SetActive(!isNewHeroPopupOpen_);
  if (!isNewHeroPopupOpen_) return onAllHeroesIntroduced();
  // Counts the hero before his popup opens, so the next call, made by the popup's callback, goes
  // on with the following hero. With two new heroes, the third call shows the cards.
  const CharacterType hero = newHeroes_[introducedHeroCount_++];
  // The callback may come after this popup is gone. It therefore tests a handle, and
  // `onAllHeroesIntroduced`, which uses a plain `this`, is reached only through it.
  const Handle<UIPopup_HeroRecruitResult> self = this;
  NewHeroPopup::OpenFor(hero, paidTicket_, [self, onAllHeroesIntroduced = std::move(onAllHeroesIntroduced)] {
    if (self) self->OpenNewHeroPopup(onAllHeroesIntroduced);
  });
}

// Uses the skip button as the sign that cards are still to come. Returns true even if OnClick_Skip
// ignores the request because a hero is being introduced.
bool UIPopup_HeroRecruitResult::TrySkipAnimations() {
  const bool areAllCardsShown = !skipButton_->IsActive();
  if (areAllCardsShown) return false;
  OnClick_Skip();
  return true;
}

void UIPopup_HeroRecruitResult::OnClick_Skip() {
  if (isNewHeroPopupOpen_) return;
  // Heroes not yet introduced still get their popups before the skip. If none are left, the
  // callback runs at once and the pause has no effect.
  RecruitAnimation().speed = pausedSpeed;
  OpenNewHeroPopup([this] {
    RecruitAnimation().speed = normalSpeed;
    Skip();
  });
}

void UIPopup_HeroRecruitResult::Skip() {
  SoundManager::ActiveSound(SoundType::OutGame_TADA);
  SkipAnimations(Owner());
  // Lets all legend cards shrink now, because several enlarged cards would cover each other.
  for (const auto& legendCardTween : legendCardTweens_)
    if (legendCardTween) legendCardTween->curTime = std::max(legendCardTween->curTime, legendCardShrinkStartTime);
}
