#include "players/battle_bot.h"

#include <algorithm>

#include "battle/actors/hero.h"
#include "battle/board/board.h"
#include "battle/board/collect.h"
#include "battle/board/experience.h"
#include "battle/board/passives.h"
#include "battle/stage/clock.h"
#include "battle/stage/wall.h"
#include "battle/stage/waves.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/skill.h"

COMPONENT(BattleBot)

namespace {
InGameStage& Stage() { return *InGameStage::Instance(); }
int Owned(CharacterType hero) { return Stage().Board->GetCharacterCountAll(hero); }
float Wall() { return Stage().Wall->HP().HPRatio(); }
double Rating(CharacterType hero) { return Table_Character::Instance()->GetCharacterData(hero)->GetRating(); }

// So many equal heroes, merged, against one.
double Strength(int count) { return count / 9 * 15 + count % 9 / 3 * 4.2 + count % 3; }
}  // namespace

void BattleBot::Play(InGameStage& stage) {
  Listen(stage.Events.levelUp, [&] {
    ++choices_;
    stage.Exp->Pick(Choose(stage.Exp->Offers()));
  });
  Listen(stage.Events.box, [&] {
    ++choices_;
    stage.Exp->TakeBox();
  });
}

void BattleBot::Frame(float seconds) {
  if (!InGameStage::IsInstance() || !Stage().Collect) return;
  Stage().Collect->AutoCollect = true;
  if ((time_ += seconds) < 1 || !Stage().EnableUserAct()) return;
  time_ = 0;
  UseActiveSkills();
  if (skill != BotSkill::Expert) return;
  Arrange();
  UseItems();
}

// ---- cards ----

int BattleBot::Choose(const std::vector<LevelUpDataInfo>& offers) const {
  std::vector<double> worth;
  for (const LevelUpDataInfo& offer : offers)
    worth.push_back(skill == BotSkill::Careless   ? Liking(offer)
                    : skill == BotSkill::Sensible ? Sense(offer)
                                                  : Gain(offer));
  return int(std::max_element(worth.begin(), worth.end()) - worth.begin());
}

double BattleBot::Liking(const LevelUpDataInfo& offer) const {
  const int stars = offer.Type == LevelUpDataInfoType::Character ? offer.Level : 0;
  return float(stars) + GetWorld().random.Float();
}

double BattleBot::Sense(const LevelUpDataInfo& offer) {
  if (offer.Type == LevelUpDataInfoType::Gold) return 0;
  if (offer.Type == LevelUpDataInfoType::Skill) {
    if (offer.Skill == PassiveSkillType::Passive_HPRecovery) return 20;  // it is only offered when the wall burns
    return offer.Skill == PassiveSkillType::Passive_DamageIncrease ? 13 : 8;
  }
  const int owned = Owned(offer.Character);
  if (owned == 0 && Stage().Board->GetCharacterCount() >= 6) return 5;  // another kind would only take room
  return 10 + owned + (owned % 3 == 2 ? 3 : 0) + (offer.Level == 2 ? 5 : 0);
}

double BattleBot::Gain(const LevelUpDataInfo& offer) {
  if (offer.Type == LevelUpDataInfoType::Gold) return 0;
  if (offer.Type == LevelUpDataInfoType::Character) {
    const int owned = Owned(offer.Character);
    const double nearer = 0.7 * (0.5 + owned % 9 / 9.0);  // to the next merges
    return Rating(offer.Character) *
           (Strength(owned + InGameCharacterController::GetBaseHeroCount(offer.Level)) - Strength(owned) + nearer);
  }
  double all = 0;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck()) all += Rating(hero) * Strength(Owned(hero));
  const InGameSkillController& skills = *Stage().Skill;
  const PassiveSkillData& row = *Table_Skill::Instance()->GetPassiveSkillData(offer.Skill);
  const int level = skills.GetPassiveSkillLevel(offer.Skill);
  const double more = all * (row.GetValue(level + 1) - row.GetValue(level)) / 100;
  const double damage = 1 + skills.GetPassiveSkillValue(PassiveSkillType::Passive_DamageIncrease) / 100;
  const double left = 1 - Stage().Time->CurrentTime / float(Stage().Info->Time);  // of the battle
  switch (offer.Skill) {
    case PassiveSkillType::Passive_DamageIncrease: return more / damage * 1.2;
    case PassiveSkillType::Passive_Assembly: return more / damage * Stage().Board->GetCharacterTypeCount();
    case PassiveSkillType::Passive_CriticalRatioUp: return more;
    case PassiveSkillType::Passive_CriticalDamageUp: return more * 0.07;
    case PassiveSkillType::Passive_ExpGainUp: return more * 1.2 * left;
    case PassiveSkillType::Passive_BossBonusDamageUp: return more * 0.2;
    case PassiveSkillType::Passive_HPRecovery: return all * (Wall() < 0.3f ? 1 : 0.15);
    case PassiveSkillType::Passive_HPRegenerationUp: return all * 0.03;
    case PassiveSkillType::None: break;
  }
  return 0;
}

// ---- what the player does beside them ----

// Everybody keeps the legends' great skills for a moment of need.
void BattleBot::UseActiveSkills() const {
  if (Wall() > 0.7f && Stage().Spawner->GetBosses().empty()) return;
  for (const auto& [slot, hero] : UserDataManager::UserHeroData.GetDeck())
    if (Table_Character::Instance()->GetCharacterData(hero)->Tier == Tier::Legend)
      if (CharacterController* legend = Stage().Board->GetCharacterController(hero))
        legend->Attack->GenerateActiveSkill();
}

void BattleBot::Arrange() const {
  const std::vector<InGameSlot*>& slots = Stage().Board->Slots();
  const auto strength = [](const InGameSlot* slot) {
    const bool isFree = !slot->IsBlank() && slot->EnableMerge;
    return isFree ? Rating(slot->type) * Strength(InGameCharacterController::GetBaseHeroCount(slot->step)) : 0;
  };
  InGameSlot& strongest = **std::ranges::max_element(slots, {}, strength);
  InGameSlot& middle = *slots[2];
  if (strength(&strongest) > strength(&middle)) Stage().Board->Drop(strongest, middle);
}

// Each once, if the player has one.
void BattleBot::UseItems() {
  InGameSkillController& skills = *Stage().Skill;
  if (Wall() < 0.5f && !std::exchange(hasHealed_, true)) skills.UseItem(CurrencyType::InGameItem_Heal);
  if (Wall() < 0.7f && !std::exchange(hasRaged_, true)) skills.UseItem(CurrencyType::InGameItem_Berserk);
}
