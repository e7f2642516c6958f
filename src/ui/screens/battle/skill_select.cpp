/*
 * Offers rewards at a level-up and carries out the choice. SetData fills the cards from the
 * experience controller, and PlayAnimation locks them until the popup's clip ends. A tap stores
 * the index, makes the copy of the card that will fly, and closes the popup; Destroy then applies
 * the choice and sends the copy to its place on the board. A reroll keeps the popup open and goes
 * through SetData and PlayAnimation again, so the new cards are locked in the same way.
 */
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
  // The base fills the tile first. The lines below read its results, such as the text of descText
  // and the state of starImage_Ult, and then overrule parts of it.
  UIBattleReward::SetItem(info);
  const bool isHero = info.Type == LevelUpDataInfoType::Character;
  const bool isGold = info.Type == LevelUpDataInfoType::Gold;
  nameText->Owner().SetActive(isHero);
  descText->Owner().SetActive(!isHero);
  heroFigure->Owner().SetActive(isHero);
  iconImage->Owner().SetActive(!isHero);
  go_Gold->SetActive(isGold);
  go_Recommend->SetActive(info.Recommend);
  Units->SetActive(isHero);
  go_Third->SetActive(false);
  if (isGold) {
    // Has to copy the amount before the next line replaces it in descText.
    txt_Gold->SetText(descText->text);
    descText->SetTranslationKey("Desc_InGameGold");
  } else if (isHero) {
    if (info.Level > 1) SetBackground("ult");
    nameText->SetText(descText->text);
    heroFigure->SetArt(SpriteManager::GetCharacterSprite(info.Character, info.Level));
    ShowBoard(info.Character, info.Level);
  } else if (info.Skill == PassiveSkillType::Passive_HPRecovery) {  // this skill has no levels
    SetBackground("skill");
    starImage_Ult->SetActive(false);
    ShowStars(noStarRow);
  } else if (!starImage_Ult->IsActive()) {
    // Counts what the player has now: an offer of level 3 lights two stars, where the base lit
    // three.
    const int presentLevel = info.Level - 1;
    ShowStars(presentLevel);
  }
}

// Shows the copies of this hero that are already on the board, and a place for the new copy. Three equal copies merge
// into a stronger hero. If the new copy is the third, the place shows the stronger hero.
void UIPopup_SkillSelect_Item::ShowBoard(CharacterType hero, int mergeStep) {
  const InGameCharacterController& board = *InGameStage::Instance()->Board;
  size_t heroCount = 0;
  for (int mergeStepOnBoard = maxStep; mergeStepOnBoard > 0; --mergeStepOnBoard)
    for (int i = board.GetCharacterCount(hero, mergeStepOnBoard); i > 0 && heroCount < img_SummonUnits.size();
         --i, ++heroCount)
      img_SummonUnits[heroCount].SetArt(SpriteManager::GetCharacterSprite(hero, mergeStepOnBoard));
  constexpr float availableWidth = 236, maxWidth = 92;
  // The 1 stands for the place of the new copy. One copy would allow 236 / 2 = 118, cut to 92;
  // three copies give 59.
  const float width = std::min(maxWidth, availableWidth / float(heroCount + 1));
  for (size_t i = 0; i < go_SummonUnits.size(); ++i) {
    go_SummonUnits[i].Owner().SetActive(i < heroCount);
    go_SummonUnits[i].SetSize({width, go_SummonUnits[i].size.y});
  }
  go_Next->SetSize({width, go_Next->size.y});
  constexpr int heroesPerMerge = InGameCharacterController::heroesPerMerge;
  // With three per merge, 2 copies on the board leave a remainder of 2, and the new one completes
  // the merge; with 1 copy it doesn't.
  const bool completesMerge = board.GetCharacterCount(hero, mergeStep) % heroesPerMerge == heroesPerMerge - 1;
  img_Merged->Owner().SetActive(completesMerge);
  if (completesMerge) img_Merged->SetArt(SpriteManager::GetCharacterSprite(hero, mergeStep + 1));
  constexpr float minTextScale = 0.7f;
  go_PlusOne->SetActive(!completesMerge);
  // At a width of 59 the ratio is about 0.64, so the scale stays at 0.7.
  go_PlusOne->SetScale(std::max(minTextScale, width / maxWidth));
  // Reads the state of go_Recommend, so SetItem sets that mark before it calls ShowBoard. The two
  // marks are not shown together.
  go_Third->SetActive(completesMerge && !go_Recommend->IsActive());
}

// ---- the choice ----

static std::string GetOfferLogName(const LevelUpDataInfo& offer) {
  switch (offer.Type) {
    case LevelUpDataInfoType::Character: return Name(offer.Character);
    case LevelUpDataInfoType::Skill: return Name(offer.Skill);
    case LevelUpDataInfoType::Gold: return offer.Gold.ToString();
  }
  return "";
}

void UIPopup_SkillSelect::Initialize() {
  // Unlocks the cards after each PlayAnimation, the one after a reroll included.
  Listen(Owner().Get<ClipPlayer>()->ended, [this] { SetEnableTouch(true); });
}

void UIPopup_SkillSelect::SetEnableTouch(bool enable) {
  areCardsEnabled_ = enable;
  // A finger that went down during the animation was meant for the battlefield. It may even have touched a flying card.
  if (enable)
    for (const UIPopup_SkillSelect_Item* card : items) card->Owner().Get<Button>()->RestartTapDelay();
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
  const InGameExpController& expController = *InGameStage::Instance()->Exp;
  std::string text = Translate("Desc_SkillSelect");
  // If a battle begins above level 1, the player makes one choice per level at the start. The text counts these
  // choices, such as "2/5".
  const int choiceNo = expController.CurLv, choicesAtStart = expController.levelAfterStartingChoices;
  const bool hasSeveralChoices = choicesAtStart > 1 && choiceNo <= choicesAtStart;
  if (hasSeveralChoices) text = FormatText("{0} {1}/{2}", text, choiceNo, choicesAtStart);
  subtitle->SetText(text);
  const std::vector<::LevelUpDataInfo>& offers = expController.GetOffers();
  for (size_t i = 0; i < items.size(); ++i) {
    items[i].Owner().Parent()->SetActive(i < offers.size());
    if (i < offers.size()) items[i].SetItem(offers[i]);
  }
}

void UIPopup_SkillSelect::OnClick_Select(int cardIndex) {
  if (!areCardsEnabled_) return;
  // The index fits the offers because SetData fills the cards in the same order. ChooseOffer
  // receives it in Destroy.
  chosenIndex_ = cardIndex;
  const UIPopup_SkillSelect_Item& card = items[size_t(cardIndex)];
  const LevelUpDataInfo& offer = card.LevelUpDataInfo;
  LogManager::DebugLog("LevelUp Select : " + Name(offer.Type) + "_" + GetOfferLogName(offer));
  isHeroChosen_ = offer.Type == LevelUpDataInfoType::Character;
  // A copy of the card flies to the board. The copy is drawn in front of the popup that opens next.
  Object& frontLayer = UIPopupManager::Instance()->GetPopupTransform(PopupOrder::PriorityHigh);
  // Must come before Close: OnExit and Destroy use flyingCard_ to tell that a choice was made.
  flyingCard_ = PlayClipOnCopy(card.Owner(), frontLayer, "battle/choice#Taken");
  Close();
}

// Hides the cards at once after a choice, so that only the dark background fades out.
void UIPopup_SkillSelect::OnExit() {
  const bool hasChosen = bool(flyingCard_);
  if (hasChosen) go_Choice->SetActive(false);
}

void UIPopup_SkillSelect::Destroy() {
  if (!InGameStage::IsInstance()) return;
  // Comes before the flight, which looks for the hero placed last. In the other order the card
  // would head for an older hero.
  InGameStage::Instance()->Exp->ChooseOffer(chosenIndex_);
  if (flyingCard_) FlyCardToBoard();
}

void UIPopup_SkillSelect::FlyCardToBoard() {
  const InGameStage& stage = *InGameStage::Instance();
  const InGameSlot* newestSlot = nullptr;
  for (const InGameSlot* slot : stage.Board->GetSlots())
    if (!slot->IsBlank() && (!newestSlot || slot->placementOrder > newestSlot->placementOrder)) newestSlot = slot;
  constexpr Vec2 boardCenter{0, -7.6f}, fromFeetToBody{0, 0.7f};
  // Gold, skills and an empty board send the card to the middle of the board.
  const bool fliesToHero = isHeroChosen_ && newestSlot;
  const Vec2 target = fliesToHero ? newestSlot->GetPosition() + fromFeetToBody : boardCenter;
  flyingCard_->Add<TweenPosition_Local>([&](TweenPosition_Local& tween) {
    // The end position is the way from the card's centre to the target: from (20, 50) to (100,
    // -300) it is (80, -350).
    tween.endPosition = Canvas::FromScreen(stage.Camera->stageCamera->WorldToScreen(target)) -
                        Box::Find(*flyingCard_)->CanvasArea().Center();
    tween.playsOnStart = tween.usesRealTime = true;
    tween.startDelay = 0.06f;
    tween.secondsPerRun = 0.14f;
    tween.easingCurve = *Curve::FindByName("easeIn");
  });
}

// ---- retries: the player first uses his free retries; after that, each retry costs an advert ----

void UIPopup_SkillSelect::SetRetryButton() {
  const InGameStage& stage = *InGameStage::Instance();
  const bool isUnlocked = stage.Exp->CurLv >= GameConfigManager::Instance()->SkillSelectRerollLevel;
  const bool hasRetries = stage.Skill->RetryCount() > 0;
  go_RetryButton->SetActive(isUnlocked && hasRetries);
  if (!hasRetries) return;
  // Free retries go first: with 2 free and 1 by advert, the button shows 2 and no advert mark.
  // When the free ones are used up, it shows 1 with the mark.
  const bool isFree = stage.Skill->AbilityRetryCount > 0;
  go_RetryButtonAds->SetActive(!isFree);
  const char* textKey = isFree ? "Desc_SkillSelect_RerollCount_Relic" : "Desc_SkillSelect_RerollCount";
  const int retriesLeft = isFree ? stage.Skill->AbilityRetryCount : stage.Skill->AdsRetryCount;
  txt_RetryCount->SetText(FormatText(Translate(textKey), retriesLeft));
}

void UIPopup_SkillSelect::OnClick_Retry() {
  const InGameSkillController& skill = *InGameStage::Instance()->Skill;
  const bool hasFreeRetry = skill.AbilityRetryCount > 0, hasAdvertRetry = skill.AdsRetryCount > 0;
  if (hasFreeRetry)
    RerollAndShowOffers();
  else if (hasAdvertRetry)
    AdsManager::Instance()->ShowRewardVideo([](bool isWatched) {
      // The popup may be gone when the advert ends, so it is looked up again instead of being
      // captured. If isWatched is false, the cards stay the same.
      if (UIPopup_SkillSelect* popup = Instance(); popup && isWatched) popup->RerollAndShowOffers();
    });
  // After a free reroll this brings back the button that RerollAndShowOffers has hidden, if a
  // retry is left.
  SetRetryButton();
}

void UIPopup_SkillSelect::RerollAndShowOffers() {
  const bool hasNewOffers = InGameStage::Instance()->Exp->RerollOffers();
  // Without new offers the old cards stay in place, with no new animation to lock them.
  if (!hasNewOffers) return;
  SetData();
  Analytics::LogDesignEvent("Ads:RV:RerollSkill");
  go_RetryButton->SetActive(false);
  PlayAnimation();
}
