#include "ui/screens/battle/skill_select.h"

#include "battle/board/board.h"
#include "battle/board/experience.h"
#include "battle/board/player_skills.h"
#include "battle/stage/camera.h"
#include "engine/view/clip.h"
#include "engine/view/tween.h"
#include "foundation/runtime/log_manager.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "platform/ads_manager.h"
#include "platform/analytics.h"
#include "tables/game_config_manager.h"
#include "tables/language.h"
#include "ui/frame/closing_animation.h"
#include "ui/frame/popup_manager.h"

COMPONENT(UIPopup_SkillSelect_Item)
POPUP(UIPopup_SkillSelect)

// ---- a card ----

void UIPopup_SkillSelect_Item::SetItem(const ::LevelUpDataInfo& info) {
  UIBattleReward::SetItem(info);
  const bool isHero = info.Type == LevelUpDataInfoType::Character, isGold = info.Type == LevelUpDataInfoType::Gold;
  nameText->Owner().SetActive(isHero);
  descText->Owner().SetActive(!isHero);
  heroFigure->Owner().SetActive(isHero);
  iconImage->Owner().SetActive(!isHero);
  go_Gold->SetActive(isGold);
  go_Recommend->SetActive(info.Recommend);
  Units->SetActive(isHero);
  go_Third->SetActive(false);
  if (isGold) {
    txt_Gold->SetText(descText->text);
    descText->SetKey("Desc_InGameGold");
  } else if (isHero) {
    if (info.Level > 1) SetBackground("ult");
    nameText->SetText(descText->text);
    heroFigure->SetFigure(SpriteManager::GetCharacterSprite(info.Character, info.Level));
    ShowBoard(info.Character, info.Level);
  } else if (info.Skill == PassiveSkillType::Passive_HPRecovery) {  // it repairs the wall once, and has no levels
    SetBackground("skill");
    starImage_Ult->SetActive(false);
    ShowStars(-1);
  } else if (!starImage_Ult->IsActive()) {
    ShowStars(info.Level - 1);  // the present level, because the card offers the next one
  }
}

// Shows the same heroes on the board, with the highest step first. If the new hero is the third equal one, they will
// merge, and the merged hero is shown in its place.
void UIPopup_SkillSelect_Item::ShowBoard(CharacterType hero, int step) {
  const InGameCharacterController& board = *InGameStage::Instance()->Board;
  size_t heroCount = 0;
  for (int boardStep = maxStep; boardStep > 0; --boardStep)
    for (int i = board.GetCharacterCount(hero, boardStep); i > 0 && heroCount < img_SummonUnits.size();
         --i, ++heroCount)
      img_SummonUnits[heroCount].SetFigure(SpriteManager::GetCharacterSprite(hero, boardStep));
  constexpr float maxWidth = 92, minScale = 0.7f;  // a smaller "+1" can't be read
  const float width = std::min(maxWidth, 236.f / float(heroCount + 1));
  for (size_t i = 0; i < go_SummonUnits.size(); ++i) {
    go_SummonUnits[i].Owner().SetActive(i < heroCount);
    go_SummonUnits[i].SetSize({width, go_SummonUnits[i].size.y});
  }
  go_Next->SetSize({width, go_Next->size.y});
  const bool completesMerge = board.GetCharacterCount(hero, step) % InGameCharacterController::heroesToMerge == 2;
  img_Merged->Owner().SetActive(completesMerge);
  if (completesMerge) img_Merged->SetFigure(SpriteManager::GetCharacterSprite(hero, step + 1));
  go_PlusOne->SetActive(!completesMerge);
  go_PlusOne->SetScale(std::max(minScale, width / maxWidth));
  go_Third->SetActive(completesMerge && !go_Recommend->IsActive());
}

// ---- the choice ----

static std::string GetLogName(const LevelUpDataInfo& offer) {
  switch (offer.Type) {
    case LevelUpDataInfoType::Character: return Name(offer.Character);
    case LevelUpDataInfoType::Skill: return Name(offer.Skill);
    case LevelUpDataInfoType::Gold: return offer.Gold.ToString();
  }
  return "";
}

void UIPopup_SkillSelect::Initialize() {
  Listen(Owner().Get<ClipPlayer>()->ended, [this] { SetEnableTouch(true); });
}

void UIPopup_SkillSelect::OnEnter() {
  SetData();
  SetRetryButton();
  PlayAnimation();
}

void UIPopup_SkillSelect::PlayAnimation() {
  SetEnableTouch(false);
  Owner().Get<ClipPlayer>()->Play();
}

void UIPopup_SkillSelect::SetData() {
  // The battle can begin with several choices. Then the text shows how many of them are done.
  const InGameExpController& exp = *InGameStage::Instance()->Exp;
  const std::string text = Translate("Desc_SkillSelect");
  Sub->SetText(exp.startLv > 1 && exp.CurLv <= exp.startLv ? FormatText("{0} {1}/{2}", text, exp.CurLv, exp.startLv)
                                                           : text);
  const std::vector<::LevelUpDataInfo>& offers = exp.GetOffers();
  for (size_t i = 0; i < items.size(); ++i) {
    items[i].Owner().Parent()->SetActive(i < offers.size());
    if (i < offers.size()) items[i].SetItem(offers[i]);
  }
}

void UIPopup_SkillSelect::OnClick_Select(int card) {
  if (!areCardsEnabled_) return;
  chosenIndex_ = card;
  const LevelUpDataInfo& offer = items[size_t(card)].LevelUpDataInfo;
  LogManager::DebugLog("LevelUp Select : " + Name(offer.Type) + "_" + GetLogName(offer));
  isHeroChosen_ = offer.Type == LevelUpDataInfoType::Character;
  // The copy flies in front of the next choice, which can open at once.
  Object& layer = UIPopupManager::Instance()->GetPopupTransform(PopupOrder::PriorityHigh);
  flyingCard_ = AnimateCopy(items[size_t(card)].Owner(), layer, "battle/choice#Taken");
  Close();
}

// Hides the other cards at once, so that only the dark background fades out.
void UIPopup_SkillSelect::OnExit() {
  if (flyingCard_) go_Choice->SetActive(false);
}

void UIPopup_SkillSelect::Destroy() {
  if (!InGameStage::IsInstance()) return;
  InGameStage::Instance()->Exp->ChooseOffer(chosenIndex_);
  if (flyingCard_) FlyCardToTarget();
}

// The flight is only an animation: the hero is on the board already, and the battle continues.
void UIPopup_SkillSelect::FlyCardToTarget() {
  const InGameStage& stage = *InGameStage::Instance();
  const InGameSlot* newestSlot = nullptr;
  for (const InGameSlot* slot : stage.Board->GetSlots())
    if (!slot->IsBlank() && (!newestSlot || slot->arrivalNumber > newestSlot->arrivalNumber)) newestSlot = slot;
  // Skills and gold fly to the middle of the board, because they are for all heroes.
  const Vec2 target = isHeroChosen_ && newestSlot ? newestSlot->GetPosition() + Vec2{0, 0.7f} : Vec2{0, -7.6f};
  flyingCard_->Add<TweenPosition_Local>([&](TweenPosition_Local& tween) {
    tween.endPosition = Canvas::FromScreen(stage.Camera->stageCamera->WorldToScreen(target)) -
                        Box::Find(*flyingCard_)->CanvasArea().Center();
    tween.onPlayStart = tween.unTimeScale = true;
    tween.onPlayStartDelay = 0.06f;
    tween.onPlayTime = 0.14f;
    tween.onPlayAnimation = *Curve::FindByName("easeIn");
  });
}

// ---- rerolls: first the free ones, then one for each advert ----

void UIPopup_SkillSelect::SetRetryButton() {
  const InGameStage& stage = *InGameStage::Instance();
  const bool isFree = stage.Skill->AbilityRetryCount > 0;
  go_RetryButton->SetActive(stage.Exp->CurLv >= GameConfigManager::Instance()->SkillSelectRerollLevel &&
                            stage.Skill->RetryCount() > 0);
  if (stage.Skill->RetryCount() <= 0) return;
  go_RetryButtonAds->SetActive(!isFree);
  const char* key = isFree ? "Desc_SkillSelect_RerollCount_Relic" : "Desc_SkillSelect_RerollCount";
  txt_RetryCount->SetText(
      FormatText(Translate(key), isFree ? stage.Skill->AbilityRetryCount : stage.Skill->AdsRetryCount));
}

void UIPopup_SkillSelect::OnClick_Retry() {
  const InGameSkillController& skill = *InGameStage::Instance()->Skill;
  if (skill.AbilityRetryCount > 0)
    Reroll();
  else if (skill.AdsRetryCount > 0)
    AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
      if (UIPopup_SkillSelect* popup = Instance(); popup && isWatched) popup->Reroll();
    });
  SetRetryButton();
}

void UIPopup_SkillSelect::Reroll() {
  if (!InGameStage::Instance()->Exp->RerollOffers()) return;
  SetData();
  Analytics::LogDesignEvent("Ads:RV:RerollSkill");
  go_RetryButton->SetActive(false);
  PlayAnimation();
}
