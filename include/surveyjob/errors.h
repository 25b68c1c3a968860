// The errors of the object interface. Every failure is thrown as one of these classes; the number
// says what went wrong, the message begins with its description.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

#pragma GCC visibility push(default)

namespace ODM {

/// Kinds below 20000 are failures of the system, those from 20000 on logical errors, from 30000 on
/// errors at run time, from 40000 on violated constraints of a database.
class DbErrorC : public std::exception {
public:
  DbErrorC();
  explicit DbErrorC(std::uint32_t kind);
  DbErrorC(const DbErrorC&);
  DbErrorC& operator=(const DbErrorC&);
  ~DbErrorC() override;

  std::uint32_t GetKind() const { return kind_; }
  /// The message becomes the description of the kind, without any details.
  void set_kind(std::uint32_t kind);
  const char* what() const noexcept override { return message_.c_str(); }

  /// Appends to the message.
  DbErrorC& operator<<(const char* text);
  DbErrorC& operator<<(std::string text);
  DbErrorC& operator<<(const DbErrorC& other);
  DbErrorC& operator<<(char character);
  DbErrorC& operator<<(short number);
  DbErrorC& operator<<(unsigned short number);
  DbErrorC& operator<<(std::int32_t number);
  DbErrorC& operator<<(std::uint32_t number);
  DbErrorC& operator<<(float number);
  DbErrorC& operator<<(double number);
  /// Appends where and why it happened; what is null or empty is left out.
  void appendToErrorString(const char* text, const char* function, const char* file,
                           std::uint32_t line);
  void appendToErrorString(const std::string& text, const char* function, const char* file,
                           std::uint32_t line);

  /// Throws the class that belongs to the kind.
  [[noreturn]] static void throwSpecializedError(std::uint32_t kind, const char* text,
                                                 const char* function, const char* file,
                                                 std::uint32_t line);
  [[noreturn]] static void throwSpecializedError(std::uint32_t kind, const std::string& text,
                                                 const char* function, const char* file,
                                                 std::uint32_t line);

protected:
  /// Null for a kind without description.
  static const char* findDescription(std::uint32_t kind);

private:
  std::uint32_t kind_;
  std::string message_;
};

class SystemErrorC : public DbErrorC {
public:
  explicit SystemErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  SystemErrorC(const SystemErrorC&) = default;
  ~SystemErrorC() override;
};

class LogicalErrorC : public DbErrorC {
public:
  explicit LogicalErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  LogicalErrorC(const LogicalErrorC&) = default;
  ~LogicalErrorC() override;
};

class RuntimeErrorC : public DbErrorC {
public:
  explicit RuntimeErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  RuntimeErrorC(const RuntimeErrorC&) = default;
  ~RuntimeErrorC() override;
};

class ConstraintErrorC : public DbErrorC {
public:
  explicit ConstraintErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  ConstraintErrorC(const ConstraintErrorC&) = default;
  ~ConstraintErrorC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
