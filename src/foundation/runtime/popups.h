// Opens popups. The popups belong to ui/, which most modules may not include, so the code in ui/ sets the functions in
// `Popups`. In programs without ui/, nothing opens.
//
//   OpenPopup("UIPopup_Mailbox");
//   OpenPopup<UIPopup_RelicInfo>(relicId, isTableData);  // to pass arguments, the popup must be in the list below
//
// Code that may include the popup's class calls UIPopup_RelicInfo::Open(relicId, isTableData) instead.
#pragma once

#include <any>
#include <functional>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/base/fields.h"
#include "engine/base/signal.h"
#include "foundation/ids/character_type.h"
#include "foundation/ids/currency_type.h"
#include "foundation/values/big_integer.h"
#include "foundation/values/ordered_map.h"

// The popups that code outside ui/screens/ opens with arguments, and the parameters of their OnEnter, by value.
// Parameters that have default values in the popup may be missing here. These functions are never defined or called:
// only their types are used.
void OnEnter(class UIPopup_Advert&, float seconds, std::function<void(bool isRewardEarned)> onClosed);
void OnEnter(class UIPopup_DeviceChange&, struct SaveChoice choice);
void OnEnter(class UIPopup_GameDataSelect&, struct SaveChoice choice);
void OnEnter(class UIPopup_GameLogin&, int loginOccasion, std::function<void(int loginType)> callback);
void OnEnter(class UIPopup_GeneralConfirm&, std::string text, std::function<void(bool isConfirmed)> callback);
void OnEnter(class UIPopup_GeneralNotify&, std::string text);
void OnEnter(class UIPopup_HeroInfo&, CharacterType hero, bool hasButtonsToOtherHeroes);
void OnEnter(class UIPopup_HeroRecruitResult&, CurrencyType paidTicket, CurrencyType recruit,
             std::vector<CharacterType> heroes, std::vector<CharacterType> newHeroes, std::vector<int> soulStones);
void OnEnter(class UIPopup_RelicBox&, CurrencyType box, OrderedMap<CurrencyType, std::vector<BigInteger>> rewards);
void OnEnter(class UIPopup_RelicInfo&, int relicId, bool isTableData);

template <class Popup, class... Parameters>
std::tuple<Parameters...> MakePopupArguments(void (*onEnter)(Popup&, Parameters...));
// The arguments for this popup, for example std::tuple<int, bool> for UIPopup_RelicInfo.
template <class Popup>
using PopupArguments = decltype(MakePopupArguments<Popup>(OnEnter));

struct Popups {
  static Popups& Get() {
    static Popups popups;
    return popups;
  }
  // `arguments` contains the PopupArguments of this popup, or nothing if the popup is opened without arguments.
  std::function<void(std::string_view popup, std::any arguments)> open = [](std::string_view, std::any) {};
  std::function<void(std::string_view popup)> close = [](std::string_view) {};
  std::function<bool(std::string_view popup)> isOpen = [](std::string_view) { return false; };
  std::function<int()> count = [] { return 0; };
};

inline void OpenPopup(std::string_view popup) { Popups::Get().open(popup, {}); }
template <class Popup, class... Arguments>
void OpenPopup(Arguments&&... arguments) {
  constexpr bool areArgumentsListed = requires(Popup & popup) {
    PopupArguments<Popup>(std::forward<Arguments>(arguments)...);
    OnEnter(popup, std::forward<Arguments>(arguments)...);
    OnEnter(popup, {std::forward<Arguments>(arguments)}...);  // the braces also reject an int for a bool
  };
  static_assert(areArgumentsListed, "Correct the arguments, or the list of popups in foundation/runtime/popups.h.");
  if constexpr (areArgumentsListed)
    Popups::Get().open(TypeName<Popup>(), PopupArguments<Popup>(std::forward<Arguments>(arguments)...));
}
inline void ClosePopup(std::string_view popup) { Popups::Get().close(popup); }
// Whether the popup is open. Also returns true while another popup covers this popup.
inline bool IsPopupOpen(std::string_view popup) { return Popups::Get().isOpen(popup); }
inline int OpenPopupCount() { return Popups::Get().count(); }

// This signal is sent when no popup is open any more. Code that has to wait until the player has closed all popups
// listens to this signal.
inline Signal<>& PopupsClosed() {
  static Signal<> closed;
  return closed;
}

// Shows a short message that closes by itself.
inline void ShowToast(std::string text) { OpenPopup<UIPopup_GeneralNotify>(std::move(text)); }
