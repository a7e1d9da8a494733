// For host code: keeps in the preferences what they cannot hold as it is. An array is the Base64 text of a type tag and the
// little-endian components of its elements. A setter returns false when the store refuses; a getter that finds damaged data, or
// another type, logs an error and returns an empty array.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/math/Vector.h"

class ZELK_PreferenceArrays {
public:
    enum class ArrayType : std::uint8_t { Float, Int32, Bool, String, Vec2, Vec3, Quat, Color };
    using Key = const std::string&;
    using Vector2 = engine::Vector2;
    using Vector3 = engine::Vector3;
    using Quaternion = engine::Quaternion;
    using Color = engine::Color;

    // Single values. Defaults are for a missing key.
    static bool SetBool(Key key, bool value);
    static bool GetBool(Key key, bool defaultValue = false);
    static void SetLong(Key key, std::int64_t value);
    static std::int64_t GetLong(Key key, std::int64_t defaultValue = 0);
    static void SplitLong(std::int64_t value, int& lowBits, int& highBits);
    static bool SetVec2(Key key, Vector2 value);
    static Vector2 GetVec2(Key key, Vector2 defaultValue = {});
    static bool SetVec3(Key key, Vector3 value);
    static Vector3 GetVec3(Key key, Vector3 defaultValue = {});
    static bool SetQuat(Key key, Quaternion value);
    static Quaternion GetQuat(Key key, Quaternion defaultValue = {});
    static bool SetColor(Key key, Color value);
    static Color GetColor(Key key, Color defaultValue = Color{0});

    static bool SetIntArray(Key key, std::span<const int> values);
    static bool SetFloatArray(Key key, std::span<const float> values);
    static bool SetVec2Array(Key key, std::span<const Vector2> values);
    static bool SetVec3Array(Key key, std::span<const Vector3> values);
    static bool SetQuatArray(Key key, std::span<const Quaternion> values);
    static bool SetColorArray(Key key, std::span<const Color> values);
    static bool SetBoolArray(Key key, const std::vector<bool>& values);
    static bool SetStringArray(Key key, std::span<const std::string> values);  // each of at most 255 UTF-16 units

    // A missing key gives so many copies of the default.
    static std::vector<int> GetIntArray(Key key, int defaultValue = 0, int defaultSize = 0);
    static std::vector<float> GetFloatArray(Key key, float defaultValue = 0, int defaultSize = 0);
    static std::vector<Vector2> GetVec2Array(Key key, Vector2 defaultValue = {}, int defaultSize = 0);
    static std::vector<Vector3> GetVec3Array(Key key, Vector3 defaultValue = {}, int defaultSize = 0);
    static std::vector<Quaternion> GetQuatArray(Key key, Quaternion defaultValue = {}, int defaultSize = 0);
    static std::vector<Color> GetColorArray(Key key, Color defaultValue = Color{0}, int defaultSize = 0);
    static std::vector<bool> GetBoolArray(Key key, bool defaultValue = false, int defaultSize = 0);
    static std::vector<std::string> GetStringArray(Key key, const std::string& defaultValue = {}, int defaultSize = 0);

    static void ShowArrayType(Key key);  // in the log
};
