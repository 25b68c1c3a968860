// What the tests of stored bytes share.
#pragma once

#include <string>

#include "object_layer/core/stream.h"
#include "object_layer/error_of.h"

namespace surveyjob::test {

// Turns a value into the bytes that it serializes and fills a value from such bytes; lengths are
// passed along, so zero bytes inside don't end the text.
template <class Value>
std::string stored(const Value& value) {
  ODM::OutStreamC stream;
  value.serialize(stream);
  return {stream.buffer(), stream.position()};
}

template <class Value>
void load(Value& value, const std::string& stored) {
  ODM::InStreamC stream(stored.data(), static_cast<std::uint32_t>(stored.size()));
  value.deserialize(stream);
}

}  // namespace surveyjob::test
