#include "ui/screens/relics/relic_evolution.h"

#include "engine/view/clip.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/saving/player_changes.h"
#include "ui/kit/cards/tier_look.h"
#include "ui/screens/relics/relic_evolution_result.h"
#include "ui/screens/relics/relic_upgrade.h"

POPUP(UIPopup_RelicInfo_Evolve)

namespace {
const UserRelicInfo* Relic(int key) { return UserDataManager::UserRelicData.GetUserRelicInfo(key); }
// The burners from the left: a place, the relic itself, the other place.
constexpr size_t own = 1;
size_t BurnerOf(int place) { return place == 0 ? 0 : 2; }
}  // namespace

void UIPopup_RelicInfo_Evolve::Initialize() {
  Listen(Changed(PlayerTopic::Relics), [this] { RefreshAll(); });
}

void UIPopup_RelicInfo_Evolve::OnEnter(int relicKey) {
  RelicKey = relicKey;
  evolution_ = RelicEvolution(relicKey);
  gauge->Initialize(0, 1);
  RefreshAll();
}

void UIPopup_RelicInfo_Evolve::RefreshAll() {
  const UserRelicInfo* relic = Relic(RelicKey);
  const TableRelicItemData* next = relic ? RelicRow(*relic).GetNextTierData() : nullptr;
  if (!next) return Close();  // it has come as far as it can
  evolution_.Check();
  SetTier(Owner(), relic->Tier);
  txt_Title->SetText(next->Name());
  item_Target->Initialize(next->ID, true, {});
  ShowRelicAbility(*Ability, *next, AbilityState::New);
  item_Selected[own].Initialize(RelicKey, false, {.ActiveLevel = true, .ActiveLevelUp = true, .ActiveGauge = true});
  shown_ = evolution_.Ingredients();
  materials->Show(int(shown_.size()), [this](Object& row, int index) {
    const int key = shown_[size_t(index)];
    row.Get<UIPopup_RelicInfo_Ingredient_Item>()->Show(key, evolution_.IsSelectItem(key),
                                                       evolution_.IsDim(Relic(key)->Tier),
                                                       [this, key](UIItem_Slot& cell) { Choose(key, cell.Owner()); });
  });
  SetSelectedItem();
  RefreshEvolveInfo();
}

void UIPopup_RelicInfo_Evolve::RefreshChoice() {
  SetSelectedItem();
  RefreshEvolveInfo();
  materials->Refresh();
}

void UIPopup_RelicInfo_Evolve::SetSelectedItem() {
  for (int place = 0; place < RelicEvolution::SlotCount; ++place) {
    const std::optional<UserRelicInfo> relic = evolution_.At(place);
    const size_t burner = BurnerOf(place);
    ShowRelic(item_Selected[burner], relic ? &*relic : nullptr,
              relic ? [this, place](UIItem_Slot&) { OnClick_Unselect(place); } : UIItem_Slot::Callback());
    go_Flames[burner].SetActive(relic.has_value());
  }
}

void UIPopup_RelicInfo_Evolve::RefreshEvolveInfo() {
  const UserRelicInfo &relic = *Relic(RelicKey), next = evolution_.Next();
  const TableRelicItemData& row = RelicRow(relic);
  txt_NextLevel->SetText(FormatText("{0}/{1}", next.Lv, Table_Relic::Instance()->GetRelicMaxLevel(next.Tier)));
  gauge->SetTarget(RelicProgress(next).share, true);
  txt_Common->SetText(row.DefaultAbilityTitle());
  Value->Show(RelicValue(row, relic.Lv), RelicValue(RelicRow(next), next.Lv));
  const bool isReady = evolution_.GetEnableEvolve();
  go_Ready->SetActive(isReady);
  go_EvolveGuideText->Owner().SetActive(!isReady);
  go_EvolveGuideText->SetKey(relic.Tier == Tier::Normal ? "Desc_RelicEvolve_Normal" : "Desc_RelicEvolve");
  go_EvolveButton->SetActive(isReady);
}

// What fills a place hops there from where it was tapped.
void UIPopup_RelicInfo_Evolve::Choose(int key, const Object& cell) {
  const bool wasFull[] = {evolution_.At(0).has_value(), evolution_.At(1).has_value()};
  const Vec2 from = cell.WorldPosition();
  evolution_.SelectEvolveItem(key);
  RefreshChoice();
  for (int place = 0; place < RelicEvolution::SlotCount; ++place) {
    if (wasFull[place] || !evolution_.At(place)) continue;
    TweenPosition_Local& hop = Hops[size_t(place)];
    hop.Stop();
    hop.Owner().SetPosition({});
    hop.SetPosition(from - hop.Owner().WorldPosition(), {});
    hop.Play();
    item_Selected[BurnerOf(place)].Owner().Get<ClipPlayer>()->Play();
  }
}

void UIPopup_RelicInfo_Evolve::OnClick_Unselect(int place) {
  if (evolution_.IsMade(place))
    evolution_.Clear(place);
  else
    evolution_.SelectEvolveItem(evolution_.At(place)->Key);
  RefreshChoice();
}

void UIPopup_RelicInfo_Evolve::OnClick_Evolve() {
  const int key = RelicKey;  // a legend closes this popup
  std::vector<UserRelicInfo> used = evolution_.Evolve();
  if (!used.empty()) UIPopup_Relicinfo_Evolve_Result::Open(key, std::move(used));
}
