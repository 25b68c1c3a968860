// What goes wrong deep inside an operation (a damaged page, a failing disk) ends it by this
// exception. The operations of record_file.h catch it, take the changes back and return the status.
#pragma once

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

}  // namespace surveyjob::engine
