/*
 * Checks how an error is built from its number: the number picks the class that is thrown and the
 * first line of the message, and further text, a function and a source place are added behind it.
 */
#include <gtest/gtest.h>

#include <typeinfo>

#include "object_layer/core/raise.h"

using namespace ODM;

TEST(Errors, TheKindChoosesTheClass) {
  // The numbers probe the ranges: 0 and 19999 give a SystemErrorC, 30000 and 39999 a
  // RuntimeErrorC, and those on either side of that last range, such as 20047 and 40004, a
  // LogicalErrorC.
  const struct {
    std::uint32_t kind;
    const std::type_info& type;
    const char* message;
  } cases[] = {
      {0, typeid(SystemErrorC), "No Error has occured"},
      {19999, typeid(SystemErrorC), "A severe system failure has occured."},
      {20047, typeid(LogicalErrorC), "The transaction is not active."},
      {30000, typeid(RuntimeErrorC), "A runtime error occured."},
      {39999, typeid(RuntimeErrorC), "A runtime error occured."},
      {40004, typeid(LogicalErrorC), "A unique constraint was violated."},
      {45000, typeid(LogicalErrorC), ""},
      {0xFFFFFFFF, typeid(LogicalErrorC), ""},
  };
  for (const auto& each : cases) {
    try {
      DbErrorC::throwSpecializedError(each.kind, "", "", "", 0);
    } catch (const DbErrorC& error) {
      EXPECT_EQ(typeid(error), each.type) << each.kind;
      EXPECT_EQ(error.GetKind(), each.kind);
      EXPECT_STREQ(error.what(), each.message);
    }
  }
}

TEST(Errors, MessagesGrow) {
  DbErrorC error(30001);
  error.appendToErrorString("why", "<unknown function>", "file.cpp", 7);
  EXPECT_STREQ(error.what(), "No data was found.\nwhy\nSource: file.cpp, line 7");
  // A new kind starts the message anew and drops what was appended. Without a file name the line
  // number is left out, too.
  error.set_kind(30002);
  error.appendToErrorString(std::string("why"), "here", nullptr, 7);
  EXPECT_STREQ(
      error.what(),
      "Cannot load persistent object from database. Object not found.\nFunction: here\nwhy");
  error.set_kind(50000);
  // In pieces the result reads abc, -5, 4000000000, -7, 0.25, 1E+10 and then the other error's
  // message, with no separators.
  error << "a" << std::string("b") << 'c' << short{-5} << 4000000000u << -7 << 0.25 << 1e10f
        << DbErrorC(30001);
  EXPECT_STREQ(error.what(), "abc-54000000000-70.251E+10No data was found.");
  EXPECT_STREQ(DbErrorC().what(), "No Error has occured");
}

TEST(Errors, NameThePlaceOfTheCall) {
  // The raise must stay exactly two lines below this one, or the expected number is wrong.
  const std::uint32_t line = __LINE__ + 2;
  try {
    ODM::raise(20003);
  } catch (const LogicalErrorC& error) {
    EXPECT_EQ(std::string(error.what()),
              "Got an unexpected null pointer.\nSource: tests/object_layer/errors_test.cpp, line " +
                  std::to_string(line));
  }
}
