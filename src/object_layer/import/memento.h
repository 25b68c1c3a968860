// What one import run has copied so far.
#pragma once

#include <string>
#include <unordered_map>

#include "object_layer/core/object.h"

namespace ODM {

/// Leads from objects of the source to their counterparts in the destination, so that no object is
/// copied twice and references of later copies find the earlier ones.
class JobImportMementoC : public API::ImplObjectC {
public:
  API::BaseC* GetApiBase() const override;

  /// The destination becomes the object's counterpart, or null when there is none.
  void mapReference(const d_Ref_AnyC& source, d_Ref_AnyC& destination) const;
  /// The first counterpart of an object stays.
  void addMapping(const d_Ref_AnyC& source, const d_Ref_AnyC& destination);
  void clear();

  // ---- For the import

  /// Notes a counterpart that holds only if the transaction under way succeeds. It takes the place
  /// of one in another job.
  void note(const d_Ref_AnyC& source, const d_Ref_AnyC& destination);
  void keepNotes() noexcept;
  void dropNotes() noexcept { notes_.clear(); }
  struct OriginT {
    d_Ref_AnyC source;
    std::wstring pointId;  // of a position, when it came
  };
  using OriginsT =
      std::unordered_multimap<d_ObjectC::ObjectIdC, OriginT, d_ObjectC::ObjectIdC::HashT>;
  /// The points and positions that have come from a job, by their counterparts.
  OriginsT listOrigins(const DatabaseRegistryHandleC& source) const;
  /// Whether an application has come with its references and its whole log.
  bool isThrough(const d_Ref_AnyC& application) const;
  /// Of one that has not come it notes nothing.
  void setThrough(const d_Ref_AnyC& application);

private:
  struct CounterpartT {
    explicit CounterpartT(const d_Ref_AnyC& reference) : copy(reference) {}

    d_Ref_AnyC copy;
    std::wstring pointId;  // of a position, when it came
    bool isThrough = false;
  };
  using Counterparts =
      std::unordered_map<d_ObjectC::ObjectIdC, CounterpartT, d_ObjectC::ObjectIdC::HashT>;

  Counterparts counterparts_;
  Counterparts notes_;
};

}  // namespace ODM
