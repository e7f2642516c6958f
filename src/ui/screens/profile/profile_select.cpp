/*
 * Lets the player try out a picture, a frame and a name style, and changes his profile only when
 * he confirms. Each tab keeps its own selected id and signals a new selection to the popup, which
 * then updates its confirm button. What differs between the tabs is held in one table of
 * functions, so the page code is the same for all three. New items are marked by lists in the
 * player's data, which a tab clears when the player leaves it or closes the popup on it.
 */
#include "ui/screens/profile/profile_select.h"

#include <algorithm>

#include "foundation/values/lists.h"
#include "media/sprite_manager.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/profile_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/game_callbacks.h"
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
  // The minimum keeps the pointer inside the text if the id is shorter than the prefix. For "Hero"
  // it points to the end, and atoi returns 0.
  return CharacterType(std::atoi(pictureID.c_str() + std::min(pictureID.size(), prefix.size())));
}

// Starts from all pictures in the table and removes those of heroes that don't exist or whose card
// level is below 1. Pictures that don't belong to a hero always stay.
std::vector<std::string> GetOwnedPictureIds() {
  std::vector<std::string> pictureIds = Table_Profile::Instance()->GetProfileIdList();
  std::erase_if(pictureIds, [](const std::string& pictureId) {
    if (!IsHeroPicture(pictureId)) return false;
    const CharacterType hero = GetHeroOfPicture(pictureId);
    const bool heroExists = Table_Character::Instance()->GetCharacterData(hero);
    return !heroExists || Player::UserHeroData.GetHeroCardLevel(hero) < 1;
  });
  return pictureIds;
}

// Sorts a copy, so the player's saved list keeps its order. The ids are compared as text: "A_9"
// comes before "A_10" here.
std::vector<std::string> SortDescending(std::vector<std::string> ids) {
  std::ranges::sort(ids, std::greater());
  return ids;
}

// Functions that read and change one part of the player's profile, such as his picture.
struct ProfilePartFunctions {
  std::vector<std::string> (*getOwnedIds)();
  const std::string& (*getEquippedId)();
  void (*equip)(const std::string& itemId);
  // These two are pointers to members, so they have to be combined with the player's profile data
  // before use.
  std::vector<std::string> UserProfileData::*newIds;
  void (UserProfileData::*clearNewIds)();
};
const ProfilePartFunctions& GetProfilePartFunctions(ProfilePart profilePart) {
  // The entries must stand in the order of ProfilePart: picture, frame, name.
  static const EnumArray<ProfilePart, ProfilePartFunctions> functionsByPart(
      {{GetOwnedPictureIds, Player::ProfileImageID, Player::SetProfileImageID, &UserProfileData::NewProfileAvatarList,
        &UserProfileData::ClearNewProfileAvatar},
       {[] { return SortDescending(Player::UserProfileData.ProfileFrameList); }, Player::ProfileFrameID,
        Player::SetProfileFrameID, &UserProfileData::NewProfileFrameList, &UserProfileData::ClearNewProfileFrame},
       {[] { return SortDescending(Player::UserProfileData.ProfileNameList); }, Player::ProfileNameID,
        Player::SetProfileNameID, &UserProfileData::NewProfileNameList, &UserProfileData::ClearNewProfileName}});
  return functionsByPart[profilePart];
}
// Returns the player's own list, not a copy, so the result changes as soon as the list is cleared.
const std::vector<std::string>& GetNewItemIds(ProfilePart profilePart) {
  return Player::UserProfileData.*GetProfilePartFunctions(profilePart).newIds;
}
}  // namespace

// ---- one tab ----

void UIPopup_ProfileSelect_Page::Initialize(int pageNo, std::function<void(int)> onTabTapped) {
  UIPageController_Item::Initialize(pageNo, std::move(onTabTapped));
  // Must be set before the items are shown, because ShowOwnedItems checks the selection and the
  // cells mark it.
  selectedId_ = GetProfilePartFunctions(profilePart).getEquippedId();
  ShowOwnedItems();
}

void UIPopup_ProfileSelect_Page::ShowOwnedItems() {
  ownedIds_ = GetProfilePartFunctions(profilePart).getOwnedIds();
  // If the selected item is no longer owned, the selection falls back to the one in use.
  if (!Contains(ownedIds_, selectedId_)) selectedId_ = GetProfilePartFunctions(profilePart).getEquippedId();
  Choices->Show(int(ownedIds_.size()), [this](Object& cell, int index) { ShowItem(cell, ownedIds_[size_t(index)]); });
}

void UIPopup_ProfileSelect_Page::SetPage(int chosenPageNo) {
  // Whether this tab was open is read before the base class handles the change. Only the tab that
  // the player leaves loses its badges.
  const bool isChosen = chosenPageNo == PageNo, wasChosen = Owner().IsActive();
  if (wasChosen && !isChosen) RemoveNewBadges();
  UIPageController_Item::SetPage(chosenPageNo);
  if (isChosen) Choices->Refresh();
}

// Clears only the open tab. New items in the other tabs keep their badges for the next visit.
void UIPopup_ProfileSelect_Page::OnExit() {
  if (Owner().IsActive()) RemoveNewBadges();
}

// Updates the badge of the tab. If the player has gained or lost an item, also updates the list.
void UIPopup_ProfileSelect_Page::SetNoti() {
  // Compares the contents and the order of the two lists, so the cells are laid out again only
  // when something differs.
  const bool haveOwnedIdsChanged = ownedIds_ != GetProfilePartFunctions(profilePart).getOwnedIds();
  if (haveOwnedIdsChanged) ShowOwnedItems();
  const bool hasNewItems = !GetNewItemIds(profilePart).empty();
  UIPageController_Item::SetNoti(hasNewItems);
}

void UIPopup_ProfileSelect_Page::RemoveNewBadges() {
  const auto clearNewIds = GetProfilePartFunctions(profilePart).clearNewIds;
  if (!GetNewItemIds(profilePart).empty()) (Player::UserProfileData.*clearNewIds)();
}

void UIPopup_ProfileSelect_Page::ShowItem(Object& cell, const std::string& itemId) {
  const bool isSelected = itemId == selectedId_, isNew = Contains(GetNewItemIds(profilePart), itemId);
  // Copies the id, because the callback is kept in the cell and runs after this call has ended.
  const auto onSelect = [this, itemId] { SelectItem(itemId); };
  cell.Get<UIPopup_ProfileSelect_Item>()->Show(profilePart, itemId, isSelected, isNew, onSelect);
}

void UIPopup_ProfileSelect_Page::SelectItem(const std::string& itemId) {
  // The selection has to be stored first: the cells compare their ids with it, and the popup's
  // button reads it through IsChange when the signal arrives.
  selectedId_ = itemId;
  Choices->Refresh();
  selectionChanged.Emit();
}

bool UIPopup_ProfileSelect_Page::IsChange() const {
  return selectedId_ != GetProfilePartFunctions(profilePart).getEquippedId();
}

void UIPopup_ProfileSelect_Page::ApplySelection() const { GetProfilePartFunctions(profilePart).equip(selectedId_); }

// ---- one item of a tab ----

void UIPopup_ProfileSelect_Item::Show(ProfilePart profilePart, const std::string& itemId, bool isSelected, bool isNew,
                                      std::function<void()> onSelect) {
  itemId_ = itemId;
  onSelect_ = std::move(onSelect);
  // Each kind of item is previewed with the rest of the player's profile: a style on his own name,
  // and a frame around his current picture. A picture is shown without a frame.
  if (profilePart == ProfilePart::Name) {
    txt_PlayerName->SetText(Player::Name());
    SpriteManager::GetNameEffect(itemId, *txt_PlayerName);
  } else if (profilePart == ProfilePart::Frame) {
    Face->Show(Player::ProfileImageID(), itemId);
  } else {
    constexpr const char* noFrame = "";
    Face->Show(itemId, noFrame);
    // Pictures without a hero, or with a hero that the table doesn't know, get the look of the
    // normal tier.
    const CharacterData* hero =
        IsHeroPicture(itemId) ? Table_Character::Instance()->GetCharacterData(GetHeroOfPicture(itemId)) : nullptr;
    ApplyTierSkins(Owner(), hero ? hero->Tier : Tier::Normal);
  }
  for (Object* selectionMark : go_Select) selectionMark->SetActive(isSelected);
  go_NewNoti->SetActive(isNew);
}

void UIPopup_ProfileSelect_Item::OnClick_Info() {
  const Table_Profile& table = *Table_Profile::Instance();
  // The cell keeps only the id, not its tab, so the id is looked up among the frames first and
  // then among the name styles.
  const TableProfileDecorateData* frame = table.GetTableProfileFrameData(itemId_);
  const TableProfileDecorateData* cosmetic = frame ? frame : table.GetTableProfileNameData(itemId_);
  constexpr const char* noTitle = "";
  UIPopup_CurrencyBubbleDesc::Open(&Owner(), go_Info->WorldPosition(), noTitle, GetUnlockText(cosmetic));
}

// ---- the popup ----

void UIPopup_ProfileSelect::Initialize() {
  Pages->Initialize();
  // Hidden objects are included because the tabs that aren't open are inactive, and their
  // selections count too.
  for (UIPopup_ProfileSelect_Page* page : Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(includeHidden))
    Listen(page->selectionChanged, [this] { RefreshButton(); });
  Listen(PlayerDataChanged(PlayerTopic::ProfileBadges), [this] {
    // The tabs come first: updating them can reset a selection, which changes the state of the
    // button.
    Pages->RefreshNoti();
    RefreshButton();
  });
}

void UIPopup_ProfileSelect::OnEnter() {
  Pages->RefreshNoti();
  constexpr int firstPageNo = 0;
  Pages->SetPage(firstPageNo);
  RefreshButton();
}

void UIPopup_ProfileSelect::OnExit() { Pages->OnExit(); }

// One changed tab is enough, even if it isn't the one on the screen.
bool UIPopup_ProfileSelect::IsChange() const {
  return std::ranges::any_of(Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(includeHidden),
                             [](const UIPopup_ProfileSelect_Page* page) { return page->IsChange(); });
}

void UIPopup_ProfileSelect::RefreshButton() {
  go_Button_Active->SetActive(IsChange());
  go_Button_Deactive->SetActive(!IsChange());
}

void UIPopup_ProfileSelect::OnClick_Change() {
  if (IsChange()) {
    // Equips the selection of every tab. In an unchanged tab this is the item already in use. A
    // single request afterwards covers all the changes.
    for (const UIPopup_ProfileSelect_Page* page :
         Pages->Owner().GetAllInTree<UIPopup_ProfileSelect_Page>(includeHidden))
      page->ApplySelection();
    GameCallbacks::Get().RequestUpdateUserInfo();
  }
  Close();
}
