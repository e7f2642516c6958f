// Tests the offers of level-ups and boxes, and the experience that opens them.
#include "battle/board/level_up_offers.h"

#include <set>

#include "battle/battle_fixture.h"
#include "battle/stage/display_values.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/relic.h"
#include "tables/stage.h"

namespace {
using testing::Contains, testing::Each, testing::SizeIs;
using OfferType = LevelUpDataInfoType;

// Fixture for the tests of offers. The offers are random, so tests create many lists for the same
// situation and check what must hold for all of them, or what must occur in at least one.
struct Offers : BattleTest {
  // Creates `times` lists of offers for this level. Checks that no list contains the same offer twice, except gold.
  std::vector<std::vector<LevelUpDataInfo>> MakeOfferLists(int level,
                                                           std::vector<OfferType> pickedTypes = {OfferType::Character},
                                                           int times = 300) {
    std::vector<std::vector<LevelUpDataInfo>> offerLists;
    for (int i = 0; i < times; ++i)
      offerLists.push_back(LevelUpOffers(*InGameStage::Instance(), level, pickedTypes).MakeOffers());
    for (const auto& offers : offerLists) {
      // Offers of gold share the same pair of hero and skill, so a set keeps only one of them.
      // Three offers with two of gold must leave 3 - 1 = 2 entries, and a list without gold must
      // keep its full size.
      std::set<std::pair<CharacterType, PassiveSkillType>> distinctOffers;
      for (const LevelUpDataInfo& offer : offers) distinctOffers.emplace(offer.Character, offer.Skill);
      EXPECT_EQ(int(distinctOffers.size()), int(offers.size()) - std::max(0, Count(offers, OfferType::Gold) - 1))
          << "an offer appears twice";
    }
    return offerLists;
  }
  static int Count(const std::vector<LevelUpDataInfo>& offers, OfferType type) {
    return int(std::count_if(offers.begin(), offers.end(), [&](auto& offer) { return offer.Type == type; }));
  }
  // Needs an empty board and heroes that don't merge with each other. The check of the count
  // detects a merge that would silently change the situation under test.
  void AddHeroes(InGameStage& stage, const std::vector<std::pair<CharacterType, int>>& heroes) {
    for (const auto& [hero, step] : heroes) stage.Board->GenerateCharacter(hero, step);
    ASSERT_EQ(stage.Board->GetCharacterCount(), int(heroes.size()));
  }
};

TEST_F(Offers, FirstFiveLevelsOfferOnlyHeroes) {
  StartBattle({.stageNo = 3});
  for (const auto& offers : MakeOfferLists(5)) {
    EXPECT_THAT(offers, SizeIs(3));
    EXPECT_EQ(Count(offers, OfferType::Character), 3);
  }
}

TEST_F(Offers, FirstStagesOfferTheMostFrequentHero) {
  InGameStage& stage = StartBattle({.stageNo = 2});
  // The Archer is the most frequent hero, with two against one Knight.
  AddHeroes(stage, {{CharacterType::Archer, 1}, {CharacterType::Archer, 1}, {CharacterType::Knight, 1}});
  const auto isArcher = testing::Field(&LevelUpDataInfo::Character, CharacterType::Archer);
  EXPECT_THAT(MakeOfferLists(8, {OfferType::Character, OfferType::Skill, OfferType::Character}),
              Each(Contains(isArcher)));
  // After four choices of heroes in a row, the Archer is no longer guaranteed, so at least one of
  // the lists must lack it.
  EXPECT_THAT(MakeOfferLists(8, std::vector<OfferType>(4, OfferType::Character)),
              Contains(testing::Not(Contains(isArcher))));
}

// The saved team may contain a hero of a newer version of the game.
TEST_F(Offers, UnknownHeroesAreNotOffered) {
  constexpr CharacterType unknown{99999};
  // Offers must leave out the unknown hero both during the tutorials and after them.
  for (const bool areTutorialsDone : {false, true}) {
    StartBattle({.stageNo = 4}, {.deck = {unknown, CharacterType::Thief, CharacterType::Chef},
                                 .bot = BotSkill::None,
                                 .areTutorialsDone = areTutorialsDone});
    const auto isUnknown = testing::Field(&LevelUpDataInfo::Character, unknown);
    EXPECT_THAT(MakeOfferLists(3), Each(Each(testing::Not(isUnknown))));
  }
  // The saved team keeps the unknown hero. It is only skipped when offers are made, so a newer
  // version finds it again.
  EXPECT_EQ(UserDataManager::UserHeroData.HeroDeckDictionary[1][1], unknown);
}

TEST_F(Offers, OtherTypeIsOfferedAfterRepeatedChoices) {
  StartBattle({.stageNo = 4});
  // After two skills in a row, at least one hero is offered.
  for (const auto& offers : MakeOfferLists(6, {OfferType::Character, OfferType::Skill, OfferType::Skill}))
    EXPECT_GE(Count(offers, OfferType::Character), 1);
  // After three heroes in a row, at least two of the offers are skills.
  for (const auto& offers : MakeOfferLists(6, {OfferType::Character, OfferType::Character, OfferType::Character}))
    EXPECT_GE(Count(offers, OfferType::Skill), 2);
}

TEST_F(Offers, HealingIsOfferedOnlyForADamagedWall) {
  InGameStage& stage = StartBattle({.stageNo = 4});
  using enum PassiveSkillType;
  // Pairs of the wall's health and the number of healing skills that may be offered: none at 100,
  // one at 70, both at 50.
  for (const auto& [health, healingSkills] : {std::pair{100.f, 0}, {70.f, 1}, {50.f, 2}}) {
    stage.Wall->HP().CurHP = health;
    const std::vector<PassiveSkillType> offered = stage.Skill->GetEnableLevelUpPassiveSkillTypeList();
    EXPECT_EQ(std::ranges::count(offered, Passive_HPRecovery) + std::ranges::count(offered, Passive_HPRegenerationUp),
              healingSkills)
        << health;
  }
}

TEST_F(Offers, FullBoardIsOfferedOnlyHeroesThatMerge) {
  using enum CharacterType;
  const BattlePlayer player{.deck = {Knight, Archer, IceMage, Thief, FireMage}, .bot = BotSkill::None};
  InGameStage& stage = StartBattle({.stageNo = 4}, player);
  // 14 heroes on 15 slots: two Knights of step 1 can merge with a third, and no other hero of step 1 completes a merge.
  AddHeroes(stage, {{Knight, 1},
                    {Knight, 1},
                    {Knight, 2},
                    {Archer, 1},
                    {Archer, 2},
                    {Archer, 2},
                    {IceMage, 1},
                    {IceMage, 2},
                    {IceMage, 2},
                    {Thief, 1},
                    {Thief, 2},
                    {FireMage, 1},
                    {FireMage, 2},
                    {FireMage, 2}});
  // One slot is free, so a hero could be placed. But only a third Knight would free slots again by
  // merging.
  for (const auto& offers : MakeOfferLists(9))
    for (const LevelUpDataInfo& offer : offers)
      if (offer.Type == OfferType::Character) {
        EXPECT_EQ(offer.Character, Knight);
      }
  // Takes the last slot. This is the second Thief of step 2, so nothing merges.
  stage.Board->GenerateCharacter(Thief, 2);
  ASSERT_EQ(stage.Board->GetBlankSlotCount(), 0);
  // Now not even the Knight is offered, although it could merge, because there is no slot to place
  // it in first.
  for (const auto& offers : MakeOfferLists(9)) EXPECT_EQ(Count(offers, OfferType::Character), 0);
  const HiddenBoxData box{.ID = "Test", .BoxType = BoxType::Hero, .Skill_Ratio_03 = 1};
  const BoxReward reward = LevelUpOffers::RollBoxReward(stage, box);
  EXPECT_THAT(reward.prizes, SizeIs(4));
  // A box that would contain heroes gives gold in their place.
  EXPECT_EQ(Count(reward.prizes, OfferType::Gold), 4);
}

// Tests random boards with up to two matching heroes of each step. Each gets the offers of a level-up and a large box,
// also while a tutorial prevents merges, which would free slots.
TEST_F(Offers, EveryOfferedHeroFindsAFreeSlot) {
  using enum CharacterType;
  const std::vector<CharacterType> deck{Knight, Archer, IceMage, Thief, FireMage};
  InGameStage& stage = StartBattle({.stageNo = 4}, {.deck = deck, .bot = BotSkill::None});
  InGameCharacterController& board = *stage.Board;
  // The fixed seed creates the same boards in each run, so a failure can be repeated.
  Random random(5);
  int spawnedHeroes = 0, boardsWithOneFreeSlot = 0;
  bool isMergingPaused = false;
  // The stage asks this function whether merges are paused, so changing the variable is enough to
  // switch them for a round.
  stage.Events.areMergesPaused = [&] { return isMergingPaused; };
  std::vector<LevelUpDataInfo> boxPrizes;
  // Listening to the box also keeps it open, as it would otherwise grant itself. The prizes are
  // copied here, because they are needed after the box has closed.
  const Subscription heroSubscription = stage.Events.heroSpawned.Listen([&](CharacterType) { ++spawnedHeroes; }),
                     boxSubscription =
                         stage.Events.boxOpened.Listen([&] { boxPrizes = stage.Exp->GetOpenBox().prizes; });
  for (int round = 0; round < 600; ++round) {
    board.Clear();
    isMergingPaused = round % 4 == 0;
    std::string boardDescription = isMergingPaused ? "merges paused:" : "";
    const int heroCount = random.Int(11, 16);
    // Many random picks are rejected below, so the number of tries is limited. The board may then
    // have fewer heroes than planned.
    for (int tries = 0; tries < 60 && board.GetCharacterCount() < heroCount; ++tries) {
      const CharacterType hero = random.Pick(deck);
      const int step = random.Int(1, maxStep + 1);
      // A third hero of the same step would merge, so at most two are placed. Of the highest step,
      // at most one is placed.
      if (board.GetCharacterCount(hero, step) >= (step < maxStep ? 2 : 1)) continue;
      board.GenerateCharacter(hero, step);
      boardDescription += fmt::format(" {} {}", Name(hero), step);
    }
    // Boards with one free slot are the hardest case. They are counted to prove at the end that
    // enough of them occurred.
    boardsWithOneFreeSlot += board.GetBlankSlotCount() == 1;
    for (const auto& offers : MakeOfferLists(9, {OfferType::Character}, 3))
      ASSERT_TRUE(Count(offers, OfferType::Character) == 0 || board.GetBlankSlotCount() > 0) << boardDescription;
    // Heroes that were placed to build the board must not count as heroes from the box.
    spawnedHeroes = 0;
    stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::Hero, .Skill_Ratio_05 = 1});
    stage.Exp->GrantHeroesAndSkillsAndCloseBox();
    const int heroes = Count(boxPrizes, OfferType::Character);
    // A hero that finds no slot wouldn't appear, so fewer heroes would spawn than the box
    // contains.
    ASSERT_EQ(spawnedHeroes, heroes) << boardDescription;
    // A box contains gold instead of a hero only if no hero fits.
    const bool hasRoom = std::ranges::any_of(
        deck, [&](CharacterType hero) { return board.CountStep1HeroesMissingForMaxStep(hero) > 0; });
    // Checks the opposite mistake, a box that is too cautious. Gold may replace a hero only if no
    // hero of the team can still grow, or if at most one slot is free.
    EXPECT_TRUE(heroes == 5 || !hasRoom || board.GetBlankSlotCount() <= 1) << boardDescription;
  }
  EXPECT_GT(boardsWithOneFreeSlot, 50);
}

TEST_F(Offers, HeroesOfStep2AreOfferedOnlyIfTheyCanMerge) {
  using enum CharacterType;
  world.Root().Add<RelicManager>().Load();
  InGameStage& stage = StartBattle({.stageNo = 4}, {.deck = {Knight, Archer, IceMage}, .bot = BotSkill::None});
  // The relic only works in a slot, and the slot is unlocked by the player's level.
  UserDataManager::SetLevel(Table_Relic::Instance()->GetUnlockRelicSlotLevel(1));
  TableRelicItemData& relic = Table_Relic::Instance()->RelicInfo.front();
  // Changes the first relic of the table, so that its chance to offer heroes of step 2 is 100
  // percent.
  relic.Ability = UpgradeAbilityType::IG_Exp_2StarHero, relic.Rate = 100;
  UserRelicData& relics = UserDataManager::UserRelicData;
  relics.AddNewRelic(relic.RealID, Tier::Normal, false, 1, 0);
  // The relic that was just added is the last key. It goes into the first slot.
  relics.SwapDeck(1, 1, relics.UserRelicInfoDictionary.Keys().back());
  AddHeroes(stage, {{Knight, 2}, {Knight, 2}, {Knight, 1}, {Knight, 1}});
  std::set<std::pair<CharacterType, int>> offeredHeroes;
  for (const auto& offers : MakeOfferLists(9))
    for (const LevelUpDataInfo& offer : offers)
      if (offer.Type == OfferType::Character) offeredHeroes.emplace(offer.Character, offer.Level);
  // An Archer of step 2 is fine, as the board has none. For the Knight, step 1 is offered in spite
  // of the relic, because it merges with the two that are there.
  EXPECT_TRUE(offeredHeroes.contains({Archer, 2}) && offeredHeroes.contains({Knight, 1}));
  EXPECT_FALSE(offeredHeroes.contains({Knight, 2}));
}

// Tests the box of the tutorial, which always contains Passive_HPRegenerationUp.
TEST_F(Offers, BoxesRespectTheMaximumLevelOfASkill) {
  constexpr PassiveSkillType regeneration = PassiveSkillType::Passive_HPRegenerationUp;
  InGameStage& stage = StartBattle({.stageNo = 11});
  const int maxLevel = Table_Skill::Instance()->GetPassSkillMaxLv(regeneration);
  // Opens one box more than the skill has levels, to see what happens at the maximum.
  for (int level = 1; level <= maxLevel + 1; ++level) {
    // Nobody listens for boxes here, so the box grants its content at once, and the level can be
    // checked without closing it.
    stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::Tuto, .Skill_Ratio_02 = 1});
    EXPECT_EQ(stage.Skill->GetPassiveSkillLevel(regeneration), std::min(level, maxLevel));
  }
  EXPECT_EQ(stage.Skill->GetPassiveSkillTypeDictionary().size(), 2);  // the last box contained another skill instead
}

TEST_F(Offers, ExperienceOpensOneChoiceAfterAnother) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  stage.Exp->CurLv = stage.Exp->levelAfterStartingChoices;  // the choices of the start levels have no delay
  int choiceCount = 0;
  const Subscription subscription = stage.Events.levelUpChoiceOpened.Listen([&] { ++choiceCount; });
  const int level = stage.Exp->CurLv;
  // Drops an experience orb, collects it and waits until it has arrived.
  const auto collectOrb = [&](float exp) {
    stage.Exp->GenerateExp({0, 0}, exp);
    stage.Exp->CollectExp();
    world.PlayFor(2);
  };
  // Enough experience for several levels, but only one choice may open at a time.
  collectOrb(1000);
  EXPECT_EQ(choiceCount, 1);
  EXPECT_EQ(stage.Exp->CurLv, level + 1);
  // The battle stands still while the player chooses.
  EXPECT_EQ(world.time.scale, 0);
  stage.Exp->ChooseOffer(7);  // there is no offer with this index
  EXPECT_EQ(stage.Exp->GetOffers().size(), 3);
  const int heroes = stage.Board->GetCharacterCount();
  // The second tap comes when the choice is already made, and must not grant another hero.
  for (int tap = 0; tap < 2; ++tap) stage.Exp->ChooseOffer(0);
  EXPECT_EQ(stage.Board->GetCharacterCount(), heroes + 1);
  EXPECT_EQ(choiceCount, 1);  // the next choice is delayed, so that the player can see the new hero
  world.PlayFor(stage.Exp->delayAfterChoice + 0.1);
  EXPECT_EQ(choiceCount, 2);  // the remaining experience is enough for the next choice
  EXPECT_EQ(stage.Exp->CurLv, level + 2);
}

TEST_F(Offers, LevelsWithoutCostDoNotOpenEndlessChoices) {
  // Without rows, the levels cost nothing. If that counted as enough experience, each choice would
  // open the next one.
  Table_InGameStage::Instance()->StageExpInfo.clear();
  Table_InGameStage::Instance()->Initialize();
  EXPECT_EQ(StartBattle({.stageNo = 3}).Exp->CurLv, 1);
}

TEST_F(Offers, AccountExperienceIsGrantedOnceAfterAMinute) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  // The wall must hold, since the battle has to last longer than a minute.
  stage.Wall->HP().ActiveState = false;
  const auto getExp = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Exp); };
  const BigInteger startExp = getExp();
  world.PlayFor(59);
  EXPECT_EQ(getExp(), startExp);
  // 69 seconds have passed. The experience must have been granted, and only once.
  world.PlayFor(10);
  EXPECT_EQ(getExp(), startExp + stage.Info->Exp);
}

TEST_F(Offers, BoxIsGrantedOnceAndDoubledOnce) {
  InGameStage& stage = StartBattle({.stageNo = 3});
  // An empty listener is enough to keep the box open. Without a listener, it would grant its
  // content and close by itself.
  const Subscription subscription = stage.Events.boxOpened.Listen([] {});
  const auto getGold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  const BigInteger startGold = getGold();
  stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::None, .Skill_Ratio_01 = 1});
  BigInteger boxGold = 0;
  for (const LevelUpDataInfo& entry : stage.Exp->GetOpenBox().prizes) boxGold += entry.Gold;
  EXPECT_GT(boxGold, 0);
  EXPECT_TRUE(stage.Exp->DoubleBoxGold());
  // The gold can be doubled only once for each box.
  EXPECT_FALSE(stage.Exp->DoubleBoxGold());
  stage.Exp->GrantHeroesAndSkillsAndCloseBox();
  // Closing the box again must not grant anything more.
  stage.Exp->GrantHeroesAndSkillsAndCloseBox();
  // If the box contains 100 gold, opening it pays 100 and doubling it another 100.
  EXPECT_EQ(getGold(), startGold + boxGold + boxGold);
  EXPECT_EQ(stage.State, InGameState::Play);
}

TEST_F(Offers, GoldOfBoxesIsGrantedWhenTheBattleIsLost) {
  const auto getGold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  // The box is either open when the battle is lost, or still lies on the field.
  for (const bool isOpen : {true, false}) {
    InGameStage& stage = StartBattle({.stageNo = 3});
    const Subscription subscription = stage.Events.boxOpened.Listen([] {});
    const BigInteger startGold = getGold();
    if (isOpen)
      stage.Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
    else
      stage.Spawner->SpawnHiddenBoxReward("Box_102", {0, 0});
    EXPECT_EQ(getGold() > startGold, isOpen);  // the gold of an open box is granted at once
    stage.SetStageFail();
    // The loss must also pay the gold of the box that nobody opened.
    EXPECT_GT(getGold(), startGold) << isOpen;
    world.PlayFor(2);
    EXPECT_TRUE(stage.Spawner->GetUnopenedBoxes().empty());  // no unopened box is left
  }
}

// The device may close a minimised program, so a pause grants the gold of boxes. If the game continues instead, the
// same gold isn't granted again.
TEST_F(Offers, GoldOfAnUnopenedBoxIsGrantedOnceAfterPauses) {
  const auto getGold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  for (const bool isOpened : {true, false}) {
    InGameStage& stage = StartBattle({.stageNo = 3});
    const Subscription subscription = stage.Events.boxOpened.Listen([] {});
    const BigInteger startGold = getGold();
    stage.Spawner->SpawnHiddenBoxReward("Box_102", {0, 0});
    // Pauses twice, because the second pause must not pay the same gold again.
    for (const bool isPaused : {true, false, true, false}) world.NotifyPaused(isPaused);
    const BigInteger pauseGold = getGold() - startGold;
    EXPECT_GT(pauseGold, 0);
    BigInteger boxGold = 0;
    if (isOpened) {
      stage.Spawner->CollectBox();
      // The collected box takes some time to open, so this waits for its prizes, for 10 seconds at
      // most.
      for (int i = 0; i < 100 && stage.Exp->GetOpenBox().prizes.empty(); ++i) world.PlayFor(0.1);
      for (const LevelUpDataInfo& entry : stage.Exp->GetOpenBox().prizes) boxGold += entry.Gold;
      EXPECT_GT(boxGold, 0);
    } else {
      // The box is lost unopened. Its gold was already paid by the pause, so the end adds nothing.
      stage.SetStageFail();
    }
    // Gold from the pause counts towards the box. If the pause paid 50 and the box contains 80,
    // opening it adds 30. If it contains only 30, the player keeps the 50.
    EXPECT_EQ(getGold() - startGold, std::max(pauseGold, boxGold)) << isOpened;
  }
}
}  // namespace
