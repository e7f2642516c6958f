/*
 * Shows the fill level of the crystal jar and the state of its purchase steps.
 * UIPopup_CrystalStarJar::Refresh reads the saved data and then refreshes each UICrystalJarStep
 * below it, so the steps need no listeners of their own. It runs on entering and whenever the
 * crystals or the jar data change.
 */
#include "ui/screens/shop/crystal_jar.h"

#include <algorithm>

#include "foundation/values/money.h"
#include "playerdata/owned/resource_data.h"
#include "playerdata/owned/resource_manager.h"
#include "playerdata/owned/shop_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_signals.h"
#include "shop/crystal_jar.h"

COMPONENT(UICrystalJarStep)
POPUP(UIPopup_CrystalStarJar)

void UICrystalJarStep::Refresh() {
  const TableShopPriceData* product = Table_Shop::Instance()->GetCrystalJarProduct(purchaseStep);
  if (!product) return;
  // The saved number is the last bought step, so it also marks the lower steps as bought.
  const bool isBought = UserDataManager::UserShopData.CrystalJar >= purchaseStep,
             canBuy = CanBuyCrystalJar(purchaseStep);
  // The half jar is highlighted as the next purchase even before it can be bought. The effects
  // below appear only when buying is possible.
  const bool isUnboughtHalfJar = purchaseStep == halfJarStep && !isBought;
  const bool isNextPurchase = canBuy || isUnboughtHalfJar;
  for (Object* widget : Enable) widget->SetActive(isNextPurchase);
  for (Object* widget : Disable) widget->SetActive(!isNextPurchase);
  for (Object* widget : Fx) widget->SetActive(canBuy);
  for (Object* widget : Check) widget->SetActive(isBought);
  for (Label* label : txt_Amounts)
    label->SetText(Function::MoneyFormatter::GetMoneyString(product->Reward, CurrencyType::CrystalJar));
  for (Label* label : txt_Prices) {
    label->Owner().SetActive(!isBought);
    product->PriceValue.empty() ? label->SetTranslationKey("Desc_Free") : label->SetText(product->PriceValue);
  }
}

void UIPopup_CrystalStarJar::Initialize() {
  constexpr float emptyRatio = 0, fullRatio = 1;
  for (const auto* gauge : {&gaugeFillAnimation, &gaugeFillAnimation_Back}) (*gauge)->Initialize(emptyRatio, fullRatio);
  Listen(UserResourceManager::OnRefreshResource(CurrencyType::CrystalJar), [this] { Refresh(); });
  Listen(PlayerDataChanged(PlayerTopic::CrystalJar), [this] { Refresh(); });
}

void UIPopup_CrystalStarJar::Refresh() {
  const UserShopData& shop = UserDataManager::UserShopData;
  const float fillRatio = GetCrystalJarFillRatio();
  go_Time->SetActive(shop.ActiveCrystalJarState == UserShopData::jarIsOnSale);
  txt_Time->CountDownTo(UserDataManager::CrystalJarTime());
  txt_CurrentAmount->SetText(Function::MoneyFormatter::GetMoneyString(
      UserDataManager::UserResourceData.GetCurrency(CurrencyType::CrystalJar), CurrencyType::CrystalJar));
  for (size_t i = 0; i < go_StepObjects.size(); ++i) go_StepObjects[i].SetActive(i == GetCrystalJarFillStage());
  // Includes hidden steps, so a step is up to date when its object becomes visible later.
  for (UICrystalJarStep* step : Owner().GetAllInTree<UICrystalJarStep>(includeHidden)) step->Refresh();

  // The first offer sells the lower half of the jar. The front progress bar shows the part of the jar that is for sale,
  // and the back progress bar shows all crystals in the jar.
  const bool canBuyHalfJar = CanBuyCrystalJar(halfJarStep);
  gaugeFillAnimation_Back->Owner().SetActive(canBuyHalfJar);
  // The ratio can exceed 1, but the gauge ends there.
  gaugeFillAnimation_Back->SetTarget(std::min(fillRatio, 1.f), withoutAnimation);
  // At a ratio of 0.8, the front bar stops at 0.5 while the half jar is for sale and the back bar
  // shows 0.8. Otherwise the front bar shows 0.8 alone.
  const float maxFrontGaugeRatio = canBuyHalfJar ? 0.5f : 1;
  gaugeFillAnimation->SetTarget(std::min(fillRatio, maxFrontGaugeRatio), withoutAnimation);
  txt_Description->SetTranslationKey(canBuyHalfJar || CanBuyCrystalJar(fullJarStep) ? "Desc_CrystalJar_Full"
                                                                                    : "Desc_CrystalJar_Collect");
}

// Doesn't refresh the popup itself, but relies on the signals from Initialize.
void UIPopup_CrystalStarJar::OnClick_Buy(int purchaseStep) { BuyCrystalJar(purchaseStep); }
