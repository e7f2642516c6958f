/*
 * Passes a score to `send`, waits for the answer, and repeats the round for as long as the player
 * agrees to it after a failure. `done` is called once, right before the routine ends.
 */
#include "battle/dungeons/score_post.h"

#include "foundation/runtime/popups.h"
#include "playerdata/owned/hero_data.h"
#include "playerdata/owned/relic_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "tables/language.h"

Routine PostScore(std::function<void(std::function<void(RankScore)>)> send,
                  std::function<void(ScorePost, RankScore)> done) {
  for (;;) {
    const Future<RankScore> answer;
    send(answer);
    for (int frame = 0; frame < 3 && !answer.HasValue(); ++frame) co_await NextFrame();  // else the cover only flashes
    if (!answer.HasValue()) OpenPopup("UIPopup_NormalLoading");
    const RankScore score = co_await answer;
    ClosePopup("UIPopup_NormalLoading");
    // Code -1 ends the routine like a success, so the player isn't asked to repeat it.
    if (score.how == Outcome::Done || score.code == -1) {
      done(ScorePost::Answered, score);
      co_return;
    }
    const Future<bool> again;
    const std::function<void(bool)> answered = again;
    OpenPopup("UIPopup_GeneralConfirm", Translate("Desc_Rift_AddScoreFail"), answered);
    while (!again.HasValue() && IsPopupOpen("UIPopup_GeneralConfirm")) co_await NextFrame();
    // A popup that closes without an answer leaves `again` empty, which is reported as Unheard and
    // not as GivenUp.
    if (again.HasValue() && again.Get()) continue;
    done(again.HasValue() ? ScorePost::GivenUp : ScorePost::Unheard, score);
    co_return;
  }
}

void SaveWinningTeam() {
  UserDataManager::UserHeroData.AddStageClearHeroInfo();
  UserDataManager::UserRelicData.AddStageClearRelicInfo();
}
