/*
 * Checks how scene descriptions are written as .dsc text and read back. The fixture swaps the
 * program's global relation, attribute and enumeration dictionaries for fresh ones and puts the
 * former ones back afterwards. Tests either fill `dict` and save it as the scene town.1-0, or
 * write a description by hand; load() then reads the text into the separate dictionary `loaded`,
 * whose contents become short strings to compare. Models saved to a file come back sorted by name,
 * so an index in `loaded` can differ from the one in `dict`. Some tests also change process-wide
 * state, such as the pipe, signals or limits, and must reset it before they end.
 */
#include <signal.h>
#include <sys/resource.h>

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/expression.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/system/fileheader.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "tests/database/database_folder.h"

namespace
{

// A database with the scene town.1-0, and the relations of the program's resource file.
class Descriptions : public DatabaseFolder
{
  protected:
    // The base class goes first, since the steps below use its folder and `dict`. The three
    // globals are copied aside before the Init calls overwrite them; in the other order the former
    // contents would be lost.
    void SetUp() override
    {
        DatabaseFolder::SetUp();
        formerRelations = VN_RD;
        formerAttributes = VN_ATD;
        formerEnumerations = VN_EVD;
        VN_reldictInit(&VN_RD);
        VN_attdictInit(&VN_ATD);
        VN_enmdictInit(&VN_EVD);
        ASSERT_EQ(1, VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", 1));
        db = makeDatabase("db");
        scene = addElement(VN_CHAP_SCENES, "town.1-0");
    }

    // Undoes SetUp from the end. The test's own dictionaries are disposed while the globals still
    // hold them, and then the former ones are put back; restoring first would leak the test's
    // tables and dispose the program's.
    void TearDown() override
    {
        VN_elemdictDispose(&loaded, /*keepSelectedNodes=*/0);
        VN_reldictDispose(&VN_RD);
        VN_attdictDispose(&VN_ATD);
        VN_enmdictDispose(&VN_EVD);
        VN_RD = formerRelations;
        VN_ATD = formerAttributes;
        VN_EVD = formerEnumerations;
        DatabaseFolder::TearDown();
    }

    // Turns a kind into the chapter's index in a dictionary, the form that the VN_ functions and
    // `chapters[]` take.
    static int id(VN_ChapKind kind) { return VN_cid.id[kind]; }

    // Takes element indices of `dict`, not positions in a saved file. The assertion leaves only
    // this helper when a relation is refused, so the calling test goes on. Tests that pass `data`
    // allocate it with calloc and don't free it themselves.
    void relate(VN_ChapKind from, int source, VN_ChapKind to, int dest, int type, int rule = 1,
                bool active = true, void *data = nullptr)
    {
        ASSERT_EQ(1, VN_elemdictAddUnCompleteRelation(dict, &VN_RD, id(from), id(to), source, dest, type,
                                                      rule, 0, data, active));
    }

    // The file's name comes from the element, so saving `loaded` with its own scene element
    // overwrites the file that it was loaded from.
    bool save(VN_ElemDict *from, __VN_Elem *elem, bool selectedOnly = false)
    {
        return VN_dbWriteDescriptionFile(db, from, &VN_RD, elem, 0, selectedOnly);
    }

    // Loads a description into the dictionary `loaded`.
    bool load(const char *name)
    {
        // Each load replaces the former result, so pointers taken from `loaded` are invalid after
        // the next call.
        VN_elemdictDispose(&loaded, /*keepSelectedNodes=*/0);
        VN_ChapIds ids;
        // The ids go to a local variable, while list() looks chapters up through VN_cid. Both must
        // therefore number the chapters alike.
        VN_elemdictLoadChapters(&loaded, &ids, /*isScene=*/1);
        // The scene becomes element 0 of chapter 0, the root from which the expansion starts.
        // Tests that save `loaded` again find it there.
        VN_elemdictAddElem(&loaded, 0, VN_dbScnGetListNode(name, nullptr, /*cutSuffix=*/0), nullptr, nullptr,
                           0, 0);
        loaded.chapters[0].elems[0]->isNew = VN_ELEM_LOADING;
        return VN_elemdictExpandDescriptions(db, &loaded, &VN_RD);
    }

    bool loadText(const std::string &text)
    {
        // Uses its own scene name, so town.1-0.dsc stays as it was. Repeated calls overwrite the
        // same file, which the loops over many texts rely on.
        write("db/SCENES/text.1-0.dsc", text);
        return load("text.1-0");
    }

    const VN_ElemList &list(VN_ChapKind kind) const { return loaded.chapters[VN_cid.id[kind]]; }

    // "name level sceneId dscId" of each element of a loaded chapter
    std::string elements(VN_ChapKind kind) const
    {
        std::string text;
        for (int i = 0; i < list(kind).nbElems; ++i) {
            const __VN_Elem *elem = list(kind).elems[i];
            text += std::string(elem->listNode->fullName) + " " + std::to_string(elem->hierLevel) + " " +
                    std::to_string(elem->sceneId) + " " + std::to_string(elem->dscId) + "\n";
        }
        return text;
    }

    // "id>chapter.index" of each relation of a loaded element, in stored order
    std::string relations(VN_ChapKind kind, int index) const
    {
        std::string text;
        // Reads the forward side only: a relation is listed at its source, not at its destination.
        // Relations come group by group, so the order in the string can differ from the order of
        // the lines in the file.
        const VN_Relations &side = list(kind).elems[index]->forward;
        for (int group = 0; group < side.nbGroups; ++group)
            for (int i = 0; i < side.groups[group].nbRels; ++i) {
                const VN_ARelation *rel = side.groups[group].rels[i];
                // An inactive relation gets a minus sign: type 250 to model 0 gives "250>MODELS.0-
                // ".
                text += std::to_string(rel->id) + ">" + loaded.chapters[rel->chapter].name + "." +
                        std::to_string(rel->elem) + (rel->active ? " " : "- ");
            }
        return text;
    }

    VN_DbInfo *db = nullptr;
    __VN_Elem *scene = nullptr;
    // Starts zeroed because load() and TearDown() dispose it even if nothing has been loaded yet.
    VN_ElemDict loaded = {};

  private:
    // Plain copies that hold the program's dictionaries during a test. They are not disposed here,
    // only assigned back.
    VN_RelDict formerRelations;
    VN_AttributeDict formerAttributes;
    VN_EnumValDict formerEnumerations;
};

// The text of stored scenes is fixed, including each blank.
TEST_F(Descriptions, HaveAFixedForm)
{
    // The wheel is added first and has index 0 in `dict`, but the file sorts by name: car-body
    // becomes 0 and car-wheel 1. The relation from wheel to body is therefore expected as "1 0
    // 110".
    __VN_Elem *wheel = addElement(VN_CHAP_MODELS, "car-wheel.3-0");
    __VN_Elem *body = addElement(VN_CHAP_MODELS, "car-body.1-0");
    addElement(VN_CHAP_CLUSTERS, "rim.1-0")->hierLevel = 1; // lies in the file of another element
    __VN_Elem *picture = addElement(VN_CHAP_PICTURES, "wall.1-0");
    // A picture with a subdir is written by this path instead of its name, and the blank in it
    // must survive. After the load the name is the last part of the path, "wall".
    VN_strSet(&picture->listNode->subdir, "/my pictures/wall");
    wheel->hierLevel = 1;
    wheel->hierRoot = body->index;
    wheel->schemX = -2.5f;
    wheel->schemFlags = 1;
    // Both models have the flag, but only the body, which is written as ROOT, gets an SRT entry.
    // The wheel's line ends with USR, from schemFlags.
    wheel->hasSrt = body->hasSrt = 1;
    body->srt[0] = 0.1f;
    wheel->selected = scene->dirty = 1;
    relate(VN_CHAP_MODELS, wheel->index, VN_CHAP_MODELS, body->index, VN_REL_PARENT_LINK);
    // Rule 2 and the inactive state both show in the line, as "250 NOTACT 2". The parent link
    // above is active with rule 1, and neither is written.
    relate(VN_CHAP_MODELS, wheel->index, VN_CHAP_MODELS, body->index, VN_REL_EXTRUDED_SURFACE, 2, false);

    ASSERT_TRUE(save(dict, scene));
    EXPECT_EQ("SDSC3.7\n"
              "ELEMENTS \n"
              "    CHAPTER MODELS NBELEM 2     \n"
              "       car-body.1-0 ROOT ; \n"
              "       car-wheel.3-0 ; \n"
              "    EndOfCHAPTER \n\n"
              "    CHAPTER PICTURES NBELEM 1     \n"
              "       /my pictures/wall ; \n"
              "    EndOfCHAPTER \n\n"
              "EndOfELEMENTS \n\n\n"
              "RELATIONS \n"
              "    CHAPTER MODELS CHAPTER MODELS \n"
              "       1 0 110 ; \n"
              "       1 0 250 NOTACT 2 ; \n"
              "    EndOfCHAPTER \n\n"
              "EndOfRELATIONS \n\n\n"
              "ENVIRONMENT \n"
              "    CHAPTER MODELS \n"
              "       0 SCHEM 0 0 0 SRT 0.1 0 0 0 0 0 0 0 0 ; \n"
              "       1 SCHEM -2.5 0 0 USR ; \n"
              "    EndOfCHAPTER \n\n"
              "    PLAYCTRL \n"
              "       FRAME 1 100 1 1 \n"
              "       PAUSE 0 \n"
              "       RATE 30 \n"
              "    EndOfPLAYCTRL \n"
              "EndOfENVIRONMENT \n",
              read("db/SCENES/town.1-0.dsc"));
    // One sum checks four flags at once: a successful save has cleared the marks for new, changed
    // and selected, and also hasSrt.
    EXPECT_EQ(0, scene->isNew + scene->dirty + wheel->selected + body->hasSrt);

    ASSERT_TRUE(load("town.1-0"));
    // The wheel has no ROOT in the file, so it comes back with level 1. The last number is the
    // element's position in its chapter of the description.
    EXPECT_EQ("car-body.1-0 0 0 0\ncar-wheel.3-0 1 0 1\n", elements(VN_CHAP_MODELS));
    EXPECT_EQ("110>MODELS.0 250>MODELS.0- ", relations(VN_CHAP_MODELS, 1));
    EXPECT_EQ(-2.5f, list(VN_CHAP_MODELS).elems[1]->schemX);
    EXPECT_EQ(0.1f, list(VN_CHAP_MODELS).elems[0]->srt[0]);
    EXPECT_STREQ("/my pictures/wall", list(VN_CHAP_PICTURES).elems[0]->listNode->subdir);
    EXPECT_STREQ("wall", list(VN_CHAP_PICTURES).elems[0]->listNode->fullName);
    EXPECT_EQ(VN_ELEM_LOADING, list(VN_CHAP_MODELS).elems[0]->isNew);
}

// Elements in every chapter, not in the order of their names, with relations of all types that scenes can store.
TEST_F(Descriptions, AreTheSameAfterALoad)
{
    // Starts at 1, as chapter 0 holds the scene itself.
    for (int chapter = 1; chapter < dict->nbChapters; ++chapter)
        for (const char *name : {"c.1-0", "b.2-1", "a.1-0"}) {
            VN_DbListNode *node = VN_dbScnGetListNode(name, nullptr, /*cutSuffix=*/0);
            VN_elemdictAddElem(dict, chapter, node, nullptr, nullptr, 0, -1);
        }
    const int models = id(VN_CHAP_MODELS);
    // Two pictures share one path and the middle one has none, so the written order must also be
    // stable for elements that look the same in the file.
    for (int i = 0; i < 3; ++i)
        VN_strSet(&chapter(VN_CHAP_PICTURES)->elems[i]->listNode->subdir, i == 1 ? "" : "/pictures/wall");
    dict->chapters[models].elems[2]->selState = 1;

    // A rule whose chapter is -10 is tried with four chapters; other rules name a single one.
    const auto chaptersOf = [](int chapter) {
        if (chapter != -10)
            return std::vector<int>{chapter};
        return std::vector<int>{id(VN_CHAP_MODELS), id(VN_CHAP_CAMERAS), id(VN_CHAP_MATERIALS),
                                id(VN_CHAP_MATERIAL_SHADERS)};
    };
    int made = 0;
    for (int i = 0; i < VN_RD.count; ++i) {
        const VN_RelRule &rule = VN_RD.rules[i];
        // Rules with the same id follow one another, and the number counts from the first of them:
        // if the id is found at index 40, the rule at index 42 has number 3.
        const int number = i - VN_reldictGetRelIndexFromId(&VN_RD, rule.id) + 1;
        // These types are left out of the general loop. Cluster centres and shader references are
        // added further down with serial numbers, and custom effects have a test of their own.
        const bool remadeByModels = rule.id == VN_REL_IK_GOAL || rule.id == VN_REL_IK_ORDER ||
                                    rule.id == VN_REL_GLOBAL_ENVELOPE || rule.id == VN_REL_MODEL_ENVELOPE;
        const bool numbered = rule.id == VN_REL_CLUSTER_CENTRE || rule.id == VN_REL_CLUSTER_CENTRE_MATRIX ||
                              rule.id == VN_REL_SHADER_REFERENCE || rule.id >= VN_REL_CUSTOM_EFFECT;
        if (rule.id < 0 || remadeByModels || numbered)
            continue;
        // Tries each allowed pair of chapters from element 1 to elements 2 and 0. `made` grows
        // when a relation is accepted, and its remainder by 3 sets the active flag, so counts 0, 3
        // and 6 give inactive relations and the others active ones.
        for (const int source : chaptersOf(rule.srcChapter))
            for (const int dest : chaptersOf(rule.dstChapter))
                for (const int other : {2, 0})
                    made += VN_elemdictAddUnCompleteRelation(dict, &VN_RD, source, dest, 1, other, rule.id,
                                                             number, 0, nullptr, made % 3);
    }
    // Guards the comparison below, which would also succeed if nearly all relations had been
    // refused.
    ASSERT_GT(made, 200);

    // relations that share a line: an expression with its inputs, a constraint with two parts, a numbered reference
    for (const VN_ChapKind dest : {VN_CHAP_EXPRESSIONS, VN_CHAP_CAMERAS, VN_CHAP_MODELS}) {
        // Each relation gets its own curve, whose type fits the destination: a camera position for
        // cameras, a model translation otherwise. All three leave model 2 with serial 9, the
        // number that they have in common.
        auto *curve = static_cast<VN_ExprRelData *>(calloc(1, sizeof(VN_ExprRelData)));
        curve->fcvType = dest == VN_CHAP_CAMERAS ? VN_FCV_CAMERA_POSITION_X : VN_FCV_MODEL_TRANSLATION_X;
        VN_elemdictAddSerialRelation(dict, &VN_RD, models, id(dest), VN_RELGR_TRANSFO, VN_RELGR_TRANSFO, 2, 0,
                                     VN_REL_EXPRESSION_LINK, 9, 1, 0, curve, 1, 1);
    }
    // Two constraints leave model 0 and lead to the same cluster, 1. Their serials 1 and 2 tell
    // them apart; within each, the model has rule 1 and the cluster rule 2.
    for (int serial = 1; serial <= 2; ++serial) {
        VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, 2, 1, 0, serial, VN_REL_CLUSTER_CENTRE,
                                     serial, 1, 0, nullptr, 1, 1);
        VN_elemdictAddSerialRelation(dict, &VN_RD, models, id(VN_CHAP_CLUSTERS), 2, 0, 0, 1,
                                     VN_REL_CLUSTER_CENTRE, serial, 2, 0, nullptr, 1, 1);
    }
    VN_elemdictAddSerialRelation(dict, &VN_RD, id(VN_CHAP_LIGHT_SHADERS), models, 3, 0, 0, 1,
                                 VN_REL_SHADER_REFERENCE, 77, 1, 0, nullptr, 1, 0);
    auto *limit = static_cast<int32_t *>(calloc(1, sizeof(int32_t)));
    *limit = 25;
    // The loop above may have made relations of this type without data. They go first, so that the
    // one with the frame limit is the one to be found in the text.
    VN_elemdictRemoveRelationId(dict, &VN_RD, 0, VN_REL_EXPLICIT_PATH);
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, 1, VN_REL_EXPLICIT_PATH, 1, true, limit);

    ASSERT_TRUE(save(dict, scene));
    // The two searches show that the frame limit and the serial 77 reach the file. Comparing the
    // saves alone wouldn't notice a value that the first one already drops.
    const std::string first = read("db/SCENES/town.1-0.dsc");
    EXPECT_NE(first.npos, first.find("160 RELDATA FIRST_FRAME 25 EndOfRELDATA ; "));
    EXPECT_NE(first.npos, first.find("551 77 ; "));

    ASSERT_TRUE(load("town.1-0"));
    // This save overwrites town.1-0.dsc, which is why the first text was read before.
    ASSERT_TRUE(save(&loaded, loaded.chapters[0].elems[0]));
    EXPECT_EQ(first, read("db/SCENES/town.1-0.dsc"));
}

// The inputs of an effect are only known by their order.
TEST_F(Descriptions, KeepTheInputsOfAnEffectInOrder)
{
    __VN_Model *icon = VN_modelAllocate("effect");
    icon->role = VN_ALGO_CUS_ICON;
    addElement(VN_CHAP_MODELS, "icon.1-0", icon);
    for (const char *name : {"a.1-0", "b.1-0", "c.1-0"})
        addElement(VN_CHAP_MODELS, name);
    // In `dict` the icon is 0 and a, b, c are 1 to 3, so the inputs are b, c, a. Sorted by name,
    // a, b, c become 0 to 2 and the icon 3, which gives destinations 1, 2, 0. All are made with
    // rule 1, but the file numbers them 1, 2, 3 to keep their order, and leaves out the 1.
    for (const int input : {2, 3, 1})
        relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, input, VN_REL_CUSTOM_EFFECT);
    ASSERT_TRUE(save(dict, scene));
    const std::string text = read("db/SCENES/town.1-0.dsc");
    EXPECT_NE(text.npos, text.find("3 1 20000 ; \n       3 2 20000 2 ; \n       3 0 20000 3 ; ")) << text;
    ASSERT_TRUE(load("town.1-0"));
    EXPECT_EQ("20000>MODELS.1 20000>MODELS.2 20000>MODELS.0 ", relations(VN_CHAP_MODELS, 3));
    VN_modelDispose(&icon, VN_WITHOUT_BROTHERS);
}

TEST_F(Descriptions, CanBePrinted)
{
    addElement(VN_CHAP_MODELS, "wheel.1-0");
    addElement(VN_CHAP_MODELS, "car.1-0");
    addElement(VN_CHAP_LIGHTS, "lamp.1-0");
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, 1, VN_REL_PARENT_LINK);
    testing::internal::CaptureStdout();
    // The dump goes to stdout and is restricted to one chapter, so the lamp must be absent.
    // Relations are printed with the names of the elements and of the type, where a file would
    // have "0 1 110" or similar numbers.
    VN_dbDescriptionFileDump(dict, &VN_RD, id(VN_CHAP_MODELS), /*withRelations=*/1, /*selectedOnly=*/0);
    const std::string text = testing::internal::GetCapturedStdout();
    EXPECT_NE(text.npos, text.find("       wheel.1-0 car.1-0 ParentLink ; ")) << text;
    EXPECT_EQ(text.npos, text.find("lamp"));
}

TEST_F(Descriptions, OfASelectionLeaveTheRestOut)
{
    addElement(VN_CHAP_MODELS, "a.1-0")->selected = 1;
    // b names element 0, the selected a, as its root and is written along with it. c is not
    // selected and drops out.
    addElement(VN_CHAP_MODELS, "b.1-0")->hierRoot = 0;
    addElement(VN_CHAP_MODELS, "c.1-0")->selected = 0;
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, 1, VN_REL_POSITION_CONSTRAINT);
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, 2, VN_REL_POSITION_CONSTRAINT);
    ASSERT_TRUE(save(dict, scene, true));
    ASSERT_TRUE(load("town.1-0"));
    EXPECT_EQ("a.1-0 0 0 0\nb.1-0 0 0 1\n", elements(VN_CHAP_MODELS));
    // The relation to c is left out too, as its destination is not in the file.
    EXPECT_EQ("111>MODELS.1 ", relations(VN_CHAP_MODELS, 0));
}

// A constraint with several parts is one line. If the parts also had lines, each save would add a relation.
TEST_F(Descriptions, WriteWhatBelongsTogetherOnce)
{
    for (const char *name : {"a.1-0", "b.1-0", "c.1-0"})
        addElement(VN_CHAP_MODELS, name);
    const int models = id(VN_CHAP_MODELS);
    // Both parts have source 0, serial 5 and rule 1, and differ only in their destination.
    for (int dest = 1; dest <= 2; ++dest)
        VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, 2, 1, 0, dest,
                                     VN_REL_CLUSTER_CENTRE_MATRIX, 5, 1, 0, nullptr, 1, 1);
    ASSERT_TRUE(save(dict, scene));
    ASSERT_TRUE(load("town.1-0"));
    EXPECT_EQ("247>MODELS.1 247>MODELS.2 ", relations(VN_CHAP_MODELS, 0));
}

TEST_F(Descriptions, ThatCantBeWrittenLeaveTheOldOne)
{
    write("db/SCENES/town.1-0.dsc", "the last good scene");
    // The test makes no folder of this name, so the file can't be created. The scene must stay
    // dirty, or its changes would count as saved.
    VN_strSet(&scene->listNode->subdir, "gone/");
    scene->dirty = 1;
    EXPECT_FALSE(save(dict, scene));
    EXPECT_EQ(1, scene->dirty);

    // The disk has room only for the beginning of the file.
    VN_strSet(&scene->listNode->subdir, "");
    rlimit former;
    getrlimit(RLIMIT_FSIZE, &former);
    const rlimit little = {20, former.rlim_max};
    // By default SIGXFSZ ends the process when a file grows beyond the limit. Ignored, it lets the
    // write fail with an error that save() can report.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered to 20 bytes. The hard limit stays, so the former value can be
    // set again without privileges.
    setrlimit(RLIMIT_FSIZE, &little);
    // The result is kept and checked after the limit and the handler are restored, because the
    // limit holds for all files that the process writes, including output of the test program.
    const int saved = save(dict, scene);
    setrlimit(RLIMIT_FSIZE, &former);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(0, saved);
    EXPECT_EQ(1, scene->dirty);
    // A partial write must not touch the old file, so the new text may replace it only once it is
    // complete.
    EXPECT_EQ("the last good scene", read("db/SCENES/town.1-0.dsc"));
}

TEST_F(Descriptions, GoThroughAPipeInTheDictionarysOrder)
{
    addElement(VN_CHAP_MODELS, "b.1-0");
    addElement(VN_CHAP_MODELS, "a.1-0");
    // A regular file opened with "w+" stands in for the pipe, so what was saved can be rewound and
    // loaded again from the same stream.
    VN_pipe = fopen(path("pipe").c_str(), "w+");
    VN_pipedFiles = 1;
    EXPECT_TRUE(save(dict, scene));
    // Marks where the description ends. The load must stop exactly there, so that the next
    // character is the 'n'; reading ahead would swallow part of the following file.
    fputs("next file", VN_pipe);
    rewind(VN_pipe);
    EXPECT_TRUE(load("town.1-0"));
    EXPECT_EQ('n', getc(VN_pipe));
    // Must be reset before the stream is closed, or later tests would use a closed file. The
    // checks above are EXPECT, not ASSERT, so that this point is reached after a failure too.
    VN_pipedFiles = 0;
    fclose(VN_pipe);
    // Unlike a save to a file, which sorts models by name, the piped one keeps b before a.
    EXPECT_EQ("b.1-0 0 0 0\na.1-0 0 0 1\n", elements(VN_CHAP_MODELS));
}

TEST_F(Descriptions, OfOtherWritersAreRead)
{
    // Covers forms that save() doesn't produce in the other tests: line breaks at other places, a
    // semicolon without a blank, an unknown chapter, a source with extra parts after '@', and a
    // render setup.
    ASSERT_TRUE(
        loadText("SDSC2.5\nELEMENTS\n"
                 "CHAPTER MODELS NBELEM 3 a.1-0 ROOT; b.1-2 ALIAS left NEW 5 ;\nc.1-0 ROOT ; EndOfCHAPTER\n"
                 "CHAPTER LATER NBELEM 1 x ; EndOfCHAPTER\n"
                 "CHAPTER LIGHTS NBELEM 0 EndOfCHAPTER\n"
                 "EndOfELEMENTS RELATIONS\n"
                 "CHAPTER MODELS CHAPTER MODELS\n"
                 "0@part@x 1 111 ;\n"
                 "0 9 111 ;\n" // there is no element 9
                 "0 9 246 SUBREL CHAP MODELS ELEM 1 ; EndOfSUBREL ;\n"
                 "0 2 111 NOTACT ;\n"
                 "1 0 246 ;\n" // a relation of one part, in the older form
                 "EndOfCHAPTER EndOfRELATIONS\n"
                 "ENVIRONMENT CHAPTER MODELS 1 SCHEM 1.5 -2 3 NEW 4 ; EndOfCHAPTER\n"
                 "RENDER_SETUP SETUP mine.1-0 EndOfENVIRONMENT"));
    EXPECT_EQ("a.1-0 0 0 0\nb.1-2 1 0 1\nc.1-0 0 0 2\n", elements(VN_CHAP_MODELS));
    EXPECT_STREQ("left", list(VN_CHAP_MODELS).elems[1]->listNode->extra);
    EXPECT_EQ(2, list(VN_CHAP_MODELS).elems[1]->minorVersion);
    // Of the four relations of element 0, the two that lead to element 9 are dropped, since three
    // elements have the indices 0 to 2. The load still succeeds.
    EXPECT_EQ("111>MODELS.1 111>MODELS.2- ", relations(VN_CHAP_MODELS, 0));
    // The older form has no serial number, which shows as -1.
    EXPECT_EQ(-1, list(VN_CHAP_MODELS).elems[1]->forward.groups[VN_RELGR_GEOM].rels[0]->serial);
    EXPECT_EQ(-2, list(VN_CHAP_MODELS).elems[1]->schemY);
    EXPECT_EQ("mine.1-0 0 0 0\n", elements(VN_CHAP_SETUP_VANT));
    // The known chapters have the indices 0 to 32, so an unknown name is appended as 33 instead of
    // being refused.
    EXPECT_STREQ("LATER", loaded.chapters[33].name);
}

// Code that follows a relation relies on its type to know what it leads to.
TEST_F(Descriptions, JoinOnlyWhatTheTypeOfARelationDoes)
{
    testing::internal::CaptureStderr();
    ASSERT_TRUE(
        loadText("SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 1 car.1-0 ROOT ; EndOfCHAPTER\n"
                 "CHAPTER MATERIALS NBELEM 1 paint.1-0 ; EndOfCHAPTER\n"
                 "CHAPTER ANIMATION NBELEM 1 drive.1-0 ; EndOfCHAPTER EndOfELEMENTS RELATIONS\n"
                 "CHAPTER MODELS CHAPTER MATERIALS 0 0 310 ; 0 0 300 ; EndOfCHAPTER\n"
                 "CHAPTER MODELS CHAPTER ANIMATION 0 0 113 ; 0 0 129 ; 0 0 15000 ; EndOfCHAPTER\n"
                 "CHAPTER MODELS CHAPTER MODELS 0 0 247 SUBREL CHAP MATERIALS ELEM 0 ; EndOfSUBREL ;\n"
                 "EndOfCHAPTER EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT"));
    // Refused relations are left out with a message, and the load goes on. Of the constraint 247
    // the part that leads to a model stays, while its sub-relation to a material is dropped. The
    // order is that of the groups, not of the file.
    EXPECT_EQ("15000>ANIMATION.0 247>MODELS.0 300>MATERIALS.0 ", relations(VN_CHAP_MODELS, 0));
    EXPECT_EQ("", relations(VN_CHAP_MATERIALS, 0));

    const std::string told = testing::internal::GetCapturedStderr();
    for (const char *sentence :
         {"MODELS car.1-0 and MATERIALS paint.1-0 can't have the relation MatRefraction (310)",
          "MODELS car.1-0 and ANIMATION drive.1-0 can't have the relation ModelTranslation (113)",
          "MODELS car.1-0 and ANIMATION drive.1-0 can't have the relation PreferredAxis (129)",
          "MODELS car.1-0 and MATERIALS paint.1-0 can't have the relation ClusterCentreMatrix (247)"})
        EXPECT_NE(std::string::npos, told.find(sentence)) << told;
}

// Names of elements become paths of files that are read, and written with the next save.
TEST_F(Descriptions, NameNoFilesOutsideTheDatabase)
{
    ASSERT_TRUE(loadText("SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 2 ../../x.1-0 ; y.1-0 ; EndOfCHAPTER\n"
                         "CHAPTER ../MODELS NBELEM 1 x.1-0 ; EndOfCHAPTER\n"
                         "CHAPTER .. NBELEM 1 x.1-0 ; EndOfCHAPTER EndOfELEMENTS\n"
                         "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT "));
    // The refused element still counts: y.1-0 keeps position 1, so relations in the file that
    // refer to it by number would still match.
    EXPECT_EQ("y.1-0 1 0 1\n", elements(VN_CHAP_MODELS));
    // 33 is the number of known chapters, so neither of the two chapter names with dots was added.
    EXPECT_EQ(33, loaded.nbChapters);
}

// A description that is cut short is refused. With a changed byte, loading must neither hang nor crash.
TEST_F(Descriptions, MayBeDamaged)
{
    for (const char *name : {"a.1-0", "b.1-0", "c.1-0"})
        addElement(VN_CHAP_MODELS, name);
    const int models = id(VN_CHAP_MODELS);
    // Two parts with serial 5 and a path relation with data put nested blocks into the text, so
    // that cuts and changed bytes also fall inside those.
    VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, 2, 1, 0, 1, VN_REL_CLUSTER_CENTRE_MATRIX, 5, 1,
                                 0, nullptr, 1, 1);
    VN_elemdictAddSerialRelation(dict, &VN_RD, models, id(VN_CHAP_CLUSTERS), 2, 0, 0, 0,
                                 VN_REL_CLUSTER_CENTRE_MATRIX, 5, 2, 0, nullptr, 1, 1);
    relate(VN_CHAP_MODELS, 0, VN_CHAP_MODELS, 1, VN_REL_EXPLICIT_PATH, 1, true, calloc(1, 4));
    ASSERT_TRUE(save(dict, scene));
    const std::string content = read("db/SCENES/town.1-0.dsc");

    // The description is whole from the end of this keyword on; the blank and the line break after
    // it may be missing.
    const size_t end = content.find("EndOfENVIRONMENT") + strlen("EndOfENVIRONMENT");

    testing::internal::CaptureStderr();
    for (size_t i = 0; i < content.size(); i += 5) {
        // The first i characters are loaded, and the result must flip exactly at `end`. The
        // separate check for wholeness has to give the same answer for the same file.
        EXPECT_EQ(i >= end, loadText(content.substr(0, i))) << i;
        EXPECT_EQ(i >= end, VN_dbDescriptionIsWhole((folder / "db/SCENES/text.1-0.dsc").c_str())) << i;
        // Holds for refused texts too: a partial load may leave elements behind, but not more than
        // the three that were saved.
        EXPECT_LE(list(VN_CHAP_MODELS).nbElems, 3);
        // A semicolon ends an entry early, a 9 can turn an index or a count into one that is too
        // large, and the last byte is not ASCII and is negative where char is signed.
        for (const char byte : {';', '9', '\xff'}) {
            std::string changed = content;
            changed[i] = byte;
            // The result is ignored, as a changed byte may leave a valid description or spoil it.
            loadText(changed);
        }
    }
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("not complete"));
}

TEST_F(Descriptions, AreRefusedWhenMissing)
{
    EXPECT_FALSE(load("nowhere.1-0"));
}

// The answer of the installed version check: 0 refuses a scene that is newer than the program.
int refuseScene()
{
    return 0;
}

TEST_F(Descriptions, OfNewerVersionsAreReported)
{
    const std::string sections =
        " ELEMENTS EndOfELEMENTS RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT ";
    write("db/SCENES/new.1-0.dsc", "SDSC3.8" + sections);
    VN_sceneversioncheckInstall(refuseScene);
    const int standalone = VN_standaloneRenderer;
    VN_standaloneRenderer = 1;
    EXPECT_TRUE(load("new.1-0")); // only a whole scene is refused, not one that is added
    // Now the load counts as that of a whole scene, so version 3.8 is refused. Version 3.7 still
    // loads below with the same check installed, so the refusal depends on the version.
    VN_glbSchem.loading = 1;
    EXPECT_FALSE(load("new.1-0"));
    write("db/SCENES/new.1-0.dsc", "SDSC3.7" + sections);
    EXPECT_TRUE(load("new.1-0"));
    // The flags and the installed check are global and would affect later tests. The checks above
    // are EXPECT so that this is reached in any case.
    VN_glbSchem.loading = 0;
    VN_standaloneRenderer = standalone;
    VN_sceneversioncheckInstall(nullptr);
}

// ---- Scenes within scenes

static const char *street =
    "SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 2 lamp.1-0 ROOT ; bulb.1-0 ; EndOfCHAPTER EndOfELEMENTS\n"
    "RELATIONS CHAPTER MODELS CHAPTER MODELS 1 0 110 ; 0 1 111 ; EndOfCHAPTER EndOfRELATIONS\n"
    "ENVIRONMENT CHAPTER MODELS 0 SCHEM 7 8 0 ; EndOfCHAPTER EndOfENVIRONMENT ";

TEST_F(Descriptions, IncludeOtherScenes)
{
    // In this scene the bulb, element 1, has the lamp, element 0, as its parent, and the lamp has
    // a constraint to the bulb. Relations in both directions show whether source and destination
    // are both shifted on inclusion.
    write("db/SCENES/street.1-0.dsc", street);
    testing::internal::CaptureStderr();
    ASSERT_TRUE(loadText(
        "SDSC3.7 ELEMENTS CHAPTER SCENES NBELEM 3 street.1-0 ; street.1-0 ; gone.1-0 ; EndOfCHAPTER\n"
        "CHAPTER MODELS NBELEM 1 house.1-0 ROOT ; EndOfCHAPTER EndOfELEMENTS\n"
        "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT "));
    // A scene that can't be read costs a message, not the whole load.
    EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("can't be read"));
    // The scene's own elements come first, then those of each inclusion. The same scene included
    // twice gives two separate copies, with scene ids 1 and 2, and positions that start at 0
    // again.
    EXPECT_EQ("house.1-0 0 0 0\n"
              "lamp.1-0 0 1 0\nbulb.1-0 1 1 1\n"
              "lamp.1-0 0 2 0\nbulb.1-0 1 2 1\n",
              elements(VN_CHAP_MODELS));
    // The indices of a copy are shifted by the number of models before it: "1 0 110" becomes 2 to
    // 1 in the first copy and 4 to 3 in the second.
    EXPECT_EQ("110>MODELS.1 ", relations(VN_CHAP_MODELS, 2));
    EXPECT_EQ("110>MODELS.3 ", relations(VN_CHAP_MODELS, 4));
    EXPECT_EQ("111>MODELS.4 ", relations(VN_CHAP_MODELS, 3));
    EXPECT_EQ(8, list(VN_CHAP_MODELS).elems[3]->schemY);
}

TEST_F(Descriptions, IncludeOneLevelOnly)
{
    write("db/SCENES/street.1-0.dsc", street);
    // The quarter includes both another scene and text.1-0, the scene that includes it. Stopping
    // after one level also ends this circle, and only park.1-0 arrives.
    write("db/SCENES/quarter.1-0.dsc",
          "SDSC3.7 ELEMENTS CHAPTER SCENES NBELEM 2 street.1-0 ; text.1-0 ; EndOfCHAPTER\n"
          "CHAPTER MODELS NBELEM 1 park.1-0 ROOT ; EndOfCHAPTER EndOfELEMENTS "
          "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT ");
    testing::internal::CaptureStderr();
    ASSERT_TRUE(loadText("SDSC3.7 ELEMENTS CHAPTER SCENES NBELEM 1 quarter.1-0 ; EndOfCHAPTER EndOfELEMENTS "
                         "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT "));
    EXPECT_NE(std::string::npos,
              testing::internal::GetCapturedStderr().find("One sub-level of scene for now!!!"));
    EXPECT_EQ("park.1-0 0 1 0\n", elements(VN_CHAP_MODELS));
}

TEST_F(Descriptions, CanBeMovedToTheLatestVersions)
{
    // Version 12 is the latest as a number, though as text "7" would come after "12". The body
    // lies in a subfolder and has no later version than 2.
    for (const char *file :
         {"car-wheel.3-0.hrc", "car-wheel.12-0.hrc", "car-wheel.7-0.hrc", "SHARE/body.2-0.hrc"})
        write(std::string("db/MODELS/") + file);
    for (const char *name : {"car-wheel.3-0", "body.2-0", "new.4-0", "car-wheel.1-0", "foot.1-0"})
        addElement(VN_CHAP_MODELS, name)->isNew = VN_ELEM_LOADING;
    // Parts 3 and 4 hang on the wheel and the body. The root's file decides about them, so their
    // own version is not moved.
    for (const auto &[part, root] : {std::pair(3, 0), std::pair(4, 1)}) { // in the files of their roots
        relate(VN_CHAP_MODELS, part, VN_CHAP_MODELS, root, VN_REL_PARENT_LINK);
        dict->chapters[id(VN_CHAP_MODELS)].elems[part]->hasSrt = vn_srtIsGoal;
    }

    // One element changes: car-wheel.3-0 becomes 12-0. The second call finds nothing left to move
    // and returns 0.
    EXPECT_EQ(1, VN_elemdictGetLatestVersions(db, dict, -1));
    EXPECT_EQ(0, VN_elemdictGetLatestVersions(db, dict, id(VN_CHAP_MODELS)));
    const VN_ElemList *models = chapter(VN_CHAP_MODELS);
    EXPECT_STREQ("car-wheel.12-0", models->elems[0]->listNode->fullName);
    EXPECT_STREQ("new.4-0", models->elems[2]->listNode->fullName);
    // Stays at version 1 although the folder has later ones, as it is a part of element 0.
    EXPECT_STREQ("car-wheel.1-0", models->elems[3]->listNode->fullName);
    EXPECT_EQ(0, models->elems[3]->hasSrt) << "the new version may have another pose";
    EXPECT_EQ(vn_srtIsGoal, models->elems[4]->hasSrt) << "its file has no new version";
}

TEST_F(Descriptions, KeepOnlyWholeGoals)
{
    // A goal needs three numbers that are finite as floats. Too few, a word in place of one, nan,
    // or 1e99, which exceeds the range of a float, drop the goal alone: the load succeeds and
    // hasSrt is 0.
    for (const auto &[words, expected] : std::map<std::string, int>{{"GOAL 1 -2.5 3e-7", vn_srtIsGoal},
                                                                    {"GOAL 1 2", 0},
                                                                    {"GOAL 1 2 USR", 0},
                                                                    {"GOAL 1 nan 3", 0},
                                                                    {"GOAL 1e99 2 3", 0}}) {
        ASSERT_TRUE(
            loadText("SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 1 leg.1-0 ROOT ; EndOfCHAPTER EndOfELEMENTS "
                     "RELATIONS EndOfRELATIONS ENVIRONMENT CHAPTER MODELS 0 SCHEM 0 0 0 " +
                     words + " ; EndOfCHAPTER EndOfENVIRONMENT "));
        EXPECT_EQ(expected, list(VN_CHAP_MODELS).elems[0]->hasSrt) << words;
    }
}

} // namespace
