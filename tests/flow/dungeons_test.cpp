// Each dungeon, from its door to the diner.
#include "battle/board/drops.h"
#include "battle/stage/managers.h"
#include "foundation/runtime/popups.h"
#include "foundation/runtime/travel.h"
#include "playerdata/owned/dungeon_data.h"
#include "program.h"
#include "tables/dungeon.h"

namespace {
using enum StageType;

#define ENDS(X) X(Won, 0) X(Lost, 1) X(Left, 2) X(CutOff, 3)
ENUM(End, int, ENDS)  // the last one: the program dies with the last blow

struct DungeonWays : Program {
  // What counts as its gain; the rift's is its board's score.
  static BigInteger Owned(StageType type) {
    if (type == Dungeon_Rift)
      return UserDataManager::UserRiftData.RiftPoint + UserDataManager::UserRiftData.UnsentPoint;
    if (type == Dungeon_Ingredient) {
      BigInteger sum;
      for (const auto& [kind, count] :
           Table_Dungeon::Instance()->GetTableDungeonData(type, 1)->RewardCurrencyDictionary)
        sum += Program::Owned().GetRealCurrency(kind);
      return sum;
    }
    return Program::Owned().GetRealCurrency(type == Dungeon_Stone ? CurrencyType::HeroStone_Water : CurrencyType::Gold);
  }

  void Play(StageType type) {
    Travel::Get().ToBattle({.stageType = type, .stageNo = 1, .stone = CurrencyType::HeroStone_Water});
    Travel::Get().ToBattle({.stageNo = 1});  // a second finger
    ASSERT_TRUE(Arrive(GameStep::InGame));
    for (int i = 0; i < 12; ++i) ClosePopup("UIPopup_SkillSelect"), world->Step(0.1);
    ASSERT_EQ(InGameStage::Instance()->Call.stageType, type);
  }
  void FellAll() {
    InGameStage& stage = *InGameStage::Instance();
    for (const Handle<MonsterController>& monster :
         std::vector(stage.Spawner->GetMonsters().begin(), stage.Spawner->GetMonsters().end()))
      if (monster && (stage.IsResourceDungeon())) monster->HP->TakeDamage({}, 1e9f);
    if (!stage.IsResourceDungeon()) stage.SetStageClear();
  }
  void Hurt() {
    if (const auto& bosses = InGameStage::Instance()->Spawner->GetBosses(); !bosses.empty())
      bosses[0]->HP->TakeDamage({}, bosses[0]->HP->MaxHP * 0.5f);
  }
};

TEST_F(DungeonWays, LeadHomeWithTheGainHoweverTheyEnd) {
  Start();
  ASSERT_TRUE(Arrive(GameStep::OutGame));
  for (const StageType type : {Dungeon_Stone, Dungeon_Gold, Dungeon_Ingredient, Dungeon_InfinityTower, Dungeon_Rift})
    for (const End end : {End::Won, End::Lost, End::Left, End::CutOff}) {
      SCOPED_TRACE(Name(type) + " " + Name(end));
      UserDataManager::SetDungeonLv(type, 1);
      UserDataManager::UserInfinityData.ReceivedNormalRewardList.clear();
      const BigInteger before = Owned(type);
      Play(type);
      InGameStage& stage = *InGameStage::Instance();
      if (type == Dungeon_Rift) stage.Drops->AddCurrency(CurrencyType::RiftPoint, 3);
      if (end == End::Won || end == End::CutOff) FellAll();
      if (end == End::Lost) Hurt(), stage.SetStageFail();
      if (end == End::Left) {
        Hurt();
        Back();
        world->Step(0.5);
        Tap("Buttons/Leave");
      }
      const BigInteger shown = stage.EarnedSoFar().second;
      world->Frame(1 / 60.0);
      if (end == End::CutOff) {
        world = nullptr;
        Store::Get().Close();
        Start();
      } else if (end != End::Left) {
        world->Step(5);
        Tap("Confirm/In");
      }
      ASSERT_TRUE(Arrive(GameStep::OutGame));
      EXPECT_EQ(UserDataManager::GetDungeonLv(type),
                type != Dungeon_Rift && (end == End::Won || end == End::CutOff) ? 2 : 1);
      const BigInteger gained = Owned(type) - before;
      if (type == Dungeon_InfinityTower) {
        EXPECT_EQ(gained > 0, end == End::Won || end == End::CutOff);
      } else {
        EXPECT_EQ(gained, shown);
        EXPECT_EQ(gained > 0, type != Dungeon_Ingredient || end == End::Won || end == End::CutOff);
      }
      world->Step(3);
      EXPECT_EQ(Owned(type) - before, gained) << "paid twice";
    }
  EXPECT_THAT(errors, testing::IsEmpty());
  EXPECT_THAT(warnings, testing::IsEmpty());
}
}  // namespace
