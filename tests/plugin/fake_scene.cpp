/*
 * Stands in for the scene interface of the host program, with the global object fake as its whole
 * state. Setters store controls, texts and texture data there, and getters answer from it, so a
 * test can prepare values beforehand and inspect them afterwards. A render call reads the stored
 * controls and writes small files in place of real renderings. Functions return 0 for success, and
 * a text buffer that is too small gives 4.
 */
#include "tests/plugin/fake_scene.h"

#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>

#include "core/anim/element_anim.h"
#include "core/matter/render/rencontrol.h"
#include "core/picture/picture.h"
#include "core/render/linefile.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/scene.h"
#include "sceneapi/settings.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"

// Shared by all functions below, none of which clears it: what one call stores is there for the
// next.
FakeScene fake;

// Reads no file; every database gets the same number.
int QLN_databaseLoad(const char *, int *database)
{
    *database = 1;
    return 0;
}

int QLN_sceneCreate(QLN_Scene *scene)
{
    // Counts the scenes in existence: creating adds one and destroying takes one away, so a scene
    // that was never destroyed shows as a remainder.
    fake.scenes++;
    scene->dictIndex = 1;
    return 0;
}

// This and the next three functions accept their calls without any effect; resetting, too, leaves
// the stored controls as they are.
int QLN_sceneLoad(const int *, const char *, const QLN_Scene *)
{
    return 0;
}

int QLN_sceneSetName(const QLN_Scene *, const char *)
{
    return 0;
}

int QLN_sceneSetCurrent(const QLN_Scene *)
{
    return 0;
}

int QLN_sceneReset()
{
    return 0;
}

int QLN_sceneDestroy(QLN_Scene *scene)
{
    fake.scenes--;
    // Marks the caller's scene as gone, so that further use of it can be noticed.
    scene->dictIndex = -1;
    return 0;
}

// ---- Controls ----

static void send(const std::string &name, double value)
{
    // Six significant digits at most, so 20 characters are enough even with sign and exponent. The
    // rounding also keeps the log readable: 0.1f becomes 0.10000000149 as a double but is logged
    // as 0.1. Setting RenCtrlXRes to 640 adds the line "RenCtrlXRes 640".
    char text[20];
    snprintf(text, sizeof text, "%g", value);
    fake.control[name] = value;
    fake.sent += name + " " + text + "\n";
}

// Defines the getter and the setter of one numeric control. Both use the name itself as the key,
// which is also how the renderers below look it up; a misspelt name would make a control of its
// own. Setting goes through send and so is logged, getting leaves no trace in the log.
#define NUMBER(name, type)                                                                                   \
    int QLN_sceneGet##name(const QLN_Scene *, type *value)                                                   \
    {                                                                                                        \
        *value = static_cast<type>(fake.control[#name]);                                                     \
        return 0;                                                                                            \
    }                                                                                                        \
    int QLN_sceneSet##name(const QLN_Scene *, type value)                                                    \
    {                                                                                                        \
        send(#name, value);                                                                                  \
        return 0;                                                                                            \
    }
// Text controls have only a setter and do not appear in the log of sent values.
#define TEXT(name)                                                                                           \
    int QLN_sceneSet##name(const QLN_Scene *, const char *value)                                             \
    {                                                                                                        \
        fake.texts[#name] = value;                                                                           \
        return 0;                                                                                            \
    }

// The type must be that of the interface, as it forms part of the signatures: the line for
// RenCtrlXRes defines QLN_sceneGetRenCtrlXRes with an int pointer and QLN_sceneSetRenCtrlXRes with
// an int.
NUMBER(PlayCtrlStartFrame, int)
NUMBER(PlayCtrlEndFrame, int)
NUMBER(PlayCtrlFrameStep, int)
NUMBER(PlayCtrlFrameRate, float)
NUMBER(RenCtrlRenderType, int)
NUMBER(RenCtrlStartFrame, int)
NUMBER(RenCtrlEndFrame, int)
NUMBER(RenCtrlFrameIncrement, int)
NUMBER(RenCtrlXRes, int)
NUMBER(RenCtrlYRes, int)
NUMBER(RenCtrlYResAutoFlag, int)
NUMBER(RenCtrlFieldRenderFlag, int)
NUMBER(RenCtrlPixelRatio, float)
NUMBER(RenCtrlZChannelsFlag, int)
NUMBER(RenCtrlTexture2DFlag, int)
NUMBER(RenCtrlTexture3DFlag, int)
NUMBER(RenCtrlReflectionFlag, int)
NUMBER(RenCtrlRefractionFlag, int)
NUMBER(RenCtrlShadowFlag, int)
NUMBER(RenCtrlAntiAliasType, int)
NUMBER(RenCtrlAntiAliasBartlettFilter, int)
NUMBER(RenCtrlSuperSamplingMaxFilter, int)
NUMBER(RenCtrlSuperSamplingThreshold, float)
NUMBER(RenCtrlDitherFlag, int)
NUMBER(RenCtrlDitherNoiseFlag, int)
NUMBER(RenCtrlDitherNoiseAmount, float)
NUMBER(RenCtrlMotionBlurFlag, int)
NUMBER(RenCtrlMotionBlurShutterSpeed, float)
NUMBER(RenCtrlMotionBlurMinMovement, float)
NUMBER(RenCtrlSubRegionRenderFlag, int)
NUMBER(RenCtrlLeftSFO, float)
NUMBER(RenCtrlRightSFO, float)
NUMBER(RenCtrlTopSFO, float)
NUMBER(RenCtrlBottomSFO, float)
NUMBER(RenCtrlMRZPicFlag, int)
NUMBER(RenCtrlMRMotionBlurFlag, int)
NUMBER(RenCtrlMRMotionBlurShutterSpeed, float)
NUMBER(RenCtrlMRAntiAliasFlag, int)
NUMBER(RenCtrlMRAntiAliasMinSamples, int)
NUMBER(RenCtrlMRAntiAliasMaxSamples, int)
NUMBER(RenCtrlMRAntiAliasFilterType, int)
NUMBER(RenCtrlMRAntiAliasFilterWidth, float)
NUMBER(RenCtrlMRAntiAliasFilterHeight, float)
NUMBER(RenCtrlMRSuperSamplingFlag, int)
NUMBER(RenCtrlMRVerbose, int)
NUMBER(RenCtrlMROutputToFileFlag, int)
NUMBER(RenCtrlMROutputToFilePerFrameFlag, int)
TEXT(RenCtrlRlePrefix)
TEXT(RenCtrlMROutName)

int QLN_sceneGetRenCtrlMRSuperSamplingThreshold(const QLN_Scene *, float *red, float *green, float *blue)
{
    *red = static_cast<float>(fake.control["RenCtrlMRThresholdOfRed"]);
    *green = static_cast<float>(fake.control["RenCtrlMRThresholdOfGreen"]);
    *blue = static_cast<float>(fake.control["RenCtrlMRThresholdOfBlue"]);
    return 0;
}

int QLN_sceneSetRenCtrlMRSuperSamplingThreshold(const QLN_Scene *, float red, float green, float blue)
{
    // One call becomes three controls and three log lines, always in this order. The getter above
    // reads the same three keys.
    send("RenCtrlMRThresholdOfRed", red);
    send("RenCtrlMRThresholdOfGreen", green);
    send("RenCtrlMRThresholdOfBlue", blue);
    return 0;
}

// ---- Textures: the number of an element is its index ----

int QLN_sceneGetNbTexture2D(const QLN_Scene *, int *count)
{
    *count = static_cast<int>(fake.textures.size());
    return 0;
}

int QLN_sceneGetTexture2D(const QLN_Scene *, int count, QLN_Elem *elems)
{
    // The index serves as the element's number, so elements stay valid only while the list of
    // textures keeps its order. The caller's array must have room for count elements.
    for (int i = 0; i < count; i++)
        elems[i].elemid = i;
    return 0;
}

// The end mark is not included: a caller needs a buffer of one character more for copyText.
static int lengthOf(const std::string &text, int *length)
{
    *length = static_cast<int>(text.size());
    return 0;
}

static int copyText(const std::string &text, int size, char *buffer)
{
    // Room for the end mark is required: "wood" fits into 5 characters, while a size of 4 gives
    // the error and leaves the buffer untouched.
    if (size <= static_cast<int>(text.size()))
        return 4;
    strcpy(buffer, text.c_str());
    return 0;
}

int QLN_elementGetNameLength(const QLN_Scene *, const QLN_Elem *elem, int *length)
{
    return lengthOf(fake.textures[elem->elemid].name, length);
}

int QLN_elementGetName(const QLN_Scene *, const QLN_Elem *elem, int size, char *name)
{
    return copyText(fake.textures[elem->elemid].name, size, name);
}

int QLN_texture2DGetPicNameLength(const QLN_Scene *, const QLN_Elem *elem, int *length)
{
    return lengthOf(fake.textures[elem->elemid].picture, length);
}

int QLN_texture2DGetPicName(const QLN_Scene *, const QLN_Elem *elem, int size, char *name)
{
    return copyText(fake.textures[elem->elemid].picture, size, name);
}

int QLN_texture2DSetPicName(const QLN_Scene *, const QLN_Elem *elem, const char *name)
{
    // The ending .pic is dropped, others are kept: "wood.pic" is stored as "wood", "wood.tif" as
    // it is. What the getter returns can therefore differ from what was set.
    const std::string_view fileName = name;
    fake.textures[elem->elemid].picture =
        fileName.substr(0, fileName.size() - (fileName.ends_with(".pic") ? 4 : 0));
    return 0;
}

int QLN_texture2DGetAnim(const QLN_Scene *, const QLN_Elem *elem, int *animation)
{
    *animation = fake.textures[elem->elemid].animation;
    return 0;
}

int QLN_texture2DSetAnim(const QLN_Scene *, const QLN_Elem *elem, int animation)
{
    fake.textures[elem->elemid].animation = animation;
    return 0;
}

// ---- Renderers ----

// With a sub-region, the picture contains only that region; its comment gives the position.
static void renderPicture(const std::string &file)
{
    // A reference, so that the lookups below work on the shared controls and not on a copy.
    auto &control = fake.control;
    const int width = control["RenCtrlXRes"], height = control["RenCtrlYRes"],
              frame = control["RenCtrlEndFrame"];
    // Without a sub-region nothing is cut off. Otherwise the controls give the share of the full
    // size to leave out at each border: with a width of 640, 0.25 on the left and on the right cut
    // off 160 pixels each and leave 320. Rounding to the nearest pixel absorbs small errors of the
    // float values.
    int left = 0, right = 0, top = 0, bottom = 0;
    std::string comment = "whole";
    if (control["RenCtrlSubRegionRenderFlag"]) {
        left = std::lround(control["RenCtrlLeftSFO"] * width);
        right = std::lround(control["RenCtrlRightSFO"] * width);
        bottom = std::lround(control["RenCtrlBottomSFO"] * height);
        top = std::lround(control["RenCtrlTopSFO"] * height);
        // Names the lower left corner within the full picture, for instance "SUBREGION 160 120 IN
        // 0 0".
        comment = "SUBREGION " + std::to_string(left) + " " + std::to_string(bottom) + " IN 0 0";
    }

    // Rows go from the bottom up. Coordinates are those of the full picture, so a region has
    // exactly the pixels that a whole rendering has at that place, and parts put together can be
    // compared with it.
    std::vector<uint32_t> pixels;
    for (int y = bottom; y < height - top; y++)
        for (int x = left; x < width - right; x++)
            pixels.push_back(framePixel(frame, x, y));
    // Only borrows the pixels, which the vector frees at the end. The sizes must match the bounds
    // of the loops above, as the writer computes the number of pixels from them.
    VN_PictureRGBA picture{};
    picture.width = width - right - left;
    picture.height = height - top - bottom;
    picture.pixels = pixels.data();
    VN_pictureRGBAWrite(file.c_str(), &picture, comment.c_str());
}

int QLN_sceneRender(const QLN_Scene *)
{
    // Even then the result is 0: the caller can tell the failure only by the picture that is not
    // there.
    if (fake.renderFails)
        return 0;

    // Only the end frame is rendered, and its number goes into the name: prefix "/tmp/a" and frame
    // 7 give "/tmp/a.7", to which the cases below add their endings.
    const int type = fake.control["RenCtrlRenderType"], frame = fake.control["RenCtrlEndFrame"];
    const std::string name = fake.texts["RenCtrlRlePrefix"] + "." + std::to_string(frame);
    // The picture is drawn at once but under a temporary name. It gets its final name only when
    // the caller runs the script, so a test notices if that was left out.
    if (type == VN_RENDER_TRACER) {
        // The external ray tracer is the shell in these tests, and this script is its scene file.
        renderPicture(name + ".traced.pic");
        // The script first creates an empty picture for the start frame, then moves the finished
        // one to the end frame; where both are the same, the finished one replaces the empty one.
        // The stream is a temporary object, so the file is closed and complete when this statement
        // ends.
        std::ofstream(fake.texts["RenCtrlMROutName"])
            << "touch '" << fake.texts["RenCtrlRlePrefix"] << "." << fake.control["RenCtrlStartFrame"]
            << ".pic'\n"
            << "mv '" << name << ".traced.pic' '" << name << ".pic'\n";
    } else if (type < VN_RENDER_BUILT_IN) {
        // A line from the left border through the middle to the right border
        const VN_Vector half = {1, 0.5, 1};
        // Line renderings go to the bare name, without .pic. The line file must be opened before
        // the first move and closed after the last stroke.
        vn_linInit(name.c_str(), &half);
        vn_linMove(-1, 0);
        vn_linDraw(1, 0);
        vn_linClose();
    } else {
        // For a rendering that stops midway, the complete picture is written first and then one
        // byte is overwritten in place: opening for both reading and writing keeps the rest of the
        // file.
        renderPicture(name + ".pic");
        if (fake.renderStops)
            std::fstream(name + ".pic", std::ios::in | std::ios::out).seekp(103).put(VN_PICTURE_UNFINISHED);
    }
    // Stands after the cases, so every type of rendering gets a depth file if the control asks for
    // it, and a failed one does not.
    if (fake.control["RenCtrlZChannelsFlag"])
        std::ofstream(name + ".Zpic") << "depths";

    return 0;
}
