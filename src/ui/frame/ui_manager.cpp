/*
 * Builds the roots of the user interface and switches between the screens. Initialize must run
 * first, because it fills `roots_`, which Load and SetUI search. Load then calls OnLoad on roots
 * that are all initialized, so they can use each other.
 */
#include "ui/frame/ui_manager.h"

#include <algorithm>

#include "engine/world/template.h"
#include "foundation/runtime/localize_manager.h"
#include "tables/language.h"

COMPONENT(UIManager)

void ConnectLabelsToLanguage() {
  Label::translate = [](std::string_view key) {
    const Table_Language* table = Table_Language::Instance();
    return table ? table->GetLanguage(key) : "";
  };
  // Static, so that the subscription outlives this function.
  static Subscription languageSubscription;
  if (LocalizeManager::IsInstance())
    LocalizeManager::Instance()->RegistLocalize(languageSubscription,
                                                [](LanguageType) { Label::languageChanged.Emit(); });
  else
    Label::languageChanged.Emit();
}

void UIManager::Initialize() {
  ConnectLabelsToLanguage();
  for (const std::string name : {"UIInGame", "UIOutGame", "UIPopupManager", "UITutorial"})
    CreateObject("layouts/" + name, Owner()).SetName(name);
  // Includes hidden roots, because a layout may start hidden and still needs Initialize and
  // OnLoad.
  for (IUIRoot* root : Owner().GetAllInTree<IUIRoot>(includeHidden)) {
    roots_.push_back(root);
    root->Initialize();
  }
}

void UIManager::Load() {
  for (const Handle<IUIRoot>& root : roots_) root->OnLoad();
  SceneSingleton::Load();
}

IUIRoot* UIManager::FindRoot(GameStep gameStep) const {
  const std::string name = "UI" + Name(gameStep);  // "UIInGame" or "UIOutGame"
  const auto root =
      std::find_if(roots_.begin(), roots_.end(), [&](const auto& each) { return each->Type().name == name; });
  return root == roots_.end() ? nullptr : root->Get();
}

void UIManager::SetUI(GameStep gameStep) {
  // During OnExit, CurrentGameStep still returns the old step; during OnEnter it already returns
  // the new one.
  if (IUIRoot* previousRoot = FindRoot(gameStep_)) previousRoot->OnExit();
  gameStep_ = gameStep;
  if (IUIRoot* root = FindRoot(gameStep)) root->OnEnter();
}
