#include "ui/screens/rewards/mailbox.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "media/sound_manager.h"
#include "net/norvane_service_info.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/saving/player_changes.h"
#include "tables/language.h"

POPUP(UIPopup_Mailbox)
POPUP(UIPopup_Mailbox_Letter)
COMPONENT(UIPopup_Mailbox_Item)

namespace {
UserMailData& Saved() { return UserDataManager::UserMailData; }

std::string TextOf(const std::string& text) {  // of a mail: a key, or what was written
  const Table_Language& table = *Table_Language::Instance();
  return table.HasLanguage(text) ? table.GetLanguage(text) : text;
}

// A claimed mail goes a day later.
int ExpiryOf(const MailRewardInfoData& mail) {
  const ReceivedServerRewardInfo* received = Saved().GetReceivedRewardMailInfo(mail.RewardType, mail.RewardIndex);
  return TimeManager::GetTimeFromDateTime(received ? received->EndTime : mail.EndTime);
}
}  // namespace

// ---- a row ----

void UIPopup_Mailbox_Item::Show(const MailRewardInfoData& mail) {
  mail_ = mail;
  const bool isReceived = Saved().IsReceivedMail(mail);
  go_Received->SetActive(isReceived);
  go_Available->SetActive(!isReceived);
  for (Label* title : txt_Titles) title->SetText(TextOf(mail.Title));
  for (UITimeLeft* date : txt_Date) date->Until(ExpiryOf(mail));
}

void UIPopup_Mailbox_Item::OnClick_Button() { UIPopup_Mailbox_Letter::Open(mail_); }

// ---- all ----

void UIPopup_Mailbox::Initialize() {
  Listen(Changed(PlayerTopic::Mail), [this] { Refresh(); });
}

void UIPopup_Mailbox::OnEnter() {
  Saved().RefreshReceivedRewardMailInfoList();
  const auto latestFirst = [](auto& mails) {
    std::ranges::stable_sort(mails, std::greater(), &MailRewardInfoData::EndTime);
  };
  mails_ = NorvaneServiceInfo::UnclaimedMails();
  const std::vector<MailRewardInfoData>& own = Saved().LocalRewardInfoList;
  std::ranges::copy_if(own, std::back_inserter(mails_), [](const auto& mail) { return !Saved().IsReceivedMail(mail); });
  latestFirst(mails_);
  std::vector<MailRewardInfoData> received;
  for (const ReceivedServerRewardInfo& mail : Saved().ReceivedRewardInfoList)
    received.push_back({mail.RewardType, mail.RewardIndex, mail.Title, mail.Desc, mail.EndTime, {}});
  latestFirst(received);
  mails_.insert(mails_.end(), received.begin(), received.end());
  infiniteScroll->Show(int(mails_.size()), [this](Object& row, int index) {
    row.Get<UIPopup_Mailbox_Item>()->Show(mails_[size_t(index)]);
  });
  Changed(PlayerTopic::Mail).Emit();  // some may have run out since the main page was told
}

void UIPopup_Mailbox::Refresh() {
  infiniteScroll->Refresh();
  go_Empty->SetActive(mails_.empty());
  go_Bottom->SetActive(!mails_.empty());
  go_ClaimAll->SetActive(std::ranges::any_of(mails_, [](const auto& mail) { return !Saved().IsReceivedMail(mail); }));
}

void UIPopup_Mailbox::OnClick_ClaimAll() {
  std::vector<MailRewardInfoData> mails = mails_;  // some may have expired meanwhile, and others have come
  for (const auto& present : {NorvaneServiceInfo::UnclaimedMails(), Saved().LocalRewardInfoList})
    mails.insert(mails.end(), present.begin(), present.end());
  NorvaneServiceInfo::ReceiveRewardMail(mails, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  Refresh();
}

// ---- a letter ----

void UIPopup_Mailbox_Letter::OnEnter(MailRewardInfoData mail) {
  mail_ = std::move(mail);
  txt_Title->SetText(TextOf(mail_.Title));
  txt_Desc->SetText(TextOf(mail_.Desc));
  RewardLists gifts = Claims::GetMailRewards(mail_.RewardList);
  for (const MailRewardItemInfo& item : mail_.RewardList)  // what is in a package shows when it is opened
    if (item.RewardType == MailItemType::ShopProduct) gifts[CurrencyType::Box].push_back(1);
  rewardGrid->Owner().SetActive(!gifts.empty());
  rewardGrid->Initialize("", true, true);
  rewardGrid->AddDictionary(gifts);
  rewardGrid->Show();
  Refresh();
}

void UIPopup_Mailbox_Letter::Refresh() {
  const bool isReceived = Saved().IsReceivedMail(mail_);
  go_Received->SetActive(isReceived);
  go_Claimable->SetActive(!isReceived);
  if (isReceived) rewardGrid->Owner().SetActive(false);
  txt_Date->Until(ExpiryOf(mail_));
}

void UIPopup_Mailbox_Letter::OnClick_Claim() {
  NorvaneServiceInfo::ReceiveRewardMail({mail_}, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  Refresh();
}
