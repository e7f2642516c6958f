/*
 * Spends what the player owns on a stronger team and measures how strong it has become. All
 * functions work on the one global player, so each sees what the calls before it changed. Grow
 * runs the steps in order: ChooseTeam fills the deck, Train buys levels that favour those in the
 * deck, and TendRelics equips relics and grows them. The remaining functions only read that state
 * and answer questions about it.
 */
#include "tools/balance/team.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <vector>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/lists.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/hero_upgrade.h"
#include "playerdata/rules/ratings.h"
#include "playerdata/rules/relic_growth.h"
#include "playerdata/rules/talents.h"
#include "tables/character.h"
#include "tables/game_config_manager.h"
#include "tables/relic.h"
#include "tables/talent.h"

using Player = UserDataManager;

namespace {
constexpr int slotCount = 5;  // of a team, and of its relics
constexpr int kCatchUp = 20;  // levels that somebody new gains in the time of a few

// The hero must have a row in the table, as the pointer is followed unchecked.
const CharacterData& RowOf(CharacterType hero) { return *Table_Character::Instance()->GetCharacterData(hero); }
double Gold() { return Player::UserResourceData.GetRealCurrency(CurrencyType::Gold).ToDouble(); }
int TalentPercent(TalentUpgradeType type) {
  return Table_Talent::Instance()->GetTalentValue(type, Player::GetTalentLv(type));
}

// The five who would be strongest if all had the level of the best. Who lags far behind can't catch up so soon.
void ChooseTeam() {
  UserHeroData& heroes = Player::UserHeroData;
  const std::vector<CharacterType> all = heroes.HeroCardLevelDictionary.Keys();
  int level = 1;
  for (const CharacterType hero : all) level = std::max(level, heroes.GetHeroCardLevel(hero));
  const auto worth = [&](CharacterType hero) {
    const HeroLevels levels = HeroLevels::Of(hero);
    if (levels.level < 1) return 0.f;
    // Whoever is in the team counts 15 percent more, so that near equals don't keep replacing each
    // other.
    const float loyalty = heroes.IsEquip(hero) ? 1.15f : 1;
    // With the best at level 60, a hero of level 25 is rated at 45, or at the own cap if that is
    // lower. Two awakenings make it half as much again.
    return RowOf(hero).GetRating(std::min({level, levels.level + kCatchUp, levels.Cap()})) * loyalty *
           (1 + 0.25f * float(levels.awakening));
  };
  std::vector<CharacterType> best = all;
  std::ranges::stable_sort(best, std::greater(), worth);
  best.resize(std::min<size_t>(best.size(), slotCount));
  // Team members who stay among the best keep their slots and are struck from the list. The slots
  // of the others become free for the newcomers who remain in it.
  std::vector<int> free;
  for (int slot = 1; slot <= slotCount; ++slot)
    if (!std::erase(best, heroes.GetDeck(heroes.CurrentDeckNo, slot))) free.push_back(slot);
  for (size_t i = 0; i < best.size() && i < free.size(); ++i) heroes.SwapDeck(heroes.CurrentDeckNo, free[i], best[i]);
}

// What a level adds to a hero's strength, measured by a rare one.
float LevelGain(const CharacterData& row) {
  constexpr float ofRare = 11;
  // The second level's gain stands for all levels. With a rating of 110 and a factor of 1.1 the
  // result is 1, which puts the hero on a par with a talent at the same price.
  return row.Rating * (Table_Character::Instance()->GetCharacterUpgradeTotalDamageUp(row.Tier, 2) - 1) / ofRare;
}

// Buys what is cheapest for what it brings, as long as it can be paid. Who stays at home only supports, and has to be
// four times cheaper. Answers the levels that the team gained.
int Train() {
  struct Option {
    double price;
    std::function<bool()> buy;
    bool isTeam = false;  // trains one of it
  };
  // Each round makes one purchase and then compares everything anew, because a purchase changes
  // both the gold and the next price.
  for (int levels = 0;;) {
    // Done before the offers are gathered, since a hero at the cap is left out of them.
    for (const CharacterType hero : WhomToInfuse())
      if (HeroLevels::Of(hero).IsAtCap() && CanUpgradeHero(hero)) InfuseHero(hero);
    std::optional<Option> best;
    const auto offer = [&](double price, double weight, std::function<bool()> buy, bool isTeam = false) {
      // The real price has to be affordable, but the weighted one decides: at equal gain, 100 gold
      // for a hero at home counts as 400 and loses to 300 for a team member.
      if (price <= Gold() && (!best || price * weight < best->price)) best = {price * weight, std::move(buy), isTeam};
    };
    for (const CharacterType hero : Player::UserHeroData.HeroCardLevelDictionary.Keys()) {
      // Comes before the levels are read, so that they include a new awakening.
      AwakenHero(hero);
      const HeroLevels levels = HeroLevels::Of(hero);
      if (levels.level < 1 || levels.IsAtCap() || !CanUpgradeHero(hero)) continue;
      const auto* row = Table_Character::Instance()->GetCharacterUpgradeData(RowOf(hero).Tier, levels.level);
      const bool isTeam = Player::UserHeroData.IsEquip(hero);
      // The hero is captured by value, because the purchase runs after this loop has ended.
      offer(
          row->Currency_Money.ToDouble(), (isTeam ? 1 : 4) / LevelGain(RowOf(hero)),
          [hero] { return UpgradeHero(hero); }, isTeam);
    }
    if (Player::Level() >= GameConfigManager::Instance()->Talent_OpenLevel)
      for (const TalentUpgradeType talent : members<TalentUpgradeType>)
        if (const int level = Player::GetTalentLv(talent); level < Player::GetTalentMaxLv())
          offer(Table_Talent::Instance()->GetTalentData(level)->Currency.ToDouble(), 1, [talent] {
            const TalentUpgradeResult raise = UpgradeTalent(talent);
            UserResourceManager::OnRewardEffect(raise.shares, {});
            return raise.isRaised;
          });
    // A purchase that fails ends the training too; otherwise the same offer could win forever.
    if (!best || !best->buy()) return levels;
    // Adds 1 for a team member only. Talents, infusions and heroes at home don't count.
    levels += best->isTeam;
  }
}

// The best relics in the open places, each kind once. They grow by those that nobody needs.
void TendRelics() {
  UserRelicData& relics = Player::UserRelicData;
  const Table_Relic& table = *Table_Relic::Instance();
  const auto worth = [&](int key) {
    const UserRelicInfo& relic = *relics.GetUserRelicInfo(key);
    return table.GetRelicData(relic.ID())->GetRating(relic.Lv);
  };
  const auto kindOf = [&](int key) { return relics.GetUserRelicInfo(key)->RealID; };
  std::vector<int> best, kinds, keys = relics.UserRelicInfoDictionary.Keys();
  std::ranges::stable_sort(keys, std::greater(), worth);
  for (const int key : keys) {
    // The first locked slot ends the search, so the relics fill the slots from 1 on without a gap.
    if (best.size() == slotCount || !table.IsUnlockRelicSlot(int(best.size()) + 1)) break;
    // The keys run from best to worst, so the first relic of a kind is its best, and later ones
    // are passed over.
    if (AddNew(kinds, kindOf(key))) best.push_back(key);
  }
  const int deck = Player::UserHeroData.CurrentDeckNo;
  for (size_t i = 0; i < best.size(); ++i)
    if (relics.GetDeck(deck, int(i) + 1) != best[i]) relics.SwapDeck(deck, int(i) + 1, best[i]);

  for (const int key : best) {
    const UserRelicInfo& relic = *relics.GetUserRelicInfo(key);
    // At its highest level a relic can only evolve; below that it is fed.
    if (table.IsRelicMaxLevel(relic.Tier, relic.Lv)) {
      RelicEvolution evolution(key);
      // Ingredients are added one by one and no further once they suffice.
      for (const int item : evolution.Ingredients())
        if (!evolution.GetEnableEvolve()) evolution.SelectEvolveItem(item);
      if (evolution.GetEnableEvolve()) evolution.Evolve();
    } else {
      RelicUpgradeSelection feeding(key);
      // Relics of a kind that is equipped are not fed, not even the spare ones.
      for (const int item : feeding.Ingredients())
        if (!Contains(kinds, kindOf(item))) feeding.SelectUpgradeItem(item);
      if (feeding.IsReady()) feeding.Feed();
    }
  }
}
}  // namespace

int Grow() {
  ChooseTeam();
  const int levels = Train();
  TendRelics();
  return levels;
}

// Only fully awake heroes count. Those in the team go first, and only if there are none does the
// best rated one at home get a turn. Without any candidates the answer is empty.
std::vector<CharacterType> WhomToInfuse() {
  std::vector<CharacterType> team, home;
  for (const CharacterType hero : Player::UserHeroData.HeroCardLevelDictionary.Keys())
    if (HeroLevels::Of(hero).IsFullyAwake()) (Player::UserHeroData.IsEquip(hero) ? team : home).push_back(hero);
  if (!team.empty() || home.empty()) return team;
  return {*std::ranges::max_element(home, {}, [](CharacterType hero) { return RowOf(hero).GetRating(); })};
}

float TeamLevel() {
  float sum = 0;
  const auto& team = Player::UserHeroData.GetDeck();
  for (const auto& [slot, hero] : team) sum += float(HeroLevels::Of(hero).level);
  // An empty team gives 0 instead of a division by zero.
  return sum / float(std::max<size_t>(team.size(), 1));
}

bool LacksStones() {
  const UserHeroData& heroes = Player::UserHeroData;
  return std::ranges::any_of(heroes.HeroCardLevelDictionary.Keys(), [&](CharacterType hero) {
    const HeroLevels levels = HeroLevels::Of(hero);
    if (levels.level < 1 || levels.IsAtCap() || !heroes.IsEquip(hero)) return false;
    const auto* row = Table_Character::Instance()->GetCharacterUpgradeData(RowOf(hero).Tier, levels.level);
    // True only if gold would do and stones alone hold a team member back. Heroes at their cap
    // were passed over above.
    return row->Currency_Money.ToDouble() <= Gold() &&
           !Player::UserResourceData.CheckCurrencyBalance(Function::GetStoneType(RowOf(hero).Type),
                                                          row->Currency_Stone);
  });
}

double Strength() {
  // Support and the talent are percentages that add up before they multiply: 20 and 130 make 1.5
  // times the party's rating.
  const double damage = PartyRating() * (SupportRating() + TalentPercent(TalentUpgradeType::Damage)) / 100;
  // Health counts far less than damage: at 200 percent it raises the strength by about 23 percent,
  // and at 100 percent it changes nothing.
  return damage * std::pow(TalentPercent(TalentUpgradeType::HP) / 100., 0.3);
}
