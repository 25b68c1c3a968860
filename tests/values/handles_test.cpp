// Objects and their handles: whoever goes first, nothing is destroyed twice and nothing is left.
#include <gtest/gtest.h>
#include <surveyjob/values.h>

#include <algorithm>
#include <array>

namespace {

// Living instances. The tests compare absolute numbers, so each has to leave both at 0 for the
// next.
int objects = 0;
int handles = 0;

class Handle : public API::BaseC {
public:
  Handle() { ++handles; }
  explicit Handle(API::ImplObjectC* object) : API::BaseC(object) { ++handles; }
  Handle(const Handle& other) : API::BaseC(other) { ++handles; }
  Handle& operator=(const Handle&) = default;
  ~Handle() override { --handles; }
};

class Object : public API::ImplObjectC {
public:
  Object() { ++objects; }
  Object(const Object& other) : API::ImplObjectC(other) { ++objects; }
  Object& operator=(const Object&) = default;
  ~Object() override { --objects; }
  API::BaseC* GetApiBase() const override { return ownHandle<Handle>(); }
};

TEST(Handles, EveryOrderOfDestruction) {
  // The values index theHandles, where the slot of object stays null, and they start sorted, so
  // next_permutation reaches all 24 orders: 72 runs with the three cases of held.
  enum Who { object, holder, view, own };
  // Who holds the object: a handle of its own, the object's own handle, or nobody.
  for (const Who held : {holder, own, object}) {
    std::array order{object, holder, view, own};
    do {
      auto* theObject = new Object;
      API::BaseC* theHandles[] = {nullptr, new Handle, new Handle(theObject),
                                  theObject->GetApiBase()};
      theHandles[holder]->SetImplObject(theObject);
      if (held == own) {
        theHandles[own]->SetImplObject(theObject);
      }
      if (held == object) {
        // Takes the object from holder without destroying it, so from here only delete theObject
        // ends it.
        theObject->Disconnect();
      }
      ASSERT_EQ(theObject->GetApiBase(), theHandles[own]);

      bool ownLives = true;
      for (const Who next : order) {
        const bool objectLived = objects == 1;
        for (const Who each : {holder, view, own}) {
          // An own handle that went with its object isn't null here, so ownLives keeps the test
          // from touching it.
          if (!theHandles[each] || (each == own && !ownLives)) {
            continue;
          }
          ASSERT_EQ(theHandles[each]->GetImpl(), objectLived ? theObject : nullptr);
        }
        if (next == object) {
          if (objectLived) {
            delete theObject;
          }
        } else if (next != own || ownLives) {
          delete theHandles[next];
          theHandles[next] = nullptr;
        }
        if (next == own || objects == 0) {
          ownLives = false;
        }
        // The object goes by its own deletion or with the handle that holds it. With held ==
        // holder, deleting view leaves 1 and deleting holder then leaves 0.
        ASSERT_EQ(objects, objectLived && next != object && next != held ? 1 : 0);
      }
      ASSERT_EQ(handles, 0);
    } while (std::next_permutation(order.begin(), order.end()));
  }
}

TEST(Handles, TakingAnotherObjectLetsGoOfTheFormerOne) {
  Handle first, second;
  first.SetImplObject(new Object);
  second.SetImplObject(first.GetImpl());  // first goes on looking at it
  EXPECT_EQ(first.GetImpl(), second.GetImpl());
  first.SetImplObject(new Object);
  EXPECT_EQ(objects, 2);
  // The first object was held by second, so it is destroyed now; the one that is left belongs to
  // first.
  second.SetImplObject(nullptr);
  EXPECT_EQ(objects, 1);

  // An object's own handle that takes another object is no longer the first one's.
  auto* object = new Object;
  API::BaseC* own = object->GetApiBase();
  own->SetImplObject(new Object);
  // The object makes itself a new own handle, which goes with it; own takes the second object
  // along when deleted.
  EXPECT_NE(object->GetApiBase(), own);
  delete object;
  delete own;
  EXPECT_EQ(objects, 1);
}

TEST(Handles, BelongToOneObject) {
  Object source, target;
  API::BaseC* handle = target.GetApiBase();
  target = source;
  EXPECT_EQ(target.GetApiBase(), handle);
  Object copy(target);
  EXPECT_NE(copy.GetApiBase(), handle);

  // A handle made from a pointer only looks, so it doesn't delete source, which is on the stack.
  // Neither copying nor assigning such a handle hands on the object.
  Handle view(&source), empty(view);
  EXPECT_EQ(empty.GetImpl(), nullptr);
  empty = view;
  EXPECT_EQ(empty.GetImpl(), nullptr);
}

}  // namespace
