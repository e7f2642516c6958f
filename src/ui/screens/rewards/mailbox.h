// The mailbox. It lists the unclaimed mails first, then the mails that were claimed within the last day. A tap on a
// mail opens a letter with the text and the rewards of this mail.
#pragma once

#include <vector>

#include "engine/view/widgets/list.h"
#include "foundation/values/mail_records.h"
#include "ui/frame/popup.h"
#include "ui/kit/amounts/time_left.h"
#include "ui/kit/rewards/reward_grid.h"

class UIPopup_Mailbox_Item : public UIPart {
 public:
  void Show(const MailRewardInfoData& mail);

 private:
  void OnClick_Button();
  WIDGET(Object, go_Available)
  WIDGET(Object, go_Received)
  WIDGETS(Label, txt_Titles)
  WIDGETS(UITimeLeft, txt_Date)
  CLICKS(OnClick_Button)
  MailRewardInfoData mail_;
};

class UIPopup_Mailbox : public UIPopup<UIPopup_Mailbox> {
 public:
  void Initialize() override;
  void OnEnter();

 private:
  void Refresh();
  void OnClick_ClaimAll();
  WIDGET(List, infiniteScroll)
  WIDGET(Object, go_Empty)
  WIDGET(Object, go_Bottom)
  WIDGET(Object, go_ClaimAll)
  CLICKS(OnClick_ClaimAll)
  std::vector<MailRewardInfoData> mails_;  // a mail that is claimed now keeps its place until the mailbox closes
};

class UIPopup_Mailbox_Letter : public UIPopup<UIPopup_Mailbox_Letter> {
 public:
  void OnEnter(MailRewardInfoData mail);

 private:
  void Refresh();
  void OnClick_Claim();
  WIDGET(Label, txt_Title)
  WIDGET(Label, txt_Desc)
  WIDGET(UITimeLeft, txt_Date)
  WIDGET(Object, go_Received)
  WIDGET(Object, go_Claimable)
  WIDGET(UIItem_RewardGrid, rewardGrid)
  CLICKS(OnClick_Claim)
  MailRewardInfoData mail_;
};
