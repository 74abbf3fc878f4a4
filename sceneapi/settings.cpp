// Every setting of a scene's playback and renders, by name. The core knows which values a setting takes and what else
// they change. Here each has a number and a type.

#include "sceneapi/settings.h"

#include <string.h>

#include <string>

#include "core/anim/fcurve_types.h"
#include "core/system/errors.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/element.h"
#include "sceneapi/scene.h"

// Builds the message from the parts that the macros below supply. For "Get", "RenCtrlXRes" and
// "xres:" it reads "QLN_sceneGetRenCtrlXRes(): xres:". The prefix "QLN_scene" is fixed here, so
// this suits the functions that the macros define, but not those at the end that convert frames.
// The result of VN_error goes back to the client as the status.
static int report(int code, const char *access, const char *name, const char *text)
{
    return VN_error(code, ("QLN_scene" + std::string(access) + name + "(): " + text).c_str());
}

// The colon after the parameter's name marks a refused argument, as in the messages of the two
// conversions at the end.
static int nullArgument(const char *access, const char *name, const char *parameter)
{
    // The joined string is a temporary that lives until report() returns, so the pointer to its
    // characters holds for the whole call.
    return report(VN_ERR_BAD_ARGUMENT, access, name, (std::string(parameter) + ":").c_str());
}

// Reads the attribute in whatever type the core delivers, then converts it in place to the type
// that the getter promises. The caller can take the matching member of the union after a status of
// 0, and should ignore the value otherwise.
static int read(const QLN_Scene *scene, int track, QLN_ValueType type, QLN_AttributeValue *value)
{
    *value = {};
    // A failed read skips the conversion, so its own error is the one that reaches the client.
    const int status = QLN_sceneGetAttribute(scene, track, value);
    return status ? status : QLN_attributeValueConvert(type, value);
}

// The way of every getter for a single value: check the pointers, then read. It does not write to
// the receiver, which is untyped because it is tested for null and nothing else. The macro or
// helper that called stores the result, as it knows the type.
static int get(const QLN_Scene *scene, const void *receiver, const char *name, const char *parameter,
               int track, QLN_ValueType type, QLN_AttributeValue *value)
{
    // The scene is tested first, so when both pointers are null the message names the scene.
    if (!scene)
        return nullArgument("Get", name, "scene");
    // Testing before the read means that a null receiver costs no access to the scene and is
    // reported under the parameter's own name.
    if (!receiver)
        return nullArgument("Get", name, parameter);

    return read(scene, track, type, value);
}

// The way of every setter. The value goes to the core with the type that the macro gave it,
// without a conversion here. The scene is const because the handle stays as it is, while the
// setting behind it changes.
static int set(const QLN_Scene *scene, const char *name, int track, const QLN_AttributeValue &value)
{
    // The value is lent for the length of the call: it is a local variable of the setter.
    return scene ? QLN_sceneSetAttribute(scene, track, &value) : nullArgument("Set", name, "scene");
}

// If a component fails, those before it are already written.
static int getColour(const QLN_Scene *scene, const char *name, const char *const parameters[3], int track,
                     float *const components[3])
{
    // The scene and the three receivers are tested before the first read. A null pointer for blue
    // is therefore refused while red and green are still unwritten, and what the comment above
    // tells can come from a failing read alone.
    if (!scene)
        return nullArgument("Get", name, "scene");
    // The loop stops at the first null receiver, so the message names one parameter, the leftmost
    // that is missing.
    for (int i = 0; i < 3; ++i)
        if (!components[i])
            return nullArgument("Get", name, parameters[i]);

    // The number of red stands for the whole colour: green is read at track + 1 and blue at track
    // + 2. This holds as long as the three numbers follow each other in this order in
    // fcurve_types.h.
    for (int i = 0; i < 3; ++i) {
        // It may start without contents, since read() clears it before use.
        QLN_AttributeValue value;
        if (const int status = read(scene, track + i, QLN_TYPE_FLOAT, &value))
            return status;
        *components[i] = value.value.f;
    }
    return 0;
}

// Writes the components one by one, under the same three consecutive numbers that getColour()
// reads. The parameter is a reference to an array of exactly three, so the braces in the COLOUR
// macro cannot hold more than that.
static int setColour(const QLN_Scene *scene, const char *name, int track, const float (&components)[3])
{
    // If green fails, red has already been changed and blue is not tried. A null scene fails in
    // the first round, before anything is written.
    for (int i = 0; i < 3; ++i) {
        // The type must be given along with the number, because the value is a union and the core
        // has no other way to tell which member is filled.
        QLN_AttributeValue value = {QLN_TYPE_FLOAT, {}};
        value.value.f = components[i];
        if (const int status = set(scene, name, track + i, value))
            return status;
    }
    return 0;
}

// Counts the characters before the terminating zero, so "shot" gives 4. A setting whose string is
// null counts as 0 and is no error. When the read fails, the client's variable keeps its old
// contents.
static int getLength(const QLN_Scene *scene, int *length, const char *name, const char *parameter, int track)
{
    QLN_AttributeValue value;
    const int status = get(scene, length, name, parameter, track, QLN_TYPE_STRING, &value);
    if (status == 0)
        *length = value.value.s ? int(strlen(value.value.s)) : 0;

    return status;
}

// Copies the text into the client's buffer. The length function of the same setting tells
// beforehand how long the text is.
static int getText(const QLN_Scene *scene, int size, char *text, const char *name, const char *parameter,
                   int track)
{
    QLN_AttributeValue value;
    if (const int status = get(scene, text, name, parameter, track, QLN_TYPE_STRING, &value))
        return status;

    // A text that does not fit is an error of its own, with a message in place of a parameter's
    // name, so the client can tell a small buffer from a failed read.
    return qln_copyIfItFits(value.value.s, size, text)
               ? 0
               : report(VN_ERR_ERROR, "Get", name, "Output buffer size is too small");
}

// --- the settings: name, number, parameter in messages

#define READ(name, track, parameter, Type, valueType, member)                                                \
    int QLN_sceneGet##name(const QLN_Scene *scene, Type *receiver)                                           \
    {                                                                                                        \
        QLN_AttributeValue value;                                                                            \
        const int status = get(scene, receiver, #name, parameter, track, valueType, &value);                 \
        if (status == 0)                                                                                     \
            *receiver = value.value.member;                                                                  \
        return status;                                                                                       \
    }

// Defines a getter and a setter at once. INTEGER(RenCtrlXRes, VN_FCV_RENDER_X_RES, "xres") gives
// QLN_sceneGetRenCtrlXRes(scene, int *) and QLN_sceneSetRenCtrlXRes(scene, int). The name also
// goes as text into messages, so renaming a setting changes both the function and its errors. The
// cast turns the client's type into that of the union's member, whatever that is.
#define NUMBER(name, track, parameter, Type, valueType, member)                                              \
    READ(name, track, parameter, Type, valueType, member)                                                    \
    int QLN_sceneSet##name(const QLN_Scene *scene, Type given)                                               \
    {                                                                                                        \
        QLN_AttributeValue value = {valueType, {}};                                                          \
        value.value.member = decltype(value.value.member)(given);                                            \
        return set(scene, #name, track, value);                                                              \
    }

// Clients pass and receive an int, while the value travels in member h. Type and member must
// belong together in these lines: a wrong pair compiles, but reads another member than the one
// that was filled.
#define BOOLEAN(name, track, parameter) NUMBER(name, track, parameter, int, QLN_TYPE_BOOLEAN, h)
#define INTEGER(name, track, parameter) NUMBER(name, track, parameter, int, QLN_TYPE_INTEGER, i)
#define REAL(name, track, parameter) NUMBER(name, track, parameter, float, QLN_TYPE_FLOAT, f)
// Defines the getter alone, so a client that tries to set such a value finds no function for it.
#define READ_ONLY(name, track, parameter) READ(name, track, parameter, int, QLN_TYPE_INTEGER, i)

// Takes the number of the red component and then the names of the three parameters in the order
// red, green, blue. Give exactly three: getColour() looks at entries 0 to 2, and the compiler does
// not check the length of an array that is passed as a pointer.
#define COLOUR(name, track, ...)                                                                             \
    int QLN_sceneGet##name(const QLN_Scene *scene, float *red, float *green, float *blue)                    \
    {                                                                                                        \
        const char *const parameters[] = {__VA_ARGS__};                                                      \
        float *const components[] = {red, green, blue};                                                      \
        return getColour(scene, #name, parameters, track, components);                                       \
    }                                                                                                        \
    int QLN_sceneSet##name(const QLN_Scene *scene, float red, float green, float blue)                       \
    {                                                                                                        \
        return setColour(scene, #name, track, {red, green, blue});                                           \
    }

// Defines three functions: length, text and setter. The parameter must be a string literal, since
// "Length" is joined to it by the compiler: "rleprefx" becomes "rleprefxLength" in messages of the
// length function.
#define TEXT(name, track, parameter)                                                                         \
    int QLN_sceneGet##name##Length(const QLN_Scene *scene, int *length)                                      \
    {                                                                                                        \
        return getLength(scene, length, #name, parameter "Length", track);                                   \
    }                                                                                                        \
    int QLN_sceneGet##name(const QLN_Scene *scene, int size, char *text)                                     \
    {                                                                                                        \
        return getText(scene, size, text, #name, parameter, track);                                          \
    }                                                                                                        \
    int QLN_sceneSet##name(const QLN_Scene *scene, const char *text)                                         \
    {                                                                                                        \
        QLN_AttributeValue value = {QLN_TYPE_STRING, {}};                                                    \
        value.value.s = text;                                                                                \
        return set(scene, #name, track, value);                                                              \
    }

INTEGER(PlayCtrlCurrentFrame, VN_FCV_PLAY_CURRENT_FRAME, "curfrm");
INTEGER(PlayCtrlStartFrame, VN_FCV_PLAY_START_FRAME, "startf");
INTEGER(PlayCtrlEndFrame, VN_FCV_PLAY_END_FRAME, "endfrm");
// The conversions between frames and seconds at the end read this rate.
REAL(PlayCtrlFrameRate, VN_FCV_PLAY_FRAME_RATE, "frate");
INTEGER(PlayCtrlFrameStep, VN_FCV_PLAY_FRAME_STEP, "fstep");
INTEGER(PlayCtrlFramePause, VN_FCV_PLAY_FRAME_PAUSE, "fpause");

INTEGER(RenCtrlRenderType, VN_FCV_RENDER_OUTPUT, "output");
BOOLEAN(RenCtrlFadeActive, VN_FCV_FADE_ACTIVE, "fadactiv");
REAL(RenCtrlFadeStart, VN_FCV_FADE_START, "fdstrt");
REAL(RenCtrlFadeStop, VN_FCV_FADE_STOP, "fdstop");
REAL(RenCtrlFadeTransparency, VN_FCV_FADE_TRANSPARENCY, "fdtransp");
// Stands for three attributes, of which the line names the first. Green and blue are found by
// counting on from it.
COLOUR(RenCtrlFadeColor, VN_FCV_FADE_COLOUR_RED, "fdred", "fdgreen", "fdblue");
BOOLEAN(RenCtrlFogActive, VN_FCV_FOG_ACTIVE, "fogactiv");
REAL(RenCtrlFogStart, VN_FCV_FOG_START, "fostrt");
REAL(RenCtrlFogStop, VN_FCV_FOG_STOP, "fostop");
REAL(RenCtrlFogDensity, VN_FCV_FOG_DENSITY, "fodens");
COLOUR(RenCtrlFogColor, VN_FCV_FOG_COLOUR_RED, "fored", "fogreen", "foblue");
REAL(RenCtrlFogBase, VN_FCV_FOG_BASE, "fobase");
REAL(RenCtrlFogThickness, VN_FCV_FOG_THICKNESS, "fothick");
COLOUR(RenCtrlAmbience, VN_FCV_SCENE_AMBIENCE_RED, "ambiencr", "ambiencg", "ambiencb");
BOOLEAN(RenCtrlSubRegionPreviewDrawFlag, VN_FCV_PREVIEW_REGION_DRAW, "prvdwsub");
BOOLEAN(RenCtrlSubRegionPreviewFlag, VN_FCV_PREVIEW_REGION, "prvsbfrm");
BOOLEAN(RenCtrlTexture2DFlag, VN_FCV_RENDER_TEXTURES2D, "do2dtxt");
BOOLEAN(RenCtrlTexture3DFlag, VN_FCV_RENDER_TEXTURES3D, "do3dtxt");
BOOLEAN(RenCtrlReflectionFlag, VN_FCV_RENDER_REFLECTIONS, "doreflct");
BOOLEAN(RenCtrlRefractionFlag, VN_FCV_RENDER_REFRACTIONS, "dorefrct");
BOOLEAN(RenCtrlShadowFlag, VN_FCV_RENDER_SHADOWS, "doshadow");
INTEGER(RenCtrlAntiAliasType, VN_FCV_ANTI_ALIAS_MODE, "antalias");
INTEGER(RenCtrlAntiAliasBartlettFilter, VN_FCV_FILTER_SAMPLING, "sampling");
INTEGER(RenCtrlSuperSamplingMaxFilter, VN_FCV_SUPERSAMPLE_LEVEL, "maxlevel");
REAL(RenCtrlSuperSamplingThreshold, VN_FCV_SUPERSAMPLE_LIMIT, "divthres");
BOOLEAN(RenCtrlFieldRenderFlag, VN_FCV_RENDER_FIELDS, "onfields");
INTEGER(RenCtrlFieldRenderDominantField, VN_FCV_DOMINANT_FIELD, "firstfld");
BOOLEAN(RenCtrlDitherFlag, VN_FCV_DITHER_ACTIVE, "dither");
BOOLEAN(RenCtrlDitherNoiseFlag, VN_FCV_DITHER_NOISE, "noise");
REAL(RenCtrlDitherNoiseAmount, VN_FCV_DITHER_AMOUNT, "noiseamt");
BOOLEAN(RenCtrlMotionBlurFlag, VN_FCV_MOTION_BLUR, "motnblur");
REAL(RenCtrlMotionBlurShutterSpeed, VN_FCV_BLUR_SHUTTER, "rwshtspd");
REAL(RenCtrlMotionBlurMinMovement, VN_FCV_BLUR_MOVEMENT, "rwminmov");
BOOLEAN(RenCtrlSubRegionRenderFlag, VN_FCV_RENDER_REGION, "rndsbfrm");
BOOLEAN(RenCtrlSubRegionRenderDrawFlag, VN_FCV_RENDER_REGION_DRAW, "rnddwsub");
INTEGER(RenCtrlXRes, VN_FCV_RENDER_X_RES, "xres");
INTEGER(RenCtrlYRes, VN_FCV_RENDER_Y_RES, "yres");
BOOLEAN(RenCtrlYResAutoFlag, VN_FCV_AUTO_Y_RES, "resautoy");
REAL(RenCtrlPixelRatio, VN_FCV_PIXEL_RATIO, "ratio");
INTEGER(RenCtrlRayTraceDepth, VN_FCV_RAY_DEPTH, "rtdepth");
INTEGER(RenCtrlTrianglesPerLeaf, VN_FCV_LEAF_TRIANGLES, "tpleaf");
INTEGER(RenCtrlMaxTreeDepth, VN_FCV_TREE_DEPTH, "maxtd");
BOOLEAN(RenCtrlBackfaceCullingFlag, VN_FCV_BACKFACE_CULLING, "dobkcull");
BOOLEAN(RenCtrlTagChannelsFlag, VN_FCV_TAG_CHANNELS, "dotabs");
BOOLEAN(RenCtrlZChannelsFlag, VN_FCV_DEPTH_CHANNELS, "zinfo");
BOOLEAN(RenCtrlFinishFrameFlag, VN_FCV_FINISH_FRAME, "finframe");
BOOLEAN(RenCtrlTimeStatsFlag, VN_FCV_TIME_STATISTICS, "timestat");
BOOLEAN(RenCtrlTreeStatsFlag, VN_FCV_TREE_STATISTICS, "treestat");
BOOLEAN(RenCtrlMemoryStatsFlag, VN_FCV_MEMORY_STATISTICS, "memstat");
// The frames to render are attributes of their own, apart from the PlayCtrl frames above. Setting
// one range here does not write the other.
INTEGER(RenCtrlCurrentFrame, VN_FCV_RENDER_CURRENT_FRAME, "rcurfrm");
INTEGER(RenCtrlStartFrame, VN_FCV_RENDER_START_FRAME, "rstrtfrm");
INTEGER(RenCtrlEndFrame, VN_FCV_RENDER_END_FRAME, "rendfrm");
INTEGER(RenCtrlFrameIncrement, VN_FCV_RENDER_FRAME_STEP, "rfrminc");
REAL(RenCtrlBottomSFO, VN_FCV_REGION_BOTTOM, "botsfo");
REAL(RenCtrlLeftSFO, VN_FCV_REGION_LEFT, "lftsfo");
REAL(RenCtrlRightSFO, VN_FCV_REGION_RIGHT, "rgtsfo");
REAL(RenCtrlTopSFO, VN_FCV_REGION_TOP, "topsfo");
BOOLEAN(RenCtrlJump, VN_FCV_RENDER_JUMP, "jump");
// An INTEGER, unlike the two flags for output to file of the ray tracer below, so the client's
// number is not passed as a boolean.
INTEGER(RenCtrlOutToFile, VN_FCV_RENDER_TO_FILE, "outtofil");
TEXT(RenCtrlRlePrefix, VN_FCV_RENDER_FILE_PREFIX, "rleprefx");
TEXT(RenCtrlPreScript, VN_FCV_RENDER_PRE_SCRIPT, "prescrpt");
TEXT(RenCtrlPostScript, VN_FCV_RENDER_POST_SCRIPT, "pstscrpt");

// --- settings of the external ray tracer
INTEGER(RenCtrlMRAccelerationMethod, VN_FCV_TRACER_ACCELERATION, "mrameth");
BOOLEAN(RenCtrlMRAntiAliasFlag, VN_FCV_TRACER_ANTI_ALIAS, "mrantali");
BOOLEAN(RenCtrlMRSuperSamplingFlag, VN_FCV_TRACER_ADAPTIVE, "mradapt");
// This threshold has one value for each component and takes three floats, whereas
// RenCtrlSuperSamplingThreshold above is a single number.
COLOUR(RenCtrlMRSuperSamplingThreshold, VN_FCV_TRACER_CONTRAST_RED, "mrcontrr", "mrcontrg", "mrcontrb");
INTEGER(RenCtrlMRAntiAliasFilterType, VN_FCV_TRACER_FILTER_TYPE, "mrfiltt");
REAL(RenCtrlMRAntiAliasFilterWidth, VN_FCV_TRACER_FILTER_WIDTH, "mrfiltw");
REAL(RenCtrlMRAntiAliasFilterHeight, VN_FCV_TRACER_FILTER_HEIGHT, "mrfilth");
INTEGER(RenCtrlMRAntiAliasMinSamples, VN_FCV_TRACER_MIN_SAMPLES, "mrminsmp");
INTEGER(RenCtrlMRAntiAliasMaxSamples, VN_FCV_TRACER_MAX_SAMPLES, "mrmaxsmp");
INTEGER(RenCtrlMRBspTreeDepth, VN_FCV_TRACER_BSP_DEPTH, "mrbspdep");
INTEGER(RenCtrlMRBspTreeSize, VN_FCV_TRACER_BSP_SIZE, "mrbspsiz");
BOOLEAN(RenCtrlMRContourRenderFlag, VN_FCV_TRACER_CONTOURS, "mrcont");
REAL(RenCtrlMRContourDepth, VN_FCV_TRACER_CONTOUR_DEPTH, "mrcontdp");
REAL(RenCtrlMRContourLineWidth, VN_FCV_TRACER_CONTOUR_WIDTH, "mrlinwid");
BOOLEAN(RenCtrlMRDesaturateFlag, VN_FCV_TRACER_DESATURATE, "mrdesat");
INTEGER(RenCtrlMRFaceType, VN_FCV_TRACER_FACE_TYPE, "mrface");
REAL(RenCtrlMRGamma, VN_FCV_TRACER_GAMMA, "mrgamma");
BOOLEAN(RenCtrlMRMotionBlurFlag, VN_FCV_TRACER_MOTION_BLUR, "mrmotblr");
REAL(RenCtrlMRMotionBlurShutterSpeed, VN_FCV_TRACER_SHUTTER, "mrshtspd");
BOOLEAN(RenCtrlMRNormalsFlag, VN_FCV_TRACER_NORMALS, "mrnormal");
BOOLEAN(RenCtrlMROutputToFileFlag, VN_FCV_TRACER_TO_FILE, "mroutfil");
BOOLEAN(RenCtrlMROutputToFilePerFrameFlag, VN_FCV_TRACER_FILE_PER_FRAME, "mroutfrm");
INTEGER(RenCtrlMRRayClassificationMaxMemory, VN_FCV_TRACER_RAY_MEMORY, "mrmlimrc");
INTEGER(RenCtrlMRRayClassificationVisible, VN_FCV_TRACER_RAY_VISIBLE, "mrprimrc");
INTEGER(RenCtrlMRRayClassificationShadow, VN_FCV_TRACER_RAY_SHADOW, "mrsecrc");
BOOLEAN(RenCtrlMRShadowFlag, VN_FCV_TRACER_SHADOWS, "mrshadow");
INTEGER(RenCtrlMROutputFileType, VN_FCV_TRACER_FILE_TYPE, "mrsubtop");
BOOLEAN(RenCtrlMRTraceFlag, VN_FCV_TRACER_RAY_TRACING, "mrtrace");
INTEGER(RenCtrlMRTraceDepthReflected, VN_FCV_TRACER_REFLECT_DEPTH, "mrtrcdpr");
INTEGER(RenCtrlMRTraceDepthRefracted, VN_FCV_TRACER_REFRACT_DEPTH, "mrtrcdpt");
INTEGER(RenCtrlMRShadeDepth, VN_FCV_TRACER_SHADE_DEPTH, "mrshddep");
BOOLEAN(RenCtrlMRVerbose, VN_FCV_TRACER_VERBOSE, "mrverbos");
BOOLEAN(RenCtrlMRZPicFlag, VN_FCV_TRACER_DEPTH_PICTURE, "mrzpic");
// This count and the next can be read but not set through these functions.
READ_ONLY(RenCtrlMRNbLensShd, VN_FCV_TRACER_LENS_SHADERS, "mrnlnshd");
READ_ONLY(RenCtrlMRNbOutShd, VN_FCV_TRACER_OUTPUT_SHADERS, "mrnotshd");
TEXT(RenCtrlMRLinkString, VN_FCV_TRACER_LINK_LINES, "mrlnkstr");
TEXT(RenCtrlMROutName, VN_FCV_TRACER_OUTPUT_NAME, "mroutnam");

// --- frames and seconds

// In a scene without a frame rate, frames are seconds.
static int getFrameRate(const QLN_Scene *scene, float *rate)
{
    // Uses the getter that REAL defined above. Both callers have tested the scene already, so a
    // null scene is reported under their names and not under that of the getter.
    const int status = QLN_sceneGetPlayCtrlFrameRate(scene, rate);
    // Written as "not greater than 0" so that it catches NaN as well as zero and negative rates.
    // The status comes first because the rate is unwritten after a failure. Callers can rely on a
    // positive rate, which frame2Seconds divides by.
    if (status == 0 && !(*rate > 0))
        *rate = 1;

    return status;
}

int QLN_seconds2Frame(const QLN_Scene *scene, float seconds, int *frame)
{
    // The messages are written out here because report() would put "QLN_scene" before the name.
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_seconds2Frame():scn:");
    if (!frame)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_seconds2Frame():frame:");

    float rate;
    if (const int status = getFrameRate(scene, &rate))
        return status;

    // The cast to int cuts towards zero, so half a frame is added on the side of the sign first.
    // The sign of the seconds serves for the product too, since the rate is positive. For 0
    // seconds the sum is -0.5, which is cut to 0.
    const float frames = seconds * rate;
    *frame = int(frames + (seconds > 0 ? 0.5 : -0.5));

    return 0;
}

// The way back, without rounding: frame 12 at 24 frames per second is 0.5 seconds. Frame 0 is
// second 0, whatever start frame the scene has.
int QLN_frame2Seconds(const QLN_Scene *scene, int frame, float *seconds)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_frame2Seconds():scn:");
    if (!seconds)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_frame2Seconds():time:");

    // Has no value until getFrameRate() returns 0, hence the return on any other status before the
    // division.
    float rate;
    if (const int status = getFrameRate(scene, &rate))
        return status;

    *seconds = float(frame) / rate;

    return 0;
}
