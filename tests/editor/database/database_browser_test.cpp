/*
 * Plays a scripted user against the database dialogs and compares the paths they return, the
 * questions they ask and the files they leave in a temporary folder. A test puts clicks and typed
 * text into `user.dialogs`, one entry for each stretch in which a dialog is in front, and button
 * numbers into `user.answers`, then calls the dialog function, which runs through the script.
 * `DatabaseBrowser` builds the folders, `DatabaseManager` adds a call that opens the manager, and
 * `PictureRows` adds pictures and a comparison of folder states. The program's state is global
 * (`VN_dbed`, `VN_dbdir`, `VN_pDbiin`, `VN_pDbiout`, `VN_cwd`), so it is set before each test and
 * cleared afterwards. Rows are addressed by number, hence sort order and earlier steps of a test
 * matter.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/database/list_settings.h"
#include "core/database/scenefile.h"
#include "core/database/spreadsheet.h"
#include "core/database/spreadsheet/query.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/matter_start.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "dialogs/database_browser.h"
#include "dialogs/database_exchange.h"
#include "dialogs/database_manager.h"
#include "dialogs/database_set_up.h"
#include "dialogs/file_information.h"
#include "dialogs/lights_or_models_list.h"
#include "dialogs/list_display_options.h"
#include "dialogs/name_prompt.h"
#include "dialogs/number.h"
#include "dialogs/render_setup.h"
#include "dialogs/save.h"
#include "dialogs/scrolling_message_box.h"
#include "dialogs/search_in_a_list.h"
#include "dialogs/share_elements.h"
#include "dialogs/spreadsheet_query.h"
#include "editor/database/chosen_file.h"
#include "editor/database/dialogs.h"
#include "editor/database/dialogs/rows.h"
#include "editor/database/icons.h"
#include "editor/database/scenefile.h"
#include "editor/render/setup.h"
#include "editor/spreadsheet.h"
#include "editor/ui/keymode.h"
#include "tests/database/database_folder.h"
#include "tests/editor/dialog_user.h"

using namespace dialogs;

namespace
{

using enum dialogs::database_browser::Item;
using Actions = std::deque<DialogUser::Action>;
// The values are positions in the array of a question's items, counted from zero. Some tests
// declare their own YES and NO with other values, which hide these.
enum { YES, NO }; // buttons of questions

// Two databases: `one` with the models car (versions 1 and 2) and bus, `two` with van. The directory `files` is no
// database.
struct DatabaseBrowser : DatabaseFolder {
    // The base class comes first, since the databases are made inside the folder that it provides.
    // `TearDown` goes the opposite way and lets go of the global pointers before the folder.
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        VN_elemdictInit(&VN_dbed);
        VN_elemdictLoadChapters(&VN_dbed, &VN_dbcid, /*isScene=*/0);
        // The fixed order gives the row numbers of the tests: in the models of `one`, row 0 leads
        // to the parent, 1 is bus.1-0, 2 is car.1-0 and 3 is car.2-0.
        VN_dbed.list.listSortKey = VN_ELM_FULL_NAME;
        VN_dbed.list.listSortAscending = 1;
        one = makeDatabase("one");
        two = makeDatabase("two");
        for (const char *file : {"one/MODELS/bus.1-0.hrc", "one/MODELS/car.1-0.hrc", "one/MODELS/car.2-0.hrc",
                                 "two/MODELS/van.1-0.hrc", "files/a.keys", "files/b.keys", "files/in/c.keys"})
            write(file);
        VN_pDbiin = VN_pDbiout = one;
        VN_pDbLib = nullptr;
        VN_strSet(&VN_cwd, path("files").c_str());
    }
    void TearDown() override
    {
        VN_strSet(&VN_cwd, nullptr);
        VN_elemdictDispose(&VN_dbed, /*keepSelectedNodes=*/0);
        VN_pDbiin = VN_pDbiout = VN_pDbLib = nullptr;
        DatabaseFolder::TearDown();
    }

    static void twice(Actions *actions, int row) { actions->insert(actions->end(), 2, {ROWS, row}); }

    // Runs one browser dialog and returns the chosen file relative to the test folder, or "" if
    // the user cancelled. A null `suffix` means a count of 0, any other a list of one, for which
    // the address of the parameter serves as the array.
    std::string ask(bool saves, int chapter, int level, Actions actions, const char *suffix = nullptr)
    {
        user.dialogs = {std::move(actions)};
        user.seen.clear();
        user.asked.clear();
        // They stay null if nothing is chosen, which `free` accepts below, so the cancelled case
        // needs no branch of its own.
        char *name = nullptr, *directory = nullptr, *extension = nullptr;
        const int chosen = saves ? VN_dbSaveFile(chapter, suffix != nullptr, &suffix, &level, /*keepDb=*/0,
                                                 -1, &name, &directory, &extension)
                                 : VN_dbGetFiles(chapter, suffix != nullptr, &suffix, /*multiple=*/0,
                                                 /*canBeViewed=*/0, level, -1, &name, &directory, &extension);
        std::string answer;
        if (chosen)
            answer = std::filesystem::path(std::string(directory) + "/" + name + "." +
                                           (extension ? extension : ""))
                         .lexically_relative(folder);
        // The dialog reports its choice twice, in three parts and as a whole path in a global.
        // Both must name the same file.
        if (chosen) {
            EXPECT_EQ(path(answer), VN_dBWorkFnameExt);
        }
        for (char *text : {name, directory, extension})
            free(text);
        return answer;
    }

    VN_DbInfo *one, *two;
    PresentUser user;
};

// Calls the icon functions directly, without a browser around them. It notes which icon is hit
// near the top, drags the slider down and expects a clearly later one at the same place.
TEST_F(DatabaseBrowser, IconsAreScrolledDownWithTheMouse)
{
    user.readsMessages = true;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    ASSERT_TRUE(dialog);
    std::vector<std::string> names;
    // The list must be longer than the area can show, or there would be nothing to scroll.
    for (int i = 0; i < 80; ++i)
        names.push_back("icon" + std::to_string(i));
    VN_Textlist *rows = vn_textListOf(names);
    VN_dbListPrepareIcons(/*db=*/nullptr, /*chapter=*/nullptr, /*chapterId=*/-1, rows, dialog, ROWS,
                          VN_ICONS_OF_CLIPS);
    VN_dialogDraw(dialog);
    VN_dbListIconsDraw(dialog, ROWS, /*clear=*/1);
    const VN_Scroll &item = *vn_dialogItem(dialog, ROWS);
    const auto point = [](int x, int y) {
        gl::setvaluator(gl::MOUSEX, short(x), 0, VN_xmaxscreen);
        gl::setvaluator(gl::MOUSEY, short(y), 0, VN_ymaxscreen);
    };
    const auto clickFirst = [&] {
        // y grows upwards here, so the search starts 15 pixels below the upper edge and goes down
        // in steps of 5, to 85 at most, until an icon is hit.
        int down = 15, isHit = 0;
        for (; !isHit && down < 90; down += 5) { // there are gaps between icons
            point(item.x1 + 15, item.y2 - down);
            isHit = VN_dbListHandleIconEvent(dialog, /*dict=*/nullptr, /*chapter=*/nullptr, rows, ROWS);
        }
        return VN_dbListIconGetSel(dialog, ROWS);
    };
    const int first = clickFirst();
    // The slider is beside the rows, 10 pixels right of their edge. The drag starts 26 pixels
    // below the top and ends 30 pixels lower.
    const int slider = item.x2 + 10, thumb = item.y2 - 26;
    point(slider, thumb);
    gl::play({gl::polls(1), gl::press(gl::LEFTMOUSE), gl::pointer(slider, thumb - 30)});
    gl::getbutton(gl::LEFTMOUSE);
    // This call gets ROWS - 1 where its neighbours get ROWS: item numbers count from one,
    // positions in a dialog's array from zero.
    VN_dbHandleIconSlider(dialog, ROWS - 1);
    EXPECT_GT(clickFirst(), first + 5);
    vn_dbListTurnOffIcons(dialog, ROWS);
    VN_dialogClose(dialog);
    user.readsMessages = false;
    VN_textListDispose(&rows);
}

// Each script ends either with a choice or with CANCEL. The latter follows an OK that must leave
// the dialog open: if that OK closed it, the answer wouldn't be "". In "in the other database" the
// double click on row 0 leads from the models to the databases, where row 2 is `two`. The double
// click there shows its models at once, and row 1 is van.1-0.
TEST_F(DatabaseBrowser, GivesWhatIsClickedOrTyped)
{
    const auto typed = DialogUser::typed;
    const struct {
        const char *what;
        Actions actions;
        std::string answer;
    } cases[] = {
        {"a click and the button", {{ROWS, 2}, {OK}}, "one/MODELS/car.1-0.hrc"},
        {"a double click", {{ROWS, 3}, {ROWS, 3}}, "one/MODELS/car.2-0.hrc"},
        {"a name", {typed(NAME, "bus"), {OK}}, "one/MODELS/bus.1-0.hrc"},
        {"a name in place of the selected one",
         {{ROWS, 2}, typed(NAME, "bus.1-0"), {OK}},
         "one/MODELS/bus.1-0.hrc"},
        {"part of a name is only shown", {typed(NAME, "us"), {OK}, {CANCEL}}, ""},
        {"nothing", {{OK}, {CANCEL}}, ""},
        {"the parent is no file", {{ROWS, 0}, {OK}, {CANCEL}}, ""},
        {"in the other database",
         {{ROWS, 0}, {ROWS, 0}, {ROWS, 2}, {ROWS, 2}, {ROWS, 1}, {OK}},
         "two/MODELS/van.1-0.hrc"},
        {"by its path", {typed(NAME, path("two/MODELS/van.1-0")), {OK}}, "two/MODELS/van.1-0.hrc"},
        {"outside of databases", {typed(NAME, path("files/lorry.hrc")), {OK}}, "files/lorry.hrc"},
    };
    write("files/lorry.hrc");
    for (const auto &[what, actions, answer] : cases) {
        // `two` may have been entered by the case before. Without this reset the row numbers of
        // the next case could refer to another list.
        VN_pDbLib = nullptr;
        EXPECT_EQ(answer, ask(/*saves=*/false, chapters::models, VN_DBLEVEL_ELEMENTS, actions)) << what;
        // Looking into `two`, or even taking a file from it, must not change the database that is
        // used for reading.
        EXPECT_EQ(one, VN_pDbiin) << what;
    }
    // The second double click must not lead into this database, so the script can only cancel.
    two->valid = 0; // its folder is gone
    EXPECT_EQ("", ask(/*saves=*/false, chapters::models, VN_DBLEVEL_ELEMENTS,
                      {{ROWS, 0}, {ROWS, 0}, {ROWS, 2}, {ROWS, 2}, {CANCEL}}));
}

// The three entries are the render dialog, the browser that its button opens, and the render
// dialog again. The name is therefore read from the last text seen, after the browser has closed.
TEST_F(DatabaseBrowser, ChoosesWherePicturesAreRendered)
{
    VN_matterInit();      // the settings of a new scene
    const int second = 2; // its row
    user.dialogs = {{{render_setup::DATABASE}}, {{ROWS, second}, {OK}}, {{render_setup::CANCEL}}};
    vn_dialogRender();
    EXPECT_EQ("two", user.seen.back()[render_setup::DATABASE_NAME]);
    EXPECT_EQ(one, VN_pDbiout) << "scenes are still saved there";
}

// Databases and chapters are still shown as rows. The first icon leads back to them.
TEST_F(DatabaseBrowser, ShowsElementsAsIcons)
{
    VN_dbed.list.listShowIcons = 1;
    VN_pDbLib = nullptr;
    // The clicks on row 2 fall on the first icon and lead to the list of databases, where row 1 is
    // `one`. The file is then typed, as rows no longer tell where its icon is.
    const Actions actions = {{ROWS, 2}, {ROWS, 2}, {ROWS, 1}, {ROWS, 1}, DialogUser::typed(NAME, "car.1-0"),
                             {OK}};
    EXPECT_EQ("one/MODELS/car.1-0.hrc", ask(/*saves=*/false, chapters::models, VN_DBLEVEL_ELEMENTS, actions));
    // Icons take the place of the row texts, so the first look finds none. After the two clicks,
    // at index 2, the databases are there as text.
    EXPECT_EQ("", user.seen.at(0)[ROWS]);
    EXPECT_NE(std::string::npos, user.seen.at(2)[ROWS].find("two"));
}

// The numbers in `answers` are the buttons pressed, 0 for yes and 1 for no. A script with CANCEL
// after OK expects the browser to stay open, either after a no or because the directory `on`
// doesn't exist. In the latter case no question is asked. A number in the name isn't taken for a
// suffix: "d.2" becomes d.2.keys.
TEST_F(DatabaseBrowser, AsksBeforeAFileIsReplaced)
{
    const auto typed = DialogUser::typed;
    const struct {
        const char *what;
        Actions actions;
        std::deque<int> answers;
        std::string answer;
    } cases[] = {
        {"new", {typed(NAME, "d"), {OK}}, {}, "files/d.keys"},
        {"new, with a number", {typed(NAME, "d.2"), {OK}}, {}, "files/d.2.keys"},
        {"typed, yes", {typed(NAME, "a"), {OK}}, {0}, "files/a.keys"},
        {"typed, no", {typed(NAME, "a"), {OK}, {CANCEL}}, {1}, ""},
        {"clicked, no", {{ROWS, 6}, {OK}, {CANCEL}}, {1}, ""},
        {"in a directory", {typed(NAME, "in/d"), {OK}}, {}, "files/in/d.keys"},
        {"in none", {typed(NAME, "on/d"), {OK}, {CANCEL}}, {}, ""},
    };
    for (const auto &[what, actions, answers, answer] : cases) {
        // Each case starts in `files` again, whatever directory an earlier one, such as "in/d",
        // went to.
        VN_strSet(&VN_cwd, path("files").c_str());
        user.answers = answers;
        EXPECT_EQ(answer, ask(/*saves=*/true, /*chapter=*/-1, VN_DBLEVEL_FILES, actions, "keys")) << what;
        // Too many questions are as wrong as too few: a new file must be saved without one.
        EXPECT_EQ(answers.size(), user.asked.size()) << what;
    }
}

// Between the answer and the writing nothing else can write there. If a colleague has replaced the file since the
// question was shown, it must be asked again.
TEST_F(DatabaseBrowser, AsksAgainWhenAColleagueHasReplacedTheFileMeanwhile)
{
    const std::string file = "one/PALETTES/a.pal";
    write(file.c_str());
    // The file exists in both rounds, as the colleague's version stays behind after the first, so
    // each round begins with a question. The first question is answered with yes and the second
    // with `second`.
    for (const int second : {NO, YES}) {
        std::vector<std::string> asked;
        bool isTyped = false;
        const auto act = [&]() -> std::vector<gl::Step> {
            const __VN_Dialog &shown = *vn_dialogsShown().back();
            const bool isQuestion = vn_isQuestion(shown.number);
            if (isQuestion) {
                // The database must not be locked while the user thinks, or colleagues would have
                // to wait for the answer.
                EXPECT_FALSE(std::filesystem::exists(path("one/VN_DB_LOCK__")));
                asked.push_back(DialogUser::textOf(shown.items[3]));
            }
            if (asked.size() == 1) {
                // The old file is removed first, so that a new one takes its place instead of the
                // old one getting other content. This happens after the question has been built
                // and before it is answered.
                std::filesystem::remove(path(file));
                std::ofstream(path(file)) << "the colleague's";
            }
            // In the browser the first call goes to the name field, and `std::exchange` makes the
            // later ones press OK. It isn't evaluated for questions, so they don't use up the
            // typing.
            const int wanted = isQuestion                     ? (asked.size() == 1 ? YES : second)
                               : std::exchange(isTyped, true) ? OK - 1
                                                              : NAME - 1;
            const VN_Scroll &item = shown.items[wanted];
            // The name field is entered with the right button, and only then is the letter typed.
            // Everything else is pressed with the left one.
            const int button = wanted == NAME - 1 ? gl::RIGHTMOUSE : gl::LEFTMOUSE;
            std::vector<gl::Step> steps = {gl::pointer((item.x1 + item.x2) / 2, (item.y1 + item.y2) / 2),
                                           gl::press(button), gl::release(button)};
            if (wanted == NAME - 1 && !isQuestion)
                steps.push_back(gl::type('a'));
            return steps;
        };
        gl::simulateUser(gl::Person{[] { return true; }, act});
        VN_pDbLib = nullptr;
        const char *const suffixes[] = {"pal"};
        // The result holds the lock of the database for as long as it lives. It ends with the
        // round of the loop, which is why the lock is there at the end of a confirmed round and
        // gone after the loop.
        const auto chosen = vn_chooseFilePlace(chapters::palettes, suffixes, VN_DBLEVEL_ELEMENTS);
        ASSERT_EQ(2u, asked.size());
        // Zero is the position: the second question begins with who saved the file. Here that is
        // the user of the test, who also plays the colleague.
        EXPECT_EQ(0u, asked[1].find(std::string("was saved by ") + VN_username)) << asked[1];
        EXPECT_EQ(second == YES, chosen.has_value());
        EXPECT_EQ(second == YES, std::filesystem::exists(path("one/VN_DB_LOCK__")));
    }
    EXPECT_FALSE(std::filesystem::exists(path("one/VN_DB_LOCK__")));
}

// The columns were changed in another dialog before.
TEST_F(DatabaseBrowser, ASpreadsheetThatWasSavedCountsAsSavedAndIsLoadedByItsName)
{
    VN_SprdSetup setup, *shown = &setup;
    setup.name = "mine";
    setup.modified = 1;
    vn_sprdSetQuery(&setup.root.query, vn_sprdAllElements);
    user.dialogs = {{{spreadsheet_query::SAVE}},
                    {{save::SAVE}},
                    {DialogUser::typed(spreadsheet_query::NAME, "other"), {spreadsheet_query::LOAD}},
                    {DialogUser::typed(NAME, "mine"), {OK}},
                    {{spreadsheet_query::OK}}};
    user.answers = {1}; // no attributes here, so the query is "Ignore"d
    VN_sprdQueryDialogue(&shown);
    EXPECT_EQ(1, setup.saved);
    EXPECT_TRUE(std::filesystem::exists(path("one/SPREADSHEET_SETUP/mine.1-0.spd")));
    EXPECT_EQ("mine", user.seen.back()[spreadsheet_query::NAME]);
}

// Saves a changed key, restores the defaults and loads the file, so the changed key can only come
// from there. The cancelled load in between must leave the defaults alone. The name is typed once
// without its suffix and once with it, and both must mean the same file.
TEST_F(DatabaseBrowser, TheUsersKeysAreSavedAndLoaded)
{
    enum { LOAD, SAVE };
    VN_defaultSupraKeys();
    _VN_supraKeysequence &zoom = VN_getSupraKeyStruct()[VN_KEYMODE_ZOOM].sequences[0];
    const int usual = zoom.keys[0], own = VN_supraString2supraKey("QKEY");
    zoom.keys[0] = own;
    user.dialogs = {{DialogUser::typed(NAME, "mine"), {OK}}};
    EXPECT_EQ(1, VN_userSetupFileLoadSave(SAVE));

    VN_defaultSupraKeys();
    EXPECT_EQ(usual, VN_getSupraKey(VN_KEYMODE_ZOOM, 0, 0));
    user.dialogs = {{{CANCEL}}};
    EXPECT_EQ(0, VN_userSetupFileLoadSave(LOAD));
    EXPECT_EQ(usual, VN_getSupraKey(VN_KEYMODE_ZOOM, 0, 0));
    user.dialogs = {{DialogUser::typed(NAME, "mine.sks"), {OK}}};
    EXPECT_EQ(1, VN_userSetupFileLoadSave(LOAD));
    EXPECT_EQ(own, VN_getSupraKey(VN_KEYMODE_ZOOM, 0, 0));
    // The key table is global, so the change would otherwise reach the tests that follow.
    VN_defaultSupraKeys();
}

// Effects may work only on certain types of lights.
TEST_F(DatabaseBrowser, LetsLightsBeChosen)
{
    using enum dialogs::lights_or_models_list::Item;
    light lamps[3] = {};
    const VN_LightType types[] = {VN_LIGHT_POINT, VN_LIGHT_SPOT, VN_LIGHT_INFINITE};
    const char *names[] = {"shop-lamp", "beam", "sky"};
    for (int i = 0; i < 3; ++i) {
        lamps[i].type = types[i];
        addElement(VN_CHAP_LIGHTS, names[i], &lamps[i]);
    }
    const std::vector<VN_GrafType> near = {VN_GRAF_POINT, VN_GRAF_SPOT},
                                   all = {VN_GRAF_POINT, VN_GRAF_SPOT, VN_GRAF_INFINITE};
    // Returns the selected names, each followed by a blank, in the order of the list and not of
    // `wanted`: "sky, shop-lamp" gives "shop-lamp sky ". A cancelled dialog gives "-", which
    // differs from a confirmed empty selection. The list comes back in both cases and is disposed
    // of here.
    const auto choose = [&](const std::vector<VN_GrafType> &offered, const char *wanted, Actions actions) {
        user.dialogs = {std::move(actions)};
        int isConfirmed = 0;
        VN_Textlist *list = VN_dialogSelectElements(chapters::lights, offered, wanted, &isConfirmed);
        std::string chosen;
        for (int i = 0; i < list->count; ++i)
            chosen += list->entries[i].selected ? list->entries[i].text + std::string(" ") : "";
        VN_textListDispose(&list);
        return isConfirmed ? chosen : "-";
    };
    EXPECT_EQ("shop-lamp sky ", choose(all, "sky, shop-lamp", {{OK}}));
    // `near` leaves out infinite lights, so "sky" isn't in the list and its mention in `wanted`
    // has no effect.
    EXPECT_EQ("shop-lamp ", choose(near, "sky, shop-lamp", {{OK}}));
    // Row 1 is "sky" only because "beam" is missing. If the spot were offered, it would stand
    // between the two.
    EXPECT_EQ("sky ", choose(all, "", {{ROWS, 1}, {OK}})) << "a spot without its interest isn't offered";
    EXPECT_EQ("-", choose(all, "sky", {{CANCEL}}));
}

// ---- The manager

struct DatabaseManager : DatabaseBrowser {
    using enum dialogs::database_manager::Item;

    // Opens the manager on `one` and expects it to use up the whole script, so a dialog that fails
    // to open is noticed. The questions remain in `user.asked` for the caller. The manager returns
    // no choice, hence the null pointers for the results.
    void manage(int level, std::deque<Actions> dialogs, std::deque<int> answers = {},
                VN_ChapKind kind = VN_CHAP_MODELS)
    {
        int chapter = VN_cid.id[kind];
        user.dialogs = std::move(dialogs);
        user.answers = std::move(answers);
        user.asked.clear();
        VN_dialogDatabases(one, &VN_dbed, &chapter, VN_DBMODE_MANAGER, level, /*nbSuffixes=*/0,
                           /*suffixes=*/nullptr, /*multiple=*/0, /*canBeViewed=*/0, /*lastLevel=*/nullptr,
                           /*directory=*/nullptr, /*suffix=*/nullptr);
        EXPECT_TRUE(user.dialogs.empty());
    }
    // Gives the names in list order, each followed by a blank, as in "one two ". The order matters
    // because it also determines the rows.
    std::string databases() const
    {
        std::string names;
        for (int i = 0; i < VN_dbdir.count; ++i)
            names += VN_dbdir.dbs[i]->name + std::string(" ");
        return names;
    }
};

TEST_F(DatabaseManager, KeepsAsManyVersionsAsTheUserWants)
{
    // Row 0 leads to the parent, so the chapter with index i is in row i + 1.
    const int models = VN_dbInfoGetChapterIndex(one, "MODELS") + 1;
    // CANCEL must come first. The number is stored with the database, so after APPLY it would be 7
    // in the cancelled round too.
    for (const int end : {number::CANCEL, number::APPLY}) {
        manage(VN_DBLEVEL_CHAPTERS,
               {{{ROWS, models}, {VIEW}}, {DialogUser::typed(number::NUMBER, "7"), {end}}, {{CANCEL}}});
        EXPECT_EQ(end == number::APPLY, VN_dbInfoGetNbVersions(one, "MODELS", /*reread=*/1) == 7);
    }
}

TEST_F(DatabaseManager, LetsDatabasesJoinAndLeaveTheList)
{
    setenv("VN_DBDIR", folder.c_str(), 1);
    const auto typed = DialogUser::typed;
    using enum dialogs::database_set_up::Item;
    // `listed` is spelled as the program writes an entry, with blanks before the line ends.
    // `theirs` is unknown to the running program and spelled differently, so the later comparisons
    // show that foreign entries are kept word for word.
    const std::string listed = "DATABASE two \nPATH " + path("two") + " \n",
                      theirs = "DATABASE theirs PATH /added/meanwhile\n";
    write("DatabaseDir.rsrc", "DATABASE one PATH " + path("one") + "\n" + listed + theirs);
    // Unlinking takes `one` from the list but leaves its files. It was also the database for
    // writing, a role that passes to `two`.
    manage(VN_DBLEVEL_DATABASES, {{{ROWS, 1}, {UNLINK}, {CANCEL}}});
    EXPECT_EQ("two ", databases());
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc"));
    EXPECT_EQ(two, VN_pDbiout);

    // `files` is refused as it is no database, `one` is accepted without a word, and the second
    // press of ADD finds it already there. That makes two messages for three presses.
    manage(VN_DBLEVEL_DATABASES,
           {{{LINK}},
            {typed(PATH, folder), typed(NAME, "files"), {ADD}, typed(NAME, "one"), {ADD}, {ADD}, {EXIT}},
            {{CANCEL}}});
    EXPECT_EQ("two one ", databases());
    ASSERT_EQ(2u, user.asked.size());
    EXPECT_NE(std::string::npos, user.asked[0].find("doesn't point to a database!"));
    EXPECT_EQ("|Database already in list.|", user.asked[1]);

    // Making `one` the default moves it to the front, in memory and in the file. Its answer keeps
    // the present databases for reading and writing, so `two` is still written to.
    manage(VN_DBLEVEL_DATABASES, {{{ROWS, 2}, {DEFAULT}, {CANCEL}}},
           {1}); // the databases for reading and writing stay
    EXPECT_EQ("one two ", databases());
    EXPECT_EQ(two, VN_pDbiout);
    EXPECT_EQ("DATABASE one \nPATH " + path("one") + " \n" + listed + theirs, read("DatabaseDir.rsrc"));

    // The first button is pressed by Return, so it must be the harmless one.
    for (const int answer : {0, 1}) {
        manage(VN_DBLEVEL_DATABASES, {{{ROWS, 1}, {DELETE_DB}, {CANCEL}}}, {answer});
        EXPECT_EQ(answer == 0, exists("one/MODELS/bus.1-0.hrc"));
        // The lock must be gone whether the deletion was refused or carried out.
        EXPECT_FALSE(exists("one/VN_DB_LOCK__"));
    }
    EXPECT_EQ("two ", databases());
    EXPECT_EQ(listed + theirs, read("DatabaseDir.rsrc"));
    unsetenv("VN_DBDIR");
}

// Colleagues type the name as its maker did. A database of the command line isn't in the file yet.
TEST_F(DatabaseManager, LinksDatabasesOfColleaguesForLaterSessions)
{
    const auto typed = DialogUser::typed;
    using enum dialogs::database_set_up::Item;
    write("DatabaseDir.rsrc", "");
    setenv("VN_DBDIR", folder.c_str(), 1);
    makeDatabase("our_films");
    write("our_films/MODELS/van.1-0.hrc");
    // Forgets the new database but leaves its folder, as if a colleague had made it. Index 2
    // follows `one` and `two`.
    VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[2], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                        nullptr);

    // The typed "our films" must find the folder our_films. `two` is in memory but not in the
    // file, so the first ADD only writes its entry and says so, while the second finds nothing
    // left to do.
    manage(VN_DBLEVEL_DATABASES,
           {{{LINK}},
            {typed(PATH, folder), typed(NAME, "our films"), {ADD}, typed(NAME, "two"), {ADD}, {ADD}, {EXIT}},
            {{CANCEL}}});
    EXPECT_EQ("one two our_films ", databases());
    EXPECT_EQ("DATABASE our_films \nPATH " + path("our_films") + " \nDATABASE two \nPATH " + path("two") +
                  " \n",
              read("DatabaseDir.rsrc"));
    ASSERT_EQ(2u, user.asked.size());
    EXPECT_NE(std::string::npos, user.asked[0].find("An entry has been added"));
    EXPECT_EQ("|Database already in list.|", user.asked[1]);
    unsetenv("VN_DBDIR");
}

// Later sessions, which may start in another folder, find databases by the list.
TEST_F(DatabaseManager, ListsWholePaths)
{
    const auto typed = DialogUser::typed;
    using enum dialogs::database_set_up::Item;
    setenv("VN_DBDIR", folder.c_str(), 1);
    // A copy is kept, since the text that `getenv` returns may change with the next `setenv`.
    const std::string home = getenv("HOME");
    setenv("HOME", folder.c_str(), 1);
    for (const char *location : {"~/shows", "$HOME/shows", "../shows"}) {
        // The count grows with each round, which gives db2, db3 and db4, so no round meets the
        // database of an earlier one. The file is emptied as well and holds just the newest entry.
        const std::string name = "db" + std::to_string(VN_dbdir.count);
        write("DatabaseDir.rsrc", "");
        manage(VN_DBLEVEL_DATABASES,
               {{{VIEW}}, {typed(PATH, location), typed(NAME, name), {ADD}, {EXIT}}, {{CANCEL}}});
        EXPECT_TRUE(exists("shows/" + name + "/MODELS")) << location;
        EXPECT_EQ("DATABASE " + name + " \nPATH " + path("shows/" + name) + " \n", read("DatabaseDir.rsrc"))
            << location;
    }
    setenv("HOME", home.c_str(), 1);
    unsetenv("VN_DBDIR");
}

// Such paths can't be written to the list of databases, so they are known only until the program ends.
TEST_F(DatabaseManager, TakesDatabasesInFoldersWithBlanks)
{
    const auto typed = DialogUser::typed;
    using enum dialogs::database_set_up::Item;
    write("DatabaseDir.rsrc", "DATABASE one PATH " + path("one") + "\n");
    setenv("VN_DBDIR", folder.c_str(), 1);
    // Kept to show at the end that none of the three ways to add the database has touched the
    // file.
    const std::string list = read("DatabaseDir.rsrc"), location = path("my films");
    std::filesystem::create_directory(location);
    manage(VN_DBLEVEL_DATABASES,
           {{{VIEW}}, {typed(PATH, location), typed(NAME, "three"), {ADD}, {EXIT}}, {{CANCEL}}});
    EXPECT_TRUE(exists("my films/three/MODELS"));
    EXPECT_EQ("one two three ", databases());
    ASSERT_EQ(1u, user.asked.size());
    EXPECT_NE(std::string::npos, user.asked[0].find(location + "/three")) << user.asked[0];

    // The database is dropped from memory with its files kept, so that it can be found again:
    // first by a path typed in the browser, later by the dialog that makes new ones.
    VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[2], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                        nullptr);
    using Browser = dialogs::database_browser::Item;
    // The path of a database is no file, so OK goes there instead of closing the browser, and
    // CANCEL has to follow. The browser's items are qualified because NAME means the one of the
    // set-up dialog in this function.
    ask(/*saves=*/false, chapters::models, VN_DBLEVEL_ELEMENTS,
        {typed(Browser::NAME, location + "/three"), {Browser::OK}, {Browser::CANCEL}});
    EXPECT_EQ("one two three ", databases());
    EXPECT_TRUE(user.asked.empty()) << "there is no choice";

    VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[2], /*deleteFiles=*/0, /*onlyIfEmpty=*/0, /*writeList=*/0,
                        nullptr);
    manage(VN_DBLEVEL_DATABASES,
           {{{VIEW}}, {typed(PATH, location), typed(NAME, "three"), {ADD}, {EXIT}}, {{CANCEL}}});
    EXPECT_EQ("one two three ", databases()) << "one that is there isn't made anew";
    EXPECT_EQ(list, read("DatabaseDir.rsrc"));
    unsetenv("VN_DBDIR");
}

// The steps build on each other: once bus.1-0 is deleted, row 1 is car.1-0. The double click shows
// information on that file, and sharing moves it to the folder SHARE.
TEST_F(DatabaseManager, DeletesAndSharesFiles)
{
    manage(VN_DBLEVEL_ELEMENTS, {{{ROWS, 1}, {DELETE}, {CANCEL}}}, {1});
    EXPECT_FALSE(exists("one/MODELS/bus.1-0.hrc"));
    EXPECT_TRUE(exists("one/MODELS/car.1-0.hrc"));
    manage(VN_DBLEVEL_ELEMENTS, {{{ROWS, 1}, {ROWS, 1}}, {{file_information::OK}}, {{CANCEL}}});

    manage(VN_DBLEVEL_ELEMENTS, {{{ROWS, 1}, {SHARE}}, {{share_elements::APPLY}}, {{CANCEL}}});
    EXPECT_TRUE(exists("one/MODELS/SHARE/car.1-0.hrc"));
    EXPECT_FALSE(exists("one/MODELS/car.1-0.hrc"));

    // A second car.1-0 now stands beside the shared one. Sharing it must neither replace the
    // shared file nor remove this one, which the different contents reveal.
    write("one/MODELS/car.1-0.hrc", "another");
    manage(VN_DBLEVEL_ELEMENTS, {{{ROWS, 2}, {SHARE}}, {{share_elements::APPLY}}, {{CANCEL}}});
    EXPECT_EQ("content", read("one/MODELS/SHARE/car.1-0.hrc"));
    EXPECT_EQ("another", read("one/MODELS/car.1-0.hrc"));
}

// A name that is only similar is shown first, since the user may mean another one.
TEST_F(DatabaseManager, CommandsTakeTheTypedName)
{
    // Neither the selected bus nor the similar car may be deleted. No answer is prepared, as no
    // question is expected.
    manage(VN_DBLEVEL_ELEMENTS,
           {{{ROWS, 1}, DialogUser::typed(database_browser::NAME, "ca"), {DELETE}, {CANCEL}}});
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc") && exists("one/MODELS/car.1-0.hrc"));

    // The complete name wins over the selected row 1: car.2-0 goes and bus.1-0 stays. Button 1 is
    // the one that deletes.
    manage(VN_DBLEVEL_ELEMENTS,
           {{{ROWS, 1}, DialogUser::typed(database_browser::NAME, "car.2-0"), {DELETE}, {CANCEL}}}, {1});
    EXPECT_FALSE(exists("one/MODELS/car.2-0.hrc"));
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc") && exists("one/MODELS/car.1-0.hrc"));
}

// With "Rename" on, a file can be moved within its folder.
TEST_F(DatabaseManager, ExchangeCopiesAndRenames)
{
    using enum dialogs::database_exchange::Item;
    const int models = VN_dbInfoGetChapterIndex(one, "MODELS") + 1;
    // Two double clicks on one side, first on the database and then on its models.
    const auto open = [&](int side, int db) {
        return Actions{{side, db}, {side, db}, {side, models}, {side, models}};
    };
    // The left side shows the models of `one`, the right side those of database `db`. Everything
    // up to the first further dialog belongs to a single entry, so the parts are joined, and
    // `later` holds the entries after it.
    const auto exchange = [&](int db, Actions actions, std::deque<Actions> later, std::deque<int> answers) {
        Actions first = open(LEFT, 1);
        for (const Actions &next : {open(RIGHT, db), actions})
            first.insert(first.end(), next.begin(), next.end());
        later.push_front(first);
        user.dialogs = later;
        user.answers = std::move(answers);
        VN_dialogDbExchange(one, &VN_dbed);
    };

    exchange(2, {{LEFT, 1}, {COPY}, {EXIT}}, {}, {});
    EXPECT_TRUE(exists("two/MODELS/bus.1-0.hrc"));
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc"));
    exchange(1, {{LEFT, 1}, {MOVE}, {EXIT}}, {}, {1}); // disabled
    // A scene that names bus.1-0 is enough to hold the model back. The move then ends in a message
    // box instead of a question, and the scene must be removed before the renaming below.
    write("one/SCENES/town.1-0.dsc", "SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 1 bus.1-0 ; EndOfCHAPTER "
                                     "EndOfELEMENTS RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT ");
    exchange(2, {{LEFT, 1}, {MOVE}}, {{{scrolling_message_box::EXIT}}, {{EXIT}}}, {});
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc")) << "a scene uses it";
    std::filesystem::remove(path("one/SCENES/town.1-0.dsc"));
    EXPECT_TRUE(exists("one/MODELS/bus.1-0.hrc"));
    // Both sides show the same chapter, which is allowed only with RENAME on. Just the name is
    // typed; the version stays, so bus.1-0 becomes tram.1-0.
    exchange(1, {{RENAME}, {LEFT, 1}, {MOVE}},
             {{DialogUser::typed(name_prompt::NAME, "tram"), {name_prompt::OK}}, {{EXIT}}}, {1});
    EXPECT_TRUE(exists("one/MODELS/tram.1-0.hrc"));
    EXPECT_FALSE(exists("one/MODELS/bus.1-0.hrc"));
    user.seen.clear();
    // Row 1 is car.1-0 by now, since "tram" sorts behind it. The slash in the typed name becomes
    // an underscore instead of leading into another folder.
    exchange(1, {{RENAME}, {LEFT, 1}, {MOVE}},
             {{DialogUser::typed(name_prompt::NAME, "night/tram"), {name_prompt::OK}}, {{EXIT}}}, {1});
    EXPECT_TRUE(std::ranges::any_of(
        user.seen, [](auto &shown) { return shown[name_prompt::NAME] == "night_tram"; })); // as typed
    EXPECT_TRUE(exists("one/MODELS/night_tram.1-0.hrc"));
}

// A scene that is copied to another database must use the pictures there, without changing those of other scenes.
// Nothing may be written before the last question.
TEST_F(DatabaseManager, ScenesTakeTheirPicturesAlong)
{
    // Writes a texture to `one` whose picture is given by its whole path without suffix, except
    // for the script, which names a complete file.
    const auto writeTexture = [&](const std::string &name, const std::string &picture,
                                  VN_T2dAnimation animation = VN_T2D_STILL) {
        __VN_LclMap *texture = VN_textureAllocate();
        texture->anim = animation;
        VN_strSet(&texture->picName, path(picture).c_str());
        ASSERT_TRUE(VN_elemdictWriteTexture2D(path("one/TEXTURES2D/" + name).c_str(), texture));
        VN_txt2dDispose(nullptr, &texture);
    };
    writeTexture("wall.1-0", "one/PICTURES/wall");
    // This picture is also called wall but lies outside of the databases. Both can't keep their
    // name in one folder, and their contents "wall" and "door" tell them apart later.
    writeTexture("door.1-0", "files/wall");
    writeTexture("lid.1-0", "files/private.txt", VN_T2D_SCRIPT);
    writeTexture("sill.1-0", "former/PICTURES/sill"); // saved before the database was moved from there
    write("one/SCENES/room.1-0.dsc", "SDSC3.7 ELEMENTS CHAPTER PICTURES NBELEM 3 " +
                                         path("one/PICTURES/wall") + " ; " + path("files/wall") + " ; " +
                                         path("former/PICTURES/sill") +
                                         " ; EndOfCHAPTER CHAPTER TEXTURES2D NBELEM 4 wall.1-0 ; door.1-0 ; "
                                         "lid.1-0 ; sill.1-0 ; EndOfCHAPTER EndOfELEMENTS "
                                         "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT ");
    write("one/PICTURES/sill.pic", "sill");
    write("one/PICTURES/wall.pic", "wall");
    write("files/wall.pic", "door");
    write("files/private.txt", "no list\n");
    write("two/PICTURES/wall.pic", "another");
    write("two/TEXTURES2D/wall.1-0.txt", "another");

    VN_ElemList *list = &VN_dbed.chapters[chapters::scenes];
    // Copies the scene from `one` to `two` with a hand-made selection of one row. The row lives on
    // the stack, so `picked` must not be disposed of. Unused answers are an error, which makes the
    // number of questions part of each check.
    const auto copy = [&](std::deque<int> answers) {
        user.answers = std::move(answers);
        enter(one, "SCENES");
        ASSERT_EQ(1, VN_dbMBuildElemDictFromName("room.1-0", one, &VN_dbed, list, chapters::scenes, 1));
        __VN_Textnode row = {};
        row.selected = 1;
        VN_Textlist picked = {};
        picked.count = 1;
        picked.entries = &row;
        VN_dbMSceneFilesMoveDel(one, two, &VN_dbed, dict, list, list, &picked, /*copy=*/1, /*del=*/0,
                                /*pics=*/0, /*scn=*/0, /*remote=*/0, /*ask=*/1, /*force=*/0, /*rename=*/0,
                                /*name=*/nullptr);
        EXPECT_TRUE(user.answers.empty());
    };
    // Returns the picture that a saved texture refers to, relative to the test folder if it lies
    // there, or "" if the texture can't be read.
    const auto shown = [&](const char *file) {
        __VN_LclMap *saved = VN_elemdictReadTexture2D(path(file).c_str());
        const std::string picture = saved ? saved->picName : "";
        VN_txt2dDispose(nullptr, &saved);
        return picture.starts_with(folder.string()) ? picture.substr(folder.string().size() + 1) : picture;
    };
    // The same button means different things in different questions, so values repeat:
    // COPY_PICTURES and YES are 0, COPY_ALL and SAVE are 1, LEAVE_PICTURES is 2 and CANCEL_ALL is
    // 3.
    enum Answer { COPY_PICTURES, YES = 0, COPY_ALL, SAVE = 1, LEAVE_PICTURES, CANCEL_ALL };
    // The first two answers agree to copy and to replace, the third cancels. The old picture must
    // survive, although its replacement was already allowed.
    copy({COPY_PICTURES, YES, CANCEL_ALL});
    EXPECT_EQ("another", read("two/PICTURES/wall.pic"));
    EXPECT_FALSE(exists("two/SCENES/room.1-0.dsc"));

    // Nothing in `two` is replaced; what comes in gets free names. The texture wall.1-0 becomes
    // version 2-0, its picture wall_2, and the other wall from `files` becomes wall_3.
    copy({COPY_ALL, SAVE});
    EXPECT_EQ("another", read("two/PICTURES/wall.pic"));
    EXPECT_EQ("another", read("two/TEXTURES2D/wall.1-0.txt"));
    EXPECT_EQ("wall", read(shown("two/TEXTURES2D/wall.2-0") + ".pic"));
    EXPECT_EQ("door", read(shown("two/TEXTURES2D/door.1-0") + ".pic"));
    EXPECT_EQ("two/PICTURES/wall_2", shown("two/TEXTURES2D/wall.2-0"));
    // The stored path leads to a folder that doesn't exist, so the picture is found by its name in
    // the database the scene comes from.
    EXPECT_EQ("two/PICTURES/sill", shown("two/TEXTURES2D/sill.1-0"));
    EXPECT_EQ("sill", read("two/PICTURES/sill.pic"));
    EXPECT_EQ("one/PICTURES/wall", shown("one/TEXTURES2D/wall.1-0"));
    // The file of the script is not copied, and the texture goes on naming the original.
    EXPECT_EQ("files/private.txt", shown("two/TEXTURES2D/lid.1-0"));
    EXPECT_FALSE(exists("two/PICTURES/private.txt"));
    // The blank ends the name, so that a longer one such as wall_30 wouldn't match.
    EXPECT_NE(std::string::npos, read("two/SCENES/room.1-0.dsc").find(path("two/PICTURES/wall_3") + " "));

    copy({COPY_PICTURES, YES, SAVE, SAVE, SAVE});
    EXPECT_EQ("wall", read("two/PICTURES/wall.pic"));

    // With no textures left in `two`, none of them can be in conflict, which leaves one SAVE after
    // the choice about the pictures.
    std::filesystem::remove_all(folder / "two/TEXTURES2D");
    std::filesystem::create_directory(folder / "two/TEXTURES2D");
    copy({LEAVE_PICTURES, SAVE});
    // The picture stays where it is, yet the outdated path is still corrected to its present
    // place.
    EXPECT_EQ("one/PICTURES/sill", shown("two/TEXTURES2D/sill.1-0"));
}

// A row stands for one file or for all frames of a sequence, and not for files with similar names.
struct PictureRows : DatabaseManager {
    // Six files make five rows, because walk.1 and walk.2 are frames of one sequence. walk.old has
    // no number and stands for itself.
    enum Row { BALL = 1, WALK, WALK_OLD, WALKER, BALL_TGA }; // with all suffixes

    void SetUp() override
    {
        DatabaseManager::SetUp();
        for (const char *file :
             {"ball.pic", "ball.tga", "walk.1.pic", "walk.2.pic", "walk.old.pic", "walker.pic"}) {
            // Each file contains its own name, so one that is overwritten by another shows up as
            // changed. The same set lies in `files` for the exchange out of a directory.
            write(std::string("one/PICTURES/") + file, file);
            write(std::string("files/") + file, file);
        }
    }

    // Returns the changes since `before`: "-" deleted, "+" new, "!" other content, "#" locked or unlocked, as in
    // "-one/PICTURES/ball.pic".
    using Files = std::map<std::string, std::pair<std::string, bool>>;
    // Maps each picture in the test folder to its content and to whether its owner may write it.
    // Other files, such as locks and settings, are left out so that they don't appear as changes.
    Files files() const
    {
        Files result;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder))
            if (entry.path().extension() == ".pic" || entry.path().extension() == ".tga") {
                const std::string name = entry.path().lexically_relative(folder);
                result[name] = {read(name), (VN_dbGetFileAccess(entry.path().c_str()) & 0200) != 0};
            }
        return result;
    }
    // Compares two states in path order: first what was deleted or altered, then what is new. A
    // file with other content gets "!" even if its lock has changed too.
    std::string changed(const Files &before) const
    {
        const Files now = files();
        std::string changes;
        for (const auto &[name, state] : before)
            if (!now.contains(name))
                changes += "-" + name + " ";
            else if (now.at(name) != state)
                changes += (now.at(name).first != state.first ? "!" : "#") + name + " ";
        for (const auto &[name, state] : now)
            if (!before.contains(name))
                changes += "+" + name + " ";
        return changes;
    }
};

TEST_F(PictureRows, CommandsWorkOnTheFilesOfARow)
{
    // The order of the cases matters. LOCK on the sequence stays in force for the next case, where
    // DELETE has no effect, and the second LOCK takes it back. The sequence is deleted last, as it
    // isn't written again.
    const struct {
        const char *what;
        int row, command;
        std::deque<int> answers;
        const char *changed;
    } cases[] = {
        {"one of two suffixes", BALL_TGA, DELETE, {1}, "-one/PICTURES/ball.tga "},
        {"a name that begins like it", WALKER, DELETE, {1}, "-one/PICTURES/walker.pic "},
        {"a lock holds for all frames",
         WALK,
         database_manager::LOCK,
         {},
         "#one/PICTURES/walk.1.pic #one/PICTURES/walk.2.pic "},
        {"locked", WALK, DELETE, {}, ""},
        {"and is taken back",
         WALK,
         database_manager::LOCK,
         {},
         "#one/PICTURES/walk.1.pic #one/PICTURES/walk.2.pic "},
        {"cancelled", WALK, DELETE, {0}, ""},
        {"a sequence", WALK, DELETE, {1}, "-one/PICTURES/walk.1.pic -one/PICTURES/walk.2.pic "},
    };
    for (const auto &[what, row, command, answers, expected] : cases) {
        // Restores what earlier cases deleted, so that the row numbers hold. The frames of walk
        // are left out, since their lock must last from one case to the next.
        for (const char *file : {"ball.pic", "ball.tga", "walker.pic", "walk.old.pic"})
            write(std::string("one/PICTURES/") + file, file);
        const Files before = files();
        // The choice of the suffix comes first, because the numbers in `Row` count pictures of all
        // suffixes.
        manage(VN_DBLEVEL_ELEMENTS, {{{SUFFIX, 1}, {ROWS, row}, {command}, {CANCEL}}}, answers,
               VN_CHAP_PICTURES);
        EXPECT_EQ(expected, changed(before)) << what;
        EXPECT_EQ(std::string::npos, user.seen.back()[ROWS].find("Chapter")) << "it is no picture";
    }
}

// Sequences are copied and moved completely, and never replace pictures that the user wants to keep.
TEST_F(PictureRows, AreExchangedWhole)
{
    using enum dialogs::database_exchange::Item;
    enum Answer { CANCELLED, YES, NO, ALL };
    std::filesystem::create_directory(folder / "to");
    const int pictures = VN_dbInfoGetChapterIndex(one, "PICTURES") + 1;
    const auto database = [&](int side, int db) {
        return Actions{{side, db}, {side, db}, {side, pictures}, {side, pictures}};
    };
    // The cases build on each other. The first finds `two` empty, and the fourth moves the
    // sequence out of `one`, so the search in the last two finds only walk.old and walker. With
    // {YES, CANCELLED} even walk.old, already agreed to, stays as it was. With {NO, YES} only
    // walker is replaced.
    const struct {
        const char *what;
        int row; // 1 ball, 2 walk; 0 selects by "wal": walk.old and walker
        int command;
        std::deque<int> answers;
        const char *changed;
    } cases[] = {
        {"a copy", 2, COPY, {}, "+two/PICTURES/walk.1.pic +two/PICTURES/walk.2.pic "},
        {"whole or not at all", 2, COPY, {YES}, ""}, // a frame is locked there
        {"a move asks once", 2, MOVE, {CANCELLED}, ""},
        {"and replaces",
         2,
         MOVE,
         {YES},
         "-one/PICTURES/walk.1.pic -one/PICTURES/walk.2.pic !two/PICTURES/walk.1.pic "
         "!two/PICTURES/walk.2.pic "},
        {"nothing before the last question", 0, COPY, {YES, CANCELLED}, ""},
        {"each for itself", 0, COPY, {NO, YES}, "!two/PICTURES/walker.pic "},
    };
    for (const auto &[what, row, command, answers, expected] : cases) {
        // Where questions are expected, `two` gets files of the same names with the content
        // "other", so a replacement is visible as "!".
        if (!answers.empty())
            for (const char *file : {"walk.1.pic", "walk.2.pic", "walk.old.pic", "walker.pic"})
                write(std::string("two/PICTURES/") + file, "other");
        // One locked frame must hold back the whole sequence, even though the user says yes. The
        // other cases take the lock off.
        VN_dbSetFileLock(path("two/PICTURES/walk.2.pic").c_str(), what == std::string("whole or not at all"));
        Actions actions = database(LEFT, 1);
        for (const DialogUser::Action &more : database(RIGHT, 2))
            actions.push_back(more);
        const Actions end = {{command}, {EXIT}};
        // A row is clicked within the first dialog, so one entry is enough. A search opens a
        // dialog of its own and splits the script in three. "WAL" also matches small letters.
        if (row) {
            actions.push_back({LEFT, row});
            actions.insert(actions.end(), end.begin(), end.end());
            user.dialogs = {actions};
        } else {
            actions.push_back({FIND});
            user.dialogs = {
                actions, {DialogUser::typed(search_in_a_list::TEXT, "WAL"), {search_in_a_list::ALL}}, end};
        }
        user.answers = answers;
        const Files before = files();
        VN_dialogDbExchange(one, &VN_dbed);
        EXPECT_EQ(expected, changed(before)) << what;
        EXPECT_TRUE(user.answers.empty()) << what;
    }
}

// The same order counts for both sides. That of other files is chosen separately.
TEST_F(PictureRows, AreOrderedAsTheUserWantsThem)
{
    using enum dialogs::database_exchange::Item;
    for (const char *file : {"two/PICTURES/ant.pic", "two/PICTURES/bee.pic"})
        write(file);
    const int pictures = VN_dbInfoGetChapterIndex(one, "PICTURES") + 1;
    user.dialogs = {
        {{LEFT, 1},
         {LEFT, 1},
         {LEFT, pictures},
         {LEFT, pictures},
         {RIGHT, 2},
         {RIGHT, 2},
         {RIGHT, pictures},
         {RIGHT, pictures},
         {OPTIONS}},
        {{list_display_options::BY_NAME}, {list_display_options::DESCENDING}, {list_display_options::OK}},
        {{EXIT}}};
    VN_dialogDbExchange(one, &VN_dbed);
    // In the list of databases, row 0 leads to the current directory, so the options chosen next
    // are those for other files.
    user.dialogs = {{{LEFT, 0}, {LEFT, 0}, {OPTIONS}},
                    {{list_display_options::BY_SIZE}, {list_display_options::OK}},
                    {{EXIT}}};
    VN_dialogDbExchange(one, &VN_dbed);
}

TEST_F(PictureRows, ComeWholeOutOfADirectory)
{
    using enum dialogs::database_exchange::Item;
    const int pictures = VN_dbInfoGetChapterIndex(two, "PICTURES") + 1;
    const Actions choices = {{RIGHT, 2}, {RIGHT, 2}, {RIGHT, pictures}, {RIGHT, pictures}, {LEFT, 0},
                             {LEFT, 0},  {FIND}};
    // The search for "WALK.1" is exact at first and finds nothing, as the names have small
    // letters. The second press of EXACT turns that off, and the same text then matches.
    user.dialogs = {choices,
                    {DialogUser::typed(search_in_a_list::TEXT, "WALK.1"),
                     {search_in_a_list::EXACT},
                     {search_in_a_list::FIRST}, // tells that there is none
                     {search_in_a_list::MESSAGE},
                     {search_in_a_list::EXACT},
                     {search_in_a_list::ALL}},
                    {{MOVE}, {EXIT}}};
    const Files before = files();
    VN_dialogDbExchange(one, &VN_dbed);
    // The text matches only the first frame, but the row stands for the sequence, so both frames
    // must move.
    EXPECT_EQ("-files/walk.1.pic -files/walk.2.pic +two/PICTURES/walk.1.pic +two/PICTURES/walk.2.pic ",
              changed(before));
}

} // namespace
