/*
 * Shows the popups for relics: information, change, upgrade, evolution and the opening of a box.
 * Most samples start from BuildRelicOwner, whose fixed keys let them name a relic by number. The
 * box samples use OpenBox instead, which gives the player the relics before it shows them as the
 * box's content.
 */
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/relic.h"
#include "ui/screens/relics/relic_box.h"
#include "ui/screens/relics/relic_change.h"
#include "ui/screens/relics/relic_evolution.h"
#include "ui/screens/relics/relic_evolution_result.h"
#include "ui/screens/relics/relic_info.h"
#include "ui/screens/relics/relic_upgrade.h"

namespace {
constexpr int Whetstone = 210001, SnowGlobe = 210003;

// Creates a player with many relics. The keys of the first ones are 1, 2 and so on.
void BuildRelicOwner(World& world) {
  BuildSamplePlayer(world);
  UserDataManager::SetLevel(12);
  UserRelicData& relics = UserDataManager::UserRelicData;
  relics.Initialize();
  // The key in each record repeats its key in the dictionary. Relics 2, 3 and 4 share one kind and
  // tier, so the evolution of relic 2 finds two others like it.
  relics.UserRelicInfoDictionary = {{1, {1, Whetstone, Tier::Rare, 3, 30}},    {2, {2, SnowGlobe, Tier::Rare, 4, 44}},
                                    {3, {3, SnowGlobe, Tier::Rare, 2, 18}},    {4, {4, SnowGlobe, Tier::Rare, 1, 7}},
                                    {5, {5, SnowGlobe, Tier::Normal, 2, 12}},  {6, {6, SnowGlobe, Tier::Normal, 1, 0}},
                                    {7, {7, Whetstone, Tier::Legend, 12, 600}}};
  const std::vector<int> kinds = Table_Relic::Instance()->GetRelicRealKeyList();
  // Forty more relics get the keys 10 to 49, clear of the fixed ones above.
  for (int i = 0; i < 40; ++i) {
    // Every seventh relic, starting with the first, has level 2, and only those have experience.
    const int key = 10 + i, level = i % 7 ? 1 : 2;
    // The kinds are taken in steps of five, wrapping around at the end of the list. Every ninth
    // relic gets Tier(2), the others Tier(1) if i % 4 is 1 and Tier(0) if not: 0 gives 2, 5 gives
    // 1, 6 gives 0.
    relics.UserRelicInfoDictionary[key] = {key, kinds[size_t(i * 5 + 3) % kinds.size()], Tier(i % 9 ? i % 4 == 1 : 2),
                                           level, level > 1 ? 14.f : 0.f};
  }
  relics.RelicDeckDictionary[1][1] = 1;
}
}  // namespace

SAMPLE(Relic) {
  BuildRelicOwner(world);
  UIPopup_RelicInfo::Open(1, false);
}
// The flag goes with the kind of number: true with an ID from the table, as here, and false with
// the key of an owned relic, as above.
SAMPLE(RelicOfTable) {
  BuildRelicOwner(world);
  UIPopup_RelicInfo::Open(Table_Relic::ConvertID(SnowGlobe, Tier::Epic), true);
}
SAMPLE(RelicOfOthers) {
  BuildRelicOwner(world);
  UIPopup_RelicInfo_Default::Open(Table_Relic::ConvertID(Whetstone, Tier::Legend), 9);
}
SAMPLE(RelicChange) {
  BuildRelicOwner(world);
  UIPopup_RelicChange::Open(2);
}
SAMPLE(RelicUpgrade) {
  BuildRelicOwner(world);
  UIPopup_RelicInfo_Upgrade::Open(1);
}
SAMPLE(RelicEvolution) {
  BuildRelicOwner(world);
  UIPopup_RelicInfo_Evolve::Open(2);
}

namespace {
// The relics are added to the player before the popup opens, one of each ID. A Whetstone is there
// even before them, so the player never starts with an empty collection.
void OpenBox(World& world, CurrencyType box, const std::vector<BigInteger>& relicIDs) {
  BuildSamplePlayer(world);
  UserRelicData& relics = UserDataManager::UserRelicData;
  relics.Initialize();
  relics.AddNewRelic(Whetstone, Tier::Normal, false, 1, 0);
  for (const BigInteger& id : relicIDs) relics.AddRelicCount(id.ToInt(), 1);
  UIPopup_RelicBox::Open(box, RewardLists{{CurrencyType::Relic, relicIDs}});
}
}  // namespace

SAMPLE(RelicBoxGold) { OpenBox(world, CurrencyType::Relic_Gold, {2210001, 3210003, 1210005}); }
SAMPLE(RelicBoxSilver) { OpenBox(world, CurrencyType::Relic_Silver, {1210001}); }
