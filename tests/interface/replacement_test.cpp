// Within one transaction a name goes from one object to another: nobody has to know in which order
// a commit writes.
#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <string>
#include <vector>

#include "interface/stored_job.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// The tests commit a starting state, then exchange, hand on or free names and references in one
// further transaction, and read the outcome afterwards. The commit has to find a workable order
// itself, since many of these changes would break a uniqueness rule or leave a reference to
// something deleted if they were written one by one. Where a commit must be refused, the tests
// look at the error and at what is left. The references line and part are set by the constructor
// and used across transactions.
class Replacement : public StoredJobTest {
protected:
  using Objects = std::vector<DbRefAnyC>;

  Replacement() {
    commit([&] {
      line = addFeature(L"line");
      part = addFeature(L"part");
    });
  }

  DbFeatureC* addFeature(const wchar_t* id) {
    auto* const feature = DbFeatureC::CreateFeature(&job->database);
    feature->SetFeatureId(id);
    return feature;
  }
  /// Of a new point.
  DbTechnicalPointC* addPosition(const wchar_t* id) {
    // The point is made together with the position because a commit refuses a point without one,
    // as the case of P5 further down shows.
    auto* const point = DbAbstractPointC::CreateAbstractPoint(&job->database);
    point->SetPointId(id);
    auto* const position = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    position->SetAbstractPoint(point);
    return position;
  }
  /// Whatever there can be only one of.
  Objects addAll() {
    // The returned list has the code before height, use and value, which depend on it. Deleting in
    // this order removes the code while its dependants are still there, and the commit has to cope
    // with that.
    DbDatabaseC* const database = &job->database;
    auto* const position = addPosition(L"P1");
    const DbVectorC prototype(L"V1");
    auto* const relation = DbFeatureRelationC::CreateFeatureRelation(database);
    relation->SetParentFeature(line);
    relation->SetChildFeature(part);

    auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(database);
    code->SetCodeId(L"oak");
    code->SetShortCut(17);
    auto* const height = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(database);
    height->SetAttrDescrName(L"height");
    height->SetCodeDescriptor(code);
    DbCodeInstanceC* const use = code->CreateCodeInstance(false);
    use->SetOwner(position->GetAbstractPoint());
    DbCodeAttributeInstanceC* const value = height->CreateAttributeInstance(false);
    value->SetCodeInstance(use);
    DbVectorC* const vector = DbVectorC::CreateVector(database, &prototype);
    return {position, position->GetAbstractPoint(),
            vector,   addFeature(L"L1"),
            relation, code,
            height,   use,
            value};
  }
  /// How many points, vectors, features, relations, codes, uses of codes and their values there
  /// are.
  std::string count() {
    // The numbers are joined without a separator, so a digit can be matched to its kind only while
    // every count is below ten. In "1131111" the 3 stands for the features line, part and L1.
    // Abstract points and attribute descriptors aren't counted.
    std::string counts;
    commit([&] {
      const DbDatabaseC* const database = &job->database;
      for (const std::uint32_t each :
           {DbTechnicalPointExtentC(database).Cardinality(),
            DbVectorExtentC(database).Cardinality(), DbFeatureExtentC(database).Cardinality(),
            DbFeatureRelationExtentC(database).Cardinality(),
            DbCodeDescriptorExtentC(database).Cardinality(),
            DbCodeInstanceExtentC(database).Cardinality(),
            DbCodeAttributeInstanceExtentC(database).Cardinality()}) {
        counts += std::to_string(each);
      }
    });
    return counts;
  }

  DbFeatureRefC line, part;
};

}  // namespace

TEST_F(Replacement, TakesTheNamesOfWhatIsDeleted) {
  Objects present;
  commit([&] { present = addAll(); });
  // The second round deletes what the first one made as a replacement, so an object that has taken
  // over a name must be able to give it up again.
  for (int i = 0; i < 2; ++i) {
    commit([&] {
      for (DbRefAnyC& each : present) {
        each.DeleteObject();
      }
      present = addAll();
    });
  }
  reopen();
  EXPECT_EQ(count(), "1131111");
  commit([&] {
    // The count has just shown a single use, so the first element is taken without a check. Its
    // owner must be found under the name P1, although two earlier points of that name have gone.
    DbCodeInstanceIteratorC uses;
    DbCodeInstanceExtentC(&job->database).SetupIterator(nullptr, uses);
    const DbAbstractPointRefC owner = uses.GetElement()->GetOwner();
    EXPECT_STREQ(owner->GetPointId(), L"P1");
  });
}

TEST_F(Replacement, TakesTheNameOfWhatGetsAnotherOne) {
  commit([&] {
    line->SetFeatureId(L"former line");
    addFeature(L"line");
  });
  commit([&] {
    // A chain: the new feature needs "former line", which line gives up for "part", which part
    // gives up for a free name. Writing the new feature first would meet the old holder of its
    // name.
    part->SetFeatureId(L"former line 2");
    line->SetFeatureId(L"part");
    addFeature(L"former line");
  });
  EXPECT_EQ(count(), "0040000");
  // One that somebody keeps is refused, whatever else goes.
  EXPECT_EQ(errorOf([&] {
              commit([&] {
                part.DeleteObject();
                addFeature(L"line");
              });
            }),
            ERR_Duplicate_Key);
  EXPECT_EQ(count(), "0040000");
}

// An import commits a thousand objects at once: who corrects the data must know which one it was.
TEST_F(Replacement, IsRefusedWithTheNameOfTheObject) {
  const auto addCode = [&](const wchar_t* id) {
    auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
    code->SetCodeId(id);
    return code;
  };
  DbTechnicalPointRefC point;
  DbCodeDescriptorRefC oak;
  DbApplicationRefC survey;
  // The state that the cases run into: P2 and P4 exist, a result ties P4 to the application, and
  // the feature line uses the code oak. Every case must be refused, since the next one relies on
  // this state.
  commit([&] {
    const DbApplicationC program(L"Survey", 0, 20'000);
    survey = DbApplicationC::CreateApplication(&job->database, &program);
    addPosition(L"P2");
    point = addPosition(L"P4");
    auto* const result = DbPointResultC::CreatePointResult(&job->database);
    result->SetApplication(survey);
    result->SetTechnicalPoint(point);
    result->SetRoleName("seen");
    oak = addCode(L"oak");
    oak->CreateCodeInstance(false)->SetOwner(line);
  });
  // The message must end with name, and relation is the kind of object that stands in the way of a
  // deletion or is missing; it is empty for other troubles. Deletions are called on a copy of the
  // reference, because later cases still use oak.
  const struct {
    std::function<void()> work;
    std::string name;
    std::string relation = "";
  } cases[] = {
      {[&] {
         // Only P2 exists already, so the message must pick the second of three new objects. A new
         // position is reported as TechPoint, a point that is merely renamed as AbstractPoint.
         for (const wchar_t* id : {L"P1", L"P2", L"P3"}) {
           addPosition(id);
         }
       },
       "TechPoint P2"},
      {[&] { point->GetAbstractPoint()->SetPointId(L"P2"); }, "AbstractPoint P2"},
      {[&] {
         addCode(L"elm");
         addCode(L"oak");
       },
       "CodeDescriptor oak"},
      {[&] { DbCodeDescriptorRefC(oak).DeleteObject(); }, "CodeDescriptor oak", "CodeInstance"},
      {[&] { DbApplicationRefC(survey).DeleteObject(); }, "Application Survey", "PointResult"},
      {[&] {
         // Fetched first, because the position that leads to the point is deleted next. The result
         // made above still belongs to P4, and the refusal must name the point.
         DbAbstractPointRefC id = point->GetAbstractPoint();
         DbTechnicalPointRefC(point).DeleteObject();
         id.DeleteObject();
       },
       "AbstractPoint P4", "PointResult"},
      {[&] {
         for (int i = 0; i < 2; ++i) {
           auto* const height =
               DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
           height->SetAttrDescrName(L"height");
           height->SetCodeDescriptor(oak);
         }
       },
       "CodeAttributeDescriptor height"},
      {[&] { DbAbstractPointC::CreateAbstractPoint(&job->database)->SetPointId(L"P5"); },
       "AbstractPoint P5"},
      {[&] { addPosition(L"P\n6"); }, "TechPoint P\n6"},
      {[&] { addPosition(L""); }, "TechPoint without id or name"},
      {[&] { DbCodeInstanceExtentC(&job->database).CreateRefForUniqueId(77)->GetOwner(); },
       "CodeInstance number 77"},
      {[&] { DbZNTMeasurementC::CreateZNTMeasurement(&job->database); }, "ZNTMeasurement",
       "Application"}};
  for (const auto& each : cases) {
    // Stays empty if the commit goes through, and then the comparison below fails.
    std::string message;
    try {
      commit(each.work);
    } catch (const DbErrorC& error) {
      message = error.what();
    }
    // The relation comes directly before the object: deleting oak must end with a line for
    // CodeInstance and then one for CodeDescriptor oak. Only the end of the message is compared.
    const std::string relation = each.relation.empty() ? "" : "\n\t\tRelation to: " + each.relation;
    EXPECT_TRUE(message.ends_with(relation + "\n\t\tObject: " + each.name + '\n')) << message;
  }
  // These reasons may stand anywhere in the message. The first name has 20 characters where 16 are
  // allowed, and its ä and ß must come out in the encoding of this literal.
  const std::pair<std::function<void()>, const char*> reasons[] = {
      {[&] { addCode(L"Bäume am Straßenrand"); },
       "\nMore than 16 characters: Bäume am Straßenrand\n"},
      {[&] {
         auto* const age =
             DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
         age->SetAttrDescrName(L"age");
         age->SetCodeDescriptor(oak);
         age->ModifyCodeAttrDescrStatus(1, 0);  // a choice list, which is empty
       },
       " failed with result 3\n"}};
  for (const auto& [work, reason] : reasons) {
    try {
      commit(work);
      ADD_FAILURE() << reason;
    } catch (const DbErrorC& error) {
      EXPECT_TRUE(std::strstr(error.what(), reason)) << error.what();
    }
  }
}

TEST_F(Replacement, GivesPositionsToTheRightPoint) {
  DbTechnicalPointRefC first, second;
  commit([&] {
    first = addPosition(L"P1");
    second = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    second->SetAbstractPoint(first->GetAbstractPoint());
  });
  // In the first round the shared point becomes "old", and a new P1 gets a new position as well as
  // second. In the second round "old" becomes "older", and the new "old" gets only second, so its
  // sole position is one that existed before. The P1 that second leaves keeps the position made in
  // the first round.
  for (const bool hasNewPosition : {true, false}) {
    commit([&] {
      first->GetAbstractPoint()->SetPointId(hasNewPosition ? L"old" : L"older");
      auto* const point = DbAbstractPointC::CreateAbstractPoint(&job->database);
      point->SetPointId(hasNewPosition ? L"P1" : L"old");
      if (hasNewPosition) {
        DbTechnicalPointC::CreateTechnicalPoint(&job->database)->SetAbstractPoint(point);
      }
      second->SetAbstractPoint(point);
    });
    commit([&] {
      EXPECT_STREQ(first->GetAbstractPoint()->GetPointId(), hasNewPosition ? L"old" : L"older");
      EXPECT_STREQ(second->GetAbstractPoint()->GetPointId(), hasNewPosition ? L"P1" : L"old");
    });
  }
}

// The second point gets the number that the first one had.
TEST_F(Replacement, TakesNoPointForADeletedOne) {
  DbTechnicalPointRefC first, second, third;
  commit([&] {
    first = addPosition(L"P1");
    second = addPosition(L"P2");
    third = addPosition(L"P3");
  });
  commit([&] {
    DbAbstractPointRefC left = first->GetAbstractPoint();
    // The positions move on by one: first goes to P2 and second to P3, where third already is. P1
    // is left without a position and can be deleted.
    first->SetAbstractPoint(second->GetAbstractPoint());
    second->SetAbstractPoint(third->GetAbstractPoint());
    left.DeleteObject();
    // The checkpoint lies within the transaction, so the lines below read before the commit.
    DbTransactionC::Current()->Checkpoint();
    const DbAbstractPointRefC point = first->GetAbstractPoint();
    ASSERT_TRUE(point.Ptr());
    EXPECT_STREQ(point->GetPointId(), L"P2");
  });
}

// Neither object can have its new name before the other one has given it up.
TEST_F(Replacement, ExchangesNames) {
  DbCodeDescriptorRefC oak, elm;
  DbCodeInstanceRefC use;
  const auto addCode = [&](const wchar_t* id, std::uint32_t shortCut) {
    auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
    code->SetCodeId(id);
    code->SetShortCut(shortCut);
    return code;
  };
  commit([&] {
    oak = addCode(L"oak", 1);
    elm = addCode(L"elm", 2);
    use = oak->CreateCodeInstance(false);
    use->SetOwner(line);
  });
  commit([&] {
    // After this line both codes have shortcut 2, and two lines later both features are called
    // "part". Such a state in between must do no harm; what counts is the state at the commit.
    oak->SetShortCut(2);
    elm->SetShortCut(1);
    line->SetFeatureId(L"part");
    part->SetFeatureId(L"line");
  });
  commit([&] {
    EXPECT_EQ(oak->GetShortCut(), 2u);
    EXPECT_EQ(elm->GetShortCut(), 1u);
    EXPECT_STREQ(line->GetFeatureId(), L"part");
    EXPECT_STREQ(part->GetFeatureId(), L"line");
    EXPECT_STREQ(oak->GetCodeId(), L"oak");
  });
  // Another code takes the place of one that is in use.
  commit([&] {
    // By now oak has shortcut 2, so the new code claims both its id and its shortcut. The use has
    // to move in the same transaction, because a code in use can't be deleted.
    use->SetDescriptor(addCode(L"oak", 2));
    oak.DeleteObject();
  });
  commit([&] {
    EXPECT_STREQ(use->GetDescriptor()->GetCodeId(), L"oak");
    EXPECT_EQ(DbCodeDescriptorExtentC(&job->database).Cardinality(), 2u);
  });
  // What is refused leaves every name.
  EXPECT_EQ(errorOf([&] {
              commit([&] {
                // Shortcut 2 belongs to the new oak, so the commit is refused although elm would
                // make 1 free for ash.
                elm->SetShortCut(2);
                addCode(L"ash", 1);
              });
            }),
            ERR_Duplicate_Key);
  commit([&] { EXPECT_STREQ(elm->GetCodeId(), L"elm"); });
}

// An object has a code only once, a feature a part, and a code an attribute of a name.
TEST_F(Replacement, ExchangesCodesAndParts) {
  DbCodeDescriptorRefC oak, elm;
  DbCodeAttributeDescriptorRefC heights[2];
  DbCodeInstanceRefC uses[2];
  DbFeatureRelationRefC relations[2];
  // Gives oak and line to the objects at index first, elm and part to the others. After give(0),
  // give(1) moves heights[1] to oak while heights[0], which has the same name, still has to leave
  // it.
  const auto give = [&](int first) {
    heights[first]->SetCodeDescriptor(oak);
    heights[1 - first]->SetCodeDescriptor(elm);
    uses[first]->SetDescriptor(oak);
    uses[1 - first]->SetDescriptor(elm);
    relations[first]->SetChildFeature(line);
    relations[1 - first]->SetChildFeature(part);
  };
  commit([&] {
    oak = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
    oak->SetCodeId(L"oak");
    elm = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
    elm->SetCodeId(L"elm");
    const DbFeatureRefC owner = addFeature(L"owner");
    // Each pair shares what makes it collide: attribute name, owner or parent. Codes and children
    // are still missing here, so give(0) must follow in the same transaction.
    for (int i = 0; i < 2; ++i) {
      heights[i] = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
      heights[i]->SetAttrDescrName(L"height");
      uses[i] = DbCodeInstanceC::CreateCodeInstance(&job->database);
      uses[i]->SetOwner(owner);
      relations[i] = DbFeatureRelationC::CreateFeatureRelation(&job->database);
      relations[i]->SetParentFeature(owner);
    }
    give(0);
  });
  commit([&] { give(1); });
  commit([&] {
    EXPECT_STREQ(heights[0]->GetCodeDescriptor()->GetCodeId(), L"elm");
    EXPECT_STREQ(heights[1]->GetAttrDescrName(), L"height");
    EXPECT_STREQ(uses[0]->GetDescriptor()->GetCodeId(), L"elm");
    EXPECT_STREQ(uses[1]->GetDescriptor()->GetCodeId(), L"oak");
    EXPECT_STREQ(relations[0]->GetChildFeature()->GetFeatureId(), L"part");
    EXPECT_STREQ(relations[1]->GetChildFeature()->GetFeatureId(), L"line");
  });
}

TEST_F(Replacement, TakesTheNameOfWhatIsMarkedAsDeleted) {
  DbTechnicalPointRefC wrong, right;
  commit([&] {
    wrong = addPosition(L"P1");
    right = addPosition(L"P2");
  });
  commit([&] {
    // Position and point are marked, not deleted, so wrong still leads to its point afterwards. A
    // marked point no longer keeps another one from taking its name.
    wrong->ModifyStatus(1, 0);
    wrong->GetAbstractPoint()->ModifyStatus(1, 0);
    right->GetAbstractPoint()->SetPointId(L"P1");
  });
  commit([&] {
    EXPECT_EQ(wrong->GetAbstractPoint()->GetStatus(), 1);
    EXPECT_STREQ(right->GetAbstractPoint()->GetPointId(), L"P1");
  });
}

// A point has only one average. Positions exchange that class, or their points.
TEST_F(Replacement, ExchangesAverages) {
  constexpr std::uint32_t average = 30;
  DbTechnicalPointRefC first, second, other;
  commit([&] {
    first = addPosition(L"P1");
    second = addPosition(L"P2");
    other = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    other->SetAbstractPoint(first->GetAbstractPoint());
    first->SetCoordinateClass(average);
    second->SetCoordinateClass(average);
    other->SetCoordinateClass(25);
  });
  commit([&] {
    first->SetCoordinateClass(25);
    other->SetCoordinateClass(average);
  });
  commit([&] {
    const DbAbstractPointRefC point = second->GetAbstractPoint();
    // Both positions are averages by now, so either move alone would put two averages on one
    // point.
    second->SetAbstractPoint(other->GetAbstractPoint());
    other->SetAbstractPoint(point);
  });
  // Refused because second has become the average of P1, where first still is.
  EXPECT_EQ(errorOf([&] { commit([&] { first->SetCoordinateClass(average); }); }),
            ERR_Duplicate_Key);
  commit([&] {
    EXPECT_STREQ(first->GetAbstractPoint()->GetPointId(), L"P1");
    EXPECT_STREQ(second->GetAbstractPoint()->GetPointId(), L"P1");
    EXPECT_STREQ(other->GetAbstractPoint()->GetPointId(), L"P2");
    EXPECT_EQ(first->GetCoordinateClass(), 25u);
    EXPECT_EQ(second->GetCoordinateClass(), average);
    EXPECT_EQ(other->GetCoordinateClass(), average);
  });
}

// The former point can't go before the position, which waits for the new point, which waits for the
// name.
TEST_F(Replacement, MovesAPositionFromADeletedPoint) {
  DbTechnicalPointRefC wrong, right;
  commit([&] {
    wrong = addPosition(L"P1");
    right = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    right->SetAbstractPoint(wrong->GetAbstractPoint());
  });
  commit([&] {
    // Only right moves to the new P1; wrong stays with its former point, which is renamed and
    // marked along with it.
    const DbAbstractPointRefC former = wrong->GetAbstractPoint();
    former->SetPointId(L"P1 wrong");
    former->ModifyStatus(1, 0);
    wrong->ModifyStatus(1, 0);
    auto* const point = DbAbstractPointC::CreateAbstractPoint(&job->database);
    point->SetPointId(L"P1");
    right->SetAbstractPoint(point);
  });
  commit([&] {
    EXPECT_STREQ(wrong->GetAbstractPoint()->GetPointId(), L"P1 wrong");
    EXPECT_STREQ(right->GetAbstractPoint()->GetPointId(), L"P1");
  });
}

// The vector waits for a name, and its former point for the vector.
TEST_F(Replacement, LetsPointsGoLate) {
  DbTechnicalPointRefC position;
  DbVectorRefC first, second;
  commit([&] {
    position = addPosition(L"P1");
    first = DbVectorC::CreateVector(&job->database);
    first->SetVectorId(L"V1");
    first->SetBasePoint(position);
    second = DbVectorC::CreateVector(&job->database);
    second->SetVectorId(L"V2");
  });
  commit([&] {
    // The vectors exchange ids, so neither can simply be written first. This one also gives up its
    // base point, and until that is written P1 can't be deleted.
    first->SetVectorId(L"V2");
    first->SetBasePoint(DbTechnicalPointRefC());
    second->SetVectorId(L"V1");
    // The point goes before the position, because it is reached through the position.
    DbAbstractPointRefC(position->GetAbstractPoint()).DeleteObject();
    position.DeleteObject();
  });
  EXPECT_EQ(count(), "0220000");
}
