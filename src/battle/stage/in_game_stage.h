// A running battle, with its controllers, its state and its commands.
//
// SetGameState passes a command to all controllers. If a controller gives another command meanwhile, that command waits
// until all controllers have received the first one. A battle ends only once; a second call of SetStageClear,
// SetStageFail or Abandon changes nothing. While the player has to make a choice, the battle is paused. A screen or a
// bot can make the choice.
#pragma once

#include <deque>
#include <map>
#include <vector>

#include "battle/stage/battle_events.h"
#include "foundation/ids/monster_type.h"
#include "foundation/runtime/scene_changer.h"
#include "foundation/runtime/singleton.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

struct InGameStageInfoData;
struct MonsterData;

// GameStart to GameEnd are commands. Between two commands, the state is Play or Stop.
#define IN_GAME_STATES(X) X(GameStart, 0) X(GamePause, 1) X(GameContinue, 2) X(GameEnd, 3) X(Play, 10) X(Stop, 11)
ENUM(InGameState, int, IN_GAME_STATES)

class InGameStage;

// The base class of the battle's controllers. Each controller is a component of the stage's object or of an object
// below it. Initialize is called when all controllers exist.
class InGameStageObject : public Component {
 public:
  virtual void Initialize() {}
  virtual void Clear() {}  // called when the player leaves the battle
  virtual void SetGameState(InGameState /*command*/) {}

 protected:
  InGameStage& Stage() const;
};

// The controllers, and the files that define them.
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
  // Initializes all controllers, in the order of the members below, and starts the battle. `waveInfo` is the table row
  // that defines the waves and monsters. It is the same as `info`, except in the rift, where Prepare replaces it by the
  // row of another stage. `onInitialized` is called before the battle's first event, so that the display and tutorials
  // can subscribe to the events.
  void Begin(const BattleSetup& setup, const InGameStageInfoData* info, const InGameStageInfoData* waveInfo,
             const std::function<void()>& onInitialized = {});
  void Clear();

  void SetGameState(InGameState command, bool forced = false);
  virtual void SetGamePause();  // does nothing after the end of the battle
  void SetGameContinue();       // resumes the battle, or waits until no choice and no popup is open
  void SetStageClear();
  void SetStageFail();
  void Abandon();  // ends the battle without a result; the player keeps the rewards that he has collected

  // BeginChoice pauses the battle until the player has chosen; EndChoice resumes it. Choices can overlap.
  void BeginChoice();
  void EndChoice();
  bool EnableUserAct() const;  // whether no hero is dragged, and no choice and no popup is open

  bool IsNormal() const { return Setup.stageType == StageType::Normal; }
  // The dungeons for stones, gold and ingredients, where nothing attacks the wall. In StageType, their values are below
  // the rift's.
  bool IsResourceDungeon() const {
    return Setup.stageType >= StageType::Dungeon_Stone && Setup.stageType < StageType::Dungeon_Rift;
  }
  int GetStageLevel() const;  // the number of a normal stage, counted through all chapters
  bool IsImmuneDebuff(DebuffType type) const;
  // The ratio of the damage that remains for heroes of this element.
  float GetResistReduceDamageRatio(AttributeType type) const;

  // ---- rules that dungeons override ----
  virtual std::map<int, MonsterType> GetMonsterTypes()
      const;  // the kind of monster for each number in the wave schedule; called once
  virtual void StrengthenMonster(MonsterData& /*row*/) const {}  // changes a monster's values for this battle
  virtual void OnMonsterDied();                                  // called after the monster's drops were created
  // How many drop in total if all monsters die, without the bonus of relics.
  virtual int GetIngredientCount(CurrencyType ingredient) const;
  virtual std::pair<CurrencyType, BigInteger> GetRewardSoFar()
      const;  // the battle's main reward, if the battle ended now

  BattleSetup Setup;
  const InGameStageInfoData* Info = nullptr;
  const InGameStageInfoData* WaveInfo = nullptr;
  InGameState State = InGameState::GameStart;
  bool IsOver = false;
  BattleEvents Events;

  InGameDelegateController* Delegate = nullptr;
  InGameCameraController* Camera = nullptr;
  InGameColliderController* ScreenEdges = nullptr;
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
  virtual void Prepare() {}                // called before the controllers are initialized
  virtual void OnEnd(bool /*isClear*/) {}  // called while heroes and monsters are still on the field
  // Called when all drops are collected; must end with NotifyResult, which may happen later.
  virtual void SaveResult(bool isClear);
  // Saves the rewards collected so far, because the program may be closed; the battle can continue.
  virtual void SaveProgress();
  void NotifyResult(bool isClear, float delay = 0) { Events.battleEnded.Emit(isClear, delay); }
  static constexpr float cheerTime = 1.4f;  // seconds in which the heroes celebrate before the result is shown

  // The debuffs and elements to which the monsters of a tower floor are immune or resistant.
  std::vector<DebuffType> immuneDebuffs_;
  OrderedMap<AttributeType, float> damageResistances_;  // percent

 private:
  void OnPaused(bool paused) override;
  void OnQuitting() override { Abandon(); }
  void NotifyControllers(InGameState command);
  void End(bool isClear);
  void SendEndStatistics(bool isClear) const;
  void SendFirstTryStatistics(std::string_view how) const;
  bool IsNextStage() const;  // whether this is the next stage that the player has to clear
  void SaveClear();          // saves the win of a normal stage
  std::vector<InGameStageObject*> controllers_;
  std::deque<InGameState> commands_;
  bool isNotifying_ = false;
  int openChoices_ = 0;
  bool waitsForPopups_ = false;  // SetGameContinue is called again when the last popup closes
};

inline InGameStage& InGameStageObject::Stage() const { return *InGameStage::Instance(); }
