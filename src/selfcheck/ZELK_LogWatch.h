// Keeps the warnings and errors that are logged for as long as it lives. Assertions and exceptions count as errors.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Log.h"

class ZELK_LogWatch : public engine::Object {
public:
    explicit ZELK_LogWatch(std::string exempt = "");  // entries that contain this text are passed over
    ~ZELK_LogWatch() override;

    int Errors() const;
    int Warnings(std::string_view containing = "") const;
    std::string First(int characters) const;  // "Warning: " and the beginning of its text; empty: nothing was logged
    std::string FirstError() const;           // its text

private:
    struct Entry {
        engine::Log::Kind kind;
        std::string text;

        bool IsError() const { return kind != engine::Log::Kind::Warning; }
    };

    void OnLog(const std::string& text, const std::string& stackTrace, engine::Log::Kind kind);

    std::string exempt;
    std::vector<Entry> entries;
};
