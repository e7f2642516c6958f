/*
 * Shows the slots for heroes and relics in their various states, and the popups for rewards, a new
 * level and purchases. The slot sample writes the player's data first and creates the slots
 * afterwards, because each slot is initialized with just a hero or a key and not with the data
 * itself. The reward samples pass their content to the popup as lists of amounts by currency.
 */
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "ui/kit/cards/slots.h"
#include "ui/screens/rewards/level_up.h"
#include "ui/screens/rewards/reward_received.h"
#include "ui/screens/shop/purchase_popups.h"

SAMPLE(Slots) {
  BuildSamplePlayer(world);
  using enum CharacterType;
  UserHeroData& heroes = UserDataManager::UserHeroData;
  // Each hero stands for a different state: Thief is marked as new, Knight has a few cards, Chef
  // has a high level and awakening, and Archer has many cards. Gladiator gets no data here at all.
  heroes.NewHeroCardList = {Thief};
  heroes.HeroCardCountDictionary[Knight] = 7;
  heroes.HeroCardLevelDictionary[Knight] = 12;
  heroes.HeroCardAwakeDictionary[Knight] = 2;
  heroes.HeroCardAwakeDictionary[Chef] = 4;
  heroes.HeroCardLevelDictionary[Chef] = 60;
  heroes.HeroCardCountDictionary[Archer] = 90;
  heroes.AddHero(Rose, 1);
  // Written after AddHero, so that adding Rose can't replace her awakening.
  heroes.HeroCardAwakeDictionary[Rose] = 1;
  heroes.AddHero(Lucifer, 1);

  UserRelicData& relics = UserDataManager::UserRelicData;
  relics.UserRelicInfoDictionary = {{1, {1, 210001, Tier::Epic, 3, 270}}, {2, {2, 210003, Tier::Rare, 1, 31}}};
  relics.NewRelicList = {2};

  Object& page = CreateObject("samples/rewards-slots", world.Root());
  const SlotParts all = {true, true, true, true, true, true, true, true, true};
  // The pointer only tells the compiler which Slot to use. It is never read, so the callers pass
  // null pointers of the right type. The layout has to contain that component, because the result
  // is dereferenced.
  const auto addSlot = [&]<class Slot>(Slot*, const std::string& parentName, const std::string& layout) -> Slot& {
    Object& object = CreateObject("layouts/cells/" + layout, *page.Find(parentName));
    // The anchors reach from corner to corner, so the slot fills its parent whatever size its
    // layout has.
    Box::Find(object)->SetAnchor({{0, 0}, {1, 1}});
    return *object.Get<Slot>();
  };
  UIItem_Slot_Hero* hero = nullptr;
  UIItem_Slot_Relic* relic = nullptr;
  UIItem_Slot_Hero_Currency* card = nullptr;
  for (const CharacterType type : {Knight, Chef, Archer, Thief, Rose, Lucifer, Gladiator, None})
    addSlot(hero, "Heroes", "hero-slot").Initialize(type, all);
  // With false, the number is the key of an owned relic. The two calls below pass true and an ID
  // from the table, the second one with 0 for a slot without a relic.
  for (const int key : {1, 2}) addSlot(relic, "Relics", "relic-slot").Initialize(key, false, all);
  addSlot(relic, "Relics", "relic-slot").Initialize(4210002, true, all);
  addSlot(relic, "Relics", "relic-slot").Initialize(0, true, all);

  int count = 1;
  for (const CharacterType type : {Archer, Pirate, Yukionna}) {
    UIItem_Slot_Hero& countedSlot = addSlot(hero, "Cards", "hero-slot");
    // No parts are switched on here, in contrast to the slots above, so the count set next stands
    // out.
    countedSlot.Initialize(type, {});
    // The count is used before it grows: Archer shows 1, Pirate 2 and Yukionna 3.
    countedSlot.SetTextCount(count++);
    countedSlot.SetEffect(type == Yukionna);
  }
  addSlot(card, "Cards", "hero-currency-slot").Initialize(CurrencyType::HeroPiece_Legend, true);
  UIItem_Slot_Hero_Currency& changingSlot = addSlot(card, "Cards", "hero-currency-slot");
  changingSlot.Initialize(Jones, {});
  changingSlot.SetChange(true, 1);
}

SAMPLE(Rewards) {
  BuildSamplePlayer(world);
  using enum CurrencyType;
  UserDataManager::UserHeroData.AddHero(CharacterType::Rose, 1);
  UIPopup_RewardReceived::Open(RewardLists{{Gold, {125000}},
                                           {Gem, {300}},
                                           {Hero, {int(CharacterType::Rose), int(CharacterType::Knight)}},
                                           {Relic, {3210002}},
                                           {HeroSoulStone_Epic, {20}},
                                           {InGameItem_Heal, {3}},
                                           {Ingd_1001, {80}},
                                           {Ingd_1003, {24}},
                                           {HeroStone, {200}}},
                               "Sample");
  // The popup's instance is there only after Open, so the button for the double reward is switched
  // on last.
  UIPopup_RewardReceived::Instance()->SetActiveDoubleReward(true);
}

SAMPLE(RewardsMany) {
  BuildSamplePlayer(world);
  RewardLists rewards;
  // Eight consecutive currencies, beginning with Ingd_1001, get three equal entries each. The
  // third one has 25 three times, and the whole popup has 24 entries.
  for (int i = 0; i < 8; ++i) rewards[CurrencyType(int(CurrencyType::Ingd_1001) + i)].assign(3, 12 * i + 1);
  UIPopup_RewardReceived::Open(rewards, "Sample");
}

SAMPLE(RewardsOne) {
  BuildSamplePlayer(world);
  UIPopup_RewardReceived::Open(RewardLists{{CurrencyType::Gem, {50}}}, "Sample");
}

SAMPLE(RewardFrame) {
  BuildSamplePlayer(world);
  UIPopup_RewardReceived::Open(RewardLists{{CurrencyType::ProfileFrame, {4}}}, "Sample");
}

SAMPLE(RewardLevelUp) {
  BuildSamplePlayer(world);
  UIPopup_LevelUp::Open(14);
  // The reward is requested through the game's callback while the popup for the new level is
  // already open, not by opening its popup directly.
  GameCallbacks::Get().TryShowRewardPopup(RewardLists{{CurrencyType::ProfileFrame, {4}}}, "Sample", {});
}

SAMPLE(Purchase) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseCheck::Open(CurrencyType::Crystal, 50);
}

SAMPLE(PurchaseFail) {
  BuildSamplePlayer(world);
  UIPopup_PurchaseFail::Open();
}
