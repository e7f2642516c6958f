// Pooled effects: how long they are shown, and the merges and rewards that depend on them.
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
// Runs pooled effects in a World of its own and moves its time by hand with PlayFor and PlayFrame.
// The static functions of EffectManager need a manager in that World, so the fixtures add one
// before an effect is generated. GetUseEffect is the main probe: it gives the effect of a type
// that is in use, or null when none is left. The merge tests steer a marker through callbacks into
// their fixture. The reward tests start a whole game and compare the gold with the amount at its
// start.
struct Effects : testing::Test {
  World world;
  EffectManager& manager = world.Root().Add<EffectManager>();
};

TEST_F(Effects, ReturnToThePoolAfterTheirTimeAndAreReused) {
  constexpr EffectType hit = EffectType::HitEffect_NormalHit;
  Effect* effect = EffectManager::Generate(hit, {1, 2});
  ASSERT_TRUE(effect);
  const float time = effect->time;
  EXPECT_EQ(effect->Owner().WorldPosition(), (Vec2{1, 2}));

  // After an early return and a new use, the timer of the first use must not end the second use.
  world.PlayFor(time / 2);
  EffectManager::Return(*effect);
  // The second return must change nothing. An effect that got into the pool twice could be handed
  // to two users at once.
  EffectManager::Return(*effect);
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));
  EXPECT_EQ(EffectManager::Generate(hit), effect);
  // Now 1.25 times the duration has passed since the first Generate, but only 0.75 since the
  // second. A timer left over from the first use would have ended the effect by now.
  world.PlayFor(time * 0.75);
  EXPECT_EQ(EffectManager::GetUseEffect(hit), effect);
  // 0.75 + 0.5 = 1.25 durations of the second use, so its own timer must have ended it.
  world.PlayFor(time * 0.5);
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));

  Effect* older = EffectManager::Generate(hit);
  Effect* newer = EffectManager::Generate(hit);
  EffectManager::Return(*older);
  EXPECT_EQ(EffectManager::Generate(hit), older);
  // `older` was generated again, so `newer` is now the oldest in use.
  EXPECT_EQ(EffectManager::GetUseEffect(hit), newer);
  manager.Clear();
  EXPECT_FALSE(EffectManager::GetUseEffect(hit));
}

TEST_F(Effects, OfTheInterfaceUseRealTimeAndOthersGameTime) {
  EffectManager::Generate(EffectType::HitEffect_NormalHit);
  EffectManager::Generate(EffectType::TouchEffect);
  // PlayFor counts real seconds, so these five seconds contain no game time: the hit stays and the
  // touch ripple ends.
  world.time.scale = 0;
  world.PlayFor(5);
  EXPECT_TRUE(EffectManager::GetUseEffect(EffectType::HitEffect_NormalHit));
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::TouchEffect));
}

TEST_F(Effects, FollowAnObjectAndEndWhenItIsHidden) {
  Object& monster = world.Root().AddChild("Monster");
  Effect* aura = EffectManager::Generate(EffectType::DungeonEffect_Red);
  aura->Follow(monster, {0, 1});
  // The monster moves only after Follow, so the aura has to read the position again in later
  // frames: {3, 4} plus the offset {0, 1} gives {3, 5}.
  monster.SetPosition({3, 4});
  world.PlayFor(0.1);
  EXPECT_EQ(aura->Owner().WorldPosition(), (Vec2{3, 5}));
  monster.SetActive(false);
  world.PlayFor(0.1);
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::DungeonEffect_Red));
}

TEST_F(Effects, HaveATypeForEachTemplate) {
  for (const std::string& name : FindAssetNames("templates/effects")) {
    const auto type = Parse<EffectType>(name);
    // Stops the test here, because the next line dereferences the parsed type.
    ASSERT_TRUE(type) << name;
    EXPECT_TRUE(EffectManager::Generate(*type)) << name;
  }
}

TEST_F(Effects, ShowDamageWithTheColorOfItsTypeAndCriticalDamageInFront) {
  const auto generate = [](float damage, DamageType type, bool isCritical, bool isInstantDeath) {
    auto* text = EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, {}, damage, type, isCritical,
                                                            isInstantDeath);
    // The tuple holds copies of the text, color and order. They keep their values when the pooled
    // effect is reused for another number.
    return std::tuple(text, text->damageText->text, text->damageText->style.color, text->damageText->order);
  };
  const auto [normalText, normalString, normalColor, normalOrder] = generate(12, DamageType::Normal, false, false);
  EXPECT_EQ(normalString, "12.0");
  const auto [fireText, fireString, fireColor, criticalOrder] = generate(99.96f, DamageType::Fire, true, true);
  // An instant death replaces the number, although a damage of 99.96 was passed.
  EXPECT_EQ(fireString, "Death");
  EXPECT_NE(fireColor, normalColor);
  EXPECT_GT(criticalOrder, normalOrder);
  // Sends both texts back to the pool, so the next one is a reused text. It may be the critical
  // one, whose color and order must not remain.
  manager.Clear();
  // None has no color in the template.
  const auto [reusedText, reusedString, defaultColor, reusedOrder] = generate(0.25f, DamageType::None, false, false);
  EXPECT_TRUE(reusedText == normalText || reusedText == fireText);
  EXPECT_EQ(defaultColor, normalColor);
  EXPECT_EQ(reusedOrder, normalOrder);
}

// All numbers rise, and slow down after a while. So the newer one could reach the older one.
TEST_F(Effects, KeepDamageNumbersApartWhileTheyRise) {
  const auto generate = [] {
    constexpr DamageType type = DamageType::Normal;
    // Returns the text instead of the effect, because its object is the one whose height is
    // compared below.
    return &*EffectManager::Generate<Effect_DamageText>(EffectType::DamageText, {}, 12, type, false, false)->damageText;
  };
  const TextVisual* older = generate();
  world.PlayFor(0.2);
  const TextVisual* newer = generate();
  world.PlayFor(0.2);
  // The older number has risen for 0.4 seconds and the newer one for 0.2. Newer minus older is
  // only positive if the new number is placed above the old one.
  const float distance = newer->Owner().WorldPosition().y - older->Owner().WorldPosition().y;
  // The font size is in art units and the positions are in world units, so the size is converted
  // before the comparison.
  EXPECT_GT(distance, older->style.size * Visual::worldUnitsPerArtUnit);
}

// ---- merges ----

struct MergeEffects : Effects {
  // The slot's callback reads this pointer when it is called. So a test can set it to null in the
  // middle of a merge.
  Object* hero = &world.Root().AddChild("Hero");
  int mergeCount = 0;

  Effect_MergeTarget& GenerateMarker(int step, std::function<void()> merge, bool isQuick = false) {
    // The three callbacks give the hero, perform the merge and tell whether the animation is
    // skipped. `merge` may be empty if the test runs no frames.
    MergeSlotCallbacks slot{[this] { return hero; }, std::move(merge), [isQuick] { return isQuick; }};
    return *EffectManager::Generate<Effect_MergeTarget>(EffectType::CharacterMergeTarget, {4, -6}, std::move(slot),
                                                        step);
  }
  Effect_MergeTarget& StartMerge(int step = 1, bool isQuick = false) {
    // The marker must exist before the sparks, because both get its address and report to it. They
    // fly from different places to {4, -5}, one unit above the marker.
    Effect_MergeTarget& marker = GenerateMarker(
        step, [this] { ++mergeCount; }, isQuick);
    for (const Vec2 start : {Vec2{-4, -10}, Vec2{2, -6}})
      EffectManager::Generate<Effect_Merge>(EffectType::CharacterMerge, start, start, Vec2{4, -5}, &marker);
    return marker;
  }
  static bool IsInUse(EffectType type) { return EffectManager::GetUseEffect(type); }
  // Runs frames until `condition` is true. Returns the time in game seconds, or in real seconds if the game is paused.
  double RunUntil(const std::function<bool()>& condition) {
    double seconds = 0;
    // Gives up after 10 seconds, so that a condition that isn't met fails in the test's
    // expectations instead of running forever. The frame's seconds are added after PlayFrame, when
    // they belong to the frame just played.
    for (; !condition() && seconds<10; seconds += world.time.scale> 0 ? world.time.frameSeconds
                                                                      : world.time.realFrameSeconds)
      world.PlayFrame(1 / 60.);
    return seconds;
  }
};

TEST_F(MergeEffects, RotateTheSparksSmoothlyFromTheFirstFrame) {
  StartMerge();
  // The sparks are reused, and still have the rotation from the end of their first flight.
  RunUntil([] { return !IsInUse(EffectType::CharacterMerge); });
  StartMerge();
  const Effect& spark = *EffectManager::GetUseEffect(EffectType::CharacterMerge);
  // The first rotation is read before any frame has run, so a jump from the leftover rotation to
  // the new direction is noticed too.
  for (float previousRotation = spark.Owner().Rotation(); IsInUse(EffectType::CharacterMerge);
       previousRotation = spark.Owner().Rotation()) {
    world.PlayFrame(1 / 60.);
    // The remainder brings the difference into the range from -180 to 180. A turn from 350 to 10
    // degrees counts as 20, not as 340.
    EXPECT_LT(std::abs(std::remainder(spark.Owner().Rotation() - previousRotation, 360.f)), 45);
  }
}

TEST_F(MergeEffects, TakeTheSameTimeAtAnyGameSpeedAndInAPause) {
  double expectedSeconds = 0;
  for (const float scale : {1.f, 2.f, 0.f}) {
    SCOPED_TRACE(scale);
    world.time.scale = scale;
    // The count belongs to the fixture and would otherwise include the merges of the previous
    // speeds.
    mergeCount = 0;
    StartMerge();
    const double arrival = RunUntil([] { return !IsInUse(EffectType::CharacterMerge); });
    // The hero changes after both sparks have arrived and the marker's clip has reached its event.
    EXPECT_EQ(mergeCount, 0);
    const double seconds = arrival + RunUntil([&] { return mergeCount > 0; });
    EXPECT_GT(seconds, arrival);
    // The first round, at normal speed, sets the time that the rounds at double speed and in the
    // pause are compared with.
    if (expectedSeconds == 0) expectedSeconds = seconds;
    // Both waits end at a whole frame. At scale 2 a frame is 1/30 second of game time, so two
    // frames make 0.067, just within the tolerance.
    EXPECT_NEAR(seconds, expectedSeconds, 0.07);
    // Waits for the marker's end, to see that the merge isn't repeated and to start the next round
    // without an old marker.
    RunUntil([] { return !IsInUse(EffectType::CharacterMergeTarget); });
    EXPECT_EQ(mergeCount, 1);
  }
  EXPECT_LT(expectedSeconds, 1.2);
}

TEST_F(MergeEffects, ChangeTheHeroAtOnceIfTheSlotSkipsTheAnimation) {
  StartMerge(1, true);
  RunUntil([] { return !IsInUse(EffectType::CharacterMerge); });
  // No frame runs between the end of the sparks and this check, so the merge and the marker's
  // return must happen by the time the last spark is gone.
  EXPECT_EQ(mergeCount, 1);
  EXPECT_FALSE(IsInUse(EffectType::CharacterMergeTarget));
}

TEST_F(MergeEffects, EndWithoutAMergeWhenTheHeroDisappears) {
  StartMerge();
  RunUntil([] { return !IsInUse(EffectType::CharacterMerge); });
  // The sparks have arrived, but the marker's clip hasn't reached the merge yet. From here on the
  // slot has no hero, and the marker must still return to the pool.
  hero = nullptr;
  world.PlayFor(3);
  EXPECT_EQ(mergeCount, 0);
  EXPECT_FALSE(IsInUse(EffectType::CharacterMergeTarget));
}

TEST_F(MergeEffects, ShowOneStarForEachStepAfterTheMerge) {
  // Counts the visible stars, and checks that they are centered.
  const auto countStars = [](const Effect_MergeTarget& marker) {
    int count = 0;
    float sumX = 0;
    for (const auto& star : marker.stars)
      if (star->IsActive()) ++count, sumX += star->Position().x;
    // Positions are relative to the parent, so the marker's own place at x = 4 doesn't matter and
    // centered stars add up to 0.
    EXPECT_NEAR(sumX, 0, 1e-5f);
    return count;
  };
  for (const int step : {1, 2}) {
    EXPECT_EQ(countStars(GenerateMarker(step, {})), step);
    // Sparks that are tied to the marker make it show the step after the merge at once, without a
    // frame: two stars for step 1, three for step 2.
    EXPECT_EQ(countStars(StartMerge(step)), step + 1);
  }
}

TEST(RewardIcons, LandOnTheScreen) {
  const Rect view{{0, 0}, {10, 20}};
  // A coordinate that would land outside is mirrored at the start, separately for x and y. From 1
  // to -0.5 is a flight of -1.5, so the icon lands at 1 + 1.5 = 2.5. A landing inside the view
  // stays as it is.
  const struct {
    Vec2 start, landing, expected;
  } cases[] = {{{1, 5}, {-0.5f, 5}, {2.5f, 5}},
               {{9, 5}, {11, 6}, {7, 6}},
               {{5, 19}, {5, 22}, {5, 16}},
               {{5, 1}, {6, -1}, {6, 3}},
               {{5, 5}, {7, 7}, {7, 7}}};
  for (const auto& c : cases)
    EXPECT_EQ(Effect_Resource_Spread::MirrorLandingIntoView(c.start, c.landing, view), c.expected);
}

// Three icons, each with 100 gold, fly to a counter at the upper left.
struct RewardsThatFly : testing::Test {
  RewardsThatFly() {
    game.Start();
    initialGold = gold.GetCurrency(CurrencyType::Gold);
    game.world->Root().Add<EffectManager>();
    counter = &game.world->Root().AddChild("Screen");
    counter->Add<Canvas>();
    counter->AddChild("Gold").Add<Box>([](Box& box) { box.anchor = {{0, 1}, {0, 1}}, box.position = {100, -60}; });
    GameCallbacks::Get().GetCurrencyTarget = [this](CurrencyType) { return counter->Find("Gold"); };
    for (int id = 1; id <= 3; ++id) {
      // Delayed gold isn't part of GetCurrency until it is released. The id ties the amount to the
      // icon that is started with the same id.
      gold.AddDelayedCurrency(CurrencyType::Gold, id, 100);
      EXPECT_TRUE(Effect_Resource_SpreadFly::FlyIconToCurrencyDisplay(CurrencyType::Gold, id, {}));
    }
    // Drops the calls from the setup, so that the tests count only what happens during the
    // flights.
    game.callbackRecorder.calls.clear();
  }
  BigInteger GetReceivedGold() const { return gold.GetCurrency(CurrencyType::Gold) - initialGold; }
  GameFixture game;
  Object* counter = nullptr;
  UserResourceData& gold = UserDataManager::UserResourceData;
  BigInteger initialGold;
};

TEST_F(RewardsThatFly, AreAddedWhenTheIconsArriveAlsoInAPause) {
  game.world->time.scale = 0;
  game.world->PlayFor(0.3);
  EXPECT_EQ(GetReceivedGold(), 0);
  game.world->PlayFor(2);
  EXPECT_EQ(GetReceivedGold(), 300);
  EXPECT_EQ(std::count(game.callbackRecorder.calls.begin(), game.callbackRecorder.calls.end(), "ActiveParticle(Gold)"),
            3);
}

// If the counter isn't visible, the icons shrink without a flight, but their rewards are added.
TEST_F(RewardsThatFly, OnlyFlyToAVisibleCounter) {
  Object& front = game.world->Root().AddChild("Page");
  front.Add<Canvas>([](Canvas& canvas) { canvas.order = 1; });
  Image& coveringImage = front.AddChild("Ground").Add<Image>();
  const struct {
    const char* name;
    Color coverColor;
    bool isCounterActive, canFly;
  } cases[] = {{"a transparent overlay", {0, 0, 0, 160}, true, true},
               {"a page", {255, 255, 255, 255}, true, false},
               {"no counter on this screen", {0, 0, 0, 0}, false, false}};
  // Lets the three icons of the fixture finish. Otherwise their gold and particles would be
  // counted in the first case, and GetUseEffect could find one of them.
  game.world->PlayFor(3);
  for (const auto& [name, coverColor, isCounterActive, canFly] : cases) {
    SCOPED_TRACE(name);
    coveringImage.tint = coverColor;
    counter->Find("Gold")->SetActive(isCounterActive);
    const BigInteger previousGold = gold.GetCurrency(CurrencyType::Gold);
    game.callbackRecorder.calls.clear();
    gold.AddDelayedCurrency(CurrencyType::Gold, 4, 100);
    EXPECT_TRUE(Effect_Resource_SpreadFly::FlyIconToCurrencyDisplay(CurrencyType::Gold, 4, {}));
    const Object& icon = EffectManager::GetUseEffect(EffectType::Resource_SpreadFly)->Owner();
    float maxDistance = 0;
    for (int frame = 0; frame < 180; ++frame) {
      game.world->PlayFrame(1 / 60.);
      // The icon starts at the origin, so the length of its position is the distance flown. Frames
      // in which it is hidden don't count.
      if (icon.IsShown()) maxDistance = std::max(maxDistance, icon.Position().Length());
    }
    // Separates a flight to the distant counter from an icon that shrinks where it started.
    EXPECT_EQ(maxDistance > 600, canFly);
    EXPECT_EQ(gold.GetCurrency(CurrencyType::Gold) - previousGold, 100);
    EXPECT_EQ(
        std::count(game.callbackRecorder.calls.begin(), game.callbackRecorder.calls.end(), "ActiveParticle(Gold)"),
        int(canFly));
  }
}

TEST_F(RewardsThatFly, DisappearIfTheyWereAddedEarlier) {
  game.world->PlayFor(0.1);
  // Releases all delayed gold at once. The icons under way have nothing left to deliver, so they
  // must vanish without adding it a second time.
  gold.SyncDelayedCurrency();
  game.world->PlayFor(0.3);
  EXPECT_FALSE(EffectManager::GetUseEffect(EffectType::Resource_SpreadFly));
  EXPECT_EQ(GetReceivedGold(), 300);
}

TEST_F(RewardsThatFly, AreAddedWhenThePlayerLeavesTheScene) {
  game.world->PlayFor(0.3);
  // Clearing ends the flights early and must pay out at once. The two seconds afterwards show that
  // nothing is paid twice.
  EffectManager::Instance()->Clear();
  EXPECT_EQ(GetReceivedGold(), 300);
  game.world->PlayFor(2);
  EXPECT_EQ(GetReceivedGold(), 300);
}
}  // namespace
