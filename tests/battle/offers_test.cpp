// What level-ups and boxes offer, and the experience that leads to them.
#include "battle/board/offers.h"

#include <set>

#include "battle/field.h"
#include "battle/stage/channels.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/relic_manager.h"
#include "tables/relic.h"
#include "tables/stage.h"

namespace {
using testing::Contains, testing::Each, testing::SizeIs;
using Kind = LevelUpDataInfoType;

// Draws level-up choices and opens boxes in a running battle, then checks which cards come,
// whether the heroes find a place, and how often experience and gold are paid. A test calls Begin
// first, because Draw asks InGameStage::Instance() for the battle. Then it fills the board or
// changes the wall, and Draw makes many choices without picking from them. Some expectations must
// hold for each of these choices, others for at least one.
struct Choices : ::Field {
  // So many choices of a level, as kinds and heroes. None offers anything twice but gold.
  std::vector<std::vector<LevelUpDataInfo>> Draw(int level, std::vector<Kind> picks = {Kind::Character},
                                                 int times = 300) {
    std::vector<std::vector<LevelUpDataInfo>> drawn;
    for (int i = 0; i < times; ++i) drawn.push_back(LevelUpOffers(*InGameStage::Instance(), level, picks).Make());
    for (const auto& offers : drawn) {
      std::set<std::pair<CharacterType, PassiveSkillType>> cards;
      for (const LevelUpDataInfo& offer : offers) cards.emplace(offer.Character, offer.Skill);
      // Gold cards share one pair of hero and skill, so the set keeps a single entry for them. Of
      // three cards with two of gold, two entries remain: 3 - (2 - 1). Without the max, a choice
      // without gold would be expected to have one entry more than it has cards.
      EXPECT_EQ(int(cards.size()), int(offers.size()) - std::max(0, Count(offers, Kind::Gold) - 1))
          << "one comes twice";
    }
    return drawn;
  }
  static int Count(const std::vector<LevelUpDataInfo>& offers, Kind kind) {
    return int(std::count_if(offers.begin(), offers.end(), [&](auto& offer) { return offer.Type == kind; }));
  }
  // The final count shows that all heroes came and none of them merged. A failed ASSERT leaves
  // only this method, and the test goes on after the call.
  void Fill(InGameStage& stage, const std::vector<std::pair<CharacterType, int>>& heroes) {
    for (const auto& [hero, step] : heroes) stage.Board->GenerateCharacter(hero, step);
    ASSERT_EQ(stage.Board->GetCharacterCount(), int(heroes.size()));
  }
};

TEST_F(Choices, TheFirstFiveLevelsOfferHeroes) {
  Begin({.stageNo = 3});
  // Draw passes a single pick by default, and still three cards are expected.
  for (const auto& offers : Draw(5)) {
    EXPECT_THAT(offers, SizeIs(3));
    EXPECT_EQ(Count(offers, Kind::Character), 3);
  }
}

TEST_F(Choices, TheFirstStageOffersTheHeroThatStandsThereMost) {
  InGameStage& stage = Begin({.stageNo = 2});
  Fill(stage, {{CharacterType::Archer, 1}, {CharacterType::Archer, 1}, {CharacterType::Knight, 1}});
  const auto isArcher = testing::Field(&LevelUpDataInfo::Character, CharacterType::Archer);
  EXPECT_THAT(Draw(8, {Kind::Character, Kind::Skill, Kind::Character}), Each(Contains(isArcher)));
  // Asks for at least one choice without an Archer among the 300. With four picks of heroes he is
  // no longer certain, while the mixed picks above must bring him each time.
  EXPECT_THAT(Draw(8, std::vector<Kind>(4, Kind::Character)), Contains(testing::Not(Contains(isArcher))));
}

// He joined the team in a newer build of the game.
TEST_F(Choices, NobodyIsOfferedWhoCantCome) {
  constexpr CharacterType unknown{99999};
  for (const bool isTaught : {false, true}) {
    Begin({.stageNo = 4},
          {.deck = {unknown, CharacterType::Thief, CharacterType::Chef}, .bot = BotSkill::None, .isTaught = isTaught});
    const auto isUnknown = testing::Field(&LevelUpDataInfo::Character, unknown);
    EXPECT_THAT(Draw(3), Each(Each(testing::Not(isUnknown))));
  }
  // The unknown hero is only left out of the offers. He must keep the first place of the saved
  // deck, or the player would lose him by fighting a battle.
  EXPECT_EQ(UserDataManager::UserHeroData.HeroDeckDictionary[1][1], unknown);
}

TEST_F(Choices, RepeatedPicksAreBalanced) {
  Begin({.stageNo = 4});
  for (const auto& offers : Draw(6, {Kind::Character, Kind::Skill, Kind::Skill}))
    EXPECT_GE(Count(offers, Kind::Character), 1);
  // Three picks of heroes must not give three heroes: at least two of the cards have to be skills.
  for (const auto& offers : Draw(6, {Kind::Character, Kind::Character, Kind::Character}))
    EXPECT_GE(Count(offers, Kind::Skill), 2);
}

TEST_F(Choices, OnlyAHurtWallIsOfferedAPlaster) {
  InGameStage& stage = Begin({.stageNo = 4});
  using enum PassiveSkillType;
  for (const auto& [health, heals] : {std::pair{100.f, 0}, {70.f, 1}, {50.f, 2}}) {
    stage.Wall->HP().CurHP = health;
    const std::vector<PassiveSkillType> offered = stage.Skill->GetEnableLevelUpPassiveSkillTypeList();
    // Counts by the order of the enum: each skill from Passive_HPRecovery on is taken for one that
    // mends the wall. A skill of another sort added behind it would be counted, too.
    EXPECT_EQ(std::ranges::count_if(offered, [](auto skill) { return skill >= Passive_HPRecovery; }), heals) << health;
  }
}

TEST_F(Choices, AFullBoardGetsWhatFits) {
  using enum CharacterType;
  const BattlePlayer player{.deck = {Knight, Archer, IceMage, Thief, FireMage}, .bot = BotSkill::None};
  InGameStage& stage = Begin({.stageNo = 4}, player);
  // 14 heroes: two Knights of step 1 wait for a third, everybody else has no equal.
  Fill(stage, {{Knight, 1},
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
  for (const auto& offers : Draw(9))
    for (const LevelUpDataInfo& offer : offers)
      if (offer.Type == Kind::Character) {
        // Only a third Knight of step 1 could merge at once. A choice without any hero passes as
        // well.
        EXPECT_EQ(offer.Character, Knight);
      }
  // The fifteenth hero takes the last place. From here on, no hero may be offered, and a box for
  // heroes has to give gold for each of its four gains.
  stage.Board->GenerateCharacter(Thief, 2);
  ASSERT_EQ(stage.Board->GetBlankSlotCount(), 0);
  for (const auto& offers : Draw(9)) EXPECT_EQ(Count(offers, Kind::Character), 0);
  const HiddenBoxData box{.ID = "Test", .BoxType = BoxType::Hero, .Skill_Ratio_03 = 1};
  const BoxReward reward = LevelUpOffers::FillBox(stage, box);
  EXPECT_THAT(reward.entries, SizeIs(4));
  EXPECT_EQ(Count(reward.entries, Kind::Gold), 4);
}

// Boards as they come about: of each hero up to two of a step. A choice and a large box come to each of them, also
// while a lesson keeps merges from freeing places.
TEST_F(Choices, WhoeverIsOfferedFindsAPlace) {
  using enum CharacterType;
  const std::vector<CharacterType> deck{Knight, Archer, IceMage, Thief, FireMage};
  InGameStage& stage = Begin({.stageNo = 4}, {.deck = deck, .bot = BotSkill::None});
  InGameCharacterController& board = *stage.Board;
  Random random(5);
  int came = 0, nearlyFull = 0;
  bool isHeld = false;
  // Reads the variable at each call, so the loop below can pause and resume merges for the running
  // battle by setting isHeld.
  stage.Events.areMergesPaused = [&] { return isHeld; };
  std::vector<LevelUpDataInfo> offered;
  const Subscription heard = stage.Events.heroSpawned.Listen([&](CharacterType) { ++came; }),
                     opened = stage.Events.box.Listen([&] { offered = stage.Exp->Box().entries; });
  for (int round = 0; round < 600; ++round) {
    board.Clear();
    isHeld = round % 4 == 0;
    std::string state = isHeld ? "held:" : "";
    const int wanted = random.Int(11, 16);
    // Random picks are often skipped on a crowded board, so the number of tries is limited. A
    // board that stays smaller than wanted is tested all the same.
    for (int tries = 0; tries < 60 && board.GetCharacterCount() < wanted; ++tries) {
      const CharacterType hero = random.Pick(deck);
      const int step = random.Int(1, topStep + 1);
      // A third equal hero would merge with the other two, so two of a step are the most that can
      // wait. Of the top step, one is enough here.
      if (board.GetCharacterCount(hero, step) >= (step < topStep ? 2 : 1)) continue;
      board.GenerateCharacter(hero, step);
      state += fmt::format(" {} {}", Name(hero), step);
    }
    nearlyFull += board.GetBlankSlotCount() == 1;
    for (const auto& offers : Draw(9, {Kind::Character}, 3))
      ASSERT_TRUE(Count(offers, Kind::Character) == 0 || board.GetBlankSlotCount() > 0) << state;
    // Starts counting after the board is filled, so only heroes who come out of the box are
    // compared with its entries.
    came = 0;
    stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::Hero, .Skill_Ratio_05 = 1});
    stage.Exp->TakeBox();
    const int heroes = Count(offered, Kind::Character);
    ASSERT_EQ(came, heroes) << state;
    // Gold is only for those who have no more room.
    const bool hasRoom =
        std::ranges::any_of(deck, [&](CharacterType hero) { return board.GetMissingBaseHeroes(hero) > 0; });
    // A box has to bring five heroes, unless no hero of the deck has room for another base hero or
    // at most one place is free.
    EXPECT_TRUE(heroes == 5 || !hasRoom || board.GetBlankSlotCount() <= 1) << state;
  }
  // Makes sure that the tight case, a single free place, has come up often enough among the 600
  // boards to mean something.
  EXPECT_GT(nearlyFull, 50);
}

TEST_F(Choices, LuckBringsNobodyWhoIsLeftOverAfterTheLastMerge) {
  using enum CharacterType;
  world.Root().Add<RelicManager>().Load();
  InGameStage& stage = Begin({.stageNo = 4}, {.deck = {Knight, Archer, IceMage}, .bot = BotSkill::None});
  UserDataManager::SetLevel(2);  // or he has no place for a relic
  TableRelicItemData& relic = Table_Relic::Instance()->RelicInfo.front();
  relic.Ability = UpgradeAbilityType::IG_Exp_2StarHero, relic.Rate = 100;
  UserRelicData& relics = UserDataManager::UserRelicData;
  relics.AddNewRelic(relic.RealID, Tier::Normal, false, 1, 0);
  relics.SwapDeck(1, 1, relics.UserRelicInfoDictionary.Keys().back());
  // One more Knight of step 1 would complete three of that step, and their merge would complete
  // the three of step 2. A Knight of step 2 would merge with his two equals and leave the two of
  // step 1 behind.
  Fill(stage, {{Knight, 2}, {Knight, 2}, {Knight, 1}, {Knight, 1}});
  std::set<std::pair<CharacterType, int>> drawn;
  for (const auto& offers : Draw(9))
    for (const LevelUpDataInfo& offer : offers)
      if (offer.Type == Kind::Character) drawn.emplace(offer.Character, offer.Level);
  // The Archer of step 2 proves that the relic works. Otherwise, the missing Knight of step 2
  // would say nothing.
  EXPECT_TRUE(drawn.contains({Archer, 2}) && drawn.contains({Knight, 1}));
  EXPECT_FALSE(drawn.contains({Knight, 2}));
}

// The box that always mends the wall.
TEST_F(Choices, NoBoxLeadsBeyondTheLastLevelOfASkill) {
  constexpr PassiveSkillType heals = PassiveSkillType::Passive_HPRegenerationUp;
  InGameStage& stage = Begin({.stageNo = 11});
  const int last = Table_Skill::Instance()->GetPassSkillMaxLv(heals);
  for (int level = 1; level <= last + 1; ++level) {
    // The level is read right after this call and without TakeBox, so opening the box must already
    // grant the skill. The loop opens one box more than the skill has levels.
    stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::Tuto, .Skill_Ratio_02 = 1});
    EXPECT_EQ(stage.Skill->GetPassiveSkillLevel(heals), std::min(level, last));
  }
  EXPECT_EQ(stage.Skill->GetPassiveSkillTypeDictionary().size(), 2);  // another one has come instead
}

TEST_F(Choices, ExperienceLeadsFromOneChoiceToTheNext) {
  InGameStage& stage = Begin({.stageNo = 3});
  stage.Exp->CurLv = stage.Exp->startLv;  // the first ones come at once
  int asked = 0;
  const Subscription heard = stage.Events.levelUp.Listen([&] { ++asked; });
  const int level = stage.Exp->CurLv;
  const auto orb = [&](float exp) {
    stage.Exp->GenerateExp({0, 0}, exp);
    stage.Exp->CollectExp();
    world.Step(2);
  };
  // This experience is enough for two levels, but only one choice may open, and the game stands
  // still meanwhile.
  orb(1000);
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(stage.Exp->CurLv, level + 1);
  EXPECT_EQ(world.time.scale, 0);
  stage.Exp->Pick(7);  // there is no such card
  EXPECT_EQ(stage.Exp->Offers().size(), 3);
  const int heroes = stage.Board->GetCharacterCount();
  // Two fingers tap the same card. The second tap must not bring another hero.
  for (int finger = 0; finger < 2; ++finger) stage.Exp->Pick(0);
  EXPECT_EQ(stage.Board->GetCharacterCount(), heroes + 1);
  EXPECT_EQ(asked, 1);  // who has come is seen first
  world.Step(stage.Exp->betweenChoices + 0.1);
  EXPECT_EQ(asked, 2);  // what is left is enough for the next one
  EXPECT_EQ(stage.Exp->CurLv, level + 2);
}

TEST_F(Choices, LevelsThatCostNothingDontOfferForEver) {
  // With no costs left in the table, Begin has to return and leave the level at 1 instead of
  // raising it without end.
  Table_InGameStage::Instance()->StageExpInfo.clear();
  Table_InGameStage::Instance()->Initialize();
  EXPECT_EQ(Begin({.stageNo = 3}).Exp->CurLv, 1);
}

TEST_F(Choices, AMinutePaysTheAccountOnce) {
  InGameStage& stage = Begin({.stageNo = 3});
  stage.Wall->HP().ActiveState = false;
  const auto earned = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Exp); };
  const BigInteger before = earned();
  world.Step(59);
  EXPECT_EQ(earned(), before);
  // After 69 seconds, one full minute has passed, so exactly one payment is due. The next one
  // would need 120 seconds.
  world.Step(10);
  EXPECT_EQ(earned(), before + stage.Info->Exp);
}

TEST_F(Choices, ABoxIsTakenOnceAndDoubledOnce) {
  InGameStage& stage = Begin({.stageNo = 3});
  const Subscription heard = stage.Events.box.Listen([] {});
  const auto gold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  const BigInteger before = gold();
  stage.Exp->OpenPopup_Box({.ID = "Test", .BoxType = BoxType::None, .Skill_Ratio_01 = 1});
  BigInteger held = 0;
  for (const LevelUpDataInfo& gain : stage.Exp->Box().entries) held += gain.Gold;
  EXPECT_GT(held, 0);
  EXPECT_TRUE(stage.Exp->DoubleBoxGold());
  EXPECT_FALSE(stage.Exp->DoubleBoxGold());
  stage.Exp->TakeBox();
  stage.Exp->TakeBox();
  // A box with 30 gold pays 60: its content and one doubling. The second calls of DoubleBoxGold
  // and TakeBox add nothing.
  EXPECT_EQ(gold(), before + held + held);
  EXPECT_EQ(stage.State, InGameState::Play);
}

TEST_F(Choices, NoBoxIsLostWithTheBattle) {
  const auto gold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  for (const bool isOpen : {true, false}) {
    InGameStage& stage = Begin({.stageNo = 3});
    const Subscription heard = stage.Events.box.Listen([] {});
    const BigInteger before = gold();
    if (isOpen)
      stage.Exp->OpenPopup_Box(*Table_Skill::Instance()->GetHiddenBoxData("Box_102"));
    else
      stage.Spawner->SpawnHiddenBoxReward("Box_102", {0, 0});
    // An open box pays at once. One that still lies on the field pays only when the battle ends,
    // which SetStageFail brings about below.
    EXPECT_EQ(gold() > before, isOpen);  // who sees it has it
    stage.SetStageFail();
    EXPECT_GT(gold(), before) << isOpen;
    world.Step(2);
    EXPECT_TRUE(stage.Spawner->Boxes().empty());  // none lies there closed
  }
}

// A minimised program may be killed. If it comes back instead, the box pays no second time.
TEST_F(Choices, AnUnopenedBoxIsPaidOnceWhateverFollowsAPause) {
  const auto gold = [] { return UserDataManager::UserResourceData.GetInGameRewardCurrency(CurrencyType::Gold); };
  for (const bool isOpened : {true, false}) {
    InGameStage& stage = Begin({.stageNo = 3});
    const Subscription heard = stage.Events.box.Listen([] {});
    const BigInteger before = gold();
    stage.Spawner->SpawnHiddenBoxReward("Box_102", {0, 0});
    // Pauses and resumes twice. The second pause must not pay for the same box again, and what was
    // paid stays after the return.
    for (const bool isPaused : {true, false, true, false}) world.Pause(isPaused);
    const BigInteger paid = gold() - before;
    EXPECT_GT(paid, 0);
    BigInteger held = 0;
    if (isOpened) {
      stage.Spawner->CollectBox();
      for (int i = 0; i < 100 && stage.Exp->Box().entries.empty(); ++i) world.Step(0.1);
      for (const LevelUpDataInfo& gain : stage.Exp->Box().entries) held += gain.Gold;
      EXPECT_GT(held, 0);
    } else {
      stage.SetStageFail();
    }
    // What the pause has paid counts towards the content of the box. If 100 was paid and the box
    // holds 150, the total is 150; if it holds 80, the total stays at 100. For an unopened box,
    // held is 0, so the end of the battle adds nothing.
    EXPECT_EQ(gold() - before, std::max(paid, held)) << isOpened;
  }
}
}  // namespace
