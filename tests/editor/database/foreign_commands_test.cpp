/*
 * Checks the import and export commands for foreign model formats from the dialogs down to the
 * files on disk. A test writes small input files or builds line models, queues the user's dialog
 * steps in `user.dialogs` and sometimes `user.answers`, and then runs the command. Results are
 * read back as the text of the scene list, as the contents of the written files, or from
 * `VN_currentMsg`. The queues must be filled before the command runs, because its dialogs take
 * their steps from there one after the other.
 */
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <set>

#include "core/database/foreign_model.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/system/status.h"
#include "dialogs/browser.h"
#include "dialogs/export_wavefront.h"
#include "dialogs/import_wavefront.h"
#include "editor/database/foreign_model_commands.h"
#include "editor/ui/status.h"
#include "tests/editor/database/scene_user.h"

using namespace dialogs;
using enum dialogs::browser::Item;

namespace fs = std::filesystem;

namespace
{

class ForeignModelCommands : public SceneUser
{
  protected:
    // The stream is a temporary that closes at the end of the statement, so a command can read the
    // whole file right afterwards.
    void write(const char *name, const std::string &text) const { std::ofstream(folder / name) << text; }
    // A file that can't be opened gives an empty string, so a test that cares about absence has to
    // ask `fs::exists`.
    std::string read(const char *name) const
    {
        std::ifstream file(folder / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Returns the names of the scene's models; selected ones in brackets.
    std::string shown() const
    {
        // Nodes that aren't models are skipped. Each name has one character on both sides, so two
        // unselected neighbours are separated by two blanks: "[sign_1] sign  before ".
        std::string text;
        for (__VN_GrafNode *node = nullptr; VN_nextGrafnode(list, &node);)
            if (const __VN_Model *model = vn_modelOf(node))
                text +=
                    (node->selected ? "[" : " ") + std::string(model->name) + (node->selected ? "]" : " ");
        return text;
    }

    // Adds a model that is exported as a line.
    __VN_Model *line(const char *name, __VN_Model *father = nullptr)
    {
        // Two keys make one segment, so each such model adds two vertices and one "l" record to an
        // exported file.
        VN_Spline *spline = VN_splineAllocate();
        spline->nbKey = 2;
        spline->keys = VN_splineKeyAllocate(2);
        spline->keys[1].position = {1, 0, 0};
        VN_splineUpdateMatrix(spline);
        __VN_Model *model = newModel(name, father);
        VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
        return model;
    }

    // Nothing gets selected here, so a bracket in `shown()` comes from the command under test or
    // from an explicit selection.
    void show(__VN_Model *root) { vn_sceneTakeModel(root, /*select=*/false); }
};

// Wavefront counts vertices from 1 over the whole file, so "f 1 2 3 4" means these corners only if
// no other vertices precede them.
const std::string square = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\n";
} // namespace

TEST_F(ForeignModelCommands, ImportAWavefrontFileThatIsBrowsedFor)
{
    write("paint.mtl", "newmtl red\nKd 1 0 0\n");
    write("sign.OBJ", "mtllib paint.mtl\no sign\n" + square + "usemtl red\nf 1 2 3 4\n");
    show(line("before"));

    // Three dialogs open in turn: the import dialog is left through BROWSE, the browser gets the
    // name without its extension, and the import dialog comes back to be confirmed.
    user.dialogs = {
        {{import_wavefront::BROWSE}}, {DialogUser::typed(NAME, "sign"), {OK}}, {{import_wavefront::OK}}};
    vn_dialogModelReadWavefront();
    EXPECT_EQ("[sign] before ", shown());
    EXPECT_EQ("red", names(VN_CHAP_MATERIALS));
    // Typing the path directly needs one dialog only. The second import takes over the selection,
    // and the model imported before keeps its name.
    user.dialogs = {
        {DialogUser::typed(import_wavefront::NAME, (folder / "sign.OBJ").string()), {import_wavefront::OK}}};
    vn_dialogModelReadWavefront();
    EXPECT_EQ("[sign_1] sign  before ", shown()) << "a name that is taken gets a number";
    EXPECT_STREQ("Done.", VN_currentMsg);
}

// Others may refer to the scene's own parts and materials by their names.
TEST_F(ForeignModelCommands, LeaveTheNamesOfTheScene)
{
    write("paint.mtl", "newmtl red\nKd 1 0 0\n");
    write("wheel.obj", "mtllib paint.mtl\no wheel\n" + square + "usemtl red\nf 1 2 3 4\n");
    __VN_Model *car = line("car"),
               *wheel = vn_objectReadWavefront((folder / "wheel").c_str(), /*orderMeshes=*/0);
    show(car);
    show(wheel);
    // The wheel becomes a part of the car, so the name clash below is with a node inside a
    // hierarchy and not with a root.
    VN_modelCreateParent(VN_findGlData(list, car, VN_GRAF_MODEL), VN_findGlData(list, wheel, VN_GRAF_MODEL),
                         VN_KEEP_SELECTION);

    user.dialogs = {
        {DialogUser::typed(import_wavefront::NAME, (folder / "wheel").string()), {import_wavefront::OK}}};
    vn_dialogModelReadWavefront();
    // The newcomer takes the number. Renaming the present wheel or its material instead would
    // break references made by name.
    EXPECT_EQ("[wheel_1] car  wheel ", shown());
    EXPECT_STREQ("wheel", wheel->name);
    EXPECT_STREQ("red", wheel->mtrl[0]->name);
}

TEST_F(ForeignModelCommands, ImportAllPolygonFilesThatAreMarked)
{
    for (const char *name : {"a.pol", "b.pol"})
        write(name, "vertices (0 0 0) (1 0 0) (0 1 0) face 1 2 3");
    // The first step picks entry 2 of the list and the second adds entry 3 to it, so a single OK
    // hands over both files. Only the model read last stays selected.
    user.dialogs = {{{NAMES, 2}, user.added(NAMES, 3), {OK}}};
    vn_dialogModelReadVertigo();
    EXPECT_EQ("[b] a ", shown());
}

// The instance at z = 7 must be written as geometry of its own: the key at (1, 0, 0) of its master
// comes out as (1, 0, 7). Vertex numbers run on through the file, two for each line, hence 1 2 for
// the copy, 3 4 for the rail seen through the copy, and 5 6 for the post itself.
TEST_F(ForeignModelCommands, ExportWhatInstancesShowWhereTheyAre)
{
    __VN_Model *post = line("post"), *copy = newModel("copy");
    line("rail", post);
    const VN_Vector scaling = {1, 1, 1}, none = {}, position = {0, 0, 7};
    VN_modelSetState(copy, &scaling, &none, &position);
    copy->role = VN_ALGO_INSTANCE;
    show(post);
    show(copy);
    VN_instSetRelation(copy, post);

    ASSERT_TRUE(vn_sceneWriteWavefront("fence", (folder / "fence").c_str()));
    const std::string text = read("fence.obj");
    EXPECT_NE(std::string::npos, text.find("\nv 1.000000 0.000000 7.000000\n# 2 vertices\n\ng copy\nl 1 2\n"))
        << text;
    EXPECT_NE(std::string::npos, text.find("\ng rail copy\nl 3 4\n")) << text;
    EXPECT_NE(std::string::npos, text.find("\ng post\nl 5 6\n")) << text;
}

// An instance shows the colours that its master inherits, and so do the models below the instance.
TEST_F(ForeignModelCommands, ExportInstancesInTheColoursOfTheirMaster)
{
    write("paint.mtl", "newmtl blue\nKd 0 0 1\n");
    write("car.obj", "mtllib paint.mtl\n" + square + "usemtl blue\nf 1 2 3 4\n");
    write("part.obj", square + "f 1 2 3 4\n");
    // Reads a file, shows its model and, if a father is given, hangs it below that one. Both must
    // be in the list by then, since the parenting works on their nodes.
    const auto take = [&](const char *name, __VN_Model *father) {
        __VN_Model *model = vn_objectReadWavefront((folder / name).c_str(), /*orderMeshes=*/0);
        show(model);
        if (father)
            VN_modelCreateParent(VN_findGlData(list, father, VN_GRAF_MODEL),
                                 VN_findGlData(list, model, VN_GRAF_MODEL), VN_KEEP_SELECTION);
        return model;
    };
    // The wheel's file names no material, so its blue can come only from the car above it. The
    // instance refers to the wheel, and one more part without a material is put below the
    // instance.
    __VN_Model *car = take("car.obj", nullptr), *wheel = take("part.obj", car), *spare = newModel("spare");
    spare->role = VN_ALGO_INSTANCE;
    show(spare);
    VN_instSetRelation(spare, wheel);
    take("part.obj", spare);

    ASSERT_TRUE(vn_sceneWriteWavefront("all", (folder / "all").c_str()));
    const std::string text = read("all.obj");
    EXPECT_NE(std::string::npos, text.find("usemtl blue\n")) << text;
    EXPECT_EQ(std::string::npos, text.find("default_white")) << text;
}

TEST_F(ForeignModelCommands, ExportAFileForEachHierarchy)
{
    __VN_Model *car = line("car"), *lamp = line("lamp");
    line("wheel", car);
    line("unselected", lamp);
    show(car);
    show(lamp);
    // The model is used without a null check, which holds because this test puts nothing but
    // models into the list.
    for (__VN_GrafNode *node = nullptr; VN_nextGrafnode(list, &node);)
        if (strcmp(vn_modelOf(node)->name, "unselected") != 0)
            node->selected = VN_SELECTED_NODE;

    // One dialog for the settings, then one file dialog for each root. The lamp comes first and
    // keeps the proposed name, while the car is saved as "auto".
    user.dialogs = {{{export_wavefront::OK}}, {{OK}}, {DialogUser::typed(NAME, "auto"), {OK}}};
    vn_dialogModelWriteWavefront();
    EXPECT_STREQ("Done.", VN_currentMsg);
    const std::string first = read("lamp.obj"), second = read("auto.obj");
    EXPECT_NE(std::string::npos, first.find("\nl 1 2\n")) << first;
    EXPECT_EQ(std::string::npos, first.find("unselected"));
    // Numbering starts again in each file: the car's own line has vertices 1 and 2, so its wheel
    // gets 3 and 4.
    EXPECT_NE(std::string::npos, second.find("\ng wheel\nl 3 4\n")) << second;

    // Cancelling keeps the files written so far.
    fs::remove(folder / "lamp.obj");
    user.dialogs = {{{export_wavefront::OK}}, {{OK}}, {{CANCEL}}};
    vn_dialogModelWriteWavefront();
    // Only the text from the first "o" record on is compared. The offset is taken from the first
    // export and used for both, so the header has to keep its length.
    EXPECT_EQ(first.substr(first.find("\no ")), read("lamp.obj").substr(first.find("\no ")));

    VN_graflistUnselectAll(list);
    user.dialogs = {{{export_wavefront::OK}}};
    vn_dialogModelWriteWavefront();
    EXPECT_STREQ("No object converted.", VN_currentMsg);
}

TEST_F(ForeignModelCommands, ExportAsksBeforeItReplacesTheMaterialsOfOthers)
{
    write("paint.mtl", "newmtl brass\n");
    write("before.obj", "mtllib paint.mtl\no lamp\n" + square + "usemtl brass\nf 1 2 3 4\n");
    vn_sceneTakeModel(vn_objectReadWavefront((folder / "before").c_str(), /*orderMeshes=*/0),
                      /*select=*/true);
    write("lamp.mtl", "newmtl theirs\n");

    // Returns how many questions the export asked. Script, answers and record are set anew on each
    // call, so that nothing is carried over from the call before.
    const auto exported = [&](int answer) {
        user.asked.clear();
        user.dialogs = {{{export_wavefront::OK}}, {{OK}}};
        user.answers = {answer};
        vn_dialogModelWriteWavefront();
        return user.asked.size();
    };
    // The numbers are answers to different questions. While only lamp.mtl exists, 0 cancels and 1
    // replaces; once lamp.obj exists too, the question is about the model, and 0 means yes.
    enum { CANCEL_IT, REPLACE, YES = 0 };
    EXPECT_EQ(1, exported(CANCEL_IT));
    EXPECT_EQ("newmtl theirs\n", read("lamp.mtl"));
    EXPECT_FALSE(fs::exists(folder / "lamp.obj"));
    EXPECT_EQ(1, exported(REPLACE));
    // Position 0 means that the file now begins with the exported material, so the text of the
    // others isn't kept in front of it.
    EXPECT_EQ(0, read("lamp.mtl").find("newmtl brass\n"));
    EXPECT_EQ(1, exported(YES)) << "who replaces a model has answered for its materials, too";
}

TEST_F(ForeignModelCommands, CancelEndsTheExportOfAllThatFollow)
{
    for (const char *name : {"first", "second", "third"}) {
        __VN_Model *model = VN_modelAllocate(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
        show(model);
    }
    for (__VN_GrafNode *node = nullptr; VN_nextGrafnode(list, &node);)
        node->selected = VN_SELECTED_NODE;

    // The first model is written, the second dialog is cancelled, and the third script must remain
    // unused. As one file was written, the message is still "Done.".
    user.dialogs = {{{OK}}, {{CANCEL}}, {{OK}}};
    vn_dialogModelWriteVertigo();
    EXPECT_EQ(1, user.dialogs.size()) << "nobody is asked about the last one";
    EXPECT_STREQ("Done.", VN_currentMsg);
    user.dialogs.clear();
}
