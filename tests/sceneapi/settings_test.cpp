/*
 * Calls the setters and getters of the render and playback settings and compares them with the
 * globals in which the core keeps the values. Much of this is done by tables: a row ties a setter
 * and a getter to a field, and a loop sets a value, looks at the field and reads the value back. A
 * setter and a getter that agree with each other but use the wrong field are found that way. The
 * calls mostly address the own scene, because its settings are in the globals while it is current.
 * The last tests cover ranges, rounding and the reports of bad arguments.
 */
#include "sceneapi/settings.h"

#include <string.h>

#include "core/anim/fcurve_types.h"
#include "core/database/playctrl.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "sceneapi/element.h"
#include "sceneapi/types.h"
#include "tests/sceneapi/scenes.h"

namespace
{

// The own scene is kept from test to test, so the settings on which others depend are brought to a
// known state each time.
class Settings : public Scenes
{
  protected:
    void SetUp() override
    {
        // This has to come first, since it fills in the handle `own` that the next lines use.
        Scenes::SetUp();
        // The stored playback settings are initialised first and then put in force, so the globals
        // start from defaults, such as the end frame 100.
        qln_playCtrlInit(qln_sceneGetPlayCtrl(&own));
        qln_playCtrlSetCurrent(&own);
        // The antialiasing modes that are allowed depend on the render type, and an automatic
        // height could overrule one that a test sets. Both are therefore fixed here.
        VN_defaultControl.output = VN_RENDER_BUILT_IN;
        VN_defaultControl.resautoy = 0;
    }
};

// A setting, and how the core stores it
template <class Type>
struct Setting {
    // Printed when a check fails, because all rows share the same lines of code.
    const char *name;
    int (*set)(const QLN_Scene *scene, Type value);
    int (*get)(const QLN_Scene *scene, Type *value);
    // Reads the field anew at each call and converts it to Type, so fields of other number types
    // fit into the same table.
    Type (*kept)();
};

// Takes each setting through all the values in turn. The table's length is deduced from the array,
// so a new row needs no other change. The scene must be the current one, because `kept` reads the
// globals.
template <class Type, int COUNT>
void expectKept(const QLN_Scene &scene, const Setting<Type> (&settings)[COUNT],
                std::initializer_list<Type> values)
{
    for (const Setting<Type> &setting : settings)
        for (const Type value : values) {
            // The tables hold no negative values, so a getter that leaves this untouched can't
            // pass.
            Type back = -1;
            EXPECT_EQ(0, setting.set(&scene, value)) << setting.name;
            // The field is checked before the getter is called, so a failure shows which of the
            // two functions is wrong.
            EXPECT_EQ(value, setting.kept()) << setting.name;
            EXPECT_EQ(0, setting.get(&scene, &back)) << setting.name;
            EXPECT_EQ(value, back) << setting.name;
        }
}

// Makes a table row from the common part of the function names and the field. ROW(RenCtrlXRes,
// xres) gives the text "RenCtrlXRes", QLN_sceneSetRenCtrlXRes, QLN_sceneGetRenCtrlXRes and a
// function that returns VN_defaultControl.xres. The function that uses it must define Type first.
// The lambda captures nothing, as otherwise it couldn't become a plain function pointer.
#define ROW(name, field)                                                                                     \
    {                                                                                                        \
#name, QLN_sceneSet##name, QLN_sceneGet##name, [] { return Type(VN_defaultControl.field); }          \
    }

TEST_F(Settings, SwitchesReachTheirFields)
{
    using Type = int;
    const Setting<int> settings[] = {
        ROW(RenCtrlFadeActive, fade.fadactiv),
        ROW(RenCtrlFogActive, fog.fogactiv),
        ROW(RenCtrlSubRegionPreviewDrawFlag, prvdwsub),
        ROW(RenCtrlSubRegionPreviewFlag, prvsbfrm),
        ROW(RenCtrlTexture2DFlag, do2dtxt),
        ROW(RenCtrlTexture3DFlag, do3dtxt),
        ROW(RenCtrlReflectionFlag, doreflct),
        ROW(RenCtrlRefractionFlag, dorefrct),
        ROW(RenCtrlShadowFlag, doshadow),
        ROW(RenCtrlFieldRenderFlag, onfields),
        ROW(RenCtrlDitherFlag, dither),
        ROW(RenCtrlDitherNoiseFlag, noise),
        ROW(RenCtrlMotionBlurFlag, motnblur),
        ROW(RenCtrlSubRegionRenderFlag, rndsbfrm),
        ROW(RenCtrlSubRegionRenderDrawFlag, rnddwsub),
        ROW(RenCtrlYResAutoFlag, resautoy),
        ROW(RenCtrlBackfaceCullingFlag, dobkcull),
        ROW(RenCtrlTagChannelsFlag, dotabs),
        ROW(RenCtrlZChannelsFlag, zinfo),
        ROW(RenCtrlFinishFrameFlag, finframe),
        ROW(RenCtrlTimeStatsFlag, timestat),
        ROW(RenCtrlTreeStatsFlag, treestat),
        ROW(RenCtrlMemoryStatsFlag, memstat),
        ROW(RenCtrlJump, jump),
        ROW(RenCtrlMRAntiAliasFlag, tracer.mrantali),
        ROW(RenCtrlMRSuperSamplingFlag, tracer.mradapt),
        ROW(RenCtrlMRContourRenderFlag, tracer.mrcont),
        ROW(RenCtrlMRDesaturateFlag, tracer.mrdesat),
        ROW(RenCtrlMRMotionBlurFlag, tracer.mrmotblr),
        ROW(RenCtrlMRNormalsFlag, tracer.mrnormal),
        ROW(RenCtrlMROutputToFileFlag, tracer.mroutfil),
        ROW(RenCtrlMROutputToFilePerFrameFlag, tracer.mroutfrm),
        ROW(RenCtrlMRShadowFlag, tracer.mrshadow),
        ROW(RenCtrlMRTraceFlag, tracer.mrtrace),
        ROW(RenCtrlMRVerbose, tracer.mrverbos),
        ROW(RenCtrlMRZPicFlag, tracer.mrzpic),
        ROW(RenCtrlFieldRenderDominantField, firstfld),
    };
    // With two values, a setter that does nothing, or writes another field, fails whatever the
    // field held before: it can't equal both 1 and 0.
    expectKept(own, settings, {1, 0});
}

TEST_F(Settings, NumbersReachTheirFields)
{
    using Type = int;
    const Setting<int> settings[] = {
        ROW(RenCtrlAntiAliasBartlettFilter, sampling),
        ROW(RenCtrlSuperSamplingMaxFilter, maxlevel),
        ROW(RenCtrlXRes, xres),
        ROW(RenCtrlYRes, yres),
        ROW(RenCtrlRayTraceDepth, rtdepth),
        ROW(RenCtrlTrianglesPerLeaf, tpleaf),
        ROW(RenCtrlMaxTreeDepth, maxtd),
        ROW(RenCtrlCurrentFrame, rcurfrm),
        ROW(RenCtrlStartFrame, rstrtfrm),
        ROW(RenCtrlEndFrame, rendfrm),
        ROW(RenCtrlFrameIncrement, rfrminc),
        ROW(RenCtrlOutToFile, outtofil),
        ROW(RenCtrlMRAccelerationMethod, tracer.mrameth),
        ROW(RenCtrlMRAntiAliasFilterType, tracer.mrfiltt),
        ROW(RenCtrlMRAntiAliasMinSamples, tracer.mrminsmp),
        ROW(RenCtrlMRAntiAliasMaxSamples, tracer.mrmaxsmp),
        ROW(RenCtrlMRBspTreeDepth, tracer.mrbspdep),
        ROW(RenCtrlMRBspTreeSize, tracer.mrbspsiz),
        ROW(RenCtrlMRFaceType, tracer.mrface),
        ROW(RenCtrlMRRayClassificationMaxMemory, tracer.mrmlimrc),
        ROW(RenCtrlMRRayClassificationVisible, tracer.mrprimrc),
        ROW(RenCtrlMRRayClassificationShadow, tracer.mrsecrc),
        ROW(RenCtrlMROutputFileType, tracer.mrsubtop),
        ROW(RenCtrlMRTraceDepthReflected, tracer.mrtrcdpr),
        ROW(RenCtrlMRTraceDepthRefracted, tracer.mrtrcdpt),
        ROW(RenCtrlMRShadeDepth, tracer.mrshddep),
    };
    // The 4 is above 1, so a setter that treats its number as a mere switch is noticed.
    expectKept(own, settings, {4});
}

TEST_F(Settings, MeasuresReachTheirFields)
{
    using Type = float;
    const Setting<float> settings[] = {
        ROW(RenCtrlFadeStart, fade.fdstrt),
        ROW(RenCtrlFadeStop, fade.fdstop),
        ROW(RenCtrlFadeTransparency, fade.fdtransp),
        ROW(RenCtrlFogStart, fog.fostrt),
        ROW(RenCtrlFogStop, fog.fostop),
        ROW(RenCtrlFogDensity, fog.fodens),
        ROW(RenCtrlFogBase, fog.fobase),
        ROW(RenCtrlFogThickness, fog.fothick),
        ROW(RenCtrlSuperSamplingThreshold, divthres),
        ROW(RenCtrlDitherNoiseAmount, noiseamt),
        ROW(RenCtrlMotionBlurShutterSpeed, rwshtspd),
        ROW(RenCtrlMotionBlurMinMovement, rwminmov),
        ROW(RenCtrlPixelRatio, ratio),
        ROW(RenCtrlBottomSFO, botsfo),
        ROW(RenCtrlLeftSFO, lftsfo),
        ROW(RenCtrlRightSFO, rgtsfo),
        ROW(RenCtrlTopSFO, topsfo),
        ROW(RenCtrlMRAntiAliasFilterWidth, tracer.mrfiltw),
        ROW(RenCtrlMRAntiAliasFilterHeight, tracer.mrfilth),
        ROW(RenCtrlMRContourDepth, tracer.mrcontdp),
        ROW(RenCtrlMRContourLineWidth, tracer.mrlinwid),
        ROW(RenCtrlMRGamma, tracer.mrgamma),
        ROW(RenCtrlMRMotionBlurShutterSpeed, tracer.mrshtspd),
    };
    // The fraction shows whether a value passes through an integer on its way, which would make it
    // 2. As 2.5 is exact in binary, it can be compared for equality.
    expectKept(own, settings, {2.5f});
}

TEST_F(Settings, MarginsLeaveASubregion)
{
    // The size is written straight to the fields, so the subregion has to be worked out by the
    // margin setters that follow.
    VN_defaultControl.xres = 200;
    VN_defaultControl.yres = 100;
    QLN_sceneSetRenCtrlLeftSFO(&own, 0.1f);
    QLN_sceneSetRenCtrlRightSFO(&own, 0.2f);
    QLN_sceneSetRenCtrlTopSFO(&own, 0.15f);
    QLN_sceneSetRenCtrlBottomSFO(&own, 0.25f);
    // Margins are fractions of the picture. Left and right take 0.1 and 0.2 of 200, which leaves
    // 140; top and bottom take 0.15 and 0.25 of 100, which leaves 60. The fractions aren't exact
    // in binary, so a product just below 140 mustn't be cut to 139.
    EXPECT_EQ(140, VN_defaultControl.sfoxres);
    EXPECT_EQ(60, VN_defaultControl.sfoyres);
}

TEST_F(Settings, ColoursReachTheirFields)
{
    // The pointers lead into the global settings, so they show the values of whichever scene is
    // current. The last row is a threshold for each channel and not a colour, but its functions
    // have the same form.
    const struct {
        int (*set)(const QLN_Scene *scene, float red, float green, float blue);
        int (*get)(const QLN_Scene *scene, float *red, float *green, float *blue);
        const float *red, *green, *blue;
    } colours[] = {
        {QLN_sceneSetRenCtrlFadeColor, QLN_sceneGetRenCtrlFadeColor, &VN_defaultControl.fade.fdred,
         &VN_defaultControl.fade.fdgreen, &VN_defaultControl.fade.fdblue},
        {QLN_sceneSetRenCtrlFogColor, QLN_sceneGetRenCtrlFogColor, &VN_defaultControl.fog.fored,
         &VN_defaultControl.fog.fogreen, &VN_defaultControl.fog.foblue},
        {QLN_sceneSetRenCtrlAmbience, QLN_sceneGetRenCtrlAmbience, &VN_defaultControl.ambiencr,
         &VN_defaultControl.ambiencg, &VN_defaultControl.ambiencb},
        {QLN_sceneSetRenCtrlMRSuperSamplingThreshold, QLN_sceneGetRenCtrlMRSuperSamplingThreshold,
         &VN_defaultControl.tracer.mrcontrr, &VN_defaultControl.tracer.mrcontrg,
         &VN_defaultControl.tracer.mrcontrb},
    };
    for (const auto &colour : colours) {
        float red = 0, green = 0, blue = 0;
        // Three different values reveal channels that are exchanged, and all three are exact in
        // binary.
        EXPECT_EQ(0, colour.set(&own, 0.25f, 0.5f, 0.75f));
        EXPECT_EQ(0.25f, *colour.red);
        EXPECT_EQ(0.5f, *colour.green);
        EXPECT_EQ(0.75f, *colour.blue);
        EXPECT_EQ(0, colour.get(&own, &red, &green, &blue));
        EXPECT_EQ(0.25f, red);
        EXPECT_EQ(0.5f, green);
        EXPECT_EQ(0.75f, blue);
    }
}

TEST_F(Settings, TextsReachTheirFields)
{
    // `field` points to the text pointer and not to the text, because setting a text can replace
    // the pointer.
    const struct {
        int (*set)(const QLN_Scene *scene, const char *text);
        int (*get)(const QLN_Scene *scene, int size, char *text);
        int (*getLength)(const QLN_Scene *scene, int *length);
        char **field;
    } texts[] = {
        {QLN_sceneSetRenCtrlMRLinkString, QLN_sceneGetRenCtrlMRLinkString,
         QLN_sceneGetRenCtrlMRLinkStringLength, &VN_defaultControl.tracer.mrlnkstr},
        {QLN_sceneSetRenCtrlMROutName, QLN_sceneGetRenCtrlMROutName, QLN_sceneGetRenCtrlMROutNameLength,
         &VN_defaultControl.tracer.mroutnam},
        {QLN_sceneSetRenCtrlRlePrefix, QLN_sceneGetRenCtrlRlePrefix, QLN_sceneGetRenCtrlRlePrefixLength,
         &VN_defaultControl.rleprefx},
        {QLN_sceneSetRenCtrlPreScript, QLN_sceneGetRenCtrlPreScript, QLN_sceneGetRenCtrlPreScriptLength,
         &VN_defaultControl.prescrpt},
        {QLN_sceneSetRenCtrlPostScript, QLN_sceneGetRenCtrlPostScript, QLN_sceneGetRenCtrlPostScriptLength,
         &VN_defaultControl.pstscrpt},
    };
    for (const auto &text : texts) {
        int length = 0;
        char buffer[8] = "before";
        EXPECT_EQ(0, text.set(&own, "/a/b"));
        EXPECT_STREQ("/a/b", *text.field);
        EXPECT_EQ(0, text.getLength(&own, &length));
        // The length leaves out the final zero, so a caller must provide one byte more than this.
        EXPECT_EQ(4, length);

        // "/a/b" needs 5 bytes with its final zero. A size of 4 is the largest that must be
        // refused; 0 and -1 must not be taken for large sizes.
        for (int size : {4, 0, -1})
            EXPECT_EQ(VN_ERR_ERROR, text.get(&own, size, buffer));
        // A refused call leaves the buffer as it was and writes no shortened text.
        EXPECT_STREQ("before", buffer);
        EXPECT_EQ(0, text.get(&own, 5, buffer));
        EXPECT_STREQ("/a/b", buffer);

        // Null is a valid way to clear a text. It then reads as an empty one of length 0, for
        // which a buffer of one byte is enough.
        EXPECT_EQ(0, text.set(&own, nullptr));
        EXPECT_EQ(0, text.getLength(&own, &length));
        EXPECT_EQ(0, length);
        EXPECT_EQ(0, text.get(&own, 1, buffer));
        EXPECT_STREQ("", buffer);
    }
    // Every row adds three such errors. Comparing the start is enough to see that the message
    // names the getter that was called.
    EXPECT_TRUE(said().starts_with("4 QLN_sceneGetRenCtrlMRLinkString(): Output buffer size is too small|"))
        << said();
}

TEST_F(Settings, OfAnotherSceneStayWithIt)
{
    int width = 0;
    // The own width differs from the 123 set below, so a value that lands in the wrong scene
    // shows.
    VN_defaultControl.xres = 720;
    // The fixture turned the automatic height off for the own scene only.
    qln_sceneGetRenCtrl(&other)->resautoy = 0;
    EXPECT_EQ(0, QLN_sceneSetRenCtrlXRes(&other, 123));
    EXPECT_EQ(0, QLN_sceneSetRenCtrlRlePrefix(&other, "others"));
    // The setters may enter the other scene to do their work, but they must come back.
    EXPECT_TRUE(isCurrent(own));
    EXPECT_EQ(720, VN_defaultControl.xres);
    EXPECT_EQ(123, qln_sceneGetRenCtrl(&other)->xres);
    EXPECT_STREQ("others", qln_sceneGetRenCtrl(&other)->rleprefx);
    // The same width is checked in the stored settings and through the getter, which must also
    // reach a scene that isn't current.
    EXPECT_EQ(0, QLN_sceneGetRenCtrlXRes(&other, &width));
    EXPECT_EQ(123, width);
}

// The scene API has a mode for "off", which the core stores as the fixed filter with one sample. Hardware renders have
// a mode of their own.
TEST_F(Settings, AntialiasingFitsTheRenderType)
{
    // Set to a value other than the expected mode, so that the getter has to write it.
    int type = 5;
    EXPECT_EQ(0, QLN_sceneSetRenCtrlAntiAliasType(&own, QLN_ANTIALIAS_OFF));
    EXPECT_EQ(0, QLN_sceneGetRenCtrlAntiAliasType(&own, &type));
    EXPECT_EQ(QLN_ANTIALIAS_OFF, type);

    EXPECT_EQ(0, QLN_sceneSetRenCtrlRenderType(&own, VN_RENDER_DEPTH_CUE));
    // While the render type is a hardware one, a mode of the software renderers is refused.
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSetRenCtrlAntiAliasType(&own, QLN_ANTIALIAS_BARTLETT));
    // The mode that was set before isn't reported any more: the answer follows from the render
    // type.
    EXPECT_EQ(0, QLN_sceneGetRenCtrlAntiAliasType(&own, &type));
    EXPECT_EQ(QLN_ANTIALIAS_HARDWARE, type);
    // The message names the general function for attributes, through which this setter works. It
    // is the only one, so the accepted calls reported nothing.
    EXPECT_EQ("4 QLN_sceneSetAttribute(): Cannot set requested value|", said());
}

TEST_F(Settings, OfThePlaybackReachTheirGlobals)
{
    // `kept` is a reference to the global, so it shows the value at the time of the check and not
    // that at the time the table was made.
    const struct {
        int (*set)(const QLN_Scene *, int);
        int (*get)(const QLN_Scene *, int *);
        const int32_t &kept;
        int value;
    } frames[] = {
        {QLN_sceneSetPlayCtrlCurrentFrame, QLN_sceneGetPlayCtrlCurrentFrame, VN_frameCurrent, 40},
        {QLN_sceneSetPlayCtrlStartFrame, QLN_sceneGetPlayCtrlStartFrame, VN_frameStart, 3},
        {QLN_sceneSetPlayCtrlEndFrame, QLN_sceneGetPlayCtrlEndFrame, VN_frameEnd, 70},
        {QLN_sceneSetPlayCtrlFrameStep, QLN_sceneGetPlayCtrlFrameStep, VN_frameStep, 5},
        {QLN_sceneSetPlayCtrlFramePause, QLN_sceneGetPlayCtrlFramePause, VN_framePause, 6},
    };
    // All values are set before the first is read, so a setter that disturbs another's global is
    // found; the five values differ for that reason. The order of the rows matters as well: the
    // current frame becomes 40 before the range is narrowed to 3 and 70, which both leave it
    // inside.
    for (const auto &frame : frames)
        EXPECT_EQ(0, frame.set(&own, frame.value)) << frame.value << said();
    for (const auto &frame : frames) {
        int value = -1;
        EXPECT_EQ(0, frame.get(&own, &value)) << frame.value;
        EXPECT_EQ(frame.value, value);
        EXPECT_EQ(frame.value, frame.kept);
    }
    // The rate is the one playback setting here that isn't an integer, so it doesn't fit the
    // table.
    float rate = 0;
    EXPECT_EQ(0, QLN_sceneSetPlayCtrlFrameRate(&own, 12.5f));
    EXPECT_EQ(0, QLN_sceneGetPlayCtrlFrameRate(&own, &rate));
    EXPECT_EQ(12.5f, rate);
    EXPECT_EQ(12.5f, VN_frameRate);
}

TEST_F(Settings, TheCurrentFrameStaysInItsRange)
{
    int frame = 0;
    // This frame is the upper limit for the start frames tried next: 20 is accepted, while 51
    // would leave the current frame before the start.
    EXPECT_EQ(0, QLN_sceneSetPlayCtrlCurrentFrame(&own, 50));
    EXPECT_EQ(0, QLN_sceneSetPlayCtrlStartFrame(&own, 20));
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSetPlayCtrlStartFrame(&own, 51));
    // The refused start frame must not have been stored.
    EXPECT_EQ(20, VN_frameStart);

    // The range is now 20 to 100. A frame outside it is moved to the nearer end and still counts
    // as success, unlike a start frame that is too late.
    const struct {
        int wanted, got;
    } frames[] = {{3, 20}, {500, 100}, {33, 33}};
    for (const auto &c : frames) {
        EXPECT_EQ(0, QLN_sceneSetPlayCtrlCurrentFrame(&own, c.wanted));
        EXPECT_EQ(0, QLN_sceneGetPlayCtrlCurrentFrame(&own, &frame));
        EXPECT_EQ(c.got, frame);
    }

    // This attribute takes integers. The 40 would be within the range, so its type is the only
    // reason for the refusal, and the 33 from the last row stays.
    QLN_AttributeValue real = {QLN_TYPE_FLOAT, {}};
    real.value.f = 40;
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneSetAttribute(&own, VN_FCV_PLAY_CURRENT_FRAME, &real));
    EXPECT_EQ(33, VN_frameCurrent);
}

TEST_F(Settings, SecondsAreRoundedToFrames)
{
    // Halves are rounded away from zero: 0.5 s at 25 frames a second are 12.5 frames and give 13,
    // and -0.5 s give -13. Without a rate, seconds count as frames, so 7 stays 7 and nothing is
    // divided or multiplied by 0.
    const struct {
        float seconds, rate;
        int frame;
    } times[] = {{0.5f, 25, 13}, {-0.5f, 25, -13}, {1.5f, 30, 45}, {0, 30, 0}, {7, 0, 7}};
    for (const auto &time : times) {
        // The 99 is no expected result, so even the row that gives 0 proves that the function
        // wrote its answer.
        int frame = 99;
        VN_frameRate = time.rate;
        EXPECT_EQ(0, QLN_seconds2Frame(&own, time.seconds, &frame));
        EXPECT_EQ(time.frame, frame);
    }

    float seconds = 0;
    // The rate is still the 0 of the last row, so the 45 frames come back as 45 seconds.
    EXPECT_EQ(0, QLN_frame2Seconds(&own, 45, &seconds)) << "without a rate";
    EXPECT_EQ(45, seconds);
    VN_frameRate = 30;
    EXPECT_EQ(0, QLN_frame2Seconds(&own, 45, &seconds));
    // The way back divides by the rate: 45 / 30 = 1.5.
    EXPECT_EQ(1.5f, seconds);
}

TEST_F(Settings, SayWhatIsMissing)
{
    // Start values for a call that gets only two of its three pointers.
    float red = 5, green = 5;
    int width;
    QLN_AttributeValue value = {};
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneGetRenCtrlXRes(nullptr, &width));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneGetRenCtrlXRes(&own, nullptr));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneSetRenCtrlXRes(nullptr, 5));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneGetRenCtrlFogColor(&own, &red, &green, nullptr));
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_sceneGetRenCtrlRlePrefixLength(&own, nullptr));
    // The id is a valid constant, but not one of a scene's attributes.
    EXPECT_EQ(VN_ERR_ERROR, QLN_sceneGetAttribute(&own, VN_FCV_CUSTOM_VALUE, &value));
    // The reports come in the order of the calls and name both the function and the argument at
    // fault. The call for the length is reported under the name of the getter for the text itself.
    EXPECT_EQ("16 QLN_sceneGetRenCtrlXRes(): scene: Null or Invalid argument|"
              "16 QLN_sceneGetRenCtrlXRes(): xres: Null or Invalid argument|"
              "16 QLN_sceneSetRenCtrlXRes(): scene: Null or Invalid argument|"
              "16 QLN_sceneGetRenCtrlFogColor(): foblue: Null or Invalid argument|"
              "16 QLN_sceneGetRenCtrlRlePrefix(): rleprefxLength: Null or Invalid argument|"
              "4 QLN_sceneGetAttribute(): Invalid track id.|",
              said());
    // The null pointer for blue was noticed before red was written, so a refused call leaves no
    // half of a colour behind.
    EXPECT_EQ(5, red);
}

} // namespace
