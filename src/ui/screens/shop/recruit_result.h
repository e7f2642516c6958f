// Shows the result of a recruitment: the cards of all drawn heroes one after another, some of the heroes beside the
// bell, and a popup for each new hero. The heroes already belong to the player. A tap shows all cards at once. If the
// player has more tickets, he can recruit again in this popup.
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
  // `price` is the ticket that was paid. `newHeroes` are the heroes that the player didn't own before. `soulStones` are
  // the indices in `heroes` of the cards that became soul stones.
  void OnEnter(CurrencyType price, CurrencyType recruit, std::vector<CharacterType> heroes,
               std::vector<CharacterType> newHeroes, std::vector<int> soulStones);

 private:
  ClipPlayer& RecruitAnimation() const { return *Owner().Get<ClipPlayer>(); }
  void MakeCards(const std::vector<CharacterType>& heroes, const std::vector<int>& soulStones);
  UIItem_Slot_Hero_Currency& MakeCard(Object& line, float delay, bool isLegend);
  void AddLegendLight(const Tween& legendTween);
  void PlaceFigures(std::vector<CharacterType> heroes);
  void OpenNewHeroPopup(std::function<void()> onDone);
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
  Widget<Object> skip_{this, "Skip"};  // covers the screen and gets all taps until all cards are shown

  CurrencyType price_ = CurrencyType::None;
  std::vector<CharacterType> newHeroes_;
  std::vector<CharacterType> allNewHeroes_;  // the new heroes of all recruitments since the popup was opened
  std::vector<Handle<Tween>> legendTweens_;  // of the cards of legends; empty for a single card
  size_t introducedCount_ = 0;               // elements of newHeroes_ whose popup was opened
  bool isIntroducing_ = false;               // the popup of a new hero is open
};
