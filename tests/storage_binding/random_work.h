// Random transactions on two databases, and a model in memory of what they leave.
//
// The same seed gives the same transactions, so a test knows what another process was about to do.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "object_layer/core/extent.h"
#include "object_layer/survey/application.h"
#include "storage_binding/database_fixture.h"

namespace surveyjob::test {

/// Applications by their ids: type and the length of their settings.
using Contents = std::map<std::wstring, std::pair<std::uint32_t, std::uint32_t>>;
using TwoContents = std::array<Contents, 2>;

class RandomWork {
public:
  explicit RandomWork(std::uint32_t seed) : random_(seed) {}

  struct Step {
    /// The last one is a call of the storage library, behind the end of the transaction.
    enum Kind { create, change, remove, refused, checkpoint, direct } kind;
    int database;
    std::wstring id;
    std::uint32_t type;
    std::uint32_t length;
  };
  using Steps = std::vector<Step>;

  /// The next transaction, on databases with these contents.
  Steps next(const TwoContents& contents);

  static void apply(const Step& step, TwoContents& contents);
  static void apply(const Steps& steps, TwoContents& contents) {
    for (const Step& step : steps) {
      apply(step, contents);
    }
  }
  /// Within a transaction, a direct one outside.
  static void apply(const Step& step, const std::array<ODM::d_DatabaseC*, 2>& databases);

private:
  std::mt19937 random_;
  std::uint32_t lastId_ = 0;
};

/// What a database holds, read in a transaction of its own.
Contents contentsOf(ODM::d_DatabaseC& database);

}  // namespace surveyjob::test
