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
    std::shared_ptr<void>& memory = all_[place<Memory>];
    if (!memory) [[unlikely]] {
      make<Memory>(memory);
    }
    return *static_cast<Memory*>(memory.get());
  }

private:
  template <class Memory>
  [[gnu::noinline]] static void make(std::shared_ptr<void>& memory) {
    memory = std::make_shared<Memory>();
  }

  // The types have their places before any function runs.
  static inline std::size_t places = 0;
  template <class Memory>
  static inline const std::size_t place = places++;

  std::vector<std::shared_ptr<void>> all_{places};
};

}  // namespace surveyjob::storage
