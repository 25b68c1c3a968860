// How tests look at errors.
#pragma once

#include <surveyjob/errors.h>

#include <cstdint>
#include <exception>

namespace surveyjob::test {

/// The number of the error that the call raises; 0 for none, 1 for a foreign one.
template <class Call>
std::uint32_t errorOf(Call call) {
  try {
    call();
    return 0;
  } catch (const ODM::DbErrorC& error) {
    return error.GetKind();
  } catch (const std::exception&) {
    return 1;
  }
}

}  // namespace surveyjob::test
