// Properties of cameras, lights, textures and meshes, by name

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d.h"
#include "sceneapi/camera_properties.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "tests/sceneapi/models.h"

namespace
{

class Properties : public Models
{
  protected:
    QLN_Elem light(VN_LightType type)
    {
        QLN_Elem made = {-1, -1, -1, -1, 0};
        EXPECT_EQ(0, QLN_lightCreate(&other, type, &made)) << said();
        return made;
    }

    template <class Value>
    Value get(int (*getter)(const QLN_Scene *, const QLN_Elem *, Value *), const QLN_Elem &element)
    {
        Value value = Value(-99);
        EXPECT_EQ(0, getter(&other, &element, &value)) << said();
        return value;
    }

    template <class Value>
    struct Pair {
        int (*set)(const QLN_Scene *, const QLN_Elem *, Value);
        int (*get)(const QLN_Scene *, const QLN_Elem *, Value *);
        Value first, second;
    };

    // Each property must keep its value when the others are set, which shows that no two rows use the same number.
    template <class Value, size_t count>
    void keepApart(const QLN_Elem &element, const Pair<Value> (&rows)[count])
    {
        for (const bool second : {false, true})
            for (size_t i = 0; i < count; ++i)
                EXPECT_EQ(0, rows[i].set(&other, &element, second ? rows[i].second : rows[i].first))
                    << i << said();
        for (size_t i = 0; i < count; ++i)
            EXPECT_NEAR(double(rows[i].second), double(get(rows[i].get, element)), 1e-4) << i;
    }
};

#define ROW(kind, name) QLN_##kind##Set##name, QLN_##kind##Get##name

TEST_F(Properties, OfCamerasHoldAndFollowEachOther)
{
    const QLN_Elem camera = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 0, -1, 0},
                   interest = {other.dictIndex, other.chapIds.id[VN_CHAP_CAMERAS], 1, -1, 0};
    EXPECT_FLOAT_EQ(45, get(QLN_cameraGetFieldOfView, camera));
    EXPECT_FLOAT_EQ(50, get(QLN_cameraGetProjPlaneDistance, camera));
    ASSERT_EQ(0, QLN_cameraSetFieldOfView(&other, &camera, 90));
    EXPECT_NEAR(20.710678, get(QLN_cameraGetProjPlaneDistance, camera), 1e-4);
    ASSERT_EQ(0, QLN_cameraSetProjPlaneDistance(&other, &interest, 50));
    EXPECT_NEAR(45, get(QLN_cameraGetFieldOfView, camera), 1e-4);

    const Pair<float> numbers[] = {{ROW(camera, Roll), 10, 20},     {ROW(camera, Near), 1, 2},
                                   {ROW(camera, Far), 300, 400},    {ROW(camera, FocalLength), 35, 70},
                                   {ROW(camera, FStop), 8, 11},     {ROW(camera, NearFocus), 12, 13},
                                   {ROW(camera, FarFocus), 30, 31}, {ROW(camera, OutOfFocus), 50, 51},
                                   {ROW(camera, Coc), 5, 6},        {ROW(camera, FieldOfView), 60, 30}};
    keepApart(camera, numbers);
    const Pair<short> switches[] = {{ROW(camera, ProjPlaneActive), 0, 1},
                                    {ROW(camera, AutoFieldOfView), 1, 0}};
    keepApart(camera, switches);

    ASSERT_EQ(0, QLN_cameraSetVisible(&other, &camera, 1));
    EXPECT_EQ(1, get(QLN_cameraGetVisible, camera));
    EXPECT_EQ(0, get(QLN_cameraGetVisible, interest));

    float width = -1;
    said().clear();
    EXPECT_EQ(16, QLN_cameraGetProjPlaneSize(&other, &camera, &width, nullptr));
    EXPECT_EQ("16 QLN_cameraGetProjPlaneSize(): cmpszy: Null or Invalid argument|", said());
    EXPECT_EQ(-1, width);
}

TEST_F(Properties, OfLightsAreThoseOfTheirType)
{
    const QLN_Elem point = light(VN_LIGHT_POINT), spot = light(VN_LIGHT_SPOT), sun = light(VN_LIGHT_SUN);
    EXPECT_NEAR(29.999956, get(QLN_spotLightGetCone, spot), 1e-4);
    EXPECT_EQ(1, get(QLN_lightGetVisible, point));

    const Pair<float> numbers[] = {
        {ROW(light, Start), 3, 4},         {ROW(light, End), 50, 60},
        {ROW(light, Shadow), 0.25f, 0.5f}, {ROW(spotLight, Cone), 40, 45},
        {ROW(spotLight, Spread), 6, 7},    {ROW(spotLight, Penumbra), 0.25f, 0.75f}};
    keepApart(spot, numbers);
    const Pair<int> counts[] = {{ROW(spotLight, MapResolution), 200, 300},
                                {ROW(spotLight, FilterSize), 4, 5},
                                {ROW(spotLight, FilterStep), 6, 7},
                                {ROW(light, ShadowType), 2, 3}};
    keepApart(spot, counts);
    ASSERT_EQ(0, QLN_spotLightSetMapResolution(&other, &spot, 0));
    EXPECT_EQ(1, get(QLN_spotLightGetMapResolution, spot));

    int kind = -1;
    EXPECT_EQ(4, QLN_lightGetAreaType(&other, &point, &kind));
    EXPECT_EQ(4, QLN_lightSetAreaFlag(&other, &sun, 1));
    ASSERT_EQ(0, QLN_lightSetAreaFlag(&other, &point, 1));
    EXPECT_EQ(VN_AREA_RECTANGLE, get(QLN_lightGetAreaType, point));
    for (int unknown : {-1, 3})
        EXPECT_EQ(4, QLN_lightSetAreaType(&other, &point, unknown));
    EXPECT_EQ(VN_AREA_RECTANGLE, get(QLN_lightGetAreaType, point));
    ASSERT_EQ(0, QLN_lightSetAreaSample(&other, &point, 5, 6));
    int u = 0, v = 0;
    ASSERT_EQ(0, QLN_lightGetAreaSample(&other, &point, &u, &v));
    EXPECT_EQ(56, 10 * u + v);

    float before[3], after[3];
    ASSERT_EQ(0, QLN_lightGetPosition(&other, &sun, &before[0], &before[1], &before[2]));
    ASSERT_EQ(0, QLN_sunLightSetTime(&other, &sun, 13.7f));
    EXPECT_EQ(13, get(QLN_sunLightGetTime, sun));
    ASSERT_EQ(0, QLN_lightGetPosition(&other, &sun, &after[0], &after[1], &after[2]));
    EXPECT_NE(before[1], after[1]) << "the sun stands elsewhere at another time";

    qln_verifyFlagSet(QLN_VERIFY_LIGHTS);
    float cone = -1;
    EXPECT_EQ(73, QLN_spotLightGetCone(&other, &point, &cone));
    EXPECT_EQ(73, QLN_sunLightGetTime(&other, &spot, &cone));
    qln_verifyFlagClear(QLN_VERIFY_LIGHTS);
    EXPECT_EQ(-1, cone);
}

TEST_F(Properties, OfTexturesHold)
{
    QLN_Elem texture;
    ASSERT_EQ(0, QLN_texture2DCreate(&other, &texture)) << said();
    const Pair<float> numbers[] = {
        {ROW(texture2D, UScale), 0.5f, 0.25f},       {ROW(texture2D, VScale), 0.25f, 0.75f},
        {ROW(texture2D, UOffset), 0.1f, 0.2f},       {ROW(texture2D, VOffset), 0.3f, 0.4f},
        {ROW(texture2D, Ambient), 0.11f, 0.12f},     {ROW(texture2D, Diffuse), 0.13f, 0.14f},
        {ROW(texture2D, Specular), 0.15f, 0.16f},    {ROW(texture2D, Blending), 0.17f, 0.18f},
        {ROW(texture2D, Transparency), 0.2f, 0.21f}, {ROW(texture2D, Reflection), 0.22f, 0.23f},
        {ROW(texture2D, Roughness), 0.24f, 0.25f},   {ROW(texture2D, RefMap), 0.26f, 0.27f},
        {ROW(texture2D, Rotation), 30, 90}};
    keepApart(texture, numbers);
    const Pair<int> kinds[] = {{ROW(texture2D, Mapping), 2, 3}, {ROW(texture2D, Anim), 0, 1}};
    keepApart(texture, kinds);

    for (const int unknown : {-1, 0, 9})
        EXPECT_EQ(4, QLN_texture2DSetMapping(&other, &texture, unknown)) << unknown;
    EXPECT_EQ(3, get(QLN_texture2DGetMapping, texture));

    short across = -1, up = -1;
    ASSERT_EQ(0, QLN_texture2DSetAlternate(&other, &texture, 1, 0));
    ASSERT_EQ(0, QLN_texture2DGetAlternate(&other, &texture, &across, &up));
    EXPECT_EQ(10, 10 * across + up);
}

TEST_F(Properties, AreAnimatedComponentByComponent)
{
    const QLN_Elem lamp = light(VN_LIGHT_POINT);
    QLN_Elem red, green, blue, again;
    ASSERT_EQ(0, QLN_lightFcurveCreateColor(&other, &lamp, &red, &green, &blue)) << said();
    EXPECT_EQ(4, QLN_lightFcurveCreateColor(&other, &lamp, &again, &again, &again));
    QLN_Elem found[3];
    ASSERT_EQ(0, QLN_lightFcurveGetColor(&other, &lamp, &found[0], &found[1], &found[2]));
    EXPECT_EQ(green.elemid, found[1].elemid);

    const QLN_Elem gone = light(VN_LIGHT_POINT);
    QLN_Elem handle = gone;
    ASSERT_EQ(0, QLN_elementDestroy(&other, &handle));
    EXPECT_EQ(13, QLN_lightFcurveCreateColor(&other, &gone, &again, &again, &again));

    QLN_SubElem key = {};
    for (const QLN_Elem *curve : {&red, &green, &blue}) {
        const float value = curve == &green ? 0.5f : 0;
        ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, curve, 1, &key));
        ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, curve, 1, &key, &value));
    }
    qln_inScene(&other, [] {
        VN_sceneFrameUpdate(7);
        return 0;
    });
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
    EXPECT_FLOAT_EQ(8, get(QLN_meshGetVolume, box));
    EXPECT_FLOAT_EQ(24, get(QLN_meshGetSurfaceArea, box));
    const Pair<short> normals[] = {{ROW(mesh, ProcessNormals), 1, 0}};
    keepApart(box, normals);
    const Pair<float> angle[] = {{ROW(mesh, DiscontinuityAngle), 30, 45}};
    keepApart(box, angle);
}

TEST_F(Properties, OfBodiesAreRefusedByOtherModels)
{
    const QLN_Elem box = cube();
    for (const auto set : {QLN_modelSetElasticity, QLN_modelSetStaticFriction, QLN_modelSetKineticFriction,
                           QLN_modelSetDensity})
        EXPECT_EQ(4, set(&other, &box, 0.5f));
    EXPECT_EQ(4, QLN_modelSetRootAttachmentFlag(&other, &box, 1));
}

} // namespace
