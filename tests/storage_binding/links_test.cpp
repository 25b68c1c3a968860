// Programs make, link and delete objects in any order, and a commit has to find one that the
// storage accepts: random transactions on objects that name each other, beside a list of who names
// whom.
#include <algorithm>
#include <map>
#include <random>
#include <vector>

#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_attribute_instance.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/parts_of.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// The values index rows, so the two lists must keep the same order, and kinds, being last, gives
// their number. A new kind needs its row at the same place: a row left out at the end would have a
// null create, which add() would call.
enum Kind {
  position,
  application,
  instrument,
  setup,
  calibration,
  correction,
  measurement,
  pointResult,
  feature,
  relation,
  featureResult,
  group,
  code,
  attribute,
  use,
  value,
  transformation,
  hybrid,
  pair,
  kinds
};

// One reference of a class: the kind of node it may name, and whether choose() also offers 0,
// which stands for null.
struct Link {
  Kind to;
  bool mayBeNull = false;
};
constexpr bool orNull = true;

// How to make one kind of object and what it names. link() writes the i-th chosen name through the
// i-th reference that PartsOf lists, so links must match those references from the first one on.
struct Row {
  d_ObjectC* (*create)(d_DatabaseC* database, const wchar_t* name);
  std::vector<Link> links;  // in the order in which the class lists its references
  bool isUnique = false;    // no two objects name the same ones
};

// Takes the setters for the name as template arguments. Without one the fold expands to nothing
// and the name goes unused, hence the attribute.
template <class T, auto... setName>
d_ObjectC* make(d_DatabaseC* database, [[maybe_unused]] const wchar_t* name) {
  T* const object = createObject<T>(database);
  (std::invoke(setName, object, name), ...);
  return object;
}

// For results, which get a fixed role name instead of the node's name.
template <class T>
d_ObjectC* makeResult(d_DatabaseC* database, const wchar_t*) {
  T* const object = createObject<T>(database);
  object->setRoleName("role");
  return object;
}

const Row rows[kinds] = {
    {[](d_DatabaseC* database, const wchar_t* name) -> d_ObjectC* {
       // The name goes to an abstract point made along with the technical one. It is no node of
       // its own, so this row has no link for it.
       auto* const object = createObject<TechnicalPointC>(database);
       object->setAbstractPoint(
           d_RefC<AbstractPointC>(createObject<AbstractPointC>(database, name)));
       return object;
     },
     {}},
    {make<ApplicationC, &ApplicationC::setApplId>, {{instrument, orNull}, {setup, orNull}}},
    {make<InstrumentInfoC>, {}},
    {make<ZNTInstrumentSetupC>, {{position}, {position, orNull}, {position, orNull}, {instrument}}},
    {make<ZNTCalibrationC>, {{instrument}}},
    {make<ZNTCorrectionC>, {}},
    {make<ZNTMeasurementC>, {{position}, {setup}, {calibration}, {application}, {correction}}},
    {makeResult<PointResultC>, {{position, orNull}, {application}}},
    {make<FeatureC, &FeatureC::setFeatureId>, {{application, orNull}}},
    {make<FeatureRelationC>, {{feature}, {feature}}, true},
    {makeResult<FeatureResultC>, {{feature}, {application}}},
    {make<CodeGroupC, &CodeGroupC::setName>, {}},
    {make<CodeDescriptorC, &CodeDescriptorC::setCodeId>, {{group, orNull}}},
    {make<CodeAttributeDescriptorC, &CodeAttributeDescriptorC::setAttrDescrName>, {{code}}},
    {[](d_DatabaseC* database, const wchar_t*) -> d_ObjectC* {
       auto* const object = createObject<CodeInstanceC>(database);
       // The owner stays null here and only its type is set. The feature comes with the second
       // link of this row.
       object->setOwner({}, CodeInstanceTypes::OT_Feature);
       return object;
     },
     {{code}, {feature}},
     true},
    {make<CodeAttributeInstanceC>, {{attribute}, {use}}, true},
    {make<TransformationC, &TransformationC::setName>, {}},
    {[](d_DatabaseC* database, const wchar_t* name) -> d_ObjectC* {
       // Passing parts makes the hybrid kind, yet the class is TransformationC as in the row
       // before. This is why expectStored() counts by class and not by kind.
       const Hybrid3dTrfParamC parts;
       return createObject<TransformationC>(database, name, 0.0, 0u, &parts);
     },
     {{transformation, orNull}, {hybrid, orNull}}},
    {[](d_DatabaseC* database, const wchar_t* name) -> d_ObjectC* {
       const TransformationControlPointC point(name, 50, {}, {}, {});
       auto* const object = createObject<ControlPointPairC>(database);
       object->setSourcePoint(point);
       object->setDestinationPoint(point);
       return object;
     },
     {{transformation}}},
};

// What the storage should hold for one object. The key in Nodes is its number, counted from 1, so
// that 0 is free for null.
struct Node {
  Kind kind;
  std::vector<int> names;  // 0 for null
  d_Ref_AnyC object;

  bool isNaming(int other) const { return std::ranges::find(names, other) != names.end(); }
};
using Nodes = std::map<int, Node>;

class LinksTest : public DatabaseTest {
protected:
  // Gives 0 to end - 1. The end must not be 0, so callers make sure first that there is something
  // to choose from.
  std::uint32_t below(std::size_t end) { return static_cast<std::uint32_t>(random() % end); }

  /// Whom an object could name, among its own kind only older ones; empty when there is nobody.
  std::vector<int> choose(Kind kind, int self) {
    std::vector<int> names;
    for (const Link& link : rows[kind].links) {
      // The parentheses give a size, not a value: one element, which is 0, when null is allowed,
      // and otherwise an empty list.
      std::vector<int> choice(link.mayBeNull ? 1 : 0);
      for (const auto& [number, node] : nodes) {
        // Taking only lower numbers of its own kind keeps hybrids from naming each other in a
        // circle. The last condition keeps an object from naming the same one twice, so a setup
        // with three points has three different ones, though null may repeat.
        if (node.kind == link.to && (link.to != kind || number < self) &&
            std::ranges::find(names, number) == names.end()) {
          choice.push_back(number);
        }
      }
      // One link that cannot be filled gives up the whole choice. A kind without links also
      // returns an empty list, so add() has to compare sizes to tell the two apart.
      if (choice.empty()) {
        return {};
      }
      names.push_back(choice[below(choice.size())]);
    }
    // The order counts: {1, 2} and {2, 1} are different. The object itself is among the nodes, so
    // choosing the names it already has counts as taken too, and relink() then leaves it alone.
    const bool isTaken = rows[kind].isUnique && std::ranges::any_of(nodes, [&](auto& each) {
                           return each.second.kind == kind && each.second.names == names;
                         });
    return isTaken ? std::vector<int>() : names;
  }
  // Changes the list and the object together, so that they agree after each step. Every name other
  // than 0 must be in nodes, or at() throws.
  void link(int number, const std::vector<int>& names) {
    Node& node = nodes.at(number);
    node.names = names;
    d_ObjectC& object = *node.object.resolve();
    // The references are written directly through pointers below, so the object has to be told
    // that it changes.
    object.mark_modified();
    const PartsOf parts(object);
    for (std::size_t i = 0; i < names.size(); ++i) {
      *parts.references[i] = names[i] != 0 ? nodes.at(names[i]).object : d_Ref_AnyC();
    }
  }
  void add() {
    const auto kind = static_cast<Kind>(below(kinds));
    const std::vector<int> names = choose(kind, last + 1);
    // With no calibration yet, a measurement gets 0 names for its 5 links and nothing is made. A
    // group has 0 of 0 and is made. The number is used up only in the second case.
    if (names.size() == rows[kind].links.size()) {
      const std::wstring name = L"N" + std::to_wstring(++last);
      // The node goes in without names first, because link() looks it up by its number and then
      // fills them in.
      nodes[last] = {kind, {}, d_Ref_AnyC(rows[kind].create(&job->database, name.c_str()))};
      link(last, names);
    }
  }
  void relink(int number) {
    if (const std::vector<int> names = choose(nodes.at(number).kind, number); !names.empty()) {
      link(number, names);
    }
  }
  /// Two of a kind that must not name the same ones.
  void exchange(int number) {
    const Kind kind = nodes.at(number).kind;
    const auto other = std::ranges::find_if(
        nodes, [&](const auto& each) { return each.first != number && each.second.kind == kind; });
    // Only these kinds are unique and have links that a swap can bring into conflict: if the first
    // object were written before the second changes, both would name the same ones for a moment.
    if ((kind == relation || kind == use) && other != nodes.end()) {
      // This must be a copy, as the first link() overwrites the names of the node.
      const std::vector<int> names = nodes.at(number).names;
      link(number, other->second.names);
      link(other->first, names);
    }
  }
  /// With all that name it.
  void remove(int number) {
    if (nodes.at(number).kind == position && !nodes.at(number).object.hasUniqueId()) {
      return;  // a new point needs a position
    }
    // The list grows while the loop runs over it, which is why it goes by index. Removing an
    // instrument adds the setups and calibrations that name it, and a later turn adds the
    // measurements that name those. A link that may be null counts as well.
    std::vector<int> gone = {number};
    for (std::size_t i = 0; i < gone.size(); ++i) {
      for (const auto& [other, node] : nodes) {
        if (node.isNaming(gone[i]) && std::ranges::find(gone, other) == gone.end()) {
          gone.push_back(other);
        }
      }
    }
    // Objects are deleted in any order, also before those that name them, so the order the storage
    // needs is left to the commit.
    std::ranges::shuffle(gone, random);
    for (const int each : gone) {
      nodes.at(each).object.delete_object();
      nodes.erase(each);
    }
  }
  void expectStored() {
    // Classes get an entry only while a node of them exists, so the extents compared below are
    // those of classes with at least one object.
    std::map<DomainClassIDEnumT, std::uint32_t> counts;
    for (const auto& [number, node] : nodes) {
      SCOPED_TRACE(number);
      ++counts[node.object.getObjectId().getClassId()];
      const PartsOf parts(*node.object.resolve());
      for (std::size_t i = 0; i < node.names.size(); ++i) {
        EXPECT_TRUE(*parts.references[i] ==
                    (node.names[i] != 0 ? nodes.at(node.names[i]).object : d_Ref_AnyC()));
      }
    }
    for (const auto& [classId, count] : counts) {
      // The caller owns the extent that is created here. Its count finds objects that were left
      // behind or stored twice, which following the references of known nodes would not show.
      const std::unique_ptr<ExtentImplI> extent(
          job->connection.getStorage()->getClassMapper(classId)->createExtentImpl());
      EXPECT_EQ(extent->cardinality(), count) << classId;
    }
  }

  // The fixed seed makes a failing round come again in the next run.
  std::mt19937 random{1};
  // Declared before nodes, so that the references in nodes are destroyed first and the job after
  // them.
  std::unique_ptr<OpenJob> job = newJob();
  Nodes nodes;
  // The highest number given so far. It does not go back after an abort, so no number is used for
  // two objects.
  int last = 0;
};

}  // namespace

TEST_F(LinksTest, ComeAndGoInAnyOrder) {
  // Stops after the first round that fails, since later ones would build on a list that no longer
  // matches the storage.
  for (int round = 0; round < 1000 && !HasFailure(); ++round) {
    SCOPED_TRACE(round);
    const Nodes before = nodes;
    d_TransactionC transaction;
    transaction.begin();
    // 0 to 29 steps, so some transactions commit nothing.
    for (std::uint32_t steps = below(30); steps > 0; --steps) {
      // Below 100 nodes every second step adds one on average, from then on every eighth, which
      // keeps the number from growing without end. The test for empty comes first because below()
      // needs something to choose from.
      if (nodes.empty() || below(nodes.size() < 100 ? 2 : 8) == 0) {
        add();
      } else {
        // Numbers have gaps after removals, so a position in the map is drawn and not a number.
        const int number = std::next(nodes.begin(), below(nodes.size()))->first;
        switch (below(8)) {
          case 0:
            exchange(number);
            break;
          case 1:
          case 2:
            remove(number);
            break;
          default:
            relink(number);
        }
      }
    }
    // About one round in five is given up. The list then returns to its state before the round,
    // and the check below shows whether the objects did too.
    if (below(5) == 0) {
      transaction.abort();
      nodes = before;
    } else {
      ASSERT_NO_THROW(transaction.commit());
    }
    nodes = Nodes(nodes);  // copies of references know the numbers of new objects
    inTransaction([&] { expectStored(); });
  }
}
