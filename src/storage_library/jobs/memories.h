// Structures of any types, one of each: whoever needs one declares it where he uses it.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

namespace surveyjob::storage {

class Memories {
public:
  /// The one of this type, made when somebody asks for it first.
  template <class Memory>
  Memory& of() {
    if (place<Memory> >= all_.size()) {
      all_.resize(place<Memory> + 1);
    }
    std::shared_ptr<void>& memory = all_[place<Memory>];
    if (!memory) {
      memory = std::make_shared<Memory>();
    }
    return *static_cast<Memory*>(memory.get());
  }

private:
  static inline std::size_t places = 0;
  template <class Memory>
  static inline const std::size_t place = places++;

  std::vector<std::shared_ptr<void>> all_;
};

}  // namespace surveyjob::storage
