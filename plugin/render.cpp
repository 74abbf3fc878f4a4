// Renders a frame for a request of the host.

#include <stdlib.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "core/database/playctrl.h"
#include "core/mrTrans/tracer_run.h"
#include "core/picture/picture.h"
#include "core/render/driver.h"
#include "core/render/linefile.h"
#include "core/render/sampling/picture_effects.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "platform/hostkit/message.h"
#include "platform/irix/plain_floats.h"
#include "plugin/lumacast.h"
#include "plugin/scene_moment.h"
#include "plugin/settings_text.h"
#include "plugin/user.h"

namespace
{

enum : int { REFUSED = 0, HANDLED = 2 };

// Receives the whole frame from the renderer, line by line and without a file. The host's image only changes if all
// lines have come, as a render can be cancelled.
class ReceivedLines
{
  public:
    explicit ReceivedLines(const DK_IRect2 &fullRect) : picture(DK_Image::toFill(fullRect))
    {
        VN_pictureLine = [this](int line, int width, const uint8_t *const(&channels)[4]) {
            uint32_t *pixels = width == picture.getRect().width() ? picture.getLine(line) : nullptr;
            if (!pixels)
                return false;
            VN_packRow(width, channels, pixels);
            ++count;
            return true;
        };
    }
    ~ReceivedLines() { VN_pictureLine = nullptr; }
    ReceivedLines(const ReceivedLines &) = delete;
    ReceivedLines &operator=(const ReceivedLines &) = delete;

    // Returns false and leaves the image unchanged if lines are missing.
    bool moveTo(DK_Image &image)
    {
        const bool isComplete = count == picture.getRect().height();
        if (isComplete)
            image = std::move(picture);
        return isComplete;
    }

  private:
    DK_Image picture;
    int count = 0;
};

// A cancelled render leaves an incomplete picture.
bool isUnfinished(const std::string &file)
{
    FILE *stream;
    VN_Picture picture;
    float version;
    char comment[81];
    chanals *packets;
    if (!VN_pictureOpenFile(file.c_str(), &stream, &picture, &version, comment, &packets))
        return false;
    VN_pictureClose(stream, packets);

    return picture.renderMark == VN_PICTURE_UNFINISHED;
}

void clear(DK_Image &image)
{
    const int width = image.getRect().width();
    for (int y = 0; y < image.getRect().height(); y++)
        std::fill_n(image.getLine(y), width, 0);
}

} // namespace

int Lumacast::render(float time, DK_Image &image, DK_IRect2 &)
{
    const irix::PlainFloats plain;
    const RenderUser user;
    if (!_quillonInitialized || !_sceneLoaded || _previewMode)
        return HANDLED;

    return renderScene(time, image);
}

int Lumacast::renderScene(float time, DK_Image &image)
{
    _lastGlobalScale = getGlobalScale();
    _depthsFile.clear();
    checkSubRegionActive(image);

    const bool isOutside = time > static_cast<float>(_frameEnd) || time < static_cast<float>(_frameStart);
    if ((isOutside && !_repeatLastFrame) || !overlapsFrame(image.getRect())) {
        clear(image);
        return HANDLED;
    }

    const int nearest = std::max(std::min(static_cast<int>(time), _frameEnd), _frameStart);
    const int result = renderFrame(nearest, image);
    _request.remove();

    return result;
}

int Lumacast::renderFrame(int frame, DK_Image &image)
{
    if (QLN_sceneSetCurrent(&_scene) != 0)
        return REFUSED;
    if (drawsLines(_renderMethod) && getXres() < 15) { // lintopic refuses it
        DK_WarningMsg("A picture of lines has to be at least 15 pixels wide.", nullptr).show();
        return REFUSED;
    }

    // The exit handlers of the scene API fail if a scene is still loaded, so they are skipped.
    static const int registered = on_exit(CallExit, nullptr);
    static_cast<void>(registered);

    MakeRlePrefix();
    if (!_request.make(_outputFilePath)) {
        const std::string text = "No disk space left to write " + _rlePrefix;
        DK_WarningMsg(text.c_str(), nullptr).show();
        return REFUSED;
    }

    const SceneMoment shown(sceneFrame(frame));
    if (!SetupRenOptions(frame, shown.frame))
        return REFUSED;
    std::optional<ReceivedLines> lines;
    if (const DK_IRect2 fullRect = {{0, 0}, {getXres(), getYres()}};
        _renderMethod == RENDER_BUILT_IN && image.getRect() == fullRect)
        lines.emplace(fullRect);
    if (!_threads)
        _threads.emplace();
    // The scene stays at this frame: going back to another one could take as long as the render.
    VN_frameCurrent = shown.frame;
    QLN_sceneRender(&_scene); // its result says nothing about the picture

    if (_renderMethod == RENDER_RAY_TRACER && !runMentalRayTracer(shown.frame))
        return HANDLED;
    if (!(lines && lines->moveTo(image)) && !ReadImage(shown.frame, image))
        return REFUSED;

    keepDepths(frame, shown.frame);
    return HANDLED;
}

static uintmax_t sizeOf(const std::string &file)
{
    std::error_code none;
    const uintmax_t size = std::filesystem::file_size(file, none);
    return none ? 0 : size;
}

// Moves the depths of this frame to the output folder. With motion blur, the external ray tracer also writes those of
// the frame before, which aren't kept.
void Lumacast::keepDepths(int frame, int shown)
{
    const std::string name = asFileName(_outputFileName) + ".",
                      renderedName = name + std::to_string(shown) + ".Zpic",
                      depthsPath = _outputFilePath + "/" + name + std::to_string(frame) + ".Zpic";
    // A smaller preview must not replace the depths of the full picture.
    if (getGlobalScale() < 1 && sizeOf(depthsPath) > sizeOf(_request.path() + "/" + renderedName))
        return;
    if (_request.move(renderedName, depthsPath))
        _depthsFile = depthsPath;
}

void Lumacast::CallExit(int status, void *)
{
    fflush(nullptr);
    _exit(status);
}

// Returns whether the part overlaps the frame. Hosts that move their image can ask for parts outside.
bool Lumacast::overlapsFrame(const DK_IRect2 &part) const
{
    return part.min.x < getXres() && part.min.y < getYres() && part.max.x > 0 && part.max.y > 0;
}

// Sets the sub-region from the rectangle of the host's image.
int Lumacast::checkSubRegionActive(DK_Image &image)
{
    const DK_IRect2 &part = image.getRect();
    const int width = getXres(), height = getYres();
    _subregionActive = part.min != DK_IVector2() || part.width() < width || part.height() < height;
    if (_subregionActive) {
        _sfoLeft = static_cast<float>(part.min.x) / width;
        _sfoRight = static_cast<float>(part.max.x) / width;
        _sfoBottom = static_cast<float>(part.min.y) / height;
        _sfoTop = static_cast<float>(part.max.y) / height;
    }

    return _subregionActive;
}

// All files of a request are in its own folder.
std::string Lumacast::renderPrefix() const
{
    return _request.path() + "/" + asFileName(_outputFileName);
}

std::string Lumacast::tracerFile() const
{
    return _request.path() + "/scene.mi";
}

std::string Lumacast::ConstructFileName(int frame) const
{
    return renderPrefix() + "." + std::to_string(frame) + (drawsLines(_renderMethod) ? ".lin" : ".pic");
}

int Lumacast::ReadImage(int frame, DK_Image &image)
{
    const std::string rendered = ConstructFileName(frame);
    std::string file = rendered;
    if (drawsLines(_renderMethod)) {
        if (access(rendered.c_str(), F_OK) != 0)
            return 0; // the host gave up the frame, or was told why there are no lines
        file += ".pic";
        _aspectRatio = static_cast<float>(_yres) / static_cast<float>(_xres);
        const std::string width = std::to_string(getXres()), aspect = sixDecimals(_aspectRatio);

        // White lines on a transparent background
        const char *const arguments[] = {"lin2pic",    rendered.c_str(),
                                         file.c_str(), width.c_str(),
                                         "-b",         "0",
                                         "0",          "0",
                                         "0",          "-f",
                                         "1",          "1",
                                         "1",          "1",
                                         "-p",         aspect.c_str()};
        lintopic(std::size(arguments), arguments);
        unlink(rendered.c_str());
    }

    if (_renderMethod == RENDER_RAY_TRACER || drawsLines(_renderMethod))
        vn_applyEffectsToFile(file.c_str(), frame);

    DK_Image picture;
    const int done = access(file.c_str(), F_OK) == 0 && !isUnfinished(file) && picture.read(file.c_str());
    unlink(file.c_str());

    // The whole frame is passed on; a part is copied to its place.
    if (done && picture.getRect() == image.getRect())
        image = std::move(picture);
    else if (done)
        image.copyRect(image.getRect().min, picture, image.getRect());

    return done;
}

int Lumacast::runMentalRayTracer(int frame)
{
    const char *setting = getenv("VN_MI_TRACER");
    if (!setting) {
        DK_WarningMsg("The VN_MI_TRACER is not set. Cannot start Mental ray tracer\n", nullptr).show();
        return 0;
    }
    std::vector<std::string> words;
    if (!vn_mrTracerWords(setting, &words)) {
        DK_WarningMsg(
            "The Mental Ray Tracer specified in the VN_MI_TRACER environment variable was not found. "
            "Rendering Not performed",
            nullptr)
            .show();
        return 0;
    }

    const std::string file = tracerFile();
    words.push_back(file);
    vn_mrAddShaderWords(&words);
    const std::string picture = ConstructFileName(frame);
    std::string reason;
    const int status = vn_mrRunOnFile(words);
    const bool hasPicture = access(picture.c_str(), F_OK) == 0;
    if (status != 0 && hasPicture) // a host that gets a picture doesn't report errors
        VN_statusDisplayMessage("The external ray tracer has failed: its picture may not be as it should.",
                                VN_SEVERITY_ERROR);
    else if (status != 0)
        reason = "The external ray tracer has failed\n";
    else if (!hasPicture)
        reason = "The external ray tracer has written no " + picture + "\n";
    if (!reason.empty())
        DK_WarningMsg(reason.c_str(), nullptr).show();
    unlink(file.c_str());

    return 1;
}
