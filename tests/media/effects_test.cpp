// Pooled effects: when they come and go, and what arrives with them.
#include <gtest/gtest.h>

#include "engine/files/assets.h"
#include "engine/view/visual.h"
#include "engine/view/widgets/widget.h"
#include "media/currency_fly.h"
#include "media/effect_manager.h"
#include "media/effect_merge.h"
#include "media/effect_texts.h"
#include "playerdata/game.h"
#include "playerdata/owned/resource_data.h"

namespace {
struct Effects : testing::Test {
  World world;
  EffectManager& manager = world.Root().Add<EffectManager>();
};

TEST_F(Effects, GoBackAfterTheirTimeAndAreUsedAgain) {
  constexpr EffectType hit = EffectType::HitEffect_NormalHit;
  Effect* effect = EffectManager::Generate(hit, {1, 2});
  ASSERT_TRUE(effect);
  const float time = effect->time;
  EXPECT_EQ(effect->Owner().WorldPosition(), (Vec2{1, 2}));

  // Given back early and used again at once: the wait of its first use doesn't end the second.
  world.Step(time / 2);
  EffectManager::Return(*effect);
  EffectManager::Return(*effect);
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));
  EXPECT_EQ(EffectManager::Generate(hit), effect);
  world.Step(time * 0.75);
  EXPECT_EQ(EffectManager::GetUseEffect(hit), effect);
  world.Step(time * 0.5);
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));

  Effect* first = EffectManager::Generate(hit);
  Effect* second = EffectManager::Generate(hit);
  EffectManager::Return(*first);
  EXPECT_EQ(EffectManager::Generate(hit), first);
  EXPECT_EQ(EffectManager::GetUseEffect(hit), second);  // it is out longer
  manager.Clear();
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));
}

TEST_F(Effects, OnlyThoseOfTheInterfaceEndInAPause) {
  EffectManager::Generate(EffectType::HitEffect_NormalHit);
  EffectManager::Generate(EffectType::TouchEffect);
  world.time.scale = 0;
  world.Step(5);
  EXPECT_TRUE(EffectManager::GetUseEffect(EffectType::HitEffect_NormalHit));
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::TouchEffect));
}

TEST_F(Effects, LeaveWithWhomTheyFollow) {
  Object& monster = world.Root().AddChild("Monster");
  Effect* aura = EffectManager::Generate(EffectType::DungeonEffect_Red);
  aura->Follow(monster, {0, 1});
  monster.SetPosition({3, 4});
  world.Step(0.1);
  EXPECT_EQ(aura->Owner().WorldPosition(), (Vec2{3, 5}));
  monster.SetActive(false);
  world.Step(0.1);
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::DungeonEffect_Red));
}

TEST_F(Effects, EveryTemplateBelongsToATypeAndCanBeShown) {
  for (const std::string& name : AssetNames("templates/effects")) {
    const auto type = Parse<EffectType>(name);
    ASSERT_TRUE(type) << name;
    EXPECT_TRUE(EffectManager::Generate(*type)) << name;
  }
}

TEST_F(Effects, DamageStandsInItsColourAndCriticalInFront) {
  const auto show = [](float damage, DamageType type, bool critical, bool death) {
    auto* text = EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, {}, damage, type, critical, death);
    return std::tuple(text, text->damageText->text, text->damageText->style.color, text->damageText->order);
  };
  const auto [first, text, white, order] = show(12, DamageType::Normal, false, false);
  EXPECT_EQ(text, "12.0");
  const auto [second, death, red, front] = show(99.96f, DamageType::Fire, true, true);
  EXPECT_EQ(death, "Death");
  EXPECT_NE(red, white);
  EXPECT_GT(front, order);
  manager.Clear();
  const auto [again, digits, color, back] = show(0.25f, DamageType::None, false, false);  // has no colour of its own
  EXPECT_TRUE(again == first || again == second);
  EXPECT_EQ(color, white);
  EXPECT_EQ(back, order);
}

// All rise, and the older one slows down first.
TEST_F(Effects, ANumberNeverCatchesUpWithAnotherOne) {
  const auto show = [] {
    constexpr DamageType type = DamageType::Normal;
    return &*EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, {}, 12, type, false, false)->damageText;
  };
  const TextVisual* older = show();
  world.Step(0.2);
  const TextVisual* newer = show();
  world.Step(0.2);
  const float apart = newer->Owner().WorldPosition().y - older->Owner().WorldPosition().y;
  EXPECT_GT(apart, older->style.size * Visual::artUnit);
}

// ---- merges ----

struct Merges : Effects {
  Object* hero = &world.Root().AddChild("Hero");
  int merged = 0;

  Effect_MergeTarget& Mark(int step, std::function<void()> merge, bool isQuick = false) {
    MergeSlot place{[this] { return hero; }, std::move(merge), [isQuick] { return isQuick; }};
    return *EffectManager::Generate<Effect_MergeTarget>(EffectType::CharacterMergeTarget, {4, -6}, std::move(place),
                                                        step);
  }
  Effect_MergeTarget& Merge(int step = 1, bool isQuick = false) {
    Effect_MergeTarget& marker = Mark(
        step, [this] { ++merged; }, isQuick);
    for (const Vec2 from : {Vec2{-4, -10}, Vec2{2, -6}})
      EffectManager::Generate<Effect_Merge>(EffectType::CharacterMerge, from, from, Vec2{4, -5}, &marker);
    return marker;
  }
  static bool IsOut(EffectType type) { return EffectManager::GetUseEffect(type); }
  // Seconds of the game, or of a pause, until it is so.
  double Until(const std::function<bool()>& isSo) {
    double seconds = 0;
    for (; !isSo() && seconds<10; seconds += world.time.scale> 0 ? world.time.frame : world.time.realFrame)
      world.Frame(1 / 60.);
    return seconds;
  }
};

TEST_F(Merges, SparksPointWhereTheyFlyFromTheFirstPictureOn) {
  Merge();
  Until([] { return !IsOut(EffectType::CharacterMerge); });  // the next ones have flown before, and came down
  Merge();
  const Effect& spark = *EffectManager::GetUseEffect(EffectType::CharacterMerge);
  for (float last = spark.Owner().Rotation(); IsOut(EffectType::CharacterMerge); last = spark.Owner().Rotation()) {
    world.Frame(1 / 60.);
    EXPECT_LT(std::abs(std::remainder(spark.Owner().Rotation() - last, 360.f)), 45);
  }
}

TEST_F(Merges, TakeAsLongAtAnySpeedAndInAPause) {
  double first = 0;
  for (const float scale : {1.f, 2.f, 0.f}) {
    SCOPED_TRACE(scale);
    world.time.scale = scale;
    merged = 0;
    Merge();
    const double arrival = Until([] { return !IsOut(EffectType::CharacterMerge); });
    EXPECT_EQ(merged, 0);  // it waits for both, then for its clip
    const double seconds = arrival + Until([&] { return merged > 0; });
    EXPECT_GT(seconds, arrival);
    if (first == 0) first = seconds;
    EXPECT_NEAR(seconds, first, 0.07);
    Until([] { return !IsOut(EffectType::CharacterMergeTarget); });
    EXPECT_EQ(merged, 1);
  }
  EXPECT_LT(first, 1.2);
}

TEST_F(Merges, HappenAtOnceWhereTheBoardIsInAHurry) {
  Merge(1, true);
  Until([] { return !IsOut(EffectType::CharacterMerge); });
  EXPECT_EQ(merged, 1);
  EXPECT_FALSE(IsOut(EffectType::CharacterMergeTarget));
}

TEST_F(Merges, AreGivenUpWhenTheHeroLeaves) {
  Merge();
  Until([] { return !IsOut(EffectType::CharacterMerge); });
  hero = nullptr;
  world.Step(3);
  EXPECT_EQ(merged, 0);
  EXPECT_FALSE(IsOut(EffectType::CharacterMergeTarget));
}

TEST_F(Merges, ShowTheStepThatComes) {
  // Only stars that he has, around the middle.
  const auto shown = [](const Effect_MergeTarget& marker) {
    int count = 0;
    float sum = 0;
    for (const auto& star : marker.stars)
      if (star->IsActive()) ++count, sum += star->Position().x;
    EXPECT_NEAR(sum, 0, 1e-5f);
    return count;
  };
  for (const int step : {1, 2}) {
    EXPECT_EQ(shown(Mark(step, {})), step);
    EXPECT_EQ(shown(Merge(step)), step + 1);
  }
}

TEST(Gains, LandOnTheScreen) {
  const Rect view{{0, 0}, {10, 20}};
  const struct {
    Vec2 start, landing, expected;
  } cases[] = {{{1, 5}, {-0.5f, 5}, {2.5f, 5}},
               {{9, 5}, {11, 6}, {7, 6}},
               {{5, 19}, {5, 22}, {5, 16}},
               {{5, 1}, {6, -1}, {6, 3}},
               {{5, 5}, {7, 7}, {7, 7}}};
  for (const auto& c : cases) EXPECT_EQ(Effect_Resource_Spread::KeepInside(c.start, c.landing, view), c.expected);
}

// Three icons of one gain fly to a counter at the upper left.
struct Flying : testing::Test {
  Flying() {
    game.Start();
    before = gold.GetCurrency(CurrencyType::Gold);
    game.world->Root().Add<EffectManager>();
    counter = &game.world->Root().AddChild("Screen");
    counter->Add<Canvas>();
    counter->AddChild("Gold").Add<Box>([](Box& box) { box.anchor = {{0, 1}, {0, 1}}, box.position = {100, -60}; });
    Hooks::Get().GetCurrencyTarget = [this](CurrencyType) { return counter->Find("Gold"); };
    for (int share = 1; share <= 3; ++share) {
      gold.AddDelayedCurrency(CurrencyType::Gold, share, 100);
      EXPECT_TRUE(Effect_Resource_SpreadFly::FlyToCounter(CurrencyType::Gold, share, {}));
    }
    game.hooks.calls.clear();
  }
  BigInteger Shown() const { return gold.GetCurrency(CurrencyType::Gold) - before; }
  Game game;
  Object* counter = nullptr;
  UserResourceData& gold = UserDataManager::UserResourceData;
  BigInteger before;
};

TEST_F(Flying, SharesAreCreditedWhereTheyArriveAlsoInAPause) {
  game.world->time.scale = 0;
  game.world->Step(0.3);
  EXPECT_EQ(Shown(), 0);
  game.world->Step(2);
  EXPECT_EQ(Shown(), 300);
  EXPECT_EQ(std::count(game.hooks.calls.begin(), game.hooks.calls.end(), "ActiveParticle(Gold)"), 3);
}

// Gains shrink away where they rest, if their counter can't be seen. They count all the same.
TEST_F(Flying, ReachOnlyACounterThatIsSeen) {
  Object& front = game.world->Root().AddChild("Page");
  front.Add<Canvas>([](Canvas& canvas) { canvas.order = 1; });
  Image& page = front.AddChild("Ground").Add<Image>();
  const struct {
    const char* what;
    Color page;
    bool isShown, isSeen;
  } cases[] = {{"a thin shade", {0, 0, 0, 160}, true, true},
               {"a page", {255, 255, 255, 255}, true, false},
               {"no counter here", {0, 0, 0, 0}, false, false}};
  game.world->Step(3);
  for (const auto& [what, tint, isShown, isSeen] : cases) {
    SCOPED_TRACE(what);
    page.tint = tint;
    counter->Find("Gold")->SetActive(isShown);
    const BigInteger owned = gold.GetCurrency(CurrencyType::Gold);
    game.hooks.calls.clear();
    gold.AddDelayedCurrency(CurrencyType::Gold, 4, 100);
    EXPECT_TRUE(Effect_Resource_SpreadFly::FlyToCounter(CurrencyType::Gold, 4, {}));
    const Object& icon = EffectManager::GetUseEffect(EffectType::Resource_SpreadFly)->Owner();
    float furthest = 0;
    for (int frame = 0; frame < 180; ++frame) {
      game.world->Frame(1 / 60.);
      if (icon.IsShown()) furthest = std::max(furthest, icon.Position().Length());
    }
    EXPECT_EQ(furthest > 600, isSeen);
    EXPECT_EQ(gold.GetCurrency(CurrencyType::Gold) - owned, 100);
    EXPECT_EQ(std::count(game.hooks.calls.begin(), game.hooks.calls.end(), "ActiveParticle(Gold)"), int(isSeen));
  }
}

TEST_F(Flying, LeaveTheScreenWhenTheirSharesHaveArrivedEarlier) {
  game.world->Step(0.1);
  gold.SyncDelayedCurrency();
  game.world->Step(0.3);
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::Resource_SpreadFly));
  EXPECT_EQ(Shown(), 300);
}

TEST_F(Flying, SharesAreNotLostWhenAHalfIsLeft) {
  game.world->Step(0.3);
  EffectManager::Instance()->Clear();
  EXPECT_EQ(Shown(), 300);
  game.world->Step(2);
  EXPECT_EQ(Shown(), 300);
}
}  // namespace
