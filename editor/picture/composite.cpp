/*
 * Lays layers over a background and writes one picture or a numbered sequence, with a depth file
 * for each if the job wants it. The functions at the end each create a short-lived Composition, to
 * check a job, to list the files it would replace, or to make its pictures. For each picture,
 * make() sets `number` and `frame`, from which the target name, the layer files and the moving
 * positions follow. Then the planes are cleared, the layers added in their order and the files
 * written. Layers that a sequence would overwrite are first kept in a temporary folder.
 */
#include "editor/picture/composite.h"

#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <functional>
#include <memory>
#include <span>

#include "core/matter/render/framestate.h"
#include "core/picture/picture.h"
#include "core/picture/picture_planes.h"
#include "core/render/sample.h"
#include "core/system/binary_file.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/frame_file.h"
#include "core/system/new_file.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/temporary.h"
#include "editor/picture/screen_picture.h"
#include "editor/ui/event.h"
#include "platform/gl/gl.h"

namespace fs = std::filesystem;

namespace
{

class Composition
{
  public:
    // Looks at the existing frames once, before any file is written, so new files can't change the
    // numbering midway.
    explicit Composition(const vn_Composite &wanted)
        : job(wanted), hasFourDigits(job.isSequence && job.first >= 0 && job.files == VN_FRAME_WHOLE &&
                                     vn_framesHaveFourDigits(job.name, ".pic"))
    {
    }

    std::vector<std::string> oldFiles()
    {
        std::vector<std::string> files;
        // Goes through the pictures as make() does, since the file names depend on `number`. The
        // job must be a possible one, as pictures() divides by the step.
        count = pictures();
        for (number = 0; number < count; ++number)
            for (const std::string &file : targetFiles())
                if (access(file.c_str(), F_OK) == 0)
                    files.push_back(file);
        return files;
    }

    bool make()
    {
        if (!isPossible())
            return false;
        count = pictures();
        // A single picture reads all its layers before it is written, so nothing has to be kept
        // for it. In a sequence, a later picture may need a file that an earlier one has replaced.
        if (count > 1 && !keepFormer())
            return refuse("The frames that are replaced can't be kept for the others");
        for (number = 0; number < count; ++number) {
            // The layers advance only after `repeat` pictures, while the file numbers go on:
            // frames 1 to 7 with step 3 and repeat 2 take the distances 0, 0, 3, 3, 6, 6 and make
            // the files 1, 4, 7, 10, 13, 16.
            frame = number / job.repeat * job.step;
            vn_printMessage(VN_SEVERITY_STATUS, "Compositing %s", target().c_str());
            if (!makePicture())
                return false;
            // Asked between pictures, so those already written stay when the user stops.
            const bool areAllHeld =
                vn_isPressed(gl::LEFTMOUSE) && vn_isPressed(gl::MIDDLEMOUSE) && vn_isPressed(gl::RIGHTMOUSE);
            if (areAllHeld || vn_wasPressed(gl::ESCKEY))
                return refuse("Compositing aborted!");
        }
        VN_displayStatus("Done!");
        return true;
    }

    bool isPossible() const
    {
        if (job.name.empty())
            return refuse("Name the picture.");
        if (job.layers.empty())
            return refuse("No layer specified.");
        if (job.repeat < 1) {
            vn_printMessage(VN_SEVERITY_ERROR, "%d is an invalid repeat value.", job.repeat);
            return false;
        }
        if (job.isSequence && (job.step < 1 || job.last < job.first))
            return refuse("There are no frames in this range");
        // Counts in 64 bits, since these sums could overflow an int before they are compared. The
        // product with `steps` below is formed only once nbPictures is known to fit an int.
        const int64_t range = job.isSequence ? int64_t(job.last) - job.first : 0,
                      steps = job.isSequence ? job.step : 1, nbPictures = (range / steps + 1) * job.repeat;
        const bool canCount = nbPictures <= INT32_MAX && job.first + nbPictures * steps <= INT32_MAX &&
                              std::ranges::all_of(job.layers, [=](const vn_Layer &layer) {
                                  return layer.first + range <= INT32_MAX;
                              });
        if (!canCount)
            return refuse("There are too many frames in this range");
        // VN_Picture holds its size as int16_t, and fullPicture() casts to that.
        if (job.width < 1 || job.height < 1 || job.width > INT16_MAX || job.height > INT16_MAX)
            return refuse("The picture can't have that size");
        return true;
    }

  private:
    static bool refuse(const char *reason)
    {
        VN_displayStatusError(reason);
        return false;
    }

    int pictures() const { return (job.isSequence ? (job.last - job.first) / job.step + 1 : 1) * job.repeat; }

    // Frame 7 of "walk" becomes "walk.7", or "walk.0007" if the existing frames have four digits.
    // Writing the picture doesn't change the answer, which matters because the marks and the depth
    // file ask for the name again afterwards.
    std::string target() const
    {
        if (job.isSequence) {
            const std::string digits = std::to_string(job.first + number * job.step);
            const std::string plain = job.name + "." + digits;
            // If both files exist, the one with the shorter name is shown.
            if (!hasFourDigits || digits.size() >= 4 || access((plain + ".pic").c_str(), F_OK) == 0)
                return plain;
            return job.name + "." + std::string(4 - digits.size(), '0') + digits;
        }
        return job.repeat > 1 ? job.name + "." + std::to_string(number + 1) : job.name;
    }

    std::vector<std::string> targetFiles() const
    {
        const std::string name = target();
        if (job.files == VN_FRAME_WHOLE)
            return {name + ".pic"};
        return {name + ".1.pic", name + ".2.pic"};
    }

    // ---- Layers that the result replaces: all pictures use their original content

    static fs::path folderOf(const std::string &name)
    {
        std::error_code ignored;
        // A bare name such as "walk" has no parent path until it is made absolute.
        return fs::absolute(name, ignored).parent_path();
    }

    bool isReplaced(const vn_Layer &layer) const
    {
        const std::string ownFile = fs::path(job.name).filename(),
                          layerFile = fs::path(layer.name).filename();
        std::error_code ignored;
        // For the target "walk", the layers "walk" and "walk.5" match, but "walker" doesn't. The
        // folders are compared on the disk, so different spellings of one folder are recognised.
        return (layerFile == ownFile || layerFile.starts_with(ownFile + ".")) &&
               fs::equivalent(folderOf(layer.name), folderOf(job.name), ignored);
    }

    // Links or copies the files of such layers to a temporary folder, as new files will replace them.
    bool keepFormer()
    {
        if (std::ranges::none_of(job.layers, [this](const vn_Layer &layer) { return isReplaced(layer); }))
            return true;
        const fs::path folder = folderOf(job.name);
        const std::string start = fs::path(job.name).filename().string() + ".";
        std::error_code error;
        // Gets the folder of the pictures because hard links work only within one file system.
        if (!former.makeFolder(folder))
            return false;
        for (const fs::directory_entry &file : fs::directory_iterator(folder, error)) {
            const std::string name = file.path().filename();
            // "walk." covers frames, fields and depths alike: "walk.7.pic", "walk.7.1.pic" and
            // "walk.7.Zpic".
            if (!name.starts_with(start) || !file.is_regular_file(error) ||
                access(file.path().c_str(), R_OK) != 0) // reported if a layer needs the file
                continue;
            const fs::path kept = fs::path(former.path()) / name,
                           fullPath = fs::canonical(file.path(), error);
            // The link keeps the old content only if the new picture is a new file that takes over
            // the name; writing into the existing file would change both. The path was made
            // canonical so that a symbolic link leads to the content itself.
            fs::create_hard_link(fullPath, kept, error);
            if (error && !fs::copy_file(fullPath, kept, error)) // some file systems have no hard links
                return false;
        }
        return true;
    }

    std::string stemOf(const vn_Layer &layer) const
    {
        // Without a folder, either there is one picture or no layer is replaced, and the layer is
        // read from its own place.
        return former.path().empty() || !isReplaced(layer)
                   ? layer.name
                   : former.path() + "/" + fs::path(layer.name).filename().string();
    }

    VN_Picture fullPicture()
    {
        // Points to the planes without copying them, so whatever is laid on it ends up there. It
        // must be made anew after the planes are resized.
        return {int16_t(job.width), int16_t(job.height), job.ratio,
                VN_FIELD_BOTH,      VN_PICTURE_COMPLETE, planes[0].data(),
                planes[1].data(),   planes[2].data(),    planes[3].data()};
    }

    bool makePicture()
    {
        const size_t size = size_t(job.width) * size_t(job.height);
        for (size_t i = 0; i < 4; ++i)
            planes[i].assign(size, i < 3 ? job.background[i] : 0);
        depths.assign(job.hasDepths ? size : 0, vn_noDistance);
        for (const vn_Layer &layer : job.layers)
            if (!add(layer))
                return false;

        VN_Picture made = fullPicture();
        if (job.isShown)
            screen.show(made);
        // Alpha is left out only now, as the layers and the display get it in any case.
        if (!job.keepsAlpha)
            made.alpha = nullptr;
        const auto mark = [](const std::string &file) { return vn_markRendered(file.c_str()); };
        // Each step needs the one before it: the marks go on files that exist, and the depths are
        // written last.
        return (vn_writeFrame(target(), job.files, &made, "Composited picture") &&
                std::ranges::all_of(targetFiles(), mark) && writeDepths()) ||
               refuse("The picture can't be written");
    }

    // ---- Depths, from the top row down

    static std::string depthsOf(const std::string &name) { return name + ".Zpic"; }

    bool writeDepths() const
    {
        if (!job.hasDepths)
            return true;
        NewFile file(depthsOf(target()).c_str());
        if (!file.file())
            return false;
        BinaryWriter{file.file()}.write(depths.data(), depths.size());
        return file.keep();
    }

    // If the file is too short, the missing rows are far away.
    static bool readDepths(const std::string &name, size_t size, std::vector<float> *read)
    {
        const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead(vn_frameFile(depthsOf(name)).c_str()),
                                                          fclose);
        if (!file) {
            vn_printMessage(VN_SEVERITY_ERROR, "File %s has no z channel", name.c_str());
            return false;
        }
        read->assign(size, vn_noDistance);
        BinaryReader{file.get()}.read(read->data(), size);
        return true;
    }

    // ---- Layers

    vn_Layer::State stateOf(const vn_Layer &layer) const
    {
        // The first picture gets the start and the last one the end: from x = 0 to 100 in five
        // pictures, number 1 is at 0 + 100 * 1 / 4 = 25. The minimum of 1 avoids a division by 0
        // for a single picture, which gets the start.
        const int64_t steps = std::max(count - 1, 1);
        const auto between = [=, this](int from, int to) {
            return int(from + (double(to) - from) * number / double(steps));
        };
        const float factor =
            layer.start.factor + (layer.end.factor - layer.start.factor) * float(number) / float(steps);
        return {factor, between(layer.start.x, layer.end.x), between(layer.start.y, layer.end.y)};
    }

    bool add(const vn_Layer &layer)
    {
        // A negative first frame stands for a still picture: its file has no number and is the
        // same for the whole sequence.
        const int layerFrame = layer.first < 0 ? -1 : layer.first + frame;
        const std::string stem = stemOf(layer),
                          ending = layerFrame < 0 ? "" : "." + std::to_string(layerFrame),
                          name = stem + ending;
        VN_Picture picture = {};
        if (!vn_readFrame(stem, layerFrame, layer.files, &picture)) {
            vn_printMessage(VN_SEVERITY_ERROR, "Cannot read input file %s", (layer.name + ending).c_str());
            return false;
        }
        std::vector<float> layerDepths;
        const size_t nbDepths =
            layer.mode == VN_LAYER_OVER_WIDE ? depths.size() : size_t(picture.width) * size_t(picture.height);
        // If the depths can't be read, the layer isn't laid, but the function still goes on to
        // dispose of its picture.
        const bool isReady = !job.hasDepths || readDepths(name, nbDepths, &layerDepths);
        if (isReady) {
            vn_Layer::State state = stateOf(layer);
            const bool hasFields = layer.files != VN_FRAME_WHOLE;
            char comment[81] = "";
            VN_constructPictureComment((name + (hasFields ? ".1" : "")).c_str(), VN_COMMENT_READ, comment);
            // A position in the file's comment replaces the one from stateOf(). "SUBREGION 40 30"
            // gives 40, 30 for a whole frame and 40, 60 for fields.
            if (sscanf(comment, "SUBREGION %d %d", &state.x, &state.y) == 2 && hasFields)
                state.y *= 2; // the position in a field file counts the field's lines
            // Tested for the first picture only, so that a long sequence doesn't repeat the
            // warning.
            if (!picture.alpha && number == 0 && (layer.mode == VN_LAYER_OVER || layer.mode == VN_LAYER_GLOW))
                vn_printMessage(VN_SEVERITY_WARNING, "%s has no alpha channel: it covers what is below.",
                                (layer.name + ending).c_str());
            if (layer.mode == VN_LAYER_OVER || layer.mode == VN_LAYER_OVER_WIDE ||
                layer.mode == VN_LAYER_GLOW)
                premultiply(&picture);
            lay(picture, layerDepths, layer, state);
        }
        VN_pictureDispose(&picture);
        return isReady;
    }

    // Colours of other programs aren't premultiplied by alpha, so soft edges would get a bright rim. Renders are marked; in
    // other pictures, a colour above alpha tells.
    static void premultiply(VN_Picture *picture)
    {
        const size_t size = size_t(picture->width) * size_t(picture->height);
        // Without alpha the span is empty, no colour exceeds it, and the function returns before
        // the loop that reads alpha.
        const std::span alpha(picture->alpha, picture->alpha ? size : 0);
        const std::array colours = {picture->red, picture->green, picture->blue};
        const auto exceedsAlpha = [=](const uint8_t *plane) {
            return plane && !std::ranges::equal(std::span(plane, alpha.size()), alpha, std::less_equal());
        };
        if (picture->renderMark != 0 || std::ranges::none_of(colours, exceedsAlpha))
            return;
        for (uint8_t *plane : colours)
            for (size_t i = 0; plane && i < size; ++i)
                plane[i] = uint8_t((plane[i] * alpha[i] + 127) / 255);
    }

    void lay(const VN_Picture &picture, const std::vector<float> &layerDepths, const vn_Layer &layer,
             const vn_Layer::State &state)
    {
        const bool glows = layer.mode == VN_LAYER_GLOW;
        // A glowing layer is first laid like a normal one, and the glow is then added from the
        // same picture at the same position.
        vn_layPicture(fullPicture(), picture, state.x, state.y, glows ? VN_LAYER_OVER : layer.mode,
                      state.factor, depths.data(), job.hasDepths ? layerDepths.data() : nullptr);
        if (glows && picture.alpha) // without alpha there is no edge to glow
            vn_layGlow(fullPicture(), picture, state.x, state.y, layer.radius, state.factor);
    }

    // A reference, so the job must outlive the Composition. It is declared before hasFourDigits,
    // whose initial value is read from it.
    const vn_Composite &job;
    const bool hasFourDigits; // like the existing frames
    // Pictures to make, current picture, its distance from the first frame
    int count = 1, number = 0, frame = 0;
    Temporary former;
    std::array<std::vector<uint8_t>, 4> planes;
    std::vector<float> depths; // greater values are nearer
    vn_ScreenPicture screen;
};
} // namespace

bool vn_canComposite(const vn_Composite &job)
{
    return Composition(job).isPossible();
}

std::vector<std::string> vn_compositeFiles(const vn_Composite &job)
{
    return Composition(job).oldFiles();
}

bool vn_compositePictures(const vn_Composite &job)
{
    return Composition(job).make();
}
