/*
 * Runs one request per round of a loop and leaves it on a final response or when the player
 * doesn't ask for a retry. The caller supplies the request and the handling of the result, so
 * different leaderboards can share the waiting and the popups.
 */
#include "battle/dungeons/send_score.h"

#include "foundation/runtime/popups.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

Routine SendScoreWithRetries(std::function<void(std::function<void(RankScore)>)> sendRequest,
                             std::function<void(ScoreResult, RankScore)> onDone) {
  for (;;) {
    // Each round needs its own future, because one that already holds a response would end the
    // next wait at once.
    const Future<RankScore> response;
    sendRequest(response);
    // Opens the loading popup only if there is no response within three frames. Otherwise the popup could open and
    // close at once, and flicker.
    for (int frame = 0; frame < 3 && !response.HasValue(); ++frame) co_await NextFrame();
    if (!response.HasValue()) OpenPopup("UIPopup_NormalLoading");
    const RankScore score = co_await response;
    ClosePopup("UIPopup_NormalLoading");
    const bool isWeekOver = score.code == -1;
    if (score.outcome == Outcome::Done || isWeekOver) {
      onDone(ScoreResult::Sent, score);
      co_return;
    }
    const Future<bool> isRetryWanted;
    OpenPopup<UIPopup_GeneralConfirm>(Translate("Desc_Rift_AddScoreFail"), isRetryWanted);
    while (!isRetryWanted.HasValue() && IsPopupOpen("UIPopup_GeneralConfirm")) co_await NextFrame();
    // The popup can close without a decision. The future must be checked for a value before Get,
    // and that case is reported as Dismissed.
    const bool hasDecided = isRetryWanted.HasValue();
    if (hasDecided && isRetryWanted.Get()) continue;
    onDone(hasDecided ? ScoreResult::RetryDeclined : ScoreResult::Dismissed, score);
    co_return;
  }
}

void SaveWinningTeam() {
  UserDataManager::UserHeroData.AddStageClearHeroInfo();
  UserDataManager::UserRelicData.AddStageClearRelicInfo();
}
