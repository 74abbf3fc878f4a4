/*
 * Writes small model files in the Wavefront, Vertigo and Movie formats, reads them and checks the
 * polygons, normals, materials, names and hierarchy that come out. Many tests also write a model
 * and read it back, to compare shape and winding. The fixture holds one model at a time: read()
 * disposes the one before, so pointers into it end with the next call, and tests that replace a
 * model by themselves dispose it first. The last test damages the files at random and accepts
 * either a refusal or sound meshes.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <span>
#include <string>

#include "core/database/elementfile.h"
#include "core/database/elementfile/model_node.h"
#include "core/database/foreign_model.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_files.h"
#include "tests/folder.h"

namespace
{
class ForeignModels : public FolderTest
{
  protected:
    // Runs after a failed ASSERT as well, which leaves a test early, so tests needn't release
    // model themselves. It may still be null.
    ~ForeignModels() override { vn_foreignModelDispose(&model); }

    std::string write(const std::string &name, const std::string &text) const
    {
        const std::string path = folder + "/" + name;
        std::filesystem::remove(path);
        std::ofstream(path) << text;
        return path;
    }

    __VN_Model *read(const std::string &text)
    {
        vn_foreignModelDispose(&model);
        write("thing.obj", text);
        // The reader gets the name without .obj and finds the extension itself. A refused file
        // leaves null in model, which the tests use as false.
        return model = vn_objectReadWavefront((folder + "/thing").c_str(), /*orderMeshes=*/0);
    }

    // definition points to different records, depending on type, so the type has to be known
    // before mesh() or spline() is used.
    static VN_Mesh *mesh(const __VN_Model *from) { return static_cast<VN_Mesh *>(from->definition); }
    static VN_Spline *spline(const __VN_Model *from) { return static_cast<VN_Spline *>(from->definition); }

    __VN_Model *model = nullptr;
};

const std::string corners = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 2 0 0\nv 2 1 0\n";
} // namespace

TEST_F(ForeignModels, ReadPolygonsHoweverTheyAreNumbered)
{
    // -5 and -2 count back from the last of the six vertices and mean 2 and 5, so the second
    // polygon is 2 5 6 3. Its line goes on after the backslash. The face with two corners is
    // dropped, which leaves 2 polygons with 4 + 4 - 1 edges.
    ASSERT_TRUE(read(corners + "f 1 2 3 4\nf -5/1 -2//7 \\\n 6 3\nf 1 2\n"));
    EXPECT_STREQ("<thing>", model->name);
    ASSERT_EQ(VN_MODELTYPE_MESH, model->type);
    ASSERT_EQ(2, mesh(model)->nbPolygons);
    EXPECT_EQ(6, mesh(model)->nbVertices);
    EXPECT_EQ(1, VN_validMesh(mesh(model), 1));
    EXPECT_EQ(7, mesh(model)->nbEdges); // the two polygons share one edge

    // Numbers outside the range of floats, and a backslash right after a corner
    ASSERT_TRUE(read("v 1e-60 0 0\nv 1e-999 1 0\nv 1 1 0\nf 1 2 3\\\n"));
    EXPECT_EQ(0, mesh(model)->vertices[0].position.x);
    EXPECT_EQ(0, mesh(model)->vertices[1].position.x);
    // Numbers too small for a float became 0 above and the file was accepted. Numbers too large,
    // infinite or not a number make the reader refuse the whole file, with the line of the vertex
    // in the message.
    for (const char *far : {"inf", "-1e39", "1e999", "NaN"}) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(read(corners + "v 0 " + far + " 0\nf 1 2 7\n")) << far;
        EXPECT_EQ("line 7: invalid vertex.\n", testing::internal::GetCapturedStderr());
    }

    EXPECT_FALSE(read(corners + "f 1 2 9\n"));
    EXPECT_FALSE(read("v 1 2\nf 1 1 1\n"));
    EXPECT_FALSE(read("# nothing\nvt 0 0\n"));
}

// Other programs write lines that people have edited, too.
TEST_F(ForeignModels, HaveCommentsTabsAndLinesThatGoOn)
{
    // Each text is the polygon 4 3 2 1. More corners would mean that the comment was read as part
    // of it, and fewer that the second half of the line was lost.
    for (const char *text : {"f 4 3 2 1 # front\n", "f\t4\t3\t2\t1\n", "\tf 4 3 \\\n2 1\n"}) {
        ASSERT_TRUE(read(corners + text)) << text;
        EXPECT_EQ(4, mesh(model)->polygons[0].nbNodes) << text;
    }
    ASSERT_TRUE(read("v 0 0 0\nv 1 \\\n0 \\\n0\nv 1 1 7\nf 1 2 3\n"));
    EXPECT_EQ(1, mesh(model)->vertices[1].position.x);
    EXPECT_EQ(7, mesh(model)->vertices[2].position.z);
}

// On old Macintosh computers, lines ended with a carriage return alone. Comments end there, too.
TEST_F(ForeignModels, MayComeFromAnOldMacintosh)
{
    write("some.mtl", "# colours\rnewmtl red\rKd 1 0 0\r");
    const struct {
        VN_ModelFile kind;
        const char *name;
        std::string text;
    } files[] = {
        {VN_MODEL_FILE_WAVEFRONT, "thing.obj",
         "# a square\nmtllib some.mtl\n" + corners + "usemtl red\nf 1 2 3 4\n"},
        {VN_MODEL_FILE_VERTIGO, "thing.pol", "vertices (0 0 0) (1 0 0) (1 1 0)\n# Face 0:\nface 1 2 3\n"},
        {VN_MODEL_FILE_MOVIE, "thing.mov", "1 3 1\n1 1\n0 0 0 1 0 0 1 1 0\n1 2 -3\n"}};
    for (auto [kind, name, text] : files) {
        std::ranges::replace(text, '\n', '\r');
        vn_foreignModelDispose(&model);
        model = vn_foreignModelRead(write(name, text).c_str(), kind);
        ASSERT_TRUE(model) << name;
        EXPECT_EQ(1, mesh(model)->nbPolygons) << name;
        EXPECT_EQ(kind == VN_MODEL_FILE_WAVEFRONT, model->nbMtrl == 1) << name;
    }
}

// Two squares at an angle of 20 degrees stay flat if their normals differ enough
TEST_F(ForeignModels, AreFlatWhereTheirNormalsSaySo)
{
    // The second square rises by 20 degrees: cos 20 = 0.94 and sin 20 = 0.342. In the first case
    // the normals are 0 0 1 and twice -0.342 0 0.94, which are those of the two squares, so the
    // edge is sharp. In the second both are near the mean direction at 10 degrees and differ only
    // in the fourth decimal, so it is smooth.
    const std::string squares = "v 0 0 0\nv 1 0 0\nv 1 1 0\nv 0 1 0\nv 1.94 0 0.342\nv 1.94 1 0.342\n";
    const struct {
        const char *text;
        bool isFlat;
    } cases[] = {
        {"vn 0 0 1\nvn -0.684 0 1.88\nf 1//1 2//1 3//1 4//1\nf 2//2 5//2 6//2 3//2\n", true}, // of any length
        {"vn -0.17 0 0.98\nvn -0.1701 0 0.98\nf 1//1 2//1 3//1 4//1\nf 2//2 5//2 6//2 3//2\n", false},
    };
    for (const auto &given : cases) {
        ASSERT_TRUE(read(squares + given.text));
        VN_meshComputesVertexNormal(mesh(model), VN_MESH_ALL); // as renders and edits do
        const VN_Node *left = mesh(model)->polygons[0].nodes, *right = mesh(model)->polygons[1].nodes;
        // Corner 1 of the left square and corner 0 of the right one are vertex 2, corners 2 and 3
        // are vertex 3. The normals have been computed anew, so they can differ here only if the
        // reader stored the sharp edge in the mesh itself.
        EXPECT_EQ(given.isFlat, left[1].normal.x != right[0].normal.x) << given.text;
        EXPECT_EQ(given.isFlat, left[2].normal.x != right[3].normal.x) << given.text;
    }
}

TEST_F(ForeignModels, AreFlatBesideAnotherSmoothingGroup)
{
    for (const bool isHard : {true, false}) {
        const std::string second = isHard ? "s 2\n" : "s 1\n";
        // The second square rises by 0.2 from x = 1 to 1.5, about 22 degrees, a bend that is
        // smooth within one smoothing group and sharp between two.
        ASSERT_TRUE(read(corners + "v 1.5 0 0.2\nv 1.5 1 0.2\ns 1\nf 1 2 3 4\n" + second + "f 2 7 8 3\n"));
        for (int i = 0; i < 2; ++i) {
            const VN_Polygon &polygon = mesh(model)->polygons[i];
            float apart = 0;
            for (int k = 0; k < 4; ++k)
                apart = std::max(apart, length(polygon.nodes[k].normal - polygon.normal));
            EXPECT_EQ(isHard, apart < 1e-3f) << i;
        }
    }
}

// If a few polygons are turned the other way than their neighbours, they are turned back, whichever come first. Normals
// in the file tell which side is outside, even against the majority. But normals that were computed from a turned
// polygon turn with it.
TEST_F(ForeignModels, StayTheRightWayOutWhenAPolygonIsTurned)
{
    // The first 32 characters of corners are four lines of 8, the lower corners 1 to 4 of a cube,
    // and top adds 5 to 8. f 1 2 3 4 faces upwards, into the cube, while the five others face out.
    // In smooth, five of six polygons face inwards and only the normals show the outside. In flat,
    // the first polygon is turned and its normal 0 0 1 was computed from it, so both have to turn.
    const std::string top = "v 0 0 1\nv 1 0 1\nv 1 1 1\nv 0 1 1\n", base = corners.substr(0, 32) + top,
                      others = "f 5 6 7 8\nf 1 2 6 5\nf 2 3 7 6\nf 3 4 8 7\nf 4 1 5 8\n",
                      smooth = "vn -1 -1 -1\nvn 1 -1 -1\nvn 1 1 -1\nvn -1 1 -1\n"
                               "vn -1 -1 1\nvn 1 -1 1\nvn 1 1 1\nvn -1 1 1\n"
                               "f 1//1 2//2 3//3 4//4\nf 8//8 7//7 6//6 5//5\nf 5//5 6//6 2//2 1//1\n"
                               "f 2//2 3//3 7//7 6//6\nf 7//7 8//8 4//4 3//3\nf 8//8 5//5 1//1 4//4\n",
                      flat = "vn 0 0 1\nvn 0 -1 0\nvn 1 0 0\nvn 0 1 0\nvn -1 0 0\n"
                             "f 1//1 2//1 3//1 4//1\nf 5//1 6//1 7//1 8//1\nf 1//2 2//2 6//2 5//2\n"
                             "f 2//3 3//3 7//3 6//3\nf 3//4 4//4 8//4 7//4\nf 4//5 1//5 5//5 8//5\n";
    for (const std::string &faces : {"f 1 2 3 4\n" + others, others + "f 1 2 3 4\n", smooth, flat}) {
        testing::internal::CaptureStderr();
        ASSERT_TRUE(read(base + faces));
        EXPECT_EQ("", testing::internal::GetCapturedStderr());
        const VN_Mesh *cube = mesh(model);
        ASSERT_EQ(6, cube->nbPolygons);
        EXPECT_EQ(12, cube->nbEdges);
        for (const VN_Polygon &side : std::span(cube->polygons, 6)) {
            // Corners 0 and 2 lie opposite each other, so this is the middle of the side. Its
            // direction from the centre of the cube points outwards, and the normal of the polygon
            // must agree with it.
            const VN_Vector middle = (cube->vertices[side.nodes[0].vertex].position +
                                      cube->vertices[side.nodes[2].vertex].position) *
                                     0.5f;
            EXPECT_GT(dot(side.normal, middle - VN_Vector{0.5f, 0.5f, 0.5f}), 0) << faces;
            EXPECT_GT(dot(side.normal, side.nodes[0].normal), 0) << faces;
        }
    }
}

// Other programs mirror parts without turning their polygons over. Two squares are joined, a triangle was mirrored, and
// a leaf has the normals of its crown.
TEST_F(ForeignModels, TurnPartsThatWereMirrored)
{
    // f 7 9 8 runs clockwise against its normal 0 0 1 and has to be turned. The leaf 10 11 12 runs
    // the right way, and its normal 0 1 -0.05 leans only slightly against it, which must not be
    // enough to turn it.
    ASSERT_TRUE(read(corners +
                     "v 5 0 0\nv 6 0 0\nv 6 1 0\nv 7 0 0\nv 8 0 0\nv 8 1 0\nvn 0 0 1\nvn 0 1 -0.05\n"
                     "f 1//1 2//1 3//1 4//1\nf 2//1 5//1 6//1 3//1\nf 7//1 9//1 8//1\n"
                     "f 10//2 11//2 12//2\n"));
    ASSERT_EQ(4, mesh(model)->nbPolygons);
    EXPECT_EQ(1, VN_validMesh(mesh(model), 1));
    for (const VN_Polygon &polygon : std::span(mesh(model)->polygons, 4))
        EXPECT_EQ(1, polygon.normal.z);
}

// Cards with two sides that touch another polygon, as leaves on a twig do
TEST_F(ForeignModels, KeepAllEdgesWhereTwoSidedCardsTouch)
{
    // The front and the back of the card share 4 edges, and the triangle, which touches them at
    // vertex 2, adds 3.
    ASSERT_TRUE(read(corners + "f 1 2 3 4\nf 4 3 2 1\nf 2 5 6\n"));
    EXPECT_EQ(1, VN_validMesh(mesh(model), 1));
    EXPECT_EQ(7, mesh(model)->nbEdges);
}

// The normals of four leaves at one stem all point upwards, so that they are lit like the ground
TEST_F(ForeignModels, KeepNormalsThatArentThoseOfTheirPolygons)
{
    // All four leaves contain the edge from 1 to 2 along the y axis, so the normal 0 1 0 lies in
    // their planes and says nothing about their sides. It must be kept, not replaced by a computed
    // one.
    ASSERT_TRUE(read(
        "vn 0 1 0\nv 0 0 0\nv 0 1 0\nv 1 1 0\nv 1 0 0\nv -1 1 0.1\nv -1 0 0.1\n"
        "v 0 1 1\nv 0 0 1\nv 0.1 1 -1\nv 0.1 0 -1\n"
        "f 1//1 2//1 3//1 4//1\nf 1//1 2//1 5//1 6//1\nf 1//1 2//1 7//1 8//1\nf 1//1 2//1 9//1 10//1\n"));
    ASSERT_EQ(4, mesh(model)->nbPolygons);
    for (const VN_Polygon &leaf : std::span(mesh(model)->polygons, 4))
        EXPECT_EQ(1, leaf.nodes[0].normal.y);
}

// Renders show corners without a normal in black. Faults are reported once for a model, and not
// again after it was saved.
TEST_F(ForeignModels, HaveNormalsWhateverTheFileLacks)
{
    // The pyramids meet at their tips in vertex 1, where the normals of all sides together cancel
    // out. The two squares of the second case both run from 2 to 3, and normals of length 0 or nan
    // can't be scaled to length 1. In each case usable normals have to come from the polygons.
    const struct {
        const char *what;
        std::string text;
        const char *told;
    } cases[] = {
        {"pyramids that touch",
         "v 0 0 0\nv -1 -1 1\nv 1 -1 1\nv 1 1 1\nv -1 1 1\nv -1 -1 -1\nv 1 -1 -1\nv 1 1 -1\nv -1 1 -1\n"
         "f 1 3 2\nf 1 4 3\nf 1 5 4\nf 1 2 5\nf 2 3 4 5\nf 1 6 7\nf 1 7 8\nf 1 8 9\nf 1 9 6\nf 9 8 7 6\n",
         ""},
        {"an edge that two run the same way", corners + "s 1\nf 1 2 3 4\nf 2 3 6 5\n", ""},
        {"normals of no length", corners + "vn 0 0 0\nvn nan nan nan\nf 1//1 2//1 3//2 4//2\n", ""},
        {"normals that aren't there", corners + "f 1//1 2//2 3//3 4//4\n",
         "vertex normal #1 and 3 more not found.\n"},
    };
    for (const auto &[what, text, told] : cases) {
        SCOPED_TRACE(what);
        testing::internal::CaptureStderr();
        read(text);
        // The output is captured across reading, saving and loading, so a fault that is reported
        // again on loading would make the text longer than told.
        const std::string file = model ? modelFile(model, 3.7f, /*tagged=*/false) : "";
        __VN_Model *loaded =
            readFrom(file, [](FILE *from) { return VN_fdmodelBinaryRead(from, nullptr, 0); });
        EXPECT_EQ(told, testing::internal::GetCapturedStderr());
        ASSERT_TRUE(model && loaded);
        for (const __VN_Model *checked : {model, loaded})
            for (int i = 0; i < mesh(checked)->nbPolygons; ++i) {
                const VN_Polygon &polygon = mesh(checked)->polygons[i];
                for (int k = 0; k < polygon.nbNodes; ++k)
                    EXPECT_GT(dot(polygon.nodes[k].normal, polygon.normal), 0.1f) << i << " " << k;
            }
        vn_hierarchyDispose(&loaded);
    }

    // The message counts the missing normals of all parts.
    testing::internal::CaptureStderr();
    read(corners + "o c\nf 1//7 2 3\no d\nf 1//8 2 3\n");
    EXPECT_EQ("vertex normal #7 and 1 more not found.\n", testing::internal::GetCapturedStderr());
}

TEST_F(ForeignModels, ThatAreMirroredKeepTheirOutsideInFiles)
{
    for (const VN_ModelFile kind : {VN_MODEL_FILE_WAVEFRONT, VN_MODEL_FILE_VERTIGO}) {
        SCOPED_TRACE(kind);
        ASSERT_TRUE(read("v 0 0 0\nv 1 0 0\nv 0 1 0\nv 0 0 1\nf 1 3 2\nf 1 2 4\nf 1 4 3\nf 2 3 4\n"));
        // The factor -2 mirrors the tetrahedron and doubles it in x. Unless the writer turns each
        // polygon over, the outside becomes the inside.
        model->gmat[0][0] = -2;
        const std::string path = folder + "/mirrored";
        ASSERT_EQ(1, kind == VN_MODEL_FILE_VERTIGO ? vn_writeVertigoModel(model, mesh(model), path.c_str())
                                                   : vn_objectWriteWavefront(model, path.c_str()));
        vn_foreignModelDispose(&model);
        model = vn_foreignModelRead(path.c_str(), kind);
        ASSERT_TRUE(model);
        double volume = 0;
        for (int i = 0; i < 4; ++i) {
            const VN_Node *nodes = mesh(model)->polygons[i].nodes;
            const auto corner = [&](int k) { return mesh(model)->vertices[nodes[k].vertex].position; };
            const VN_Vector face = cross(corner(1) - corner(0), corner(2) - corner(0));
            // Adds up the signed volumes of the tetrahedra between the origin and each side. The
            // sum is positive if the sides face outwards: 1/6 for the unit corner, times 2 for the
            // scale, while sides left unturned would give -2/6.
            volume += dot(corner(0), face) / 6;
            for (int k = 0; k < 3; ++k)
                EXPECT_LT(0, dot(face, nodes[k].normal)) << i;
        }
        EXPECT_NEAR(2 / 6.0, volume, 1e-5);
    }
}

TEST_F(ForeignModels, TakeWhiteAmbienceForNone)
{
    // Ka 1 1 1 is ignored and the ambient colour follows the diffuse one, 0.25. Ka 0.5 1 1 isn't
    // white and counts. Without Ka the value is 0.5 and doesn't follow Kd.
    const struct {
        const char *lines;
        float ambient;
    } cases[] = {{"Ka 1 1 1\nKd 0.25 0 0", 0.25f}, {"Kd 0.25 0 0\nKa 0.5 1 1", 0.5f}, {"Kd 0.25 0 0", 0.5f}};
    for (const auto &given : cases) {
        write("some.mtl", std::string("newmtl red\n") + given.lines + "\n");
        ASSERT_TRUE(read("mtllib some.mtl\n" + corners + "usemtl red\nf 1 2 3 4\n"));
        EXPECT_EQ(given.ambient, model->mtrl[0]->ambient.red) << given.lines;
    }
}

// One exporter writes linear colours, which look brighter on the screen. All others write the colours of the screen.
TEST_F(ForeignModels, HaveTheColoursOfTheirProgram)
{
    // With the first comment line, linear 0.35 becomes 1.055 * 0.35^(1/2.4) - 0.055 = 0.626, or
    // 160 of 255. Otherwise it stays 0.35, or 89. The ambient 160 equals the red of the diffuse
    // colour; Ka 0.5 converted in the same way would give about 188.
    const struct {
        const char *firstLine;
        long diffuse[3], ambient;
    } cases[] = {{"# Blender 3.6.0 MTL File: 'None'\n", {160, 108, 63}, 160},
                 {"# made by hand\n", {89, 38, 13}, 128}};
    for (const auto &given : cases) {
        SCOPED_TRACE(given.firstLine);
        write("some.mtl", given.firstLine + std::string("newmtl red\nKa 0.5 0.5 0.5\nKd 0.35 0.15 0.05\n"));
        ASSERT_TRUE(read("mtllib some.mtl\n" + corners + "usemtl red\nf 1 2 3 4\n"));
        const __VN_Material &red = *model->mtrl[0];
        const float diffuse[] = {red.diffuse.red, red.diffuse.green, red.diffuse.blue};
        for (int k = 0; k < 3; ++k)
            EXPECT_EQ(given.diffuse[k], lround(255 * diffuse[k]));
        EXPECT_EQ(given.ambient, lround(255 * red.ambient.red));
    }
}

// The polygon limit holds for edits, but not for models of other programs.
TEST_F(ForeignModels, MayBeLarge)
{
    const int side = 250;
    std::string text;
    for (int i = 0; i < side * side; ++i)
        text += "v " + std::to_string(i % side) + " " + std::to_string(i / side) + " 0\n";
    // Number i is the lower left corner of a triangle with i + 1 and i + side. Multiples of side
    // are the last in their row and are left out, since i + 1 would lie in the next row. That
    // leaves 249 * 249 = 62001 triangles.
    for (int i = 1; i < side * (side - 1); ++i)
        if (i % side) {
            const auto corner = [](int number) { return " " + std::to_string(number); };
            text += "f" + corner(i) + corner(i + 1) + corner(i + side) + "\n";
        }
    ASSERT_TRUE(read(text));
    EXPECT_EQ((side - 1) * (side - 1), mesh(model)->nbPolygons);
    EXPECT_GT(mesh(model)->nbPolygons, VN_nbPolMax);

    const std::string name = folder + "/large";
    ASSERT_EQ(1, vn_writeVertigoModel(model, mesh(model), name.c_str()));
    VN_Mesh *back = vn_readVertigoModel(name.c_str());
    ASSERT_TRUE(back);
    EXPECT_EQ(mesh(model)->nbVertices, back->nbVertices);
    ASSERT_EQ(mesh(model)->nbPolygons, back->nbPolygons);
    const VN_Polygon &last = back->polygons[back->nbPolygons - 1];
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(mesh(model)->polygons[back->nbPolygons - 1].nodes[i].vertex, last.nodes[i].vertex);
    VN_meshDispose(&back);
}

// A plate with this number of corners, and the same number round its hole
TEST_F(ForeignModels, OfVertigoMayHaveManyCorners)
{
    const struct {
        int corners;
        bool isRead;
    } cases[] = {{300, true}, {2000, true}, {16384, false}}; // model files hold up to 32767 corners of a polygon
    // The hole is stored in the same polygon behind a separator, so a plate has 2 * corners + 1
    // nodes: 601 and 4001 fit, but 2 * 16384 + 1 = 32769 is beyond 32767 and is refused.
    for (const auto &[corners, isRead] : cases) {
        std::string text = "object polygon\n vertices";
        for (const int size : {2, 1})
            for (int i = 0; i < corners; ++i) {
                const double angle = 2 * M_PI * i / corners * (size == 1 ? -1 : 1);
                text += " (" + std::to_string(size * cos(angle)) + " " + std::to_string(size * sin(angle)) +
                        " 0)";
            }
        for (const int first : {1, corners + 1}) {
            text += first == 1 ? "\n face" : "\n hole";
            for (int i = 0; i < corners; ++i)
                text += " " + std::to_string(first + i);
        }
        write("plate.pol", text + "\nendobject\n");
        VN_Mesh *plate = vn_readVertigoModel((folder + "/plate").c_str());
        ASSERT_EQ(isRead, plate != nullptr) << corners;
        if (plate) {
            EXPECT_EQ(2 * corners + 1, plate->polygons[0].nbNodes);
        }
        VN_meshDispose(&plate);
    }
}

TEST_F(ForeignModels, TakeMaterialsFromLibraries)
{
    // One picture name contains a blank, and the one after bump follows an option with three
    // numbers. Both must come out whole in the messages, without the option.
    write("some.mtl", "newmtl red\nKd 1 0 0\nmap_Kd wood grain.png\nNs 7\nillum 1\n\n"
                      "newmtl blue\nKd 0 0 1\nbump -s 2 2 2 dents.png");
    testing::internal::CaptureStderr();
    // The result is kept until the capture has ended, since an ASSERT that fails would leave the
    // test with the output still captured.
    const bool wasRead =
        read("mtllib some.mtl\no sign\n" + corners + "usemtl blue\nf 1 2 3 4\nusemtl red\nf 2 5 6 3\n");
    const std::string messages = testing::internal::GetCapturedStderr();
    ASSERT_TRUE(wasRead);
    for (const char *message : {"The picture wood grain.png of the material red is left out.",
                                "The picture dents.png of the material blue is left out."})
        EXPECT_NE(messages.npos, messages.find(message)) << messages;
    EXPECT_STREQ("sign", model->name);
    ASSERT_EQ(2, model->nbMtrl);
    EXPECT_STREQ("blue", model->mtrl[0]->name);
    const __VN_Material &red = *model->mtrl[mesh(model)->polygons[1].material];
    EXPECT_STREQ("red", red.name);
    EXPECT_EQ(1, red.diffuse.red);
    EXPECT_EQ(7, red.exponent);
    EXPECT_EQ(VN_SHADING_LAMBERT, red.shadingModel);

    setenv("WF_MTL_LIB", (folder + "/some.mtl").c_str(), 1); // for files that name none
    EXPECT_TRUE(read(corners + "usemtl red\nf 1 2 3 4\n"));
    unsetenv("WF_MTL_LIB");
    EXPECT_STREQ("red", model->mtrl[0]->name);
}

TEST_F(ForeignModels, FindLibrariesBehindFoldersOfOtherMachines)
{
    write("some.mtl", "newmtl red\n");
    write("one more.mtl", "newmtl red\n");
    write("SOME.MTL", "newmtl red\n");
    write("MORE.MTL", "newmtl blue\n");
    // The folders don't exist here, so only the last part of each name counts, looked up beside
    // the model with backslashes as separators. One name contains a blank, others are two
    // libraries in one line, and the case of letters may differ from the disk.
    for (const char *name : {".\\some.mtl", "C:\\Users\\me\\some.mtl", "C:\\My Files\\one more.mtl",
                             "x\\some.mtl x\\more.mtl", "x\\SOME.MTL x\\MORE.MTL"}) {
        ASSERT_TRUE(read("mtllib " + std::string(name) + "\n" + corners + "usemtl red\nf 1 2 3 4\n"));
        EXPECT_EQ(1, model->nbMtrl) << name;
    }
}

// File names may be written in Latin-1, both by the user and in files of older programs, while the disk has them in
// UTF-8.
TEST_F(ForeignModels, AreFoundByNamesInLatin1)
{
    write("gr\u00fcn.mtl", "newmtl green\nKd 0 1 0\n");
    write("T\u00fcr.obj", "mtllib gr\xfcn.mtl\n" + corners + "usemtl green\nf 1 2 3 4\n");
    model = vn_objectReadWavefront((folder + "/T\xfcr").c_str(), /*orderMeshes=*/0);
    ASSERT_TRUE(model);
    EXPECT_EQ(1, model->nbMtrl);
}

// Material names of other programs may contain blanks and slashes, and have any length.
TEST_F(ForeignModels, KeepMaterialsOfSimilarNamesApart)
{
    // The names agree before a blank, behind a slash, except for one character, or in their first
    // 40 letters, so cutting or replacing characters would make some of them equal.
    const std::string names[] = {"Car Paint Red",
                                 "Car Paint Blue",
                                 "Red/Mat",
                                 "Blue/Mat",
                                 "mat:1",
                                 "mat*1",
                                 "Car",
                                 std::string(40, 'x') + "1",
                                 std::string(40, 'x') + "2"};
    std::string library, text = "mtllib some.mtl\n" + corners;
    for (int i = 0; i < int(std::size(names)); ++i) {
        library += "newmtl " + names[i] + "\nKd 0 0 " + std::to_string(i / 16.0) + "\n";
        text += "usemtl " + names[i] + "\nf 1 2 3\n";
    }
    write("some.mtl", library);
    ASSERT_TRUE(read(text + "usemtl Car # as some write it\nf 1 2 3\n"));
    ASSERT_EQ(int(std::size(names)), model->nbMtrl);
    std::set<std::string> taken;
    for (int i = 0; i < model->nbMtrl; ++i) {
        EXPECT_EQ(float(i / 16.0), model->mtrl[i]->diffuse.blue) << names[i];
        EXPECT_TRUE(taken.insert(model->mtrl[i]->name).second) << model->mtrl[i]->name;
    }
    // Polygon 9 comes from the last usemtl, whose comment must be cut off to find Car, material 6.
    EXPECT_EQ(6, mesh(model)->polygons[std::size(names)].material);
}

TEST_F(ForeignModels, TakeFromLibrariesWhatTheySay)
{
    // With Ns 0 the specular colour becomes 0 and the exponent is 50, as it is without Ns. Ks with
    // a single number is skipped, so the earlier Ks holds. A newmtl without a name is skipped too,
    // and the Kd after it must not reach red. d 1, Tr 0 and Ke 0 0 0 give no message.
    const struct {
        std::string lines;
        float specular, diffuse, exponent;
        std::string message;
    } cases[] = {
        {"newmtl red\nKs 0.5 0.5 0.5\nNs 7\nKe 0 0 0\nKd 0.25 0 0", 0.5f, 0.25f, 7, ""},
        {"newmtl red\nKd 0.25 0 0\nKs 0.5 0.5 0.5\nNs 0", 0, 0.25f, 50, ""},
        {"newmtl red\nnorm bumps.png\nKd 0.25 0 0\nKs 0.5 0 0", 0.5f, 0.25f, 50, "The picture bumps.png"},
        {"newmtl red\nKs 0.5 0 0\nKs 0.75\nKd 0.25 0 0", 0.5f, 0.25f, 50, "line 3 is skipped: \"Ks 0.75\""},
        {"newmtl red\nKs 0.5 0 0\nKd 0.25 0 0\nnewmtl\nKd 1 1 1", 0.5f, 0.25f, 50, "line 4 is skipped"},
        {"\xef\xbb\xbfnewmtl red\r\nKs 0.5 0 0\r\nKd 0.25 0 0", 0.5f, 0.25f, 50, ""},
        {"newmtl red\nKs 0.5 0 0\nKd 0.25 0 0\nd 0.5", 0.5f, 0.25f, 50,
         "transparency of materials is left out: red"},
        {"newmtl red\nKs 0.5 0 0\nKd 0.25 0 0\nd 1\nTr 0", 0.5f, 0.25f, 50, ""},
        {"newmtl red\nKs 0.5 0 0\nKd 0.25 0 0\nKe 1 0.7 0.2", 0.5f, 0.25f, 50,
         "glow of materials is left out: red"},
    };
    for (const auto &given : cases) {
        SCOPED_TRACE(given.lines);
        write("some.mtl", given.lines + "\n");
        testing::internal::CaptureStderr();
        const bool wasRead = read("\xef\xbb\xbfmtllib some.mtl\n" + corners + "usemtl red\nf 1 2 3 4\n");
        const std::string messages = testing::internal::GetCapturedStderr();
        ASSERT_TRUE(wasRead && model->nbMtrl == 1) << messages;
        EXPECT_EQ(given.specular, model->mtrl[0]->specular.red);
        EXPECT_EQ(given.diffuse, model->mtrl[0]->diffuse.red);
        EXPECT_EQ(given.exponent, model->mtrl[0]->exponent);
        // An empty message is found in any text, so the next line checks that nothing was printed
        // in those cases.
        EXPECT_NE(messages.npos, messages.find(given.message)) << messages;
        EXPECT_EQ(given.message.empty(), messages.empty()) << messages;
    }
}

TEST_F(ForeignModels, OfEachObjectHaveItsName)
{
    // Several objects get a common father with the name of the file. A single object with groups
    // is the father itself. A group with the name of its object adds no level, as in tree, and
    // scene.max has no polygons and vanishes.
    const struct {
        const char *text, *names; // of all models, depth first, each with its depth
    } cases[] = {
        {"o table\nf 1 2 3 4\no front door\nf 2 5 6 3\no table\nf 1 2 3\n",
         "0 <thing>, 1 table, 1 front door, 1 table, "},
        {"o house\ng wall\nf 1 2 3 4\ng roof\nf 2 5 6 3\n", "0 house, 1 wall, 1 roof, "},
        {"o shed\ng a\nf 1 2 3 4\ng b\nf 2 5 6 3\no tree\ng tree\nf 1 2 3\n",
         "0 <thing>, 1 tree, 1 shed, 2 a, 2 b, "},
        {"o scene.max\no cup\nf 1 2 3 4\n", "0 cup, "},
    };
    for (const auto &given : cases) {
        ASSERT_TRUE(read(corners + given.text)) << given.text;
        std::string names;
        for (__VN_Model *one = model; one; one = VN_modelNextSon(model, one)) {
            int depth = 0;
            for (const __VN_Model *above = one; above != model; above = above->father)
                ++depth;
            names += std::to_string(depth) + " " + one->name + ", ";
        }
        EXPECT_EQ(given.names, names) << given.text;
    }
}

TEST_F(ForeignModels, FormAHierarchyOfGroups)
{
    ASSERT_TRUE(read(corners + "g wall house\nf 1 2 3 4\ng roof house\nf 2 5 6 3\n"));
    ASSERT_TRUE(model->son && model->son->brother);
    EXPECT_EQ(VN_MODELTYPE_NULL, model->type);
    EXPECT_STREQ("wall", model->son->name);
    EXPECT_STREQ("roof", model->son->brother->name);
}

TEST_F(ForeignModels, JoinLinesAndCloseCurves)
{
    // Both lines end at vertex 3, so the second is added backwards: 1 2 3 4 5. In the second text
    // the first three numbers are repeated at the end, which closes the curve and leaves 6 keys.
    ASSERT_TRUE(read(corners + "l 1 2 3\nl 5 4 3\n"));
    ASSERT_EQ(VN_MODELTYPE_SPLINE, model->type);
    EXPECT_EQ(5, spline(model)->nbKey);
    EXPECT_EQ(2, spline(model)->keys[4].position.x); // the place of vertex 5

    ASSERT_TRUE(read(corners + "cdc 1 2 3 4 5 6 1 2 3\n"));
    EXPECT_EQ(6, spline(model)->nbKey);
    EXPECT_EQ(1, spline(model)->closed);
}

TEST_F(ForeignModels, TellOnceWhatTheyLose)
{
    const struct {
        const char *lines, *told;
    } cases[] = {
        {"curv 0 1 1 2 3\ncurv 0 1 3 4 5\nsurf 0 1 0 1 1 2 3 4\n", "NURBS curves and surfaces are left out"},
        {"v 7 7 7 0.5 0.5 1\nv 7 7 8 1 1 1\n", "The colours of vertices are left out."}};
    for (const auto &[lines, told] : cases) {
        testing::internal::CaptureStderr();
        ASSERT_TRUE(read(corners + "f 1 2 3\n" + lines));
        const std::string heard = testing::internal::GetCapturedStderr();
        EXPECT_EQ(1, std::ranges::count(heard, '\n')) << heard;
        EXPECT_NE(heard.npos, heard.find(told)) << heard;
    }
}

TEST_F(ForeignModels, OfPatchesAreWrittenAsPatches)
{
    std::string points, numbers;
    // z = i % 5 differs between neighbours in both directions of a 4 by 4 patch, so exchanged rows
    // and columns would be noticed.
    for (int i = 1; i <= 16; ++i) {
        points +=
            "v " + std::to_string(i / 4) + " " + std::to_string(i % 4) + " " + std::to_string(i % 5) + "\n";
        numbers += " " + std::to_string(i);
    }
    for (const auto &[keyword, type] : {std::pair{"bzp", VN_SPLINETYPE_BEZIER},
                                        {"bsp", VN_SPLINETYPE_BSPLINE},
                                        {"cdp", VN_SPLINETYPE_CARDINAL}}) {
        SCOPED_TRACE(keyword);
        // corners follow the 16 points, so 18 21 22 19 is the right square. Its second corner, at
        // x = 2, checks that the numbers of later parts still fit once a patch is written before
        // them.
        ASSERT_TRUE(read(points + corners + "g sheet\n" + keyword + numbers + "\ng tile\nf 18 21 22 19\n"));
        ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/written").c_str()));
        vn_foreignModelDispose(&model);
        model = vn_objectReadWavefront((folder + "/written").c_str(), /*orderMeshes=*/0);
        ASSERT_TRUE(model && model->son && model->son->brother);
        ASSERT_EQ(VN_MODELTYPE_PATCH, model->son->type);
        const auto *patch = static_cast<const VN_Patch *>(model->son->definition);
        EXPECT_EQ(type, patch->uType);
        ASSERT_EQ(16, patch->uNbPoints * patch->vNbPoints);
        for (int i = 1; i <= 16; ++i)
            EXPECT_EQ(float(i % 5), patch->points[i - 1].z) << i;
        EXPECT_EQ(2, mesh(model->son->brother)->vertices[1].position.x);
    }
}

TEST_F(ForeignModels, AreWrittenAsTheyStandInTheWorld)
{
    write("some.mtl", "newmtl red\nKd 1 0 0\n");
    ASSERT_TRUE(
        read("mtllib some.mtl\n" + corners + "g a both\nusemtl red\nf 1 2 3 4\ng b both\nf 2 5 6 3\n"));
    // Row 3 of gmat holds the shift. The writer applies it to positions, so vertex 2 at x = 1 gets
    // to 11, while normals aren't shifted.
    for (__VN_Model *part : {model->son, model->son->brother})
        part->gmat[3][0] = 10;
    ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/written").c_str()));

    vn_foreignModelDispose(&model);
    model = vn_objectReadWavefront((folder + "/written").c_str(), /*orderMeshes=*/0);
    ASSERT_TRUE(model && model->son && model->son->brother);
    EXPECT_STREQ("a", model->son->name);
    const __VN_Model *second = model->son->brother;
    ASSERT_EQ(1, mesh(second)->nbPolygons);
    EXPECT_EQ(11, mesh(second)->vertices[0].position.x);
    EXPECT_EQ(1, mesh(second)->polygons[0].nodes[0].normal.z);
    ASSERT_EQ(1, second->nbMtrl);
    EXPECT_EQ(1, second->mtrl[0]->diffuse.red);

    EXPECT_FALSE(vn_objectWriteWavefront(model, (folder + "/nowhere/written").c_str()));
}

// A jeweller's part in metres has details of some micrometres.
TEST_F(ForeignModels, KeepTheirShapeHoweverSmallTheyAre)
{
    for (const VN_ModelFile kind : {VN_MODEL_FILE_WAVEFRONT, VN_MODEL_FILE_VERTIGO})
        for (const float size : {1e-3f, 1e-5f, 1e-9f}) {
            ASSERT_TRUE(read("v 0 0 0\nv 1 0 0\nv 0.123456 1 0\nf 1 2 3\n"));
            model->gmat[0][0] = model->gmat[1][1] = size;
            const std::string path = folder + "/small";
            ASSERT_EQ(1, kind == VN_MODEL_FILE_VERTIGO
                             ? vn_writeVertigoModel(model, mesh(model), path.c_str())
                             : vn_objectWriteWavefront(model, path.c_str()));
            vn_foreignModelDispose(&model);
            model = vn_foreignModelRead(path.c_str(), kind);
            ASSERT_TRUE(model);
            // The size is divided out again, so the same precision is asked of each size. A few
            // fixed decimals in the file would turn 1e-9 into 0.
            EXPECT_NEAR(0.123456, mesh(model)->vertices[2].position.x / size, 1e-5) << kind << " " << size;
        }
}

TEST_F(ForeignModels, OfGlassAreWrittenAsGlass)
{
    write("some.mtl", "newmtl pane\nnewmtl frame\n");
    ASSERT_TRUE(read("mtllib some.mtl\n" + corners + "usemtl pane\nf 1 2 3 4\nusemtl frame\nf 2 5 6 3\n"));
    ASSERT_EQ(2, model->nbMtrl);
    // d is the opacity, 1 - 0.75 = 0.25. Both materials get the same name next, and only the added
    // * keeps them apart in the library.
    model->mtrl[0]->transp = 0.75f;
    strcpy(model->mtrl[1]->name, "pane");
    ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/written").c_str()));

    const std::string library = bytesOf(folder + "/written.mtl");
    EXPECT_TRUE(library.starts_with("newmtl pane\nd 0.2500\nKa ")) << library;
    EXPECT_NE(std::string::npos, library.find("\nnewmtl pane*\nKa ")) << library;
}

// The disk has room for the material library, but not for the model. Then both old files stay.
TEST_F(ForeignModels, StandWithTheirMaterialsWhenTheNewOnesFindNoRoom)
{
    write("some.mtl", "newmtl red\nKd 1 0 0\n");
    ASSERT_TRUE(read("mtllib some.mtl\n" + corners + "usemtl red\nf 1 2 3 4\n"));
    const std::string object = write("written.obj", "older"), materials = write("written.mtl", "older");
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    // Writing past the limit raises SIGXFSZ, which would end the program. Once it is ignored, the
    // write fails with an error instead. The hard limit stays as it was, so that the usual one can
    // be set again.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    const rlimit small = {200, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const int isWritten = vn_objectWriteWavefront(model, (folder + "/written").c_str());
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(0, isWritten);
    EXPECT_EQ("older older", bytesOf(object) + " " + bytesOf(materials));

    // Without the limit, the sizes prove that the library would have fitted into 200 bytes and the
    // model not, as the case needs.
    ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/written").c_str()));
    EXPECT_LT(bytesOf(materials).size(), 200u);
    EXPECT_GT(bytesOf(object).size(), 200u);
}

TEST_F(ForeignModels, KeepTheirPlacesInTexturesAndNamesWithBlanks)
{
    write("my paint.mtl", "newmtl red\nKd 1 0 0\n");
    ASSERT_TRUE(
        read("mtllib my paint.mtl\n" + corners +
             "vt 0 0\nvt 1 0\nvt 1 0.5\nvt 0.25 1\nusemtl red\nf 1/1 2/2 3/3 4/4\nf 2/2 5/1 6/4 3/2\n"));
    ASSERT_EQ(1, model->nbMtrl);
    strcpy(model->mtrl[0]->name, "light red");
    VN_modelChangeName(model, "a sign");
    ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/the sign.OBJ").c_str()));
    ASSERT_TRUE(std::filesystem::exists(folder + "/the sign.OBJ"));

    vn_foreignModelDispose(&model);
    model = vn_objectReadWavefront((folder + "/the sign").c_str(), /*orderMeshes=*/0);
    ASSERT_TRUE(model);
    EXPECT_STREQ("a_sign", model->name);
    ASSERT_EQ(1, model->nbMtrl);
    EXPECT_STREQ("light_red", model->mtrl[0]->name);
    const float coordinates[2][4][2] = {{{0, 0}, {1, 0}, {1, 0.5}, {0.25, 1}},
                                        {{1, 0}, {0, 0}, {0.25, 1}, {1, 0}}};
    for (int i = 0; i < 2; ++i)
        for (int k = 0; k < 4; ++k) {
            const VN_Node &node = mesh(model)->polygons[i].nodes[k];
            EXPECT_EQ(coordinates[i][k][0], node.u);
            EXPECT_EQ(coordinates[i][k][1], node.v);
        }
}

// The lattice of a father bends its children in the father's coordinates.
TEST_F(ForeignModels, AreWrittenWhereTheirDeformersPutThem)
{
    ASSERT_TRUE(read(corners + "g a both\nf 1 2 3 4\ng b both\nf 2 5 6 3\n"));
    __VN_Model *bent = model->son;
    // With the father as latdep, the part is written with the father's matrix, which gives 10, and
    // its own shift of 100 is left out.
    bent->latdep = model;
    bent->gmat[3][0] = 100;
    model->gmat[3][0] = 10;
    ASSERT_TRUE(vn_objectWriteWavefront(model, (folder + "/bent").c_str()));
    ASSERT_EQ(1, vn_writeVertigoModel(bent, mesh(bent), (folder + "/bent").c_str()));
    bent->latdep = bent;

    VN_Mesh *back = vn_readVertigoModel((folder + "/bent").c_str());
    ASSERT_TRUE(back);
    EXPECT_EQ(10, back->vertices[0].position.x);
    VN_meshDispose(&back);
    vn_foreignModelDispose(&model);
    model = vn_objectReadWavefront((folder + "/bent").c_str(), /*orderMeshes=*/0);
    ASSERT_TRUE(model && model->son);
    EXPECT_EQ(10, mesh(model->son)->vertices[0].position.x);
}

TEST_F(ForeignModels, OfVertigoKeepTheirHoles)
{
    write("frame.pol",
          "object polygon vertices (0 0 0) (4 0 0)\n# between\n(4 4 0) (0 4 0) (1 1 0) (1 2 0) (2 2 0)\n"
          "face 1 2 3 4 hole 5 6 7\nendobject");
    VN_Mesh *frame = vn_readVertigoModel((folder + "/frame").c_str());
    ASSERT_TRUE(frame);
    ASSERT_EQ(8, frame->polygons[0].nbNodes);
    EXPECT_EQ(-1, frame->polygons[0].nodes[4].vertex);

    model = VN_modelAllocate("frame");
    // model only lends its matrix to the mesh in frame, and mirrors it in x. Each ring has to be
    // reversed by itself, so that the outline still comes first: 0 1 2 3 becomes 3 2 1 0, and 4 5
    // 6 becomes 6 5 4.
    model->gmat[0][0] = -1;
    ASSERT_EQ(1, vn_writeVertigoModel(model, frame, (folder + "/back").c_str()));
    VN_meshDispose(&frame);
    frame = vn_readVertigoModel((folder + "/back").c_str());
    ASSERT_TRUE(frame);
    std::string turned;
    for (int i = 0; i < frame->polygons[0].nbNodes; ++i)
        turned += std::to_string(frame->polygons[0].nodes[i].vertex) + " ";
    EXPECT_EQ("3 2 1 0 -1 6 5 4 ", turned) << "it is mirrored";
    EXPECT_EQ(7, frame->nbVertices);
    VN_meshDispose(&frame);

    write("wrong.pol", "vertices (0 0 0) face 1 2 3");
    EXPECT_FALSE(vn_readVertigoModel((folder + "/wrong").c_str()));
    write("empty.pol", "face 1 2 3");
    EXPECT_FALSE(vn_readVertigoModel((folder + "/empty").c_str()));
}

TEST_F(ForeignModels, OfMovieBecomeAModelForEachPart)
{
    // The first line counts 3 parts, 6 vertices, 3 polygons and 5 + 3 + 4 = 12 corners. Then come
    // the first and last polygon of each part. Among the corners, a negative number ends a
    // polygon.
    const std::string path = write("car.mov", "3 6 3 12\n1 1 2 2 3 3\n0 0 0 1 0 0 1 1 0\n0 1 0 2 0 0 2 1 0\n"
                                              "1 2 3 4 -5\n1 2 -3\n2 5 6 -3\n");
    model = vn_movieToVantor(path.c_str(), /*verbose=*/0);
    ASSERT_TRUE(model && model->son);
    EXPECT_EQ(path + "1", model->name); // the polygon with five corners is left out
    EXPECT_EQ(3, mesh(model)->nbVertices);
    EXPECT_EQ(5, mesh(model->son)->nbVertices);
    EXPECT_EQ(4, mesh(model->son)->polygons[0].nbNodes);

    EXPECT_FALSE(vn_movieToVantor(write("bad.mov", "1 3 1\n1 1\n0 0 0 1 0 0 1 1 0\n1 2 -9\n").c_str(), 0));
}

// A mesh is also accepted if two polygons use the same side of an edge. Files may contain that, but such edges can't be
// linked.
static bool isSound(VN_Mesh *mesh)
{
    if (VN_validMesh(mesh, /*verbose=*/0))
        return true;
    // Sides as pairs of from and to. Neighbours run along their common edge in opposite
    // directions, so a pair that turns up twice means two polygons on the same side of the edge.
    std::set<std::pair<int, int>> sides;
    bool collides = false;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0, first = 0; k < polygon.nbNodes; ++k) {
            const int vertex = polygon.nodes[k].vertex;
            if (vertex < -1 || vertex >= mesh->nbVertices)
                return false;
            // A ring ends with the polygon or before a separator, and its last side leads back to
            // first. For 0 1 2 3 -1 4 5 6, node 3 leads to node 0, then first becomes 5, and node
            // 7 leads to node 5.
            const bool isLast = k + 1 == polygon.nbNodes || polygon.nodes[k + 1].vertex < 0;
            if (vertex >= 0)
                collides |= !sides.insert({vertex, polygon.nodes[isLast ? first : k + 1].vertex}).second;
            else
                first = k + 1;
        }
    }
    return collides;
}

// A damaged file is refused, or gives valid meshes.
TEST_F(ForeignModels, SurviveDamage)
{
    const struct {
        VN_ModelFile kind;
        const char *name;
        std::string content;
    } files[] = {{VN_MODEL_FILE_WAVEFRONT, "thing.obj",
                  corners +
                      "vt 0 1\nvn 0 0 1\ng a b\ns 1\nf 1/1/1 2//1 3//1 4//1\ng b\ns 2\nf 2 5 6 3\nl 1 2 3\n"
                      "cdc 1 2 3 4 5\np 1 2\n"},
                 {VN_MODEL_FILE_VERTIGO, "thing.pol",
                  "vertices (0 0 0) (4 0 0) (4 4 0) (0 4 0) (1 1 0) (1 2 0) (2 2 0)\nface 1 2 3 4 hole 5 6 "
                  "7\nface 1 2 3"},
                 {VN_MODEL_FILE_MOVIE, "thing.mov",
                  "2 6 3 11\n1 1 2 3\n0 0 0 1 0 0 1 1 0\n0 1 0 2 0 0 2 1 0\n1 2 3 -4\n1 2 -3\n2 5 6 -3\n"}};
    // The fixed seed gives the same changes in each run, so a failure can be repeated.
    std::minstd_rand random(5);
    for (const auto &[kind, name, content] : files)
        for (int round = 0; round < 400; ++round) {
            std::string text = content;
            // One to four characters are replaced, in a fresh copy for each round. The new ones
            // are 23 digits, signs and letters that the formats use themselves, so that damaged
            // texts get further than the first check more often.
            for (int change = random() % 4 + 1; change > 0; --change)
                text[random() % text.size()] = "0123456789 -/\n\\fglpvs()"[random() % 23];
            vn_foreignModelDispose(&model);
            model = vn_foreignModelRead(write(name, text).c_str(), kind);
            for (__VN_Model *one = model; one; one = VN_modelNextSon(model, one))
                if (one->type == VN_MODELTYPE_MESH) {
                    EXPECT_TRUE(isSound(mesh(one))) << text;
                }
        }
}
