/*
 * Listens to the log from construction to destruction and stores what is neither information nor
 * exempt, in the order of arrival. The queries then count or quote those entries, and don't clear
 * them.
 */
#include "selfcheck/ZELK_LogWatch.h"

#include <algorithm>
#include <utility>

#include "selfcheck/ZELK_BenchText.h"

using namespace engine;

ZELK_LogWatch::ZELK_LogWatch(std::string exempt) : exempt(std::move(exempt)) { Log::written.Add(*this, &ZELK_LogWatch::OnLog); }

ZELK_LogWatch::~ZELK_LogWatch() { Log::written.Remove(*this, &ZELK_LogWatch::OnLog); }

void ZELK_LogWatch::OnLog(const std::string& text, const std::string&, Log::Kind kind) {
    // The test for an empty exemption is needed, since an empty text is found in every other and
    // would exempt everything.
    if (kind != Log::Kind::Info && (exempt.empty() || text.find(exempt) == text.npos)) entries.push_back({kind, text});
}

int ZELK_LogWatch::Errors() const { return static_cast<int>(std::ranges::count_if(entries, &Entry::IsError)); }

int ZELK_LogWatch::Warnings(std::string_view containing) const {
    // For the same reason the default, an empty text, counts all warnings.
    const auto meant = [containing](const Entry& entry) { return !entry.IsError() && entry.text.find(containing) != entry.text.npos; };
    return static_cast<int>(std::ranges::count_if(entries, meant));
}

std::string ZELK_LogWatch::First(int characters) const {
    return entries.empty() ? "" : ZELK_BenchText::Join(entries.front().kind, ": ", FirstCharacters(entries.front().text, characters));
}

std::string ZELK_LogWatch::FirstError() const {
    const auto error = std::ranges::find_if(entries, &Entry::IsError);
    return error == entries.end() ? "" : error->text;
}
