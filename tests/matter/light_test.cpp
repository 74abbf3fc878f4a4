/*
 * Checks how lights are made and copied, and where the sun stands for a given time and place. The
 * first tests work in a current scene, whose list receives the nodes of new lights. The sun tests
 * need a fixed time zone instead, which their fixture sets and restores. Their positions lie 20
 * units from the origin, with +X to the east, +Y up and +Z to the south.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stdlib.h>
#include <time.h>

#include <string>

#include "core/database/settings.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "tests/database/current_scene.h"

namespace
{

class Lights : public CurrentScene
{
};

// Runs the tests with UTC as local time.
class Sun : public testing::Test
{
  protected:
    void SetUp() override
    {
        // The value is copied into a string, since setenv may invalidate what getenv returned.
        const char *zone = getenv("TZ");
        former = zone ? zone : "";
        hadZone = zone;
        setZone("UTC0");
    }
    void TearDown() override
    {
        // An empty TZ isn't the same as none, so a variable that was absent is removed again.
        if (hadZone)
            setZone(former.c_str());
        else
            unsetenv("TZ");
        tzset();
    }
    static void setZone(const char *zone)
    {
        setenv("TZ", zone, 1);
        tzset();
    }

    // The time is in seconds, latitude and longitude in minutes of arc, so a longitude of 450
    // means 7.5 degrees east.
    static VN_Vector at(int64_t time, int latitude, int longitude)
    {
        light *sun = VN_lightAllocate(VN_LIGHT_SUN);
        sun->sun->time = time;
        sun->sun->latitude = latitude;
        sun->sun->longitude = longitude;
        VN_Vector position;
        VN_lightSunGetPosition(sun, &position);
        VN_lightDispose(sun);
        return position;
    }

    std::string former;
    bool hadZone = false;
};

} // namespace

TEST_F(Lights, ANewOneStandsInTheSceneByItsKind)
{
    const struct {
        int kind;
        VN_Vector position;
        std::vector<VN_GrafType> nodes;
    } cases[] = {
        {VN_LIGHT_POINT, {0, 0, 0}, {VN_GRAF_POINT}},
        {VN_LIGHT_SPOT, {0, 0, 1}, {VN_GRAF_SPOT_INTEREST, VN_GRAF_SPOT}},
        {VN_LIGHT_INFINITE, {1, 1, 1}, {VN_GRAF_INFINITE}},
        {VN_LIGHT_SUN, {1, 1, 1}, {VN_GRAF_SUN}},
        {-1, {0, 0, 0}, {}}, // an unknown type
    };
    for (const auto &c : cases) {
        light *made = VN_newLight(c.kind);
        EXPECT_EQ(0, length(c.position - made->position));
        EXPECT_EQ(c.kind == VN_LIGHT_SUN, made->sun != nullptr);

        std::vector<VN_GrafType> nodes;
        for (const __VN_GrafNode *node = list->first; node; node = node->next) {
            nodes.push_back(node->type);
            EXPECT_EQ(VN_SELECTED_NOT, node->selected);
        }
        EXPECT_EQ(c.nodes, nodes);
        // Clearing the list keeps the nodes of this light out of the next comparison.
        VN_graflistClear(list);
        VN_lightDispose(made);
    }
}

TEST_F(Lights, ACopySharesNothingWithItsSource)
{
    light *source = VN_lightAllocate(VN_LIGHT_SUN);
    source->colour = {0.1f, 0.2f, 0.3f, 0.4f};
    source->sun->latitude = 60;
    source->selective = 1;
    source->include = 0;
    source->selectiveCount = 2;
    source->selectiveList = static_cast<int32_t *>(VN_calloc(2, sizeof(int32_t)));
    source->elemIndex = 7;
    source->userData = static_cast<__VN_UserNode *>(VN_calloc(1, sizeof(__VN_UserNode)));
    source->userData->tag = stringCopy("note");

    const VN_DuplicSettings former = VN_glbDuplic;
    // User data is copied only when this global setting asks for it, so the second copy has none.
    VN_glbDuplic.userDataDup = 1;
    light *copy = VN_lightCopy(source);
    VN_glbDuplic.userDataDup = 0;
    light *bare = VN_lightCopy(source);
    VN_glbDuplic = former;
    // With the source gone, the checks below read what the copies hold themselves.
    VN_lightDispose(source);

    EXPECT_EQ(VN_LIGHT_SUN, copy->type);
    EXPECT_EQ(0.4f, copy->colour.alpha);
    EXPECT_STREQ("Location", copy->sun->location);
    EXPECT_EQ(60, copy->sun->latitude);
    EXPECT_EQ(1, copy->selective); // lights no model until models are selected for it
    EXPECT_EQ(0, copy->include);
    EXPECT_EQ(nullptr, copy->selectiveList);
    EXPECT_EQ(-1, copy->elemIndex);
    EXPECT_STREQ("note", copy->userData->tag);
    EXPECT_EQ(nullptr, bare->userData);
    VN_lightDispose(copy);
    VN_lightDispose(bare);
}

TEST_F(Lights, ACopyTakesTheShapeThatItsAreaHas)
{
    const struct {
        // The type decides how many of the floats count: four corners of three for a rectangle, a
        // radius for a sphere, an axis and a radius for a disk. Counting the 3s in the copy shows
        // how many were taken over.
        int type, copied;
    } cases[] = {
        {VN_AREA_RECTANGLE, 12}, {VN_AREA_SPHERE, 1}, {VN_AREA_DISK, 4}, {VN_AREA_NOT_CHOSEN, 0}, {-1, 0}};
    for (const auto &c : cases) {
        light *source = VN_lightAllocate(VN_LIGHT_POINT);
        source->areaType = c.type;
        for (float &value : source->areaShape)
            value = 3;
        light *copy = VN_lightCopy(source);
        int copied = 0;
        for (float value : copy->areaShape)
            copied += value == 3;
        EXPECT_EQ(c.copied, copied);
        VN_lightDispose(source);
        VN_lightDispose(copy);
    }
}

TEST_F(Sun, StandsWhereTheAlmanacSays)
{
    constexpr int64_t day = 86400, noon = day / 2;
    constexpr int64_t solstice = 740620800, equinox = 764121600; // 21 June 1993 and 20 March 1994, at 0:00
    // At noon the altitude is 90 degrees minus the latitude plus the sun's declination, which is
    // about 23.4 degrees in June and -23.4 in December. That gives 68.4 and 21.6 degrees at 45
    // north.
    const struct {
        const char *what;
        int64_t time;
        int latitude; // in minutes of arc; the clock is that of 7.5 degrees east
        float altitude;
        bool south;
    } cases[] = {
        {"summer, 45 north", solstice + noon, 45 * 60, 90 - 45 + 23.4f, true},
        {"winter, 45 north", solstice + noon + 183 * day, 45 * 60, 90 - 45 - 23.4f, true},
        {"equinox, equator", equinox + noon, 0, 90, true},
        {"summer, 45 south", solstice + noon, -45 * 60, 90 - 45 - 23.4f, false},
        {"half degrees count", equinox + noon, 45 * 60 + 30, 44.5f, true},
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        const VN_Vector position = at(c.time, c.latitude, 450);
        EXPECT_NEAR(20, length(position), 0.001);
        EXPECT_NEAR(c.altitude, asinf(position.y / 20) * 180 / M_PI,
                    2); // the clock difference turns the sun a little
        // With the sun overhead, z is almost zero and its sign says nothing.
        if (c.altitude < 89) {
            EXPECT_EQ(c.south, position.z > 0);
        }
    }

    // On 13 October the sun is 3.2 degrees ahead of the clock. At the equator, that is how far it has gone west.
    const VN_Vector october = at(solstice + noon + 114 * day, 0, 450);
    // Overhead is +Y and west is -X, so this is the angle from the zenith, negative towards the
    // west.
    EXPECT_NEAR(-3.2, atan2f(october.x, october.y) * 180 / M_PI, 0.1);

    EXPECT_GT(at(solstice + noon - 3 * 3600, 45 * 60, 450).x, 0) << "it rises on the side of +X";
    EXPECT_LT(at(solstice + noon + 3 * 3600, 45 * 60, 450).x, 0);
}

// Latitudes up to 24 degrees cover those where the sun can pass overhead. Steps of 89 hours reach
// every hour of the day, since 89 and 24 have no common factor. A NaN would fail the comparison as
// well.
TEST_F(Sun, IsAPlaceForEveryTimeAndNowhereWithoutSettings)
{
    // With the sun overhead, rounding must not give the arc sine a value above 1
    for (int latitude = -24 * 60; latitude <= 24 * 60; latitude += 7)
        for (int64_t hour = 0; hour < 366 * 24; hour += 89)
            ASSERT_NEAR(20, length(at(725846400 + hour * 3600, latitude, 450)), 0.001);

    // A light without sun settings gets the fixed position (1, 1, 1).
    light *point = VN_lightAllocate(VN_LIGHT_POINT);
    VN_Vector position;
    VN_lightSunGetPosition(point, &position);
    EXPECT_EQ(0, length(position - VN_Vector{1, 1, 1}));
    VN_lightDispose(point);
}
