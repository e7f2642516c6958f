// The battle's own levels: orbs, what a level-up offers, what a box holds. It builds the offers and carries out what
// was picked; screens and bots only choose.
#pragma once

#include "battle/stage/in_game_stage.h"
#include "tables/skill.h"

class ExprienceObject;

class InGameExpController : public InGameStageObject {
 public:
  void Initialize() override;
  void Clear() override;
  void SetGameState(InGameState command) override;

  void GenerateExp(Vec2 pos, float exp);  // an orb, if it is worth anything
  void CountKill();
  void CollectExp();
  void ArriveExp(ExprienceObject& orb);
  void SetLv();
  void CheckLevelUp();               // asks for a choice if one is due and the player may act; else it waits
  void DelayChoices(float seconds);  // something is to be seen: no choice and no box covers it so long
  bool IsWatching() const { return quiet_ > 0 && !IsWon(); }

  // ---- the open choice ----
  const std::vector<LevelUpDataInfo>& Offers() const { return offers_; }  // empty: none is open
  bool Reroll();                                                          // false: no reroll is left
  void Pick(int index);

  // ---- the open box ----
  void OpenPopup_Box(const HiddenBoxData& box, const BigInteger& paidGold = 0);
  const BoxReward& Box() const { return box_; }  // without entries: none is open
  bool DoubleBoxGold();                          // grants its gold once more; false: that was done
  void TakeBox();
  void GrantBoxGold();  // the gold of those that nobody has opened

  Vec2 GetRandomMapPosition() const;

  float CurrentExp = 0, MaxExp = 0;
  int CurLv = 0, KillCount = 0;

  int startLv = 1;  // the level whose experience lies about at the start
  Rect startGenerateExpRect{{-3, -1}, {3, 4}};
  float betweenChoices = 2;  // seconds in which one sees what the last one brought
  FIELDS(startLv, startGenerateExpRect, betweenChoices)

 private:
  void Frame(float seconds) override;
  bool IsWon() const;
  void CollectOutGameExp(float time);
  void Grant(const LevelUpDataInfo& gain);
  BigInteger GrantGold(const BoxReward& box, const BigInteger& paid = 0);
  std::vector<ExprienceObject*> orbs_;
  std::vector<LevelUpDataInfo> offers_;
  BoxReward box_;
  bool isBoxDoubled_ = false;
  std::vector<LevelUpDataInfoType> picks_{LevelUpDataInfoType::Character};
  bool gotOutGameExp_ = false;
  Subscription timeSubscription_;
  float quiet_ = 0;  // seconds of watching that are left
};
