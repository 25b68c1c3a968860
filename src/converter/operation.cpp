// Runs PROJ: makes an operation from its definition and brings places through it.
#include "converter/operation.h"

#include <locale.h>
#include <proj.h>

#include <cmath>

namespace surveyjob::converter {

struct Operation::Handles {
  PJ_CONTEXT* context = proj_context_create();
  PJ* operation = nullptr;

  Handles() = default;
  Handles(const Handles&) = delete;
  Handles& operator=(const Handles&) = delete;
  ~Handles() {
    proj_destroy(operation);
    proj_context_destroy(context);
  }
};

Operation::Operation(const std::string& definition) : handles_(std::make_unique<Handles>()) {
  if (!handles_->context) {
    throw std::bad_alloc();
  }
  // Whatever the level, some of its messages would go to standard error.
  proj_log_func(handles_->context, nullptr, [](void*, int, const char*) {});
  // PROJ reads numbers in the program's language: wrongly where the decimal point takes several
  // bytes, as in Pashto, or when another thread sets a language meanwhile. So here it has none.
  static const locale_t none = ::newlocale(LC_ALL_MASK, "C", nullptr);
  const locale_t former = ::uselocale(none);
  handles_->operation = proj_create(handles_->context, definition.c_str());
  ::uselocale(former);
  if (!handles_->operation) {
    const int error = proj_context_errno(handles_->context);
    const char* reason = error ? proj_context_errno_string(handles_->context, error) : nullptr;
    throw CVT::ConversionErrorC("The projection is not defined: " +
                                std::string(reason ? reason : "invalid parameters"));
  }
}

Operation::~Operation() = default;

Triple Operation::forward(const Triple& place) const {
  return transform(PJ_FWD, place);
}

Triple Operation::inverse(const Triple& place) const {
  return transform(PJ_INV, place);
}

Triple Operation::transform(int direction, const Triple& place) const {
  PJ* operation = handles_->operation;
  proj_errno_reset(operation);
  const PJ_COORD to = proj_trans(operation, static_cast<PJ_DIRECTION>(direction),
                                 proj_coord(place.first, place.second, place.third, 0));
  if (const int error = proj_errno(operation)) {
    const char* reason = proj_context_errno_string(handles_->context, error);
    throw CVT::ConversionErrorC("The position can't be converted: " +
                                std::string(reason ? reason : "outside the projection"));
  }
  if (!std::isfinite(to.xyz.x) || !std::isfinite(to.xyz.y) || !std::isfinite(to.xyz.z)) {
    throw CVT::ConversionErrorC("The position can't be converted: outside the projection");
  }
  return {to.xyz.x, to.xyz.y, to.xyz.z};
}

}  // namespace surveyjob::converter
