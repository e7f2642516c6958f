// FIELDS lists the fields of a struct (reflection). Such a struct is called a record. The list is used to load records
// from assets, and to save, copy and compare them.
//
//   struct ClipEvent {
//     float time = 0;
//     std::string name;
//     FIELDS(time, name)
//   };
//
// A derived struct uses FIELDS_AFTER(Base, more), which puts the fields of Base first. PROPERTIES(F) lists functions
// without parameters. Their results are written to saves, but not read from saves. ENUM defines an enumeration with the
// names of its members:
//
//   #define TIERS(X) X(Normal, 0) X(Rare, 1)
//   ENUM(Tier, int, TIERS)                      // Name(Tier::Rare) is "Rare", Parse<Tier>("Rare") is Tier::Rare
//   for (const Tier tier : enumValues<Tier>) ...   // for all members; enumValues<Tier>.size() is their number
//   EnumArray<Tier, int> cards{};               // an array with one value for each member: ++cards[Tier::Rare]
//
// A switch without `default` doesn't compile if a member of the enumeration is missing. So don't write `default` if new
// members must be added to the switch.
//
// A type that has its own form in files specialises Codec (data.h has examples).
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#define ENGINE_PARENS ()
#define ENGINE_EXPAND(...) ENGINE_EXPAND4(ENGINE_EXPAND4(ENGINE_EXPAND4(ENGINE_EXPAND4(__VA_ARGS__))))
#define ENGINE_EXPAND4(...) ENGINE_EXPAND3(ENGINE_EXPAND3(ENGINE_EXPAND3(ENGINE_EXPAND3(__VA_ARGS__))))
#define ENGINE_EXPAND3(...) ENGINE_EXPAND2(ENGINE_EXPAND2(ENGINE_EXPAND2(ENGINE_EXPAND2(__VA_ARGS__))))
#define ENGINE_EXPAND2(...) ENGINE_EXPAND1(ENGINE_EXPAND1(ENGINE_EXPAND1(ENGINE_EXPAND1(__VA_ARGS__))))
#define ENGINE_EXPAND1(...) __VA_ARGS__
#define ENGINE_FOR_EACH(macro, ...) __VA_OPT__(ENGINE_EXPAND(ENGINE_FOR_EACH_ONE(macro, __VA_ARGS__)))
#define ENGINE_FOR_EACH_ONE(macro, first, ...) \
  macro(first) __VA_OPT__(ENGINE_FOR_EACH_AGAIN ENGINE_PARENS(macro, __VA_ARGS__))
#define ENGINE_FOR_EACH_AGAIN() ENGINE_FOR_EACH_ONE

#define ENGINE_VISIT_FIELD(field) visit(#field, field);
#define ENGINE_VISIT_PROPERTY(property) visit(#property, property());

#define FIELDS(...)                                  \
  template <class Visitor>                           \
  void ForEachField(Visitor&& visit) {               \
    (void)visit;                                     \
    ENGINE_FOR_EACH(ENGINE_VISIT_FIELD, __VA_ARGS__) \
  }
#define FIELDS_AFTER(Base, ...)                      \
  using FieldsBefore = Base;                         \
  template <class Visitor>                           \
  void ForEachField(Visitor&& visit) {               \
    Base::ForEachField(visit);                       \
    ENGINE_FOR_EACH(ENGINE_VISIT_FIELD, __VA_ARGS__) \
  }
#define PROPERTIES(...)                                 \
  template <class Visitor>                              \
  void ForEachProperty(Visitor&& visit) const {         \
    ENGINE_FOR_EACH(ENGINE_VISIT_PROPERTY, __VA_ARGS__) \
  }

// Returns the name of a type without its namespaces.
template <class T>
constexpr std::string_view TypeName() {
  std::string_view name = __PRETTY_FUNCTION__;  // "... [with T = space::Name; ...]"
  name.remove_prefix(name.find("T = ") + 4);
  name = name.substr(0, name.find_first_of(";]"));
  const size_t lastColon = name.substr(0, name.find('<')).rfind(':');
  return lastColon == std::string_view::npos ? name : name.substr(lastColon + 1);
}

// The names and values of an enumeration.
class EnumNames {
 public:
  struct Entry {
    std::string_view name;
    int64_t value;
  };
  explicit EnumNames(std::vector<Entry> entries);

  const std::vector<Entry>& Entries() const { return entries_; }  // in the order of their definition
  std::string_view FindName(int64_t value) const;                 // the first name with this value, or ""
  const int64_t* FindValue(std::string_view name) const;          // null if no member has this name

 private:
  std::vector<Entry> entries_, byValue_, byName_;
};

#define ENGINE_ENUM_MEMBER(name, value) name = value,
#define ENGINE_ENUM_ENTRY(name, value) {#name, value},
#define ENGINE_ENUM_NAME(name, value) name,
#define ENUM(Type, Underlying, LIST)                         \
  enum class Type : Underlying { LIST(ENGINE_ENUM_MEMBER) }; \
  inline const EnumNames& NamesOf(Type) {                    \
    static const EnumNames names({LIST(ENGINE_ENUM_ENTRY)}); \
    return names;                                            \
  }                                                          \
  constexpr auto MembersOf(Type) {                           \
    using enum Type;                                         \
    return std::to_array({LIST(ENGINE_ENUM_NAME)});          \
  }

template <class T>
concept NamedEnum = std::is_enum_v<T> && requires(T value) {
  NamesOf(value);
};

// Returns the name of the member with this value. If no member has the value, returns the value's digits.
template <NamedEnum E>
std::string Name(E value) {
  const std::string_view name = NamesOf(value).FindName(int64_t(value));
  return name.empty() ? std::to_string(int64_t(value)) : std::string(name);
}
template <NamedEnum E>
std::optional<E> Parse(std::string_view name) {
  const int64_t* value = NamesOf(E{}).FindValue(name);
  return value ? std::optional(E(*value)) : std::nullopt;
}

// All members of an enumeration, in the order of their definition.
template <NamedEnum E>
inline constexpr auto enumValues = MembersOf(E{});

// An array with one element for each member of an enumeration. The members must have the values 0, 1, 2 ... The
// constructor takes a list of all elements, a single value for all elements, or nothing:
//   constexpr EnumArray<Tier, float> ratios({0.5f, 0.3f, 0.2f, 0});
template <NamedEnum E, class T>
class EnumArray : public std::array<T, enumValues<E>.size()> {
  using Values = std::array<T, enumValues<E>.size()>;
  static_assert(
      [] {
        for (size_t i = 0; i < enumValues<E>.size(); ++i)
          if (size_t(enumValues<E>[i]) != i) return false;
        return true;
      }(),
      "the values of this enumeration aren't 0, 1, 2 ...: use a map");

 public:
  constexpr EnumArray() : Values{} {}
  explicit constexpr EnumArray(const T& all) { this->fill(all); }
  template <size_t count>
  constexpr EnumArray(const T (&values)[count]) : Values(std::to_array(values)) {
    static_assert(count == enumValues<E>.size(), "a member has no value, or there are too many");
  }
  constexpr T& operator[](E member) { return Values::operator[](size_t(member)); }
  constexpr const T& operator[](E member) const { return Values::operator[](size_t(member)); }
};

class DataNode;
class DataWriter;
class Object;
class RefBase;
enum class DataSource : uint8_t;

// Reads and writes a type that has its own form in files. Specialise it with
//   static bool Read(T& value, const DataNode& node, DataSource source);   // false if the node doesn't contain a T
//   static void Write(const T& value, DataWriter& writer);
template <class T>
struct Codec;

// Describes a type at run time, for ReadData and WriteData.
struct DataType {
  enum class Kind : uint8_t { Bool, Int, Float, Text, Enum, List, Map, Record, Custom };
  struct Field {
    std::string_view name;
    size_t offset;
    const DataType& (*type)();
  };

  Kind kind;
  size_t size = 0;
  void (*copy)(void* to, const void* from) = nullptr;

  // Only for Kind::Int and Kind::Enum.
  bool isSigned = false;
  const EnumNames* names = nullptr;  // null for Kind::Int

  // Only for Kind::Record.
  std::vector<Field> fields;            // also contains the fields of the base struct
  const DataType& (*base)() = nullptr;  // null if there is no base struct
  void (*writeProperties)(const void* record, DataWriter&) = nullptr;

  // Only for Kind::List and Kind::Map.
  const DataType& (*element)() = nullptr;    // the type of the values
  void (*clear)(void* listOrMap) = nullptr;  // null for a list of fixed size

  // Only for Kind::List.
  size_t (*count)(const void* list) = nullptr;
  void* (*at)(void* list, size_t index) = nullptr;
  void* (*append)(void* list) = nullptr;     // adds an element and returns its address; null for a list of fixed size
  void (*removeLast)(void* list) = nullptr;  // null for a list of fixed size

  // Only for Kind::Map.
  const DataType& (*key)() = nullptr;
  void* (*insert)(void* map, const void* key) = nullptr;
  // Calls `visit` for each entry of the map.
  void (*forEachEntry)(const void* map, void* context,
                       void (*visit)(void* context, const void* key, const void* value)) = nullptr;
  // Creates a temporary key and passes it to `use`.
  void (*withNewKey)(void* context, void (*use)(void* context, void* key)) = nullptr;

  // Only for Kind::Custom, that is, for types with a Codec.
  bool (*read)(void* value, const DataNode&, DataSource) = nullptr;
  void (*write)(const void* value, DataWriter&) = nullptr;
  void (*addTarget)(Object& object) = nullptr;  // only for Ref<T>: adds a component T to the object
};

template <class T>
const DataType& DataTypeOf();

// ---- how DataTypeOf describes a type ----

namespace fields {
template <class T>
concept HasCodec = requires(T& value, const DataNode& node, DataSource source) {
  Codec<T>::Read(value, node, source);
};
template <class T>
concept HasFields = requires(T& value) {
  value.ForEachField([](std::string_view, auto&) {});
};
template <class T>
concept IsMap = requires {
  typename T::key_type;
  typename T::mapped_type;
};
template <class T>
concept IsList = requires(T& list) {
  typename T::value_type;
  list.size();
  list.data();
};

template <class T>
void WriteValue(std::string_view name, const T& value, DataWriter& writer);  // defined in data.h

template <class T>
DataType MakeDataType() {
  DataType type{};
  type.size = sizeof(T);
  if constexpr (std::is_copy_assignable_v<T>)
    type.copy = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
  if constexpr (HasCodec<T>) {
    type.kind = DataType::Kind::Custom;
    if constexpr (std::is_base_of_v<RefBase, T>) type.addTarget = &T::AddTarget;
    type.read = [](void* value, const DataNode& node, DataSource source) {
      return Codec<T>::Read(*static_cast<T*>(value), node, source);
    };
    type.write = [](const void* value, DataWriter& writer) { Codec<T>::Write(*static_cast<const T*>(value), writer); };
  } else if constexpr (std::is_same_v<T, bool>) {
    type.kind = DataType::Kind::Bool;
  } else if constexpr (std::is_enum_v<T>) {
    static_assert(NamedEnum<T>, "an enumeration in a record needs its names: define it with ENUM");
    type.kind = DataType::Kind::Enum;
    type.isSigned = std::is_signed_v<std::underlying_type_t<T>>;
    type.names = &NamesOf(T{});
  } else if constexpr (std::is_integral_v<T>) {
    type.kind = DataType::Kind::Int;
    type.isSigned = std::is_signed_v<T>;
  } else if constexpr (std::is_floating_point_v<T>) {
    type.kind = DataType::Kind::Float;
  } else if constexpr (std::is_same_v<T, std::string>) {
    type.kind = DataType::Kind::Text;
  } else if constexpr (IsMap<T>) {
    using Key = typename T::key_type;
    type.kind = DataType::Kind::Map;
    type.element = &DataTypeOf<typename T::mapped_type>;
    type.key = &DataTypeOf<Key>;
    type.clear = [](void* map) { static_cast<T*>(map)->clear(); };
    type.insert = [](void* map, const void* key) -> void* {
      return &(*static_cast<T*>(map))[*static_cast<const Key*>(key)];
    };
    type.forEachEntry = [](const void* map, void* context, void (*visit)(void*, const void*, const void*)) {
      for (const auto& [key, value] : *static_cast<const T*>(map)) visit(context, &key, &value);
    };
    type.withNewKey = [](void* context, void (*use)(void*, void*)) {
      Key key{};
      use(context, &key);
    };
  } else if constexpr (IsList<T>) {
    using Element = typename T::value_type;
    type.kind = DataType::Kind::List;
    type.element = &DataTypeOf<Element>;
    type.count = [](const void* list) { return static_cast<const T*>(list)->size(); };
    type.at = [](void* list, size_t index) -> void* { return static_cast<T*>(list)->data() + index; };
    if constexpr (requires(T & list) { list.emplace_back(); }) {
      type.append = [](void* list) -> void* { return &static_cast<T*>(list)->emplace_back(); };
      type.removeLast = [](void* list) { static_cast<T*>(list)->pop_back(); };
      type.clear = [](void* list) { static_cast<T*>(list)->clear(); };
    }
  } else {
    static_assert(HasFields<T>, "this type needs a list of FIELDS, or a Codec");
    type.kind = DataType::Kind::Record;
    if constexpr (requires { requires std::is_default_constructible_v<typename T::FieldsBefore>; })
      type.base = &DataTypeOf<typename T::FieldsBefore>;
    T probe{};
    probe.ForEachField([&]<class F>(std::string_view name, F& field) {
      const size_t offset = reinterpret_cast<const char*>(&field) - reinterpret_cast<const char*>(&probe);
      type.fields.push_back({name, offset, &DataTypeOf<F>});
    });
    if constexpr (requires(const T& value) { value.ForEachProperty([](std::string_view, const auto&) {}); })
      type.writeProperties = [](const void* value, DataWriter& writer) {
        static_cast<const T*>(value)->ForEachProperty(
            [&](std::string_view name, const auto& property) { WriteValue(name, property, writer); });
      };
  }
  return type;
}
}  // namespace fields

template <class T>
const DataType& DataTypeOf() {
  static const DataType type = fields::MakeDataType<T>();
  return type;
}
