// Motion blur and depth of field

#include <algorithm>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/shown_moment.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/render/messages.h"
#include "core/model/instance.h"
#include "core/model/transform.h"
#include "core/render/driver.h"
#include "core/render/sequence.h"
#include "tests/render/sampled_scene.h"

class BlurredFrame : public SampledScene
{
  protected:
    BlurredFrame() { modelsStandAlone = true; }

    // Turns the camera a little to the right. Its name must be removed at the end.
    void panCamera()
    {
        VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        const int index = vn_elementOf(&camera)->index;
        for (const int type : {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_X})
            fill(animate(VN_CHAP_CAMERAS, index, VN_FcurveType(type)),
                 {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 0.1f}});
    }
};

TEST_F(BlurredFrame, BlursWhatMovesWhileTheShutterIsOpen)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *moving = addSquare("moving", red, 0.5f, 0);
    __VN_Model *still =
        addSurface("still", red, {{-1, -3, 0}, {1, -3, 0}, {1, -2, 0}, {-1, -2, 0}}, {{0, 1, 2, 3}});
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const VN_Picture &frame = render();
    const int start = at(frame, 17, 32)[3], middle = at(frame, 32, 32)[3];
    EXPECT_LT(0, middle);
    EXPECT_GT(255, middle);
    EXPECT_LT(0, start);
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 51)) << "others keep the material as it is";
    EXPECT_EQ(0, still->blurred);
    EXPECT_EQ(1, moving->blurred);
}

// Something covered during the whole exposure must not be seen; something covered for half of it shows by half.
TEST_F(BlurredFrame, BlurHidesWhatLiesBehindTheMiddle)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 2, 0);
    addSquare("wall", paint("blue", 0, 0, 1), 10, -1);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 1}});
    VN_defaultControl.motnblur = 1;
    for (const float least : {0.3f, 1.0f, 5.0f}) {
        VN_defaultControl.rwminmov = least;
        const VN_Picture &frame = render();
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 32)) << least;
        // Covered by the square for half of the time
        const int begin = 32 - int(2 * 64 / (20 * tan(M_PI / 8)));
        EXPECT_NEAR(128, at(frame, begin, 32)[2], 40) << least;
    }
}

// A bone moves one end of the skin. The other end rests and must stay opaque, as must the instance of the skin above
// it.
TEST_F(BlurredFrame, BlursSkinsWhereTheirSkeletonMovesThem)
{
    __VN_Model *pelvis = newModel("pelvis"), *bone = newModel("bone", pelvis);
    __VN_Model *skin = addSurface("skin", paint("red", 1, 0, 0),
                                  {{-2.5f, -0.5f, 0},
                                   {-1.5f, -0.5f, 0},
                                   {-1.5f, 0.5f, 0},
                                   {-2.5f, 0.5f, 0},
                                   {-1, -3, 0},
                                   {1, -3, 0},
                                   {1, -2, 0},
                                   {-1, -2, 0}},
                                  {{0, 1, 2, 3}, {4, 5, 6, 7}}, pelvis);
    VN_graflistAddData(list, pelvis, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    skin->envRole = VN_ENV_LOCAL;
    VN_envelopSkelAssign(skin, pelvis, 2, VN_ASSMTHD_NEAREST);
    for (int point = 4; point < 8; ++point)
        VN_envelopVertWeightUpdate(skin, pelvis, bone, point, 0, VN_WEIGHT_SET, nullptr);
    animate(bone, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 4}});
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    instance->trans = {0, 4, 0};
    VN_modelUpdateSonState(skin, instance, VN_MODEL_ALONE);
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, skin);

    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const VN_Picture &frame = render();
    for (const int above : {0, 31}) {
        EXPECT_NEAR(255 / 4, at(frame, 32, 32 - above)[3], 255 / 16) << "there for a quarter of the time";
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 32, 51 - above));
    }
}

// The surface is computed anew for each moment. Where it moves only a little and overlaps itself, it must stay opaque.
TEST_F(BlurredFrame, BlursMetaballsAndStaysSolidWhereTheyOverlap)
{
    __VN_Model *system = newModel("drops");
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    surface->fineStep = 0.1f;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    const struct {
        const char *name;
        float x, y, distance;
    } cases[] = {{"falling", -1.5f, 2, -4}, {"resting", 1.5f, 2, 0}, {"sagging", 1.5f, -2, -0.4f}};
    for (const auto &[name, x, y, distance] : cases) {
        __VN_Model *ball = newModel(name, system);
        VN_modelAddDefinition(ball, VN_MODELTYPE_METABALL, VN_metaballAllocate(ball));
        ball->trans = {x, y, 0};
        VN_modelUpdateSonState(system, ball, VN_MODEL_ALONE);
    }
    VN_graflistAddData(list, system, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *ball = system->son;
    for (const auto &[name, x, y, distance] : cases) {
        animate(ball, VN_FCV_MODEL_TRANSLATION_Y,
                {{0, y}, {1 / VN_frameRate, y}, {2 / VN_frameRate, y + distance}});
        ball = ball->brother;
    }
    VN_materialAssociate(system, paint("red", 1, 0, 0));
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 1;

    const VN_Picture &frame = render();
    EXPECT_NEAR(255 / 4, at(frame, 20, 32)[3], 255 / 10) << "there for a quarter of the time";
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 43, 16));
    EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, 43, 49));
}

// Deformers build a model's geometry anew whenever the scene is evaluated, even if they are switched off.
TEST_F(BlurredFrame, KeepsDeformedModelsWhileOthersAreBlurred)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *moving = addSquare("moving", red, 0.5f, 0);
    __VN_Model *still =
        addSurface("still", red, {{-1, -3, 0}, {1, -3, 0}, {1, -2, 0}, {-1, -2, 0}}, {{0, 1, 2, 3}});
    const VN_LatInterp straight = VN_LATINTERP_LINEAR;
    VN_modelAddILattice(
        still, /*branch=*/0, /*index=*/0,
        VN_latticeInitialize(2, 2, 2, straight, straight, straight, {-1, -3, -1}, {1, -2, 1}));
    VN_edAddLattice(still, /*branch=*/0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    for (const int active : {1, 0}) {
        still->nodeLat[0]->active = int16_t(active);
        EXPECT_EQ(std::vector<int>({255, 0, 0, 255}), at(render(), 32, 51)) << active;
    }
}

TEST_F(BlurredFrame, BlursInstancesThatAreCarried)
{
    __VN_Model *cart = newModel("cart"), *instance = newModel("instance", cart);
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, cart, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, addSquare("master", paint("red", 1, 0, 0), 0.5f, -100000));
    animate(cart, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    animate(cart, VN_FCV_MODEL_TRANSLATION_Z, {{0, 100000}});
    VN_defaultControl.motnblur = 1;
    VN_defaultControl.rwminmov = 2;
    const int middle = at(render(), 32, 32)[3];
    EXPECT_LT(0, middle);
    EXPECT_GT(255, middle);
}

// The square moves by 4 to the right. Each pixel must show it for as long as it was there, without steps, copies or
// patterns, for each value of the least movement.
TEST_F(BlurredFrame, DrawsAMovingEdgeOut)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    for (const int sampling : {1, 2, 3}) {
        VN_defaultControl.sampling = int16_t(sampling);
        for (const float least : {0.0f, 1.0f, 5.0f}) { // 0 can come from a setup file
            VN_defaultControl.rwminmov = least;
            const VN_Picture &frame = render();
            const double pixel = 20 * tan(M_PI / 8) / 64, shift = 0.5 - 0.5 / sampling; // of the filter
            for (int x = 0; x < 64; ++x) {
                const double position = (x + shift - 31.5) * pixel;
                const double from = std::max(position - 0.5, -2.0), to = std::min(position + 0.5, 2.0);
                for (const int y : {32, 33})
                    EXPECT_NEAR(255 * std::max(to - from, 0.0) / 4, at(frame, x, y)[0], 15)
                        << x << " " << y << " " << sampling << " " << least;
            }
        }
    }
}

// A small object crosses most of the picture during the exposure: its streak must have no gaps.
TEST_F(BlurredFrame, DrawsAFastStreakWhole)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.2f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 512;
    const double pixel = 20 * tan(M_PI / 8) / 512;
    for (const int sampling : {1, 2, 3})
        for (const float least : {1.0f, 5.0f}) {
            control.sampling = int16_t(sampling);
            control.rwminmov = least;
            const VN_Picture &frame = render();
            for (int x = int(256 - 2.7 / pixel); x < 256 + 2.7 / pixel; x += 8) {
                int sum = 0;
                for (int i = 0; i < 64; ++i)
                    sum += at(frame, x + i % 8, 252 + i / 8)[3];
                EXPECT_NEAR(255 * 0.4 / 6, sum / 64.0, 6) << x << " " << sampling << " " << least;
            }
        }
}

// Also if the first moments that are sampled meet only a few distant points of its way
TEST_F(BlurredFrame, DrawsTheStreakOfSomethingTinyWhole)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.05f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 1024;
    for (const SamplingMode &mode : modes) {
        sampleBy(mode);
        const VN_Picture &frame = render();
        for (int x = 32; x < 992; x += 32) {
            int sum = 0;
            for (int i = 0; i < 32; ++i)
                sum += at(frame, x + i, 511)[3] + at(frame, x + i, 512)[3];
            EXPECT_LT(0, sum) << x << " " << mode.what;
        }
    }
}

// A blade that turns several times during the exposure becomes an even disc, without spokes, also while the camera
// moves.
TEST_F(BlurredFrame, BlursWhatTurnsOften)
{
    __VN_Model *blade =
        addSurface("blade", paint("red", 1, 0, 0),
                   {{-3, -0.25f, 0}, {3, -0.25f, 0}, {3, 0.25f, 0}, {-3, 0.25f, 0}}, {{0, 1, 2, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 160;
    const double pixel = 20 * tan(M_PI / 8) / 160;
    fcurve *turn = animate(blade, VN_FCV_MODEL_ROTATION_Z);
    for (const bool isPanning : {false, true}) {
        if (isPanning)
            panCamera();
        for (const float turns : {1.0f, 2.0f, 4.0f, 6.0f, 6.08f}) {
            turn->nbKeys = 0;
            fill(turn, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 360 * turns}});
            for (const int sampling : {1, 2, 3}) {
                control.sampling = int16_t(sampling);
                const VN_Picture &frame = render();
                for (int angle = 0; angle < 360; angle += 5) {
                    const int x = int(80 + 1.5 / pixel * cos(angle * M_PI / 180)),
                              y = int(80 + 1.5 / pixel * sin(angle * M_PI / 180));
                    int sum = 0;
                    for (int i = 0; i < 64; ++i)
                        sum += at(frame, x - 4 + i % 8, y - 4 + i / 8)[3];
                    EXPECT_NEAR(255 * 0.5 / (M_PI * 1.5), sum / 64.0, 14)
                        << turns << " " << sampling << " " << angle << " " << isPanning;
                }
            }
        }
    }
    VN_strSet(&camera.name, nullptr);
}

// It crosses the picture in a fifth of the exposure, at different moments.
TEST_F(BlurredFrame, BlursWhatIsSeenForAMoment)
{
    __VN_Model *passing = addSquare("passing", paint("red", 1, 0, 0), 4, 0);
    fcurve *curve = animate(passing, VN_FCV_MODEL_TRANSLATION_X);
    VN_defaultControl.motnblur = 1;
    for (const float middle : {0.13f, 0.22f, 0.37f, 0.5f, 0.63f, 0.8f}) {
        const float distance = 4.5f * 16.28f, start = -middle * distance;
        curve->nbKeys = 0;
        fill(curve, {{0, start}, {1 / VN_frameRate, start}, {2 / VN_frameRate, start + distance}});
        const VN_Picture &frame = render();
        for (int x = 0; x < 64; ++x)
            EXPECT_NEAR(255 * 8 / distance, at(frame, x, 32)[3], 16) << x << " " << middle;
    }
}

// Out of focus, too, the streak must be even and not consist of copies.
TEST_F(BlurredFrame, DrawsOutWhatIsOutOfFocus)
{
    addSquare("wall", paint("white", 1, 1, 1), 10, -0.01f);
    __VN_Model *moving = addSquare("moving", paint("black", 0, 0, 0), 0.1f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {1 / VN_frameRate, -3}, {2 / VN_frameRate, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 512;
    const double pixel = 20 * tan(M_PI / 8) / 512;
    for (const SamplingMode &mode : modes) {
        sampleBy(mode);
        focusOn(2, 4, 10, 20);
        const VN_Picture &frame = render();
        for (int x = int(256 - 2.7 / pixel); x < 256 + 2.7 / pixel; x += 8) {
            int sum = 0;
            for (int i = 0; i < 64; ++i)
                sum += 255 - at(frame, x + i % 8, 252 + i / 8)[0];
            EXPECT_NEAR(255 * 0.2 / 6, sum / 64.0, 5) << x << " " << mode.what;
        }
    }
}

// No outline may be left where the object was when the shutter opened.
TEST_F(BlurredFrame, LeavesNoOutlineWhereSomethingUnsharpWas)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.01f);
    __VN_Model *moving = addSquare("moving", paint("black", 0, 0, 0), 1.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 7}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const SamplingMode &mode : modes)
        for (const float largest : {5.0f, 8.0f, 16.0f}) {
            sampleBy(mode);
            focusOn(12, 14, 20, largest);
            const VN_Picture &frame = render();
            for (int x = 2; x < 100; ++x) // every other pixel is sampled at the same moment
                EXPECT_GE(at(frame, x - 2, 100)[0] + 4, at(frame, x, 100)[0])
                    << x << " " << largest << " " << mode.what;
        }
}

// A faint streak in front of an edge that is out of focus must change that edge only slightly.
TEST_F(BlurredFrame, KeepsEdgesBehindFaintStreaks)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    addSurface("post", paint("grey", 0.5f, 0.5f, 0.5f),
               {{0.02f, -9, -0.01f}, {9, -9, -0.01f}, {9, 9, -0.01f}, {0.02f, 9, -0.01f}}, {{0, 1, 2, 3}});
    __VN_Model *moving = addSquare("moving", paint("between", 0.75f, 0.75f, 0.75f), 0.2f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -5}, {1 / VN_frameRate, -5}, {2 / VN_frameRate, 5}});
    VN_RenControl &control = VN_defaultControl;
    control.xres = control.yres = 200;
    for (const SamplingMode &mode : modes)
        for (const float largest : {5.0f, 10.0f}) {
            sampleBy(mode);
            focusOn(2, 4, 10, largest);
            control.motnblur = 0;
            const VN_Picture still = render();
            control.motnblur = 1;
            const VN_Picture &frame = render();
            for (int x = 90; x < 110; ++x)
                EXPECT_NEAR(at(still, x, 100)[0], at(frame, x, 100)[0], 6)
                    << x << " " << largest << " " << mode.what;
        }
}

// While something else moves fast, rows are sampled at different moments. The edge must still be smooth.
TEST_F(BlurredFrame, KeepsSlowEdgesOutOfFocusSmooth)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    __VN_Model *slow = addSquare("slow", paint("black", 0, 0, 0), 2, 0),
               *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(slow, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 0.6f}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    sampleBy(modes[2]);
    focusOn(2, 4, 30, 12);
    const VN_Picture &frame = render();
    for (int x = 40; x < 180; ++x)
        for (int y = 90; y < 110; ++y)
            EXPECT_NEAR(at(frame, x, y)[0], at(frame, x, y + 1)[0], 10) << x << " " << y;
}

// While the camera moves slowly, its blur is narrower than the gaps between the samples of one moment.
TEST_F(BlurredFrame, KeepsTheFocusWhileSomethingFastPasses)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    addSquare("square", paint("black", 0, 0, 0), 2, 0);
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    fcurve *curve = animate(fast, VN_FCV_MODEL_TRANSLATION_X);
    panCamera();
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const SamplingMode &sampled : modes)
        for (const float largest : {12.0f, 20.0f}) {
            sampleBy(sampled);
            focusOn(2, 4, 30, largest);
            VN_Picture frames[2];
            for (const int speed : {0, 1}) {
                curve->nbKeys = 0;
                fill(curve, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, float(8 * speed - 4)}});
                frames[speed] = render();
            }
            for (int y = 140; y < 160; ++y)
                EXPECT_NEAR(at(frames[0], 100, y)[0], at(frames[1], 100, y)[0], 12)
                    << y << " " << largest << " " << sampled.what;
        }
    VN_strSet(&camera.name, nullptr);
}

// Lines that are thinner than the distance between the samples of one moment must not leave a pattern when out of
// focus.
TEST_F(BlurredFrame, BlursFineLinesEvenlyWhileSomethingFastPasses)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, -0.02f);
    for (int i = -6; i < 6; ++i) {
        const float low = 0.207f * float(i), high = low + 0.04f; // every fifth pixel
        addSurface("line", paint("black", 0, 0, 0), {{-9, low, 0}, {9, low, 0}, {9, high, 0}, {-9, high, 0}},
                   {{0, 1, 2, 3}});
    }
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    panCamera(); // along the lines
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.xres = control.yres = 200;
    for (const SamplingMode &mode : modes) {
        sampleBy(mode);
        focusOn(2, 4, 12, 16);
        const VN_Picture &frame = render();
        for (int y = 80; y < 120; ++y)
            EXPECT_NEAR(at(frame, 100, y)[0], at(frame, 100, y + 1)[0], 10) << y << " " << mode.what;
    }
    VN_strSet(&camera.name, nullptr);
}

// While something fast passes, soft edges must spread over any ground with their depth, in a part of the picture as in
// the whole.
TEST_F(BlurredFrame, SpreadsSoftEdgesWhileSomethingFastPasses)
{
    addSquare("square", paint("green", 0, 1, 0), 1.5f, 0);
    __VN_Model *fast = addSquare("fast", paint("grey", 0.5f, 0.5f, 0.5f), 0.2f, 0.01f);
    animate(fast, VN_FCV_MODEL_TRANSLATION_Y, {{0, 3}});
    animate(fast, VN_FCV_MODEL_TRANSLATION_X, {{0, -4}, {1 / VN_frameRate, -4}, {2 / VN_frameRate, 4}});
    panCamera();
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = control.zinfo = 1;
    control.xres = control.yres = 200;
    control.lftsfo = 0.2f, control.rgtsfo = 0.3f, control.botsfo = 0.2f, control.topsfo = 0.1f;
    control.fade.fdstrt = 500, control.fade.fdstop = 1000;
    control.fade.fdalpha = 1;
    for (const SamplingMode &mode : modes) {
        SCOPED_TRACE(mode.what);
        sampleBy(mode);
        focusOn(2, 4, 30, 8);
        control.fade.fadactiv = 0;
        const VN_Picture fullPicture = render();
        const std::string depths = bytes("shot.1.Zpic"), none("\xC7\xC3\x50\x00", 4); // -100000
        int withoutDepth = 0;
        for (int i = 0; i < 200 * 200; ++i)
            withoutDepth += fullPicture.alpha[i] > 0 && depths.compare(size_t(4 * i), 4, none) == 0;
        EXPECT_EQ(0, withoutDepth);

        control.rndsbfrm = 1;
        const VN_Picture part = render();
        control.rndsbfrm = 0;
        int different = 0;
        for (int y = 0; y < part.height; ++y)
            for (int x = 0; x < part.width; ++x)
                different += at(fullPicture, x + 40, y + 20) != at(part, x, y);
        EXPECT_EQ(0, different);

        control.fade.fadactiv = 1;
        VN_Picture grounds[2];
        for (const int i : {0, 1}) { // the first is exact in 8 bits
            control.fade.fdred = control.fade.fdgreen = control.fade.fdblue = i ? 0.202f : 0.2f;
            grounds[i] = render();
        }
        for (int y = 130; y < 145; ++y)
            EXPECT_NEAR(at(grounds[0], 100, y)[1], at(grounds[1], 100, y)[1], 3) << y;
    }
    VN_strSet(&camera.name, nullptr);
}

TEST_F(BlurredFrame, BlursAFocusThatIsPulled)
{
    addSquare("wall", paint("black", 0, 0, 0), 20, -0.01f);
    addSquare("point", paint("white", 1, 1, 1), 0.5f, 0);
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    const int index = vn_elementOf(&camera)->index;
    VN_defaultControl.xres = VN_defaultControl.yres = 128;
    camera.dofType = VN_DOF_EXPLICIT;
    camera.outOfFocus = 20;
    fill(animate(VN_CHAP_CAMERAS, index, VN_FCV_NEAR_FOCUS),
         {{0, 1}, {1 / VN_frameRate, 1}, {2 / VN_frameRate, 9.5f}});
    fill(animate(VN_CHAP_CAMERAS, index, VN_FCV_FAR_FOCUS),
         {{0, 2}, {1 / VN_frameRate, 2}, {2 / VN_frameRate, 12}});
    VN_defaultControl.sampling = 3;
    for (const float largest : {8.0f, 20.0f}) { // the smaller one is narrower than the gaps between samples
        camera.maxCoc = largest;
        VN_defaultControl.motnblur = 0;
        const int blurred = at(render(), 55, 64)[0];
        VN_defaultControl.motnblur = 1;
        const int between = at(render(), 55, 64)[0];
        EXPECT_GT(blurred - 20, between) << largest;
        EXPECT_LT(20, between) << largest;
    }
    VN_strSet(&camera.name, nullptr);
}

// The message must not be repeated for each moment of the exposure.
TEST_F(BlurredFrame, TellsOnceThatItLimitsTheLargestBlur)
{
    addMovingSquare();
    camera.dofType = VN_DOF_EXPLICIT;
    camera.maxCoc = 20;
    VN_defaultControl.motnblur = 1;
    testing::internal::CaptureStderr();
    render();
    const std::string told = testing::internal::GetCapturedStderr();
    const size_t first = told.find("limited to a fifth");
    EXPECT_NE(std::string::npos, first) << told;
    EXPECT_EQ(first, told.rfind("limited to a fifth")) << told;
}

// With a least movement larger than the picture, nothing is blurred, not even light.
TEST_F(BlurredFrame, StaysSharpBelowTheLeastMovement)
{
    addSquare("wall", addMaterial("white"), 10, 0);
    light *lamp = addLight(VN_LIGHT_POINT, {0, 0, 20});
    const int index = vn_elementOf(lamp)->index;
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_LIGHT_COLOUR_RED),
         {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 1}});
    const int dark = at(render(), 32, 32)[0];
    VN_defaultControl.motnblur = 1;
    EXPECT_LT(dark + 20, at(render(), 32, 32)[0]);
    VN_defaultControl.rwminmov = 1000;
    EXPECT_EQ(dark, at(render(), 32, 32)[0]);
}

// A fast object outside the picture could cast a shadow into it. Slow objects must then be blurred in every frame, or
// they would tremble.
TEST_F(BlurredFrame, MovesWhatIsSlowEvenlyWhileOthersAreFast)
{
    __VN_Model *slow = addSquare("slow", paint("red", 1, 0, 0), 2, 0);
    animate(addSquare("fast", paint("blue", 0, 0, 1), 1, 0), VN_FCV_MODEL_TRANSLATION_X,
            {{0, 50}, {1, 50 + 2 * VN_frameRate}});
    const double pixel = 20 * tan(M_PI / 8) / 64;
    animate(slow, VN_FCV_MODEL_TRANSLATION_X, {{0, 0}, {1, float(0.9 * pixel * VN_frameRate)}});
    VN_RenControl &control = VN_defaultControl;
    control.sampling = 3;
    control.motnblur = 1;
    double before = 0;
    for (int frame = 1; frame <= 10; ++frame) {
        control.rstrtfrm = control.rendfrm = int16_t(frame);
        VN_sequenceRender();
        const VN_Picture &shown = picture(pictureName(frame));
        double edge = 0;
        for (int x = 32; x < 64; ++x)
            edge += at(shown, x, 32)[3] / 255.0;
        if (frame > 1) {
            EXPECT_NEAR(0.9, edge - before, 0.1) << frame;
        }
        before = edge;
    }
}

// Everything that stands still must look exactly as without motion blur, including shadows and mirrors, for each way of
// sampling and in fields. A part of the picture whose border cuts the moving object must look as in the whole picture.
TEST_F(BlurredFrame, BlurLeavesTheRestAlone)
{
    fillScene();
    addMovingSquare();
    VN_RenControl &control = VN_defaultControl;
    const auto renderAs = [&](bool blur, int part) {
        control.motnblur = int16_t(blur);
        control.rndsbfrm = int16_t(part);
        VN_sequenceRender();
        return picture(control.onfields ? path("shot.1.1") : pictureName());
    };
    const int left = 17; // blocks that get more samples end here
    control.lftsfo = left / 64.0f, control.rgtsfo = 0.125f, control.botsfo = 0.5f, control.topsfo = 0;
    for (const SamplingMode &mode : modes)
        for (const int fields : {0, 1}) {
            sampleBy(mode);
            control.onfields = int16_t(fields);
            const VN_Picture sharp = renderAs(false, 0), fullPicture = renderAs(true, 0),
                             part = renderAs(true, 1);
            int different = 0;
            for (int y = fullPicture.height / 4; y < fullPicture.height; ++y)
                for (int x = 0; x < 64; ++x)
                    different += at(sharp, x, y) != at(fullPicture, x, y);
            EXPECT_LE(different, 4) << mode.what << " " << fields; // a spot of the mirror shows what moves
            for (int y = 0; y < part.height; ++y)
                for (int x = 0; x < part.width; ++x)
                    ASSERT_EQ(at(fullPicture, x + left, y), at(part, x, y))
                        << x << " " << y << " " << mode.what << " " << fields;
        }
}

// At whatever moment the user stops the render, the scene must return to its own time.
TEST_F(BlurredFrame, BlurLeavesTheSceneWhereItStood)
{
    __VN_Model *moving = addSquare("moving", paint("red", 1, 0, 0), 0.5f, 0);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {1 / VN_frameRate, -2}, {2 / VN_frameRate, 2}});
    VN_defaultControl.motnblur = 1;
    static float end;
    VN_pictureProgress = [](float fraction) {
        if (fraction >= end)
            throw vn_RenderStopped();
    };
    for (const float fraction : {0.0f, 0.2f, 0.7f, 2.0f}) {
        end = fraction;
        EXPECT_EQ(fraction > 1, VN_sequenceRender()) << fraction;
        EXPECT_EQ(-2, moving->trans.x) << fraction;
        EXPECT_EQ(0, VN_framePart) << fraction;
    }
    VN_pictureProgress = nullptr;
}

// One half of a turning ball moves farther than the least movement, the other half less. There must be no gap between
// them.
TEST_F(BlurredFrame, LeavesNoCracksInWhatTurns)
{
    __VN_Model *ball = addSphere("ball", paint("red", 1, 0, 0), {0, 0, 0}, 3, 24);
    animate(ball, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 15}});
    VN_defaultControl.motnblur = 1;
    const VN_Picture &frame = render();
    for (int y = 17; y < 47; ++y)
        for (int x = 17; x < 47; ++x)
            ASSERT_EQ(std::vector<int>({255, 0, 0, 255}), at(frame, x, y)) << x << " " << y;
}

// A changing colour is shown as its mean, whether or not something moves elsewhere. Otherwise films would flicker.
TEST_F(BlurredFrame, BlursChangingColours)
{
    __VN_Material *blue = paint("blue", 0, 0, 1);
    addSquare("wall", blue, 10, 0);
    __VN_Model *other = addSquare("other", paint("red", 1, 0, 0), 0.3f, 1);
    writePicture("bricks", 8, 8); // the blue of this picture is 100
    __VN_LclMap *bricks = addTexture(blue, "bricks");
    VN_RenControl &control = VN_defaultControl;
    control.fog.fogactiv = 1;
    control.fog.fobase = -20, control.fog.fothick = 40;
    control.fog.fostrt = 1;

    const struct {
        const char *what;
        VN_ChapKind kind;
        int index, type, channel;
    } cases[] = {{"material", VN_CHAP_MATERIALS, vn_elementOf(blue)->index, VN_FCV_MATERIAL_DIFFUSE_GREEN, 1},
                 {"texture", VN_CHAP_TEXTURES2D, vn_elementOf(bricks)->index, VN_FCV_TEXTURE2D_BLENDING, 2},
                 {"fog", VN_CHAP_SCENES, 0, VN_FCV_FOG_COLOUR_RED, 0}};
    int frame = 0;
    for (const auto &[what, kind, index, type, channel] : cases) { // one after the other
        frame += 3;
        fill(animate(kind, index, type), {{float(frame) / VN_frameRate, 0},
                                          {float(frame + 1) / VN_frameRate, 1},
                                          {float(frame + 2) / VN_frameRate, 0}});
    }

    const auto colourAt = [&](int number, int channel) {
        control.rstrtfrm = control.rendfrm = int16_t(number);
        VN_sequenceRender();
        return at(picture(pictureName(number)), 10, 10)[size_t(channel)];
    };
    for (const bool hasOther : {false, true}) {
        if (hasOther)
            animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, -2}, {20 / VN_frameRate, 18}});
        frame = 0;
        for (const auto &[what, kind, index, type, channel] : cases) {
            frame += 3;
            control.motnblur = 0;
            const int before = colourAt(frame, channel), after = colourAt(frame + 1, channel);
            EXPECT_LT(40, abs(after - before)) << what;
            control.motnblur = 1;
            EXPECT_NEAR((before + after) / 2, colourAt(frame, channel), 5) << what << " " << hasOther;
        }
    }
}

// A model or a lamp is switched on during the exposure, with and without something that moves elsewhere.
TEST_F(BlurredFrame, BlursWhatAppearsWhileTheShutterIsOpen)
{
    __VN_Model *wall = addSquare("wall", addMaterial("white"), 2, 0),
               *other = addSquare("other", paint("red", 1, 0, 0), 0.3f, 1);
    const int lamp = vn_elementOf(addLight(VN_LIGHT_POINT, {0, 0, 9}))->index;
    animate(wall, VN_FCV_NODE_VISIBLE, {{1 / VN_frameRate, 0}, {2 / VN_frameRate, 1}});
    fill(animate(VN_CHAP_LIGHTS, lamp, VN_FCV_LIGHT_VISIBLE),
         {{1 / VN_frameRate, 1}, {11 / VN_frameRate, 0}, {12 / VN_frameRate, 1}});
    VN_RenControl &control = VN_defaultControl;
    control.motnblur = 1;
    control.rwshtspd = 2;
    for (const bool hasOther : {false, true}) {
        if (hasOther)
            animate(other, VN_FCV_MODEL_TRANSLATION_X, {{0, -3}, {20 / VN_frameRate, 3}});
        for (const int frame : {1, 11}) {
            control.rstrtfrm = control.rendfrm = int16_t(frame);
            VN_sequenceRender();
            EXPECT_NEAR(128, at(picture(pictureName(frame)), 32, 20)[0], 30) << frame << " " << hasOther;
        }
    }
}

TEST_F(BlurredFrame, BlursTheEdgeOfALightThatWidens)
{
    addSquare("wall", addMaterial("white"), 6, 0);
    light *lamp = addLight(VN_LIGHT_SPOT, {0, 0, 20});
    lamp->spread = 0;
    const int index = vn_elementOf(lamp)->index;
    fill(animate(VN_CHAP_LIGHTS, index, VN_FCV_SPOT_CONE),
         {{0, 5}, {1 / VN_frameRate, 5}, {2 / VN_frameRate, 25}});
    const int dark = at(render(), 48, 32)[0], lit = at(render(), 32, 32)[0];
    ASSERT_LT(dark + 60, lit);
    VN_defaultControl.motnblur = 1;
    const int between = at(render(), 48, 32)[0];
    EXPECT_LT(dark + 20, between);
    EXPECT_GT(lit - 20, between);
}

// An object passes the lamp behind the camera, so that only its shadow is visible.
TEST_F(BlurredFrame, BlursShadowsOfWhatIsNotInThePicture)
{
    __VN_Material *white = addMaterial("white");
    addSquare("wall", white, 6, 0);
    __VN_Model *moving = addSquare("moving", white, 0.3f, 15);
    animate(moving, VN_FCV_MODEL_TRANSLATION_X,
            {{0, -0.4f}, {1 / VN_frameRate, -0.4f}, {2 / VN_frameRate, 0.4f}});
    light *lamp = addLight(VN_LIGHT_SPOT, {0, 0, 20});
    lamp->cone = 1;
    lamp->umbra = 0;
    for (const int type : {VN_SHADOW_TRACED, VN_SHADOW_MAP}) {
        lamp->shadowType = int16_t(type);
        VN_defaultControl.motnblur = 0;
        const int dark = at(render(), 15, 32)[0], lit = at(render(), 45, 32)[0];
        ASSERT_LT(dark + 60, lit) << type;
        VN_defaultControl.motnblur = 1;
        const VN_Picture &frame = render();
        for (const int x : {15, 45}) {
            EXPECT_LT(dark + 20, at(frame, x, 32)[0]) << x << " " << type;
            EXPECT_GT(lit - 20, at(frame, x, 32)[0]) << x << " " << type;
        }
    }
}

// The corners of the mirror itself move by only a tenth of a pixel.
TEST_F(BlurredFrame, BlursWhatATurningMirrorShows)
{
    __VN_Material *silver = paint("silver", 0, 0, 0);
    silver->reflect = 1;
    __VN_Model *mirror = addSquare("mirror", silver, 2, 0);
    addSquare("far", paint("red", 1, 0, 0), 10, 100); // behind the camera
    VN_defaultControl.dobkcull = 0;
    animate(mirror, VN_FCV_MODEL_ROTATION_Y, {{0, 0}, {1 / VN_frameRate, 0}, {2 / VN_frameRate, 1.5f}});
    for (const bool blur : {false, true}) {
        VN_defaultControl.motnblur = int16_t(blur);
        const VN_Picture &frame = render();
        EXPECT_EQ(255, at(frame, 32, 32)[0]);
        int between = 0;
        for (int x = 0; x < 64; ++x)
            between += at(frame, x, 32)[0] > 20 && at(frame, x, 32)[0] < 235;
        EXPECT_EQ(blur, between > 3);
    }
}

// What moves along with the camera must stay sharp and opaque; what stands still is blurred.
TEST_F(BlurredFrame, BlursWhatTheCameraPasses)
{
    __VN_Model *carried = addSquare("carried", paint("red", 1, 0, 0), 0.5f, 0);
    addSurface("still", paint("blue", 0, 0, 1), {{-0.5f, 2, 0}, {0.5f, 2, 0}, {0.5f, 3, 0}, {-0.5f, 3, 0}},
               {{0, 1, 2, 3}});
    const std::vector<std::pair<float, float>> keys = {
        {0, -1}, {1 / VN_frameRate, -1}, {2 / VN_frameRate, 1}};
    animate(carried, VN_FCV_MODEL_TRANSLATION_X, keys);
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    const int index = vn_elementOf(&camera)->index;
    for (const int type : {VN_FCV_CAMERA_POSITION_X, VN_FCV_CAMERA_INTEREST_X})
        fill(animate(VN_CHAP_CAMERAS, index, type), keys);
    for (const SamplingMode &mode : modes) {
        if (mode.focus)
            continue;
        sampleBy(mode);
        VN_defaultControl.motnblur = 0;
        const VN_Picture sharp = render();
        VN_defaultControl.motnblur = 1;
        const VN_Picture &frame = render();
        for (int x = 0; x < 64; ++x) {
            const int alpha = at(sharp, x, 32)[3], isEdge = alpha % 255 != 0; // thirds are rounded there
            EXPECT_NEAR(alpha, at(frame, x, 32)[3], isEdge) << x << " " << mode.what;
            EXPECT_NEAR(alpha, at(frame, x, 32)[0], isEdge) << x << " " << mode.what;
        }
        EXPECT_EQ(255, at(sharp, 39, 12)[2]);
        EXPECT_NEAR(128, at(frame, 32, 12)[2], 12) << "there for half of the time, " << mode.what;
    }
    VN_strSet(&camera.name, nullptr);
}

// A point on a wall: out of focus it becomes a round spot that fades outwards, in focus it stays a point.
TEST_F(BlurredFrame, SpreadsPointsThatAreOutOfFocus)
{
    VN_defaultControl.xres = VN_defaultControl.yres = 63;
    addSquare("wall", paint("black", 0, 0, 0), 20, -0.01f);
    addSquare("point", paint("white", 1, 1, 1), 0.07f, 0);
    camera.dofType = VN_DOF_EXPLICIT;
    camera.maxCoc = 10;
    const auto rowAt = [this](float near, float far, float blurred) {
        camera.nearFocus = near;
        camera.farFocus = far;
        camera.outOfFocus = blurred;
        const VN_Picture &shown = render();
        std::vector<int> row;
        for (int x = 31; x < 40; ++x) {
            for (const auto &[column, line] :
                 {std::pair(62 - x, 31), std::pair(31, x), std::pair(31, 62 - x)})
                EXPECT_EQ(at(shown, x, 31), at(shown, column, line)) << x;
            row.push_back(at(shown, x, 31)[0]);
        }
        return row;
    };

    EXPECT_EQ(std::vector<int>({255, 0, 0, 0, 0, 0, 0, 0, 0}), rowAt(8, 12, 20)) << "sharp";
    for (const auto &[near, far, blurred, what] :
         {std::tuple(12.0f, 14.0f, 20.0f, "before the focus"), std::tuple(2.0f, 5.0f, 10.0f, "behind it")}) {
        const std::vector<int> row = rowAt(near, far, blurred);
        EXPECT_GT(row[1], 0) << what;
        for (size_t i = 1; i < row.size(); ++i)
            EXPECT_LE(row[i], row[i - 1]) << what << " at " << i;
        EXPECT_EQ(0, row[6]) << what << ": half of 10 pixels to each side";
    }
}

TEST_F(BlurredFrame, FadesIntoAClearGroundWithoutARim)
{
    addSquare("square", paint("black", 0, 0, 0), 1, 0);
    VN_Fade &fade = VN_defaultControl.fade;
    fade.fadactiv = 1;
    fade.fdred = fade.fdtransp = 1;
    for (const SamplingMode &mode : modes) {
        sampleBy(mode);
        const VN_Picture &shown = render();
        EXPECT_EQ(0, *std::max_element(shown.red, shown.red + shown.width * shown.height)) << mode.what;
    }
}

// The blur must not depend on how fine the samples are. In a picture of twice the size, a blur of twice as many pixels
// looks the same.
TEST_F(BlurredFrame, BlursWhatIsInFrontByItsDistanceAlone)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, 0);
    addSurface("front", paint("black", 0, 0, 0), {{-9, -9, 1}, {0, -9, 1}, {0, 9, 1}, {-9, 9, 1}},
               {{0, 1, 2, 3}});
    for (const int size : {128, 256})
        for (const SamplingMode &mode : modes) {
            VN_defaultControl.xres = VN_defaultControl.yres = int16_t(size);
            sampleBy(mode);
            focusOn(10, 11, 20, float(size) / 6.4f);
            const VN_Picture &shown = render();
            float width = 0; // of the soft edge
            for (int x = 0; x < size; ++x) {
                const float brightness = float(at(shown, x, size / 2)[0]) / 255;
                width += 4 * brightness * (1 - brightness) / float(size);
            }
            EXPECT_NEAR(0.034f, width, 0.002f) << mode.what << " " << size;
        }
}

// Moving the focus beyond the wall must not change what is in front of it.
TEST_F(BlurredFrame, KeepsEdgesInFrontSoftWhereverTheWallBehindLies)
{
    addSquare("wall", paint("white", 1, 1, 1), 20, 0);
    addSurface("front", paint("black", 0, 0, 0), {{-9, -9, 5}, {0, -9, 5}, {0, 9, 5}, {-9, 9, 5}},
               {{0, 1, 2, 3}});
    camera.dofType = VN_DOF_EXPLICIT;
    camera.maxCoc = 12;
    camera.farFocus = 11, camera.outOfFocus = 20;
    for (const int sampling : {1, 2}) {
        VN_defaultControl.sampling = int16_t(sampling);
        camera.nearFocus = 9.9f; // the wall is sharp
        const VN_Picture behind = render();
        EXPECT_LT(20, at(behind, 29, 32)[0]) << "soft";
        camera.nearFocus = 10.1f; // the wall is hardly blurred
        const VN_Picture &before = render();
        for (int x = 0; x < 64; ++x)
            EXPECT_NEAR(at(behind, x, 32)[0], at(before, x, 32)[0], 2) << x << " " << sampling;
    }
}

// In front of an empty ground, surfaces in focus have sharp edges. Out of focus, they fade evenly, and thin ones have
// no outline either.
TEST_F(BlurredFrame, FadesIntoNothingAsFarAsItIsOutOfFocus)
{
    __VN_Material *white = paint("white", 1, 1, 1);
    addSurface("wall", white, {{-3, 1, 0}, {3, 1, 0}, {3, 9, 0}, {-3, 9, 0}}, {{0, 1, 2, 3}});
    addSurface("post", white, {{-0.2f, -9, 0}, {0.2f, -9, 0}, {0.2f, -1, 0}, {-0.2f, -1, 0}}, {{0, 1, 2, 3}});
    VN_defaultControl.xres = VN_defaultControl.yres = 200; // 24 per unit
    for (const SamplingMode &mode : modes)
        for (const auto &[line, edge] : {std::pair(50, 172), std::pair(150, 104)}) {
            SCOPED_TRACE(std::string(mode.what) + " " + std::to_string(line));
            sampleBy(mode);
            focusOn(8, 12, 20, 16);
            const VN_Picture &sharp = render();
            EXPECT_EQ(255, at(sharp, edge - 2, line)[3]);
            EXPECT_EQ(0, at(sharp, edge + 2, line)[3]);

            for (const auto &[near, far, blurred] : {std::tuple(14, 16, 20), std::tuple(2, 5, 10)}) {
                focusOn(float(near), float(far), float(blurred), 16);
                const VN_Picture &shown = render();
                for (int x = 101; x < 200; ++x) {
                    const int step = at(shown, x - 1, line)[3] - at(shown, x, line)[3];
                    EXPECT_TRUE(step >= 0 && step < 36) << x << " " << near << ": " << step;
                }
            }
        }
}

// In front of an empty ground, a surface that reaches from the blur into the focus must end softly, too.
TEST_F(BlurredFrame, LeavesNoRimAroundWhatSlantsTowardsTheFocus)
{
    addSurface("slope", paint("white", 1, 1, 1), {{-3, -9, 6}, {0, -9, 2}, {0, 9, 2}, {-3, 9, 6}},
               {{0, 1, 2, 3}});
    focusOn(8.8f, 12, 20, 16);
    for (const int sampling : {2, 3}) {
        VN_defaultControl.sampling = int16_t(sampling);
        EXPECT_GT(180, at(render(), 31, 32)[3]) << sampling;
    }
}
