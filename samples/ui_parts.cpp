/*
 * Shows small shared widgets in two samples: single pieces with fixed values, and a list of all
 * heroes grouped by tier. Both build the sample player first, because the widgets read the
 * player's data and the tables. SharedPieces then fills its widgets once, when its object is
 * created, while the grouped list asks a callback for the content of each cell.
 */
#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/user_data_manager.h"
#include "players/player.h"
#include "samples/sample.h"
#include "tables/character.h"
#include "tables/language.h"
#include "ui/kit/amounts/cost.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/amounts/value_change.h"
#include "ui/kit/cards/ability_row.h"
#include "ui/kit/cards/deck.h"
#include "ui/kit/cards/grouped_list.h"
#include "ui/kit/cards/tier_skin.h"

namespace {
class SharedPieces : public UIPart {
 protected:
  void OnCreated() override {
    Deck->Show(UserDataManager::UserHeroData.GetDeck());
    // The clock is read once, so both countdowns start from the same moment. The first one has 65
    // seconds left and soon passes from above a minute to below it; the second one shows days and
    // hours.
    const int now = TimeManager::GetCurrentTime(true);
    Refill->CountDownTo(now + 65);
    Week->CountDownTo(now + 3 * TimeManager::Day + 4 * TimeManager::Hour);
    Level->Show("12");
    Power->Show("980", "1040");
    // The object needs at least two ability rows, one for the open state and one for the locked
    // state.
    Abilities[0].Show(1, Translate("Desc_DungeonTicketSoldout"), AbilityState::Open);
    Abilities[1].Show(2, Translate("Desc_PurchaseCheck"), AbilityState::Locked);
    Stones->Show(CurrencyType::HeroStone_Fire, 12);
    Money->Show(CurrencyType::Gold, 1000000);
    Cards->ShowCards(3, 20);
    // The position of a widget is also the value of its tier, so the widgets must stand in the
    // order of the enum. `::Tier` is needed because the member `Tier` hides the type.
    for (size_t i = 0; i < Tier.size(); ++i) Tier[i].Set(::Tier(i));
    // Both prices have the same name, so they are found by the path through their parent.
    Owner().Find<UICost>("Sweep/Price")->ShowFree();
    Owner().Find<UICost>("Start/Price")->Show(CurrencyType::Energy, 20);
  }

 private:
  WIDGET(UIDeck, Deck)
  WIDGET(UITimeLeft, Refill)
  WIDGET(UITimeLeft, Week)
  WIDGET(UIValueChange, Level)
  WIDGET(UIValueChange, Power)
  WIDGETS(UIAbilityRow, Abilities)
  WIDGET(UICost, Stones)
  WIDGET(UICost, Money)
  WIDGET(UICost, Cards)
  WIDGETS(TierSkin, Tier)
};
COMPONENT(SharedPieces)
}  // namespace

SAMPLE(Pieces) {
  BuildSamplePlayer(world);
  CreateObject("samples/pieces", world.Root());
}

SAMPLE(Groups) {
  BuildSamplePlayer(world);
  // `heroes` and `groups` run in parallel: entry 0 of both is Legend. The callback below relies on
  // this when it uses a group number as an index into `heroes`.
  std::vector<std::vector<CharacterType>> heroes;
  std::vector<UIGroupedList::Group> groups;
  for (const Tier tier : {Tier::Legend, Tier::Epic, Tier::Rare, Tier::Normal}) {
    heroes.push_back(Table_Character::Instance()->GetCharacterList(tier));
    const int count = int(heroes.back().size());
    // The argument is used twice, so a tier with 7 heroes is labelled "7/7".
    groups.push_back({Table_Language::Instance()->GetTierLanguage(tier), count, FormatText("{0}/{0}", count)});
  }
  // The callback holds its own copy of `heroes`, because the list can call it after this function
  // has returned.
  CreateObject("samples/groups", world.Root())
      .Find<UIGroupedList>("Heroes")
      ->Show(groups, [heroes](Object& cell, int group, int index) {
        cell.Get<UIItem_Slot_Hero>()->Initialize(
            heroes[size_t(group)][size_t(index)],
            {.ActiveLevel = true, .ActiveGauge = true, .ActiveAwake = true, .ActiveNewLevel = true});
      });
}
