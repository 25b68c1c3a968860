// Runs of a program on one job: `write` commits objects, `change` is killed before it has committed
// its changes, `read` finds what the first one has left, `leave` ends while its tasks commit.
// Usage: objects write|change|read|leave DIRECTORY
#include <surveyjob/surveyjob.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <thread>

using namespace ODM;

namespace {

// Each run is a process of its own that connects to a directory, opens the job there and does one
// step. The step write must come first, because it creates the database that the others open. The
// step read checks values that change has overwritten without committing, so running it afterwards
// shows whether unfinished work left a trace. Both go through the same walk over the stakeouts,
// and a wrong value ends the process at once.
constexpr std::uint32_t stakeout = 20'000, traverse = 20'001;

// Ends with status 1 from wherever it is called, so callers need not pass errors on. The stack is
// not unwound, and an open transaction in main is not destroyed.
void expect(bool isRight, const char* what) {
  if (!isRight) {
    std::fprintf(stderr, "wrong: %s\n", what);
    std::exit(1);
  }
}

void write(DbDatabaseC& database) {
  // The days are out of order on purpose and day 2 gets the other type. A reader who filters and
  // sorts must therefore see 1 and then 3.
  for (const double day : {3.0, 1.0, 2.0}) {
    const DbApplicationC prototype(L"Survey", 1, day == 2 ? traverse : stakeout);
    DbApplicationC* const application = DbApplicationC::CreateApplication(&database, &prototype);
    application->SetCreationTime(60'000 + day);
    application->GetGenericSettings("Limits")->SetVariant(
        "day", DbVariantC(DbVariantC::VT_Double, day, DbVariantC::PQ_None));
  }
  DbJobAttachmentC* const plan = DbJobAttachmentC::CreateJobAttachment(&database);
  plan->SetKind(DbJobAttachmentC::K_File);
  plan->SetIdentifier(L"Plan");
  plan->SetFilePath("plans/bridge.dxf");
  database.GetJobObject()->SetClient(L"City of Bern");
}

/// Goes through the applications of one type in the order of their times.
template <class Each>
void forEachStakeout(DbDatabaseC& database, Each each) {
  const DbApplTypeFilterC filter(stakeout, false);
  const DbApplicationSortCriterionC byTime(SO_Ascending, DbApplicationC::SC_CREATION_TIME);
  DbApplicationIteratorC iterator;
  DbApplicationExtentC(&database).Select(&filter, &byTime, iterator);
  // Rises by 2 with each application: 1, 3, and 5 at the end. A final value of 5 thus proves that
  // there were exactly two.
  double expected = 1;
  for (DbApplicationRefC application; iterator.Next(application); expected += 2) {
    DbVariantC day;
    expect(application->PeekGenericSettings()->GetVariant("day", day), "the settings are gone");
    expect(day.GetDoubleVal() == expected, "the applications come in another order");
    // Called after the day has been checked, so a callback may overwrite the settings.
    each(*application.Ptr());
  }
  expect(expected == 5, "there are not two applications of the type");
}

DbJobAttachmentRefC findPlan(DbDatabaseC& database) {
  DbJobAttachmentIteratorC iterator;
  DbJobAttachmentExtentC(&database).SetupIterator(nullptr, iterator);
  DbJobAttachmentRefC plan;
  expect(iterator.Next(plan), "the attachment is gone");
  return plan;
}

void change(DbDatabaseC& database) {
  forEachStakeout(database, [](DbApplicationC& application) {
    application.SetApplId(L"Changed");
    application.GetGenericSettings("")->SetVariant("day", DbVariantC(DbVariantC::VT_Boolean, true));
  });
  findPlan(database).DeleteObject();
  database.GetJobObject()->SetClient(L"Nobody");
}

void read(DbDatabaseC& database) {
  forEachStakeout(database, [](const DbApplicationC& application) {
    expect(std::wcscmp(application.GetApplId(), L"Survey") == 0, "an application has changed");
  });
  const DbJobAttachmentRefC plan = findPlan(database);
  expect(std::wcscmp(plan->GetIdentifier(), L"Plan") == 0, "the attachment has another name");
  expect(std::strcmp(plan->GetFilePath(), "plans/bridge.dxf") == 0, "it names another file");
  expect(std::wcscmp(database.GetJobObject()->GetClient(), L"City of Bern") == 0,
         "the job has changed");
}

[[noreturn]] void leave(DbDatabaseC& database) {
  for (int task = 0; task < 4; ++task) {
    // The threads are never joined and hold the database by reference. It stays alive because it
    // belongs to main, to which this function does not return.
    std::thread([&database] {
      for (;;) {
        DbTransactionC transaction;
        transaction.Begin();
        write(database);
        transaction.Commit();
      }
    }).detach();
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  // Runs the exit handlers and destroys static objects while the threads are still writing.
  std::exit(0);
}

}  // namespace

int main(int, char** arguments) {
  const char* const run = arguments[1];
  DbConnectionC connection;
  connection.SelectStorageType(nullptr);
  connection.Connect(arguments[2]);
  if (std::strcmp(run, "write") == 0) {
    connection.CreateDatabase("BRIDGE");
  }
  DbDatabaseC database;
  database.UseConnection(&connection);
  database.Open("BRIDGE", AS_Read_Write);
  // Comes before the transaction of main begins, as each thread opens its own.
  if (std::strcmp(run, "leave") == 0) {
    leave(database);
  }
  DbTransactionC transaction;
  transaction.Begin();
  if (std::strcmp(run, "write") == 0) {
    write(database);
  } else if (std::strcmp(run, "change") == 0) {
    change(database);
    // This signal cannot be caught, so neither Commit nor any destructor or exit handler runs.
    std::raise(SIGKILL);
  } else {
    read(database);
  }
  transaction.Commit();
}
