/*
 * Implements a value whose type can change at run time. The type decides which alternative value_
 * holds: numbers and booleans lie as raw bits in one 64-bit word, texts as strings, references as
 * d_Ref_AnyC. Setters go through setType, which puts the right alternative in place before the
 * value is stored, and the typed getters raise when the type differs. serialize, deserialize and
 * getPayloadSize share one stored form and must be changed together. The compareApprox functions
 * at the end work on plain numbers, apart from the class.
 */
#include "object_layer/core/variant.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "object_layer/core/handles.h"
#include "object_layer/core/raise.h"

namespace ODM {

namespace {

// Also the last index of plainSize: a type above it must not be used to look up a size there.
constexpr std::uint32_t lastType = VariantTypes::VT_FeatureRef;
constexpr std::uint32_t longestText = 255;

// The bytes of a value that is stored as it stands; texts and booleans are elements of their own.
constexpr std::uint8_t plainSize[lastType + 1] = {0, 1, 1, 2, 2, 4, 4, 4, 8, 0, 0, 0, 4, 4, 4};

// The text that a setter is given: `length` characters, or less where it ends before.
template <class Character>
std::basic_string<Character> givenText(const Character* text, std::uint32_t length) {
  if (!text) {
    return {};
  }
  // An explicit length above 255 is refused even if the text itself ends earlier; wholeText
  // passes, and the setters then check what was found.
  if (length != VariantC::wholeText && length > longestText) {
    raise(ERR_Buffer_Too_Long);
  }
  // One more than allowed is enough to see that a text is too long.
  const Character* end = std::find(text, text + std::min(length, longestText + 1), Character{});
  return {text, end};
}

// The one that the object has by now: it may have been new when the value was set.
std::uint32_t numberOf(const d_Ref_AnyC& reference) {
  return d_Ref_AnyC(reference).getObjectId().getUniqueId();
}

template <class Character>
void copyText(const std::basic_string<Character>& text, Character* buffer, std::uint32_t size) {
  // copy adds no terminator, so one is written only where room is left: "abc" in a buffer of 3
  // stays unterminated, in a buffer of 4 it gets one.
  const std::size_t copied = text.copy(buffer, size);
  if (copied < size) {
    buffer[copied] = 0;
  }
}

}  // namespace

API::BaseC* VariantC::GetApiBase() const {
  return apiHandle(*this, HandleRole::variant);
}

// The type argument is ignored: the character type of the text alone decides between narrow and
// wide.
VariantC::VariantC(ValueTypeT, const char* text, std::uint32_t length) {
  setASCIIStringVal(text, length);
}

VariantC::VariantC(ValueTypeT, const wchar_t* text, std::uint32_t length) {
  setWStringVal(text, length);
}

VariantC::VariantC(ValueTypeT type, const d_Ref_AnyC& reference) {
  setReference(type, reference);
}

VariantC::VariantC(ValueTypeT type, PhysicalQuantityKindT quantity) : quantity_(quantity) {
  if (type > lastType) {
    raise(ERR_Value_Does_Not_Fit_Type);
  }
  setType(type);
}

void VariantC::setType(ValueTypeT type) {
  // The same type again keeps the present value; only a real change resets it.
  if (type == type_) {
    return;
  }
  // Has to be set before the branches below, because isReference reads type_. Types above 14 end
  // in the last branch with zero bits.
  type_ = type;
  if (type == VT_WString) {
    value_.emplace<std::wstring>();
  } else if (type == VT_ASCIIString) {
    value_.emplace<std::string>();
  } else if (isReference()) {
    value_.emplace<d_Ref_AnyC>();
  } else {
    value_.emplace<std::uint64_t>(0);
  }
}

void VariantC::checkType(ValueTypeT type) const {
  if (type != type_) {
    raise(ERR_Other_Value_Type);
  }
}

void VariantC::setWStringVal(const wchar_t* text, std::uint32_t length) {
  std::wstring given = givenText(text, length);
  // Counts 16-bit units, not characters: 200 characters that need two units each make 400 and are
  // refused. The check comes before setType, so a refused text leaves the variant as it was.
  if (WStringC<longestText>::wstrlen(given.c_str()) > longestText) {
    raise(ERR_Buffer_Too_Long);
  }
  setType(VT_WString);
  value_ = std::move(given);
}

void VariantC::setASCIIStringVal(const char* text, std::uint32_t length) {
  std::string given = givenText(text, length);
  if (given.size() > longestText) {
    raise(ERR_Buffer_Too_Long);
  }
  setType(VT_ASCIIString);
  value_ = std::move(given);
}

void VariantC::copyWStringVal(wchar_t* buffer, std::uint32_t& size) const {
  // size is the capacity on the way in and the full text length on the way out, so a caller can
  // see that the text was cut. The getter also checks the type before std::get touches the value.
  std::uint32_t length;
  getWStringVal(&length);
  copyText(std::get<std::wstring>(value_), buffer, size);
  size = length;
}

void VariantC::copyASCIIStringVal(char* buffer, std::uint32_t& size) const {
  std::uint32_t length;
  getASCIIStringVal(&length);
  copyText(std::get<std::string>(value_), buffer, size);
  size = length;
}

const wchar_t* VariantC::getWStringVal(std::uint32_t* length) const {
  checkType(VT_WString);
  const wchar_t* const text = std::get<std::wstring>(value_).c_str();
  if (length) {
    *length = WStringC<longestText>::wstrlen(text);
  }
  return text;
}

const char* VariantC::getASCIIStringVal(std::uint32_t* length) const {
  checkType(VT_ASCIIString);
  const std::string& text = std::get<std::string>(value_);
  if (length) {
    *length = static_cast<std::uint32_t>(text.size());
  }
  return text.c_str();
}

const d_Ref_AnyC& VariantC::getReference() const {
  // Allocated once and never freed, so the returned reference stays valid even while static
  // objects are being destroyed.
  static const d_Ref_AnyC& null = *new d_Ref_AnyC;
  const auto* const reference = std::get_if<d_Ref_AnyC>(&value_);
  return reference ? *reference : null;
}

void VariantC::setReference(ValueTypeT type, const d_Ref_AnyC& reference) {
  d_Ref_AnyC given = reference;  // it may be this one's
  setType(type);
  // With a type that is no reference type, the variant keeps what setType left and the given
  // reference is dropped.
  if (!isReference()) {
    return;
  }
  value_ = std::move(given);
  // A reference that has a number is rebuilt with the class that belongs to the type. One without
  // a number is kept as given, so that it can still learn the number of its object later.
  if (getReference().hasUniqueId()) {
    setReference(getDatabase(), getUniqueId());
  }
}

void VariantC::setReference(const DatabaseRegistryHandleC& database, std::uint32_t uniqueId) {
  // The class follows from type_, so the type must be set before; whatever is neither a point nor
  // a vector counts as a feature.
  const DomainClassIDEnumT classId = type_ == VT_TechPointRef ? ClassTraits<TechnicalPointC>::id
                                     : type_ == VT_VectorRef  ? ClassTraits<VectorC>::id
                                                              : ClassTraits<FeatureC>::id;
  value_ = d_Ref_AnyC(d_ObjectC::ObjectIdC(database, classId, uniqueId));
}

void VariantC::setDatabase(const DatabaseRegistryHandleC& database) {
  // Keeps the number and exchanges only the database. The variant must already hold a reference
  // type, as nothing here checks it.
  setReference(database, getUniqueId());
}

void VariantC::setTechPointRefVal(const d_RefC<TechnicalPointC>& reference) {
  setReference(VT_TechPointRef, reference);
}
void VariantC::setVectorRefVal(const d_RefC<VectorC>& reference) {
  setReference(VT_VectorRef, reference);
}
void VariantC::setFeatureRefVal(const d_RefC<FeatureC>& reference) {
  setReference(VT_FeatureRef, reference);
}
d_RefC<TechnicalPointC> VariantC::getTechPointRefVal() const {
  checkType(VT_TechPointRef);
  return d_RefC<TechnicalPointC>(getReference());
}
d_RefC<VectorC> VariantC::getVectorRefVal() const {
  checkType(VT_VectorRef);
  return d_RefC<VectorC>(getReference());
}
d_RefC<FeatureC> VariantC::getFeatureRefVal() const {
  checkType(VT_FeatureRef);
  return d_RefC<FeatureC>(getReference());
}

bool VariantC::resolveReference(const d_ObjectC::ObjectIdC& owner) {
  auto* const reference = std::get_if<d_Ref_AnyC>(&value_);
  if (!reference) {
    return false;
  }
  // Refreshed first, because the checks below look at the id that the reference has after it.
  const bool hasNumber = reference->refreshObjectId();
  if (!owner.sameDatabaseOrUnset(reference->getObjectId())) {
    reference->clear();
    return false;
  }
  // A number without a database, as deserialize leaves it, is taken to belong to the owner's
  // database.
  if (getDatabase().isNull() && getUniqueId() != 0) {
    setDatabase(owner.getDatabase());
  }
  return hasNumber;
}

std::uint32_t VariantC::getPayloadSize() const {
  std::uint32_t length = 0;
  // Two bytes go to type and quantity, and texts need two more for their count: "abc" takes 4 + 2
  // * 3 = 10 bytes wide and 4 + 3 = 7 narrow, a double 2 + 8 = 10.
  switch (type_) {
    case VT_WString:
      getWStringVal(&length);
      return 4 + 2 * length;
    case VT_ASCIIString:
      getASCIIStringVal(&length);
      return 4 + length;
    case VT_Boolean:
      return 3;
    default:
      return 2 + (type_ <= lastType ? plainSize[type_] : 0);
  }
}

void VariantC::serialize(OutStreamC& stream) const {
  stream.put(static_cast<std::uint8_t>(type_));
  stream.put(static_cast<std::uint8_t>(quantity_));
  if (type_ == VT_WString) {
    stream.put(getWStringVal());
  } else if (type_ == VT_ASCIIString) {
    stream.put(getASCIIStringVal());
  } else if (type_ == VT_Boolean) {
    stream.put(getBooleanVal());
  } else if (isReference()) {
    stream.put(getUniqueId());
  } else if (type_ <= lastType) {
    // bitsOf copies a number to the start of the word, so its first plainSize bytes are the whole
    // value. Type 0 writes none, and a type above 14 does not get here.
    stream.write(reinterpret_cast<const char*>(&std::get<std::uint64_t>(value_)), plainSize[type_]);
  }
}

void VariantC::deserialize(InStreamC& stream) {
  std::uint8_t type;
  std::uint8_t quantity;
  stream.get(type);
  stream.get(quantity);
  // Everything is read into a separate variant and moved over at the end, so a read that throws
  // leaves this one unchanged.
  VariantC found;
  found.setType(type);
  if (type == VT_WString) {
    std::uint16_t count;
    stream.get(count);
    auto& text = std::get<std::wstring>(found.value_);
    text.resize(count);
    stream.get(text.data(), count);
    // Cuts the text at its first terminator: a count of 5 whose third character is zero leaves two
    // characters.
    text.resize(std::wcslen(text.c_str()));
  } else if (type == VT_ASCIIString) {
    stream.get(std::get<std::string>(found.value_));
  } else if (type == VT_Boolean) {
    bool value;
    stream.get(value);
    found.storeBits(value);
  } else if (found.isReference()) {
    std::uint32_t uniqueId;
    stream.get(uniqueId);
    // The stored form has only the number, so the database stays null until setDatabase or
    // resolveReference supplies it.
    found.setReference({}, uniqueId);
  } else if (type <= lastType) {
    auto& bits = std::get<std::uint64_t>(found.value_);
    // Zeroed, so that a short value leaves the rest of the word zero, just as bitsOf does: a u16
    // fills two bytes and the other six stay 0.
    char bytes[sizeof bits + 1] = {};
    stream.read(bytes, plainSize[type]);
    std::memcpy(&bits, bytes, sizeof bits);
  }
  found.quantity_ = quantity;
  *this = std::move(found);
}

template <class Compare>
bool VariantC::compare(const VariantC& other, Compare holds) const {
  if (type_ != other.type_ || quantity_ != other.quantity_) {
    return false;
  }
  // The argument serves only to name the number type; its value is not used. Both words are read
  // back as that type, so that signs and floating-point rules count and not the bare bits.
  const auto as = [&]<class Number>(Number) {
    return holds(bitsAs<Number>(), other.bitsAs<Number>());
  };
  switch (type_) {
    case VT_Char:
      return as(static_cast<signed char>(0));
    case VT_UChar:
    case VT_Boolean:
      return as(std::uint8_t{});
    case VT_Short:
      return as(short{});
    case VT_UShort:
      return as(std::uint16_t{});
    case VT_Long:
      return as(std::int32_t{});
    case VT_ULong:
      return as(std::uint32_t{});
    case VT_TechPointRef:
    case VT_VectorRef:
    case VT_FeatureRef: {
      const d_Ref_AnyC &one = getReference(), &two = other.getReference();
      // Equal numbers, including two zeros, are decided by hasNumberOf for both operators.
      // Different ones are ordered: 7 and 9 are not equal, but 7 <= 9 holds.
      return numberOf(one) == numberOf(two) ? one.hasNumberOf(two)
                                            : holds(numberOf(one), numberOf(two));
    }
    case VT_Float:
      return as(float{});
    case VT_Double:
      return as(double{});
    case VT_WString:
      return holds(std::get<std::wstring>(value_), std::get<std::wstring>(other.value_));
    case VT_ASCIIString:
      return holds(std::get<std::string>(value_), std::get<std::string>(other.value_));
    default:
      // Types without a value end here, so such a variant is not even equal to itself.
      return false;
  }
}

bool VariantC::operator==(const VariantC& other) const {
  return compare(other, std::equal_to{});
}
bool VariantC::operator<=(const VariantC& other) const {
  return compare(other, std::less_equal{});
}

// Knuth, The Art of Computer Programming, volume 2, section 4.2.2.
std::int32_t compareApprox(double a, double b, double epsilon) {
  int exponent;
  std::frexp(std::fabs(a) > std::fabs(b) ? a : b, &exponent);
  // The tolerance grows with the power of two above the larger magnitude. For 100 and 100.5 with
  // epsilon 0.01 the exponent is 7 and delta 0.01 * 128 = 1.28, so the result is 0; for 100 and
  // 102 the difference of -2 gives -1.
  const double delta = std::ldexp(epsilon, exponent);
  const double difference = a - b;
  return difference > delta ? 1 : difference < -delta ? -1 : 0;
}

std::int32_t compareApprox(float a, float b, float epsilon) {
  // Widening a float to double is exact, so both overloads follow the same rule.
  return compareApprox(double{a}, double{b}, double{epsilon});
}

}  // namespace ODM
