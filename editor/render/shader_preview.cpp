// The library that renders the shader ball runs on a separate thread of this process. It reads the scene from a pipe
// and writes the picture to another one, in blocks that become finer; a second thread builds an image from the blocks.
// The dialog's thread writes the scene again when a parameter changes, and draws the image when there are new blocks.

#include "editor/render/shader_preview.h"

#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "core/database/chapters.h"
#include "core/dialog/value_dialog.h"
#include "core/matter/picture_path.h"
#include "core/matter/scene_text.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/tracer_run/pipe.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/pipeio.h"
#include "core/system/status.h"
#include "editor/render/shader_preview/preview_scene.h"
#include "editor/ui/window.h"
#include "platform/gl/gl.h"

namespace
{

// ---- Callbacks of the library

// State of the render
enum RenderState : int { INTERRUPTED, STARTING, RENDERING, RENDERED };

// Shared by the library's callback, the receiver thread and the dialog's thread, hence atomic.
// canInterrupt tells render() that an abort will be noticed, hasData that there is something new
// to draw, and isInterrupted that the current render should give up.
std::atomic<bool> canInterrupt, hasData, isInterrupted;

// Both records the state that the library reports and answers whether to stop. After INTERRUPTED,
// a call with RENDERING returns 1, and so do further ones until STARTING or RENDERED clears
// isInterrupted. The other states return 0.
int checkInterrupt(int state)
{
    if (state == RENDERING)
        hasData = true;
    if (state == INTERRUPTED || state == STARTING)
        canInterrupt = false;
    // RENDERED counts as well, otherwise a parameter change after a finished picture would be
    // turned away by render().
    if (state == RENDERING || state == RENDERED)
        canInterrupt = true;
    if (state == INTERRUPTED)
        isInterrupted = true;
    if (state == STARTING || state == RENDERED)
        isInterrupted = false;
    return state == RENDERING && isInterrupted;
}

void printError(const char *text)
{
    fputs(text, stderr);
}

// Registered for the library's GL begin and end. Its picture arrives through a pipe and is drawn
// by PreviewImage::draw, so there is nothing to set up around its calls.
void doNothing()
{
}

// Interpolates the colour between four pixels. u and v repeat outside 0 to 1.
int lookUpTexture(const VN_PictureRGBA *picture, double u, double v, float *colour)
{
    // Returns 0 and leaves colour untouched if there are no pixels to read.
    if (!picture || !picture->pixels || picture->width < 1 || picture->height < 1)
        return 0;
    // 1.25 becomes 0.25 and -0.25 becomes 0.75, while exactly 1 stays 1 instead of jumping back to
    // the first pixel.
    const auto wrapped = [](double x) { return x < 0 || x > 1 ? x - std::floor(x) : x; };
    const int width = picture->width, height = picture->height;
    // Scaling by width - 2 leaves room for the right neighbour: with a width of 10, x is at most 8
    // and the neighbour 9. The lower limit of 0 is for pictures one pixel wide or high.
    const double x = wrapped(u) * std::max(width - 2, 0), y = wrapped(v) * std::max(height - 2, 0);
    const double partX = x - std::floor(x), partY = y - std::floor(y);
    const auto pixelAt = [&](int right, int up) {
        // In a picture one pixel wide or high the neighbour may lie past the end. The modulo
        // brings the index back inside, and such a neighbour has a weight of 0. The 64-bit
        // arithmetic avoids overflow in large pictures.
        const int64_t pixelIndex = int64_t(y + up) * width + int64_t(x) + right;
        return picture->pixels[pixelIndex % (int64_t(width) * height)];
    };
    for (int i = 0; i < 4; ++i) {
        const auto channel = [&](int right, int up) {
            // Channel 0 is the low byte: for 0xff804020 it gives 0x20, that is 32 / 255 or about
            // 0.125.
            return double(pixelAt(right, up) >> (8 * i) & 0xff) / 255;
        };
        // The four weights add up to 1. With partX 0.25 and partY 0.5 they are 0.375 and 0.125 in
        // the lower row, and the same in the upper one.
        colour[i] = float((1 - partY) * ((1 - partX) * channel(0, 0) + partX * channel(1, 0)) +
                          partY * ((1 - partX) * channel(0, 1) + partX * channel(1, 1)));
    }
    return 1;
}

// ---- The library

class Library
{
  public:
    // No thread may still be running the library's code here. ~Preview joins the renderer before
    // its members are destroyed.
    ~Library()
    {
        if (handle != -1)
            VN_dynlibFree(&handle);
    }

    // Finds the library through the environment, loads it, looks up its entry points and registers
    // the callbacks. Each failure is reported to the user and returns false; a library that was
    // already loaded is then freed by the destructor.
    bool load()
    {
        const char *setting = getenv("VN_MI_PREVIEW");
        if (!setting)
            return refuse("No preview of shaders: VN_MI_PREVIEW isn't set.", VN_SEVERITY_WARNING);
        char *path = nullptr;
        if (!VN_mrfileGetExecFullpath(setting, &path))
            return refuse("Invalid path specified for shaderball DSO in VN_MI_PREVIEW env var or missing read file "
                          "permission.\nShaderball preview disabled.",
                          VN_SEVERITY_WARNING);
        // The path is needed just for this call, so it is freed before the result is checked.
        const int loaded = VN_dynlibLoad(&handle, path);
        free(path);
        if (!loaded)
            return refuse("The shaderball library can't be loaded.", VN_SEVERITY_ERROR);

        start = reinterpret_cast<decltype(start)>(VN_dynlibSym(&handle, "mi_start_preview"));
        abort = reinterpret_cast<decltype(abort)>(VN_dynlibSym(&handle, "mi_preview_render_abort"));
        const auto registerFunction = reinterpret_cast<void (*)(const char *, void *)>(
            VN_dynlibSym(&handle, "mi_register_preview_function"));
        if (!start || !abort || !registerFunction)
            return refuse("Shaderball library has missing symbol(s).", VN_SEVERITY_ERROR);
        // The callbacks are passed as untyped pointers, so the compiler can't check them: names
        // and signatures must match what the library expects.
        registerFunction("vn_print_errormessage", reinterpret_cast<void *>(printError));
        registerFunction("vn_begin_gl", reinterpret_cast<void *>(doNothing));
        registerFunction("vn_end_gl", reinterpret_cast<void *>(doNothing));
        registerFunction("vn_lookup_preview_texture", reinterpret_cast<void *>(lookUpTexture));
        registerFunction("vn_interrupt_checkflag", reinterpret_cast<void *>(checkInterrupt));
        return true;
    }

    void (*start)(int sceneEnd) = nullptr; // returns at the end of the scene
    void (*abort)() = nullptr;

  private:
    // Returns false so that load() can report and leave in one statement.
    static bool refuse(const char *text, int severity)
    {
        VN_statusDisplayMessage(text, severity);
        return false;
    }

    intptr_t handle = -1;
};

// ---- The picture

// A row of blocks of the picture
struct Blocks {
    // Read from the pipe as raw bytes, so the order and the 32-bit size of the members are part of
    // the protocol. The colours follow, xMax - xMin + 1 of them.
    int32_t size, xMin, yMin, xMax, yMax;
};

// The receiver thread fills the pixels while the dialog's thread draws them; guard protects them
// in both store() and draw().
class PreviewImage
{
  public:
    PreviewImage(int pictureWidth, int pictureHeight)
        : width(pictureWidth), height(pictureHeight), pixels(size_t(pictureWidth) * size_t(pictureHeight))
    {
    }

    // Receives blocks until the library closes the pipe or sends invalid data.
    void receive(PipeReader *pipe)
    {
        std::vector<uint32_t> row;
        Blocks blocks;
        while (pipe->readAll(&blocks, sizeof blocks)) {
            // Calculated in 64 bits, because the limits come from the pipe and their difference
            // could overflow 32. The checks below bound the memory for the row and keep store()
            // from dividing by 0.
            const int64_t count = int64_t(blocks.xMax) - blocks.xMin + 1;
            if (count < 1 || count > width || blocks.size < 1 || blocks.size > std::max(width, height))
                return;
            row.resize(size_t(count));
            if (!pipe->readAll(row.data(), row.size() * sizeof row[0]))
                return;
            store(blocks, row);
            // Set after the pixels are stored, so whoever sees the flag finds the new blocks in
            // the image.
            hasData = true;
        }
    }

    void draw()
    {
        // Held during the whole transfer, so that no row changes while it is being drawn.
        const std::lock_guard lock(guard);
        gl::lrectwrite(0, 0, width - 1, height - 1, pixels.data());
    }

  private:
    void store(const Blocks &blocks, const std::vector<uint32_t> &row)
    {
        const std::lock_guard lock(guard);
        // The rows run from yMin to yMax + size, cut to the picture. With size 8 and both limits
        // 16, that is 16 to 24.
        const int64_t end = std::min<int64_t>(int64_t(blocks.yMax) + blocks.size + 1, height);
        for (int64_t y = std::max(blocks.yMin, 0); y < end; ++y)
            for (int x = 0; x < width; ++x) {
                // Each colour covers size columns: with size 4, column 9 takes row[2]. Columns
                // beyond the last colour become 0.
                const size_t index = size_t(x / blocks.size);
                pixels[size_t(y * width + x)] = index < row.size() ? row[index] : 0;
            }
    }

    const int width, height;
    std::mutex guard;
    std::vector<uint32_t> pixels; // red in the low byte, from the bottom row up
};

// ---- The preview

class Preview
{
  public:
    explicit Preview(__VN_UDF *instance) : dictionary(instance) {}
    ~Preview();

    bool prepare(const __VN_UDF *instance); // if false, tells the user why
    void render(__VN_UDF *instance);
    // True from the opening of the window on, even when no picture is being calculated.
    bool isRunning() const { return window >= 0; }
    bool drawNewBlocks();
    void raise();

  private:
    bool start();
    void draw();

    Library library;
    vn_PreviewScene scene;
    vn_PreviewDictionary dictionary;
    // sceneText carries the scene to the library, blocks brings the picture back.
    Pipe sceneText, blocks;
    std::unique_ptr<PreviewImage> image;
    std::thread renderer, receiver;
    // Watched by the pipe reader and given to the scene output; the destructor sets it to end the
    // receiver.
    std::atomic<int32_t> stop = 0;
    // A negative window means that start() hasn't succeeded yet.
    int window = -1, frame = 0;
};

// Loads the library, then reads the shader's preview settings into scene and into the shared ball
// material. No window or thread is created yet; that waits for the first render().
bool Preview::prepare(const __VN_UDF *instance)
{
    if (!library.load())
        return false;

    VN_displayStatus("Connecting to previewer.");
    std::vector<std::string> faults;
    const char *settings = instance->shader ? instance->shader->previewer : nullptr;
    if (vn_readPreviewSettings(settings, &scene, &VN_customPreviewArgs.material, &faults))
        return true;
    VN_displayStatusError("Error(s) on parsing of shader preview section:");
    for (const std::string &fault : faults)
        VN_displayStatusError(fault.c_str());
    return false;
}

// The pipes come first because both threads depend on them. If one can't be made, no window is
// opened, so isRunning() stays false and the next render() tries again.
bool Preview::start()
{
    if (!sceneText.make() || !blocks.make())
        return false;

    // Must exist before the window and the receiver, which both use it.
    image = std::make_unique<PreviewImage>(scene.xres, scene.yres);
    // Copies, because the window call takes pointers; the image keeps the resolution of the scene.
    int width = scene.xres, height = scene.yres;
    // The window keeps a plain pointer to this object, so the object must stay at its address
    // until the destructor closes the window.
    window = VN_uiOpenWindow("Preview", scene.windowX, scene.windowY, &width, &height, this,
                             [](VN_Event *, int, void *preview) { static_cast<Preview *>(preview)->image->draw(); });
    // Empties the block pipe on a thread of its own, so the library isn't held up by a full pipe
    // while the dialog's thread is busy writing.
    receiver = std::thread([this] {
        PipeReader reader(blocks.readEnd, stop);
        image->receive(&reader);
    });
    // The read end is closed so that a writer notices when the library has stopped reading.
    renderer = std::thread([this] {
        library.start(sceneText.readEnd);
        sceneText.closeReadEnd();
    });
    return true;
}

// The first call opens the window and starts the threads; later ones abort the current picture.
// Either way the scene is then written to the same pipe as the next frame.
void Preview::render(__VN_UDF *instance)
{
    if (isRunning()) {
        // Tests and clears the flag in one step. A second call returns here until the library has
        // reported RENDERING or RENDERED again.
        if (!canInterrupt.exchange(false))
            return; // the render is about to start and would miss it
        hasData = false;
        library.abort();
    } else if (!start()) {
        VN_displayStatusError("Can't create pipes for the preview.");
        return;
    }

    try {
        char *buffer = nullptr;
        // Has to be alive during the two calls below, although neither receives it as an argument.
        const vn_TextOutput output(sceneText.writeEnd, &stop, &buffer);
        vn_writePreview(&dictionary, instance, scene, blocks.writeEnd, ++frame);
        vn_TextOutput::flush();
    } catch (const vn_TranslationEnd &) { // reported already, or the library has ended
    }
}

void Preview::draw()
{
    // The drawing calls act on the current GL window, so the caller's window is remembered and
    // made current again afterwards.
    const int before = gl::winget();
    gl::winset(VN_uiGetWindowID(window));
    image->draw();
    gl::gflush();
    gl::winset(before);
}

// The flag is cleared before drawing. Blocks that arrive in the meantime set it again and lead to
// another drawing; clearing it afterwards could lose them.
bool Preview::drawNewBlocks()
{
    if (!isRunning() || !hasData.exchange(false))
        return false;
    draw();
    return true;
}

void Preview::raise()
{
    if (!isRunning())
        return;
    const int before = gl::winget();
    gl::winset(VN_uiGetWindowID(window));
    gl::winpop();
    gl::winset(before);
    // Drawn even without new blocks, since raising may uncover parts of the window.
    draw();
}

// The library returns at the end of its scene. After that, nothing is written to the other pipe.
Preview::~Preview()
{
    int nbWritten = 0;
    // The write end is negative if the pipe was never made. The count is the length of the text: 9
    // characters and 2 newlines.
    if (sceneText.writeEnd >= 0)
        VN_pipeioWrite(sceneText.writeEnd, "end frame\n\n", /*count=*/11, &nbWritten);
    // Closed before the join, so the library reaches the end of its input even if the text above
    // didn't get through.
    sceneText.closeWriteEnd();
    if (renderer.joinable())
        renderer.join();
    // Set after the renderer has ended: a receiver that stopped earlier could leave the library
    // waiting on a full pipe. The flag is needed because this process hasn't closed its own write
    // end of blocks, so the reader may see no end of file.
    stop = 1;
    if (receiver.joinable())
        receiver.join();
    if (isRunning())
        VN_uiCloseWindow(window);
}

// The one preview at a time; null if there is none or the shader was refused. The functions below
// do nothing without it.
std::unique_ptr<Preview> preview;

// Tells the user if the shader can't be previewed.
bool canBeShown(const __VN_UDF *instance)
{
    // Kinds of shaders that are refused whatever their parameters are.
    const struct {
        VN_ChapKind kind;
        const char *refusal;
    } others[] = {{VN_CHAP_LIGHT_SHADERS, "Cannot preview light shader"},
                  {VN_CHAP_CAMERA_SHADERS, "Cannot preview lens shader"},
                  {VN_CHAP_OUTPUT_SHADERS, "Cannot preview output shader"}};
    const char *refusal = nullptr;
    for (const auto &other : others)
        if (instance->chapterId == VN_cid.id[other.kind])
            refusal = other.refusal;

    // These shaders need a picture from the texture dialog. The name is compared by its text,
    // since vn_noPicture stands for no choice.
    if (instance->chapterId == chapters::texture2DShaders ||
        instance->chapterId == chapters::environShaders) {
        const char *picture = VN_customPreviewArgs.texture2D.picName;
        if (!picture)
            refusal = "Internal error. Bad texture specified.";
        else if (std::string(picture) == vn_noPicture)
            refusal = "No texture specified in texture dialog.";
    }
    if (refusal)
        VN_displayStatusError(refusal);
    return !refusal;
}

} // namespace

// Prepares a preview for the shader but opens no window; the first VN_shdbCtrlParmsChanged does
// that. With a null argument or a refused shader there is no preview afterwards.
void VN_shdbInitialize(VN_CustomDialog *dialog, __VN_UDF *instance)
{
    // Ends the threads of the previous preview first, otherwise they could still change the flags
    // after these are reset.
    preview.reset();
    canInterrupt = hasData = isInterrupted = false;
    if (!dialog || !instance || !canBeShown(instance))
        return;

    __VN_Material &ballMaterial = VN_customPreviewArgs.material;
    // Comes before prepare(), which reads the shader's settings into this material.
    VN_materialInitialize(&ballMaterial);
    snprintf(ballMaterial.name, sizeof ballMaterial.name, "_shaderball");
    // Becomes the current preview only if prepare() succeeds; otherwise it is destroyed here and
    // preview stays null.
    auto made = std::make_unique<Preview>(instance);
    if (made->prepare(instance))
        preview = std::move(made);
}

void VN_shdbCtrlParmsChanged(__VN_UDF *instance)
{
    if (preview && instance)
        preview->render(instance);
}

int VN_shdbUIActive()
{
    return preview && preview->isRunning();
}

// Draws the new blocks itself and returns 1 if it did. A second call without new blocks returns 0.
int VN_shdbUINeedRefresh()
{
    return preview && preview->drawNewBlocks();
}

void VN_shdbUIDoPopup()
{
    if (preview)
        preview->raise();
}

void VN_shdbTerminate()
{
    if (!preview)
        return;

    // Waits for both threads, so it returns once the library has finished with its scene.
    preview.reset();
    VN_displayStatus("");
}
