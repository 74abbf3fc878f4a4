/*
 * Exercises the setup of channel drivers and connections kept in vn_vantChn, from building and
 * editing it to saving, loading and merging, and then the recorded takes that can be turned into
 * keys. A typical test fills the setup with add() and connect(), calls the editor and compares
 * formulas(), where each connection's text ends in "|", with the expected string. Loading a setup
 * into the scene takes three calls in a fixed order: VN_chnSetupGet, VN_chnUpdateItems and
 * VN_chnSetupMerge. Messages for the user collect in said(), so a test that goes through several
 * cases clears it before each one.
 */
#include "core/channel/chn_take.h"
#include "core/database/listnode.h"
#include "core/model/history.h"
#include "core/system/event.h"
#include "core/system/text.h"
#include "editor/devices/channel.h"
#include "editor/devices/take_load.h"
#include "tests/editor/devices/channel_scene.h"
#include "tests/editor/view/pointer.h"
#include "tests/one_command.h"

using ChannelSetupTest = ChannelScene;

// A scene must restore drivers and connections, even on a machine where the drivers aren't installed.
TEST_F(ChannelSetupTest, IsSavedAndLoaded)
{
    // Two drivers share the name glove, so a connection has to tell them apart by a suffix, as
    // glove_1.thumb does below.
    _vn_ChnDrv glove = driver("glove", {"thumb", "index"}), other = driver("glove", {"thumb"}), lamp;
    glove.dofs[0].scale = 2;
    glove.runMode = VN_CHN_FREQUENCY;
    glove.frequency = 25;
    glove.parameters = "_DATA\nport /dev/ttyS0\n_END\n";
    other.on = false;
    other.remote = VN_CHN_BROADCAST;
    other.remoteHost = "studio";
    lamp = driver("lamp", {"light"});
    lamp.dofs[0].type = VN_CHN_OUTPUT;
    for (const _vn_ChnDrv &each : {glove, other, lamp})
        add(each);
    ASSERT_TRUE(connect("ball.etrnx = 2 * CHN glove_1.thumb + 1"));
    ASSERT_TRUE(connect("CHN lamp.light = ball.etrny"));
    vn_vantChn->items[0].active = false;
    vn_vantChn->tracesValues = true;
    vn_chnValidate(*vn_vantChn);
    const std::string before = formulas(), file = folder / "scene.chn";
    ASSERT_EQ(1, VN_chnSetupSave(file.c_str()));

    *vn_vantChn = {};
    // The setup was emptied just before, so whatever is found from here on must come from the
    // file.
    VN_chnSetupGet(file.c_str());
    VN_chnUpdateItems(/*newOnly=*/0);
    EXPECT_EQ(1, VN_chnSetupMerge());
    EXPECT_EQ("", said());
    EXPECT_EQ(before, formulas());
    EXPECT_TRUE(vn_vantChn->tracesValues);
    const std::vector<_vn_ChnDrv> &drivers = vn_vantChn->drivers;
    ASSERT_EQ(3u, drivers.size());
    EXPECT_EQ(2, drivers[0].dofs[0].scale);
    EXPECT_EQ(VN_CHN_FREQUENCY, drivers[0].runMode);
    EXPECT_EQ(25, drivers[0].frequency);
    // The parameters span several lines and must come back unchanged, with the _DATA and _END
    // lines around them.
    EXPECT_EQ(glove.parameters, drivers[0].parameters);
    EXPECT_FALSE(drivers[1].on);
    EXPECT_EQ("studio", drivers[1].remoteHost);
    EXPECT_EQ(VN_CHN_OUTPUT, drivers[2].dofs[0].type);
    EXPECT_FALSE(vn_vantChn->items[0].active);
}

// A scene's first save gives its prefix to all elements. Connections name it in their texts.
TEST_F(ChannelSetupTest, APrefixIsNothingToUndo)
{
    add(driver("glove", {"thumb"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN glove.thumb"));
    vn_chnValidate(*vn_vantChn);
    // Steps are counted from here, so that building the setup above doesn't add to the numbers
    // expected below.
    VN_historyDispose();
    VN_historySetActive(1);
    inOneCommand([&] { VN_strSet(&vn_elementOf(ball)->listNode->prefix, "town"); });
    EXPECT_EQ("town-ball.etrnx = CHN glove.thumb|", formulas());
    EXPECT_EQ(0, vn_historySteps());

    // The same kind of command with a real change to a connection does give a step. This shows
    // that the zero above isn't due to a history that records nothing.
    inOneCommand([&] { vn_vantChn->items[0].active = false; });
    EXPECT_EQ(1, vn_historySteps());
    VN_historyUndoRedo(VN_UNDO);
    EXPECT_TRUE(vn_vantChn->items[0].active);
    VN_historyDispose();
}

// Broken files are loaded over a setup with one driver and one connection, which must come through
// each of them.
TEST_F(ChannelSetupTest, KeepsWhatAFileCannotReplace)
{
    add(driver("glove", {"thumb"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN glove.thumb"));
    const std::string start = "CHANNELS 3.51\n",
                      rest = "REMOTE 0 x\ny\nRUNMODE SYNCED DEFAULT\n_DATA\n_END\n";
    // The first two texts fail at the header. The others have a proper header, followed by a
    // driver given as a path, a negative or huge number of channels, an item without its closing
    // quote, an item that names an unknown driver, or a channel that has no driver before it and
    // data without an end.
    for (const std::string &text :
         {std::string("nonsense"), std::string("CHANNELS x"), start + "DRIVER ON ../../bin/sh 1\n" + rest,
          start + "DRIVER ON a -5\n" + rest, start + "DRIVER ON a 100000000\n" + rest,
          start + "ITEM ON \"CHN nobody.x = 1", start + "ITEM ON \"ball.etrnx = CHN nobody.x\"\n",
          start + "CHANNEL 7 0 1 0 1 ON I NO x\nCALIBRATE\n_DATA"}) {
        said().clear();
        writeFile("bad.chn", text);
        VN_chnSetupGet((folder / "bad.chn").c_str());
        VN_chnUpdateItems(/*newOnly=*/1);
        // A proper header begins a new setup, so at this point there are no drivers, and the
        // former ones come back with VN_chnSetupMerge. Without that header nothing is replaced,
        // and the one driver is still in place.
        EXPECT_EQ(text.starts_with(start) ? 0u : 1u, vn_vantChn->drivers.size())
            << "a new one has the mouse" << text;
        VN_chnSetupMerge();
        vn_chnValidate(*vn_vantChn);
        // Each round works on what the one before has left, so a connection lost or doubled by one
        // text would make the later rounds fail too.
        EXPECT_EQ("ball.etrnx = CHN glove.thumb|", formulas()) << text;
    }
}

// Two setups are merged: equal drivers are kept once, and connections follow their drivers.
TEST_F(ChannelSetupTest, MergesWithTheSceneBefore)
{
    add(driver("glove", {"thumb"}));
    add(driver("pedal", {"gas"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN glove.thumb"));
    ASSERT_TRUE(connect("ball.etrny = CHN pedal.gas"));
    const std::string file = folder / "scene.chn";
    VN_chnSetupSave(file.c_str());
    *vn_vantChn = {};
    // The pedal is equal to the one in the file but comes first here and second there. Connections
    // must therefore be matched to the driver itself and not to its position.
    add(driver("pedal", {"gas"}));
    _vn_ChnDrv glove = driver("glove", {"thumb"});
    // This offset makes the glove differ from the one in the file, so both are kept. With the
    // shared pedal that makes three drivers.
    glove.dofs[0].offset = 3;
    add(glove);
    ASSERT_TRUE(connect("ball.etrnx = CHN pedal.gas"));

    VN_chnSetupGet(file.c_str());
    VN_chnUpdateItems(/*newOnly=*/0);
    VN_chnSetupMerge();
    EXPECT_EQ(3u, vn_vantChn->drivers.size());
    // Both setups drive ball.etrnx, the file from glove.thumb and the scene from pedal.gas. The
    // scene's connection stays and the other is reported as a duplicate, while ball.etrny comes
    // from the file alone.
    EXPECT_EQ("ball.etrnx = CHN pedal.gas|ball.etrny = CHN pedal.gas|", formulas());
    EXPECT_NE(std::string::npos, said().find("repeated because channels do not match"));
    EXPECT_NE(std::string::npos, said().find("Duplicate channel connection"));
}

TEST_F(ChannelSetupTest, DescriptionsMayBeginWithComments)
{
    writeFile("lever", "");
    writeFile(
        "lever.drv",
        "# A lever\n#of our own\n\nCHANNEL_DRIVER 1.0\nDOF_NUM 1\n# which way\nDOF_NAME 0 turn\n_END\n");
    // The driver starts without channels, so the one found below must come from lever.drv.
    _vn_ChnDrv lever = driver("lever", {});
    ASSERT_TRUE(vn_chnDescribe(&lever)) << said();
    ASSERT_EQ(1u, lever.dofs.size());
    EXPECT_EQ("turn", lever.dofs[0].name);
}

// The folder wasn't searched at the start.
TEST_F(ChannelSetupTest, ADriverWithADialogIsChosenInAnyFolder)
{
    // The name "turn" stands in this script's output and not in crank.cus, so the channels of such
    // a driver are learned by running it. The final cat takes whatever is written to the script
    // and lets it end when its input is closed.
    writeFile("crank", "#!/bin/sh\nprintf 'DOF_NUM 1\\nDOF_NAME 0 turn\\n_END\\n'\ncat >/dev/null\n");
    // The lines under _SYMBOLS give names to items of the dialog: speed is item 1 and smooth is
    // item 2. The parameters below use these names.
    writeFile(
        "crank.cus",
        "Menu -100\nProcess crank crank\nChannels crank\n"
        "Dialog\n1, \"S\", 3, 0, 0, 0, 0, 300, 200\n1, 5, \"0\", 0, 0, 80, 20, 1, MIN, MAX, 0\n"
        "2, 3, \"\", 0, 30, 80, 50, 0\n3, 3, \"\", 0, 60, 80, 80, 0\n_SYMBOLS\nspeed 1\nsmooth 2\n_END\n"
        "_EXCLUSIVE\n_END\n");
    _vn_ChnDrv crank = driver("crank", {});
    ASSERT_TRUE(vn_chnDescribe(&crank)) << said();
    ASSERT_EQ(1u, crank.dofs.size()) << said();
    EXPECT_EQ("turn", crank.dofs[0].name);

    // The dialog shows the settings of one driver at a time.
    for (const bool on : {true, false}) {
        // The two rounds differ in each value, so a setting left in the dialog by the first would
        // show up in the second.
        crank.parameters = on ? "_DATA\nspeed 7.5\nsmooth 1\n_END\n" : "_DATA\nspeed 3\nsmooth 0\n_END\n";
        crank.on = on;
        VN_chnDrvDialogUpd(&crank);
        _vn_ChnDrv accepted = driver("crank", {});
        // The flag starts out wrong on purpose, so the check below passes only if VN_chnDrvCusOK
        // sets it from the dialog.
        accepted.on = !on;
        VN_chnDrvCusOK(&accepted);
        EXPECT_EQ(crank.parameters, accepted.parameters);
        EXPECT_EQ(on, accepted.on != 0);
    }

    // A menu's command runs it beside the others, and again in its place.
    add(driver("glove", {"thumb"}));
    // The first round adds the driver behind the glove. The second has the same effect but another
    // channel name, and must replace that driver, so the count stays at two.
    for (const char *name : {"turn", "push"}) {
        const std::string text = std::string("DOF_NUM 1\nDOF_NAME 0 ") + name + "\n_END\n";
        // The stream reads directly from the text's memory. It is declared after the text and so
        // is closed before the text is destroyed. Casting away const does no harm, because the
        // stream is opened for reading.
        const std::unique_ptr<FILE, int (*)(FILE *)> file(
            fmemopen(const_cast<char *>(text.data()), text.size(), "r"), fclose);
        VN_chnDrvCusRead(vn_chnDialogEffect(crank), file.get(), nullptr);
        ASSERT_EQ(2u, vn_vantChn->drivers.size());
        EXPECT_EQ("glove", vn_vantChn->drivers[0].name);
        EXPECT_EQ(name, vn_vantChn->drivers[1].dofs[0].name);
    }
}

TEST_F(ChannelSetupTest, ConnectionsFollowTheirDrivers)
{
    for (const char *name : {"a", "b", "c"})
        add(driver(name, {"x", "y"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN a.x + CHN b.x"));
    ASSERT_TRUE(connect("ball.etrny = CHN c.y"));
    ASSERT_FALSE(connect("ball.etrny = CHN a.y")) << "it has one";

    // Removing b also removes the connection that reads b.x, although a.x in the same formula
    // still exists. The driver c moves from position 2 to 1, and its connection has to follow.
    vn_chnRemoveDriver(*vn_vantChn, 1);
    vn_chnValidate(*vn_vantChn);
    EXPECT_EQ("ball.etrny = CHN c.y|", formulas());
    // Channels are matched by name first: y was at index 1 in c and is at index 2 in d, so the
    // connection now refers to index 2.
    ASSERT_TRUE(vn_chnReplaceDriver(*vn_vantChn, 1, driver("d", {"w", "x", "y"})));
    EXPECT_EQ("ball.etrny = CHN d.y|", formulas());
    EXPECT_EQ(2, vn_vantChn->items[0].formula.source()->leaf->data.pair[1]) << "y is the third now";
    // No channel is called y any more, so the connection keeps index 2 and reads z.
    ASSERT_TRUE(vn_chnReplaceDriver(*vn_vantChn, 1, driver("d", {"k", "x", "z"})));
    EXPECT_EQ("ball.etrny = CHN d.z|", formulas()) << "the third one has another name";
    // The drivers a and d have 2 + 3 = 5 channels. Another 995 make 1000, which is accepted, while
    // 996 would make 1001.
    EXPECT_FALSE(vn_chnAddDriver(*vn_vantChn, driver("big", std::vector<std::string>(996, "z"))));
    EXPECT_TRUE(vn_chnAddDriver(*vn_vantChn, driver("big", std::vector<std::string>(995, "z"))));

    VN_chnGrafNodeDelete(nodeOf(ball));
    EXPECT_EQ("", formulas());
}

// Formulas that do more than scale a channel stay as they are, and so do connections that are switched off.
TEST_F(ChannelSetupTest, CalibrationsAreReset)
{
    add(driver("glove", {"thumb", "index"}));
    __VN_Model *box = shown("box");
    // The box's name is read back from the model, as it may differ from the one asked for. Tests
    // that write names out in full set VN_uniqueNameFlag to 0 first.
    const std::string boxed = std::string(box->name) + ".etrnx = ", off = "ball.etrnz = 2 * CHN glove.thumb";
    // A reset drops factor and offset, so "2 * CHN glove.thumb + 3" becomes "CHN glove.thumb". The
    // first case must pass over the box, which isn't selected. The second keeps a product of two
    // channels and reports it. In the third, the connection that is switched off is the only one,
    // and it doesn't count as one that can be reset.
    const struct {
        bool selectedOnly;
        std::vector<std::string> before;
        std::string after, told;
    } cases[] = {{true,
                  {"ball.etrnx = 2 * CHN glove.thumb + 3", boxed + "2 * CHN glove.thumb"},
                  "ball.etrnx = CHN glove.thumb|" + boxed + "2 * CHN glove.thumb|",
                  "Calibration flags reset for all selected objects|"},
                 {false,
                  {"ball.etrnx = 2 * CHN glove.thumb + 3", "ball.etrny = CHN glove.thumb * CHN glove.index"},
                  "ball.etrnx = CHN glove.thumb|ball.etrny = CHN glove.thumb * CHN glove.index|",
                  "Can't reset calibration flags for \"ball.etrny\" (complex expression)|"
                  "Some objects' calibration flags couldn't be reset|"},
                 {false, {}, "", "Can't find connections having simple expressions|"}};
    for (const auto &[selectedOnly, before, after, told] : cases) {
        vn_vantChn->items.clear();
        for (const std::string &formula : before)
            ASSERT_TRUE(connect(formula)) << formula;
        ASSERT_TRUE(connect(off));
        vn_vantChn->items.back().active = false;
        // Each connection is marked as calibrated with a value of 7, so a reset can be told from a
        // connection that was left alone.
        for (channel_item_strct &connection : vn_vantChn->items) {
            connection.calibrated = true;
            connection.calibration[1] = 7;
        }
        said().clear();
        vn_chnCalibrateReset(selectedOnly);
        EXPECT_EQ(after + off + "|", formulas());
        EXPECT_EQ(told, said());
        for (size_t i = 0; i < vn_vantChn->items.size(); ++i) {
            const channel_item_strct &connection = vn_vantChn->items[i];
            // Just the first connection of a case can be reset. If the case has none of its own,
            // index 0 is the one that is switched off, and it must keep its calibration.
            const bool isReset = i == 0 && !before.empty();
            EXPECT_EQ(!isReset, connection.calibrated) << i;
            EXPECT_EQ(isReset ? 0 : 7, connection.calibration[1]) << i;
        }
    }
}

TEST_F(ChannelSetupTest, TakesAreReadAsTheyWereWritten)
{
    VN_ChnTakeData take;
    take.takeFile = "glove.00.chd";
    take.sceneName = "town";
    take.startTC = "10:00:00:00";
    take.endTC = "10:00:07:12";
    take.driverName = "glove";
    take.numDofs = 4;
    // The rows aren't in the order of their channels, and they include a negative and a small
    // value, which the text form must preserve as well as the binary one.
    take.rows = {{0.04f, 3, 17, 1.5f}, {0.5f, 0, 1, -2}, {1.25f, 1, 2, 1e-3f}};
    for (const VN_ChnTakeFileType type : {VN_CHNTAKE_ASCII, VN_CHNTAKE_BINARY}) {
        take.fileType = type;
        const std::string path = folder / "a.chd";
        ASSERT_TRUE(vn_chnWriteTake(path, take));
        VN_ChnTakeData read;
        ASSERT_TRUE(vn_chnReadTake(path, &read));
        EXPECT_TRUE(read.complete);
        EXPECT_EQ(take.takeFile, read.takeFile);
        EXPECT_EQ(take.sceneName, read.sceneName);
        EXPECT_EQ(take.driverName, read.driverName);
        EXPECT_EQ(take.startTC + take.endTC, read.startTC + read.endTC);
        ASSERT_EQ(3u, read.rows.size());
        for (size_t i = 0; i < 3; ++i) {
            EXPECT_EQ(take.rows[i].dof, read.rows[i].dof);
            EXPECT_FLOAT_EQ(take.rows[i].time, read.rows[i].time);
            EXPECT_FLOAT_EQ(take.rows[i].value, read.rows[i].value);
        }

        // In either file type, 20 bytes less may cost at most one of the three rows. Reading still
        // succeeds, and the flag "complete" tells that the end is missing.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) - 20);
        ASSERT_TRUE(vn_chnReadTake(path, &read));
        EXPECT_FALSE(read.complete) << "it was cut off";
        EXPECT_GE(read.rows.size(), 2u);
    }
    writeFile("notes.chd", "Take 3 was the best one.\n");
    VN_ChnTakeData none;
    EXPECT_FALSE(vn_chnReadTake(folder / "notes.chd", &none));

    // The next number is one past the highest, so 1 and 3 give 4 and the gap at 2 isn't filled.
    // TAKE.12 doesn't count, as it lacks the four digits. The argument "first" is a lower bound,
    // and a folder that doesn't exist gives -1.
    for (const char *name : {"TAKE.0001", "TAKE.0003", "TAKE.12"})
        std::filesystem::create_directory(folder / name);
    EXPECT_EQ(4, vn_chnNextTake(folder, /*first=*/1));
    EXPECT_EQ(5, vn_chnNextTake(folder, /*first=*/5));
    EXPECT_EQ(-1, vn_chnNextTake(folder / "none", /*first=*/1));
}

TEST_F(ChannelSetupTest, ATakeIsPlayedIntoKeys)
{
    add(driver("glove", {"thumb"}));
    ASSERT_TRUE(connect("ball.etrnx = 10 * CHN glove.thumb"));
    VN_ChnTakeData take;
    take.driverName = "glove";
    take.numDofs = 1;
    take.rows = {{1, 0, 0, 0}, {2, 0, 1, 1}, {3, 0, 2, 0}};
    ASSERT_TRUE(vn_chnWriteTake(folder / "glove.00.chd", take));
    // Second 1.5 of the take falls on frame 1, at 30 frames a second. There the thumb is halfway
    // from 0 to 1, which gives 10 * 0.5 = 5. Its peak at second 2 comes 15 frames later, at frame
    // 16, with 10 * 1 = 10.
    ASSERT_TRUE(vn_chnTakeToKeys(*vn_vantChn, folder, 1.5f, 30)) << said();
    at(1 + 15);
    EXPECT_NEAR(10, ball->trans.x, 1e-3) << "half a second later it is at its highest";
    at(1);
    EXPECT_NEAR(5, ball->trans.x, 1e-3);
}

// The connections of the ball are copied to both boxes. Connections for other parameters must stay.
TEST_F(ChannelSetupTest, ConnectionsAreCopiedFromTheObjectThatIsClicked)
{
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    __VN_Model *first = shown("first"), *second = shown("second");
    add(driver("glove", {"thumb", "index"}));
    ASSERT_TRUE(connect("ball.etrnx = 2 * CHN glove.thumb"));
    ASSERT_TRUE(connect("first.etrnx = CHN glove.index"));
    ASSERT_TRUE(connect("first.rotz = CHN glove.index"));
    vn_vantChn->items[0].active = false;
    selectOnly(nodeOf(first));
    nodeOf(second)->selected = VN_SELECTED_NODE;

    Pointer mouse;
    mouse.under = nodeOf(ball);
    // The object under the pointer is the source and the selected ones are the targets. For the
    // first box, etrnx is replaced and rotz stays. The second box had no connection and gets a new
    // one at the end, which is items[3].
    VN_chnCopySelection(&mouse.event);
    EXPECT_EQ(
        "ball.etrnx = 2 * CHN glove.thumb|first.etrnx = 2 * CHN glove.thumb|first.rotz = CHN glove.index|"
        "second.etrnx = 2 * CHN glove.thumb|",
        formulas());
    EXPECT_FALSE(vn_vantChn->items[3].active) << "it is off like the other";
    EXPECT_NE(std::string::npos, said().find("2 channel item(s) copied from ball")) << said();
}

// Parts that are selected with their branch move along with it.
TEST_F(ChannelSetupTest, OnlyTheHeadOfASelectedBranchIsConnected)
{
    const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
    __VN_Model *arm = shown("arm");
    shown("hand", arm);
    add(driver("glove", {"thumb"}));
    ASSERT_TRUE(connect("ball.etrnx = CHN glove.thumb"));
    VN_graflistUnselectAll(list);
    // This selects the arm together with the hand below it, yet a single new connection is
    // expected, for the arm.
    VN_selectGrafnode(list, nodeOf(arm), VN_WHOLE_BRANCH);

    Pointer mouse;
    mouse.under = nodeOf(ball);
    VN_chnCopySelection(&mouse.event);
    EXPECT_EQ("ball.etrnx = CHN glove.thumb|arm.etrnx = CHN glove.thumb|", formulas());
}

// Older programs left out empty names.
TEST_F(ChannelSetupTest, ReadsChannelsWithAndWithoutNames)
{
    // The first channel has no name and gets DOF0 from its index. The second has limits in the
    // wrong order, and a name with a blank inside, which stays, and one at its end, which is
    // dropped.
    writeFile(
        "old.chn",
        "CHANNELS 3.51\nDRIVER ON glove 3\nREMOTE 0 DRIVER_EMPTY_STRING\n DEFAULT_DRIVER_LOCATION\n"
        "RUNMODE SYNCED DEFAULT\n_DATA\n_END\n"
        "CHANNEL 0 0 1 -9 9 ON I NO\nCHANNEL 1 0 2 9 -9 OFF O NO left thumb \nCHANNEL 2 0 3 0 9 ON I NO c\n");
    // This reads straight into the setup, without merging. The driver isn't asked to describe
    // itself, so the channels checked are those of the file.
    ASSERT_TRUE(vn_chnReadSetup((folder / "old.chn").c_str(), vn_vantChn, /*describe=*/false)) << said();
    const std::vector<_vn_ChnDof> &dofs = vn_vantChn->drivers.at(0).dofs;
    ASSERT_EQ(3u, dofs.size());
    EXPECT_EQ("DOF0", dofs[0].name);
    EXPECT_EQ("left thumb", dofs[1].name);
    EXPECT_EQ(9, dofs[1].max) << "never below the lower limit";
    EXPECT_EQ(3, dofs[2].scale);
}
