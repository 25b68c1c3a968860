// Positions and the handles of values.
#include <gtest/gtest.h>
#include <surveyjob/values.h>

#include <cmath>
#include <memory>

namespace {

// The diagonal cofactors 9, 16 and 144 have whole roots for the sums used below, and the ones
// between them would show up in a result if they were added by mistake.
ODM::PositionC position(std::uint32_t system, std::uint32_t height, std::uint8_t flags) {
  ODM::PositionC result;
  result.system = {system, 1, height};
  result.quality = {2.0f, {9, 1, 1, 16, 1, 144}, flags};
  return result;
}

TEST(Position, DimensionsFollowFromTheKinds) {
  // One row for each system kind from 0 to 5; the first column is for height kind 0, the second
  // for any other height kind tried.
  const std::uint32_t expected[][2] = {{0, 0}, {3, 3}, {2, 3}, {2, 3}, {0, 1}, {0, 0}};
  for (std::uint32_t system = 0; system < 6; ++system) {
    for (std::uint32_t height : {0, 1, 2}) {
      EXPECT_EQ(position(system, height, 0).getNumOfDimensions(), expected[system][height != 0]);
    }
  }
}

TEST(Position, Quality) {
  // The quality is the factor 2 times the root of the summed diagonal cofactors: 2 * sqrt(144) =
  // 24 for the height alone, 2 * sqrt(9 + 16) = 10 for the plane, 2 * sqrt(169) = 26 for all
  // three. The plane needs flag bits 0x3, the height 0x4, so 0x5 gives no plane quality. System
  // kind 1 has a quality only in three dimensions.
  const struct {
    std::uint32_t system;
    std::uint8_t flags;
    std::uint32_t dimensions;
    float quality;  // 0: unknown
  } cases[] = {
      {3, 0x4, 1, 24}, {3, 0x3, 1, 0}, {3, 0x3, 2, 10}, {3, 0x5, 2, 0},
      {3, 0x7, 3, 26}, {3, 0x3, 3, 0}, {1, 0x7, 1, 0},  {1, 0x7, 2, 0},
      {1, 0x7, 3, 26}, {3, 0x7, 0, 0}, {3, 0x7, 4, 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(testing::Message() << each.system << ' ' << +each.flags << ' ' << each.dimensions);
    // No quality can be negative, so a -1 that survives shows that a failed call did not write its
    // output.
    float quality = -1;
    EXPECT_EQ(position(each.system, 1, each.flags).calculateCQ(each.dimensions, quality),
              each.quality != 0);
    EXPECT_EQ(quality, each.quality != 0 ? each.quality : -1);
  }
  ODM::PositionC damaged = position(3, 1, 7);
  // The sum becomes 9 + 16 - 1000 = -975, which has no real root, so the call must fail although
  // all flags are set.
  damaged.quality.cofactors.q33 = -1000;
  float quality = -1;
  EXPECT_FALSE(damaged.calculateCQ(3, quality));
  EXPECT_EQ(quality, -1);
}

TEST(Position, EqualityTakesEveryMember) {
  ODM::PositionC first = position(3, 1, 7);
  // NaN differs from itself under ==, yet a position holding one must still equal its copy.
  first.point.z = std::nan("");
  EXPECT_TRUE(first.isEqual(ODM::PositionC(first)));

  void (*changes[])(ODM::PositionC&) = {
      [](ODM::PositionC& p) { p.system.heightKind = 2; },
      [](ODM::PositionC& p) { p.point.y = 1; },
      [](ODM::PositionC& p) { p.point.z = 0; },
      [](ODM::PositionC& p) { p.quality.flags = 3; },
      [](ODM::PositionC& p) { p.quality.cofactors.q23 = 0; },
      [](ODM::PositionC& p) { p.undulation = {0, 0, true}; },
      [](ODM::PositionC& p) { p.coordinateClass = 45; },
      [](ODM::PositionC& p) { p.attribute5 = 1; },
  };
  for (auto* change : changes) {
    // Starts from a fresh copy each time, so that exactly one change is responsible for the
    // difference.
    ODM::PositionC second = first;
    change(second);
    EXPECT_FALSE(first.isEqual(second)) << "change " << &change - changes;
  }
}

TEST(ValueHandles, CopiesAreIndependent) {
  SDI::PositionC source;
  EXPECT_EQ(source.GetImpl()->coordinateClass, 50u);
  source.GetImpl()->point.x = 1;
  SDI::PositionC copy(source), assigned;
  const ODM::PositionC* kept = assigned.GetImpl();
  assigned = source;
  // Assignment copies the value into the object that the target already has, so pointers taken
  // from GetImpl earlier stay valid.
  EXPECT_EQ(assigned.GetImpl(), kept);
  copy.GetImpl()->point.x = 2;
  assigned.GetImpl()->point.x = 3;
  EXPECT_EQ(source.GetImpl()->point.x, 1);
}

TEST(ValueHandles, OwnHandleOnlyLooks) {
  auto value = std::make_unique<ODM::PositionC>();
  // This handle belongs to the value and refers to it without owning it: deleting the handle
  // leaves the value alive, and GetApiBase still returns a handle afterwards.
  auto* own = static_cast<SDI::PositionC*>(value->GetApiBase());
  EXPECT_EQ(own, value->GetApiBase());
  own->GetImpl()->point.x = 4;
  EXPECT_EQ(value->point.x, 4);
  delete own;
  EXPECT_NE(value->GetApiBase(), nullptr);

  // Here the handle becomes the owner, which is why the unique_ptr has to release the value first.
  SDI::PositionC holder(value.release());
  SDI::PositionC copy(holder);
  holder.SetImplObject(nullptr);
  EXPECT_EQ(copy.GetImpl()->point.x, 4);
  // Emptiness is copied as well, and assigning a filled handle to an empty one gives it an object
  // again.
  copy = holder;
  EXPECT_EQ(copy.GetImpl(), nullptr);
  copy = SDI::PositionC();
  EXPECT_NE(copy.GetImpl(), nullptr);
}

TEST(ValueHandles, TakeOverWhatIsReturned) {
  // The temporary handle is gone after this statement, but the value it returned must stay usable
  // through the new one.
  const SDI::PositionC taken(SDI::PositionC().GetImpl());
  ASSERT_NE(taken.GetImpl(), nullptr);
  EXPECT_EQ(taken.GetImpl()->coordinateClass, 50u);
}

TEST(InstrumentInfo, KeepsNarrowTextsAtAnyLength) {
  const std::string serial(40, '7');
  const ODM::InstrumentInfoDataC info(L"a name of more than sixteen", 1, "type", nullptr,
                                      serial.c_str(), "edm", 0.5f, 1, 2, 3, 4);
  const ODM::InstrumentInfoDataC copy(info);
  // The wide name is cut to 16 characters, while the narrow serial number keeps all 40.
  EXPECT_STREQ(copy.getInstrumentName().wcstr(), L"a name of more t");
  EXPECT_EQ(copy.getInstrumentSerialNum(), serial);
  // A null text given to the constructor reads back as an empty string, not as null.
  EXPECT_STREQ(copy.getInstrumentFamily(), "");
  EXPECT_EQ(copy.getTargetSearchFwVersion(), 4u);
}

// Only the address of this function is used, to be stored and compared; the test never calls it.
int readNothing(SDI::GPSMeasDataImplC*, SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA&) {
  return 0;
}

TEST(SatelliteCallbacks, StartNullAndCanBeTakenAway) {
  auto* callbacks = SDI::VyxMdbInterface::getVyxMdbInterface();
  EXPECT_EQ(callbacks->get_pfReadMdbPointRecord(), nullptr);
  EXPECT_EQ(callbacks->get_pfSaveMdbPointRecord(), nullptr);
  EXPECT_EQ(callbacks->get_pfUpdateMdbPointRecord(), nullptr);
  callbacks->set_pfReadMdbPointRecord(readNothing);
  EXPECT_EQ(callbacks->get_pfReadMdbPointRecord(), readNothing);
  // Also puts the slot back into the null state that the checks at the start expect.
  callbacks->set_pfReadMdbPointRecord(nullptr);
  EXPECT_EQ(callbacks->get_pfReadMdbPointRecord(), nullptr);
}

}  // namespace
