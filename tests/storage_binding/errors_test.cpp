/*
 * Checks how throwStorageError turns a status into an exception: its class, its kind and its text.
 * The first test gives expectError one case for each of the four classes, and the second one tries
 * kinds that belong to none of them.
 */
#include "storage_binding/errors.h"

#include <gtest/gtest.h>
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

using namespace ODM;

namespace {

// The text must be the description of the kind, which is taken from DbErrorC itself, followed by
// the details and the source position.
template <class Error>
void expectError(std::int32_t status, std::uint32_t defaultKind, std::uint32_t kind,
                 const std::string& details) {
  SCOPED_TRACE(status);
  try {
    throwStorageError(status, "KV7_Add()", defaultKind, "here.cpp", 12);
  } catch (const Error& error) {
    EXPECT_EQ(error.GetKind(), kind);
    const std::string description = DbErrorC(kind).what();
    EXPECT_EQ(error.what(), description + "\n" + details + "\n\t\tSource: here.cpp (Ln:12)\n");
  }
}

}  // namespace

TEST(StorageErrors, TellWhatTheStatusMeans) {
  // The status wins over the caller's kind: 40001 goes in and 40004 comes out.
  expectError<ConstraintErrorC>(
      KV7_DUPLICATE_KEY, 40001, 40004,
      "KV7_Add() returned 3340 (a unique-constraint is violated; probably duplicate key)\n");
  expectError<SystemErrorC>(KV7_DISK_FULL, 20000, 10002,
                            "KV7_Add() returned 3348 (no more disk space available)\n");
  expectError<RuntimeErrorC>(
      KV7_SEMANTIC_VERSION, 20000, 30024,
      "KV7_Add() returned 3369 (the database version has a different semantic meaning)\n");
  // Without a meaning of their own the caller's kind counts, and with status 0.
  expectError<LogicalErrorC>(-25, 20000, 20000, "KV7_Add() returned -25 (unspecified error)\n");
  // Status 0 adds no "returned" to the text.
  expectError<LogicalErrorC>(0, 20037, 20037, "KV7_Add()");
}

TEST(StorageErrors, HaveOneOfFourClasses) {
  // Kinds at or beyond the borders become SystemErrorC with kind 10000, and the context is
  // dropped.
  for (const std::uint32_t kind : {0u, 9999u, 19999u, 49999u, 50000u}) {
    try {
      throwStorageError(0, "context", kind);
    } catch (const SystemErrorC& error) {
      EXPECT_EQ(error.GetKind(), 10000u);
      EXPECT_EQ(std::string(error.what()).find("context"), std::string::npos);
    }
  }
}
