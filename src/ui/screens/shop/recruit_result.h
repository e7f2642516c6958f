// Who came when the bell rang: their cards one after another, some of them beside the bell, and those who are new
// introduce themselves. All of them are the player's already, and a tap shows them at once. Who has more bells can go
// on from here.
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
  // `price` is the ticket. Of the drawn heroes those are new that come in `newHeroes`; `soulStones` are the places of
  // those whose cards became stones.
  void OnEnter(CurrencyType price, CurrencyType recruit, std::vector<CharacterType> heroes,
               std::vector<CharacterType> newHeroes, std::vector<int> soulStones);

 private:
  ClipPlayer& Show() const { return *Owner().Get<ClipPlayer>(); }
  void MakeCards(const std::vector<CharacterType>& heroes, const std::vector<int>& soulStones);
  UIItem_Slot_Hero_Currency& MakeCard(Object& line, float delay, bool isLegend);
  void LightUp(const Tween& strike);
  void PlaceFigures(std::vector<CharacterType> heroes);
  void OpenNewHeroPopup(std::function<void()> end);
  void Skip();
  void OnClick_Skip();

  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_PitySystem)
  WIDGET(Object, m_content)
  WIDGET(Object, go_Lights)  // behind all cards
  WIDGETS(FigureImage, img_Heroes)
  WIDGET(Object, go_SilverBell)
  WIDGET(Object, go_GoldenBell)
  WIDGET(UIItem_Shop_Gotcha, m_slotItem_Silver)
  WIDGET(UIItem_Shop_Gotcha, m_slotItem_Gold)
  CLICKS(OnClick_Skip)
  Widget<Object> skip_{this, "Skip"};  // takes taps until all cards are shown

  CurrencyType price_ = CurrencyType::None;
  std::vector<CharacterType> newHeroes_;
  std::vector<CharacterType> welcomed_;  // the new ones since it opened: a bell may be rung again here
  std::vector<Handle<Tween>> strikes_;   // those of legends among others
  size_t introduced_ = 0;
  bool isIntroducing_ = false;
};
