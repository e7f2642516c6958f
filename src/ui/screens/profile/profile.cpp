/*
 * Fills the popups for the player's own profile and for those of others. Both pass a profile
 * record to Show, which stores it in myProfile and fills the common widgets; the later steps read
 * the stored record, so Show must come first. The player's own popup also listens for changes to
 * his data and updates the parts concerned. The other popup has no such listeners and replaces
 * missing names, heroes and relics with defaults or blanks.
 */
#include "ui/screens/profile/profile.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/runtime/localize_manager.h"
#include "foundation/values/money.h"
#include "foundation/values/numbers.h"
#include "foundation/values/player_names.h"
#include "foundation/values/text_format.h"
#include "media/sprite_manager.h"
#include "net/norvane_service.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/player_profile.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/language.h"
#include "tables/progress.h"
#include "tables/relic.h"
#include "ui/screens/heroes/hero_info.h"
#include "ui/screens/profile/name_change.h"
#include "ui/screens/profile/profile_select.h"
#include "ui/screens/profile/support.h"
#include "ui/screens/relics/relic_info.h"

POPUP(UIPopup_Profile_Mine)
POPUP(UIPopup_Profile_Other)

void UIPopup_Profile_Base::Show(UserProfile profile) {
  myProfile = std::move(profile);
  // Without a cleared stage there is no progress to show, so the text is "-". Chapter 2 with stage
  // 5 gives "2-5".
  const bool hasClearedStage = myProfile.stageNo > 0;
  txt_ChapterNum->SetText(hasClearedStage ? FormatText("{0}-{1}", myProfile.chapter, myProfile.stageNo) : "-");
  // A level above the table's maximum is shown as the maximum.
  txt_Level->SetText(FormatText("Lv. {0}", std::min(myProfile.level, Table_Level::Instance()->MaximumLevel)));
  Face->Show(myProfile.picture, myProfile.frame);
}

void UIPopup_Profile_Base::ShowName(const std::string& name, const std::string& effect) {
  txt_Name->SetText(name);
  SpriteManager::GetNameEffect(effect, *txt_Name);
}

void UIPopup_Profile_Base::ShowBestRiftResults(int bestLevel, const BigInteger& bestPoints, int bestRank) {
  using Function::MoneyFormatter::GetMoneyString;
  // A level or rank of 0 means that there is no result yet. It gives "-", while 1 gives "1".
  const auto formatPositiveOrDash = [](int number) { return number < 1 ? "-" : std::to_string(number); };
  txt_RiftLevel->SetText(formatPositiveOrDash(bestLevel));
  txt_RiftPoint->SetText(bestPoints > 0 ? GetMoneyString(bestPoints, CurrencyType::RiftPoint) : "-");
  txt_RiftRank->SetText(formatPositiveOrDash(bestRank));
}

// ---- the player's own profile ----

void UIPopup_Profile_Mine::Initialize() {
  // A new level rebuilds the whole popup from a fresh profile record. The other signals update
  // only their own widgets.
  Listen(PlayerDataChanged(PlayerTopic::Level), [this] { OnEnter(); });
  Listen(PlayerDataChanged(PlayerTopic::Exp), [this] { RefreshExp(); });
  Listen(PlayerDataChanged(PlayerTopic::Name), [this] { RefreshName(); });
  Listen(PlayerDataChanged(PlayerTopic::ProfileImage), [this] { RefreshImage(); });
  Listen(PlayerDataChanged(PlayerTopic::ProfileBadges), [this] { RefreshNoti(); });
}

void UIPopup_Profile_Mine::OnEnter() {
  // Fills myProfile, which the chapter name and the rift results below read.
  Show(GetPlayerProfile());
  RefreshExp();
  RefreshName();
  RefreshNoti();
  txt_UserID->SetText(NorvaneService::GetPlayerId());
  // The key has at least two digits for the chapter: chapter 3 gives "ChapterName_Normal_03".
  txt_ChapterName->SetText(Translate(fmt::format("ChapterName_Normal_{:02}", myProfile.chapter)));
  ShowBestRiftResults(myProfile.riftLvMax, myProfile.riftScoreMax, myProfile.riftRankMax);
}

void UIPopup_Profile_Mine::RefreshExp() {
  const ExpProgress playerExp = ExpProgress::GetPlayerExpProgress();
  img_Gauge->fillRatio = playerExp.ratio;
  txt_Exp->SetText(playerExp.text);
}

void UIPopup_Profile_Mine::RefreshImage() {
  // Takes the ids from the current player data, because myProfile still holds the record from the
  // last time that OnEnter ran.
  Face->Show(UserDataManager::ProfileImageID(), UserDataManager::ProfileFrameID());
}

void UIPopup_Profile_Mine::RefreshName() { ShowName(UserDataManager::Name(), UserDataManager::ProfileNameID()); }

void UIPopup_Profile_Mine::RefreshNoti() {
  const UserProfileData& profile = UserDataManager::UserProfileData;
  // The flag is false as long as the free change is available, hence the negation.
  const bool isNameChangeFree = !UserDataManager::FreeChangeName();
  go_NameChangeNoti->SetActive(isNameChangeFree);
  // One badge stands for all three tabs of the selection popup, so a new picture, frame or name
  // style is enough to show it.
  go_ProfileChangeNoti->SetActive(!profile.NewProfileAvatarList.empty() || !profile.NewProfileFrameList.empty() ||
                                  !profile.NewProfileNameList.empty());
}

void UIPopup_Profile_Mine::OnClick_EditName() { UIPopup_ProfileNameChange::Open(); }
void UIPopup_Profile_Mine::OnClick_ChangeProfile() { UIPopup_ProfileSelect::Open(); }
void UIPopup_Profile_Mine::OnClick_CopyID() { CopyText(NorvaneService::GetPlayerId()); }

// ---- the profiles of other players ----

void UIPopup_Profile_Other::OnEnter(std::optional<UserProfile> profile) {
  if (!profile) return Close();
  Show(std::move(*profile));
  // A profile without a name gets a random one. Any other name goes through the text filter before
  // it is shown.
  const std::string name = myProfile.name.empty() ? Function::GetRandomUserName()
                                                  : LocalizeManager::Instance()->GetFilterString(myProfile.name);
  ShowName(name, myProfile.nameEffect);
  txt_PartyPower->SetText(Function::FormatNumber(myProfile.partyScore));
  txt_TotalPower->SetText(Function::FormatNumber(myProfile.supportScore));
  ShowBestRiftResults(myProfile.riftLvMax, myProfile.riftScoreMax, myProfile.riftRankMax);
  SetOtherHero();
}

// The loops run over the widgets, not over the lists in the profile. Extra heroes or relics in the
// profile are ignored, and missing ones are replaced.
void UIPopup_Profile_Other::SetOtherHero() {
  const auto showHero = [](UIItem_Slot& slot) {
    // The cast isn't checked, so this callback may be given only to hero slots.
    const auto& hero = static_cast<UIItem_Slot_Hero&>(slot);
    UIPopup_HeroInfo_Default::Open(hero.CharacterType, hero.Level, hero.AwakeLevel, hero.InfusionLevel);
  };
  constexpr bool visible = true;
  for (size_t i = 0; i < item_Heroes.size(); ++i) {
    // Shows a default hero if the slot is empty, or if this version of the game doesn't know the hero.
    UserHero hero = i < myProfile.characters.size() ? myProfile.characters[i] : UserHero{};
    const bool heroExists = Table_Character::Instance()->GetCharacterData(CharacterType(hero.id));
    // The default depends on the slot: the third slot (i = 2) gets the id of the Knight plus 2, at
    // level 20. The hero table therefore needs consecutive ids from the Knight on, one for each
    // slot.
    if (!heroExists) hero = {.id = int(CharacterType::Knight) + int(i), .lv = 20};
    UIItem_Slot_Hero& slot = item_Heroes[i];
    slot.Initialize(CharacterType(hero.id), {.ActiveLevel = true, .ActiveAwake = true}, showHero);
    slot.Clear();
    slot.SetLevel(hero.lv);
    slot.SetAwake(visible);
    slot.SetAwake(hero.awakeLv);
    slot.SetInfusion(hero.infusionLv);
  }
  // Figure 0 shows the hero of slot 1, because slot 0 is skipped. There must be at least one more
  // hero slot than figures, and the loop above must have set up the slots, since the art follows
  // the heroes shown there, defaults included.
  for (size_t i = 0; i < Friends.size(); ++i)
    Friends[i].SetArt(SpriteManager::GetCharacterSprite(item_Heroes[i + 1].CharacterType));

  for (size_t i = 0; i < itemRelics.size(); ++i) {
    const UserRelic relic = i < myProfile.relics.size() ? myProfile.relics[i] : UserRelic{};
    // A missing relic and one that the table doesn't know are treated alike: the slot is hidden
    // and the blank at the same index appears. Each relic slot therefore needs its own blank.
    const bool hasRelic = Table_Relic::Instance()->GetRelicData(relic.id);
    UIItem_Slot_Relic& slot = itemRelics[i];
    slot.Owner().SetActive(hasRelic);
    go_BlankRelics[i].SetActive(!hasRelic);
    if (!hasRelic) continue;
    constexpr bool isTableData = true;
    slot.Initialize(relic.id, isTableData, {.ActiveLevel = true}, [](UIItem_Slot& tapped) {
      UIPopup_RelicInfo_Default::Open(static_cast<UIItem_Slot_Relic&>(tapped).RelicID, tapped.Level);
    });
    slot.SetLevel(relic.lv);
    slot.SetLevel(visible);
  }
}
