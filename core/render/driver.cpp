/*
 * Runs a whole render, from the caller's camera and scene to closed picture files. VN_image resets
 * VN_database, prepares memory, filter and tags, and lets Sequence go through the frames, with two
 * passes each when rendering fields. A pass opens its picture, updates the scene to the moment
 * shown, samples it and closes the files, with scripts before and after. The steps share their
 * state through the globals VN_ren and VN_database, so their order matters. A stop or failure
 * travels as an exception to VN_image, which cleans up in either case.
 */
#include "core/render/driver.h"

#include <algorithm>
#include <exception>
#include <stdio.h>
#include <stdlib.h>
#include <string>
#include <time.h>
#include <unistd.h>

#include "core/anim/always_evaluated.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/messages.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/render/render_choice.h"
#include "core/matter/tag_image.h"
#include "core/model/named_selection.h"
#include "core/opensyst/scene_hooks.h"
#include "core/picture/dither.h"
#include "core/render/arena.h"
#include "core/render/frame.h"
#include "core/render/frame_memory.h"
#include "core/render/motion_blur.h"
#include "core/render/render_scene.h"
#include "core/render/sampling/exposure.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/picture_effects.h"
#include "core/render/sampling/picture_writer.h"
#include "core/render/sampling/sampling.h"
#include "core/render/sampling/unfinished_picture.h"
#include "core/render/shading/texture_maps.h"
#include "core/render/statistics.h"
#include "core/render/still_picture.h"
#include "core/system/errors.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"

void (*VN_pictureProgress)(float fraction);
std::function<bool(int, int, const uint8_t *const (&)[4])> VN_pictureLine;

// ---- Once for each render

static void useDefaultLight()
{
    VN_FrameState &frame = VN_database;
    if (frame.lights)
        return;
    // The light is copied because its next is cut below, which must not change VN_defaultLight.
    // The copy lasts until the arena is emptied.
    frame.defaultLight = vn_fromArena<light>(1);
    *frame.defaultLight = VN_defaultLight;
    frame.defaultLight->next = nullptr;
    frame.lights = frame.defaultLight;
}

static void allocateRows()
{
    VN_FrameState &frame = VN_database;
    const int64_t width = frame.xMax + 1;
    for (uint8_t **row : {&frame.outR, &frame.outG, &frame.outB, &frame.outA, &frame.fadeR, &frame.fadeG,
                          &frame.fadeB, &frame.fadeA})
        *row = vn_zeroedFromArena<uint8_t>(width);
    frame.depthRow = vn_zeroedFromArena<float>(width);
    // Eight rows of bytes and one of floats make 12 bytes for each pixel, so 640 pixels take 7680.
    VN_stats.outputBytes = 12 * width;
    VN_stats.samples = width * VN_ren.sampling;
    VN_stats.fbBytes = VN_ren.dispfb ? 4 * width : 0;
}

// Each pixel is the mean of the samples around its middle, with larger weights for nearer samples.
static void setFilter()
{
    const int sampling = VN_ren.sampling, size = 2 * sampling - 1;
    VN_database.filterSize = size;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            const int height = sampling - abs(row - sampling + 1),
                      width = sampling - abs(column - sampling + 1);
            // In one direction the weights rise to `sampling` in the middle and fall again, with
            // the sum sampling * sampling. For sampling 2 they are 1 2 1, so the middle sample
            // gets 4 / 16 and a corner 1 / 16. The whole filter adds up to 1, which keeps the
            // picture's brightness.
            VN_database.filter[row][column] =
                float(height * width) / float(sampling * sampling * sampling * sampling);
        }
}

int VN_initialize(VN_ElemDict *dict)
{
    // The arena is emptied before useDefaultLight and allocateRows take memory from it. Emptying
    // it later would pull the light and the rows away from under the render.
    vn_makeRenderArena();
    vn_emptyRenderArena();

    VN_ren.rtflags = 0;
    VN_ren.emptySpace = 0.15f;
    snprintf(VN_ren.rversion, sizeof VN_ren.rversion, "render v1.0");
    snprintf(VN_ren.rname, sizeof VN_ren.rname, "unspecified");
    VN_ren.statfile = nullptr;
    VN_ren.wshtspd = VN_ren.rwshtspd;
    // Antialiasing works from one sample per pixel; otherwise 0 becomes 1 and 9 becomes 5. This
    // must come before wminmov, allocateRows and setFilter, which use the result.
    VN_ren.sampling = int16_t(VN_ren.antalias ? 1 : std::clamp<int>(VN_ren.sampling, 1, 5));
    VN_ren.maxlevel = std::max<int16_t>(VN_ren.maxlevel, 1);
    VN_ren.rwminmov = std::max(VN_ren.rwminmov, 1.0f);
    VN_ren.wminmov = VN_ren.rwminmov * VN_ren.sampling;
    VN_ren.wdivthres = VN_ren.divthres * (VN_ren.antalias ? 0.33f : 1);
    VN_ren.resume = 0;
    vn_openStatistics();

    VN_stats = {};
    VN_database.clear = {0, 0, 0, 0, vn_noDistance, vn_noDistance};
    useDefaultLight();
    vn_initViewport();
    allocateRows();
    setFilter();

    vn_dropChangedPictures();
    VN_initTxtCnt(dict);
    VN_propagate(dict);
    VN_setUvWrapFlags(dict);
    return 1;
}

// ---- Tags

static void prepareTags()
{
    if (!VN_ren.dotabs)
        return;

    VN_tagMdlRm();
    const int count = VN_tagMdlUpdate();
    VN_TagImage *image = count > 0 ? VN_tagAllocate() : nullptr;
    VN_ren.dotabs = image != nullptr;
    if (!image)
        return;
    VN_database.tags = image;
    image->width = VN_ren.xres;
    // The channels are allocated while the height is 1, and the image gets its real height only
    // afterwards. VN_tagAllocateChannels would see another size if the order were changed.
    image->height = 1;
    image->nbChannels = count;
    VN_ren.dotabs = int16_t(VN_tagAllocateChannels(image));
    image->height = vn_renderedArea().height;
}

static void closeTags()
{
    if (VN_database.tags && VN_database.tags->file)
        fclose(VN_database.tags->file);
    // Both renderPass and endRender close the tags. The null pointer keeps the second call from
    // closing the same file again.
    if (VN_database.tags)
        VN_database.tags->file = nullptr;
}

static void openTags()
{
    const std::string path = vn_framePath("tag");
    VN_database.tags->file = vn_tagWriteFileHeader(path.c_str(), VN_database.tags);
    if (VN_database.tags->file)
        return;
    vn_printMessage(VN_SEVERITY_ERROR, " Could not open tag file:'%s'\n", path.c_str());
    // This also turns tags off for the passes that follow, while the pictures themselves go on.
    VN_ren.dotabs = 0;
}

// ---- A frame or field

// The text in the pictures is the date and time of the sun.
static void setSunText()
{
    if (!VN_incrust.enabled)
        return;

    const light *source = VN_database.lights;
    while (source && !(source->type == VN_LIGHT_SUN && source->sun))
        source = source->next;
    if (!source) {
        VN_strSet(&VN_incrust.text, "NO SUN!");
        return;
    }

    const time_t seconds = source->sun->time;
    tm date = {};
    localtime_r(&seconds, &date);
    char text[64];
    // Months count from 0 and years from 1900, hence the additions: month 2 and year 98 are
    // printed as 3 and 1998.
    snprintf(text, sizeof text, "%2d:%02d  %2d/%2d/%4d", date.tm_hour, date.tm_min, date.tm_mon + 1,
             date.tm_mday, date.tm_year + 1900);
    VN_strSet(&VN_incrust.text, text);
}

static void writeEmptyPicture()
{
    vn_renInterruptPoll();
    VN_sample();
    VN_warning("no visible triangles");
    // A single frame is shown in a window, so the user is told why it is empty.
    if (VN_ren.renmode == VN_RENDERS_FRAME)
        snprintf(VN_renMessage, sizeof VN_renMessage, "no visible triangles");
}

// Returns false if the picture is complete already, or another render is making it.
static bool openPicture()
{
    // A picture that was resumed earlier must not make this one look resumed in renderPass.
    VN_ren.resume = 0;
    if (!VN_ren.outtofil)
        return true;
    if (VN_ren.finframe)
        switch (vn_resumePicture()) {
        case vn_Unfinished::DONE:
            return false;
        case vn_Unfinished::GOING_ON:
            if (!vn_gathersPicture())
                return true;
            VN_ren.resume = 0; // the lines in the file have been through the effects already
            return vn_rleInit(VN_RENDER_ANYWAY);
        case vn_Unfinished::NOTHING:
            break;
        }
    // The picture exists, and can't be resumed.
    const bool isThere = VN_ren.finframe && access(vn_framePath("pic").c_str(), F_OK) == 0;
    // Without finframe, isThere stays false and VN_ren.jump alone decides. With it, an existing
    // picture turns the argument to false, so that it is rendered again even if jump is set.
    return vn_rleInit(VN_ren.jump && !isThere);
}

static void renderPicture(float time, int64_t refusals)
{
    const vn_KeepStillPixels keeper;
    const std::unique_ptr<vn_Exposure> exposure = vn_hasMotionBlur() ? vn_exposePicture(time) : nullptr;
    VN_update(time);
    // The count is compared with that from the start of the render, so a single refused allocation
    // since then ends it here. VN_image turns the exception into the message about memory.
    if (vn_memoryRefusals() != refusals) // many functions go on without memory that they didn't get
        throw std::bad_alloc();
    vn_leaveOutStillPixels();
    if (exposure)
        exposure->beginPicture();
    setSunText();
    if (VN_ren.dither)
        VN_fsDitherInit(VN_ren.noise ? VN_ren.noiseamt : 0, VN_database.xMax + 1);
    if (VN_ren.timestat)
        VN_dtime("after update");

    // With an exposure, no visible triangles at this one moment don't prove the picture empty, as
    // some may be seen while the shutter is open.
    if (VN_stats.visible == 0 && !exposure)
        writeEmptyPicture();
    else if (VN_ren.antalias == VN_ANTIALIAS_ADAPTIVE)
        VN_supersample(exposure.get());
    else
        VN_sample(exposure.get());
    if (VN_ren.timestat)
        VN_dtime("after render");
}

struct Sequence {
    int64_t refusals;     // number of refused allocations when the render began
    bool hasIcon = false; // only the first picture gets one
    // Read when the Sequence is made, so onfields must be settled by then.
    int nbPasses = VN_ren.onfields ? 2 : 1;

    void renderPass(int frame, int index, int pass)
    {
        // These two last until the pass ends, also when it returns early or throws, and they are
        // destroyed in reverse order.
        const vn_FrameMemory memory;
        const vn_FieldMoment moment(pass);
        // firstfld must be 0 or 1: with 1, the passes render field 1 and then field 0.
        if (VN_ren.onfields)
            VN_ren.curfield = int16_t(pass == 0 ? VN_ren.firstfld : VN_ren.firstfld ^ 1);
        vn_beginPicture();
        // A picture that is skipped runs no scripts and leaves hasIcon false, so the icon goes to
        // the first picture that is really closed here.
        if (!openPicture())
            return;
        if (VN_ren.dotabs)
            openTags();

        runScript(VN_ren.prescrpt, index, pass);
        if (VN_ren.renmode == VN_RENDERS_SEQUENCE && VN_ren.dispfb) {
            const std::string field = VN_ren.onfields ? "." + std::to_string(pass + 1) : "";
            vn_fbBegin(("frame " + std::to_string(frame) + field).c_str());
        }
        const float time = vn_shownTime(frame);
        // A resumed picture with a negative resmline isn't rendered again. It still goes through
        // vn_finishPicture, and its file is closed as complete.
        if (!VN_ren.resume || VN_ren.resmline >= 0)
            renderPicture(time, refusals);
        vn_finishPicture(time);

        if (VN_ren.outtofil) {
            VN_rleClose(VN_FILE_COMPLETE, !hasIcon);
            hasIcon = true;
        }
        // The files are closed before the second script runs, so that it finds them fully written.
        closeTags();
        runScript(VN_ren.pstscrpt, index, pass);
    }

    // Scripts work on picture files. Without new ones they would find old ones, so they don't run.
    static void runScript(const char *script, int index, int pass)
    {
        if (VN_ren.renmode == VN_RENDERS_SEQUENCE && VN_ren.outtofil)
            vn_runFrameScript(VN_ren, script, VN_ren.rcurfrm, index, pass + 1);
    }

    void render()
    {
        const int step = std::max<int>(VN_ren.rfrminc, 1);
        // From 1 to 10 in steps of 4, this renders frames 1, 5 and 9 with index 0, 1 and 2. The
        // step is at least 1, or the loop would never end. If the start lies after the end,
        // nothing is rendered and the render still counts as whole.
        for (int frame = VN_ren.rstrtfrm, index = 0; frame <= VN_ren.rendfrm; frame += step, ++index) {
            VN_ren.rcurfrm = int16_t(frame);
            for (int pass = 0; pass < nbPasses; ++pass)
                renderPass(frame, index, pass);
        }
    }
};

// ---- All frames

static void endRender(__VN_Model *models)
{
    // Closing the file can itself report a stop. It is caught here because the clean-up below must
    // still run.
    try {
        VN_rleClose(VN_FILE_UNFINISHED, VN_WITHOUT_ICON); // still open only if the render was given up
    } catch (const vn_RenderStopped &) {
    }
    closeTags();
    if (VN_database.tags)
        VN_tagMdlRm();
    vn_tagDispose(&VN_database.tags);
    vn_cleanUpTexture();
    vn_closeStatistics();
    VN_renExit(models, /*freeCoords=*/1);
    vn_emptyRenderArena();
}

static void showCurrentFrame()
{
    // The scene may stand at a later time: half a frame later after a second field, or at any moment of an open
    // shutter.
    const bool staysInFrame = VN_ren.renmode != VN_RENDERS_SEQUENCE || (!VN_ren.onfields && !VN_ren.motnblur);
    if (VN_frameCurrent == VN_ren.rcurfrm && staysInFrame)
        return;
    const vn_AlwaysEvaluated evaluated;
    VN_sceneRefresh();
}

bool VN_image(const VN_Camera *camera, const vn_RenderScene &scene)
{
    vn_renNoSpecAlpha = getenv("VN_REN_NO_SPEC_ALPHA") != nullptr;
    vn_forgetRenderMessages();
    VN_database = {};
    VN_database.camera = *camera;
    VN_database.lights = scene.lights;
    VN_database.root = scene.models;

    bool isWhole = false;
    const VN_KeepThreads threads;
    const bool isBlurred = VN_ren.renmode == VN_RENDERS_SEQUENCE && VN_ren.motnblur;
    const vn_CusKeptAnswers answers(isBlurred ? VN_ren.rwshtspd / VN_frameRate : 0);
    VN_ren.abortenv = 1;
    try {
        // VN_frameCurrent gets its old value back when this block is left, also by an exception.
        // showCurrentFrame relies on that when it compares it with the last frame rendered.
        const TemporaryValue frame(VN_frameCurrent);
        if (VN_ren.timestat)
            VN_dtime(nullptr);
        if (VN_ren.onfields) {
            VN_ren.topsfo /= 2;
            VN_ren.botsfo /= 2;
        }
        VN_initialize(vn_currentDict());
        prepareTags();
        Sequence{scene.refusals}.render();
        isWhole = true;
    } catch (const vn_RenderStopped &) {
    } catch (const std::exception &error) {
        const bool lacksMemory = dynamic_cast<const std::bad_alloc *>(&error);
        snprintf(VN_renMessage, sizeof VN_renMessage, "The render was given up: %s",
                 lacksMemory ? "it needs more memory than there is" : error.what());
        vn_printMessage(VN_SEVERITY_ERROR, "%s", VN_renMessage);
    }
    // Reached after success, stop and failure alike, since the handlers above don't throw again.
    VN_ren.abortenv = 0;

    endRender(scene.models);
    VN_database.root = nullptr; // the caller may free the models
    showCurrentFrame();
    return isWhole;
}
