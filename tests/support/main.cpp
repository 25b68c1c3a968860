// Every test program starts here.
#include <gtest/gtest.h>

#include "support/process.h"

// startTestProgram() goes first: if it returns true, GoogleTest isn't even set up.
int main(int argc, char** argv) {
  int status = 0;
  if (surveyjob::test::startTestProgram(argc, argv, status)) {
    return status;
  }
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
