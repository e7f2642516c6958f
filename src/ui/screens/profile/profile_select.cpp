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
  // The number after "Hero_", such as 10001.
  return CharacterType(std::atoi(pictureID.c_str() + std::min(pictureID.size(), std::size_t(5))));
}

std::vector<std::string> GetOwnedPictures() {
  std::vector<std::string> ids = Table_Profile::Instance()->GetProfileIdList();
  std::erase_if(ids, [](const std::string& id) {
    return IsHeroPicture(id) && (!Table_Character::Instance()->GetCharacterData(GetHeroOfPicture(id)) ||
                                 Player::UserHeroData.GetHeroCardLevel(GetHeroOfPicture(id)) < 1);
  });
  return ids;
}

std::vector<std::string> SortDescending(std::vector<std::string> ids) {
  std::ranges::sort(ids, std::greater());
  return ids;
}

// The functions and lists with which a tab reads and changes its part of the player's profile.
struct PartAccess {
  std::vector<std::string> (*getOwned)();
  const std::string& (*getEquipped)();
  void (*equip)(const std::string& id);
  std::vector<std::string> UserProfileData::*newItems;
  void (UserProfileData::*setSeen)();
};
const PartAccess& GetPartAccess(ProfilePart part) {
  static const EnumArray<ProfilePart, PartAccess> parts(
      {{GetOwnedPictures, Player::ProfileImageID, Player::SetProfileImageID, &UserProfileData::NewProfileAvatarList,
        &UserProfileData::ClearNewProfileAvatar},
       {[] { return SortDescending(Player::UserProfileData.ProfileFrameList); }, Player::ProfileFrameID,
        Player::SetProfileFrameID, &UserProfileData::NewProfileFrameList, &UserProfileData::ClearNewProfileFrame},
       {[] { return SortDescending(Player::UserProfileData.ProfileNameList); }, Player::ProfileNameID,
        Player::SetProfileNameID, &UserProfileData::NewProfileNameList, &UserProfileData::ClearNewProfileName}});
  return parts[part];
}
}  // namespace

// ---- one tab ----

void UIPopup_ProfileSelect_Page::Initialize(int no, std::function<void(int)> callback) {
  UIPageController_Item::Initialize(no, std::move(callback));
  selected_ = GetPartAccess(part).getEquipped();
  ShowOwned();
}

void UIPopup_ProfileSelect_Page::ShowOwned() {
  ids_ = GetPartAccess(part).getOwned();
  if (!Contains(ids_, selected_)) selected_ = GetPartAccess(part).getEquipped();
  Choices->Show(int(ids_.size()), [this](Object& cell, int index) { Show(cell, ids_[size_t(index)]); });
}

void UIPopup_ProfileSelect_Page::SetPage(int page) {
  if (page != PageNo && Owner().IsActive()) SetSeen();
  UIPageController_Item::SetPage(page);
  if (page == PageNo) Choices->Refresh();
}

void UIPopup_ProfileSelect_Page::OnExit() {
  if (Owner().IsActive()) SetSeen();
}

// The player may get or lose items while the popup is open, for example when a pass ends.
void UIPopup_ProfileSelect_Page::SetNoti() {
  if (ids_ != GetPartAccess(part).getOwned()) ShowOwned();
  UIPageController_Item::SetNoti(!(Player::UserProfileData.*GetPartAccess(part).newItems).empty());
}

void UIPopup_ProfileSelect_Page::SetSeen() {
  if (!(Player::UserProfileData.*GetPartAccess(part).newItems).empty())
    (Player::UserProfileData.*GetPartAccess(part).setSeen)();
}

void UIPopup_ProfileSelect_Page::Show(Object& cell, const std::string& id) {
  cell.Get<UIPopup_ProfileSelect_Item>()->Show(part, id, id == selected_,
                                               Contains(Player::UserProfileData.*GetPartAccess(part).newItems, id),
                                               [this, id] { Select(id); });
}

void UIPopup_ProfileSelect_Page::Select(const std::string& id) {
  selected_ = id;
  Choices->Refresh();
  selectionChanged.Emit();
}

bool UIPopup_ProfileSelect_Page::IsChange() const { return selected_ != GetPartAccess(part).getEquipped(); }

void UIPopup_ProfileSelect_Page::Apply() const { GetPartAccess(part).equip(selected_); }

// ---- one item of a tab ----

void UIPopup_ProfileSelect_Item::Show(ProfilePart part, const std::string& id, bool isSelected, bool isNew,
                                      std::function<void()> select) {
  id_ = id;
  select_ = std::move(select);
  if (part == ProfilePart::Name) {
    txt_Text->SetText(Player::Name());
    SpriteManager::GetNameEffect(id, *txt_Text);
  } else if (part == ProfilePart::Frame) {
    Face->Show(Player::ProfileImageID(), id);
  } else {
    Face->Show(id, "");
    const CharacterData* hero =
        IsHeroPicture(id) ? Table_Character::Instance()->GetCharacterData(GetHeroOfPicture(id)) : nullptr;
    ApplyTierSkins(Owner(), hero ? hero->Tier : Tier::Normal);
  }
  for (Object* sign : go_Select) sign->SetActive(isSelected);
  go_NewNoti->SetActive(isNew);
}

void UIPopup_ProfileSelect_Item::OnClick_Info() {
  const Table_Profile& table = *Table_Profile::Instance();
  const TableProfileDecorateData* frame = table.GetTableProfileFrameData(id_);
  UIPopup_CurrencyBubbleDesc::Open(&Owner(), go_Info->WorldPosition(), "",
                                   GetUnlockText(frame ? frame : table.GetTableProfileNameData(id_)));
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
