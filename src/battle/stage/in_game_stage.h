// A running battle. InGameStage passes each new state, such as GamePause, to all controllers.
//
// A controller can call SetGameState while it handles another state. The new state then waits until all controllers
// have handled the first one.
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

// The first four values last only while the controllers handle them. Then the state becomes Play or Stop.
#define IN_GAME_STATES(X) X(GameStart, 0) X(GamePause, 1) X(GameContinue, 2) X(GameEnd, 3) X(Play, 10) X(Stop, 11)
ENUM(InGameState, int, IN_GAME_STATES)

class InGameStage;

// The base class of the battle's controllers. The controllers are components in the template of the stage.
class InGameStageObject : public Component {
 public:
  virtual void Initialize() {}  // called when all controllers exist
  virtual void Clear() {}       // called when the player leaves the battle
  virtual void SetGameState(InGameState /*newState*/) {}

 protected:
  InGameStage& Stage() const;
};

// The controllers of a battle, and the files in which they are defined.
class InGameDelegateController;       // stage/display_values.h
class InGameCameraController;         // stage/camera.h
class InGameColliderController;       // stage/camera.h
class InGameSkillController;          // board/player_skills.h
class InGameWallController;           // stage/wall.h
class InGameMonsterDetectController;  // stage/monster_detection.h
class InGameCharacterController;      // board/board.h
class InGameMonsterSpawnController;   // stage/waves.h
class InGameDropItemController;       // board/drops.h
class InGameTimeController;           // stage/clock.h
class InGameCollectController;        // board/collect.h
class InGameExpController;            // board/experience.h

class InGameStage : public SceneSingleton<InGameStage> {
 public:
  // Starts the battle. The waves and monsters come from `waveSourceStage`, which is usually the same row as
  // `stageInfo`. Calls `onInitialized` before the first event of the battle.
  void Begin(const BattleSetup& setup, const InGameStageInfoData* stageInfo, const InGameStageInfoData* waveSourceStage,
             const std::function<void()>& onInitialized = {});
  void Clear();

  void SetGameState(InGameState newState, bool forced = false);
  virtual void SetGamePause();  // pauses the battle; does nothing after its end
  void SetGameContinue();       // resumes the battle as soon as no choice and no popup is open
  // These two functions end the battle with a victory or a defeat, save the result and open the result page. They do
  // nothing if the battle is already over.
  void SetStageClear();
  void SetStageFail();
  void Abandon();  // ends the battle without a result page; the player keeps his rewards

  // The battle continues when ResumeAfterPlayerReacted was called as often as PauseUntilPlayerReacts.
  void PauseUntilPlayerReacts();
  void ResumeAfterPlayerReacted();
  bool EnableUserAct() const;  // returns false while a popup or a choice is open, and while the player drags a hero

  bool IsNormal() const { return Setup.stageType == StageType::Normal; }
  bool IsResourceDungeon() const { return ::IsResourceDungeon(Setup.stageType); }
  int GetStageLevel() const;  // the number of a normal stage, counted from the first stage of chapter 1
  bool IsImmuneDebuff(DebuffType type) const;
  // Returns the damage factor of heroes with this element. The factor is below 1 if the monsters resist the element.
  float GetResistReduceDamageRatio(AttributeType type) const;

  // ---- rules that dungeons override ----
  // Returns the monster type for each number in the wave schedule.
  virtual std::map<int, MonsterType> DetermineMonsterTypesByNumber() const;
  virtual void StrengthenMonster(MonsterData& /*row*/) const {}  // changes the values of a monster for this battle
  virtual void OnMonsterDied();                                  // called after the monster has dropped its items
  // Returns how many pieces of this ingredient all monsters drop together, without the bonus of relics.
  virtual int GetIngredientDropCount(CurrencyType ingredient) const;
  // Returns the type and the amount of the main reward that the player has earned so far.
  virtual std::pair<CurrencyType, BigInteger> GetRewardSoFar() const;

  BattleSetup Setup;
  const InGameStageInfoData* Info = nullptr;
  const InGameStageInfoData* WaveSourceStage = nullptr;
  InGameState State = InGameState::GameStart;
  bool IsOver = false;
  BattleEvents Events;

  InGameDelegateController* Delegate = nullptr;
  InGameCameraController* Camera = nullptr;
  InGameColliderController* ScreenEdges = nullptr;
  InGameSkillController* Skill = nullptr;
  InGameWallController* Wall = nullptr;
  InGameMonsterDetectController* MonsterDetector = nullptr;
  InGameCharacterController* Board = nullptr;
  InGameMonsterSpawnController* Spawner = nullptr;
  InGameDropItemController* Drops = nullptr;
  InGameTimeController* Time = nullptr;
  InGameCollectController* DropCollector = nullptr;
  InGameExpController* Exp = nullptr;

 protected:
  virtual void PrepareStage() {}           // called before the controllers are initialized
  virtual void OnEnd(bool /*isClear*/) {}  // called while heroes and monsters are still on the field
  // Saves the result at the end of the battle. Must call NotifyResult when this is done.
  virtual void SaveResult(bool isClear);
  virtual void SaveProgress();  // grants and saves all rewards so far, without ending the battle
  // Opens the result page after `delaySeconds`.
  void NotifyResult(bool isClear, float delaySeconds = 0) { Events.battleEnded.Emit(isClear, delaySeconds); }
  static constexpr float cheerTime = 1.4f;  // seconds in which the heroes celebrate a victory

  std::vector<DebuffType> immuneDebuffs_;               // debuffs that don't work in this battle
  OrderedMap<AttributeType, float> damageResistances_;  // by how many percent the monsters reduce the damage

 private:
  void OnPaused(bool paused) override;
  void OnQuitting() override { Abandon(); }
  void ApplyGameState(InGameState newState);
  void End(bool isClear);
  void SendEndStatistics(bool isClear) const;
  void SendFirstTryStatistics(std::string_view result) const;
  bool IsFirstUnclearedStage() const;  // returns whether this is the first normal stage that the player hasn't won yet
  void SaveNormalStageClear();         // saves the victory in a normal stage
  std::vector<InGameStageObject*> controllers_;
  std::deque<InGameState> pendingStates_;  // the state that is being applied, and those that wait
  bool isApplyingStates_ = false;
  int openChoiceCount_ = 0;
  bool isWaitingForPopups_ = false;  // whether the battle continues when the last popup closes
};

inline InGameStage& InGameStageObject::Stage() const { return *InGameStage::Instance(); }
