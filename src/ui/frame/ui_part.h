// UIPart is the base class of screens, popups and cells. It finds the widgets of its layout by name, and calls a member
// function when a button is clicked:
//
//   class MailRow : public UIPart {
//     void Show(const Mail& mail) { txt_Title->SetText(mail.Title); }
//     void OnClick_Take();
//     WIDGET(Label, txt_Title)          // the first widget "txt_Title" in this object
//     WIDGETS(Object, go_Stars)         // all widgets "go_Stars", in the order of the layout
//     CLICKS(OnClick_Take)              // functions that a button can name in "clickName"
//   };
//
// A function in CLICKS may have a parameter for the argument of the button. If a widget is missing in the layout,
// `build/check` and the game report an error, and calls to the widget have no effect. If only some layouts have a
// widget, use OPTIONAL_WIDGET(Label, txt_Count), and check whether the widget exists: if (txt_Count) ...
#pragma once

#include <string_view>
#include <vector>

#include "engine/view/widgets/widget.h"

// Pass this to CallOrFindClickFunction as `argumentIfCalled` to find out whether a click function exists, without
// calling the function.
constexpr const int* withoutCall = nullptr;

class UIPart : public ClickHandler {
 public:
  bool OnClick(std::string_view click, int argument, Button&) override {
    return CallOrFindClickFunction(click, &argument);
  }
  // called by the tool build/check
  bool HasClickHandler(std::string_view click) { return CallOrFindClickFunction(click, withoutCall); }

 protected:
  // Returns whether the macro CLICKS lists a function with this name. Also calls the function, unless
  // `argumentIfCalled` is `withoutCall`.
  virtual bool CallOrFindClickFunction(std::string_view functionName, const int* argumentIfCalled) {
    return DispatchClick(functionName, argumentIfCalled);
  }
  // The macro CLICKS overrides this function.
  virtual bool DispatchClick(std::string_view, const int*) { return false; }
};

// A widget that the layout of a UIPart must contain. The tool build/check collects these widgets in `collected`, and
// looks for them in the layouts.
struct RequiredWidget {
  std::string_view name;
  bool (*exists)(const Object& owner, std::string_view name);
  static inline std::vector<RequiredWidget>* collected = nullptr;
  void Collect() const {
    if (collected) collected->push_back(*this);
  }
};

// Logs an error for a missing widget, and returns a hidden object that can be used instead of the widget.
Object& GetPlaceholderForMissingWidget(const Component& owner, std::string_view widgetName);

// Returns the object's component of type T. If there is none, adds the component. If T is Object, returns the object.
template <class T>
T& GetOrAddComponent(Object& object) {
  if constexpr (std::is_same_v<T, Object>) {
    return object;
  } else {
    T* component = object.Get<T>();
    return component ? *component : object.Add<T>();
  }
}

// Finds a widget by its name in the object that has the component `owner`. If several widgets have this name, the first
// one is used.
template <class T>
class Widget {
 public:
  Widget(const Component* owner, std::string_view name, bool isRequired = true) : owner_(owner), name_(name) {
    if (isRequired)
      RequiredWidget{name, [](const Object& object, auto widgetName) { return !!FindIn(object, widgetName); }}
          .Collect();
  }
  T& operator*() const {
    T* widget = Find();
    return widget ? *widget : GetOrAddComponent<T>(GetPlaceholderForMissingWidget(*owner_, name_));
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

// A widget that not all layouts have. `if (widget)` checks whether the widget exists.
template <class T>
class OptionalWidget : public Widget<T> {
 public:
  OptionalWidget(const Component* owner, std::string_view name) : Widget<T>(owner, name, false) {}
  explicit operator bool() const { return this->Find() != nullptr; }
};

// Like Widget, but finds all widgets with the given name, not only the first one. If an index is too high, operator[]
// returns a hidden widget.
template <class T>
class Widgets {
 public:
  Widgets(const Component* owner, std::string_view name, bool isRequired = true) : owner_(owner), name_(name) {
    if (isRequired)
      RequiredWidget{name, [](const Object& object, auto widgetName) { return !!object.Find(widgetName); }}.Collect();
  }
  T& operator[](size_t index) const {
    const std::vector<T*>& widgets = All();
    return index < widgets.size() ? *widgets[index]
                                  : GetOrAddComponent<T>(GetPlaceholderForMissingWidget(*owner_, name_));
  }
  size_t size() const { return All().size(); }
  auto begin() const { return All().begin(); }
  auto end() const { return All().end(); }

 private:
  const std::vector<T*>& All() const {
    if (found_.empty()) CollectBelow(owner_->Owner());
    return found_;
  }
  void CollectBelow(const Object& parent) const {
    for (Object* child : parent.Children()) {
      if (child->Name() == name_) found_.push_back(&GetOrAddComponent<T>(*child));
      CollectBelow(*child);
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

// Calls `clickFunction`. If `argumentIfCalled` is `withoutCall`, the caller only asks whether the function exists, and
// the function isn't called. Returns true in both cases, because the function exists.
template <class Self, class Class, class... Parameter>
bool CallClickFunctionIfWanted(Self& self, void (Class::*clickFunction)(Parameter...), const int* argumentIfCalled) {
  const bool isCallWanted = argumentIfCalled != withoutCall;
  if (isCallWanted) (self.*clickFunction)(static_cast<Parameter>(*argumentIfCalled)...);
  return true;
}
#define UI_DISPATCH_CLICK(name) \
  if (click == #name)           \
    return CallClickFunctionIfWanted(*this, &std::remove_reference_t<decltype(*this)>::name, argument);
#define CLICKS(...)                                                          \
  bool DispatchClick(std::string_view click, const int* argument) override { \
    ENGINE_FOR_EACH(UI_DISPATCH_CLICK, __VA_ARGS__)                          \
    return false;                                                            \
  }
// Use CLICKS_AFTER instead of CLICKS if the base class also has CLICKS.
#define CLICKS_AFTER(Base, ...)                                              \
  bool DispatchClick(std::string_view click, const int* argument) override { \
    ENGINE_FOR_EACH(UI_DISPATCH_CLICK, __VA_ARGS__)                          \
    return Base::DispatchClick(click, argument);                             \
  }
