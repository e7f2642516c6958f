// The base of screens, popups and cells. It finds widgets by name, and calls functions for clicks of buttons:
//
//   class MailRow : public UIPart {
//     void Show(const Mail& mail) { txt_Title->SetText(mail.Title); }
//     void OnClick_Take();
//     WIDGET(Label, txt_Title)          // the widget "txt_Title" somewhere below
//     WIDGETS(Object, go_Stars)         // all that are called "go_Stars", in their order
//     CLICKS(OnClick_Take)              // what the buttons' "click" may say; a handler may take their argument
//   };
//
// If a layout lacks a widget, `build/check` reports it, and so does the game, once; calls to it then have no effect. If
// only some layouts have a widget, use OPTIONAL_WIDGET(Label, txt_Count) and test it: if (txt_Count) ...
#pragma once

#include <string_view>
#include <vector>

#include "engine/view/widgets/widget.h"

class UIPart : public ClickHandler {
 public:
  bool OnClick(std::string_view click, int argument, Button&) override { return HandleClick(click, &argument); }
  bool HasClickHandler(std::string_view click) { return HandleClick(click, nullptr); }  // for build/check

 protected:
  // Returns whether it handles the click. If `argument` is null, nothing is called.
  virtual bool HandleClick(std::string_view click, const int* argument) { return TakeClick(click, argument); }
  virtual bool TakeClick(std::string_view /*click*/, const int* /*argument*/) { return false; }  // see CLICKS
};

// A widget that a part needs in its layout. While `collected` is set, each new part adds its widgets there. For
// build/check.
struct RequiredWidget {
  std::string_view name;
  bool (*exists)(const Object& owner, std::string_view name);
  static inline std::vector<RequiredWidget>* collected = nullptr;
  void Collect() const {
    if (collected) collected->push_back(*this);
  }
};

Object& MissingWidget(const Component& owner, std::string_view name);  // makes a hidden one in its place, with a report

template <class T>
T& PartOf(Object& object) {
  if constexpr (std::is_same_v<T, Object>) {
    return object;
  } else {
    T* part = object.Get<T>();
    return part ? *part : object.Add<T>();
  }
}

template <class T>
class Widget {
 public:
  Widget(const Component* owner, std::string_view name, bool isWanted = true) : owner_(owner), name_(name) {
    if (isWanted)
      RequiredWidget{name, [](const Object& object, auto widget) { return !!FindIn(object, widget); }}.Collect();
  }
  T& operator*() const {
    T* found = Find();
    return found ? *found : PartOf<T>(MissingWidget(*owner_, name_));
  }
  T* operator->() const { return &**this; }

 protected:
  T* Find() const {
    if (!found_) found_ = FindIn(owner_->Owner(), name_);
    return found_.Get();
  }

 private:
  static T* FindIn(const Object& object, std::string_view name) {
    if constexpr (std::is_same_v<T, Object>)
      return object.Find(name);
    else
      return object.Find<T>(name);
  }
  const Component* owner_;
  std::string_view name_;
  mutable Handle<T> found_;
};

template <class T>
class OptionalWidget : public Widget<T> {
 public:
  OptionalWidget(const Component* owner, std::string_view name) : Widget<T>(owner, name, false) {}
  explicit operator bool() const { return this->Find() != nullptr; }
};

// All widgets with the same name. They are searched at the first use, and not again.
template <class T>
class Widgets {
 public:
  Widgets(const Component* owner, std::string_view name, bool isWanted = true) : owner_(owner), name_(name) {
    if (isWanted)
      RequiredWidget{name, [](const Object& object, auto widget) { return !!object.Find(widget); }}.Collect();
  }
  T& operator[](size_t index) const {
    const std::vector<T*>& all = All();
    return index < all.size() ? *all[index] : PartOf<T>(MissingWidget(*owner_, name_));
  }
  size_t size() const { return All().size(); }
  auto begin() const { return All().begin(); }
  auto end() const { return All().end(); }

 private:
  const std::vector<T*>& All() const {
    if (found_.empty()) Collect(owner_->Owner());
    return found_;
  }
  void Collect(const Object& below) const {
    for (Object* child : below.Children()) {
      if (child->Name() == name_) found_.push_back(&PartOf<T>(*child));
      Collect(*child);
    }
  }
  const Component* owner_;
  std::string_view name_;
  mutable std::vector<T*> found_;
};

#define WIDGET(Type, name) Widget<Type> name{this, #name};
#define OPTIONAL_WIDGET(Type, name) OptionalWidget<Type> name{this, #name};
#define WIDGETS(Type, name) Widgets<Type> name{this, #name};
#define OPTIONAL_WIDGETS(Type, name) Widgets<Type> name{this, #name, false};

template <class Self, class Class, class... Parameter>
bool RunClick(Self& self, void (Class::*handler)(Parameter...), const int* argument) {
  if (argument) (self.*handler)(static_cast<Parameter>(*argument)...);
  return true;
}
#define UI_TAKE_CLICK(name) \
  if (click == #name) return RunClick(*this, &std::remove_reference_t<decltype(*this)>::name, argument);
#define CLICKS(...)                                                      \
  bool TakeClick(std::string_view click, const int* argument) override { \
    ENGINE_FOR_EACH(UI_TAKE_CLICK, __VA_ARGS__)                          \
    return false;                                                        \
  }
#define CLICKS_AFTER(Base, ...)                                          \
  bool TakeClick(std::string_view click, const int* argument) override { \
    ENGINE_FOR_EACH(UI_TAKE_CLICK, __VA_ARGS__)                          \
    return Base::TakeClick(click, argument);                             \
  }
