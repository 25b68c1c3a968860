// The parameters of a projection or a transformation: the record and the object hold the same plain
// structure, the kind says which one.
#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <type_traits>
#include <variant>

#include "object_layer/core/raise.h"

namespace ODM {

/// The place of a kind's structure in a record's block, and the class that holds it in an object.
template <class Parameters, auto member>
struct ParameterKind {
  template <class Block>
  static void write(const auto& parameters, Block& block) {
    using Values = std::remove_reference_t<decltype(block.*member)>;
    new (&(block.*member)) Values(static_cast<const Parameters&>(parameters).values);
  }
  template <class Base, class Block>
  static std::unique_ptr<Base> read(const Block& block) {
    auto parameters = std::make_unique<Parameters>();
    parameters->values = block.*member;
    return parameters;
  }
};

/// All kinds of a family, 1 first. Kind 0 has no parameters.
template <class Base, class... Kinds>
struct ParameterKinds {
  static_assert(sizeof...(Kinds) + 1 == std::variant_size_v<typename Base::AnyValues>,
                "A kind is missing");

  template <class Block>
  static void write(const Base& parameters, Block& block) {
    std::uint32_t kind = 0;
    ((++kind == parameters.getKind() ? Kinds::write(parameters, block) : void()), ...);
  }
  /// Null for kind 0.
  template <class Block>
  static std::unique_ptr<Base> read(std::uint32_t kind, const Block& block) {
    if (kind > sizeof...(Kinds)) {
      raise(ERR_Invalid_Enum_Value);
    }
    std::unique_ptr<Base> parameters;
    std::uint32_t each = 0;
    ((++each == kind ? void(parameters = Kinds::template read<Base>(block)) : void()), ...);
    return parameters;
  }
};

}  // namespace ODM
