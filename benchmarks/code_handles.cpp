// Codes at features and the values of their attributes, through the exported handles, beside SQLite
// with the same columns, indexes and constraints.
#include <optional>
#include <string>
#include <vector>

#include "benchmarks/object_job.h"
#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

// Measures adding codes to features and reading them back, once through the handles and once in
// SQLite tables holding the same values. CodedJob and CodeTables both derive a code's feature,
// descriptor, time and values from its index i, so the two sides agree without a shared list.
// Features and descriptors are made in the constructors, because codes refer to them. codes()
// times large commits, then reading, where the sums from the handles check the peer, and last a
// new pair of stores with one code a commit.
constexpr int together = 1'000;  // in one commit
constexpr int commits = 100;
constexpr int durable = 1'000;
constexpr int codesOfOne = 5;
constexpr int features = commits * together / codesOfOne;

// Sixteenths are exact in binary, so sums of values come out equal whatever the order of the rows,
// and the two sides can be compared with ==. Code 3 has the values 0.1875 and 1.1875.
double valueOf(int code, int attribute) {
  return code / 16.0 + attribute;
}
double timeOf(int code) {
  return 60'000 + code / 10'000.0;
}

/// Codes with two attributes each, and features that wait for them: a feature has a code only once.
class CodedJob {
public:
  CodedJob(const char* name, const wchar_t* securityLevel, int featureCount)
      : job_(name, securityLevel) {
    // featureCount has to be a multiple of together, as the inner loop makes a full 1,000 features
    // for each start; 1,500 would give 2,000.
    for (int first = 0; first < featureCount; first += together) {
      inTransaction([&] {
        for (int i = first; i < first + together; ++i) {
          auto* const feature = DbFeatureC::CreateFeature(&job_.database);
          feature->SetFeatureId(std::to_wstring(i).c_str());
        }
      });
    }
    inTransaction([&] {
      for (Code& each : codes_) {
        auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(&job_.database);
        code->SetCodeId(std::to_wstring(&each - codes_).c_str());
        each.code = code;
        for (DbCodeAttributeDescriptorRefC& attribute : each.attributes) {
          auto* const added =
              DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job_.database);
          added->SetAttrDescrName(&attribute == each.attributes ? L"depth" : L"width");
          added->SetCodeDescriptor(code);
          attribute = added;
        }
      }
    });
  }

  /// Numbers count from 1 in the order in which features were made.
  DbFeatureRefC feature(int i) const {
    return DbFeatureExtentC(&job_.database).CreateRefForUniqueId(static_cast<std::uint32_t>(i + 1));
  }

  // Quotient and remainder spread the codes: with 20,000 features, i = 45,000 puts code 2 at
  // feature 5,000, and no pair comes twice. i must stay below codesOfOne * featureCount, or codes_
  // is read past its end. The caller has to have a transaction open.
  void add(int i, int featureCount) {
    const Code& each = codes_[i / featureCount];
    DbCodeInstanceC* const code = each.code->CreateCodeInstance(false);
    code->SetOwner(feature(i % featureCount));
    code->SetLastEditTime(timeOf(i));
    for (int k = 0; k < 2; ++k) {
      DbCodeAttributeInstanceC* const value = each.attributes[k]->CreateAttributeInstance(false);
      value->SetCodeInstance(code);
      value->SetAttributeValue(
          DbVariantC(DbVariantC::VT_Double, valueOf(i, k), DbVariantC::PQ_Distance));
    }
  }

  double read(int i) const { return sumOfValues(*feature(i).Ptr()); }

private:
  struct Code {
    DbCodeDescriptorRefC code;
    DbCodeAttributeDescriptorRefC attributes[2];
  };

  ObjectJob job_;
  // Declared after job_, so the references go before the database they point into.
  Code codes_[codesOfOne];
};

class CodeTables {
public:
  CodeTables(const char* name, Syncing syncing, int featureCount)
      : database_(benchmarkDirectory() + name, syncing) {
    // As here, whatever is named must be there, and nothing has the same code or value twice.
    database_.run("PRAGMA foreign_keys = ON");
    database_.run(
        "CREATE TABLE features (id INTEGER PRIMARY KEY, name TEXT, application INTEGER, created"
        " REAL, modified REAL, type INTEGER, status INTEGER);"
        "CREATE TABLE descriptors (id INTEGER PRIMARY KEY, name TEXT);"
        "CREATE TABLE codes (id INTEGER PRIMARY KEY, owner_type INTEGER, flags INTEGER, owner"
        " INTEGER REFERENCES features, code INTEGER REFERENCES descriptors, edited REAL,"
        " UNIQUE (owner_type, owner, code));"
        "CREATE INDEX by_code ON codes (code);"
        "CREATE INDEX by_time ON codes (edited);"
        "CREATE TABLE attributes (id INTEGER PRIMARY KEY, instance INTEGER REFERENCES codes,"
        " attribute INTEGER REFERENCES descriptors, value REAL, UNIQUE (instance, attribute))");
    // The recursive query counts from 1 to featureCount, and the descriptors are copied from the
    // first five of these rows, so fewer than five features would leave descriptors out.
    database_.run(("WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
                   std::to_string(featureCount) +
                   ") INSERT INTO features SELECT i, i, 0, 0, 0, 0, 0 FROM n;"
                   "INSERT INTO descriptors SELECT id, name FROM features WHERE id <= " +
                   std::to_string(codesOfOne))
                      .c_str());
    addCode_.emplace(database_, "INSERT INTO codes VALUES (?, 3, 0, ?, ?, ?)");
    addValue_.emplace(database_, "INSERT INTO attributes VALUES (NULL, ?, ?, ?)");
    feature_.emplace(database_, "SELECT * FROM features WHERE id = ?");
    codes_.emplace(database_, "SELECT * FROM codes WHERE owner_type = 3 AND owner = ?");
    values_.emplace(database_, "SELECT * FROM attributes WHERE instance = ?");
  }

  void begin() { database_.run("BEGIN"); }
  void commit() { database_.run("COMMIT"); }
  // Row numbers are one above the indexes: i = 45,000 with 20,000 features becomes code row 45,001
  // at feature 5,001 with descriptor 3. The code goes in before its values, since their foreign
  // key is checked at once.
  void add(int i, int featureCount) {
    addCode_->bind(i + 1, i % featureCount + 1, i / featureCount + 1, timeOf(i));
    addCode_->run();
    for (int k = 0; k < 2; ++k) {
      addValue_->bind(i + 1, k + 1, valueOf(i, k));
      addValue_->run();
    }
  }
  // Loads whole rows, though just the values enter the sum. codes_ stays in the middle of its
  // result while values_ is bound anew for each code, which needs two separate statements.
  double read(int i) {
    feature_->bind(i + 1);
    check(feature_->step(), "the peer finds no feature");
    std::int64_t feature = 0, application = 0, type = 0, status = 0;
    char name[17] = {};
    double created = 0, modified = 0;
    feature_->read(feature, name, application, created, modified, type, status);
    double sum = 0;
    for (codes_->bind(i + 1); codes_->step();) {
      std::int64_t id = 0, ownerType = 0, flags = 0, owner = 0, code = 0;
      double edited = 0;
      codes_->read(id, ownerType, flags, owner, code, edited);
      for (values_->bind(id); values_->step();) {
        std::int64_t number = 0, instance = 0, attribute = 0;
        double value = 0;
        values_->read(number, instance, attribute, value);
        sum += value;
      }
    }
    return sum;
  }

private:
  Sqlite database_;
  // Empty until the tables exist, since SQLite prepares a statement against the schema; declared
  // last, so they go before the connection.
  std::optional<Statement> addCode_, addValue_, feature_, codes_, values_;
};

void codes() {
  {
    CodedJob job("CODES", L"LOW", features);
    CodeTables peer("codes.sqlite", Syncing::off, features);
    const Pair adding = nanosecondsSideBySide(
        commits, 1,
        [&](int commit) {
          inTransaction([&] {
            for (int i = 0; i < together; ++i) {
              job.add(commit * together + i, features);
            }
          });
        },
        [&](int commit) {
          peer.begin();
          for (int i = 0; i < together; ++i) {
            peer.add(commit * together + i, features);
          }
          peer.commit();
        });
    printRow("add a code with two values to a feature, 1,000 a commit",
             adding.ours / together / 1000, adding.peer / together / 1000, "us");

    std::vector<double> sums(together);
    // The peer's turn for an i must come after ours, which stores the sum it is checked against. i
    // stays below 1,000, the size of sums, so i * 7 ends at 6,993 and no feature is read twice.
    // Feature 0 has the codes 0, 20,000 and so on up to 80,000, and the sum 25,005.
    const Pair reading = nanosecondsSideBySide(
        together, 100, [&](int i) { inTransaction([&] { sums[i] = job.read(i * 7 % features); }); },
        [&](int i) { check(peer.read(i * 7 % features) == sums[i], "values are missing"); });
    printRow("read the 5 codes of a feature with their values", reading.ours / 1000,
             reading.peer / 1000, "us");
  }
  // With 1,000 features and 1,000 rounds the quotient in add() stays 0: each feature gets one
  // code, all of the same descriptor.
  CodedJob job("CODING", L"MEDIUM", together);
  CodeTables peer("coding.sqlite", Syncing::eachCommit, together);
  const Pair adding = nanosecondsSideBySide(
      durable, 100, [&](int i) { inTransaction([&] { job.add(i, together); }); },
      [&](int i) {
        peer.begin();
        peer.add(i, together);
        peer.commit();
      });
  printRow("add a code with two values durably, one a commit", adding.ours / 1000,
           adding.peer / 1000, "us");
}

// Constructing this object before main() runs enters codes() in the group; the same name in other
// files adds to it.
const Benchmark objects("objects", codes);

}  // namespace
}  // namespace surveyjob::benchmark
