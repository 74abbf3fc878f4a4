// Spreadsheets: results of queries, editing of conditions, and their files

#include "core/database/spreadsheet.h"
#include "editor/spreadsheet.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/relation_types.h"
#include "core/database/spreadsheet/parentheses.h"
#include "core/database/spreadsheet/query.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "dialogs/new_subquery.h"
#include "dialogs/query_expression.h"
#include "dialogs/spreadsheet_options.h"
#include "dialogs/spreadsheet_query.h"
#include "dialogs/spreadsheet_transformation.h"
#include "editor/spreadsheet/choices.h"
#include "editor/spreadsheet/sheet.h"
#include "editor/ui/canvas.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/one_command.h"

namespace
{
// The scene under test (dict, list and models) comes from CurrentScene. Tests fill it, describe a
// query with query() and attribute(), and compare either the text from find() or the cells of a
// sheet built from the result.
struct Spreadsheet : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        // attribute() looks its names up in VN_ATD, so the function pointers of that dictionary
        // are set before a test body runs.
        VN_attdictSetFctsPointers(&VN_ATD);
    }

    // Gives a group with a condition and nothing else; tests add columns, sort keys and
    // sub-queries themselves. The default relation of -1 marks a main query, which hangs on no
    // other. With forward false the relation is followed backwards: VN_REL_PARENT_LINK is stored
    // from child to parent, so a car finds its wheel that way.
    static __VN_SprdSetupGroup query(const std::string &condition, int relation = -1, bool forward = true)
    {
        __VN_SprdSetupGroup group;
        vn_sprdSetQuery(&group.query, condition);
        group.relation = relation;
        group.forward = forward;
        return group;
    }
    // Goes from the name to the number of an fcurve and from there to the index that columns and
    // sort keys use. An unknown name fails the test with that name in the message.
    static VN_AttGrpIndex attribute(const char *name)
    {
        VN_AttGrpIndex index;
        EXPECT_TRUE(
            VN_attdictGetGrpIndexFromFcurve(&VN_ATD, VN_attdictGetFcurveFromName(&VN_ATD, name), &index))
            << name;
        return index;
    }
    // "car(wheel door) ship()"
    static std::string names(const std::vector<vn_SprdFound> &results)
    {
        // Works through the result recursively, writing an element before the lists of its
        // sub-queries. Siblings are separated by one space, and the order is that of the result,
        // so sorting can be tested too.
        std::string text;
        for (const vn_SprdFound &found : results) {
            text += (text.empty() ? "" : " ") + std::string(found.id.ptr->listNode->name);
            // A negative sub stands for no part of the element, and then the bare name is written.
            if (found.id.sub >= 0)
                text += ":" + std::to_string(found.id.sub);
            // An empty list still gives its pair of parentheses, so "ship()" tells that a
            // sub-query ran and found nothing.
            for (const auto &list : found.lists)
                text += "(" + names(list) + ")";
        }
        return text;
    }
    std::string find(const __VN_SprdSetupGroup &group) { return names(vn_sprdRun(dict, group)); }
    // Cleans up after a test that put a curve into the database. The curve goes first, then the
    // animations of level 0 that hold the curves; the query for curves in KeysMoveTogetherAndBack
    // finds these at level 1.
    void freeAnimation(fcurve **curve)
    {
        VN_fcurveDispose(curve);
        const VN_ElemList &animations = dict->chapters[chapters::animation];
        for (int i = 0; i < animations.nbElems; ++i)
            if (animations.elems[i]->hierLevel == 0) {
                VN_HierAnim *file = vn_animationOf(animations.elems[i]);
                // Disposing leaves the structure itself allocated, hence the separate free.
                VN_hieranimDispose(file);
                free(file);
            }
    }
};

// The result of a query in a view of its own
struct ShownSheet {
    // The view has to have its camera and viewport before the sheet is made from it, and the
    // columns are measured after build() has created them. The view keeps a pointer to the camera
    // beside it, so an object of this type must not be copied or moved.
    ShownSheet(VN_ElemDict *dict, const __VN_SprdSetupGroup &group)
    {
        view.camera = &camera;
        view.visible = 1;
        // Left, right, bottom and top: a window of 800 by 600 pixels. The mouse tests search
        // positions within these limits.
        view.viewport = {0, 799, 0, 599};
        view.sheet = new __VN_StructSpdsheet(&view);
        view.sheet->build(group, vn_sprdRun(dict, group));
        view.sheet->measure();
    }
    ~ShownSheet()
    {
        // Drawing waits until the end of the test, so the transcript has the sheet with the
        // selections and values that the test left in it. Without a screen this step is skipped
        // and the sheet is merely deleted.
        if (VN_sysid > 0) { // the test has a screen
            view.sheet->draw(/*front=*/true);
            transcriptScreen();
        }
        delete view.sheet;
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
};
} // namespace

TEST_F(Spreadsheet, QueriesFindElementsAndWhatHangsOnThem)
{
    __VN_Model *car = addModel("car"), *ship = addModel("ship");
    addModel("wheel", car);
    addModel("door", car);
    // The relations are entered by hand, from the child to its parent. The sub-query further down
    // follows them backwards.
    for (const char *child : {"wheel", "door"})
        VN_elemdictAddRelation(dict, &VN_RD, vn_edModelIndex(VN_modelNodeFindByName(car, child)),
                               vn_edModelIndex(car), VN_REL_PARENT_LINK);
    VN_elemdictUpdateModelHierarchy(dict);
    ship->trans.x = 3;

    // The results come in the order in which the models were added. LIKE finds a part of a name,
    // so "r" matches car and door but neither ship nor wheel. An unknown attribute makes the
    // condition find nothing, not everything.
    const struct {
        const char *condition, *result;
    } cases[] = {{"this.chptyp == MOD", "car ship wheel door"},
                 {"this.chptyp == LIG", ""},
                 {"this.name LIKE \"r\"", "car door"},
                 {"this.chptyp == MOD && this.etrnx > 1", "ship"},
                 {"this.hierlv == 0 && ( this.name == \"car\" || this.name == \"ship\" )", "car ship"},
                 {"this.nonsense == 1", ""}};
    for (const auto &given : cases)
        EXPECT_EQ(find(query(given.condition)), given.result) << given.condition;

    // The main query is limited to level 0, so wheel and door can appear only below their car. Its
    // descending sort puts ship before car, while the sub-query has its own ascending sort and
    // turns "wheel door" into "door wheel".
    __VN_SprdSetupGroup group = query("this.chptyp == MOD && this.hierlv == 0");
    group.subs.push_back(query(vn_sprdAllElements, VN_REL_PARENT_LINK, false));
    group.subs.front().sortKeys = {{attribute("name"), true}};
    group.sortKeys = {{attribute("name"), false}};
    EXPECT_EQ(find(group), "ship() car(door wheel)");
}

TEST_F(Spreadsheet, AConditionIsTheSameAsTextAndAsClauses)
{
    // A condition may be valid and still not fit the rows of the dialog. Those rows take an
    // attribute, an operator and a value, so a sum on the left side or a constant in front gives
    // valid text with hasClauses false and no clauses.
    const struct {
        const char *text;
        size_t nbClauses; // 0: not a row of comparisons
    } cases[] = {{"this.chptyp == ALL", 1},
                 {"this.chptyp == MOD && ( this.rotx > 1 || this.name == \"car\" )", 3},
                 {"this.rotx + 1 > 2", 0},
                 {"1 < this.rotx", 0}};
    for (const auto &given : cases) {
        VN_SprdQuery parsed, again;
        vn_sprdSetQuery(&parsed, given.text);
        EXPECT_TRUE(parsed.valid) << given.text;
        EXPECT_EQ(parsed.hasClauses, given.nbClauses > 0) << given.text;
        ASSERT_EQ(parsed.clauses.size(), given.nbClauses) << given.text;
        if (!given.nbClauses)
            continue;
        // Goes the other way, from clauses to text, into a query that has never seen the text. The
        // result must agree to the last space, or a condition would change just by being opened in
        // the dialog.
        vn_sprdSetClauses(&again, parsed.clauses);
        EXPECT_EQ(again.text, given.text);
    }

    // The search returns the group whose condition can't be read, and the rest of its text from
    // the place where reading stopped. In "this.rotx > > 2" the first > is accepted, so "> 2" is
    // left.
    __VN_SprdSetupGroup damaged = query("this.rotx > > 2");
    std::string where;
    EXPECT_EQ(vn_sprdInvalidQuery(&damaged, &where), &damaged);
    EXPECT_EQ(where, "> 2");
}

TEST(SpreadsheetClauses, ParenthesesStayInPairs)
{
    std::vector<VN_SprdClause> clauses(4);
    // Writes an x for each clause with its own parentheses around it, so four clauses without any
    // give "xxxx".
    const auto shape = [&] {
        std::string text;
        for (const VN_SprdClause &clause : clauses)
            text += std::string(size_t(clause.openParens), '(') + "x" +
                    std::string(size_t(clause.closeParens), ')');
        return text;
    };
    // First and last clause are both included: 0 to 2 gives "(xxx)x", and 1 to 2 then adds the
    // inner pair.
    EXPECT_TRUE(vn_sprdSetParentheses(&clauses, 0, 2, /*on=*/true));
    EXPECT_TRUE(vn_sprdSetParentheses(&clauses, 1, 2, /*on=*/true));
    EXPECT_EQ(shape(), "(x(xx))x");
    // The new pair would open inside the pairs that end at clause 2 and close outside them, at
    // clause 3. Refused changes leave the clauses as they were, which the next comparison relies
    // on.
    EXPECT_FALSE(vn_sprdSetParentheses(&clauses, 2, 3, /*on=*/true)) << "it would cross the others";
    EXPECT_FALSE(vn_sprdSetParentheses(&clauses, 0, 1, /*on=*/false)) << "there is none";
    EXPECT_TRUE(vn_sprdSetParentheses(&clauses, 0, 2, /*on=*/false));
    EXPECT_EQ(shape(), "x(xx)x");
    EXPECT_TRUE(vn_sprdSetParentheses(&clauses, 0, 2, /*on=*/true));
    // At this point the shape is "(x(xx))x" again and clause 2 carries both closing parentheses.
    // They pass to clause 1, and the inner pair, now around a single clause, disappears.
    vn_sprdRemoveClause(&clauses, 2);
    EXPECT_EQ(shape(), "(xx)x");
    // A clause without parentheses that is inserted between two clauses of a pair becomes part of
    // that pair.
    vn_sprdInsertClause(&clauses, 1, {});
    EXPECT_EQ(shape(), "(xxx)x");
    // The removed clause carried the opening parenthesis, which moves on to the next one.
    // Otherwise the closing one would be left without a partner.
    vn_sprdRemoveClause(&clauses, 0);
    EXPECT_EQ(shape(), "(xx)x");
}

TEST_F(Spreadsheet, TheDialogMarksWhatTheClauseSays)
{
    // The dialog gets the address of the pointer, so it can put another setup in its place. The
    // tests therefore look at the setup through the pointer afterwards.
    VN_SprdSetup setup, *shown = &setup;
    setup.root = query("this.chptyp != LIG");
    PresentUser user;
    using enum dialogs::spreadsheet_query::Item;
    const int relation = 2; // its row
    // Each inner list is one showing of a dialog, in the order in which they open. The query
    // dialog appears three times here, since it makes way for the dialogs of the expression and of
    // the new sub-query and then comes back.
    user.dialogs = {{{PASTE}, {EDIT_TEXT}},
                    {{dialogs::query_expression::OK}},
                    {{ADD_SUBQUERY}},
                    {{dialogs::new_subquery::RELATIONS, relation}, {dialogs::new_subquery::OK}},
                    {{CANCEL}}};
    VN_sprdQueryDialogue(&shown);
    // Without this check a dialog that did not open would make the access to seen[0] below
    // invalid.
    ASSERT_FALSE(user.seen.empty());
    // seen[0] is what the query dialog showed at its first opening, before the script changed
    // anything. The square brackets stand around the marked row of a list.
    for (const auto &[list, marked] : {std::pair{dialogs::spreadsheet_query::FIELDS, "chptyp"},
                                       {dialogs::spreadsheet_query::OPERATORS, "[!=]"},
                                       {dialogs::spreadsheet_query::VALUES, "[LIG]"}})
        EXPECT_NE(user.seen[0][list].find(marked), std::string::npos) << user.seen[0][list];
}

TEST_F(Spreadsheet, ColumnsAreChosenForEachQuery)
{
    // DESCENDING and WIDTH share a number on purpose: the same dialog shows the direction at that
    // place when it edits sort keys, and the width when it edits columns.
    enum {
        OK = 1,
        ATTRIBUTES = 3,
        COLUMNS = 5,
        ADD,
        REMOVE,
        UP = 9,
        QUERIES = 11,
        DESCENDING = 15,
        WIDTH = 15
    };
    VN_SprdSetup setup;
    setup.root = query("this.chptyp == MOD");
    setup.root.subs = {query(vn_sprdAllElements, VN_REL_MODEL_MATERIAL)};
    PresentUser user;
    // The same dialog edits the columns with sort 0 and the sort keys with sort 1. Row 1 of
    // QUERIES is the sub-query, as row 0 is the main one, and two attributes are added there in
    // both rounds. So subs[0] must end with two fields and two sort keys.
    for (const int sort : {0, 1}) {
        // Reset for each round, so that the second dialog has to report its own change.
        int edited = 0;
        user.dialogs = {{{QUERIES, 1},
                         {ATTRIBUTES, 1},
                         {ADD},
                         {ATTRIBUTES, 2},
                         {ADD},
                         sort ? DialogUser::Action{DESCENDING} : DialogUser::typed(WIDTH, "9"),
                         {UP},
                         {OK}}};
        VN_sprdSprdSetupDialogue(&setup, &edited, sort);
        EXPECT_EQ(1, edited);
    }
    EXPECT_EQ(2u, setup.root.subs[0].fields.size());
    EXPECT_EQ(2u, setup.root.subs[0].sortKeys.size());
}

TEST_F(Spreadsheet, ClausesAreEditedInTheDialog)
{
    using enum dialogs::spreadsheet_query::Item;
    VN_SprdSetup setup, *edited = &setup;
    setup.root = query("this.chptyp == MOD");
    PresentUser user;
    // Copying and pasting makes a second clause out of the only one, and that clause is then
    // edited. Row 0 is added to the marked rows, not marked instead of them, so that the
    // parentheses have more than one clause to go around.
    user.dialogs = {{{COPY},
                     {PASTE},
                     {FIELDS, 3},
                     {OPERATORS, 1},
                     DialogUser::typedThen(VALUE, "car", ACCEPT),
                     {DialogUser::added(CLAUSES, 0)},
                     {ADD_PARENTHESES},
                     {INSERT},
                     {CUT},
                     {CLAUSES, 0},
                     {AND_OR},
                     {OK}}};
    VN_sprdQueryDialogue(&edited);

    using namespace dialogs;
    // One script for each of the two calls below. The second dialog is cancelled, so the mode
    // chosen in the first must still be there at the end.
    user.dialogs = {
        {{spreadsheet_options::SCENE_NO}, {spreadsheet_options::ALL_CELLS}, {spreadsheet_options::OK}},
        {{spreadsheet_options::CANCEL}}};
    for (int i = 0; i < 2; ++i)
        VN_sprdSetupDialogue(edited);
    EXPECT_EQ(VN_SPRD_ALL_CELLS, edited->updateMode);
}

TEST_F(Spreadsheet, ARemovedMainQueryFindsAllAgain)
{
    using enum dialogs::spreadsheet_query::Item;
    PresentUser user;
    addModel("car");
    VN_SprdSetup setup, *edited = &setup;
    setup.root = query("this.name == \"ship\"");
    // The main query starts with a column of its own and a condition that doesn't match the car,
    // so both have to go before the default columns and the car can appear.
    setup.root.fields = {{attribute("etrnx"), 9}};
    // Confirms the question that removing the main query asks.
    user.answers = {1};
    user.dialogs = {{{REMOVE_QUERY}, {OK}}};
    VN_sprdQueryDialogue(&edited);
    const ShownSheet shown(dict, edited->root); // with its default columns
}

// With the space bar held, clicks select in the scene.
TEST_F(Spreadsheet, CellsAreSelectedWithTheMouse)
{
    const PresentUser user;
    for (const char *name : {"car", "ship", "plane"})
        VN_graflistAddData(list, newModel(name), VN_GRAF_MODEL, 0);
    // Starts with nothing selected, so that the check of the scene at the end sees nothing but the
    // click with the space bar.
    VN_graflistUnselectAll(list);
    __VN_SprdSetupGroup group = query("this.chptyp == MOD");
    group.fields = {{attribute("name"), 12}, {attribute("etrnx"), 12}, {attribute("etrny"), 12}};
    const ShownSheet shown(dict, group);
    __VN_StructSpdsheet &sheet = *shown.view.sheet;
    // Looks for a point that shows the given cell, in steps of 5 pixels. It asks the sheet itself,
    // so the test needs no knowledge of row heights or column widths. A cell that is nowhere in
    // the window gives (0, 0).
    const auto placeOf = [&](vn_CellPosition position) {
        for (int y = 0; y < 599; y += 5)
            for (int x = 0; x < 799; x += 5)
                if (sheet.positionAt(x, y) == position)
                    return std::pair(x, y);
        return std::pair(0, 0);
    };
    // Drags from one cell to another and returns the selection as text, row by row, with an x for
    // a selected cell. Steps in before are played ahead of the drag, such as a key that is to be
    // held down meanwhile.
    const auto drag = [&](vn_CellPosition from, vn_CellPosition to, std::vector<gl::Step> before = {}) {
        const auto [x, y] = placeOf(from);
        const auto [toX, toY] = placeOf(to);
        before.insert(before.end(), {gl::pointer(x, y), gl::press(gl::LEFTMOUSE), gl::pointer(toX, toY),
                                     gl::release(gl::LEFTMOUSE)});
        gl::qreset();
        gl::play(before);
        // Takes events up to and including the press of the button, as the caller of sheet.press()
        // would have done. The movement and the release stay in the queue for the sheet to read;
        // without them it would have no drag to follow.
        for (short value; gl::qread(&value) != gl::LEFTMOUSE;)
            ;
        VN_Event press = {};
        press.code = gl::LEFTMOUSE;
        press.x = x;
        press.y = y;
        sheet.press(press);
        std::string selected;
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < int(sheet.columns.size()); ++column)
                selected += sheet.cell({row, column}).selected ? 'x' : '.';
        return selected;
    };
    // Counted from the end, because the three fields of the query are the last columns. last is
    // etrny and last - 1 is etrnx.
    const int last = int(sheet.columns.size()) - 1;
    addToAccepted(drag({0, last - 1}, {1, last}) + "\n");
    addToAccepted(drag({2, last}, {2, last}) + "\n");
    // Key events reach the queue only after the key has been registered.
    gl::qdevice(gl::SPACEKEY);
    addToAccepted(drag({2, last}, {2, last}, {gl::press(gl::SPACEKEY)}) + "\n");
    // The models are in the order of creation and row 2 is the plane, so the click must select the
    // third model and leave the other two alone.
    std::string inScene;
    for (const __VN_Model *model : models)
        inScene += VN_findGlData(list, (void *)model, VN_GRAF_MODEL)->selected ? 'x' : '.';
    EXPECT_EQ("..x", inScene);
}

// While a selection is dragged beyond an edge, the table scrolls there.
TEST_F(Spreadsheet, AWideTableFollowsADrag)
{
    const PresentUser user;
    VN_graflistAddData(list, newModel("car"), VN_GRAF_MODEL, 0);
    __VN_SprdSetupGroup group = query("this.chptyp == MOD");
    // Three columns of 40 characters are wider than the window, so there is something to scroll
    // to.
    group.fields = {{attribute("name"), 40}, {attribute("etrnx"), 40}, {attribute("etrny"), 40}};
    const ShownSheet shown(dict, group);
    __VN_StructSpdsheet &sheet = *shown.view.sheet;
    // Drags along row 0 and returns the column that is then seen at x = 300. The sheet stays
    // scrolled between calls, so the second call begins where the first one ended.
    const auto columnAfterDrag = [&](int fromX, int toX) {
        int y = 599;
        while (y > 0 && sheet.positionAt(300, y).row != 0)
            --y;
        gl::qreset();
        std::vector<gl::Step> steps = {gl::pointer(fromX, y), gl::press(gl::LEFTMOUSE)};
        // The pointer alternates between two neighbouring pixels, so that each step is a real
        // movement and the sheet has many occasions to scroll while the pointer is beyond the
        // edge.
        for (int i = 0; i < 60; ++i)
            steps.push_back(gl::pointer(toX + i % 2, y));
        steps.push_back(gl::release(gl::LEFTMOUSE));
        gl::play(steps);
        for (short value; gl::qread(&value) != gl::LEFTMOUSE;)
            ;
        VN_Event press = {};
        press.code = gl::LEFTMOUSE;
        press.x = fromX;
        press.y = y;
        sheet.press(press);
        return sheet.positionAt(300, y).column;
    };
    // 810 lies to the right of the last pixel, 799. Column 0 must have moved out of x = 300, and
    // the next drag has to bring it back.
    EXPECT_LT(0, columnAfterDrag(300, 810));
    EXPECT_EQ(0, columnAfterDrag(300, 5)) << "over the numbers of the rows";
}

TEST_F(Spreadsheet, FilesKeepAllOfASetupOrAreRefused)
{
    std::unique_ptr<VN_SprdSetup> setup(vn_sprdNewSetup());
    // The value contains a semicolon and two spaces in a row. Files separate their entries with
    // semicolons and spaces, so this value would come back damaged if it were split like the rest.
    setup->root = query("this.chptyp == MOD && this.name == \"a;b  car\"");
    setup->root.name = "My models";
    setup->root.fields = {{attribute("name"), 12}, {attribute("rotz"), 7}};
    setup->root.sortKeys = {{attribute("rotz"), false}};
    // Two levels of sub-queries, one followed forward and one backward, so that both nesting and
    // direction have to survive the file.
    setup->root.subs = {query(vn_sprdAllElements, VN_REL_MODEL_MATERIAL, true)};
    setup->root.subs[0].subs = {query(vn_sprdAllElements, VN_REL_LOCAL_TEXTURE2D, false)};

    const std::string path = testing::TempDir() + "setup.spd";
    ASSERT_EQ(VN_sprdSetupWrite(path.c_str(), &VN_ATD, setup.get(), /*skipPredefined=*/1), 1);
    VN_SprdSetup *loaded = nullptr;
    ASSERT_EQ(VN_sprdSetupRead(path.c_str(), &VN_ATD, &loaded), 1);
    // Takes over the setup that the reader allocated. loaded goes on pointing to it, which matters
    // for the last check.
    const std::unique_ptr<VN_SprdSetup> read(loaded);
    EXPECT_EQ(read->root.name, "My models");
    EXPECT_EQ(read->root.query.text, setup->root.query.text);
    ASSERT_EQ(read->root.fields.size(), 2u);
    EXPECT_EQ(vn_sprdAttributeName(read->root.fields[1].attribute), "rotz");
    EXPECT_EQ(read->root.fields[1].width, 7);
    ASSERT_EQ(read->root.sortKeys.size(), 1u);
    EXPECT_FALSE(read->root.sortKeys[0].ascending);
    ASSERT_EQ(read->root.subs.size(), 1u);
    EXPECT_EQ(read->root.subs[0].relation, VN_REL_MODEL_MATERIAL);
    ASSERT_EQ(read->root.subs[0].subs.size(), 1u);
    EXPECT_EQ(read->root.subs[0].subs[0].forward, 0);

    // A predefined setup is skipped when the caller asks for that, and the result is 0. The file
    // of the first write is still there for the next step.
    setup->predefined = 1;
    EXPECT_EQ(VN_sprdSetupWrite(path.c_str(), &VN_ATD, setup.get(), /*skipPredefined=*/1), 0);
    // A file that was cut off is refused as a whole, instead of giving a setup with the parts
    // before the cut. As loaded still holds the earlier address, the null pointer must come from
    // the reader.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 12);
    EXPECT_EQ(VN_sprdSetupRead(path.c_str(), &VN_ATD, &loaded), 0);
    EXPECT_EQ(loaded, nullptr);
}

TEST_F(Spreadsheet, AChangedSetupStaysUntilItIsSaved)
{
    PresentUser user;
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    __VN_Grafport view = {};
    view.camera = &camera;
    VN_SprdSetup changed;
    view.sprdSetup = &changed;
    // Makes the view ask before it replaces the setup.
    changed.modified = 1;
    enum { LIGHTS = 9, SAVE = 1 };
    user.answers = {SAVE}; // there is no database yet
    // The user wants to save first, which can't be done here. Loading must then be given up, or
    // the changes would be lost. The used-up answer proves that the question was asked.
    VN_sprdLoadPreDefSetup(&view, LIGHTS, /*redraw=*/0);
    EXPECT_EQ(&changed, view.sprdSetup);
    EXPECT_TRUE(user.answers.empty());
}

TEST_F(Spreadsheet, TheUsersOwnVersionOfAPredefinedSetupComesFirst)
{
    const std::filesystem::path before = std::filesystem::current_path();
    // The user's version is looked for in the current directory. The change holds for the whole
    // process, and other tests open "rsrc" by a relative path, so the old directory is restored
    // before the first check that could end the test.
    std::filesystem::current_path(testing::TempDir());
    std::ofstream("Lights.spd") << "STARTofQUERY QUERY_NAME Mine\nENDofQUERY ";
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    __VN_Grafport view = {};
    view.camera = &camera;
    constexpr int LIGHTS = 9;
    VN_sprdLoadPreDefSetup(&view, LIGHTS, /*redraw=*/0);
    std::filesystem::remove("Lights.spd");
    std::filesystem::current_path(before);

    // Loading leaves both objects to the view, which is a plain local here, so the test takes them
    // over. The sheet is declared last and is thus destroyed before its setup.
    const std::unique_ptr<VN_SprdSetup> setup(view.sprdSetup);
    const std::unique_ptr<__VN_StructSpdsheet> sheet(view.sheet);
    ASSERT_TRUE(setup);
    EXPECT_EQ("Mine", setup->root.name);
}

// A misspelled attribute or relation would otherwise only be noticed as a missing column.
TEST_F(Spreadsheet, EachSetupOfTheMenuIsWholeAndNamesWhatThereIs)
{
    const PresentUser user;
    VN_graflistAddData(list, newModel("car"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Values that differ in every component, so that a column showing the wrong one can be noticed
    // in the transcript.
    const VN_Vector scaling = {1, 2, 3}, rotation = {0.1f, 0.2f, 0.3f}, position = {-4, 5.5f, 1000};
    VN_modelSetState(models[0], &scaling, &rotation, &position);
    // A directory is listed in no particular order. The set sorts the paths, which keeps the
    // transcript the same from run to run.
    std::set<std::filesystem::path> setups;
    for (const auto &file : std::filesystem::directory_iterator("rsrc"))
        if (file.path().extension() == ".spd")
            setups.insert(file.path());
    // Also guards the loop below, which would pass without testing anything if no file were found.
    EXPECT_EQ(setups.size(), 13u);
    for (const std::filesystem::path &path : setups) {
        VN_SprdSetup *loaded = nullptr;
        ASSERT_EQ(VN_sprdSetupRead(path.c_str(), &VN_ATD, &loaded), 1) << path;
        const std::unique_ptr<VN_SprdSetup> setup(loaded);
        size_t nbFields = 0, nbListed = 0;
        for (const vn_SprdQueryRow &row : vn_sprdQueries(setup.get())) {
            EXPECT_TRUE(row.group->query.valid) << path << ": " << row.group->query.text;
            // A main query has neither relation nor parent and a sub-query has both. A relation
            // with an unknown name would break this.
            EXPECT_EQ(row.group->relation < 0, row.parent == nullptr) << path;
            nbFields += row.group->fields.size() + row.group->sortKeys.size();
        }
        // In the file a semicolon that stands alone ends each column and each sort key. Counting
        // these words tells how many were written, and a smaller number of loaded ones means that
        // a name was not recognized.
        std::ifstream text(path);
        for (std::string word; text >> word;)
            nbListed += word == ";";
        EXPECT_EQ(nbFields, nbListed) << path;
        const ShownSheet shown(dict, setup->root);
    }
}

TEST_F(Spreadsheet, AnElementFillsTheRowsOfWhatHangsOnIt)
{
    __VN_Model *car = addModel("car"), *wheel = addModel("wheel", car);
    addModel("ship");
    VN_elemdictAddRelation(dict, &VN_RD, vn_edModelIndex(wheel), vn_edModelIndex(car), VN_REL_PARENT_LINK);
    VN_elemdictUpdateModelHierarchy(dict);
    wheel->trans.x = 2.5f;

    __VN_SprdSetupGroup group = query("this.chptyp == MOD && this.hierlv == 0");
    group.fields = {{attribute("name"), 10}};
    // The same sub-query twice, to see how the results of two blocks share the rows of one
    // element.
    group.subs = {query(vn_sprdAllElements, VN_REL_PARENT_LINK, false),
                  query(vn_sprdAllElements, VN_REL_PARENT_LINK, false)};
    group.subs[0].fields = {{attribute("name"), 10}, {attribute("etrnx"), 10}};
    group.subs[1].fields = {{attribute("name"), 10}};

    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    __VN_Grafport view = {};
    view.camera = &camera;
    __VN_StructSpdsheet sheet(&view);
    sheet.build(group, vn_sprdRun(dict, group));
    // vn_sprdWriteResultContent gets only the view, so the sheet must be attached to it first. The
    // sheet is a local and the view must not delete it.
    view.sheet = &sheet;
    vn_sprdWriteResultContent(&view);
    std::stringstream shown;
    shown << std::ifstream(VN_temporaryDirectory() + std::string("sprd_printout0")).rdbuf();
    // The car takes two rows, as its sub-queries find one wheel each and their results stand below
    // each other, not side by side. Its name is repeated in both rows. The ship has nothing
    // hanging on it but still keeps one row, so 2 elements give 3 rows.
    EXPECT_EQ(shown.str(), "SPREADSHEET : Main Query found 2 elements.\n"
                           "|     |          ||1.(B)     |1.(B)     ||2.(B)     |\n"
                           "|     |ElemName  ||ElemName  |ModelTrans||ElemName  |\n"
                           "|     |name      ||name      |etrnx     ||name      |\n"
                           "\n"
                           "|    1|car       ||wheel     |2.500     ||          |\n"
                           "|    2|car       ||          |          ||wheel     |\n"
                           "|    3|ship      ||          |          ||          |\n");
}

// The sheet must notice new and deleted elements even if the scene was updated for another view in between.
TEST_F(Spreadsheet, AViewFollowsTheScene)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    VN_SprdSetup setup;
    setup.root = query("this.chptyp == MOD");
    __VN_Grafport view = {};
    view.camera = &camera;
    view.visible = 1;
    view.sprdSetup = &setup;

    addModel("car");
    VN_sprdUpdateViewContent(&view);
    // The first update created the sheet. The second must refill the same one, since the count is
    // read through this pointer.
    const std::unique_ptr<__VN_StructSpdsheet> sheet(view.sheet);
    ASSERT_TRUE(sheet);
    EXPECT_EQ(sheet->nbFound, 1);
    addModel("ship");
    VN_sceneUpdateTopolist();
    VN_sprdUpdateViewContent(&view);
    EXPECT_EQ(sheet->nbFound, 2);
}

TEST_F(Spreadsheet, RowsFollowTheSelection)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    VN_SprdSetup setup;
    setup.root = query("this.chptyp == MOD");
    setup.root.fields = {{attribute("name"), 12}};
    __VN_Grafport view = {};
    view.camera = &camera;
    view.visible = view.active = 1;
    view.sprdSetup = &setup;
    for (int i = 0; i < 5000; ++i)
        VN_graflistAddData(list, newModel("part"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_sprdUpdateViewContent(&view);
    const std::unique_ptr<__VN_StructSpdsheet> sheet(view.sheet);
    // The selection is updated in the views of the global canvas, so this view takes the place of
    // the real ones for a while. The old canvas has to be put back at the end, as the view is a
    // local.
    const VN_Canvas screen = std::exchange(VN_template, {});
    VN_template.nbViews = 1;
    VN_template.views = &view;
    // Updates the views and counts the highlighted rows by their first cell.
    const auto highlighted = [&] {
        VN_sprdUpdateSelect();
        int count = 0;
        for (int row = 0; row < sheet->nbRows; ++row)
            count += sheet->cell({row, 0}).highlighted;
        return count;
    };

    VN_allSelect(nullptr);
    EXPECT_EQ(5000, highlighted());
    VN_clearSelection(nullptr);
    EXPECT_EQ(0, highlighted());
    VN_template = screen;
}

// With the gadgets SEL and DESEL, and whenever the user asks for new values
TEST_F(Spreadsheet, AViewSelectsInTheSceneAndShowsItsValues)
{
    const PresentUser user;
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    VN_SprdSetup setup;
    setup.root = query("this.chptyp == MOD");
    setup.root.fields = {{attribute("etrnx"), 12}};
    // Values are then read anew only when asked for, which the end of the test depends on.
    setup.updateMode = VN_SPRD_ON_REQUEST;
    __VN_Grafport view = {};
    view.camera = &camera;
    view.visible = view.active = 1;
    view.sprdSetup = &setup;
    for (const char *name : {"car", "ship", "plane"})
        VN_graflistAddData(list, newModel(name), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Several elements may be selected at once; the expected "xxx" needs that.
    list->multiSelect = 1;
    VN_sprdUpdateViewContent(&view);
    const std::unique_ptr<__VN_StructSpdsheet> sheet(view.sheet);
    const int column = int(sheet->columns.size()) - 1;

    const auto selected = [&] {
        std::string text;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            text += node->selected ? 'x' : '.';
        return text;
    };
    // Marks one cell in the row of the ship. With all = 0 the gadgets act on the rows that have
    // selected cells, here just this one, and with all = 1 on the whole sheet.
    sheet->select({1, column}, true);
    VN_sprdSprdSelectElems(&view, /*all=*/0);
    EXPECT_EQ(".x.", selected());
    VN_sprdSprdSelectElems(&view, /*all=*/1);
    EXPECT_EQ("xxx", selected());
    VN_sprdSprdDeselectElems(&view, /*all=*/0);
    EXPECT_EQ("x.x", selected());
    VN_sprdSprdDeselectElems(&view, /*all=*/1);
    EXPECT_EQ("...", selected());

    // Written straight into the model, so the sheet can't know of it until the refresh fetches the
    // value.
    models[2]->trans.x = 2.5f;
    VN_sprdRefreshSprdView(&view);
    EXPECT_EQ(2.5, sheet->cell({2, column}).number);
}

// Whichever of the two was selected first
TEST_F(Spreadsheet, AFatherAndHisSonBothGetTheTypedValue)
{
    __VN_Model *father = newModel("father"), *son = newModel("son");
    for (__VN_Model *model : {father, son})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL), VN_findGlData(list, son, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);
    std::erase(models, son); // freed with its father
    vn_SprdTransform wanted;
    // The father goes first with 2 and the son with 3. Scaling a father could also change his son,
    // so each order has to end with exactly the typed size on both. The sizes differ so that the
    // second round can't pass with values of the first.
    for (const float size : {2.0f, 3.0f}) {
        wanted.values = {size, size, size};
        vn_sprdTransform(VN_ATTR_MODEL_SCALING,
                         size == 2 ? std::vector{father, son} : std::vector{son, father}, wanted);
        EXPECT_FLOAT_EQ(father->scal.x, size);
        EXPECT_FLOAT_EQ(son->scal.x, size);
    }
}

// As if the angle were typed into the control panel
TEST_F(Spreadsheet, AModelThatLooksAtAnotherStillRolls)
{
    __VN_Model *camera = newModel("camera"), *star = newModel("star");
    for (__VN_Model *model : {camera, star})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The star is straight above the camera, so looking at it takes a quarter turn around z. That
    // explains the expected angles of 0 and pi / 2, while the roll around x is left free by the
    // constraint.
    const VN_Vector above = {0, 5, 0};
    VN_modelSetTranslation(star, &above, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    VN_itemSetConstraint(camera, VN_GRAF_MODEL, star, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
    vn_SprdTransform wanted;
    wanted.values.x = 0.5f;
    // Only x counts as typed; the zeros in y and z must not be taken for wishes.
    wanted.typed = {true, false, false};
    for (const float roll : {0.5f, 1.0f}) {
        vn_sprdTransform(VN_ATTR_MODEL_ROTATION, {camera}, wanted);
        // Lets the constraint act again, since it must keep the typed roll when it turns the
        // camera back to its star.
        VN_sceneUpdateItems(0);
        EXPECT_LT(length(camera->vrot - VN_Vector{roll, 0, float(M_PI / 2)}), 1e-5f);
        // The first round sets 0.5, and the second adds another 0.5 to it, which gives the 1.0 in
        // the list.
        wanted.adds = true;
    }
}

TEST_F(Spreadsheet, TheGoalOfAChainIsAPlaceInTheWorld)
{
    using enum dialogs::spreadsheet_transformation::Item;
    PresentUser user;
    // The chain starts at (10, 20, 0). The goal keeps 20 as its y, which shows that the typed 13
    // is meant in the world: measured from the start of the chain, y would be 0.
    __VN_Model *leg = VN_chainCreate({10, 20, 0}, {}),
               *end = VN_chainAddJoint(leg, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4, VN_IKCNS_NONE);
    models.push_back(leg);
    user.dialogs = {{DialogUser::typedThen(VALUES, "13", SET)}};
    vn_SprdTransform wanted;
    ASSERT_TRUE(vn_sprdAskTransform(VN_ATTR_MODEL_TRANSLATION, /*component=*/0, {end}, &wanted));
    vn_sprdTransform(VN_ATTR_MODEL_TRANSLATION, {end}, wanted);
    EXPECT_FLOAT_EQ(13, end->invKin->goal.x);
    EXPECT_FLOAT_EQ(20, end->invKin->goal.y);
}

TEST_F(Spreadsheet, OnlyTheTypedComponentIsSet)
{
    using enum dialogs::spreadsheet_transformation::Item;
    PresentUser user;
    const std::vector<__VN_Model *> both = {newModel("car"), newModel("ship")};
    // Answers the dialog with one action and applies the result to both models, but only if the
    // dialog was accepted. The result tells whether it was.
    const auto edit = [&](int kind, bool local, const DialogUser::Action &action) {
        user.dialogs = {{action}};
        vn_SprdTransform wanted;
        wanted.local = local;
        const bool isWanted = vn_sprdAskTransform(kind, /*component=*/0, both, &wanted);
        if (isWanted)
            vn_sprdTransform(kind, both, wanted);
        return isWanted;
    };

    const struct {
        int kind;
        VN_Vector __VN_Model::*values;
        float x; // after typing 90
    } cases[] = {{VN_ATTR_MODEL_SCALING, &__VN_Model::scal, 90},
                 {VN_ATTR_MODEL_ROTATION, &__VN_Model::vrot, float(M_PI / 2)},
                 {VN_ATTR_MODEL_TRANSLATION, &__VN_Model::trans, 90}};
    // The two models differ in y and z, so copying all components of one to the other would be
    // noticed.
    const VN_Vector before[] = {{0.5f, 0.25f, 0.75f}, {1, 0.5f, 0.25f}};
    for (const int method : {VN_SCALING_DEFAULT, VN_SCALING_CLASSICAL})
        for (const bool local : {true, false})
            for (int k = 0; k < 3; ++k) {
                SCOPED_TRACE(std::to_string(cases[k].kind) + (local ? " local" : " global") +
                             (method == VN_SCALING_CLASSICAL ? ", classical scaling" : ""));
                VN_glbManip.scalingMethod = method;
                for (int i = 0; i < 2; ++i) {
                    // Scaling, rotation and translation, in the same order as the cases, so k
                    // picks the one that gets the test values. The other two stay neutral.
                    VN_Vector state[] = {{1, 1, 1}, {}, {}};
                    state[k] = before[i];
                    VN_modelSetState(both[i], &state[0], &state[1], &state[2]);
                }
                EXPECT_TRUE(edit(cases[k].kind, local, DialogUser::typedThen(VALUES, "90", SET)));
                // x is the typed value in both models, while y and z are still their own. Angles
                // are typed in degrees but stored in radians, hence pi / 2 for 90.
                for (int i = 0; i < 2; ++i)
                    EXPECT_LT(
                        length(both[i]->*cases[k].values - VN_Vector{cases[k].x, before[i].y, before[i].z}),
                        1e-5f);
            }
    VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;

    both[1]->vrot = {1, 0.5f, 0.25f};
    // The angles were written directly, so what is derived from them has to be brought up to date
    // before the dialog uses the model.
    VN_modelUpdateSonState(nullptr, both[1], VN_WITH_SUBTREE);
    EXPECT_TRUE(edit(VN_ATTR_MODEL_ROTATION, true, DialogUser::typedThen(VALUES + 2, "90", ADD)));
    EXPECT_LT(length(both[1]->vrot - VN_Vector{1, 0.5f, 0.25f + float(M_PI / 2)}), 1e-5f);
    // The 90 in x is left from the last round of the loop above. Typing 2 into the field of y with
    // ADD gives 0.5 + 2 = 2.5.
    EXPECT_TRUE(edit(VN_ATTR_MODEL_TRANSLATION, true, DialogUser::typedThen(VALUES + 1, "2", ADD)));
    EXPECT_LT(length(both[1]->trans - VN_Vector{90, 2.5f, 0.25f}), 1e-5f);

    both[0]->trans = {3, 5, 5};
    // Nothing is typed, so the dialog offers the x of the first model, 3, for the component that
    // was asked for. The second model takes over that alone and keeps its y of 2.5, although the
    // first one has 5.
    EXPECT_TRUE(edit(VN_ATTR_MODEL_TRANSLATION, true, {SET}));
    EXPECT_LT(length(both[1]->trans - VN_Vector{3, 2.5f, 0.25f}), 1e-5f) << "what the first one has";
}

// The middle button is pressed in a cell that isn't selected with the others.
TEST_F(Spreadsheet, OnlyCellsThatAreStillSelectedAreEdited)
{
    const PresentUser user;
    for (const char *name : {"car", "ship", "plane"})
        VN_graflistAddData(list, newModel(name), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_SprdSetupGroup group = query("this.chptyp == MOD");
    group.fields = {{attribute("name"), 12}};
    ShownSheet shown(dict, group);
    __VN_StructSpdsheet &sheet = *shown.view.sheet;
    sheet.select({0, 0}, true);
    sheet.select({1, 0}, true);
    VN_Event press = {};
    press.code = gl::MIDDLEMOUSE;
    press.x = 100;
    // Moves up from the bottom until the point lies in row 2, below a fixed x, as positions depend
    // on the measured heights.
    while (press.y < 599 && sheet.positionAt(press.x, press.y).row != 2)
        ++press.y;
    sheet.press(press); // nothing is typed
    // The press replaces the old selection by the cell under the pointer. Otherwise a typed value
    // would also go to the first two rows, which the user no longer means.
    EXPECT_FALSE(sheet.cell({0, 0}).selected || sheet.cell({1, 0}).selected);
    EXPECT_TRUE(sheet.cell({2, 0}).selected);
}

// Return alone changes nothing, but the shown value may be typed for the other cells.
TEST_F(Spreadsheet, TheShownValueIsSetOnceItIsTyped)
{
    const PresentUser user;
    VN_eventInitPos();
    for (const char *name : {"car", "ship"})
        VN_graflistAddData(list, newModel(name), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_SprdSetupGroup group = query("this.chptyp == MOD");
    group.fields = {{attribute("prfx"), 12}};
    ShownSheet shown(dict, group);
    __VN_StructSpdsheet &sheet = *shown.view.sheet;
    const int column = int(sheet.columns.size()) - 1;
    // A change names its cell and has both a text and a number; a text attribute such as this one
    // uses the text.
    sheet.apply({{{0, column}, "toy", 0}});
    // The first cell must show "toy" while the ship has no prefix yet, so that the shown value and
    // the one typed later are the same.
    sheet.cell({0, column}).text = "toy";
    sheet.select({0, column}, true);
    sheet.select({1, column}, true);
    VN_Event press = {};
    press.code = gl::MIDDLEMOUSE;
    press.x = 100;
    while (press.y < 599 && sheet.positionAt(press.x, press.y).row != 0)
        ++press.y;

    std::vector<gl::Step> keys = {gl::press(gl::RETKEY), gl::release(gl::RETKEY)};
    gl::play(keys);
    // Return without typing leaves the ship without a prefix, although the first cell shows one.
    sheet.press(press);
    EXPECT_TRUE(vn_textIsEmpty(vn_elementOf(models[1])->listNode->prefix));
    // The same keys with "toy" in front of Return. The text equals what is shown, but as it was
    // typed it must go to both selected cells.
    keys.insert(keys.begin(), {gl::type('t'), gl::type('o'), gl::type('y')});
    gl::play(keys);
    sheet.press(press);
    EXPECT_STREQ("toy", vn_elementOf(models[1])->listNode->prefix);
}

TEST_F(Spreadsheet, APrefixThatWasNotThereGoesAgain)
{
    VN_graflistAddData(list, newModel("car"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_SprdSetupGroup group = query("this.chptyp == MOD");
    group.fields = {{attribute("prfx"), 12}};
    const ShownSheet shown(dict, group);
    __VN_StructSpdsheet *sheet = shown.view.sheet;

    VN_historySetActive(1);
    // Everything within one command is undone in one step, which the single undo below relies on.
    inOneCommand([&] { sheet->apply({{{0, int(sheet->columns.size()) - 1}, "toy", 0}}); });
    const VN_DbListNode *names = vn_elementOf(models[0])->listNode;
    EXPECT_STREQ("toy", names->prefix);
    VN_historyUndoRedo(VN_UNDO);
    // Undo has to bring back the missing prefix, not leave "toy" behind.
    EXPECT_TRUE(vn_textIsEmpty(names->prefix));
    VN_historyUndoRedo(VN_REDO);
    EXPECT_STREQ("toy", names->prefix);
    VN_historyDispose();
}

TEST_F(Spreadsheet, HeldChainsComeAlongWithTypedPlaces)
{
    __VN_Model *root = VN_chainCreate({}, {}),
               *knee = VN_chainAddJoint(root, VN_IN_PLANE, VN_BONE_BY_ANGLES, {}, /*length=*/4,
                                        VN_IKCNS_UP_VECTOR),
               *foot = VN_chainAddJoint(knee, VN_IN_PLANE, VN_BONE_BY_ANGLES, {0, 0, 1}, /*length=*/4,
                                        VN_IKCNS_NONE);
    models.push_back(root);
    VN_sceneUpdateItems(0);
    // The distance from the root to the foot before the move. It changes if the root is moved and
    // the rest of the chain stays where its goals hold it.
    const float reach = length(foot->gtrs - root->gtrs);

    __VN_SprdSetupGroup group = query("this.chptyp == MOD && this.hierlv == 0");
    group.fields = {{attribute("etrnx"), 12}};
    const ShownSheet shown(dict, group);
    __VN_StructSpdsheet *sheet = shown.view.sheet;
    ASSERT_EQ(sheet->nbRows, 1);
    // For a number the text is empty and the last value counts: the root goes to x = 30.
    sheet->apply({{{0, int(sheet->columns.size()) - 1}, "", 30}});
    VN_sceneUpdateItems(0);
    EXPECT_EQ(30, root->gtrs.x);
    EXPECT_NEAR(reach, length(foot->gtrs - root->gtrs), 0.01f);
}

// Keys are numbered by their times, and two of these move past the third.
TEST_F(Spreadsheet, KeysMoveTogetherAndBack)
{
    __VN_Model *car = addModel("car");
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, car);
    // Each value equals its frame, so a key can still be recognized by its value after it has
    // moved.
    for (const int frame : {0, 5, 10})
        VN_fcurveAddKey(
            curve, VN_fkeyFrameCreate(frame, float(frame), /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(curve, vn_elementOf(car), chapters::models, vn_edModelIndex(car));
    const auto keys = [&] {
        std::string text;
        for (int i = 0; i < curve->nbKeys; ++i)
            text += std::to_string(std::lround(VN_secAsFrame(curve->keys[i].time))) + ":" +
                    std::to_string(std::lround(curve->keys[i].value)) + " ";
        return text;
    };

    // The main query finds the curve, at level 1 below its animation, and the sub-query its keys.
    // So each of the three rows is one key.
    __VN_SprdSetupGroup group = query("this.chptyp == ANIM && this.hierlv == 1");
    group.subs = {query(vn_sprdAllElements, VN_REL_FCURVE_KEYS)};
    group.subs[0].fields = {{attribute("fkfram"), 10}};
    const ShownSheet shown(dict, group);
    __VN_StructSpdsheet *sheet = shown.view.sheet;
    ASSERT_EQ(sheet->nbRows, 3);
    const int column = int(sheet->columns.size()) - 1;

    VN_historySetActive(1);
    {
        // The command ends with this block, so both moves are finished as one step before the
        // undo.
        const OneCommand command;
        // Moving the keys one by one by their numbers would go wrong: once 0 has gone to 20, the
        // frames are 5, 10 and 20, and number 1 is the key from 10. The expected text shows that
        // the key with value 5 goes to 25 and 10 stays.
        sheet->apply({{{0, column}, "", 20}, {{1, column}, "", 25}});
    }
    EXPECT_EQ(keys(), "10:10 20:0 25:5 ");
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(keys(), "0:0 5:5 10:10 ");
    VN_historyDispose();
    freeAnimation(&curve);
}

TEST_F(Spreadsheet, TheListOfCurvesTellsWhatTheyMoveAndHowFar)
{
    __VN_Model *car = addModel("car");
    // Has no curve, so nothing of it may appear in the row below.
    addModel("ship");
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, car);
    for (const int frame : {1, 4})
        VN_fcurveAddKey(curve, VN_fkeyFrameCreate(frame, float(frame + 2), /*slope=*/0, /*slopeFlags=*/0,
                                                  VN_INTERP_LINEAR));
    // With the stored limits at zero, the 6 in the expected row has to be worked out from the
    // keys: the one at frame 4 has the value 4 + 2.
    curve->minValue = curve->maxValue = 0; // as after a load
    const int index = vn_edModelIndex(car);
    VN_edFcvAdd(curve, elem(VN_CHAP_MODELS, index), chapters::models, index);

    VN_SprdSetup *loaded = nullptr;
    ASSERT_EQ(VN_sprdSetupRead("rsrc/Animation.spd", &VN_ATD, &loaded), 1);
    const std::unique_ptr<VN_SprdSetup> setup(loaded);
    const ShownSheet shown(dict, setup->root);
    std::string row;
    // Joins the valid cells, taking the text where there is one and else the rounded number.
    for (const vn_SheetCell &cell : shown.view.sheet->cells)
        row += !cell.valid         ? ""
               : cell.text.empty() ? std::to_string(std::lround(cell.number)) + " "
                                   : cell.text + " ";
    EXPECT_EQ(row, "MOD car etrnx 2 INSPL EXCON EXCON 1 3 6 ");
    freeAnimation(&curve);
}

// The view is updated only on request, but deleted elements must disappear with the next drawing.
TEST_F(Spreadsheet, NothingOfADeletedSceneStays)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SPREADSHEET;
    VN_SprdSetup setup;
    setup.root = query("this.chptyp == MOD");
    setup.root.fields = {{attribute("name"), 12}};
    setup.updateMode = VN_SPRD_ON_REQUEST;
    __VN_Grafport view = {};
    view.camera = &camera;
    view.visible = view.active = 1;
    view.sprdSetup = &setup;
    // Allocated directly and not with newModel(), which would also enter it in models. Deleting
    // the scene frees it, and the fixture must not do so again.
    VN_graflistAddData(list, VN_modelAllocate("car"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_sprdUpdateViewContent(&view);
    const std::unique_ptr<__VN_StructSpdsheet> sheet(view.sheet);
    EXPECT_EQ(sheet->nbFound, 1);
    const VN_Canvas screen = std::exchange(VN_template, {});
    VN_template.nbViews = 1;
    VN_template.views = &view;
    VN_sceneDeleteAllNotInHistory();
    // The sheet refers to elements that are gone. Although its values wait for a request, this
    // update has to drop them, or the next drawing would use freed memory.
    VN_sprdUpdateViewContent(&view);
    EXPECT_EQ(sheet->nbFound, 0);
    VN_template = screen;
}
