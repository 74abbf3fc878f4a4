// Properties of cameras, lights, textures and models, by name

#include <functional>
#include <tuple>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "sceneapi/camera_properties.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "tests/sceneapi/models.h"

namespace
{

// Checks functions that set, read and animate one property of an element, by sending values in and
// reading them back. The wrappers setter() and getter() turn C functions with differing numbers
// and types of components into closures on lists, and the macros below gather these closures into
// tables of Property. keepApart() then works through a table: it sets, reads and animates one
// property after another, and afterwards sets the whole table before it reads any of it. The tests
// work on the scene other, and said() holds the messages that failing calls leave.
class Properties : public Models
{
  protected:
    QLN_Elem light(VN_LightType type)
    {
        // A creation that fails is reported but doesn't end the test, so the handle starts with
        // numbers that no element has.
        QLN_Elem made = {-1, -1, -1, -1, 0};
        EXPECT_EQ(0, QLN_lightCreate(&other, type, &made)) << said();
        return made;
    }

    template <class Value>
    Value get(int (*getter)(const QLN_Scene *, const QLN_Elem *, Value *), const QLN_Elem &element)
    {
        // The odd start value shows up if a getter reports success without writing anything.
        Value value = Value(-99);
        EXPECT_EQ(0, getter(&other, &element, &value)) << said();
        return value;
    }

    using Values = std::vector<double>;
    using Curves = std::vector<QLN_Elem>;

    // The functions of a property. Here all take lists, whatever the number and the type of the components
    struct Property {
        const char *name;
        // Takes one number for each component and returns the status of the wrapped function, 0
        // for success.
        std::function<int(const QLN_Elem &, const Values &)> set;
        std::function<int(const QLN_Elem &, Values *)> get;
        // The two must differ in each component. animate() puts second on the curves while the
        // property still holds first, so equal numbers would pass even if the curves drove
        // nothing.
        Values first, second;
        // None: the property can't be animated
        std::function<int(const QLN_Elem &, Curves *)> createCurves = {}, getCurves = {};
    };

    // Type... is deduced from the parameters that follow the scene and the element, so one wrapper
    // serves a setter of one int as well as one of three floats.
    template <class... Type>
    auto setter(int (*set)(const QLN_Scene *, const QLN_Elem *, Type...))
    {
        // The closure keeps the fixture's pointer and looks up other when it is called, so it must
        // not outlive the test.
        return [=, this](const QLN_Elem &element, const Values &values) {
            // Nothing checks the length here: the list needs at least one number for each
            // parameter of the wrapped function.
            const double *next = values.data();
            std::tuple<Type...> given;
            // The fold over the comma runs from left to right, so {4, -5, 6} arrives as x = 4, y =
            // -5, z = 6. Each number is converted to the type of its parameter on the way.
            std::apply([&](Type &...value) { ((value = Type(*next++)), ...); }, given);
            return std::apply([&](Type... value) { return set(&other, &element, value...); }, given);
        };
    }

    // The unnamed last parameter serves just to choose Item: a null Values pointer gives a reader
    // of numbers, a null Curves pointer a reader of curve handles. Its value isn't used.
    template <class Item, class... Type>
    auto getter(int (*get)(const QLN_Scene *, const QLN_Elem *, Type *...), std::vector<Item> *)
    {
        return [=, this](const QLN_Elem &element, std::vector<Item> *values) {
            // The components start at zero, so a getter that fails without writing yields zeros.
            // The caller's list is replaced in either case and gets one item for each output
            // parameter.
            std::tuple<Type...> result{};
            const int status =
                std::apply([&](Type &...value) { return get(&other, &element, &value...); }, result);
            *values = std::apply([](const Type &...value) { return std::vector{Item(value)...}; }, result);
            return status;
        };
    }

    // Each property must keep its value when the others are set, which shows that no two of them use the same number.
    // Its curves must drive that value.
    void keepApart(const QLN_Elem &element, const std::vector<Property> &properties)
    {
        // In this round the properties are taken one at a time. animate() must follow the first
        // check, because it relies on the property holding first.
        for (const Property &property : properties) {
            EXPECT_EQ(0, property.set(element, property.first)) << property.name << said();
            expectValues(element, property, property.first);
            if (property.createCurves)
                animate(element, property);
        }
        // The whole table is set before anything is read. If Near and Far of a camera shared their
        // storage, Near would be set to 2, Far to 400, and the loop below would then read 400 for
        // Near.
        for (const Property &property : properties)
            EXPECT_EQ(0, property.set(element, property.second)) << property.name << said();
        for (const Property &property : properties)
            expectValues(element, property, property.second);
    }

    void expectValues(const QLN_Elem &element, const Property &property, const Values &expected)
    {
        Values actual;
        EXPECT_EQ(0, property.get(element, &actual)) << property.name << said();
        // The expected list decides how many components are compared. If the getter gave fewer,
        // at() would throw and fail the test instead of reading past the end. The tolerance covers
        // the way through float: 0.1 doesn't come back as the same double.
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(expected[i], actual.at(i), 1e-4) << property.name << " " << i;
    }

    // Gives each component its own curve with a single key that holds the component of second,
    // evaluates a frame and expects the property to have followed.
    void animate(const QLN_Elem &element, const Property &property)
    {
        Curves made, received;
        // A failed assertion leaves just this helper. The loop in keepApart() goes on with the
        // next property.
        ASSERT_EQ(0, property.createCurves(element, &made)) << property.name << said();
        EXPECT_EQ(0, property.getCurves(element, &received)) << property.name << said();
        for (size_t i = 0; i < made.size(); ++i) {
            // The getter must return the same curves in the same order as the creation did, or a
            // key for y could end up on x.
            EXPECT_EQ(made[i].elemid, received[i].elemid) << property.name;
            const float value = float(property.second[i]);
            QLN_SubElem key = {};
            ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &made[i], 1, &key)) << property.name << said();
            ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &made[i], 1, &key, &value)) << property.name;
        }
        update();
        expectValues(element, property, property.second);
        // The curves must go before the next property has its turn, since its update() would
        // evaluate them again and write over values set by hand.
        for (QLN_Elem &curve : made)
            EXPECT_EQ(0, QLN_fcurveDestroy(&other, &curve)) << property.name << said();
    }

    void update()
    {
        // The update takes no scene as an argument, so it has to run inside qln_inScene() to reach
        // other. The 0 is the status that the callback owes.
        qln_inScene(&other, [] {
            VN_sceneFrameUpdate(7);
            return 0;
        });
    }
};

// FIXED(camera, Near, {1}, {2}) joins the names to QLN_cameraSetNear and QLN_cameraGetNear. The
// values must come last as variable arguments, because the preprocessor splits {1, 2, 3} at its
// commas and __VA_ARGS__ puts it together again. The wrappers need this, so use it within a test.
#define FIXED(kind, name, ...)                                                                               \
    {                                                                                                        \
#name, setter(QLN_##kind##Set##name), getter(QLN_##kind##Get##name, (Values *)nullptr), __VA_ARGS__  \
    }
// Appends the two curve functions behind both values, where Property expects them. The type Curves
// makes getter() return handles instead of numbers.
#define ANIMATED(kind, name, ...)                                                                            \
    FIXED(kind, name, __VA_ARGS__, getter(QLN_##kind##FcurveCreate##name, (Curves *)nullptr),                \
          getter(QLN_##kind##FcurveGet##name, (Curves *)nullptr))

TEST_F(Properties, OfCamerasHoldAndFollowEachOther)
{
    // Both handles are put together by hand: elements 0 and 1 of the chapter of cameras stand for
    // the camera and its interest.
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0},
                   interest = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 1, -1, 0};
    EXPECT_FLOAT_EQ(45, get(QLN_cameraGetFieldOfView, camera));
    EXPECT_FLOAT_EQ(50, get(QLN_cameraGetProjPlaneDistance, camera));
    // The size of the projection plane stays while angle and distance follow each other. Half of
    // it is 50 * tan(22.5°) = 20.710678, which at 90 degrees is also the distance, as tan(45°) =
    // 1. Back at distance 50 the angle is 45 again, even though the distance was set through the
    // interest.
    ASSERT_EQ(0, QLN_cameraSetFieldOfView(&other, &camera, 90));
    EXPECT_NEAR(20.710678, get(QLN_cameraGetProjPlaneDistance, camera), 1e-4);
    ASSERT_EQ(0, QLN_cameraSetProjPlaneDistance(&other, &interest, 50));
    EXPECT_NEAR(45, get(QLN_cameraGetFieldOfView, camera), 1e-4);

    keepApart(camera,
              {ANIMATED(camera, Position, {1, 2, 3}, {4, -5, 6}),
               ANIMATED(camera, Interest, {7, 8, 9}, {10, 11, -12}), ANIMATED(camera, Roll, {10}, {20}),
               ANIMATED(camera, Near, {1}, {2}), ANIMATED(camera, Far, {300}, {400}),
               ANIMATED(camera, FocalLength, {35}, {70}), ANIMATED(camera, FStop, {8}, {11}),
               ANIMATED(camera, NearFocus, {12}, {13}), ANIMATED(camera, FarFocus, {30}, {31}),
               ANIMATED(camera, OutOfFocus, {50}, {51}), ANIMATED(camera, Coc, {5}, {6}),
               ANIMATED(camera, ProjPlaneOffset, {1, 2}, {3, 4}), ANIMATED(camera, ProjPlaneActive, {0}, {1}),
               ANIMATED(camera, Visible, {1}, {0}), ANIMATED(camera, FieldOfView, {60}, {30}),
               FIXED(camera, AutoFieldOfView, {1}, {0}), FIXED(camera, DepthOfFieldType, {1}, {2})});
    // Size and distance need a table of their own. Next to FieldOfView, setting the distance would
    // change the angle that had just been set, and the last round would fail.
    keepApart(camera, {ANIMATED(camera, ProjPlaneSize, {30, 20}, {45, 35}),
                       ANIMATED(camera, ProjPlaneDistance, {40}, {70})});

    // Unlike the angle, visibility belongs to each of the two elements: the camera is shown while
    // its interest still reads 0.
    ASSERT_EQ(0, QLN_cameraSetVisible(&other, &camera, 1));
    EXPECT_EQ(1, get(QLN_cameraGetVisible, camera));
    EXPECT_EQ(0, get(QLN_cameraGetVisible, interest));

    float width = -1;
    said().clear();
    // One null among the outputs makes the whole call fail, and the valid width must stay
    // untouched as well.
    EXPECT_EQ(VN_ERR_BAD_ARGUMENT, QLN_cameraGetProjPlaneSize(&other, &camera, &width, nullptr));
    EXPECT_EQ("16 QLN_cameraGetProjPlaneSize(): cmpszy: Null or Invalid argument|", said());
    EXPECT_EQ(-1, width);
}

TEST_F(Properties, OfLightsAreThoseOfTheirType)
{
    const QLN_Elem point = light(VN_LIGHT_POINT), spot = light(VN_LIGHT_SPOT), sun = light(VN_LIGHT_SUN);
    EXPECT_NEAR(29.999956, get(QLN_spotLightGetCone, spot), 1e-4);
    EXPECT_EQ(1, get(QLN_lightGetVisible, point));

    keepApart(spot,
              {ANIMATED(light, Position, {1, 2, 3}, {4, -5, 6}),
               ANIMATED(light, Color, {0.1, 0.2, 0.3}, {0.4, 0.5, 0.6}), ANIMATED(light, Visible, {0}, {1}),
               ANIMATED(light, Start, {3}, {4}), ANIMATED(light, End, {50}, {60}),
               ANIMATED(light, Shadow, {0.25}, {0.5}),
               ANIMATED(spotLight, Interest, {7, 8, 9}, {10, 11, -12}), ANIMATED(spotLight, Cone, {40}, {45}),
               ANIMATED(spotLight, Spread, {6}, {7}), FIXED(spotLight, Penumbra, {0.25}, {0.75}),
               FIXED(spotLight, MapResolution, {200}, {300}), FIXED(spotLight, FilterSize, {4}, {5}),
               FIXED(spotLight, FilterStep, {6}, {7}), FIXED(light, ShadowType, {2}, {3}),
               FIXED(light, Selective, {0}, {1}), FIXED(light, Include, {1}, {0})});
    // A resolution of 0 is accepted but raised to 1.
    ASSERT_EQ(0, QLN_spotLightSetMapResolution(&other, &spot, 0));
    EXPECT_EQ(1, get(QLN_spotLightGetMapResolution, spot));

    int kind = -1;
    // The area type can't be read before the light has its area flag, and a sun can't get that
    // flag at all. Once the point light has it, its type is the rectangle.
    EXPECT_EQ(VN_ERR_ERROR, QLN_lightGetAreaType(&other, &point, &kind));
    EXPECT_EQ(VN_ERR_ERROR, QLN_lightSetAreaFlag(&other, &sun, 1));
    ASSERT_EQ(0, QLN_lightSetAreaFlag(&other, &point, 1));
    EXPECT_EQ(1, get(QLN_lightGetAreaFlag, point));
    EXPECT_EQ(VN_AREA_RECTANGLE, get(QLN_lightGetAreaType, point));
    // Numbers outside the known types are refused and leave the type as it was.
    for (int unknown : {-1, 3})
        EXPECT_EQ(VN_ERR_ERROR, QLN_lightSetAreaType(&other, &point, unknown));
    EXPECT_EQ(VN_AREA_RECTANGLE, get(QLN_lightGetAreaType, point));
    ASSERT_EQ(0, QLN_lightSetAreaFlag(&other, &spot, 1));
    keepApart(spot, {FIXED(light, AreaSample, {3, 4}, {5, 6}), FIXED(light, AreaRelative, {1}, {0}),
                     FIXED(light, AreaRotation, {10, 20, 30}, {40, 50, 60}),
                     ANIMATED(light, AreaScaling, {2, 3, 4}, {5, 6, 7})});

    float before[3], after[3];
    ASSERT_EQ(0, QLN_lightGetPosition(&other, &sun, &before[0], &before[1], &before[2]));
    keepApart(sun, {ANIMATED(sunLight, Time, {9}, {13})});
    // The fraction is cut off, not rounded: 13.7 reads as 13.
    ASSERT_EQ(0, QLN_sunLightSetTime(&other, &sun, 13.7f));
    EXPECT_EQ(13, get(QLN_sunLightGetTime, sun));
    ASSERT_EQ(0, QLN_lightGetPosition(&other, &sun, &after[0], &after[1], &after[2]));
    EXPECT_NE(before[1], after[1]) << "the sun stands elsewhere at another time";

    // The flag makes the functions compare the kind of light with the one they are for. It isn't
    // bound to a scene, so it is cleared again for the tests that follow.
    qln_verifyFlagSet(QLN_VERIFY_LIGHTS);
    float cone = -1;
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_spotLightGetCone(&other, &point, &cone));
    EXPECT_EQ(QLN_ERR_ELEMENT_KIND, QLN_sunLightGetTime(&other, &spot, &cone));
    qln_verifyFlagClear(QLN_VERIFY_LIGHTS);
    EXPECT_EQ(-1, cone);
}

TEST_F(Properties, OfTexturesHold)
{
    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
    keepApart(texture, {ANIMATED(texture2D, UScale, {0.5}, {0.25}),
                        ANIMATED(texture2D, VScale, {0.25}, {0.75}),
                        ANIMATED(texture2D, UOffset, {0.1}, {0.2}),
                        ANIMATED(texture2D, VOffset, {0.3}, {0.4}),
                        ANIMATED(texture2D, Ambient, {0.11}, {0.12}),
                        ANIMATED(texture2D, Diffuse, {0.13}, {0.14}),
                        ANIMATED(texture2D, Specular, {0.15}, {0.16}),
                        ANIMATED(texture2D, Blending, {0.17}, {0.18}),
                        ANIMATED(texture2D, Transparency, {0.2}, {0.21}),
                        ANIMATED(texture2D, Reflection, {0.22}, {0.23}),
                        ANIMATED(texture2D, Roughness, {0.24}, {0.25}),
                        ANIMATED(texture2D, RefMap, {0.26}, {0.27}),
                        ANIMATED(texture2D, Rotation, {30}, {90}),
                        ANIMATED(texture2D, SRotation, {10, 20, 30}, {40, 50, 60}),
                        ANIMATED(texture2D, SScaling, {1.5, 3, 4}, {5, 6, 7}),
                        ANIMATED(texture2D, STranslat, {0.1, 0.2, 0.3}, {0.4, -0.5, 0.6}),
                        FIXED(texture2D, Mapping, {2}, {3}),
                        FIXED(texture2D, Interpolate, {0}, {1}),
                        FIXED(texture2D, Repeats, {2, 3}, {4, 5}),
                        FIXED(texture2D, UVSwap, {0}, {1}),
                        FIXED(texture2D, Alternate, {0, 1}, {1, 0}),
                        FIXED(texture2D, Anim, {0}, {1})});

    // Refused numbers must leave the 3 that keepApart() set last.
    for (const int unknown : {-1, 0, 9})
        EXPECT_EQ(VN_ERR_ERROR, QLN_texture2DSetMapping(&other, &texture, unknown)) << unknown;
    EXPECT_EQ(3, get(QLN_texture2DGetMapping, texture));
}

TEST_F(Properties, AreAnimatedComponentByComponent)
{
    const QLN_Elem lamp = light(VN_LIGHT_POINT);
    QLN_Elem red, green, blue, again;
    ASSERT_EQ(0, QLN_lightFcurveCreateColor(&other, &lamp, &red, &green, &blue)) << said();
    // The components have curves by now, and a second creation is refused instead of replacing
    // them.
    EXPECT_EQ(VN_ERR_ERROR, QLN_lightFcurveCreateColor(&other, &lamp, &again, &again, &again));
    QLN_Elem result[3];
    ASSERT_EQ(0, QLN_lightFcurveGetColor(&other, &lamp, &result[0], &result[1], &result[2]));
    EXPECT_EQ(green.elemid, result[1].elemid);

    const QLN_Elem gone = light(VN_LIGHT_POINT);
    // The copy goes into the destruction, so gone keeps the numbers of an element that no longer
    // exists.
    QLN_Elem handle = gone;
    ASSERT_EQ(0, QLN_elementDestroy(&other, &handle));
    EXPECT_EQ(VN_ERR_ELEMENT, QLN_lightFcurveCreateColor(&other, &gone, &again, &again, &again));

    QLN_SubElem key = {};
    for (const QLN_Elem *curve : {&red, &green, &blue}) {
        // A single component differs from zero, so mixed up curves would show in the colour.
        const float value = curve == &green ? 0.5f : 0;
        ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, curve, 1, &key));
        ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, curve, 1, &key, &value));
    }
    update();
    float colour[3];
    ASSERT_EQ(0, QLN_lightGetColor(&other, &lamp, &colour[0], &colour[1], &colour[2]));
    EXPECT_EQ(0, colour[0]);
    EXPECT_EQ(0.5f, colour[1]);
}

TEST_F(Properties, OfMeshesTellWhatTheyAreMadeOf)
{
    const QLN_Elem box = cube();
    EXPECT_EQ(6, get(QLN_meshGetNbPolygons, box));
    EXPECT_EQ(12, get(QLN_meshGetNbEdges, box));
    EXPECT_EQ(8, get(QLN_meshGetNbVertices, box));
    // The cube has edges of length 2: its volume is 2 * 2 * 2 = 8, its surface 6 * 2 * 2 = 24.
    EXPECT_FLOAT_EQ(8, get(QLN_meshGetVolume, box));
    EXPECT_FLOAT_EQ(24, get(QLN_meshGetSurfaceArea, box));
    keepApart(box, {FIXED(mesh, ProcessNormals, {1}, {0}), FIXED(mesh, DiscontinuityAngle, {30}, {45})});
}

TEST_F(Properties, OfBodiesAreRefusedByOtherModels)
{
    const QLN_Elem box = cube();
    for (const auto set : {QLN_modelSetElasticity, QLN_modelSetStaticFriction, QLN_modelSetKineticFriction,
                           QLN_modelSetDensity})
        EXPECT_EQ(VN_ERR_ERROR, set(&other, &box, 0.5f));
    EXPECT_EQ(VN_ERR_ERROR, QLN_modelSetRootAttachmentFlag(&other, &box, /*attached=*/1));
}

TEST_F(Properties, OfBodiesHoldAndTellTheirMass)
{
    const QLN_Elem box = plainCube();
    // The result counts as true or false here, not as a status where 0 means success. It must be
    // true before the properties of bodies are set.
    ASSERT_TRUE(qln_inScene(&other, [&] { return vn_dynaConfigurationCheck(record(box)); }));
    keepApart(box, {ANIMATED(model, Elasticity, {0.1}, {0.2}), ANIMATED(model, StaticFriction, {0.3}, {0.4}),
                    ANIMATED(model, KineticFriction, {0.5}, {0.6}),
                    ANIMATED(model, RootAttachmentFlag, {0}, {1}), ANIMATED(model, NodeVisibility, {1}, {0}),
                    ANIMATED(model, NodeMatte, {0.25}, {0.5}), FIXED(model, Density, {2}, {3})});
    keepApart(box,
              {ANIMATED(model, BranchVisibility, {0}, {1}), ANIMATED(model, BranchMatte, {0.5}, {0.75})});
    EXPECT_FLOAT_EQ(8, get(QLN_modelGetVolume, box));
    // keepApart() leaves the density at its second value, so the mass is 3 * 8 = 24.
    EXPECT_FLOAT_EQ(24, get(QLN_modelGetMass, box));
}

} // namespace
