// A named set of typed values that an object carries as one BLOB:
//
//   u8 version (1) | narrow text: kind of result | u16 number of pairs |
//   pairs in ascending order of their keys: narrow text: key | variant
//
// A narrow text is its u16 length and its bytes; variant.h draws the variant.
#pragma once

#include <surveyjob/values.h>

#include <map>
#include <memory>
#include <string>

#include "object_layer/core/object.h"
#include "object_layer/core/stream.h"
#include "object_layer/core/variant.h"

namespace ODM {

class GenericResultC;

/// What the owner of a generic result implements.
class GenericResultObserverI {
public:
  virtual ~GenericResultObserverI() = default;
  /// Kind 0: the result changes for the first time since clearModified; told before it does.
  /// Kind 1: somebody else destroys the result.
  virtual void notify(std::uint32_t kind, GenericResultC* result) = 0;
};

class GenericResultC : public API::ImplObjectC {
public:
  static constexpr std::uint32_t defaultCapacity = 15000;  // bytes
  using Pairs = std::map<std::string, VariantC, std::less<>>;

  /// ERR_Buffer_Too_Long for a result type of more than 65,535 bytes; null is the empty one.
  GenericResultC(const char* resultType, std::uint32_t capacity);
  /// A copy has neither observer nor modified flag.
  GenericResultC(const GenericResultC& other);
  /// Keeps its own observer, which learns of the change.
  GenericResultC& operator=(const GenericResultC& other);
  ~GenericResultC() override;
  API::BaseC* GetApiBase() const override;

  /// Keys have 1 to 16 characters and do not begin with '_': ERR_Empty_Key, ERR_Text_Too_Long,
  /// ERR_Invalid_Key.
  void setVariant(const char* key, const VariantC& value);
  /// Without those rules, for the accessors' own keys. ERR_Result_Full when the capacity does not
  /// suffice, ERR_Foreign_Variant for a reference into another database.
  void setVariantIntern(const char* key, const VariantC& value);
  /// False, with the value untouched, when there is no such key.
  bool getVariant(const char* key, VariantC& value) const;
  /// Walk through the pairs. The key buffer holds 17 bytes; a longer key is cut.
  bool getFirstVariant(char* key, VariantC& value);
  bool getNextVariant(char* key, VariantC& value);
  /// With their whole keys.
  const Pairs& getPairs() const { return pairs_; }

  const char* getResultType() const { return resultType_.c_str(); }
  std::uint32_t getPayloadSize() const { return payloadSize_; }
  std::uint32_t getCapacity() const { return capacity_; }
  static std::uint32_t getSizeOfPair(const char* key, const VariantC& value);

  /// Same type of result and same pairs.
  bool operator==(const GenericResultC& other) const;

  void serialize(OutStreamC& stream) const;
  /// ERR_Unknown_Blob_Format for another version, ERR_Cannot_Read_Blob for a BLOB that ends early;
  /// the result is unchanged then.
  void deserialize(InStreamC& stream);

  /// The database of the values that are references.
  void setDatabase(const DatabaseRegistryHandleC& database) { database_ = database; }
  /// Before the owner is written, as for a single value. Its database is the result's from now on.
  bool resolveReferences(const d_ObjectC::ObjectIdC& owner);

  void setObserver(GenericResultObserverI* observer) { observer_ = observer; }
  void removeObserver() { observer_ = nullptr; }
  GenericResultObserverI* getObserver() const { return observer_; }
  void clearModified() { modified_ = false; }

private:
  void beginChange();
  void measure();
  bool copyCurrent(char* key, VariantC& value) const;

  Pairs pairs_;
  Pairs::const_iterator cursor_ = pairs_.end();
  std::string resultType_;
  DatabaseRegistryHandleC database_;
  GenericResultObserverI* observer_ = nullptr;
  bool modified_ = false;
  std::uint32_t capacity_;
  std::uint32_t payloadSize_ = 0;
};

/// The way to a generic result that somebody else owns. A result that create() made belongs to the
/// accessor and its copies until detach() hands it out or an object takes it over. When the result
/// is gone, the accessor is as without one: every access raises ERR_Null_Pointer.
class GenericResultAccessorC : public API::ImplObjectC {
public:
  explicit GenericResultAccessorC(GenericResultC* result = nullptr) { attach(result); }
  API::BaseC* GetApiBase() const override;

  /// The type of result that the accessor works on, and its default values.
  virtual const char* getAccessorName() const { return ""; }
  virtual void initDefaults() {}

  void create();
  void attach(GenericResultC* result);
  /// To the owner's result of that kind, which it makes when it has none. ERR_Null_Pointer for
  /// null. They stand with the classes of the owners.
  void attachApplSettings(ApplicationC* owner, const char* resultType);
  void attachApplResult(ApplicationC* owner, const char* resultType);
  void attachTechPointGenResult(TechnicalPointC* owner, const char* resultType);
  void attachPointResult(PointResultC* owner, const char* resultType);
  void attachZNTMeasResult(ZNTMeasurementC* owner, const char* resultType);
  /// A result that create() made is held by its own handle from now on.
  GenericResultC* detach();
  GenericResultC* getAttached() const;

  void setVariant(const char* key, const VariantC& value) { attached().setVariant(key, value); }
  bool getVariant(const char* key, VariantC& value) const {
    return attached().getVariant(key, value);
  }
  bool getFirstVariant(char* key, VariantC& value) {
    return attached().getFirstVariant(key, value);
  }
  bool getNextVariant(char* key, VariantC& value) { return attached().getNextVariant(key, value); }
  std::uint32_t getPayloadSize() const { return attached().getPayloadSize(); }
  std::uint32_t getCapacity() const { return attached().getCapacity(); }
  std::uint32_t getSizeOfPair(const char* key, const VariantC& value) const {
    return attached().getSizeOfPair(key, value);
  }

private:
  /// Looks at the result and learns when it goes.
  struct Link : API::BaseC {
    explicit Link(GenericResultC* result) : API::BaseC(result) {}
    bool made = false;  // by create()
  };

  GenericResultC& attached() const;

  std::shared_ptr<Link> link_;
};

}  // namespace ODM
