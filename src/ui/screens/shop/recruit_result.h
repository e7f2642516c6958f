// The popup with the result of a recruitment. It introduces each new hero in his own popup, and shows the cards of all
// heroes. The player can recruit again if he has enough tickets.
#pragma once

#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "engine/view/widgets/figure_image.h"
#include "ui/frame/popup.h"
#include "ui/kit/cards/slots.h"
#include "ui/screens/shop/shop_recruits.h"

class UIPopup_HeroRecruitResult : public UIPopup<UIPopup_HeroRecruitResult> {
 public:
  void Initialize() override;
  void Destroy() override;
  bool TrySkipAnimations() override;
  // `soulStones` contains the indices of those `heroes` whose cards have become soul stones.
  void OnEnter(CurrencyType paidTicket, CurrencyType recruit, std::vector<CharacterType> heroes,
               std::vector<CharacterType> newHeroes, std::vector<int> soulStones);

 private:
  ClipPlayer& RecruitAnimation() const { return *Owner().Get<ClipPlayer>(); }
  void CreateCards(const std::vector<CharacterType>& heroes, const std::vector<int>& soulStones);
  UIItem_Slot_Hero_Currency& CreateCard(Object& cardRow, float delaySeconds, bool isLegend);
  void PrepareLegendReveal(const Tween& cardTween);
  void ShowRandomHeroesBesideBell(std::vector<CharacterType> heroes);
  void OpenNewHeroPopup(std::function<void()> onAllHeroesIntroduced);
  void Skip();
  void OnClick_Skip();

  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_PitySystem)
  WIDGET(Object, m_content)
  WIDGET(Object, go_Lights)  // contains the lights of legends, behind all cards
  WIDGETS(FigureImage, img_Heroes)
  WIDGET(Object, go_SilverBell)
  WIDGET(Object, go_GoldenBell)
  WIDGET(UIItem_Shop_Gotcha, m_slotItem_Silver)
  WIDGET(UIItem_Shop_Gotcha, m_slotItem_Gold)
  CLICKS(OnClick_Skip)
  Widget<Object> skipButton_{this, "Skip"};  // covers the screen and gets all taps until all cards are shown

  CurrencyType paidTicket_ = CurrencyType::None;
  std::vector<CharacterType> newHeroes_;
  std::vector<CharacterType> allNewHeroes_;      // the new heroes of all recruitments since the popup was opened
  std::vector<Handle<Tween>> legendCardTweens_;  // enlarge the cards of legends; empty if there is only one card
  size_t introducedHeroCount_ = 0;               // how many of the newHeroes_ were introduced
  bool isNewHeroPopupOpen_ = false;
};
