/*
 * Runs the game without a window and writes sheets of captioned pictures as PNG files. Entries put
 * themselves into a map before main starts, and main makes those named on the command line, or all
 * of them. Within an entry a Studio holds the application and its world, Look aims the camera, and
 * Add photographs one frame by way of a temporary file. The Sheet gathers the pixels and writes
 * the grid in its destructor, so it can outlive many studios. Screen size, frame length and
 * graphics are global, and are set anew by sheets and studios.
 */
#include "Gallery.h"

#include <png.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <stdexcept>

#include "content/Content.h"
#include "content/scenes/SceneKit.h"
#include "engine/audio/Audio.h"
#include "engine/core/Finally.h"
#include "engine/core/Scenes.h"
#include "engine/core/Screen.h"
#include "engine/core/Time.h"
#include "engine/core/World.h"
#include "engine/math/Rotation.h"
#include "engine/player/Player.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Element.h"
#include "engine/ui/Image.h"
#include "engine/ui/Text.h"

using namespace engine;

namespace {

// Must agree with PNG_FORMAT_RGB, which is used for both reading and writing.
constexpr int kChannels = 3;
const std::filesystem::path kFolder = "pictures";

// A static inside the function exists from the first call on, so entries of other source files can
// register before main, in whatever order those files are initialised. The keys are views, so the
// names must live as long as the program, as literals do.
std::map<std::string_view, void (*)()>& Entries() {
    static std::map<std::string_view, void (*)()> entries;
    return entries;
}

std::vector<std::uint8_t> ReadPng(const std::filesystem::path& file) {
    png_image image{.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&image, file.c_str())) throw std::runtime_error(file.string() + ": " + image.message);
    // Set before PNG_IMAGE_SIZE, which depends on it: 960 by 540 pixels need 1,555,200 bytes.
    image.format = PNG_FORMAT_RGB;
    std::vector<std::uint8_t> pixels(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr)) throw std::runtime_error(file.string() + ": " + image.message);
    return pixels;
}

// White on a dark plate in the upper left corner, above all other canvases.
Text& AddCaption(SceneObject& root) {
    SceneObject& canvas = root.AddChild("Caption");
    canvas.Add<Canvas>().order = 10000;
    auto& plate = canvas.AddChild("Plate").Add<Image>();
    plate.color = {0, 0, 0, 0.6f};
    plate.catchesPointer = false;
    auto& text = plate.Host().AddChild("Text").Add<Text>();
    text.style = {.size = 13, .wrap = false, .align = {0.5f, 0.5f}};
    Element::On(text.Host()).Fill();
    return text;
}

}

// A second entry of the same name would replace the first.
gallery::Entry::Entry(std::string_view name, void (*make)()) { Entries()[name] = make; }

// Carries the studio's camera, and keeps the game's cameras off the screen.
class gallery::Studio::Tripod : public Component {
public:
    static constexpr int kExecutionOrder = -1000;  // the effects of a late frame turn toward the camera
    Ref<SceneObject> subject;
    Vector3 from, at;

    void OnLateFrame() override {
        // Goes through a copy, because switching a camera off may change the list itself. It is
        // repeated each frame, since the game can bring in new cameras at any time; those that
        // draw into a target are left alone.
        for (Camera* camera : std::vector(Camera::All().begin(), Camera::All().end()))
            if (&camera->Host() != &Host() && !camera->target) camera->SetEnabled(false);
        if (!subject) return;
        // Only the heading is taken over, not pitch or roll, so that the camera turns with the car
        // while its lean and dive stay visible.
        const Quaternion heading = Facing(ProjectOntoPlane(subject->Forward(), kUp));
        Host().SetPosition(subject->Position() + heading * from);
        Host().SetRotation(heading * Facing(at - from));
    }
};

gallery::Studio::Studio() : application(Player::HeadlessLoop()) {
    Open();
    content::SceneKit::AddServices(*root);
    content::SceneKit::AddBlock(*root, {0, -0.5f, 0}, {3000, 1, 3000});
}

gallery::Studio::Studio(std::string_view scenePath) : application(Player::HeadlessLoop()) {
    Open();
    // Comes before the load, or the studio's root, with caption and camera, would go with the old
    // scene.
    World::KeepAcrossScenes(*root);
    // Loading moves on only while frames run.
    for (const auto load = Scenes::Load(std::string(scenePath)); !load->done;) Run(1);
}

void gallery::Studio::Open() {
    Graphics::Start(Graphics::Pictures::OnRequest);
    Graphics::SetQuality(static_cast<int>(Graphics::Qualities().size()) - 1);
    Audio::Start(false);
    Time::frameLength = Time::stepLength;
    root = &World::Create("Studio");
    caption = &AddCaption(*root);
}

gallery::Studio::~Studio() { Audio::Stop(); }

ZELK_CarController& gallery::Studio::AddVehicle(content::Vehicle vehicle, Vector3 ground, Vector3 forward) {
    return content::SceneKit::AddVehicle(*root, vehicle, ground, forward);
}

void gallery::Studio::Run(int frames) {
    while (frames-- > 0) application.RunFrame();
}

void gallery::Studio::RunSeconds(float seconds) {
    // The margin of 0.0001 s keeps rounding from costing an extra frame: at 0.02 s a frame, 0.1 s
    // are 5 frames and not 6. With a time scale of 0 the clock stands still, and the loop would
    // never end without the second test.
    for (const double end = Time::Now() + seconds - 1e-4; Time::Now() < end && Time::scale > 0;) Run(1);
}

Camera& gallery::Studio::Look(SceneObject& subject, Vector3 from, Vector3 at, float fieldOfView) {
    // The first call makes the camera; later ones only move it.
    if (!tripod) {
        tripod = &root->AddChild("Studio Camera").Add<Tripod>();
        tripod->Host().Add<Camera>().isMain = true;
    }
    tripod->subject = &subject;
    tripod->from = from;
    tripod->at = at;
    // Applied at once, so that the camera is in place before the next frame starts.
    tripod->OnLateFrame();
    Camera& camera = *tripod->Host().Get<Camera>();
    camera.fieldOfView = fieldOfView;
    return camera;
}

std::vector<std::uint8_t> gallery::Studio::Photograph(std::string_view label) {
    caption->Set(label);
    // The plate is made to fit the text, with 6 to spare on the left and right and 2 above and
    // below.
    const Vector2 size = caption->PreferredSize() + Vector2(12, 4);
    Element::On(*caption->Host().Parent()).Place(0, 0, size.x, size.y);

    // The process number keeps galleries that run side by side from writing the same file.
    const std::filesystem::path file = std::filesystem::temp_directory_path() / ("gallery-" + std::to_string(getpid()) + ".png");
    // The capture is only asked for here. The next frame draws it, and FinishCaptures must come
    // before the file is read. Each picture thus moves the world on by one frame.
    Graphics::Capture(file, 1);
    Run(1);
    Graphics::FinishCaptures();
    std::vector<std::uint8_t> pixels = ReadPng(file);
    std::filesystem::remove(file);
    return pixels;
}

gallery::Sheet::Sheet(std::string name, int columns, int width, int height)
    : name(std::move(name)), columns(columns), width(width), height(height) {
    // Set here already, so that a scene built before the first Add has the right screen size; Add
    // sets it again, since another sheet may have changed it.
    Screen::width = width;
    Screen::height = height;
}

void gallery::Sheet::Add(Studio& studio, std::string_view label) {
    Screen::width = width;
    Screen::height = height;
    pictures.push_back(studio.Photograph(label));
}

// Rounds up to full rows with empty pictures: 9 in 4 columns become 12, and 8 stay 8.
void gallery::Sheet::EndRow() { pictures.resize((pictures.size() + columns - 1) / columns * columns); }

gallery::Sheet::~Sheet() {
    EndRow();
    const int rows = static_cast<int>(pictures.size()) / columns, line = width * kChannels;
    // Starts as zeros, so places without a picture stay black.
    std::vector<std::uint8_t> pixels(pictures.size() * height * line);
    for (int i = 0; i < rows * columns; ++i)
        for (int y = 0; y < height && !pictures[i].empty(); ++y)
            std::copy_n(&pictures[i][y * line], line, &pixels[((i / columns * height + y) * columns + i % columns) * line]);

    std::error_code ignored;  // the write itself tells what is wrong
    std::filesystem::create_directories(kFolder, ignored);
    const std::filesystem::path file = kFolder / (name + ".png");
    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = static_cast<png_uint_32>(columns * width),
                    .height = static_cast<png_uint_32>(rows * height),
                    .format = PNG_FORMAT_RGB};
    // A failure is printed and not thrown, as this is a destructor.
    if (png_image_write_to_file(&image, file.c_str(), 0, pixels.data(), 0, nullptr)) std::printf("%s\n", file.c_str());
    else std::fprintf(stderr, "%s could not be written: %s\n", file.c_str(), image.message);
}

void gallery::OnPhone(void (*photograph)(const std::string&, int, int), const std::string& name) {
    // Runs even if photograph throws. Only the dpi returns to its former value; mobile and covered
    // get fixed ones.
    const Finally restore{[dpi = Screen::dpi] {
        Screen::mobile = false;
        Screen::dpi = dpi;
        Screen::covered = {};
    }};
    Screen::mobile = true;
    Screen::dpi = 440;
    Screen::covered = {.left = 110};
    photograph(name, 2400, 1080);
}

int main(int argc, char** argv) {
    std::vector<std::string_view> names(argv + 1, argv + argc);
    // All names are checked before any sheet is made, so a mistyped one does not surface after a
    // long run.
    if (!std::ranges::all_of(names, [](std::string_view name) { return Entries().contains(name); })) {
        std::fprintf(stderr, "These sheets are known:\n");
        for (const auto& [name, make] : Entries()) std::fprintf(stderr, "  %s\n", std::string(name).c_str());
        return 2;
    }
    content::RegisterContent();
    // Sheets come in the map's alphabetical order, not that of the command line, and a name given
    // twice is made once.
    for (const auto& [name, make] : Entries())
        if (names.empty() || std::ranges::count(names, name)) make();
    Graphics::Start(Graphics::Pictures::Never);
}
