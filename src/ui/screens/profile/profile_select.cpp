#include "ui/screens/profile/profile_select.h"

#include <algorithm>

#include "foundation/values/lists.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/hooks.h"
#include "playerdata/saving/player_signals.h"
#include "tables/character.h"
#include "tables/profile.h"
#include "ui/kit/amounts/bubbles.h"
#include "ui/kit/amounts/currency_cell.h"
#include "ui/kit/cards/tier_skin.h"

COMPONENT(UIPopup_ProfileSelect_Page)
COMPONENT(UIPopup_ProfileSelect_Item)
POPUP(UIPopup_ProfileSelect)

namespace {
using Player = UserDataManager;

bool IsHeroPicture(const std::string& pictureID) { return pictureID.starts_with("Hero"); }
CharacterType GetHeroOfPicture(const std::string& pictureID) {
  constexpr std::string_view prefix = "Hero_";  // the id of the hero follows, for example "Hero_10001"
  return CharacterType(std::atoi(pictureID.c_str() + std::min(pictureID.size(), prefix.size())));
}

std::vector<std::string> GetOwnedPictures() {
  std::vector<std::string> pictureIds = Table_Profile::Instance()->GetProfileIdList();
  std::erase_if(pictureIds, [](const std::string& pictureId) {
    if (!IsHeroPicture(pictureId)) return false;
    const CharacterType hero = GetHeroOfPicture(pictureId);
    const bool isKnown = Table_Character::Instance()->GetCharacterData(hero);
    return !isKnown || Player::UserHeroData.GetHeroCardLevel(hero) < 1;
  });
  return pictureIds;
}

std::vector<std::string> SortDescending(std::vector<std::string> ids) {
  std::ranges::sort(ids, std::greater());
  return ids;
}

// Functions that read and change one part of the player's profile, such as his picture.
struct PartFunctions {
  std::vector<std::string> (*getOwned)();
  const std::string& (*getEquipped)();
  void (*equip)(const std::string& id);
  std::vector<std::string> UserProfileData::*newItems;
  void (UserProfileData::*setSeen)();
};
const PartFunctions& GetPartFunctions(ProfilePart part) {
  static const EnumArray<ProfilePart, PartFunctions> functionsByPart(
      {{GetOwnedPictures, Player::ProfileImageID, Player::SetProfileImageID, &UserProfileData::NewProfileAvatarList,
        &UserProfileData::ClearNewProfileAvatar},
       {[] { return SortDescending(Player::UserProfileData.ProfileFrameList); }, Player::ProfileFrameID,
        Player::SetProfileFrameID, &UserProfileData::NewProfileFrameList, &UserProfileData::ClearNewProfileFrame},
       {[] { return SortDescending(Player::UserProfileData.ProfileNameList); }, Player::ProfileNameID,
        Player::SetProfileNameID, &UserProfileData::NewProfileNameList, &UserProfileData::ClearNewProfileName}});
  return functionsByPart[part];
}
const std::vector<std::string>& GetNewItems(ProfilePart part) {
  return Player::UserProfileData.*GetPartFunctions(part).newItems;
}
}  // namespace

// ---- one tab ----

void UIPopup_ProfileSelect_Page::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  selectedId_ = GetPartFunctions(part).getEquipped();
  ShowOwned();
}

void UIPopup_ProfileSelect_Page::ShowOwned() {
  ownedIds_ = GetPartFunctions(part).getOwned();
  if (!Contains(ownedIds_, selectedId_)) selectedId_ = GetPartFunctions(part).getEquipped();
  Choices->Show(int(ownedIds_.size()), [this](Object& cell, int index) { Show(cell, ownedIds_[size_t(index)]); });
}

void UIPopup_ProfileSelect_Page::SetPage(int chosenPageNo) {
  const bool isChosen = chosenPageNo == PageNo, wasChosen = Owner().IsActive();
  if (wasChosen && !isChosen) RemoveNewBadges();
  UIPageController_Item::SetPage(chosenPageNo);
  if (isChosen) Choices->Refresh();
}

void UIPopup_ProfileSelect_Page::OnExit() {
  if (Owner().IsActive()) RemoveNewBadges();
}

// Updates the badge of the tab. Also updates the list of items if it has changed.
void UIPopup_ProfileSelect_Page::SetNoti() {
  const bool hasListChanged = ownedIds_ != GetPartFunctions(part).getOwned();
  if (hasListChanged) ShowOwned();
  const bool hasNewItems = !GetNewItems(part).empty();
  UIPageController_Item::SetNoti(hasNewItems);
}

void UIPopup_ProfileSelect_Page::RemoveNewBadges() {
  const auto setSeen = GetPartFunctions(part).setSeen;
  if (!GetNewItems(part).empty()) (Player::UserProfileData.*setSeen)();
}

void UIPopup_ProfileSelect_Page::Show(Object& cell, const std::string& id) {
  const bool isSelected = id == selectedId_, isNew = Contains(GetNewItems(part), id);
  const auto onSelect = [this, id] { Select(id); };
  cell.Get<UIPopup_ProfileSelect_Item>()->Show(part, id, isSelected, isNew, onSelect);
}

void UIPopup_ProfileSelect_Page::Select(const std::string& id) {
  selectedId_ = id;
  Choices->Refresh();
  selectionChanged.Emit();
}

bool UIPopup_ProfileSelect_Page::IsChange() const { return selectedId_ != GetPartFunctions(part).getEquipped(); }

void UIPopup_ProfileSelect_Page::Apply() const { GetPartFunctions(part).equip(selectedId_); }

// ---- one item of a tab ----

void UIPopup_ProfileSelect_Item::Show(ProfilePart part, const std::string& id, bool isSelected, bool isNew,
                                      std::function<void()> onSelect) {
  id_ = id;
  onSelect_ = std::move(onSelect);
  if (part == ProfilePart::Name) {
    txt_Text->SetText(Player::Name());
    SpriteManager::GetNameEffect(id, *txt_Text);
  } else if (part == ProfilePart::Frame) {
    Face->Show(Player::ProfileImageID(), id);
  } else {
    constexpr const char* noFrame = "";
    Face->Show(id, noFrame);
    const CharacterData* hero =
        IsHeroPicture(id) ? Table_Character::Instance()->GetCharacterData(GetHeroOfPicture(id)) : nullptr;
    ApplyTierSkins(Owner(), hero ? hero->Tier : Tier::Normal);
  }
  for (Object* selectionMark : go_Select) selectionMark->SetActive(isSelected);
  go_NewNoti->SetActive(isNew);
}

void UIPopup_ProfileSelect_Item::OnClick_Info() {
  const Table_Profile& table = *Table_Profile::Instance();
  const TableProfileDecorateData* frame = table.GetTableProfileFrameData(id_);
  const TableProfileDecorateData* frameOrName = frame ? frame : table.GetTableProfileNameData(id_);
  constexpr const char* noTitle = "";
  UIPopup_CurrencyBubbleDesc::Open(&Owner(), go_Info->WorldPosition(), noTitle, GetUnlockText(frameOrName));
}

// ---- the popup ----

void UIPopup_ProfileSelect::Initialize() {
  Pages->Initialize();
  for (UIPopup_ProfileSelect_Page* page : Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(true))
    Listen(page->selectionChanged, [this] { RefreshButton(); });
  Listen(PlayerDataChanged(PlayerTopic::ProfileNoti), [this] {
    Pages->RefreshNoti();
    RefreshButton();
  });
}

void UIPopup_ProfileSelect::OnEnter() {
  Pages->RefreshNoti();
  Pages->SetPage(0);
  RefreshButton();
}

void UIPopup_ProfileSelect::OnExit() { Pages->OnExit(); }

bool UIPopup_ProfileSelect::IsChange() const {
  return std::ranges::any_of(Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(true),
                             [](const UIPopup_ProfileSelect_Page* page) { return page->IsChange(); });
}

void UIPopup_ProfileSelect::RefreshButton() {
  go_Button_Active->SetActive(IsChange());
  go_Button_Deactive->SetActive(!IsChange());
}

void UIPopup_ProfileSelect::OnClick_Change() {
  if (IsChange()) {
    for (const UIPopup_ProfileSelect_Page* page : Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(true))
      page->Apply();
    Hooks::Get().RequestUpdateUserInfo();
  }
  Close();
}
