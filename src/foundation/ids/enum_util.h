// Converts a text to a member of an enumeration. The text is the member's name or its number.
#pragma once

#include <charconv>
#include <optional>

#include "engine/base/fields.h"

template <NamedEnum T>
struct EnumUtil {
  static std::optional<T> Parse(std::string_view text) {
    if (const std::optional<T> member = ::Parse<T>(text)) return member;
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(T(value)) : std::nullopt;
  }
};
