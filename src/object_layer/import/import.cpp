// The four imports. Each reads the numbers of the selected objects first: a walk through a job that
// copies are added to would meet them.
#include <cwchar>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/core/transaction.h"
#include "object_layer/import/copying.h"
#include "object_layer/survey/all_iterator.h"
#include "object_layer/survey/application.h"

namespace ODM {

namespace {

constexpr std::uint32_t groupSize = 1000;  // objects that share a transaction

/// Runs the transactions of one import.
class ImportC {
public:
  ImportC(JobImportMementoC& memento, d_DatabaseC& destination)
      : copying(memento, destination, counts.objects),
        memento_(memento),
        destination_(destination) {}

  /// What the work has copied is written and known to the memento afterwards, or neither. The work
  /// may run twice: what it names of an earlier import may have been deleted since, or be another
  /// object by now.
  template <class Work>
  void transact(const Work& work) {
    copying.lookCloser(false);
    try {
      attempt(work);
    } catch (const DbErrorC& error) {
      if (error.GetKind() != ERR_Reference_Violated && error.GetKind() != ERR_Duplicate_Key) {
        throw;
      }
      copying.lookCloser(true);
      attempt(work);
    }
  }

  /// Takes the step at each element of the walk. Elements share transactions: a commit for each
  /// would cost a flush. When a group is refused, its elements are taken one by one, up to the one
  /// whose error the caller gets.
  template <class Walk, class Step>
  void forEach(Walk walk, const Step& step) {
    while (walk.not_done()) {
      const Walk start(walk);
      std::uint32_t steps = 0;
      const auto takeGroup = [&](std::uint32_t most) {
        const Walk first(walk);
        transact([&] {
          walk = first;
          for (steps = 0; steps < most && walk.not_done(); walk.advance()) {
            ++steps;
            step(walk);
            if (counts.objects - kept_.objects >= groupSize) {
              most = steps;
            }
          }
        });
      };
      try {
        takeGroup(groupSize);
      } catch (const DbErrorC&) {
        if (steps <= 1) {
          throw;
        }
        const std::uint32_t refused = steps;
        walk = start;
        for (std::uint32_t i = 0; i < refused && walk.not_done(); ++i) {
          takeGroup(1);
        }
      }
    }
  }

  struct CountsT {
    std::uint32_t objects = 0;  // all that were made
    std::uint32_t newCodes = 0;
    std::uint32_t presentCodes = 0;
  };
  CountsT counts;
  CopyingC copying;

private:
  template <class Work>
  void attempt(const Work& work) {
    d_TransactionC transaction;
    transaction.begin();
    checkCreation(&destination_);
    try {
      work();
      transaction.checkpoint();
    } catch (...) {
      copying.forgetOpen();
      memento_.dropNotes();
      counts = kept_;
      throw;
    }
    memento_.keepNotes();
    kept_ = counts;
    transaction.commit();
  }

  JobImportMementoC& memento_;
  d_DatabaseC& destination_;
  CountsT kept_;
};

/// A walk over the objects that a query finds, as they are when it begins.
template <class T>
class SnapshotC {
public:
  SnapshotC(d_DatabaseC& database, const FilterC<T>* filter)
      : extent_(std::make_shared<d_ExtentC<T>>(&database)) {
    auto ids = std::make_shared<std::vector<std::uint32_t>>();
    d_TransactionC transaction;
    transaction.begin();
    d_IteratorC<T> found;
    extent_->select(filter, nullptr, found);
    for (d_RefC<T> each; found.next(each);) {
      ids->push_back(each.getObjectId().getUniqueId());
    }
    transaction.commit();
    ids_ = std::move(ids);
  }

  bool not_done() const { return place_ < ids_->size(); }
  void advance() { ++place_; }
  d_RefC<T> current() const { return extent_->create_ref_for_unique_id((*ids_)[place_]); }
  /// All that the walk has still before it.
  std::set<d_ObjectC::ObjectIdC> rest() const {
    std::set<d_ObjectC::ObjectIdC> objects;
    for (SnapshotC each(*this); each.not_done(); each.advance()) {
      objects.insert(each.current().getObjectId());
    }
    return objects;
  }

private:
  std::shared_ptr<const d_ExtentC<T>> extent_;  // copies of the walk share both
  std::shared_ptr<const std::vector<std::uint32_t>> ids_;
  std::size_t place_ = 0;
};

void checkDatabases(const d_DatabaseC* source, const d_DatabaseC* destination) {
  if (!source || !destination) {
    raise(ERR_Null_Pointer);
  }
}

/// Of the types that an import asks for.
d_Ref_AnyC currentItem(const AllIteratorC& log) {
  switch (log.getTypeOfCurrentItem()) {
    case AllIteratorTypes::IT_ZNT_Measurement:
      return log.getCurrentZNTMeasurement();
    case AllIteratorTypes::IT_Point_Result:
      return log.getCurrentPointResult();
    default:
      return log.getCurrentFeatureResult();
  }
}

/// Finds what a code list has already.
class CodeListC {
public:
  explicit CodeListC(d_DatabaseC& database) : groups_(&database), codes_(&database) {
    d_TransactionC transaction;
    transaction.begin();
    groups_.setup_iterator(nullptr, group_);
    codes_.setup_iterator(nullptr, code_);
    transaction.commit();
  }

  /// These give null when there is none.
  d_Ref_AnyC findGroup(const CodeGroupC& like) {
    const SortCriterionC<CodeGroupC> byName(SO_Ascending, CodeGroupTypes::SC_NAME);
    return groups_.find(group_, like, &byName, CT_Equal) ? group_.get_element() : d_Ref_AnyC();
  }
  bool hasShortCut(const CodeDescriptorC& like) {
    const SortCriterionC<CodeDescriptorC> order(SO_Ascending, CodeDescriptorTypes::SC_SHORTCUT);
    return like.getShortCut() != CodeDescriptorC::noShortCut &&
           codes_.find(code_, like, &order, CT_Equal);
  }
  /// One with the same id and the same use. Codes with one id lie side by side.
  d_Ref_AnyC findCode(const CodeDescriptorC& like) {
    const SortCriterionC<CodeDescriptorC> byId(SO_Ascending, CodeDescriptorTypes::SC_CODE_ID);
    if (!codes_.find(code_, like, &byId, CT_Equal)) {
      return {};
    }
    for (d_RefC<CodeDescriptorC> code; code_.next(code);) {
      if (std::wcscmp(code->getCodeId(), like.getCodeId()) != 0) {
        break;
      }
      if (code->getIntendedUse() == like.getIntendedUse()) {
        return code;
      }
    }
    return {};
  }

private:
  d_ExtentC<CodeGroupC> groups_;
  d_ExtentC<CodeDescriptorC> codes_;
  d_IteratorC<CodeGroupC> group_;
  d_IteratorC<CodeDescriptorC> code_;
};

}  // namespace

void JobC::prepareImport(JobImportMementoC& memento) {
  memento.clear();
}

void JobC::finishImport(JobImportMementoC& memento) {
  memento.clear();
}

// Points name the application that made them, and applications name points: a ring that need not
// fit into one transaction. So who names an application brings it alone; it gets its references
// when its turn comes.
std::uint32_t JobC::importApplications(d_DatabaseC* source, d_DatabaseC* destination,
                                       JobImportMementoC& memento,
                                       const FilterC<ApplicationC>* filter, bool importCodes) {
  checkDatabases(source, destination);
  if (importCodes) {
    raise(ERR_Not_Implemented);
  }
  // Free codes stay. What measurements name comes with them; its types stand before theirs.
  constexpr std::uint32_t leftOut = ((1u << (AllIteratorTypes::IT_ZNT_Measurement - 1)) - 1) |
                                    1u << (AllIteratorTypes::IT_Free_Code - 1);
  ImportC run(memento, *destination);
  SnapshotC<ApplicationC> each(*source, filter);
  run.copying.announce(each.rest());
  for (; each.not_done(); each.advance()) {
    const d_RefC<ApplicationC> application = each.current();
    const auto isKnown = [&] { return !run.copying.lookUp(application).is_null(); };
    const bool isThrough = memento.isThrough(application) && isKnown();
    AllIteratorC log;
    bool isThere = false;
    run.transact([&] {
      isThere = application.IsInDB();
      if (!isThere) {
        return;
      }
      application->selectAllRelatedItems(log, leftOut, nullptr);
      if (!isThrough && (isKnown() || !log.not_done())) {
        run.copying.bringApplication(application);
      }
    });
    if (!isThere) {
      continue;
    }
    // A new one comes with its first item: when that is refused, no empty application is left. And
    // somebody may delete it while its log comes, or work on with it after that has come.
    run.forEach(log, [&](const AllIteratorC& at) {
      const d_Ref_AnyC item = currentItem(at);
      if (!run.copying.lookUp(item).is_null() || (isThrough && !CopyingC::canCome(item))) {
        return;
      }
      if (!run.copying.lookUp(application).IsInDB()) {
        run.copying.bringApplication(application);
      }
      run.copying.bring(item);
    });
    memento.setThrough(application);
  }
  return run.counts.objects;
}

std::uint32_t JobC::importTechnicalPoints(d_DatabaseC* source, d_DatabaseC* destination,
                                          JobImportMementoC& memento,
                                          const FilterC<TechnicalPointC>* filter,
                                          bool importCodes) {
  checkDatabases(source, destination);
  if (importCodes) {
    raise(ERR_Not_Implemented);
  }
  ImportC run(memento, *destination);
  run.forEach(SnapshotC<TechnicalPointC>(*source, filter),
              [&](const auto& at) { run.copying.bring(at.current()); });
  return run.counts.objects;
}

std::uint32_t JobC::importCodeDescriptors(d_DatabaseC* source, d_DatabaseC* destination,
                                          JobImportMementoC& memento, std::uint32_t& numImported,
                                          std::uint32_t& numExisting,
                                          const FilterC<CodeDescriptorC>* filter) {
  checkDatabases(source, destination);
  ImportC run(memento, *destination);
  CodeListC present(*destination);
  // Somebody may have deleted a group and made it anew.
  const auto addGroup = [&](const auto& at) {
    const d_RefC<CodeGroupC> group = at.current();
    if (!run.copying.lookUp(group).IsInDB() && group.IsInDB()) {
      const d_Ref_AnyC found = present.findGroup(*group.ptr());
      found.is_null() ? void(run.copying.bring(group)) : memento.note(group, found);
    }
  };
  const auto addCode = [&](const auto& at) {
    const d_RefC<CodeDescriptorC> code = at.current();
    if (!run.copying.lookUp(code).is_null() || !code.IsInDB()) {
      return;
    }
    if (present.hasShortCut(*code.ptr())) {  // of another code, as it may be
      ++run.counts.presentCodes;
    } else if (const d_Ref_AnyC found = present.findCode(*code.ptr()); !found.is_null()) {
      memento.note(code, found);
      ++run.counts.presentCodes;
    } else {
      run.copying.bring(code);
      ++run.counts.newCodes;
    }
  };
  const auto report = [&] {
    numImported += run.counts.newCodes;
    numExisting += run.counts.presentCodes;
  };
  try {
    run.forEach(SnapshotC<CodeGroupC>(*source, nullptr), addGroup);
    run.forEach(SnapshotC<CodeDescriptorC>(*source, filter), addCode);
  } catch (...) {
    report();
    throw;
  }
  report();
  return run.counts.objects;
}

std::uint32_t JobC::importTransformationSet(const d_RefC<TransformationSetC>& source,
                                            d_DatabaseC* destination, JobImportMementoC& memento) {
  if (!destination) {
    raise(ERR_Invalid_Connection);
  }
  ImportC run(memento, *destination);
  if (!source.is_null()) {
    run.transact([&] {
      // A job that has had another one since lacks it.
      if (!run.copying.lookUp(source).IsInDB()) {
        // Raises when somebody has deleted it: 0 would say that it is there.
        (void)source.resolve();
        run.copying.bringAnew(source);
      }
    });
  }
  return run.counts.objects;
}

}  // namespace ODM
