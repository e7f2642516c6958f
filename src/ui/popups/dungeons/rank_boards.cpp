#include "ui/popups/dungeons/rank_boards.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "foundation/values/text_format.h"
#include "playerdata/owned/dungeon_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"
#include "ui/popups/dungeons/spicy_rift.h"

POPUP(UIPopup_RiftWorldRank)
POPUP(UIPopup_InfinityTowerWorldRank)

namespace {
constexpr size_t places = 50;
RankDataManager& Ranks() { return *RankDataManager::Instance(); }

// The player stands where his floors put him, whatever the board still thinks, and before others with as many.
int PlaceOwn(std::vector<UserRankInfo>& entries, UserRankInfo& own) {
  std::erase_if(entries, [&](const UserRankInfo& entry) { return entry.userID == own.userID; });
  const auto behind =
      std::ranges::find_if(entries, [&](const UserRankInfo& entry) { return own.score >= entry.score; });
  const bool isLast = behind == entries.end();
  if (isLast && own.rank > 0) own.rank = std::max(own.rank, int(entries.size()) + 1);  // others have passed him
  entries.insert(behind, own);
  if (isLast) return own.rank;
  for (size_t i = 0; i < entries.size(); ++i) {
    entries[i].rank = int(i) + 1;
    if (entries[i].userID == own.userID) own.rank = int(i) + 1;
  }
  return own.rank;
}
}  // namespace

void UIRankBoard::Await() {
  m_go_Loading->SetActive(true);
  m_go_RankingList->SetActive(false);
}

void UIRankBoard::Show(std::vector<UserRankInfo> entries, const UserRankInfo& own) {
  entries_ = std::move(entries);
  const auto show = [this](UIRankPlace& cell, size_t index) {
    index < entries_.size() ? cell.Show(entries_[index].rank, entries_[index]) : cell.Show(int(index) + 1);
  };
  m_go_Loading->SetActive(false);
  m_go_RankingList->SetActive(true);
  const size_t top = top3List.size();
  for (size_t i = 0; i < top; ++i) show(top3List[i], i);
  infiniteScroll->Show(int(places - top),
                       [show, top](Object& row, int index) { show(*row.Get<UIRankPlace>(), size_t(index) + top); });
  m_myRank->Show(own.rank, own);
}

// ---- the rift ----

void UIPopup_RiftWorldRank::Initialize() {
  Listen(textRemainTime->over, [this] { Dismiss(); });
  Listen(Ranks().riftStateUpdateNotification, [this] {
    if (!Ranks().currentState.IsOpen()) Dismiss();
  });
}

void UIPopup_RiftWorldRank::OnEnter() {
  const RiftRankState& week = Ranks().currentState;
  if (!week.IsOpen()) return Dismiss();
  const Table_Language& texts = *Table_Language::Instance();
  Ribbon->SetText(
      FormatText(texts.GetLanguage("Title_Rift_RankInfo"), texts.GetLanguage("Title_Dungeon_Rift"), week.weekNo));
  textRemainTime->Until(TimeManager::GetCurrentTime(false) + week.GetRemainTime());
  Await();
  const Handle<UIPopup_RiftWorldRank> self = this;
  Ranks().RequestRiftGetRankListPage(0, [self](RankList list) {
    if (!self) return;
    const UserRiftData& rift = UserDataManager::UserRiftData;
    UIPopup_SpicyRift* lobby = UIPopup_SpicyRift::Instance();
    if (lobby && list.code == 1) lobby->ShowRankers(list.entries);
    self->Show(std::move(list.entries), OwnRankInfo(rift.RiftRank, rift.RiftPoint));
  });
}

// ---- the tower ----

void UIPopup_InfinityTowerWorldRank::OnEnter() {
  Await();
  const Handle<UIPopup_InfinityTowerWorldRank> self = this;
  Ranks().RequestGetRankListPage(RankType::infinityTower, 0, [self](RankList list) {
    if (!self) return;
    UserInfinityData& tower = UserDataManager::UserInfinityData;
    UserRankInfo own = OwnRankInfo(tower.Rank, UserDataManager::GetDungeonLv(StageType::Dungeon_InfinityTower) - 1);
    if (list.code == 1) tower.SetInfinityTowerRank(PlaceOwn(list.entries, own));
    self->Show(std::move(list.entries), own);
  });
}
