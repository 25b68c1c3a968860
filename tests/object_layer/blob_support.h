// What the tests of stored bytes share.
#pragma once

#include <gtest/gtest.h>
#include <surveyjob/errors.h>

#include <string>
#include <string_view>

#include "object_layer/core/stream.h"

// Bytes with zeros among them, written as a literal.
inline std::string bytes(std::string_view text) {
  return std::string(text);
}

template <class Value>
std::string stored(Value const& value) {
  ODM::OutStreamC stream;
  value.serialize(stream);
  return {stream.buffer(), stream.position()};
}

template <class Value>
void load(Value& value, std::string const& stored) {
  ODM::InStreamC stream(stored.data(), static_cast<std::uint32_t>(stored.size()));
  value.deserialize(stream);
}

// The number of the error that the call raises, 0 for none.
template <class Call>
std::uint32_t errorOf(Call call) {
  try {
    call();
    return 0;
  } catch (ODM::DbErrorC const& error) {
    return error.GetKind();
  }
}
