// The weekly rift. It borrows the place and the waves of any stage that the player knows, hangs a torn veil over it,
// and brings other monsters. Points count as soon as the player has them, however the battle ends.
#pragma once

#include "battle/board/drops.h"
#include "tables/stage.h"

class ClipPlayer;

class InGameStage_Dungeon_Rift : public InGameStage {
 public:
  std::map<int, MonsterType> MonsterTypes() const override;
  void Strengthen(MonsterData& row) const override;
  int IngredientCount(CurrencyType) const override { return 0; }
  std::pair<CurrencyType, BigInteger> GetRewardSoFar() const override;

  std::vector<std::string> places;   // templates/stages/places/<place> of each chapter
  std::vector<std::string> covered;  // parts of it that lie behind the tear
  Ref<ClipPlayer> veil;              // closes after a victory
  float closingTime = 1.2f;          // seconds
  FIELDS(places, covered, veil, closingTime)

 protected:
  void Prepare() override;
  void SaveResult(bool isClear) override;

 private:
  void BookClear();
  void UpdateRiftPoint(bool isClear);
  InGameStageInfoData info_;  // the rift's own row, but as long as the borrowed stage
};

// Points come all the time, more by the clock than by kills.
class InGameDropItemController_Rift : public InGameDropItemController {
 public:
  void SetDropItem() override;
  void DropItem(MonsterController& monster) override;
  void AddCurrency(CurrencyType type, const BigInteger& value) override;

 private:
  BigInteger NextPortion();
  BigInteger all_, left_;
  int dropped_ = 0;  // portions
};
