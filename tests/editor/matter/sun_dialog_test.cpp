/*
 * Drives the sun position dialog with a simulated user and checks the light it leaves behind,
 * along with the stored list of locations. Each test has its own home and resource directories and
 * a fixed time zone, so files and local hours don't depend on the machine. `use` queues the
 * answers, one inner list for each stretch of a dialog, and then runs the dialog on `sun`. Angles
 * are kept in minutes, with south and west negative.
 */
#include <gtest/gtest.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>

#include <filesystem>
#include <fstream>

#include "core/matter/light.h"
#include "core/matter/light/locations.h"
#include "core/matter/light_types.h"
#include "core/system/event.h"
#include "dialogs/date_presets.h"
#include "dialogs/locations.h"
#include "dialogs/sun_position.h"
#include "editor/matter/light.h"
#include "tests/editor/dialog_user.h"

using namespace dialogs;
using enum dialogs::sun_position::Item;

// A home directory of its own, and a sun there. The clock is that of a place with summer time.
class SunTest : public testing::Test
{
  protected:
    std::string home = testing::TempDir() + "/sun_home";
    // Taken when the fixture is constructed, before SetUp redirects these globals, and put back in
    // TearDown.
    char *formerHome = VN_homedir, *formerResources = VN_resdir;
    light *sun = nullptr;
    PresentUser user;

    void SetUp() override
    {
        // Removes what an aborted run may have left.
        std::filesystem::remove_all(home);
        std::filesystem::create_directories(home + "/shipped");
        shipped = home + "/shipped";
        // The globals point into the two strings, which therefore must not be modified while a
        // test runs.
        VN_homedir = home.data();
        VN_resdir = shipped.data();
        // One hour ahead of UTC, and two from the last Sunday in March to the last in October.
        // tzset makes the C library take it up.
        setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
        tzset();
        sun = VN_lightAllocate(VN_LIGHT_SUN);
    }
    void TearDown() override
    {
        VN_lightDispose(sun);
        VN_homedir = formerHome;
        VN_resdir = formerResources;
        unsetenv("TZ");
        tzset();
        std::filesystem::remove_all(home);
    }
    std::string shipped;

    void use(std::deque<std::deque<DialogUser::Action>> dialogs)
    {
        user.dialogs = std::move(dialogs);
        VN_displaySunPositionDialog(sun, /*canChangeLocation=*/1);
    }
};

TEST_F(SunTest, LocationsAreReadByLineAndKept)
{
    // Two of the five lines are valid. The others lack angles, have 60 minutes, or give a latitude
    // with E. In "A/B" the slash belongs to the name, as the angles are split off from the end.
    std::ofstream(shipped + "/Location.rsrc") << "Quebec/46 49 N/71 13 W\nNo angles\nWrong/46 60 N/71 13 W\n"
                                                 "Turned/46 10 E/71 13 W\nA/B/0 30 S/0 00 E\n";
    std::vector<vn_Location> list = vn_locationListRead();
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(vn_locationRow(list[0]), "A/B                          0 30 S    0 00 E");
    EXPECT_EQ(vn_locationRow(list[1]), "Quebec                      46 49 N   71 13 W");

    // Putting an existing name replaces its entry. Both long names are cut to the same 25
    // characters, so the second replaces the first and three entries remain.
    vn_locationListPut(&list, {"Quebec", 1, 2});
    vn_locationListPut(&list, {"A name that is longer than a row has room for", -60, -90});
    vn_locationListPut(&list, {"A name that is longer than another", -60, -90});
    EXPECT_EQ(3u, list.size()) << "rows have no room for the difference";
    ASSERT_TRUE(vn_locationListWrite(list));
    // Once a list was written to the home directory, the shipped one is ignored.
    std::ofstream(shipped + "/Location.rsrc") << "Other/1 00 N/1 00 E\n"; // no longer read
    const std::vector<vn_Location> again = vn_locationListRead();
    ASSERT_EQ(again.size(), 3u);
    EXPECT_EQ(again[0].name, "A name that is longer tha");
    EXPECT_EQ(again[0].longitude, -90);
    EXPECT_EQ(again[2].latitude, 1);
}

TEST_F(SunTest, AHourIsThatOfTheClockInSummerToo)
{
    // Typing 25 as the hour is corrected to 23. The noon typed later must be noon on the clock,
    // although July has summer time.
    use({{DialogUser::typed(NAME, "Oslo"),
          DialogUser::typed(LATITUDE, "59 55 N"),
          DialogUser::typed(LONGITUDE, "10 45 E"),
          DialogUser::typed(HOUR, "25"),
          DialogUser::typed(MONTH, "7"),
          DialogUser::typed(HOUR, "12"),
          {OK}}});
    const time_t time = sun->sun->time;
    const tm *local = localtime(&time);
    EXPECT_EQ(local->tm_hour, 12);
    // Months count from 0, so 6 is July.
    EXPECT_EQ(local->tm_mon, 6);
    EXPECT_STREQ(sun->sun->location, "Oslo");
    EXPECT_EQ(sun->sun->latitude, 59 * 60 + 55);
    EXPECT_GT(sun->position.y, 5) << "at noon in July it stands high";
    // Entry 5 shows the dialog as it was before the sixth action, which types 12.
    EXPECT_EQ(user.seen[5][HOUR], "23") << "there is no hour 25";
}

TEST_F(SunTest, ALightThatBecomesASunBeginsAtAKnownTime)
{
    light *lamp = VN_lightAllocate(VN_LIGHT_POINT);
    ASSERT_FALSE(lamp->sun);
    user.dialogs = {{{OK}}}; // the accepted text tells the proposed time
    VN_displaySunPositionDialog(lamp, /*canChangeLocation=*/1);
    ASSERT_TRUE(lamp->sun);
    const time_t time = lamp->sun->time;
    // Day 0 of the year is January 1.
    EXPECT_EQ(localtime(&time)->tm_yday, 0);
    VN_lightDispose(lamp);
}

TEST_F(SunTest, AnIncompleteLocationIsRefused)
{
    // The refused OK leaves the dialog open, so the user still needs CANCEL to get out, and the
    // sun must keep its former values.
    const int64_t former = sun->sun->time;
    user.readsMessages = true;
    use({{DialogUser::typed(LONGITUDE, "10 45 X"), {OK}, {CANCEL}}});
    ASSERT_EQ(user.asked.size(), 1u);
    EXPECT_TRUE(user.asked[0].starts_with("The longitude is incorrect.")) << user.asked[0];
    EXPECT_EQ(sun->sun->time, former);
    EXPECT_EQ(sun->sun->longitude, 0);
}

TEST_F(SunTest, ListsGiveLocationsAndDatesAndLoseWhatIsDeleted)
{
    // Rows are sorted by name, so Here is 0 and There is 1. A button that opens a list ends one
    // inner list of answers; the next one is for the opened list, and the one after it continues
    // the sun dialog.
    std::ofstream(shipped + "/Location.rsrc") << "Here/1 00 N/1 00 E\nThere/2 00 S/3 00 W\n";
    // "There" is chosen, "Here" is deleted, and another deletion is cancelled.
    use({{{CHOOSE_LOCATION}},
         {{locations::LIST, 1}, {locations::OK}},
         {{CHOOSE_LOCATION}},
         {{locations::LIST, 0}, {locations::DELETE}, {locations::OK}},
         {{CHOOSE_LOCATION}},
         {{locations::LIST, 0}, {locations::DELETE}, {locations::CANCEL}},
         {{PRESET_DATE}},
         {{date_presets::LIST, 3}, {date_presets::OK}},
         {{OK}}});
    EXPECT_STREQ(sun->sun->location, "There");
    // 3 00 W is 3 * 60 minutes, negative for west.
    EXPECT_EQ(sun->sun->longitude, -180);
    const time_t time = sun->sun->time;
    const tm *local = localtime(&time);
    // Row 3 of the preset dates gives December 21; months count from 0.
    EXPECT_EQ(local->tm_mon, 11);
    EXPECT_EQ(local->tm_mday, 21);
    // Here is gone for good. The second deletion hit There, by then row 0, but cancelling kept it.
    const std::vector<vn_Location> left = vn_locationListRead();
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].name, "There");
}
