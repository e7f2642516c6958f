/*
 * Each function that changes a statistic updates its field first and then requests a save with
 * Save(soon); the getters only read, and nothing here sets a statistic back to its starting value.
 */
#include "playerdata/owned/stat_data.h"

void UserStatData::AddUseCurrency(CurrencyType type, const BigInteger& amount) {
  totalUseAmount[type] += amount;
  Save(soon);
}
BigInteger UserStatData::GetUseCurrency(CurrencyType type) const { return totalUseAmount[type]; }

void UserStatData::AddGetCurrency(CurrencyType type, const BigInteger& amount) {
  totalGetAmount[type] += amount;
  Save(soon);
}
BigInteger UserStatData::GetGetCurrency(CurrencyType type) const { return totalGetAmount[type]; }

void UserStatData::AdddPlayDay() {
  ++playDay;
  Save(soon);
}
void UserStatData::AddShowRVCount() {
  ++showRVCount;
  Save(soon);
}
void UserStatData::SetBuyInApp() {
  buyInApp = true;
  Save(soon);
}
