/*
 * Opens the channel dialogs and plays a user's actions in them. A test fills user.dialogs with one
 * list of actions for each dialog that it expects, calls the function that opens the first one,
 * and then checks the setup, the scene or user.seen. That has an entry for each action, with what
 * the dialog showed when the action came. The fixture begins with two drivers and one connection,
 * and tests that need another setup clear it first.
 */
#include <algorithm>

#include "core/channel/chn_take.h"
#include "core/database/dbdir.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "dialogs/channel_calibration.h"
#include "dialogs/channel_connections.h"
#include "dialogs/channel_driver_settings.h"
#include "dialogs/channel_drivers.h"
#include "dialogs/database_browser.h"
#include "dialogs/expression.h"
#include "dialogs/load_a_take.h"
#include "dialogs/record_takes.h"
#include "dialogs/save.h"
#include "editor/anim/expression.h"
#include "editor/devices/channel.h"
#include "editor/devices/dialogs.h"
#include "platform/irix/clock.h"
#include "tests/editor/devices/channel_scene.h"
#include "tests/editor/dialog_user.h"

// The dialogs, with a simulated user
class ChannelDialogs : public ChannelScene
{
  protected:
    void SetUp() override
    {
        ChannelScene::SetUp();
        _vn_ChnDrv glove = driver("glove", {"thumb", "index"}), lamp = driver("lamp", {"light"});
        // Only an output can be the target of a connection such as "CHN lamp.light = ball.etrny";
        // the glove's channels stay inputs and serve as sources.
        lamp.dofs[0].type = VN_CHN_OUTPUT;
        add(glove);
        add(lamp);
        ASSERT_TRUE(connect("ball.etrnx = CHN glove.thumb"));
        user.begin();
    }
    void TearDown() override
    {
        // A list that is left over means that an expected dialog didn't open.
        EXPECT_TRUE(user.dialogs.empty());
        user.end();
        ChannelScene::TearDown();
    }

    // Returns the row that shows this parameter in the dialogs.
    int rowOf(const std::string &parameter)
    {
        // A name that isn't in the list gives the size of the list, one past the last row, so
        // callers must compare the result with that size.
        const std::vector<std::string> all = vn_chnParameters(nodeOf(ball));
        return int(std::ranges::find(all, parameter) - all.begin());
    }

    DialogUser user;
};

// Opens the dialog of the drivers three times: a removal that is cancelled must change nothing,
// then settings and calibration are typed in nested dialogs, and at last the removal is accepted
// and takes the driver's connection with it.
TEST_F(ChannelDialogs, DriversAreRemovedAndCalibrated)
{
    using enum dialogs::channel_drivers::Item;
    user.dialogs = {{{DRIVERS, 0}, {REMOVE}, {CANCEL}}};
    VN_dialogChnGlobalSetup();
    ASSERT_EQ(2u, vn_vantChn->drivers.size()) << "cancelled";
    EXPECT_EQ("ball.etrnx = CHN glove.thumb|", formulas());
    EXPECT_EQ(
        "on   I    glove                           Local, on   O    lamp                            Local",
        user.seen[0][DRIVERS]);
    EXPECT_NE(std::string::npos, user.seen[0][CONNECTIONS].find("CHN glove.thumb"));

    using namespace dialogs;
    // A nested dialog uses the next list, and the dialog that opened it goes on with the one after
    // that. So the first, third and fifth lists belong to the same main dialog, the second to the
    // settings and the fourth to the calibration.
    user.dialogs = {
        {{DRIVERS, 0}, {SETTINGS}},
        {{channel_driver_settings::AT_FREQUENCY},
         {channel_driver_settings::REMOTE},
         DialogUser::typed(channel_driver_settings::HOST, "there"),
         DialogUser::typedThen(channel_driver_settings::FREQUENCY, "25", channel_driver_settings::OK)},
        {{CHANNELS, 1}, {CHANNELS, 1}}, // a double click
        {{channel_calibration::ON},
         DialogUser::typed(channel_calibration::SCALE, "2"),
         DialogUser::typed(channel_calibration::MINIMUM, "7"),
         DialogUser::typedThen(channel_calibration::MAXIMUM, "3", channel_calibration::OK)},
        {{OK}}};
    // This time passes only when the code under test sleeps, so a slow machine can't pull the two
    // clicks apart. It is static so that the lambdas can use it without a capture, and is
    // therefore set to 0 for each run of the test.
    static double passed; // a double click is quick on any machine
    passed = 0;
    // setClock returns the clock that it replaces, so this is the former one, which is put back
    // after the dialog.
    const irix::Clock clock =
        irix::setClock({[] { return passed; }, [](double seconds) { passed += seconds; }});
    VN_dialogChnGlobalSetup();
    irix::setClock(clock);
    EXPECT_EQ("there", vn_vantChn->drivers[0].remoteHost);
    EXPECT_EQ(25, vn_vantChn->drivers[0].frequency);
    // The maximum was typed as 3 while the minimum was 7, so it is raised to 7. Row 1 of the
    // channels is the glove's second one, index.
    EXPECT_EQ(7, vn_vantChn->drivers[0].dofs[1].max) << "not below the least";

    user.dialogs = {{{DRIVERS, 0}, {REMOVE}, {OK}}};
    VN_dialogChnGlobalSetup();
    ASSERT_EQ(1u, vn_vantChn->drivers.size());
    EXPECT_EQ("", formulas());
}

TEST_F(ChannelDialogs, ObjectsAreConnected)
{
    using enum dialogs::channel_connections::Item;
    const std::vector<std::string> all = vn_chnParameters(nodeOf(ball));
    ASSERT_LT(rowOf("ball.etrnx"), int(all.size()));
    // The actions below choose rows by number and all[1] is read, so the list must be long enough
    // first.
    ASSERT_GT(all.size(), 8u);
    // Row 1 of the targets and row 1 of the sources are joined. The scale typed afterwards belongs
    // to the new connection, which gives "3 * CHN glove.index" and leaves the first formula as it
    // was.
    user.dialogs = {{{TARGETS, 1}, {SOURCES, 1}, {CONNECT}, DialogUser::typed(SCALE, "3"), {OK}}};
    VN_dialogChnItemSetup();
    EXPECT_EQ("ball.etrnx = CHN glove.thumb|" + all[1] + " = 3 * CHN glove.index|", formulas());

    // A number must go to the connection beside which it was typed.
    user.dialogs = {{{CONNECTIONS, 1}, {CONNECTIONS, 0, "2", SCALE}, {OK}}};
    // The 2 is typed while connection 1 is selected, in the same action that selects connection 0.
    // It must replace the 3 of connection 1 and not become a factor of the first formula.
    VN_dialogChnItemSetup();
    EXPECT_EQ("ball.etrnx = CHN glove.thumb|" + all[1] + " = 2 * CHN glove.index|", formulas());

    user.dialogs = {{{REMOVE}, {OK}}}; // the first one is selected
    VN_dialogChnItemSetup();
    EXPECT_EQ(all[1] + " = 2 * CHN glove.index|", formulas());
}

// The accepted text has the messages.
TEST_F(ChannelDialogs, TellThatOneObjectMustBeSelected)
{
    using enum dialogs::channel_connections::Item;
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    nodeOf(shown("box"))->selected = VN_SELECTED_NODE;
    // In the first pass the box is selected beside the ball from SetUp, in the second one nothing
    // is.
    for (const int selected : {2, 0}) {
        if (!selected)
            selectOnly(nullptr);
        user.dialogs = {{{CANCEL}}};
        VN_dialogChnItemSetup();
    }
}

// Formulas of objects can only drive objects; channels are set by connections.
TEST_F(ChannelDialogs, NoFormulaOfAnObjectDrivesAChannel)
{
    using enum dialogs::expression::Item;
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, nodeOf(ball), VN_ONLY_NODE);
    // The refused target keeps the dialog open, so the script needs a third action to leave it.
    // The entry of that action, seen[2], is the one that has the message about the second.
    user.dialogs = {{DialogUser::typedThen(FORMULA, "5", CHECK),
                     DialogUser::typedThen(TARGET, "CHN lamp.light", OK),
                     {CANCEL}}};
    EXPECT_EQ(VN_expressDialogBox(VN_EXPRDIALOG_ELEMENT, nullptr), 0);
    ASSERT_EQ(user.seen.size(), 3u);
    EXPECT_NE(user.seen[2][MESSAGE].find("must be a parameter"), std::string::npos) << user.seen[2][MESSAGE];
}

TEST_F(ChannelDialogs, ListWhatCanBeAnimated)
{
    for (int i = 0; i < 3; ++i)
        VN_modelAddDefinition(ball, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    // Weights are listed only as shpwgt_0 and shpwgt_1, which agrees with the 2 given to
    // VN_checkShapeWeightFcurve and not with the three meshes added above.
    ball->shapeInterp = VN_SHAPES_WEIGHTED;
    VN_checkShapeWeightFcurve(ball, 2);
    std::string all;
    for (const std::string &name : vn_chnParameters(nodeOf(ball)))
        all += name + " ";
    EXPECT_EQ(
        "ball.etrnx ball.etrny ball.etrnz ball.rotx ball.roty ball.rotz ball.scalx ball.scaly ball.scalz "
        "ball.mdpath ball.nvisib ball.bvisib ball.matte ball.bmatte ball.shpwgt_0 ball.shpwgt_1 ",
        all);
}

// Long names are shortened in the middle, so that the parameter stays readable.
TEST_F(ChannelDialogs, RowsTellTheParameters)
{
    using enum dialogs::channel_drivers::Item;
    // The formula below names the object, so its name must stay exactly as given.
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    shown("a_ball_with_a_very_long_name_of_its_own");
    ASSERT_TRUE(connect("a_ball_with_a_very_long_name_of_its_own.rotz = CHN glove.thumb"));
    user.dialogs = {{{CANCEL}}};
    VN_dialogChnGlobalSetup();
    // The first 12 characters of the name stay, then come three dots and the whole parameter.
    EXPECT_NE(std::string::npos, user.seen[0][CONNECTIONS].find("-> a_ball_with_...rotz"))
        << user.seen[0][CONNECTIONS];
}

// Saves a setup into the database and loads it. The objects that it drives must then be selected, as a run needs them.
TEST_F(ChannelDialogs, SetupsAreSavedAndLoaded)
{
    using enum dialogs::database_browser::Item;
    VN_elemdictInit(&VN_dbed);
    VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
    VN_DbInfo *database = nullptr;
    const std::string path = folder / "db";
    VN_dbCreateDatabase(vn_currentDict(), &VN_dbdir, &database, &VN_cid, "db", path.c_str(), folder.c_str(),
                        /*writeList=*/0);
    // Saving and loading must use the same database, so that the dialog below finds what was just
    // saved.
    VN_pDbiin = VN_pDbiout = database;
    *vn_vantChn = {};
    // The fixture's glove and lamp have no programs, and a setup whose drivers are missing can't
    // be loaded, so only an installed driver is used here.
    addInstalled("mouse");
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    __VN_Model *box = shown("box");
    ASSERT_TRUE(connect("ball.etrnx = CHN mouse.x"));
    ASSERT_TRUE(connect("box.etrny = CHN mouse.y"));
    user.dialogs = {{{dialogs::save::SAVE}}};
    VN_dialogChnSetupSave();
    VN_dialogChnReset(/*ask=*/0);
    // With nothing selected, the check of both nodes below can only succeed if loading selects
    // them.
    selectOnly(nullptr);
    user.dialogs = {{DialogUser::typed(NAME, "default"), {OK}}};
    EXPECT_EQ(1, VN_dialogChnSetupGet(/*keepDrivers=*/0)) << said();
    EXPECT_EQ("ball.etrnx = CHN mouse.x|box.etrny = CHN mouse.y|", formulas());
    EXPECT_TRUE(nodeOf(ball)->selected && nodeOf(box)->selected);

    // Drivers that are kept keep their calibration, and must be those of the file.
    for (const bool fits : {true, false}) {
        // The saved file doesn't have this 5, so finding it after the dialog shows that the
        // calibration of the file wasn't taken. In the second pass a further driver makes the
        // setup differ from the file, and loading must be refused.
        vn_vantChn->drivers[0].dofs[0].scale = 5;
        if (!fits)
            add(driver("other", {"x"}));
        user.dialogs = {{DialogUser::typed(NAME, "default"), {OK}}};
        EXPECT_EQ(fits, VN_dialogChnSetupGet(/*keepDrivers=*/1));
        EXPECT_EQ(5, vn_vantChn->drivers[0].dofs[0].scale);
    }

    // A setup whose drivers are missing changes nothing.
    *vn_vantChn = {};
    // This setup is written over the saved one, so that the entry "default" now asks for a driver
    // that has no program. The setup made afterwards differs from both, so that any change by the
    // failed loading would be noticed.
    add(driver("lost", {"x"}));
    for (const auto &file : std::filesystem::recursive_directory_iterator(path))
        if (file.path().extension() == ".chn") {
            EXPECT_TRUE(vn_chnWriteSetup(file.path().c_str(), *vn_vantChn));
        }
    *vn_vantChn = {};
    addInstalled("mouse");
    ASSERT_TRUE(connect("box.etrny = CHN mouse.y"));
    vn_chnValidate(*vn_vantChn);
    user.dialogs = {{DialogUser::typed(NAME, "default"), {OK}}};
    EXPECT_EQ(0, VN_dialogChnSetupGet(/*keepDrivers=*/0));
    EXPECT_EQ("box.etrny = CHN mouse.y|", formulas());

    VN_dbDatabaseDelete(&VN_dbdir, database, /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                        /*listDir=*/nullptr);
    // The database is gone after the deletion, so the global pointers to it must not stay.
    VN_pDbiin = VN_pDbiout = nullptr;
    VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
}

TEST_F(ChannelDialogs, ConnectionsMoveToOtherTargets)
{
    using enum dialogs::channel_connections::Item;
    // The connection is switched off first, to show that a move changes the target and keeps the
    // other settings.
    vn_vantChn->items[0].active = false;
    // MOVE comes before the choice of the row, which then becomes the new target of the
    // connection.
    user.dialogs = {{{MOVE}, {TARGETS, 1}, {OK}}};
    VN_dialogChnItemSetup();
    EXPECT_EQ(vn_chnParameters(nodeOf(ball))[1] + " = CHN glove.thumb|", formulas());
    EXPECT_FALSE(vn_vantChn->items[0].active) << "still";

    ASSERT_TRUE(connect("CHN lamp.light = ball.etrny"));
    user.dialogs = {{{CONNECTIONS, 1}, {CONNECTIONS, 0}, {OK}}};
    // Entries of the dialog before would shift the numbers used below. Entry 1 shows the state
    // after connection 1 was chosen, and entry 2 the state after connection 0 was.
    user.seen.clear();
    VN_dialogChnItemSetup();
    EXPECT_EQ("[CHN lamp.light]", user.seen[1][TARGETS]) << "the lists follow";
    EXPECT_EQ("1", user.seen[2][FIRST_MODE]);
}

TEST_F(ChannelDialogs, TakesAreLoaded)
{
    VN_ChnTakeData take;
    take.driverName = "glove";
    take.numDofs = 2;
    // Each row begins with its time, so the thumb goes from 0 to 1 within one second.
    take.rows = {{0, 0, 0, 0}, {1, 0, 1, 1}};
    ASSERT_TRUE(vn_chnWriteTake(folder / "glove.00.chd", take));
    using enum dialogs::load_a_take::Item;
    user.dialogs = {{DialogUser::typed(FOLDER, folder), {RESCAN}, {OK}}};
    VN_dialogChnLoadTakeData();
    EXPECT_EQ("1.000000", user.seen.back()[END]);
    // Frame 16 is 15 frames, or half a second, after the first one, so the thumb is halfway from 0
    // to 1.
    at(1 + 15);
    EXPECT_NEAR(0.5, ball->trans.x, 1e-3);
}

TEST_F(ChannelDialogs, TakesAreKeptWhereTheUserSays)
{
    using enum dialogs::record_takes::Item;
    // The first OK is refused because of the directory and leaves the dialog open, so the
    // correction belongs to the same list of actions.
    user.dialogs = {{DialogUser::typed(DIRECTORY, "/nowhere"),
                     {OK}, // it can't be written
                     DialogUser::typed(DIRECTORY, folder),
                     DialogUser::typed(NAME, "walk"),
                     {AS_BINARY},
                     DialogUser::typedThen(NUMBER, "7", OK)}};
    VN_dialogChnTakeRecordSetup();
    EXPECT_EQ(folder / "walk.CHD", vn_chnTakeFolder(*vn_vantChn));
    EXPECT_EQ(7, vn_vantChn->takeNumber);
    // The file type is a global variable, so the check also sets it back for later tests.
    EXPECT_EQ(VN_CHNTAKE_BINARY, std::exchange(vn_chnSaveFileType, VN_CHNTAKE_ASCII));
}

TEST_F(ChannelDialogs, PlacesOfTakesAreUnderstood)
{
    const std::string walk = folder / "walk.CHD";
    // An existing take 7 makes 8 the next free number for walk.CHD. A path inside TAKE.0003 keeps
    // its own number 3, although no such folder exists.
    std::filesystem::create_directories(walk + "/TAKE.0007");
    struct {
        std::string path, directory, name;
        int number;
    } const rows[] = {{walk + "/TAKE.0003/glove.00.chd", folder, "walk", 3},
                      {walk, folder, "walk", 8},
                      {folder, folder, "default", 1},
                      {folder / "a.CHDx", folder / "a.CHDx", "default", 1}};
    // A folder that isn't a place of takes gives the name "default" and the number 1. "a.CHDx" is
    // such a folder, as .CHD must be the whole ending.
    for (const auto &row : rows) {
        const vn_TakeName place = vn_takeNameOfPath(row.path);
        EXPECT_EQ(row.directory, place.directory) << row.path;
        EXPECT_EQ(row.name, place.name) << row.path;
        EXPECT_EQ(row.number, place.number) << row.path;
    }
}
