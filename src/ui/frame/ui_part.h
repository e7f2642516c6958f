// What screens, popups and cells have in common: they know their widgets and the clicks of their buttons by name.
//
//   class MailRow : public UIPart {
//     void Show(const Mail& mail) { txt_Title->SetText(mail.Title); }
//     void OnClick_Take();
//     WIDGET(Label, txt_Title)          // the widget "txt_Title" somewhere below
//     WIDGETS(Object, go_Stars)         // all that are called "go_Stars", in their order
//     CLICKS(OnClick_Take)              // what the buttons' "click" may say; a handler may take their argument
//   };
//
// A widget that the layout lacks is reported once; what is done to it then has no effect. Where one is optional, ask:
// if (txt_Title) ...
#pragma once

#include <string_view>
#include <vector>

#include "engine/view/widgets/widget.h"

class UIPart : public ClickHandler {
 public:
  bool OnClick(std::string_view click, int argument, Button&) override { return AnswerClick(click, &argument); }
  bool KnowsClick(std::string_view click) { return AnswerClick(click, nullptr); }  // whether it would take it

 protected:
  // Whether it takes the click. Without an argument that is only asked, and nothing happens.
  virtual bool AnswerClick(std::string_view click, const int* argument) { return TakeClick(click, argument); }
  virtual bool TakeClick(std::string_view /*click*/, const int* /*argument*/) { return false; }  // see CLICKS
};

Object& MissingWidget(const Component& owner, std::string_view name);  // a hidden stand-in, with a report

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
  Widget(const Component* owner, std::string_view name) : owner_(owner), name_(name) {}
  explicit operator bool() const { return Find() != nullptr; }
  T& operator*() const {
    T* found = Find();
    return found ? *found : PartOf<T>(MissingWidget(*owner_, name_));
  }
  T* operator->() const { return &**this; }

 private:
  T* Find() const {
    if (!found_) {
      if constexpr (std::is_same_v<T, Object>)
        found_ = owner_->Owner().Find(name_);
      else
        found_ = owner_->Owner().template Find<T>(name_);
    }
    return found_.Get();
  }
  const Component* owner_;
  std::string_view name_;
  mutable Handle<T> found_;
};

// All widgets of one name, which stay as they are once they were asked for.
template <class T>
class Widgets {
 public:
  Widgets(const Component* owner, std::string_view name) : owner_(owner), name_(name) {}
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
#define WIDGETS(Type, name) Widgets<Type> name{this, #name};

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
