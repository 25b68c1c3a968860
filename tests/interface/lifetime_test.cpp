// Handles and the objects behind them go in any order. Most of what these tests are for is seen by
// the address sanitizer.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <numeric>
#include <vector>

#include "interface/job.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// The storages are a member of the fixture, so they are there before the body of a test begins and
// outlast its local handles. Their constructor also starts the interface, which has to come before
// the first handle.
struct Lifetimes : testing::Test {
  Storages storages;
};

using Handles = std::vector<std::unique_ptr<API::BaseC>>;

/// Makes the handles anew for each order in which they can be destroyed. What is left is used after
/// each step: it works, or says that there is nothing any more.
void destroyInEveryOrder(const std::function<Handles()>& make,
                         const std::function<void(const API::BaseC&)>& use) {
  // This first call of `make` only counts the handles. It has to return the same number each time,
  // since `order` holds places in the list. The orders grow as a factorial: 720 for six handles,
  // 5040 for seven.
  std::vector<std::size_t> order(make().size());
  // `next_permutation` reaches all orders only when it starts from the ascending one. The loop
  // tests at its end, so that this one is tried as well.
  std::iota(order.begin(), order.end(), 0);
  do {
    Handles handles = make();
    for (const std::size_t next : order) {
      // The handle is destroyed but its place stays, so the other numbers in `order` remain right.
      handles[next] = nullptr;
      for (const auto& handle : handles) {
        if (handle) {
          use(*handle);
        }
      }
    }
  } while (std::next_permutation(order.begin(), order.end()));
}

// Runs the call if the handle is of this class and passes over it otherwise, so a `use` can list
// one `callAs` for each class. The call may succeed or fail with one of `errors`. With an empty
// list it has to work whatever else has been destroyed.
template <class Handle, class Call>
void callAs(const API::BaseC& handle, std::initializer_list<std::uint32_t> errors, Call call) {
  if (const auto* const typed = dynamic_cast<const Handle*>(&handle)) {
    const std::uint32_t error = errorOf([&] { call(*typed); });
    EXPECT_TRUE(error == 0 || std::ranges::find(errors, error) != errors.end()) << error;
  }
}

}  // namespace

// A result given to an application becomes part of it, and the handle it came from then shows the
// same object. One that already has an owner is copied instead.
TEST_F(Lifetimes, OfResultsThatAreGivenAway) {
  destroyInEveryOrder(
      [] {
        auto first = std::make_unique<DbApplicationC>();
        auto second = std::make_unique<DbApplicationC>();
        auto result = std::make_unique<DbGenericResultC>("R");
        result->SetVariant("n", DbVariantC(DbVariantC::VT_Long, 1, 0));
        first->SetGenericResult(result.get());
        second->SetGenericSettings(first->GetGenericResult(""));  // copied
        // The result belongs to `first` since the line above, so `second` gets a copy. The two
        // comparisons below tell the cases apart.
        second->SetGenericResult(result.get());
        EXPECT_EQ(objectOf(*first->PeekGenericResult()), objectOf(*result));
        EXPECT_NE(objectOf(*second->PeekGenericResult()), objectOf(*result));
        auto accessor = std::make_unique<DbGenericResultAccessorC>(result.get());
        auto reference = std::make_unique<DbApplicationRefC>(first.get());
        std::unique_ptr<DbObjectC> clone(first->Clone());
        // The raw pointers of the handles are all used before this point, because moving them into
        // the list leaves the local pointers null.
        Handles handles;
        handles.push_back(std::move(first));
        handles.push_back(std::move(second));
        handles.push_back(std::move(result));
        handles.push_back(std::move(accessor));
        handles.push_back(std::move(reference));
        handles.push_back(std::move(clone));
        return handles;
      },
      [](const API::BaseC& handle) {
        // Holds for both applications and the clone: each must still have its result when the
        // handle it was set from is gone, so no error is allowed.
        callAs<DbApplicationC>(handle, {}, [](const DbApplicationC& application) {
          DbVariantC value;
          EXPECT_TRUE(application.PeekGenericResult()->GetVariant("n", value));
        });
        // The object behind this handle belongs to the first application, so the handle may find
        // nothing once that is destroyed. The accessor depends on it in the same way.
        callAs<DbGenericResultC>(handle, {ERR_Null_Pointer},
                                 [](auto& result) { result.GetCapacity(); });
        callAs<DbGenericResultAccessorC>(handle, {ERR_Null_Pointer},
                                         [](auto& a) { a.GetCapacity(); });
        // A reference to an object that no database holds does not fail when the object goes.
        // `IsNull` and `Ptr` have to agree before and after.
        callAs<DbApplicationRefC>(handle, {}, [](const DbApplicationRefC& reference) {
          EXPECT_EQ(reference.IsNull(), reference.Ptr() == nullptr);
        });
      });
}

TEST_F(Lifetimes, OfWhatCodesMake) {
  // Both lambdas hold this by reference, which is fine as `destroyInEveryOrder` returns before it
  // goes.
  const DbVariantC depth(DbVariantC::VT_Double, 1.5, DbVariantC::PQ_Distance);
  destroyInEveryOrder(
      [&] {
        auto attribute = std::make_unique<DbCodeAttributeDescriptorC>(L"depth");
        // The default is set before the choices and the containers are taken from the attribute:
        // it becomes the only choice, and the containers carry it as "_d".
        attribute->SetDefault(depth);
        attribute->ModifyCodeAttrDescrStatus(64, 0);
        attribute->Append2ChoiceList(attribute->GetDefault());
        std::unique_ptr<DbGenericResultC> values(attribute->PeekValueContainer());
        auto application = std::make_unique<DbApplicationC>();
        application->SetGenericResult(attribute->PeekValueContainer());
        std::unique_ptr<DbCodeAttributeInstanceC> value(attribute->CreateAttributeInstance(false));
        auto code = std::make_unique<DbCodeDescriptorC>(L"manhole");
        std::unique_ptr<DbCodeInstanceC> instance(code->CreateCodeInstance(true));
        value->SetCodeInstance(instance.get());
        // A second handle to the set inside the instance, made from the object behind it. It does
        // not own the set, so it may find nothing once the instance is gone.
        auto set = std::make_unique<DbCodeAttributeInstanceSetC>(
            objectOf(*instance->GetCodeAttributeInstanceSet()));
        Handles handles;
        handles.push_back(std::move(attribute));
        handles.push_back(std::move(values));
        handles.push_back(std::move(application));
        handles.push_back(std::move(value));
        handles.push_back(std::move(code));
        handles.push_back(std::move(instance));
        handles.push_back(std::move(set));
        return handles;
      },
      [&](const API::BaseC& handle) {
        callAs<DbCodeAttributeDescriptorC>(handle, {}, [&](auto& attribute) {
          DbVariantC choice;
          // Copied anew at each step, so the list of choices and the default must be whole even
          // after the others have gone.
          DbCodeAttributeDescriptorC copy(attribute);
          EXPECT_TRUE(copy.GetFirstChoiceListItem(choice));
          EXPECT_TRUE(choice == attribute.GetDefault());
        });
        const auto expectValues = [&](const DbGenericResultC& values) {
          DbVariantC value;
          EXPECT_TRUE(values.GetVariant("_d", value));
          EXPECT_TRUE(value == depth);
        };
        // No error is allowed, so the values have to outlive the attribute from which they were
        // taken.
        callAs<DbGenericResultC>(handle, {}, expectValues);
        callAs<DbApplicationC>(handle, {}, [&](const DbApplicationC& application) {
          expectValues(*application.PeekGenericResult());
        });
        callAs<DbCodeAttributeInstanceC>(handle, {}, [&](const DbCodeAttributeInstanceC& value) {
          EXPECT_TRUE(value.GetAttributeValue() == depth);
          // The value keeps its number without its descriptor, but it complies only as long as the
          // descriptor exists. Both sides change together when the attribute is destroyed.
          EXPECT_EQ(value.CheckComplianceWithDescriptor() == DbCodeAttributeInstanceC::CC_Compliant,
                    value.GetCodeAttributeDescriptor().Ptr() != nullptr);
          // Nothing is expected of the pointer. The call only must not fail or touch an instance
          // that is gone.
          value.GetCodeInstance().Ptr();
        });
        callAs<DbCodeDescriptorC>(handle, {}, [](const DbCodeDescriptorC& code) {
          // The attribute was never added to this code, so the set is empty from the start.
          EXPECT_TRUE(code.GetCodeAttributeDescriptorSet()->IsEmpty());
        });
        callAs<DbCodeInstanceC>(handle, {}, [](const DbCodeInstanceC& instance) {
          EXPECT_EQ(instance.GetDescriptor().IsNull(), !instance.GetDescriptor().Ptr());
        });
        callAs<DbCodeAttributeInstanceSetC>(handle, {ERR_Null_Pointer},
                                            [](auto& set) { EXPECT_TRUE(set.IsEmpty()); });
      });
}

// Lists follow the rule of the results: the first list takes the entry itself, the second gets a
// copy because the entry already has an owner.
TEST_F(Lifetimes, OfEntriesInLists) {
  destroyInEveryOrder(
      [] {
        auto point = std::make_unique<DbTechnicalPointC>();
        auto given = std::make_unique<DbAveragePointListEntryC>(point.get());
        auto other = std::make_unique<DbAveragePointListEntryC>();
        auto list = std::make_unique<DbSimpleAveragePointListC>();
        auto second = std::make_unique<DbSimpleAveragePointListC>();
        auto manager = std::make_unique<DbAverageManagerC>();
        list->AddEntry(given.get());
        list->AddEntry(other.get());
        second->AddEntry(list->GetFirstEntry());  // copied
        EXPECT_EQ(objectOf(*list->GetFirstEntry()), objectOf(*given));
        // Asking twice gives the same handle, not a new one for each call. It also puts the list
        // back at its first entry, from which the next lines go on.
        EXPECT_EQ(list->GetFirstEntry(), list->GetFirstEntry());
        EXPECT_NE(objectOf(*second->GetFirstEntry()), objectOf(*given));
        // Moves on to `other`, which was made without a point, and so makes it the current entry
        // that is removed next.
        EXPECT_EQ(list->GetNextEntry()->GetTechPoint().Ptr(), nullptr);
        EXPECT_EQ(list->RemoveCurrentEntry(), nullptr);
        // The removed entry is destroyed with its removal, so its handle is empty although nobody
        // has destroyed the handle.
        EXPECT_EQ(errorOf([&] { other->GetDiffPos(); }), ERR_Null_Pointer);
        manager->SetAveragePointList(list.get());
        manager->SetAveragePointPrototype(point.get());
        Handles handles;
        handles.push_back(std::move(point));
        handles.push_back(std::move(given));
        handles.push_back(std::move(other));
        handles.push_back(std::move(list));
        handles.push_back(std::move(second));
        handles.push_back(std::move(manager));
        return handles;
      },
      [](const API::BaseC& handle) {
        callAs<DbTechnicalPointC>(handle, {}, [](auto& point) { point.GetUniqueId(); });
        // `given` shows an entry that belongs to the list and may find nothing when the list is
        // gone. `other` has been empty since the removal.
        callAs<DbAveragePointListEntryC>(handle, {ERR_Null_Pointer}, [](auto& entry) {
          entry.GetTechPoint().Ptr();
          entry.GetTimeStamp();
        });
        // One entry is left in `list` after the removal and one copy is in `second`. Neither
        // number may change when the handles of the entries or the point go.
        callAs<DbSimpleAveragePointListC>(handle, {},
                                          [](auto& list) { EXPECT_EQ(list.GetSize(), 1u); });
        callAs<DbAverageManagerC>(handle, {}, [](auto& manager) { manager.GetPreferredDatum(); });
      });
}

TEST_F(Lifetimes, OfConnectionsAndDatabases) {
  // Each round opens the same database in the storages of the fixture, after the handles of the
  // round before have all been destroyed.
  destroyInEveryOrder(
      [] {
        auto connection = std::make_unique<DbConnectionC>();
        connection->SelectStorageType(nullptr);
        connection->Connect("");
        auto database = std::make_unique<DbDatabaseC>();
        database->UseConnection(connection.get());
        database->Open("A", AS_Read_Write);
        EXPECT_EQ(objectOf(*database->GetConnection()), objectOf(*connection));
        auto transaction = std::make_unique<DbTransactionC>();
        transaction->Begin();
        auto reference =
            std::make_unique<DbApplicationRefC>(DbApplicationC::CreateApplication(database.get()));
        // Stores the new application while the transaction goes on, so the rounds also cover a
        // reference to an object that is already stored.
        transaction->Checkpoint();
        auto extent = std::make_unique<DbApplicationExtentC>(database.get());
        auto iterator = std::make_unique<DbApplicationIteratorC>();
        extent->SetupIterator(nullptr, *iterator);
        Handles handles;
        handles.push_back(std::move(connection));
        handles.push_back(std::move(database));
        handles.push_back(std::move(transaction));
        handles.push_back(std::move(reference));
        handles.push_back(std::move(extent));
        handles.push_back(std::move(iterator));
        return handles;
      },
      [](const API::BaseC& handle) {
        callAs<DbConnectionC>(handle, {}, [](auto& c) { c.IsAlreadyUsedByDatabase(); });
        // A database may outlive its connection, but then it says that it is not connected.
        callAs<DbDatabaseC>(handle, {ERR_Not_Connected}, [](const DbDatabaseC& database) {
          database.GetConnection();
          database.GetSize();
        });
        callAs<DbTransactionC>(handle, {}, [](auto& transaction) { transaction.Is_active(); });
        // Two things can be missing here, the database or the transaction, and which one is
        // reported depends on the order.
        callAs<DbApplicationRefC>(handle, {ERR_Database_Closed, ERR_No_Transaction},
                                  [](auto& reference) { reference.Ptr(); });
        callAs<DbApplicationExtentC>(handle, {ERR_Database_Closed},
                                     [](auto& extent) { extent.Cardinality(); });
        callAs<DbApplicationIteratorC>(handle, {ERR_Database_Closed},
                                       [](auto& i) { i.GetElement(); });
      });
}

// The observer destroys the database and its connection while the database is still calling it.
TEST_F(Lifetimes, OfDatabasesThatAnObserverDestroys) {
  struct Leaver : DatabaseObserverI {
    // Assigning null empties the pointer before it deletes the job, so a further notification
    // finds nothing left to delete.
    void notify(const DatabaseEventC*) override { job = nullptr; }
    std::unique_ptr<Job> job = std::make_unique<Job>();
  } observer;
  observer.job->database.RegisterObserver(&observer);
  DbTransactionC transaction;
  transaction.Begin();
  // The notification must not come before the commit: these lines still reach the database through
  // `observer.job`, which would be null.
  DbApplicationC::CreateApplication(&observer.job->database);
  DbApplicationC::CreateApplication(&observer.job->database);
  transaction.Commit();
  EXPECT_FALSE(transaction.Is_active());
}

// Four rounds: the object is only new or already stored, and it is deleted through the handle it
// was created with or through another one. In each of them the other handles must become empty.
TEST_F(Lifetimes, OfDeletedObjects) {
  Job job;
  DbTransactionC transaction;
  for (const bool isStored : {false, true}) {
    for (const bool byOwnHandle : {false, true}) {
      transaction.Begin();
      DbApplicationC* const own = DbApplicationC::CreateApplication(&job.database);
      if (isStored) {
        transaction.Checkpoint();
      }
      // On the heap, because `DeleteObject` destroys the handle it is given together with the
      // object. `view` stays on the stack and must only be emptied.
      auto* const other = new DbApplicationC(objectOf(*own));
      const DbApplicationC view(objectOf(*own));
      const DbApplicationRefC reference(own);
      DbObjectC::DeleteObject(byOwnHandle ? own : other);
      EXPECT_EQ(errorOf([&] { view.GetVersion(); }), ERR_Null_Pointer);
      EXPECT_EQ(view.DbObjectC::GetImpl(), nullptr);
      if (byOwnHandle) {
        EXPECT_EQ(errorOf([&] { other->SetVersion(1); }), ERR_Null_Pointer);
        // `DeleteObject` took `own` in this case, so the empty handle `other` is left for the test
        // to destroy.
        delete other;
      }
      // The transaction is still active, so the reference gives null and not an error.
      EXPECT_EQ(reference.Ptr(), nullptr);
      transaction.Commit();
      EXPECT_EQ(DbApplicationExtentC(&job.database).Cardinality(), 0u);
    }
  }
  // For an object outside a database it matters which handle is deleted. Only `mine`, which made
  // the object, takes it along.
  auto* const mine = new DbApplicationC;
  const DbApplicationC view(objectOf(*mine));
  DbObjectC::DeleteObject(new DbApplicationC(objectOf(view)));  // only the handle
  EXPECT_EQ(view.GetVersion(), 0u);
  DbObjectC::DeleteObject(mine);
  EXPECT_EQ(errorOf([&] { view.GetVersion(); }), ERR_Null_Pointer);
  DbObjectC::DeleteObject(nullptr);
}

// Handles to stored objects are emptied by the commit, while references last and find the object
// again in the next transaction.
TEST_F(Lifetimes, EndWithTheTransactionForStoredObjects) {
  Job job;
  DbTransactionC transaction;
  transaction.Begin();
  DbApplicationC* const created = DbApplicationC::CreateApplication(&job.database);
  const DbApplicationC view(objectOf(*created));
  // A handle to a part of the application. It has to be emptied along with the whole.
  const DbGenericResultC settings(objectOf(*created->GetGenericSettings("S")));
  const DbApplicationRefC reference(created);
  DbApplicationC* const deletedHandle = DbApplicationC::CreateApplication(&job.database);
  const DbApplicationRefC second(deletedHandle);
  delete deletedHandle;  // leaves the object where it is
  // The reference still reaches the object without the handle that created it, and the commit
  // stores it, as the last line shows.
  EXPECT_EQ(second->GetVersion(), 0u);
  transaction.Commit();
  EXPECT_EQ(errorOf([&] { view.GetVersion(); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { settings.GetResultType(); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { reference.Ptr(); }), ERR_No_Transaction);
  transaction.Begin();
  EXPECT_STREQ(reference->PeekGenericSettings()->GetResultType(), "S");
  EXPECT_NE(second.Ptr(), nullptr);
}

// The caller owns the handle that `CreateJob` returns, so unlike the application above it can
// still be read after the commit.
TEST_F(Lifetimes, OfJobsThatAreMadeInADatabase) {
  Job job;
  DbTransactionC transaction;
  transaction.Begin();
  const std::unique_ptr<DbJobC> made(DbJobC::CreateJob(&job.database));
  made->SetName(L"mine");
  const std::unique_ptr<DbJobC> copy(DbJobC::CreateJob(&job.database, made.get()));
  transaction.Commit();
  EXPECT_STREQ(copy->GetName(), L"mine");  // it is nobody else's
}

// A list made without an argument shows the very filters it was given, while one made with true
// has to keep its own. The filters end with the inner block, so what is read afterwards cannot be
// theirs.
TEST_F(Lifetimes, OfFiltersInLists) {
  std::unique_ptr<DbAnyFilterC> clone;
  DbApplicationFilterListC owning(true), copy;
  {
    DbApplTypeFilterC types(15000, false);
    DbApplDomainFilterC domains(1);
    DbApplicationFilterListC naming;
    naming.AppendFilter(&types);
    naming.AppendFilter(&domains);
    // Null is passed over: after the two filters the list ends.
    naming.AppendFilter(nullptr);
    EXPECT_EQ(errorOf([&] { naming.AppendFilter(&types); }), ERR_Filters_Clash);
    EXPECT_EQ(objectOf(*naming.GetFirstFilter()), objectOf(types));
    EXPECT_EQ(objectOf(*naming.GetNextFilter()), objectOf(domains));
    EXPECT_EQ(naming.GetNextFilter(), nullptr);
    // The filters of the appended list become entries of this one, so the first entry below is the
    // type filter and not a list.
    owning.AppendFilter(&naming);
    copy = owning;
    // `naming` only points to filters that are about to go, so its clone must have copies of them.
    clone.reset(naming.Clone());
  }
  for (auto* const list : {&owning, &copy, static_cast<DbApplicationFilterListC*>(clone.get())}) {
    // Getting the first filter also sets where `GetNextFilter` goes on, so it has to come before
    // it for each list.
    auto* const types = dynamic_cast<DbApplTypeFilterC*>(list->GetFirstFilter());
    ASSERT_NE(types, nullptr);
    EXPECT_EQ(types->GetApplicationTypeAt(0), 15000u);
    EXPECT_EQ(list->GetNextFilter()->GetFilterType(), 102u);
  }
}

// An accessor without a result refuses access, but `Detach` then just gives null. `Create` gives
// it a result of its own, and `Detach` hands that to the caller.
TEST_F(Lifetimes, OfResultsThatAccessorsMake) {
  DbApplicationC application;
  DbGenericResultAccessorC accessor;
  EXPECT_EQ(errorOf([&] { accessor.GetCapacity(); }), ERR_Null_Pointer);
  EXPECT_EQ(accessor.Detach(), nullptr);
  accessor.Create();
  accessor.SetVariant("n", DbVariantC(DbVariantC::VT_Boolean, true));
  const DbGenericResultAccessorC copy(accessor);
  const std::unique_ptr<DbGenericResultC> result(accessor.Detach());
  EXPECT_STREQ(result->GetResultType(), "");
  application.SetGenericResult(result.get());
  // After `Detach` the accessor is used again, now for the result that the application holds. The
  // copy made before must still find its value.
  accessor.AttachApplResult(&application);
  DbVariantC value;
  EXPECT_TRUE(accessor.GetVariant("n", value));
  EXPECT_TRUE(copy.GetVariant("n", value));
  EXPECT_EQ(errorOf([&] { accessor.AttachApplResult(nullptr); }), ERR_Null_Pointer);
}
