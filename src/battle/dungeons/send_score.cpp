#include "battle/dungeons/send_score.h"

#include "foundation/runtime/popups.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

Routine SendScore(std::function<void(std::function<void(RankScore)>)> send,
                  std::function<void(ScoreResult, RankScore)> onDone) {
  for (;;) {
    const Future<RankScore> response;
    send(response);
    // A response within three frames needs no loading popup, which would only flash.
    for (int frame = 0; frame < 3 && !response.HasValue(); ++frame) co_await NextFrame();
    if (!response.HasValue()) OpenPopup("UIPopup_NormalLoading");
    const RankScore score = co_await response;
    ClosePopup("UIPopup_NormalLoading");
    if (score.outcome == Outcome::Done || score.code == -1) {
      onDone(ScoreResult::Sent, score);
      co_return;
    }
    const Future<bool> isRetryWanted;
    const std::function<void(bool)> onRetryChosen = isRetryWanted;
    OpenPopup("UIPopup_GeneralConfirm", Translate("Desc_Rift_AddScoreFail"), onRetryChosen);
    while (!isRetryWanted.HasValue() && IsPopupOpen("UIPopup_GeneralConfirm")) co_await NextFrame();
    if (isRetryWanted.HasValue() && isRetryWanted.Get()) continue;
    onDone(isRetryWanted.HasValue() ? ScoreResult::GivenUp : ScoreResult::Dismissed, score);
    co_return;
  }
}

void SaveWinningTeam() {
  UserDataManager::UserHeroData.AddStageClearHeroInfo();
  UserDataManager::UserRelicData.AddStageClearRelicInfo();
}
