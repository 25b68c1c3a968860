// A commit is one operation: each job holds all of it or nothing, whatever fails on the way.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "object_layer/error_of.h"
#include "storage_binding/random_work.h"
#include "support/directory_image.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

constexpr const char* names[] = {"FIRST", "SECOND"};

std::uint32_t rounds(std::uint32_t usually) {
  // With the variable set to 4, rounds(250) gives 1000; without it, 250.
  const char* const factor = std::getenv("SURVEYJOB_TEST_ROUNDS");  // so many times as long
  return usually * (factor ? static_cast<std::uint32_t>(std::atoi(factor)) : 1);
}

// Opens both jobs by name, so makeJobs must have run in the same directory before. The pointers
// from databases() hold only as long as this object does.
struct TwoJobs {
  explicit TwoJobs(const std::string& directory)
      : first(directory, names[0]), second(directory, names[1]) {}
  std::array<d_DatabaseC*, 2> databases() { return {&first.database, &second.database}; }
  TwoContents contents() { return {contentsOf(first.database), contentsOf(second.database)}; }

  OpenJob first;
  OpenJob second;
};

void makeJobs(const std::string& directory) {
  OpenJob maker(directory);
  for (const char* name : names) {
    maker.connection.createDatabase(name);
  }
}

// What a transaction did before it ended, and the contents at its last checkpoint and at its end.
struct Outcome {
  // 0 when neither a step nor the commit has thrown.
  std::uint32_t error;
  TwoContents kept;
  TwoContents tried;
};

// Plays the steps on the jobs and on a model side by side. Direct steps are passed over inside the
// transaction, and the first of them follows once the commit has succeeded. With aborts set, the
// transaction is left without a commit, and kept stays at the last checkpoint or, without one, at
// before.
Outcome run(const RandomWork::Steps& steps, TwoJobs& jobs, const TwoContents& before, bool aborts) {
  Outcome outcome{0, before, before};
  const auto isDirect = [](const auto& step) { return step.kind == RandomWork::Step::direct; };
  outcome.error = errorOf([&] {
    d_TransactionC transaction;
    transaction.begin();
    for (const RandomWork::Step& step : steps) {
      if (isDirect(step)) {
        continue;
      }
      // The model goes first, so that tried already includes the step if the jobs throw in it,
      // while kept moves on only after a checkpoint has come back.
      RandomWork::apply(step, outcome.tried);
      RandomWork::apply(step, jobs.databases());
      if (step.kind == RandomWork::Step::checkpoint) {
        outcome.kept = outcome.tried;
      }
    }
    if (!aborts) {
      transaction.commit();
      outcome.kept = outcome.tried;
    }
  });
  const auto direct = std::ranges::find_if(steps, isDirect);
  if (direct != steps.end() && outcome.error == 0 && !aborts) {
    // This stands outside errorOf, so an exception from a direct step leaves run altogether.
    RandomWork::apply(*direct, jobs.databases());
    RandomWork::apply(*direct, outcome.tried);
    outcome.kept = outcome.tried;
  }
  return outcome;
}

class CommitTest : public DatabaseTest {
protected:
  CommitTest() { makeJobs(directory); }
};

}  // namespace

TEST_F(CommitTest, LeavesWhatTheModelSays) {
  RandomWork work(1);
  std::mt19937 random(1);
  TwoContents model;
  std::uint32_t failures = 0;
  auto jobs = std::make_unique<TwoJobs>(directory);
  for (std::uint32_t round = 0; round < rounds(250); ++round) {
    SCOPED_TRACE(round);
    RandomWork::Steps steps = work.next(model);
    // Fate 0 adds a step that is refused, 1 ends without a commit, 2 to 4 go through undisturbed,
    // and 5 to 7 meet a failing disk.
    const std::size_t fate = random() % 8;
    if (fate == 0) {
      steps.push_back({RandomWork::Step::refused, static_cast<int>(round % 2), L"", 15000, 0});
    }
    Outcome outcome;
    if (fate < 5) {
      outcome = run(steps, *jobs, model, fate == 1);
    } else {
      // A failure still pending after the commit would hit the direct step, whose exceptions run
      // does not catch.
      std::erase_if(steps, [](auto& step) { return step.kind == RandomWork::Step::direct; });
      // The disk is gone at the end of this branch, before the jobs are opened again.
      TestDisk disk(false);
      disk.failAt(1 + random() % 60, surveyjob::platform::FileError::diskFull, random() % 600,
                  fate == 5);
      outcome = run(steps, *jobs, model, false);
    }
    failures += outcome.error != 0;
    if (fate >= 5) {
      // After a failure the jobs may have to be opened again to tell what is in them.
      jobs.reset();
      // The reset has closed the old pair already. Assigning alone would open the new pair while
      // the old one still had the files.
      jobs = std::make_unique<TwoJobs>(directory);
    }
    const TwoContents now = jobs->contents();
    for (int i = 0; i < 2; ++i) {
      // Only after error 10005 may a job hold what was tried; after any other outcome it has to
      // hold what was kept. Each job is judged by itself, so one may have the new contents and the
      // other the old, but neither a mixture.
      const bool isTried = outcome.error == 10005 && now[i] == outcome.tried[i];
      ASSERT_TRUE(isTried || now[i] == outcome.kept[i]) << outcome.error << " in " << names[i];
    }
    // As either state may have been right, the next round is drawn from what the jobs really hold.
    model = now;
  }
  // If hardly any round failed, the checks above would have said little about failures.
  EXPECT_GT(failures, 20u);
}

namespace {

// Counts the transactions that are acknowledged.
const ChildProgram worker("random transactions", [](ChildContext& context) {
  // The worker is a process of its own and goes through no test fixture, so it starts the binding
  // itself. Its arguments are the directory and the seed.
  startStorageBinding();
  TwoJobs jobs(context.arguments[0]);
  RandomWork work(static_cast<std::uint32_t>(std::stoul(context.arguments[1])));
  TwoContents model;
  for (std::uint32_t round = 0; round < 40; ++round) {
    const Outcome outcome = run(work.next(model), jobs, model, false);
    EXPECT_EQ(outcome.error, 0u);
    model = outcome.tried;
    // Counted only once run is back. A kill between the commit and this line leaves the counter
    // one behind, which is why statesFrom also gives the state after the next transaction.
    ++context.counters[0];
  }
  return 0;
});

/// All states that the transaction behind so many acknowledged ones goes through.
std::vector<TwoContents> statesFrom(std::uint32_t seed, std::uint64_t acknowledged) {
  // The same seed with the same models draws the same steps as the worker did, so nothing but the
  // seed and the count has to be passed on.
  RandomWork work(seed);
  TwoContents model;
  for (; acknowledged > 0; --acknowledged) {
    RandomWork::apply(work.next(model), model);
  }
  std::vector<TwoContents> states{model};
  // The steps are drawn once, before the loop changes the model. A change, a checkpoint, another
  // change and a direct step give four states: before all, at the checkpoint, before the direct
  // step and at the end.
  for (const RandomWork::Step& step : work.next(model)) {
    if (step.kind == RandomWork::Step::direct) {
      // A direct step comes after the commit, so the contents without it may be found as well.
      states.push_back(model);
    }
    RandomWork::apply(step, model);
    if (step.kind == RandomWork::Step::checkpoint) {
      states.push_back(model);
    }
  }
  states.push_back(model);
  return states;
}

// Each job may match a state of its own, as the two need not have got equally far.
void expectOneOf(const std::vector<TwoContents>& states, const std::string& directory) {
  const TwoContents now = TwoJobs(directory).contents();
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(std::ranges::any_of(states, [&](const auto& state) { return state[i] == now[i]; }))
        << names[i];
  }
}

}  // namespace

TEST_F(CommitTest, IsWholeAfterAKill) {
  std::mt19937 random(2);
  for (std::uint32_t round = 0; round < rounds(12); ++round) {
    SCOPED_TRACE(round);
    const std::string own = directory + std::to_string(round) + '/';
    makeJobs(own);
    // The round is the seed too, for the worker here and for statesFrom below; both must get the
    // same one.
    ChildProcess child(worker, {own, std::to_string(round)},
                       {1 + random() % 1500, static_cast<std::uint32_t>(random())});
    (void)child.wait();
    expectOneOf(statesFrom(round, child.counter(0)), own);
  }
}

TEST_F(CommitTest, IsWholeAfterAPowerCut) {
  constexpr std::uint32_t seed = 3;
  std::vector<DiskEvent> events;
  std::vector<std::size_t> acknowledged;  // how many events each transaction had seen at its end
  {
    TestDisk disk;
    const std::string own = directory + "cut/";
    // The jobs are made while the disk records, because the image below is built up from an empty
    // directory by these events alone.
    makeJobs(own);
    TwoJobs jobs(own);
    RandomWork work(seed);
    TwoContents model;
    // The first entry counts what making and opening the jobs took, so entry n belongs to n
    // finished transactions.
    acknowledged.push_back(disk.events().size());
    for (int i = 0; i < 25; ++i) {
      const Outcome outcome = run(work.next(model), jobs, model, false);
      ASSERT_EQ(outcome.error, 0u);
      model = outcome.tried;
      acknowledged.push_back(disk.events().size());
    }
    events = disk.events();
  }
  Random random(4);
  DirectoryImage image;
  // About rounds(60) cuts are tried, spread evenly: 1000 events give a cut at every 16th. The
  // lower bound of 1 keeps the remainder below from dividing by zero.
  const std::size_t every = std::max<std::size_t>(1, events.size() / rounds(60));
  for (std::size_t count = 0; count < events.size(); ++count) {
    image.apply(events[count]);
    // The event has been applied already, so the image stays complete where no cut is tried.
    // Before the first entry the jobs are not fully there and nothing can be expected of them.
    if (count + 1 < acknowledged.front() || count % every != 0) {
      continue;
    }
    SCOPED_TRACE(count);
    const std::string place = directory + "after/";
    std::filesystem::remove_all(place);
    std::filesystem::create_directories(place);
    for (const auto& [path, bytes] : image.afterPowerCut(random)) {
      // The files move from cut/ to after/; the 4 is the length of "cut/".
      if (path.starts_with(directory + "cut/")) {
        putFile(place + path.substr(directory.size() + 4), bytes);
      }
    }
    // The files were put there without the storage library, which therefore has to look for its
    // projects again.
    KV7_ForceProjectListRefresh(true);
    // With entries 10, 14 and 20 and 16 events applied, upper_bound stops at the 20, at index 2,
    // so one transaction was surely finished. The second may be there in any of its states.
    const auto done = std::ranges::upper_bound(acknowledged, count + 1) - acknowledged.begin() - 1;
    expectOneOf(statesFrom(seed, static_cast<std::uint64_t>(done)), place);
  }
}
