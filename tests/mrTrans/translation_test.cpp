// The scene text that is written for the external ray tracer

#include <thread>

#include "core/anim/fcurve_types.h"
#include "core/deform/lattice.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/matter/texture2d_types.h"
#include "core/model/transform.h"
#include "core/mrTrans/translation/statements.h"
#include "core/render/frame.h"
#include "core/system/pipeio.h"
#include "tests/mrTrans/translated_scene.h"

namespace
{

// The corners are written relative to the camera, and the object's transform leads back: their z
// of -8 plus the 10 in the matrix's last row gives the 2 passed to addSquare. The whole object is
// compared, so a change of spacing, number format or order of sections fails here too.
TEST_F(Translation, ObjectsStandInTheSpaceOfTheCamera)
{
    addSquare("floor", paint("red", 1, 0, 0), 1, 2);
    // Points and normals share one numbering within a group, points first: the four points take 0
    // to 3, so the first corner is "v 0" with normal "n 4". Zeros may come out with either sign,
    // hence the replacement of "-0.0" before the comparison.
    EXPECT_EQ("object \"_floor\" visible shadow trace tag 1\n"
              "\ttransform\t1.000000e+00 0.000000e+00 0.000000e+00 0.0\n"
              "\t\t\t0.000000e+00 1.000000e+00 0.000000e+00 0.0\n"
              "\t\t\t0.000000e+00 0.000000e+00 1.000000e+00 0.0\n"
              "\t\t\t0.000000e+00 0.000000e+00 1.000000e+01 1.0\n"
              "\tgroup _mesh\n"
              "\t\t\t-1.000000\t-1.000000\t-8.000000\n"
              "\t\t\t1.000000\t-1.000000\t-8.000000\n"
              "\t\t\t1.000000\t1.000000\t-8.000000\n"
              "\t\t\t-1.000000\t1.000000\t-8.000000\n"
              "# 4\n"
              "\t\t\t0.000000\t0.000000\t1.000000\n"
              "\t\t\t0.000000\t0.000000\t1.000000\n"
              "\t\t\t0.000000\t0.000000\t1.000000\n"
              "\t\t\t0.000000\t0.000000\t1.000000\n"
              "# 0\n"
              "\t\tv 0\tn 4 \n\t\tv 1\tn 5 \n\t\tv 2\tn 6 \n\t\tv 3\tn 7 \n"
              "\n"
              "\t\tp \"red\"\t 0 1 2 3\n"
              "\tend group\n",
              std::regex_replace(between(text(), "object", "end object"), std::regex("-0\\.0"), "0.0"));
}

// A deformer above them keeps their points in its own space.
TEST_F(Translation, SonsInABentBranchStandWhereTheyAreSeen)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *father = addSquare("father", red, 1, 0),
               *son = addSurface("son", red, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}, father);
    VN_edAddModel(son, /*node=*/nullptr, /*rename=*/0);
    link(son, father);
    const VN_Vector position = {1, 2, 0}, above = {0, 3, 1};
    VN_modelSetTranslation(father, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetTranslation(son, &above, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_Lattice *lattice = VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                               VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1});
    // All eight control points move by the same 0.5, so linear interpolation between them shifts
    // points by 0.5 in x, and the expected result can be worked out by hand.
    for (int i = 0; i < 8; ++i)
        lattice->points[i].x += 0.5f;
    vn_modelPutIntoLattice(father, /*branch=*/true, lattice);

    const std::string scene = text();
    // The son's first corner, (0, 0, 0), gets x = 1 + 0 + 0.5, y = 2 + 3 and z = 0 + 1 - 10, the
    // last from the camera. Losing the father's translation, or adding it twice, would turn the y
    // of 5 into 3 or 7. The cut ends at the first "# ", which follows the points.
    EXPECT_NE(std::string::npos, between(scene, "object \"_son\"", "# ")
                                     .find("\t\t\t1.500000\t5.000000\t-9.000000\n"
                                           "\t\t\t2.500000\t5.000000\t-9.000000\n"
                                           "\t\t\t2.500000\t6.000000\t-9.000000\n"))
        << scene;
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/0);
}

TEST_F(Translation, HasTheModelsThatThePictureShows)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
    __VN_Model *father = addSurface("father", red, points, {{0, 1, 2}}),
               *son = addSurface("son", red, points, {{0, 1, 2}}, father),
               *matte = addSurface("matte", red, points, {{0, 1, 2}});
    VN_edAddModel(son, /*node=*/nullptr, /*rename=*/0);
    link(son, father);
    const Names both = {"_father", "_son"};
    // Set before the first translation, so the matte must be missing from both lists below.
    matte->matteMode = 1;
    EXPECT_EQ(both, all(text(), "\nobject \"([^\"]*)\""));
    // Hiding the father must not take the son along: what is shown is decided for the model
    // itself, not inherited through the branch.
    VN_findGlData(list, father, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
    vn_elementOf(father)->dispState = 0x80; // only mattes show it
    EXPECT_EQ(Names({"_son"}), all(text(), "\nobject \"([^\"]*)\""));
}

// The ray tracer tells the outside of a polygon by the order of its corners.
TEST_F(Translation, MirroredPolygonsLookToWhereTheirNormalsDo)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    // The sons reach their polygons in different ways: a plain mesh, a mesh with bboxDisp set,
    // whose bounding is computed first, and a closed contour.
    __VN_Model *father = newModel("father"),
               *plate = addSurface("plate", red, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {{0, 1, 2}}, father),
               *boxed = newModel("boxed", father), *face = newModel("face", father);
    VN_modelAddDefinition(boxed, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
    boxed->bboxDisp = 1;
    VN_modelComputeBounding(boxed);
    // The contour runs counterclockwise when seen from positive z, as the plate's triangle does.
    VN_Face *square = VN_faceAllocate();
    for (const VN_Vector &key : {VN_Vector{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}})
        VN_splineAddPoint(&square->contour, square->contour.nbKey, &key);
    square->contour.closed = 1;
    VN_modelAddDefinition(face, VN_MODELTYPE_FACE, square);
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    // Checks for all polygons of a group that the order of their corners fits their normals.
    const auto expectOrder = [](const std::string &group) {
        std::vector<VN_Vector> vectors;
        // Points and normals look alike in the text and go into one list, because corners refer to
        // both by their position in it.
        for (const std::string &line : all(group, "\t\t\t(\\S+\t\\S+\t\\S+)\n")) {
            VN_Vector &next = vectors.emplace_back();
            sscanf(line.c_str(), "%f %f %f", &next.x, &next.y, &next.z);
        }
        // Polygons name corners, and corners name a point and a normal, so a polygon's points are
        // found in two steps.
        const Names corners = all(group, "\t\tv (.*)\n"), polygons = all(group, "p \"[^\"]*\"\t *(.*)\n");
        // Without this, a group that has no polygons would pass, since the loop below would not
        // run.
        EXPECT_FALSE(polygons.empty());
        for (const std::string &polygon : polygons) {
            // The first three corners are enough to tell which way a flat, convex polygon turns.
            size_t number[3] = {};
            VN_Vector at[3], normal = {};
            sscanf(polygon.c_str(), "%zu %zu %zu", &number[0], &number[1], &number[2]);
            for (int i = 0; i < 3; ++i) {
                size_t position = 0, direction = 0;
                sscanf(corners.at(number[i]).c_str(), "%zu n %zu", &position, &direction);
                at[i] = vectors.at(position);
                // The last of the three normals remains; on a flat polygon they point the same
                // way.
                normal = vectors.at(direction);
            }
            // Unmirrored, the plate has the edges (1, 0, 0) and (1, 1, 0); their cross product (0,
            // 0, 1) gives 1 with the normal. With x mirrored, the same order of corners would give
            // (0, 0, -1), so the order has to be turned around to stay above 0.5.
            EXPECT_GT(dot(cross(at[1] - at[0], at[2] - at[0]), normal), 0.5f) << polygon;
        }
    };
    for (const bool isInLattice : {false, true}) {
        // The control points stay where they are, so this lattice bends nothing. It sends the same
        // shapes through the handling of deformed points, which must treat mirroring alike. It
        // stays on until it is removed after the loop.
        if (isInLattice)
            vn_modelPutIntoLattice(father, /*branch=*/true,
                                   VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                        VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1}));
        for (const float side : {1.f, -1.f}) {
            for (__VN_Model *son : {plate, boxed, face})
                son->scal.x = side;
            // The branch has to follow the new scales before the definitions are readjusted to
            // them.
            vn_modelUpdateBranch(nullptr, father);
            for (__VN_Model *son : {plate, boxed, face})
                VN_modelReadjustDefinition(son);
            const std::string written = text();
            for (const char *name : {"plate", "boxed", "face"}) {
                SCOPED_TRACE(testing::Message() << name << ", lattice " << isInLattice << ", side " << side);
                // Groups begin with the same word in all objects, so the text is cut at the
                // object's start before its group is taken. The name's closing quote is left out
                // of the search, which lets a suffix through.
                const size_t start = written.find(std::string("object \"_") + name);
                ASSERT_NE(std::string::npos, start);
                expectOrder(between(written.substr(start), "group", "end group"));
            }
        }
    }
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/0);
}

TEST_F(Translation, LoopsWithoutAreaAreNoHoles)
{
    std::vector<VN_Vector> points;
    // Point i stands in column i % 4 and row i / 4 of a grid. So 0, 3, 11 and 8 are the outer
    // corners, 5 and 6 lie inside, and 9 and 10 lie on the upper edge.
    for (int i = 0; i < 12; ++i)
        points.push_back({float(i % 4), float(i / 4), 0});
    addSurface("plate", paint("red", 1, 0, 0), points, {{0, 3, 11, 8}});
    VN_Mesh *mesh = static_cast<VN_Mesh *>(models.back()->definition);
    // A -1 parts one loop from the next and gets no corner number. The corners of a dropped loop
    // still count: in the second case the outline has 0 to 2 and the lone node 5 has 3, so the
    // hole starts with 4. One node, or two as in the last case, enclose nothing.
    const struct {
        std::vector<int> nodes;
        const char *polygon;
    } cases[] = {
        {{0, 3, 11, 8, -1, 5, 9, 6}, "\t 0 1 2 3\n\t\t\thole\t 4 5 6\n"},
        {{0, 3, 11, -1, 5, -1, 6, 9, 10}, "\t 0 1 2\n\t\t\thole\t 4 5 6\n"},
        {{0, 3, 11, -1, 5, 6}, "\t 0 1 2\n"},
    };
    for (const auto &test : cases) {
        VN_Polygon &polygon = mesh->polygons[0];
        // The old corners must go while polygon.nodes still points to them; the next line
        // overwrites that pointer.
        vn_meshFreeCorners(mesh, polygon);
        polygon.nodes = VN_polygonNodeAllocate(int(test.nodes.size()));
        polygon.nbNodes = int(test.nodes.size());
        for (int i = 0; i < polygon.nbNodes; ++i)
            polygon.nodes[i].vertex = test.nodes[size_t(i)];
        // The nodes were written straight into the polygon, so the mesh has to be told before it
        // is translated.
        vn_meshChanged(mesh);
        EXPECT_EQ(test.polygon, between(text(), "\t 0 1 2", "\tend group"));
    }
}

// A material's statement contains its textures and lights, so models that differ in these need statements of their own.
TEST_F(Translation, MaterialsAreWrittenOnceForAllWhomTheyLookAlikeOn)
{
    writePicture("wood", 8, 4);
    __VN_Material *red = paint("red", 1, 0, 0), *blue = paint("blue", 0, 0, 1);
    addSquare("a", red, 1, 0);
    addSquare("b", red, 1, 1);
    __VN_Model *carved = addSquare("carved", red, 1, 2), *lit = addSquare("lit", blue, 1, 3);
    __VN_LclMap *wood = newTexture("wood");
    wood->ambient = 0.2f;
    wood->diffuse = 0.3f;
    wood->specular = 0.4f;
    wood->transparency = 0.6f;
    // The texture is linked to the model, not to its material. Red therefore looks different here
    // than on the squares a and b, though all three share one material.
    vn_textureLink(&carved->txt, &carved->gTxt, &carved->nbTxt, wood);
    VN_edModelSetGTexture2D(carved, wood);
    VN_updTxt2dEffects(wood);
    light *lamp = addLight(VN_LIGHT_POINT, {0, 5, 5});
    lamp->selective = 1;
    // The list is indexed by a model's elem, so it needs elem + 1 entries to reach this one. The
    // entries before it stay 0 from the allocation, which keeps the lamp off the other models.
    lamp->selectiveCount = lit->elem + 1;
    lamp->selectiveList = static_cast<int32_t *>(VN_calloc(size_t(lamp->selectiveCount), sizeof(int32_t)));
    lamp->selectiveList[lit->elem] = 1;
    addLight(VN_LIGHT_POINT, {5, 5, 5});

    const std::string scene = text();
    EXPECT_EQ(Names({"red", "red_carved", "blue_lit_selective"}), all(scene, "\nmaterial \"([^\"]*)\""));
    EXPECT_EQ(Names({"red", "red", "red_carved", "blue_lit_selective"}), all(scene, "\tp \"([^\"]*)\""));
    // Counts the lights of each material as commas plus one. The second light shines on all models
    // and the selective lamp on one more material's model, hence 1, 1 and 2.
    EXPECT_EQ(Names({"1", "1", "2"}), [&] {
        Names counts;
        for (const std::string &list : all(scene, "\"lights\" \\[([^\\]]*)\\]"))
            counts.push_back(std::to_string(1 + std::count(list.begin(), list.end(), ',')));
        return counts;
    }());
    EXPECT_EQ(Names({"_carved__0"}), all(scene, "\"map\"\t\t\"([^\"]*)\""));
    EXPECT_EQ(Names({"_carved__0"}), all(scene, "color texture \"([^\"]*)\" \"vant_color\""));
    // The pattern also looks for "reflect", which is not expected: the texture was given no value
    // for it, so none may be written.
    EXPECT_EQ(Names({"ambient\"\t0.2", "diffuse\"\t0.3", "specular\"\t0.4", "transp\"\t0.6"}),
              all(scene, "\t\t\"((ambient|diffuse|specular|reflect|transp)\"\t+[0-9]\\.[0-9])"));
    EXPECT_EQ(4u, all(scene, "(\tt \\d+)\n").size()) << "each corner of the textured model";
}

TEST_F(Translation, OnlyShadowsOfWhatNobodySees)
{
    __VN_Material *veil = paint("veil", 1, 1, 1), *red = paint("red", 1, 0, 0);
    veil->shadingModel = VN_SHADING_SHADOW_ONLY;
    __VN_Model *both =
        addSurface("both", red, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
    VN_edModelSetMaterial(both, veil);
    // Polygons refer to the model's materials by index. The first triangle keeps 0, which is red,
    // and this one takes 1, the veil, so one mesh holds both kinds.
    static_cast<VN_Mesh *>(both->definition)->polygons[1].material = 1;

    const std::string scene = text();
    // Visibility is a flag of the object statement and not of a polygon. The mesh is therefore
    // split into two objects, the second without "visible" and "trace".
    EXPECT_EQ(Names({"\"_both\" visible shadow trace tag 1", "\"_both_shadow\" shadow tag 1"}),
              all(scene, "object (.*)\n"));
    EXPECT_EQ(Names({"red", "veil"}), all(scene, "\tp \"([^\"]*)\""));
}

TEST_F(Translation, NamesNeverBecomeStatements)
{
    addSquare("a\"\nsystem \"rm", paint("b\" link \"evil", 1, 0, 0), 1, 0);
    addSquare("a'\rsystem 'rm", /*material=*/nullptr, 1, 1);
    VN_strSet(&VN_defaultControl.prescrpt, "prepare");
    VN_strSet(&VN_defaultControl.rleprefx, "shot;rm\n\"x");
    const std::string scene = text();
    // Quotes become apostrophes and line breaks become spaces, which makes the two names equal, so
    // the second gets "_2". The pattern accepts no line break within a name; one that was left in
    // would make the name go missing here.
    EXPECT_EQ(Names({"_a' system 'rm", "_a' system 'rm_2"}), all(scene, "object \"([^\"\n]*)\""))
        << "two objects, two names";
    EXPECT_EQ(Names({"prepare 'shot;rm 'x' 1 0 1"}), all(scene, "\nsystem \"([^\"\n]*)\"\n"));
    // The material's name would open a link statement if its quotes were kept.
    EXPECT_EQ(Names(), all(scene, "(link \"|\nlink)"));
}

TEST_F(Translation, StillPicturesAreDefinedOnceAndOthersInEachFrame)
{
    // No picture is written for "lost", so noIcon.pic has to take its place below.
    for (const char *name : {"still", "film.1", "film.2", "film.3"})
        writePicture(name, 10, 10);
    __VN_Material *red = paint("red", 1, 0, 0);
    addSquare("a", red, 1, 0);
    for (const char *name : {"still", "film", "lost"}) {
        __VN_LclMap *texture = addTexture(red, name);
        VN_edModelSetLTexture2D(red, texture);
        VN_updTxt2dEffects(texture);
        texture->anim = strcmp(name, "film") == 0 ? VN_T2D_NUMBERED : VN_T2D_STILL;
    }
    VN_defaultControl.rendfrm = 3;

    const std::string scene = text();
    Names defined;
    // Strips the folder, which for the pictures written above depends on where the test runs.
    for (const std::string &line : all(scene, "color texture (\"tex_\\d+\" \".*\")"))
        defined.push_back(std::regex_replace(line, std::regex("\"(/.*/|rsrc/)"), "\""));
    // Stills are numbered before sequences, so film gets 2 although it was added second. That
    // number is defined anew for frames 1 to 3, while tex_0 and tex_1 are defined once.
    EXPECT_EQ(Names({"\"tex_0\" \"still.pic\"", "\"tex_1\" \"noIcon.pic\"", "\"tex_2\" \"film.1.pic\"",
                     "\"tex_2\" \"film.2.pic\"", "\"tex_2\" \"film.3.pic\""}),
              defined);
    EXPECT_NE(std::string::npos, messages.find("The picture lost can't be shown")) << messages;
    // The material names its textures in the order in which they were added: still, film, lost. It
    // does so again in all three frames.
    EXPECT_EQ(Names({"0", "2", "1", "0", "2", "1", "0", "2", "1"}), all(scene, "\"texture\" \"tex_(\\d+)\""));
}

// Motion vectors point back to where the model was when the shutter opened.
TEST_F(Translation, WhatMovesHasTheWayItCame)
{
    __VN_Model *model = addSquare("a", paint("red", 1, 0, 0), 1, 0);
    fill(animate(model, VN_FCV_MODEL_TRANSLATION_X), {{0, 0}, {10, 10 * VN_frameRate}}); // one unit per frame
    VN_defaultControl.tracer.mrmotblr = 1;
    VN_defaultControl.tracer.mrshtspd = 0.5f;
    // The square has four corners and so four vectors. At one unit per frame and a shutter value
    // of 0.5, the model stood half a unit further back in x, hence -0.5. Mode 0 must write none.
    const struct {
        int mode;
        Names vectors;
    } cases[] = {{0, {}}, {1, Names(4, "-0.500000\t0.000000")}, {2, Names(4, "-0.500000\t0.000000")}};
    for (const auto &test : cases) {
        model->renderMode = test.mode;
        const std::string scene = std::regex_replace(text(), std::regex("-0\\.000000"), "0.000000");
        EXPECT_EQ(test.vectors, all(scene, "\t\t\t(-0.50*\t0.0*)\t0.0*\n")) << test.mode;
        // Corners refer to their vectors by "m", so these references must come and go together
        // with the vectors.
        EXPECT_EQ(test.vectors.size(), all(scene, "(\tm \\d+ )\n").size()) << test.mode;
    }
}

TEST_F(Translation, Lights)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    EXPECT_EQ(Names({"default"}), all(text(), "\nlight \"([^\"]*)\"")) << "something must light the scene";

    // Both lights stand at z = 20 and look at the origin, which gives the direction (0, 0, -1).
    // Relative to the camera the spot's origin is at 20 - 10 = 10.
    light *spot = addLight(VN_LIGHT_SPOT, {0, 0, 20}), *sky = addLight(VN_LIGHT_INFINITE, {0, 0, 20});
    spot->interest = sky->interest = {0, 0, 0};
    spot->start = 5;
    spot->end = 9;
    spot->area = 1;
    spot->areaType = VN_AREA_SPHERE;
    spot->areaShape[0] = 0.25f;
    // The spot was added first, so the first light statement is its own.
    const std::string scene = text(), first = between(scene, "\nlight", "end light");
    EXPECT_EQ(Names({"spot", "infinite"}), all(scene, "\nlight \"[^\"]*\" \"vant_([a-z]*)\""));
    for (const char *line :
         {"\"start\"\t\t5.000000,\n\t\t\"stop\"\t\t9.000000", "\"direction\"\t0.000000 0.000000 -1.000000",
          "\tsphere\t\t0.250000 3 3\n\torigin\t\t0.000000 0.000000 10.000000\n"})
        EXPECT_NE(std::string::npos,
                  std::regex_replace(first, std::regex("-0\\.000000"), "0.000000").find(line))
            << line << first;
}

TEST_F(Translation, TheViewFollowsTheSettings)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    VN_RenControl &control = VN_defaultControl;
    // 500 / 424 gives the aspect of 1.179245.
    control.xres = 500;
    control.yres = 424;
    // The settings add up, as nothing is put back between the cases, so their order matters. For
    // example, mrzpic lifts min samples from -1 to 0, and clearing it again gives -2 because
    // mrantali is off by then.
    const struct {
        const char *what;
        std::function<void()> set;
        const char *line;
    } cases[] = {
        {"as wide as the camera sees", [] {}, "\taspect 1.179245\n"},
        {"one reflection and two refractions", [] {}, "\ttrace depth 1 2\n"},
        {"part of the picture",
         [&] {
             // A quarter is cut off at each side: the window begins at 500 * 0.25 = 125 and 424 *
             // 0.25 = 106, and ends at 500 - 125 = 375 and 424 - 106 = 318.
             control.rndsbfrm = 1;
             control.lftsfo = control.rgtsfo = control.topsfo = control.botsfo = 0.25f;
         },
         "\twindow 125 106 375 318\n"},
        {"samples", [&] { control.tracer.mrmaxsmp = 2; }, "\tmin samples -1\n\tmax samples 2\n\tsamples 2\n"},
        {"depth wants a sample for each pixel", [&] { control.tracer.mrzpic = 1; }, "\tmin samples 0\n"},
        {"one sample for each pixel", [&] { control.tracer.mrantali = 0; },
         "\trecursive off\n\tadaptive off\n\tsamples 1\n\tmin samples 0\n\tmax samples -1\n"},
        {"one sample for several pixels", [&] { control.tracer.mrzpic = 0; },
         "\tmin samples -2\n\tmax samples -1\n"},
        {"contours want their own acceleration", [&] { control.tracer.mrcont = 1; },
         "\tacceleration ray classification\n"},
        {"a lens", [&] { camera.dofType = VN_DOF_EXPLICIT; },
         "\tlens \"lens_depth_of_field\" (\"plane\" -20.000000, "},
    };
    for (const auto &test : cases) {
        test.set();
        const std::string view = between(text(), "\nview\n", "end view");
        EXPECT_NE(std::string::npos, view.find(test.line)) << test.what << view;
    }
}

TEST_F(Translation, TheCameraSeesWhatItSeesInTheBuiltInRenderer)
{
    // The last two cases look straight down and straight up. There the line of sight is parallel
    // to the y axis, and a matrix that relies on y as the upward direction finds no sideways one.
    // The two cases before the last also roll the camera.
    const struct {
        VN_Vector position, interest;
        float roll;
    } cases[] = {{{3, 4, 5}, {-1, 0, 2}, 0},
                 {{3, 4, 5}, {-1, 0, 2}, 0.7f},
                 {{1, 9, 2}, {1, 0, 2}, 0.3f},
                 {{1, 0, 2}, {1, 9, 2}, 0}};
    for (const auto &test : cases) {
        // The assignment yields the database's own camera, so the changes below reach what
        // VN_camera uses. Starting from the fixture's camera each time keeps one case from
        // affecting the next.
        VN_Camera &seen = VN_database.camera = camera;
        seen.position = test.position;
        seen.interest = test.interest;
        seen.rotation.z = test.roll;
        vn_initViewport();
        VN_camera();
        float toCamera[4][4];
        vn_tracedCameraMatrix(&seen, toCamera);
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR(VN_database.viewMatrix[i / 4][i % 4], toCamera[i / 4][i % 4], 2e-6f)
                << test.position.y << " " << i;
    }
}

TEST_F(Translation, FramesAndFields)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    VN_RenControl &control = VN_defaultControl;
    control.rendfrm = 10;
    // Steps are counted from frame 1 and stop at rendfrm: with a step of 4, the frame after 9
    // would be 13, which is beyond 10. With fields, each frame is written twice.
    const struct {
        int step, fields;
        Names frames;
    } cases[] = {{3, 0, {"1", "4", "7", "10"}}, {4, 0, {"1", "5", "9"}}, {9, 1, {"1", "1", "10", "10"}}};
    const int before = VN_frameCurrent;
    for (const auto &test : cases) {
        control.rfrminc = int16_t(test.step);
        control.onfields = int16_t(test.fields);
        EXPECT_EQ(test.frames, all(text(), "\nframe (\\d+) ")) << test.step;
    }
    // Translating goes through other frames, but the present one must be the same afterwards.
    EXPECT_EQ(before, VN_frameCurrent);

    // The step of 9 and the fields are still set from the last case, so the names carry the frame
    // and then the field. A single end mark shows that a file is complete and wasn't written to
    // twice.
    control.tracer.mroutfrm = 1;
    text();
    for (const char *file : {"out.1.1.mi", "out.1.2.mi", "out.10.2.mi"})
        EXPECT_EQ(1u, all(read(file), "(# The end)").size()) << file;
}

// When machines share a sequence, each renders other frames.
TEST_F(Translation, LockedAndFinishedFramesAreLeftToOthers)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    VN_defaultControl.rendfrm = 3;
    VN_defaultControl.jump = VN_defaultControl.tracer.mroutfrm = 1;
    // A lock without a scene file stands for a machine at work on frame 1, and a scene file
    // without a lock for frame 2 being finished.
    std::ofstream(path("out.1.mi.sema")) << "";
    std::ofstream(path("out.2.mi")) << "done";
    text();
    EXPECT_EQ("", read("out.1.mi"));
    EXPECT_EQ("done", read("out.2.mi"));
    EXPECT_EQ(Names({"3"}), all(read("out.3.mi"), "\nframe (\\d+) "));
    // This lock belongs to another machine and must survive, while the locks of frames 2 and 3 may
    // not be left behind.
    EXPECT_TRUE(std::filesystem::exists(path("out.1.mi.sema")));
    for (const char *lock : {"out.2.mi.sema", "out.3.mi.sema"})
        EXPECT_FALSE(std::filesystem::exists(path(lock))) << lock;
}

// The next frame waits for the picture of this one, but not for ever.
TEST_F(Translation, TheWaitForAPictureEndsWithTheTracer)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    VN_defaultControl.jump = 1;
    int tracer;
    ASSERT_EQ(1, VN_pipeioCreate(&tracer, &sceneOutput));
    // Plays the tracer. It must read while the translation writes, because a pipe holds a limited
    // amount and a writer without a reader would block. After "end frame" it closes its end
    // without having made a picture.
    std::thread dies([&tracer] {
        std::string text(1 << 16, 0);
        for (std::string all; all.find("end frame") == all.npos;)
            all.append(text, 0, size_t(::read(tracer, text.data(), text.size())));
        VN_pipeioDestroy(&tracer);
    });
    // The picture will never appear, so the wait can end just by noticing that nobody reads the
    // pipe any more.
    EXPECT_EQ(VN_TRACER_BROKEN_PIPE, translate(VN_TRACER_TO_FILES));
    // The thread holds the local variable tracer by reference, so it must end before the test
    // returns.
    dies.join();
    EXPECT_FALSE(std::filesystem::exists(path("shot.1.pic.sema")));
    VN_pipeioDestroy(&sceneOutput);
}

TEST_F(Translation, WhatCantBeWrittenIsTold)
{
    addSquare("a", paint("red", 1, 0, 0), 1, 0);
    // The folder "nowhere" was not made, so the file in it can't be opened.
    VN_strSet(&VN_defaultControl.tracer.mroutnam, path("nowhere/out.mi").c_str());
    EXPECT_EQ(VN_TRACER_FAULT, translate());
    EXPECT_NE(std::string::npos, messages.find("Cannot open mi file <")) << messages;
}

TEST(SceneFiles, AreNumbered)
{
    // A field of -1 adds no number, and without perFrame the frame is left out as well. The ending
    // is added where it is missing; "mi" has no dot, so it counts as a name and becomes "mi.mi".
    const struct {
        const char *base;
        int perFrame, frame, field;
        const char *name;
    } cases[] = {{"shot.mi", 1, 12, -1, "shot.12.mi"},
                 {"shot", 1, 12, 2, "shot.12.2.mi"},
                 {"shot.mi", 0, 12, -1, "shot.mi"},
                 {"mi", 0, 0, -1, "mi.mi"}};
    for (const auto &test : cases) {
        char *name = VN_generateMIPerFrameFileName(test.base, test.perFrame, test.frame, test.field);
        EXPECT_STREQ(test.name, name);
        // The name is allocated for the caller, who has to free it.
        free(name);
    }
}

} // namespace
