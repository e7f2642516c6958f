// A running battle: its controllers, its state, and its commands.
//
// SetGameState gives a command to all controllers. If one of them gives another command meanwhile, that waits until all
// have got the first. A battle ends only once: a second end changes nothing. While the player has to answer a question,
// the battle stands still. The answer may come from a screen or from a bot.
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

// The base of controllers. Each is a component on the stage's object or below it. All are there before the first is
// initialised.
class InGameStageObject : public Component {
 public:
  virtual void Initialize() {}
  virtual void Clear() {}  // the battle is left
  virtual void SetGameState(InGameState /*command*/) {}

 protected:
  InGameStage& Stage() const;
};

// The controllers, and the files that have them.
class InGameDelegateController;       // stage/channels.h
class InGameCameraController;         // stage/camera.h
class InGameColliderController;       // stage/camera.h
class InGameSkillController;          // board/passives.h
class InGameWallController;           // stage/wall.h
class InGameMonsterDetectController;  // stage/detect.h
class InGameCharacterController;      // board/board.h
class InGameMonsterSpawnController;   // stage/waves.h
class InGameDropItemController;       // board/drops.h
class InGameTimeController;           // stage/clock.h
class InGameCollectController;        // board/collect.h
class InGameExpController;            // board/experience.h

class InGameStage : public SceneSingleton<InGameStage> {
 public:
  // Sets up all controllers, in the order of the members below, and starts the battle. `layout` is the row whose waves
  // and monsters come. It is the same as `info`; only the rift takes that of another stage, in Prepare. `begins` is
  // called before anything happens, so that the display and lessons can listen from the beginning.
  void Begin(const BattleSetup& call, const InGameStageInfoData* info, const InGameStageInfoData* layout,
             const std::function<void()>& begins = {});
  void Clear();

  void SetGameState(InGameState command, bool forced = false);
  virtual void SetGamePause();  // not after its end: nothing would let it go on then
  void SetGameContinue();       // as soon as no question and no popup is open
  void SetStageClear();
  void SetStageFail();
  void Abandon();  // the player leaves, in whatever way; what was earned stays his

  // A question begins and is answered. Answering goes on with the battle.
  void BeginChoice();
  void EndChoice();
  bool EnableUserAct() const;  // no hero is dragged, no question and no popup is open

  bool IsNormal() const { return Setup.stageType == StageType::Normal; }
  // Stones, gold and ingredients, whose numbers stand below the rift's: nobody attacks the wall there.
  bool IsResourceDungeon() const {
    return Setup.stageType >= StageType::Dungeon_Stone && Setup.stageType < StageType::Dungeon_Rift;
  }
  int StageLevel() const;  // the running number of a normal stage
  bool IsImmuneDebuff(DebuffType type) const;
  float GetResistReduceDamageRatio(AttributeType type) const;  // what is left of its damage

  // ---- what a dungeon decides for itself ----
  virtual std::map<int, MonsterType> MonsterTypes() const;     // what each number of the waves means; asked once
  virtual void Strengthen(MonsterData& /*row*/) const {}       // changes a monster's row for this battle
  virtual void OnMonsterDied();                                // called last, when all that it leaves lies there
  virtual int IngredientCount(CurrencyType ingredient) const;  // that drop if all monsters fall, without relics
  virtual std::pair<CurrencyType, BigInteger> GetRewardSoFar() const;  // its main gain, if it ended now

  BattleSetup Setup;
  const InGameStageInfoData* Info = nullptr;
  const InGameStageInfoData* Layout = nullptr;
  InGameState State = InGameState::GameStart;
  bool IsOver = false;
  BattleEvents Events;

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
  virtual void Ending(bool /*isClear*/) {}  // heroes and monsters still stand
  virtual void SaveResult(bool isClear);    // all is collected; the last thing it does is TellResult, maybe later
  virtual void SaveProgress();              // what it would bring home if it ended now; it may go on
  void NotifyResult(bool isClear, float delay = 0) { Events.ended.Emit(isClear, delay); }
  static constexpr float cheering = 1.4f;  // seconds to see the last monsters fall and the heroes hop

  // What the tower's floors are proof against.
  std::vector<DebuffType> immune_;
  OrderedMap<AttributeType, float> resist_;  // percent

 private:
  void OnPaused(bool paused) override;
  void OnQuitting() override { Abandon(); }
  void NotifyControllers(InGameState command);
  void End(bool isClear);
  void ReportEnd(bool isClear) const;
  void ReportFirstTry(std::string_view how) const;
  bool IsNextStage() const;  // the one that is to be cleared next
  void SaveClear();          // of a normal stage
  std::vector<InGameStageObject*> controllers_;
  std::deque<InGameState> commands_;
  bool isTelling_ = false;
  int openChoices_ = 0;
  bool waitsForPopups_ = false;  // to go on
};

inline InGameStage& InGameStageObject::Stage() const { return *InGameStage::Instance(); }
