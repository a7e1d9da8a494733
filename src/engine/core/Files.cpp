#include "engine/core/Files.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <system_error>

#include "engine/core/Log.h"

namespace engine {

namespace fs = std::filesystem;

namespace {

using File = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

constexpr const char* kUnfinished = ".unfinished-";
constexpr const char* kNowhere = "/dev/null";  // as a folder: holds no file, and refuses every one

[[noreturn]] void Fail(const char* what, const fs::path& file) {
    throw fs::filesystem_error(what, file, std::error_code(errno, std::generic_category()));
}

[[noreturn]] void RemoveAndFail(const fs::path& unfinished, const fs::path& file) {
    const int reason = errno;
    std::remove(unfinished.c_str());
    errno = reason;
    Fail("Cannot write", file);
}

// The file that a path leads to, also over links to one that is missing.
fs::path BehindLinks(const fs::path& path) {
    constexpr int kMostLinks = 40;  // as for the system: they may lead in a circle
    fs::path target = fs::weakly_canonical(fs::absolute(path));
    for (int i = 0; i < kMostLinks && fs::is_symlink(target); ++i)
        target = fs::weakly_canonical(target.parent_path() / fs::read_symlink(target));
    return target;
}

bool WriteAll(std::FILE* file, std::string_view bytes) {
    return std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() && std::fflush(file) == 0;
}

struct TemporaryFolder {
    fs::path path;

    TemporaryFolder() {
        try {
            path = Files::MakeTemporaryFolder("data");
        } catch (const fs::filesystem_error&) {
            Log::Warning("No temporary folder can be made: nothing can be saved in this run.");
        }
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        if (!path.empty()) fs::remove_all(path, ignored);
    }
};

fs::path dataFolder;

}

const fs::path& Files::DataFolder() {
    if (dataFolder.empty()) {
        static const TemporaryFolder temporary;
        dataFolder = temporary.path.empty() ? kNowhere : temporary.path;
    }
    return dataFolder;
}

void Files::SetDataFolder(fs::path folder) {
    fs::create_directories(folder);
    dataFolder = fs::canonical(folder);
}

fs::path Files::MakeTemporaryFolder(std::string_view prefix) {
    std::string name = fs::temp_directory_path() / (std::string(prefix) + "-XXXXXX");
    if (!mkdtemp(name.data())) Fail("Cannot make a folder", name);
    return name;
}

std::string Files::ReadText(const fs::path& path) {
    std::string text;
    text.reserve(fs::file_size(path));  // throws for devices and pipes, which may never end

    const File file(std::fopen(path.c_str(), "rb"), std::fclose);
    if (!file) Fail("Cannot read", path);
    char part[1 << 16];
    while (const std::size_t count = std::fread(part, 1, sizeof part, file.get())) text.append(part, count);
    if (std::ferror(file.get())) Fail("Cannot read", path);
    return text;
}

void Files::WriteText(const fs::path& path, std::string_view text) {
    const fs::path target = BehindLinks(path);  // a link stays one
    fs::create_directories(target.parent_path());

    // Under a name of its own: another instance may be writing the same file.
    std::string unfinished = target.string() + kUnfinished + "XXXXXX";
    const int descriptor = mkstemp(unfinished.data());
    const File file(descriptor < 0 ? nullptr : fdopen(descriptor, "wb"), std::fclose);
    if (!file) Fail("Cannot write", path);

    // On the disk before it takes the old one's place, or a power cut could leave neither.
    const bool written = WriteAll(file.get(), text) && fsync(fileno(file.get())) == 0;
    if (!written || std::rename(unfinished.c_str(), target.c_str()) != 0) RemoveAndFail(unfinished, path);
}

void Files::RemoveUnfinished(const fs::path& path) {
    const fs::path target = BehindLinks(path);
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(target.parent_path(), ignored))
        if (entry.path().native().starts_with(target.native() + kUnfinished)) fs::remove(entry.path(), ignored);
}

bool Files::WriteNew(const fs::path& path, std::string_view bytes) {
    if (path.has_parent_path()) fs::create_directories(path.parent_path());
    const File file(std::fopen(path.c_str(), "wbx"), std::fclose);
    if (!file && errno == EEXIST) return false;
    if (!file) Fail("Cannot write", path);
    if (!WriteAll(file.get(), bytes)) RemoveAndFail(path, path);
    return true;
}

std::vector<fs::path> Files::List(const fs::path& folder, std::string_view extension) {
    std::vector<fs::path> files;
    std::error_code ignored;  // a link that leads nowhere
    if (!fs::is_directory(folder)) return files;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder))
        if (entry.path().extension() == extension && entry.is_regular_file(ignored)) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

std::string Files::SafeName(std::string_view text) {
    if (text == "." || text == "..") return std::string(text.size(), '_');  // they would name a folder
    std::string name(text);
    for (char& c : name)
        if (ForbiddenInNames().find(c) != std::string_view::npos) c = '_';
    return name;
}

std::string_view Files::ForbiddenInNames() { return {"/\0", 2}; }

}
