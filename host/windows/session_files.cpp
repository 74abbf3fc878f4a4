// The files of a session: pictures for inputs, and saved pictures and projects

#include <algorithm>
#include <filesystem>
#include <ranges>
#include <utility>

#include "core/system/latin.h"
#include "core/system/temporary_value.h"
#include "host/pictures.h"
#include "host/project.h"
#include "host/windows/session.h"
#include "platform/hostkit/tool.h"
#include "platform/viewkit/widgets.h"

// ---- Inputs

std::optional<std::string> Session::pictureOf(unsigned leg) const
{
    for (const auto &[name, path] : std::views::reverse(inputs)) // the last one counts
        if (name == tool.legName(leg))
            return path;
    return {};
}

// If the scene has lost a texture since the project was saved, its input is kept: a later version of the scene can have
// the texture again.
void Session::addInputs()
{
    for (const auto &[name, path] : inputs)
        tool.set("input", name.c_str());
    connectInputs();
}

std::vector<std::string> Session::waitingInputs() const
{
    std::vector<std::string> sentences;
    for (const auto &[name, path] : inputs)
        if (!hasLeg(name))
            sentences.push_back("The scene has no texture " + VN_utf8FromLatin(name) +
                                ", so it doesn't show " + path);
    return sentences;
}

bool Session::hasLeg(const std::string &name) const
{
    for (unsigned leg = 0; leg < tool.numLegs(); leg++)
        if (tool.legName(leg) == name)
            return true;
    return false;
}

void Session::forgetInputs()
{
    std::erase_if(inputs, [this](const auto &input) { return !hasLeg(input.first); });
}

// The tool can make its inputs anew when it loads a scene. `inputs` takes over their order; inputs without a texture
// come last.
void Session::connectInputs()
{
    Job::Pairs connected;
    for (unsigned leg = 0; leg < tool.numLegs(); leg++)
        if (const auto path = pictureOf(leg)) {
            connected.push_back({tool.legName(leg), *path});
            if (!tool.isConnected(leg))
                connect(leg, *path);
        }
    // Errors of files that are no longer used aren't shown.
    std::erase_if(inputFiles, [&](const auto &file) {
        return std::none_of(connected.begin(), connected.end(),
                            [&](const auto &input) { return input.second == file.first; });
    });
    std::erase_if(inputs, [this](const auto &input) { return hasLeg(input.first); });
    inputs.insert(inputs.begin(), connected.begin(), connected.end());
}

void Session::connect(unsigned leg, const std::string &path)
{
    tool.connect(leg, [this, name = tool.legName(leg), path](float time) {
        return readInput(name, path, static_cast<int>(time));
    });
    tool.discardCachedResults();
}

std::vector<std::string> Session::inputTroubles() const
{
    std::vector<std::string> all;
    for (const auto &[path, input] : inputFiles)
        if (!input.trouble.empty() && showsTextures(tool))
            all.push_back(input.trouble);
    return all;
}

static DK_Image copyOf(const DK_Image &picture)
{
    if (!picture.getDataPtr())
        return {};
    DK_Image copy(picture.getRect());
    copy.copyRect(picture.getRect().min, picture, picture.getRect());
    return copy;
}

// Returns an empty picture if the texture has to show its own.
DK_Image Session::readInput(const std::string &name, const std::string &path, int number)
{
    Input &input = inputFiles[path];
    try {
        input.picture = readPicture(pictureOfFrame(path, number));
        input.trouble = warningOfMissingFrames(path, number, number);
    } catch (const std::exception &failure) {
        if (isSequence(path))
            input.picture = {}; // the last picture was for another frame
        input.trouble = std::string(failure.what()) + " The texture " + VN_utf8FromLatin(name) +
                        (input.picture.getDataPtr() ? " keeps the last one." : " shows its own.");
    }
    return copyOf(input.picture);
}

std::vector<std::string> Session::inputLines() const
{
    std::vector<std::string> lines;
    for (unsigned leg = 0; leg < tool.numLegs(); leg++)
        lines.push_back(
            VN_utf8FromLatin(tool.legName(leg) + ":  " + pictureOf(leg).value_or("its own picture")));
    return lines;
}

void Session::chooseInputPictures()
{
    const std::vector<std::string> lines = inputLines();
    if (lines.empty())
        return complain("The tool has no inputs yet: its tab Textures adds them");

    inputDialog.getComponent()->choose = [this](size_t input) { choosePicture(input); };
    size_t empty = 0;
    while (empty < lines.size() && pictureOf(static_cast<unsigned>(empty)))
        empty++;
    inputDialog.getComponent()->display(lines, empty < lines.size() ? empty : 0);
    inputDialog.setTitle("Input Pictures");
    inputDialog.postAndWait(pictureWindow);
}

// For a sequence, returns the first existing picture.
std::string Session::anyPictureOf(const std::string &path) const
{
    for (int number = first; isSequence(path) && number <= last; number++)
        if (std::error_code unreadable; std::filesystem::exists(pictureOfFrame(path, number), unreadable))
            return pictureOfFrame(path, number);
    return pictureOfFrame(path, frame);
}

void Session::choosePicture(size_t input)
{
    inputPictureDialog.setTitle("Choose Picture");
    if (!inputPictureDialog.postAndWait(pictureWindow))
        return;

    const std::string path = inputPictureDialog.path(), name = tool.legName(static_cast<unsigned>(input));
    takeWarning();
    try {
        readPicture(anyPictureOf(path)); // throws if it can't be read
    } catch (const std::exception &failure) {
        return complain(failure.what());
    }
    connect(static_cast<unsigned>(input), path);
    std::erase_if(inputs, [&](const auto &pair) { return pair.first == name; });
    inputs.push_back({name, path});
    inputDialog.getComponent()->display(inputLines(), input);
    endComplaint();
    if (const std::string warning = takeWarning(); !warning.empty()) // parts that were left out
        complain(warning);
}

// ---- Saving

// Returns the chosen path, or "" if the user cancels.
std::string Session::askForPlace(FileDialog &dialog, const char *title, const std::string &ending)
{
    dialog.setTitle(title);
    while (dialog.postAndWait(pictureWindow)) {
        std::error_code unreadable;
        std::string path = dialog.path();
        if (path.empty() || path.ends_with('/') || std::filesystem::is_directory(path, unreadable)) {
            complain("The file needs a name");
            continue;
        }
        try {
            if (!ending.empty())
                checkEnding(path);
        } catch (const Failure &failure) {
            complain(failure.what());
            continue;
        }
        if (!path.ends_with(ending))
            path += ending;
        const std::string question = path + " is there already. Replace it?";
        if (!std::filesystem::exists(path, unreadable) || confirm(question.c_str(), "Replace", pictureWindow))
            return path;
    }
    return "";
}

void Session::saveProject()
{
    if (!vk::takeTyped(panelWindow))
        return; // the tool has shown the reason
    takeChanges();
    const std::string path = askForPlace(projectDialog, "Save Project", "");
    if (path.empty())
        return;
    connectInputs();
    ::saveProject(tool, inputs, path);
    saved = project();
    insist("Saved: " + path);
    tellMissingPictures();
}

// Warns about missing pictures, as `lumahost` renders no frame of a project without them.
void Session::tellMissingPictures()
{
    std::string reasons;
    for (const std::string &sentence : waitingInputs())
        reasons += sentence + "\n";
    for (const auto &[name, picture] : inputs)
        try {
            checkPictures(picture, first, last, tool.getFrameStep());
        } catch (const std::exception &failure) {
            reasons += failure.what() + std::string("\n");
        }
    if (!reasons.empty())
        showError(("The project is saved, but can't be rendered by itself yet:\n" + reasons).c_str(),
                  pictureWindow);
}

std::string Session::project()
{
    std::string text = tool.chosen();
    for (const auto &[name, path] : inputs)
        text += name + "=" + path + "\n";
    return text;
}

void Session::savePicture()
{
    if (!vk::takeTyped(panelWindow))
        return;                          // the tool has shown the reason
    vk::setOn(playToggle, /*on=*/false); // so that the current frame is saved
    const std::string path = askForPlace(pictureDialog, "Save Picture", ".png");
    if (path.empty())
        return;
    toSave = {path, frame, tool.discards};
    if (isDue() || (kit.globalScale != 1 && !showsCanvas))
        insist("The picture is saved once it is rendered");
    else
        saveCurrentPicture();
}

void Session::saveCurrentPicture()
{
    if (toSave->frame != frame || toSave->settings != tool.discards)
        return complain("Not saved, as something else is shown by now: " + std::exchange(toSave, {})->path);
    const std::shared_ptr<const Rendered> picture =
        showsCanvas || kit.globalScale != 1 ? inFullSize() : displayed;
    if (!picture)
        return; // cancelled by a more urgent task; it will be tried again
    const std::string path = std::exchange(toSave, {})->path;
    if (!picture->picture)
        return complain("Not saved, as this frame could not be rendered: " + path);
    writePicture(copyOf(*picture->picture), path);
    insist("Saved: " + path);
}

// Returns the picture in full size, as the shown one can be smaller.
std::shared_ptr<const Session::Rendered> Session::inFullSize()
{
    std::shared_ptr<const Rendered> picture;
    {
        const TemporaryValue full(kit.globalScale, 1.0f);
        if (!showsCanvas)
            return render();
        fitCanvas(INT16_MAX);
        panel.update();
        picture = displayed;
    }
    fitCanvas();
    panel.update();
    return picture;
}
