/*
 * Packs arrays and small math types into text that the preferences can hold, and unpacks them with
 * checks. Numeric arrays become a tag byte plus four-byte words, all in Base64; booleans add a
 * count and are packed as bits; strings keep their text readable behind a Base64 head of lengths.
 * Single vectors, quaternions and colours travel as float arrays, while a 64-bit integer is split
 * over two integer keys. Reading goes from the key lookup through Decode and Readable to the
 * elements, so nothing is taken from the bytes before tag and length have been checked.
 */
#include "ui/customization/ZELK_PreferenceArrays.h"

#include <array>
#include <bit>
#include <optional>
#include <string_view>

#include "engine/core/Log.h"
#include "engine/core/Preferences.h"
#include "engine/core/Strings.h"

using namespace engine;
using Arrays = ZELK_PreferenceArrays;
using ArrayType = Arrays::ArrayType;
using Key = Arrays::Key;

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr std::size_t kTag = 1, kWord = 4;  // bytes
// A length is stored in one byte, which can hold no more than this.
constexpr std::size_t kLongestString = 255;
constexpr char kSeparator = '|';  // between the lengths of strings and their text

// Base64 (RFC 4648)

constexpr std::string_view kDigits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// Collects bits and emits a digit for each six. The single byte 77 gives 77 >> 2 = 19, 'T', and
// leaves two bits; these are shifted up by four to give 16, 'Q', and padding makes it "TQ==".
std::string Encode(const Bytes& bytes) {
    std::string text;
    std::uint32_t bits = 0;
    int count = 0;
    for (const std::uint8_t byte : bytes) {
        bits = bits << 8 | byte;
        // Bits already emitted stay in the upper part of the word; the mask with 63 removes them.
        for (count += 8; count >= 6; count -= 6) text += kDigits[bits >> (count - 6) & 63];
    }
    if (count > 0) text += kDigits[bits << (6 - count) & 63];
    // The outer remainder makes the padding zero when the length is already a multiple of four.
    text.append((4 - text.size() % 4) % 4, '=');
    return text;
}

// Empty for a text that is not Base64.
Bytes Decode(std::string_view text) {
    // An empty text passes this test and also yields no bytes, so callers treat an empty result as
    // damage.
    if (text.size() % 4 != 0) return {};
    for (int padding = 0; padding < 2 && text.ends_with('='); ++padding) text.remove_suffix(1);
    Bytes bytes;
    std::uint32_t bits = 0;
    int count = 0;
    for (const char digit : text) {
        // Padding beyond the two stripped signs, or in the middle, is not among the digits and
        // rejects the whole text.
        const std::size_t value = kDigits.find(digit);
        if (value == kDigits.npos) return {};
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        // "TQ==" gives 19 and 16, together 12 bits of value 1232; 1232 >> 4 is 77 again, and the
        // four bits left over are dropped.
        if ((count += 6) >= 8) bytes.push_back(static_cast<std::uint8_t>(bits >> (count -= 8)));
    }
    return bytes;
}

// Words

template <class Word>
void Append(Bytes& bytes, Word word) {
    // Shifting instead of copying memory gives the same order on every machine, lowest byte first:
    // 1.0f, with the bits 0x3F800000, is stored as 00 00 80 3F. Word must be four bytes wide, or
    // the bit_cast does not compile.
    for (std::size_t i = 0; i < kWord; ++i) bytes.push_back(static_cast<std::uint8_t>(std::bit_cast<std::uint32_t>(word) >> 8 * i));
}

// The inverse of Append. It does not check the range: the caller must have made sure that four
// bytes follow from place.
template <class Word>
Word WordAt(const Bytes& bytes, std::size_t place) {
    std::uint32_t word = 0;
    for (std::size_t i = 0; i < kWord; ++i) word |= std::uint32_t{bytes[place + i]} << 8 * i;
    return std::bit_cast<Word>(word);
}

// The words of an element, in their stored order
template <class T>
auto Components(T& value) {
    // Returns pointers, so the same list serves for reading and for writing an element. T must not
    // be const for vectors: a const Vector2 matches neither comparison and would end in the branch
    // with four components.
    if constexpr (std::is_arithmetic_v<T>) return std::array{&value};
    else if constexpr (std::is_same_v<T, Vector2>) return std::array{&value.x, &value.y};
    else if constexpr (std::is_same_v<T, Vector3>) return std::array{&value.x, &value.y, &value.z};
    else return std::array{&value.x, &value.y, &value.z, &value.w};
}

// Counts the components from the type alone; Components is never run here.
template <class T>
constexpr std::size_t kComponents = std::tuple_size_v<decltype(Components(std::declval<T&>()))>;

// The store

Bytes Tagged(ArrayType type) { return {static_cast<std::uint8_t>(type)}; }

// Turns a refusal by the store into false. Other exceptions pass through to the caller.
template <class Write>
bool Accepted(Write write) {
    try {
        write();
        return true;
    } catch (const PreferencesError&) {
        return false;
    }
}

bool Store(Key key, const std::string& text) {
    return Accepted([&] { Preferences::SetText(key, text); });
}

void TellCorrupt(Key key) { Log::Error("Corrupt preference file for " + key); }

// Tells what is wrong, if anything.
bool Readable(Key key, const Bytes& bytes, bool whole, ArrayType type, const std::string& typeName) {
    // The test for emptiness has to come first, because the next branch reads bytes[0].
    if (bytes.empty() || !whole) TellCorrupt(key);
    else if (bytes[0] != static_cast<std::uint8_t>(type)) Log::Error(key + " is not a " + typeName + " array");
    else return true;
    return false;
}

template <class T>
std::vector<T> Copies(const T& value, int count) {
    // A negative count gives no copies; converted directly to std::size_t it would become a huge
    // size.
    return std::vector<T>(static_cast<std::size_t>(std::max(count, 0)), value);
}

// Numbers

template <class T>
bool SetNumbers(Key key, ArrayType type, std::span<const T> values) {
    // An empty array is still stored as its tag byte, so reading it back gives an empty array and
    // not the default. Two Vec3 take 1 + 2 * 12 = 25 bytes.
    Bytes bytes = Tagged(type);
    // Taken by value and not by const reference, as Components needs the plain type.
    for (T value : values)
        for (const auto* component : Components(value)) Append(bytes, *component);
    return Store(key, Encode(bytes));
}

template <class T>
std::vector<T> GetNumbers(Key key, ArrayType type, const T& defaultValue, int defaultSize) {
    constexpr std::size_t kElement = kComponents<T> * kWord;
    if (!Preferences::Has(key)) return Copies(defaultValue, defaultSize);
    const Bytes bytes = Decode(Preferences::Text(key));
    // Whole means that exactly the tag is left over beside complete elements: for Vec3, 25 % 12 =
    // 1 passes, while 24 or 26 bytes are reported as corrupt.
    if (!Readable(key, bytes, bytes.size() % kElement == kTag, type, ToText(type))) return {};

    // The division drops the tag: 25 / 12 = 2 elements.
    std::vector<T> values(bytes.size() / kElement);
    std::size_t place = kTag;
    for (T& value : values)
        for (auto* component : Components(value)) {
            *component = WordAt<std::remove_pointer_t<decltype(component)>>(bytes, place);
            place += kWord;
        }
    return values;
}

template <class T>
bool SetAsFloats(Key key, T value) {
    // The value gets the Float tag, so GetFloatArray can read a stored Vec3 as three floats, but
    // GetVec3Array refuses it.
    std::vector<float> floats;
    for (const float* component : Components(value)) floats.push_back(*component);
    return Arrays::SetFloatArray(key, floats);
}

// Too few floats give the neutral value.
template <class T>
T GetFromFloats(Key key, const T& defaultValue, T neutral) {
    // The default serves only a missing key. Damaged data or another type arrives as an empty
    // array and so ends in the neutral value.
    if (!Preferences::Has(key)) return defaultValue;
    const std::vector<float> floats = Arrays::GetFloatArray(key);
    // The size test makes it all or nothing: two floats under a Vec3 key do not fill x and y.
    // Surplus floats are ignored.
    for (std::size_t i = 0; floats.size() >= kComponents<T> && i < kComponents<T>; ++i) *Components(neutral)[i] = floats[i];
    return neutral;
}

// The beginning of a text that has so many UTF-16 units; none when it ends before, or they end inside a character.
std::optional<std::string_view> FirstUnits(std::string_view text, std::size_t units) {
    // A character takes one or two units, so as many characters as units is the most that can be
    // needed; the loop then drops characters until the units fit. Where the second of three
    // characters takes two units, a request for 3 shrinks from three characters (4 units) to two.
    // A request for 2 ends at one character with 1 unit, hence none.
    std::string_view first = FirstCharacters(text, static_cast<int>(units));
    for (int characters = static_cast<int>(units); Utf16Length(first) > units;) first = FirstCharacters(text, --characters);
    return Utf16Length(first) == units ? std::optional(first) : std::nullopt;
}

}

bool Arrays::SetBool(Key key, bool value) {
    return Accepted([&] { Preferences::SetInt(key, value); });
}

// A stored integer other than 1 reads as false.
bool Arrays::GetBool(Key key, bool defaultValue) { return Preferences::Int(key, defaultValue) == 1; }

void Arrays::SplitLong(std::int64_t value, int& lowBits, int& highBits) {
    // The narrowing keeps the lower 32 bits, and the shift carries the sign into the upper half:
    // -2 becomes low -2 and high -1.
    lowBits = static_cast<int>(value);
    highBits = static_cast<int>(value >> 32);
}

void Arrays::SetLong(Key key, std::int64_t value) {
    int low = 0, high = 0;
    SplitLong(value, low, high);
    // Nothing is written under the key itself, only under these two derived ones.
    Preferences::SetInt(key + "_lowBits", low);
    Preferences::SetInt(key + "_highBits", high);
}

// The default is split as well, so that each half has its own fallback. The low half must go
// through an unsigned type: 4294967295 is stored as low -1 and high 0, and a sign-extended -1
// would overwrite the upper half with ones.
std::int64_t Arrays::GetLong(Key key, std::int64_t defaultValue) {
    int low = 0, high = 0;
    SplitLong(defaultValue, low, high);
    return std::int64_t{Preferences::Int(key + "_highBits", high)} << 32 |
           static_cast<std::uint32_t>(Preferences::Int(key + "_lowBits", low));
}

bool Arrays::SetVec2(Key key, Vector2 value) { return SetAsFloats(key, value); }
bool Arrays::SetVec3(Key key, Vector3 value) { return SetAsFloats(key, value); }
bool Arrays::SetQuat(Key key, Quaternion value) { return SetAsFloats(key, value); }
bool Arrays::SetColor(Key key, Color value) { return SetAsFloats(key, value); }
Vector2 Arrays::GetVec2(Key key, Vector2 defaultValue) { return GetFromFloats(key, defaultValue, Vector2{0}); }
Vector3 Arrays::GetVec3(Key key, Vector3 defaultValue) { return GetFromFloats(key, defaultValue, Vector3{0}); }
Quaternion Arrays::GetQuat(Key key, Quaternion defaultValue) { return GetFromFloats(key, defaultValue, Quaternion{}); }
Color Arrays::GetColor(Key key, Color defaultValue) { return GetFromFloats(key, defaultValue, Color{0}); }

// Int32 and Float elements are both one word, so the tag alone tells such arrays apart.
bool Arrays::SetIntArray(Key key, std::span<const int> values) { return SetNumbers(key, ArrayType::Int32, values); }
bool Arrays::SetFloatArray(Key key, std::span<const float> values) { return SetNumbers(key, ArrayType::Float, values); }
bool Arrays::SetVec2Array(Key key, std::span<const Vector2> values) { return SetNumbers(key, ArrayType::Vec2, values); }
bool Arrays::SetVec3Array(Key key, std::span<const Vector3> values) { return SetNumbers(key, ArrayType::Vec3, values); }
// Quat and Color likewise share a layout of four words.
bool Arrays::SetQuatArray(Key key, std::span<const Quaternion> values) { return SetNumbers(key, ArrayType::Quat, values); }
bool Arrays::SetColorArray(Key key, std::span<const Color> values) { return SetNumbers(key, ArrayType::Color, values); }

std::vector<int> Arrays::GetIntArray(Key key, int value, int size) { return GetNumbers(key, ArrayType::Int32, value, size); }
std::vector<float> Arrays::GetFloatArray(Key key, float value, int size) { return GetNumbers(key, ArrayType::Float, value, size); }
std::vector<Vector2> Arrays::GetVec2Array(Key key, Vector2 value, int size) { return GetNumbers(key, ArrayType::Vec2, value, size); }
std::vector<Vector3> Arrays::GetVec3Array(Key key, Vector3 value, int size) { return GetNumbers(key, ArrayType::Vec3, value, size); }
std::vector<Quaternion> Arrays::GetQuatArray(Key key, Quaternion value, int size) { return GetNumbers(key, ArrayType::Quat, value, size); }
std::vector<Color> Arrays::GetColorArray(Key key, Color value, int size) { return GetNumbers(key, ArrayType::Color, value, size); }

// The tag, the count, and the bits from the lowest
bool Arrays::SetBoolArray(Key key, const std::vector<bool>& values) {
    Bytes bytes = Tagged(ArrayType::Bool);
    // The count is needed because the last byte may hold unused bits. Ten values take 1 + 4 + 2 =
    // 7 bytes, and value 9 is bit 1 of the last one.
    Append(bytes, static_cast<int>(values.size()));
    for (std::size_t i = 0; i < values.size(); ++i) {
        if (i % 8 == 0) bytes.push_back(0);
        if (values[i]) bytes.back() |= static_cast<std::uint8_t>(1 << i % 8);
    }
    return Store(key, Encode(bytes));
}

std::vector<bool> Arrays::GetBoolArray(Key key, bool defaultValue, int defaultSize) {
    constexpr std::size_t kHead = kTag + kWord;
    if (!Preferences::Has(key)) return Copies(defaultValue, defaultSize);
    const Bytes bytes = Decode(Preferences::Text(key));
    if (!Readable(key, bytes, bytes.size() >= kHead, ArrayType::Bool, "boolean")) return {};

    const int count = WordAt<int>(bytes, kTag);
    // Checked before the count is used as a size or an index. Seven bytes leave two for bits, so a
    // count up to 16 is accepted and 17 is corrupt. The negative case comes first, as the cast
    // would hide it.
    if (count < 0 || static_cast<std::size_t>(count) > 8 * (bytes.size() - kHead)) {
        TellCorrupt(key);
        return {};
    }
    std::vector<bool> values(static_cast<std::size_t>(count));
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = bytes[kHead + i / 8] >> i % 8 & 1;
    return values;
}

// Only the tag and the lengths are in Base64.
bool Arrays::SetStringArray(Key key, std::span<const std::string> values) {
    Bytes head = Tagged(ArrayType::String);
    std::string joined;
    for (const std::string& value : values) {
        // Returning here, before Store, leaves whatever the key held untouched.
        if (Utf16Length(value) > kLongestString) {
            Log::Error("Strings cannot be longer than 255 characters when setting " + key);
            return false;
        }
        head.push_back(static_cast<std::uint8_t>(Utf16Length(value)));
        joined += value;
    }
    // For "ab" and "c" the head is the tag 3 and the lengths 2 and 1, which gives "AwIB|abc".
    return Store(key, Encode(head) + kSeparator + joined);
}

std::vector<std::string> Arrays::GetStringArray(Key key, const std::string& defaultValue, int defaultSize) {
    if (!Preferences::Has(key)) return Copies(defaultValue, defaultSize);
    const std::string text = Preferences::Text(key);
    // The separator is no Base64 digit, so the first one always ends the head, even if the strings
    // contain the same character.
    const std::size_t separator = text.find(kSeparator);
    const Bytes head = Decode(std::string_view(text).substr(0, separator));
    // Without a separator this returns, so the substr below never starts from npos.
    if (!Readable(key, head, separator != text.npos, ArrayType::String, "string")) return {};

    std::vector<std::string> values;
    std::string_view rest = std::string_view(text).substr(separator + 1);
    for (const std::uint8_t length : std::span(head).subspan(kTag)) {
        // Lengths count UTF-16 units while the text is held in bytes, so FirstUnits finds the
        // matching piece and the rest advances by its size in bytes.
        const std::optional<std::string_view> value = FirstUnits(rest, length);
        if (!value) {
            TellCorrupt(key);
            return {};
        }
        values.emplace_back(*value);
        rest.remove_prefix(value->size());
    }
    return values;
}

void Arrays::ShowArrayType(Key key) {
    const std::string text = Preferences::Text(key);
    // Cutting at the separator lets string arrays through Decode; the other kinds have none and
    // are decoded whole. Text that does not decode logs nothing.
    const Bytes bytes = Decode(std::string_view(text).substr(0, text.find(kSeparator)));
    if (!bytes.empty()) Log::Info(key + " is a " + ToText(static_cast<ArrayType>(bytes[0])) + " array");
}
