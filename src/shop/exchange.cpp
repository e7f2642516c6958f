#include "shop/exchange.h"

#include <fmt/format.h>

#include <algorithm>
#include <climits>

#include "foundation/ids/currency_kinds.h"
#include "foundation/values/chance.h"
#include "foundation/values/lists.h"
#include "foundation/values/numbers.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/character.h"
#include "tables/shop.h"

namespace {
constexpr int randomPage = 1;

struct Reward {
  CurrencyType type;
  int value;
  bool IsHeroes() const { return Function::IsHeroCard(type); }
  std::vector<CharacterType> Heroes() const {
    if (!IsHeroes()) return {};
    return Table_Character::Instance()->GetCharacterList(Function::GetCardTier(type));
  }
};
std::vector<Reward> RewardsOf(const TableExchangeData& row) {
  return {{row.RewardType01, row.RewardValue01}, {row.RewardType02, row.RewardValue02}};
}
const TableExchangeData* RowOf(int page, int no) { return Table_Shop::Instance()->GetTableExchangeData(page, no); }
const UserHeroData& Heroes() { return UserDataManager::UserHeroData; }

// What the row gives for this choice; a value of 0 if it doesn't offer it.
Reward RewardFor(const TableExchangeData& row, CharacterType& hero) {
  if (row.Page == randomPage) {
    const Reward reward = RewardsOf(row)[0];
    const std::vector<CharacterType> heroes = reward.Heroes();
    hero = heroes.empty() ? CharacterType::None : GetRandom().Pick(heroes);
    return heroes.empty() ? Reward() : reward;
  }
  for (const Reward& reward : RewardsOf(row)) {
    if (reward.value < 1) continue;
    if (hero == CharacterType::None ? !reward.IsHeroes()
                                    : Contains(reward.Heroes(), hero) && !Heroes().NeedsNoCards(hero))
      return reward;
  }
  return {};
}
}  // namespace

int CountExchanges(int page, int no) {
  const TableExchangeData* row = RowOf(page, no);
  if (!row || row->PriceValue < 1) return 0;
  const BigInteger times = UserDataManager::UserResourceData.GetRealCurrency(row->PriceType) / row->PriceValue;
  return times > INT_MAX ? INT_MAX : times.ToInt();
}

std::vector<CharacterType> GetExchangeHeroes(int page, int no) {
  std::vector<CharacterType> heroes;
  if (const TableExchangeData* row = RowOf(page, no))
    for (const Reward& reward : RewardsOf(*row))
      for (const CharacterType hero : reward.Heroes())
        if (!Heroes().NeedsNoCards(hero)) heroes.push_back(hero);
  return heroes;
}

bool AreAllAwake(int page, int no) {
  const TableExchangeData* row = RowOf(page, no);
  return row && std::ranges::any_of(RewardsOf(*row), &Reward::IsHeroes) && GetExchangeHeroes(page, no).empty();
}

std::optional<Exchanged> Exchange(int page, int no, int count, CharacterType chosen) {
  const TableExchangeData* row = RowOf(page, no);
  if (!row || count < 1) return {};
  if (page == randomPage) count = 1;
  const Reward reward = RewardFor(*row, chosen);
  if (reward.value < 1) return {};
  if (!UserDataManager::UserResourceData.UseCurrency(row->PriceType, BigInteger(row->PriceValue) * count,
                                                     fmt::format("S_Exchange_{}", no)))
    return {};

  Exchanged got{chosen, reward.type, BigInteger(reward.value) * count};
  if (chosen == CharacterType::None) {
    UserDataManager::UserResourceData.AddCurrency(reward.type, got.amount);
    return got;
  }
  got.currency = CurrencyType::None;
  got.isNew = !Heroes().HeroCardLevelDictionary.contains(chosen);
  got.isSoulStone = Heroes().NeedsNoCards(chosen);
  UserDataManager::UserHeroData.AddHeroCard(chosen, got.amount.ToInt());
  return got;
}
