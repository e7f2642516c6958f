/*
 * Builds the mailbox, its rows and the letter that a row opens. OnEnter puts server mails, local
 * mails and claimed mails into one list, and the scroll list fills its cells from this list by
 * index. A claim, from the letter or for all mails at once, goes through NorvaneServiceInfo. The
 * claimed state is not stored here: rows, buttons and letters ask UserMailData for it on each
 * refresh, so the list itself can stay as it is.
 */
#include "ui/screens/rewards/mailbox.h"

#include <algorithm>

#include "foundation/runtime/time_manager.h"
#include "media/sound_manager.h"
#include "net/norvane_service_info.h"
#include "playerdata/owned/mail_data.h"
#include "playerdata/owned/user_data_manager.h"
#include "playerdata/rules/claims.h"
#include "playerdata/saving/player_signals.h"
#include "tables/language.h"

POPUP(UIPopup_Mailbox)
POPUP(UIPopup_Mailbox_Letter)
COMPONENT(UIPopup_Mailbox_Item)

namespace {
UserMailData& MailData() { return UserDataManager::UserMailData; }

// Translates `text` if it is the key of a translation.
std::string TranslateMailText(const std::string& text) {
  // Text that is no key, such as a title written out in full, is shown unchanged.
  return Table_Language::Instance()->HasLanguage(text) ? Translate(text) : text;
}

// Returns the time when the mail is removed from the mailbox. A claimed mail is removed one day after the claim.
int GetExpiryTime(const MailRewardInfoData& mail) {
  // The record of the claim takes precedence, because its EndTime replaces the one that the mail
  // came with.
  const ReceivedServerRewardInfo* received = MailData().GetReceivedRewardMailInfo(mail.RewardType, mail.RewardIndex);
  return TimeManager::GetTimeFromDateTime(received ? received->EndTime : mail.EndTime);
}
}  // namespace

// ---- a row of the mailbox ----

void UIPopup_Mailbox_Item::Show(const MailRewardInfoData& mail) {
  // The row keeps its own copy, which a later tap hands to the letter.
  mail_ = mail;
  const bool isReceived = MailData().IsReceivedMail(mail);
  go_Received->SetActive(isReceived);
  go_Available->SetActive(!isReceived);
  for (Label* title : txt_Titles) title->SetText(TranslateMailText(mail.Title));
  for (UITimeLeft* expiryTimer : txt_Date) expiryTimer->CountDownTo(GetExpiryTime(mail));
}

void UIPopup_Mailbox_Item::OnClick_Button() { UIPopup_Mailbox_Letter::Open(mail_); }

// ---- the mailbox ----

void UIPopup_Mailbox::Initialize() {
  // OnEnter relies on this listener too: it doesn't call Refresh itself but emits the signal at
  // its end.
  Listen(PlayerDataChanged(PlayerTopic::Mail), [this] { Refresh(); });
}

void UIPopup_Mailbox::OnEnter() {
  // Has to come before the list is built, because the code below reads the received mails to
  // filter and to append.
  MailData().RefreshReceivedRewardMailInfoList();
  const auto sortLatestExpiryFirst = [](auto& mails) {
    // Mails with the same EndTime keep the order in which they were added, so server mails stay
    // ahead of local ones.
    std::ranges::stable_sort(mails, std::greater(), &MailRewardInfoData::EndTime);
  };
  mails_ = NorvaneServiceInfo::GetUnclaimedMails();
  const std::vector<MailRewardInfoData>& localMails = MailData().LocalRewardInfoList;
  std::ranges::copy_if(localMails, std::back_inserter(mails_),
                       [](const auto& mail) { return !MailData().IsReceivedMail(mail); });
  sortLatestExpiryFirst(mails_);
  std::vector<MailRewardInfoData> claimedMails;
  // The last field is left empty. The letter of a claimed mail hides its reward grid, so no
  // rewards are needed here.
  for (const ReceivedServerRewardInfo& mail : MailData().ReceivedRewardInfoList)
    claimedMails.push_back({mail.RewardType, mail.RewardIndex, mail.Title, mail.Desc, mail.EndTime, {}});
  sortLatestExpiryFirst(claimedMails);
  mails_.insert(mails_.end(), claimedMails.begin(), claimedMails.end());
  // The callback reads `mails_` whenever a cell is filled, so the vector must not shrink or be
  // reordered while the list shows it.
  infiniteScroll->Show(int(mails_.size()), [this](Object& cell, int index) {
    cell.Get<UIPopup_Mailbox_Item>()->Show(mails_[size_t(index)]);
  });
  PlayerDataChanged(PlayerTopic::Mail).Emit();  // mails may have expired, so the badge of the main page must be updated
}

void UIPopup_Mailbox::Refresh() {
  infiniteScroll->Refresh();
  go_Empty->SetActive(mails_.empty());
  go_Bottom->SetActive(!mails_.empty());
  go_ClaimAll->SetActive(
      std::ranges::any_of(mails_, [](const auto& mail) { return !MailData().IsReceivedMail(mail); }));
}

void UIPopup_Mailbox::OnClick_ClaimAll() {
  // Works on a copy. Mails that are added below are passed to the claim but get no row until the
  // mailbox is opened again.
  std::vector<MailRewardInfoData> mailsToClaim = mails_;
  // Adds mails that have arrived since the mailbox was opened.
  for (const auto& latestMails : {NorvaneServiceInfo::GetUnclaimedMails(), MailData().LocalRewardInfoList})
    mailsToClaim.insert(mailsToClaim.end(), latestMails.begin(), latestMails.end());
  NorvaneServiceInfo::ReceiveRewardMail(mailsToClaim, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  Refresh();
}

// ---- a letter ----

void UIPopup_Mailbox_Letter::OnEnter(MailRewardInfoData mail) {
  mail_ = std::move(mail);
  txt_Title->SetText(TranslateMailText(mail_.Title));
  txt_Desc->SetText(TranslateMailText(mail_.Desc));
  RewardLists rewards = Claims::GetMailRewards(mail_.RewardList);
  // Shows a package as a closed box. The player sees the contents when he opens the package.
  constexpr int boxesPerShopProduct = 1;
  // Each package adds one entry, so a mail with two packages gives the box list two entries of 1.
  for (const MailRewardItemInfo& item : mail_.RewardList)
    if (item.RewardType == MailItemType::ShopProduct) rewards[CurrencyType::Box].push_back(boxesPerShopProduct);
  rewardGrid->Owner().SetActive(!rewards.empty());
  constexpr bool mergeEqualHeroes = true, mergeEqualRelics = true;
  rewardGrid->Initialize("", mergeEqualHeroes, mergeEqualRelics);
  rewardGrid->AddDictionary(rewards);
  rewardGrid->Show();
  // Has to come last: for a claimed mail it hides the grid that was activated above.
  Refresh();
}

void UIPopup_Mailbox_Letter::Refresh() {
  const bool isReceived = MailData().IsReceivedMail(mail_);
  go_Received->SetActive(isReceived);
  go_Claimable->SetActive(!isReceived);
  // Only hides the grid. Showing it is left to OnEnter, which knows whether there are rewards.
  if (isReceived) rewardGrid->Owner().SetActive(false);
  txt_Date->CountDownTo(GetExpiryTime(mail_));
}

void UIPopup_Mailbox_Letter::OnClick_Claim() {
  NorvaneServiceInfo::ReceiveRewardMail({mail_}, [] { SoundManager::ActiveSound(SoundType::OutGame_Achieve); });
  Refresh();
}
