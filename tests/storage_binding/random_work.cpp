/*
 * Makes random transactions from a seeded generator and carries them out twice, on maps in memory
 * and on the real databases, so that a test can compare the two. The planning keeps its own
 * picture of the ids a walk can find, and picks objects to change or remove from that alone.
 * Carrying out a step expects a transaction to be under way, except for the direct one, which goes
 * to the storage library. Reading a database back gives the same map form as the model.
 */
#include "storage_binding/random_work.h"

#include <iterator>

#include "object_layer/core/variant.h"
#include "storage_binding/storage.h"

using namespace ODM;

namespace surveyjob::test {

namespace {

d_RefC<ApplicationC> find(d_DatabaseC& database, const std::wstring& id) {
  d_IteratorC<ApplicationC> iterator;
  d_ExtentC<ApplicationC>(&database).setup_iterator(nullptr, iterator);
  for (d_RefC<ApplicationC> each; iterator.next(each);) {
    const ApplicationC* const application = each.ptr();  // null for one that goes with this commit
    if (application && application->getApplId() == id) {
      return each;
    }
  }
  return {};
}

// Spreads the text over entries of at most 200 characters with the keys "0", "1" and so on: a
// length of 450 gives 200, 200 and 50. Length 0 returns before the settings are asked for.
void setLength(ApplicationC& application, std::uint32_t length) {
  if (length == 0) {
    return;
  }
  GenericResultC& settings = *application.getGenericSettings("");
  for (std::uint32_t i = 0; i * 200 < length; ++i) {
    const std::string part(std::min(length - i * 200, 200u), 'x');
    settings.setVariant(std::to_string(i).c_str(),
                        VariantC(VariantC::VT_ASCIIString, part.c_str(), VariantC::wholeText));
  }
}

std::uint32_t lengthOf(const ApplicationC& application) {
  std::uint32_t length = 0;
  // An application without settings counts as length 0, which matches what a step of length 0
  // leaves in the model.
  if (const GenericResultC* settings = application.peekGenericSettings()) {
    for (const auto& [key, value] : settings->getPairs()) {
      std::uint32_t part = 0;
      value.getASCIIStringVal(&part);
      length += part;
    }
  }
  return length;
}

}  // namespace

RandomWork::Steps RandomWork::next(const TwoContents& contents) {
  TwoContents stored = contents;  // what can be found
  TwoContents now = contents;
  Steps steps;
  for (std::size_t count = 1 + random_() % 12; count > 0; --count) {
    Step step;
    step.database = static_cast<int>(random_() % 2);
    Contents& there = stored[step.database];
    const std::size_t choice = random_() % 20;
    // With no object to be found, the step is a create whatever the draw. Otherwise 0 to 8
    // creates, 9 to 13 changes, 14 to 17 removes, and 18 or 19 makes a checkpoint.
    step.kind = there.empty() || choice < 9 ? Step::create
                : choice < 14               ? Step::change
                : choice < 18               ? Step::remove
                                            : Step::checkpoint;
    step.type = static_cast<std::uint32_t>(15000 + random_() % 100);
    step.length = random_() % 3 == 0 ? static_cast<std::uint32_t>(random_() % 12000) : 0;
    // The number goes up for every step, also where the id is replaced below, so ids have gaps but
    // no repeats within one generator.
    step.id = L"A" + std::to_wstring(++lastId_);
    if (step.kind == Step::change || step.kind == Step::remove) {
      step.id = std::next(there.begin(), random_() % there.size())->first;
    }
    apply(step, now);
    // A removed id leaves both maps at once and is not picked again, while a created one can be
    // picked only after a checkpoint has copied both databases' contents.
    if (step.kind == Step::remove) {
      there.erase(step.id);
    } else if (step.kind == Step::checkpoint) {
      stored = now;
    }
    steps.push_back(std::move(step));
  }
  if (random_() % 4 == 0) {
    steps.push_back({Step::direct, static_cast<int>(random_() % 2),
                     L"D" + std::to_wstring(++lastId_), 15000, 0});
  }
  return steps;
}

void RandomWork::apply(const Step& step, TwoContents& contents) {
  Contents& there = contents[step.database];
  if (step.kind == Step::remove) {
    there.erase(step.id);
  } else if (step.kind == Step::create || step.kind == Step::direct) {
    there[step.id] = {step.type, step.length};
  } else if (step.kind == Step::change) {
    // Expects the id to be there, since a missing one would be added with length 0.
    there[step.id].first = step.type;
  }
}

void RandomWork::apply(const Step& step, const std::array<d_DatabaseC*, 2>& databases) {
  d_DatabaseC& database = *databases[step.database];
  switch (step.kind) {
    case Step::create:
      setLength(*createObject<ApplicationC>(&database, step.id.c_str(), 1, step.type), step.length);
      break;
    case Step::change:
      find(database, step.id)->setApplType(step.type);
      break;
    case Step::remove:
      find(database, step.id).delete_object();
      break;
    case Step::refused:  // the storage takes none without an id
      createObject<ApplicationC>(&database, L"", 1, step.type);
      break;
    case Step::checkpoint:
      d_TransactionC::current()->checkpoint();
      break;
    case Step::direct: {
      KV7_APPLICATION record;
      WStringC<32>(step.id.c_str()).convertToUtf8(record.ApplID, sizeof record.ApplID);
      record.Type = step.type;
      const short handle = KV7StorageC::of(database.getRegistryHandle()).getDbHandle();
      EXPECT_EQ(KV7_Add(handle, record), KV7_OK);
    }
  }
}

Contents contentsOf(d_DatabaseC& database) {
  Contents contents;
  inTransaction([&] {
    d_IteratorC<ApplicationC> iterator;
    d_ExtentC<ApplicationC>(&database).setup_iterator(nullptr, iterator);
    for (d_RefC<ApplicationC> each; iterator.next(each);) {
      contents[each->getApplId()] = {each->getApplType(), lengthOf(*each.ptr())};
    }
  });
  return contents;
}

}  // namespace surveyjob::test
