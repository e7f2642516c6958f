// A running battle: its controllers by name, its state, and the one way in which commands reach everybody.
//
// Commands queue: each is told to all before the next begins, also when one of them asks for another. The first end
// counts. While something asks the player a question, the battle stands still; who answers, a screen or a bot, is all
// the same to it.
#pragma once

#include <deque>
#include <map>
#include <vector>

#include "battle/stage/battle_news.h"
#include "foundation/ids/monster_type.h"
#include "foundation/runtime/singleton.h"
#include "foundation/runtime/travel.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

struct InGameStageInfoData;
struct MonsterData;

// GameStart to GameEnd are commands; between them a stage is at Play or at Stop.
#define IN_GAME_STATES(X) X(GameStart, 0) X(GamePause, 1) X(GameContinue, 2) X(GameEnd, 3) X(Play, 10) X(Stop, 11)
ENUM(InGameState, int, IN_GAME_STATES)

class InGameStage;

// A part of the stage that stands somewhere below it. All are there before the first is initialised.
class InGameStageObject : public Component {
 public:
  virtual void Initialize() {}
  virtual void Clear() {}  // the battle is left
  virtual void SetGameState(InGameState /*command*/) {}

 protected:
  InGameStage& Stage() const;
};

class InGameDelegateController;
class InGameCameraController;
class InGameColliderController;
class InGameSkillController;
class InGameWallController;
class InGameMonsterDetectController;
class InGameCharacterController;
class InGameMonsterSpawnController;
class InGameDropItemController;
class InGameTimeController;
class InGameCollectController;
class InGameExpController;

class InGameStage : public SceneSingleton<InGameStage> {
 public:
  // Sets up all controllers, in the order of the members below, and begins. `layout` is whose waves and monsters come:
  // the stage's own, or what the rift borrows. `begins` is called before anything happens: who follows the battle
  // comes.
  void Begin(const BattleCall& call, const InGameStageInfoData* info, const InGameStageInfoData* layout,
             const std::function<void()>& begins = {});
  void Clear();

  void SetGameState(InGameState command, bool forced = false);
  void SetGamePause();     // until its end: whatever opens then, nothing would go on with it
  void SetGameContinue();  // unless a question still holds the battle; after all popups have closed
  void SetStageClear();
  void SetStageFail();
  void Abandon();  // the player leaves, in whatever way; what was earned stays his

  // A question begins and is answered. Answering goes on with the battle.
  void Ask();
  void Answered();
  bool EnableUserAct() const;  // nothing is dragged, asked or open

  bool IsNormal() const { return Call.stageType == StageType::Normal; }
  // Stones, gold and ingredients, whose numbers stand below the rift's: nobody attacks the wall there.
  bool IsResourceDungeon() const {
    return Call.stageType >= StageType::Dungeon_Stone && Call.stageType < StageType::Dungeon_Rift;
  }
  int StageLevel() const;  // the running number of a normal stage
  bool IsImmuneDebuff(DebuffType type) const;
  float GetResistReduceDamageRatio(AttributeType type) const;  // what is left of its damage

  // ---- what a dungeon decides for itself ----
  virtual std::map<int, MonsterType> MonsterTypes() const;          // what each number of the waves means; asked once
  virtual void Strengthen(MonsterData& /*row*/) const {}            // a monster's row, as this battle needs it
  virtual void MonsterFell();                                       // and has left all that it leaves
  virtual int IngredientCount(CurrencyType ingredient) const;       // that fall if everybody falls, before relics
  virtual std::pair<CurrencyType, BigInteger> EarnedSoFar() const;  // what it is about, if it ended now

  BattleCall Call;
  const InGameStageInfoData* Info = nullptr;
  const InGameStageInfoData* Layout = nullptr;
  InGameState State = InGameState::GameStart;
  bool IsOver = false;
  BattleNews News;

  InGameDelegateController* Delegate = nullptr;
  InGameCameraController* Camera = nullptr;
  InGameColliderController* Borders = nullptr;
  InGameSkillController* Skill = nullptr;
  InGameWallController* Wall = nullptr;
  InGameMonsterDetectController* Detect = nullptr;
  InGameCharacterController* Board = nullptr;
  InGameMonsterSpawnController* Spawner = nullptr;
  InGameDropItemController* Drops = nullptr;
  InGameTimeController* Time = nullptr;
  InGameCollectController* Collect = nullptr;
  InGameExpController* Exp = nullptr;

 protected:
  virtual void Prepare() {}                 // before any controller is set up
  virtual void Ending(bool /*isClear*/) {}  // everybody still stands
  virtual void BookEnd(bool isClear);       // all is collected; it ends with TellResult, maybe later
  virtual void BookSoFar();                 // what it would bring home if it ended now; it may go on
  void TellResult(bool isClear, float delay = 0) { News.ended(isClear, delay); }
  static constexpr float cheering = 1.4f;  // seconds in which one sees who still stood there fall, and the heroes hop

  // What the tower's floors are proof against.
  std::vector<DebuffType> immune_;
  OrderedMap<AttributeType, float> resist_;  // percent

 private:
  void Paused(bool paused) override;
  void Quitting() override { Abandon(); }
  void Tell(InGameState command);
  void End(bool isClear);
  void ReportEnd(bool isClear) const;
  void ReportFirstTry(std::string_view how) const;
  bool IsNextStage() const;  // the one that is to be cleared next
  void BookClear();          // of a normal stage
  std::vector<InGameStageObject*> controllers_;
  std::deque<InGameState> commands_;
  bool isTelling_ = false;
  int questions_ = 0;
  bool waitsForPopups_ = false;  // to go on
};

inline InGameStage& InGameStageObject::Stage() const { return *InGameStage::Instance(); }
