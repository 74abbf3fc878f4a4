// Scenes with objects that follow paths are saved and loaded.

#include <map>
#include <tuple>

#include "core/anim/path.h"
#include "core/anim/updlist.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/relation.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/system/vector_operators.h"
#include "editor/motion/paths.h"
#include "tests/database/saved_scene.h"

namespace
{
class PathFiles : public SavedScene
{
  protected:
    // Returns null if the dictionary has no model of this name. Pointers from before clearScene()
    // are stale after a load, so models are found by name each time.
    __VN_Model *named(const char *name)
    {
        const int index =
            VN_elemdictFindElemByNameOnly(dict, chapter(VN_CHAP_MODELS), nullptr, name, -1, /*loadedOnly=*/0);
        return index < 0 ? nullptr : vn_modelOf(elem(VN_CHAP_MODELS, index));
    }

    // Returns all files of a database with their content.
    std::map<std::string, std::string> contents(const char *database) const
    {
        std::map<std::string, std::string> files;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / database))
            if (entry.is_regular_file()) {
                // Names relative to the database folder make the maps of two databases comparable
                // with ==.
                const std::string name = std::filesystem::relative(entry.path(), folder / database);
                files[name] = read((std::string(database) + "/" + name).c_str());
            }
        return files;
    }

    // Samples frames 1, 8, 15, 22 and 29. Each frame adds the named models in the given order and
    // then the camera, so three names give 5 * 4 = 20 positions. The scene is left at frame 29.
    std::vector<VN_Vector> positionsOf(const std::vector<const char *> &names)
    {
        std::vector<VN_Vector> positions;
        for (int frame = 1; frame <= 30; frame += 7) {
            VN_sceneUpdateItems(VN_frameToSec(frame), 1, nullptr, /*copyBack=*/0);
            for (const char *name : names)
                positions.push_back(named(name)->gtrs);
            positions.push_back(VN_procData->camera->position);
        }
        return positions;
    }
};
} // namespace

TEST_F(PathFiles, KeepWhatFollowsAndItsKeys)
{
    VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
    VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    __VN_Model *ball = show("ball"), *bead = show("bead"), *kite = show("kite");

    __VN_Model *track = VN_pathNew(VN_SPLINETYPE_CARDINAL);
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    for (int i = 0; i < 5; ++i) {
        // The points are (0,0), (1,1), (4,2), (9,3) and (16,4), so their distances grow along the
        // path.
        const VN_Vector point = {float(i * i), float(i), 0};
        // The position in the spline counts from 1, that in the NURBS curve below from 0.
        VN_splineAddPoint(static_cast<VN_Spline *>(track->definition), i + 1, &point);
        VN_nurbsCrvAddPoint(curve, i, 0, i, i * i, i % 2, 1);
    }
    __VN_Model *spiral = show("spiral");
    VN_modelAddDefinition(spiral, VN_MODELTYPE_NURBS_CURVE, curve);
    // Each path gets two followers: the ball and the camera share the spline, the bead and the
    // kite share the NURBS curve. Thus the save meets both kinds of path, and both a model and a
    // camera on one of them.
    for (const auto &[item, type, path] : {std::tuple{static_cast<void *>(ball), VN_GRAF_MODEL, track},
                                           {static_cast<void *>(bead), VN_GRAF_MODEL, spiral},
                                           {static_cast<void *>(kite), VN_GRAF_MODEL, spiral},
                                           {static_cast<void *>(VN_procData->camera), VN_GRAF_CAMERA, track}})
        ASSERT_TRUE(vn_itemFollowPath(item, type, path, 1, 30, true));
    vn_setModelAnimFcurveKeyType(ball, VN_KEY_PATH, /*atTime=*/0, 0);
    VN_graflistUnselectAll(list);
    // The conversion takes no argument, so the kite must be the only selected node when it runs.
    VN_findGlData(list, kite, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
    vn_motionPathToExplicit();
    ASSERT_NE(nullptr, vn_explPosFcvConvertToExplPath(kite));
    takeModels();

    // The elements carry a number after the name given to show(), hence "ball1" for "ball".
    const std::vector<const char *> names = {"ball1", "bead1", "kite1"};
    const std::vector<VN_Vector> positions = positionsOf(names);
    // Sampling has moved the scene to frame 29. It goes back to frame 1 here and again before the
    // second save, so that both saves start from the same state.
    VN_sceneUpdateItems(VN_frameToSec(1), 1, nullptr, /*copyBack=*/0);
    nameScene("fair");
    ASSERT_EQ(1, save(db));

    clearScene();
    ASSERT_EQ(1, load(db, "fair.1-0"));
    // Sampled with the same names and frames as before, so that equal indices mean the same item
    // at the same time.
    const std::vector<VN_Vector> loaded = positionsOf(names);
    for (size_t i = 0; i < positions.size(); ++i)
        EXPECT_LT(length(loaded[i] - positions[i]), 1e-3f) << i;

    // A second save must write identical files.
    VN_sceneUpdateItems(VN_frameToSec(1), 1, nullptr, /*copyBack=*/0);
    ASSERT_EQ(1, save(makeDatabase("second")));
    EXPECT_EQ(contents("db"), contents("second"));

    // Path keys must still move with their points.
    auto *spline = static_cast<VN_Spline *>(named("ball1")->path->definition);
    const VN_Vector before = {-5, 0, 0};
    // Position 1 puts the new point in front of (0,0,0), which was the start of the path until
    // now.
    VN_splineAddPoint(spline, 1, &before);
    const fcurve *keys = VN_findPathFcurveOwner(spline);
    ASSERT_NE(nullptr, keys);
    EXPECT_EQ(1, keys->keys[0].pathPoint);
    // The path now has an extra stretch of length 5 before its old start, so a key that stays with
    // its point needs a value well above 0.
    EXPECT_GT(keys->keys[0].value, 10);
}
