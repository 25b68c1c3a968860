// What goes wrong deep inside an operation (a damaged page, a failing disk) ends it by this
// exception. The operations of record_file.h catch it, take the changes back and return the status.
#pragma once

#include <new>

#include "record_engine/status.h"

namespace surveyjob::engine {

struct Failure {
  Status status;
};

inline void require(bool condition, Status otherwise = Status::badPage) {
  if (!condition) {
    throw Failure{otherwise};
  }
}

/// The status that a body answers or fails with.
template <class Body>
Status guarded(Body&& body) {
  try {
    return body();
  } catch (const Failure& failure) {
    return failure.status;
  } catch (const std::bad_alloc&) {
    return Status::outOfMemory;
  }
}

}  // namespace surveyjob::engine
