// What a frame of 1920 x 1080 costs, whole and step by step: a hilly ground of many triangles with a ball above it. The
// first argument is the number of triangles in thousands. The second is 0 without rays, 1 with traced shadows, 2 with
// reflections too. For one core, run it under `taskset -c 0`.

#include <benchmark/benchmark.h>

#include <inttypes.h>
#include <malloc.h>
#include <math.h>
#include <stdlib.h>
#include <string.h>
#include <sys/resource.h>

#include <chrono>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/matter_start.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/render/frame.h"
#include "core/render/hiddenline.h"
#include "core/render/ray.h"
#include "core/render/ray/box_tree.h"
#include "core/render/ray/light_rays.h"
#include "core/render/ray/space_tree.h"
#include "core/render/render_scene.h"
#include "core/render/sampling/sampling.h"
#include "core/render/sequence.h"
#include "core/system/alloc.h"
#include "core/system/chunk.h"
#include "core/system/process.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "core/system/vector_operators.h"
#include "editor/render/hidden_lines.h"

namespace
{

// The second argument of most benchmarks. REFLECTIONS includes traced shadows, because only NONE
// switches them off. The function Rays further down hides this type's name, so from there on the
// plain name means the function.
enum Rays { NONE, SHADOWS, REFLECTIONS };

// Builds the scene in the program's global state: the current dictionary and list, the camera, the
// picture folder and the default render settings. Renders take it from there, so the scene made
// last is the one that is rendered. Globals point to the camera and the folder name inside this
// object, which therefore must not be copied or moved.
class HillyScene
{
  public:
    // isFromFile: models are loaded from files and consist of triangles, else they are made here of quadrilaterals. The
    // ground is a square of side x side models, or a skin if isSkin
    HillyScene(int64_t triangles, int rays, bool isFromFile = false, int side = 1, bool isSkin = false)
        : rays(rays), isFromFile(isFromFile), isSkin(isSkin)
    {
        VN_standaloneRenderer = 1;
        VN_matterInit();
        VN_animationInfoInit();
        // mkdtemp replaces the six X at the end in place, so it needs the string's own buffer.
        folder = (std::filesystem::temp_directory_path() / "lumacast_benchXXXXXX").string();
        if (!mkdtemp(folder.data()))
            abort();
        // Points into the string, which must keep its buffer as long as pictures are written.
        VN_picturePath = folder.data();

        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        list = &VN_grafLists[VN_procData->grafIndex];
        dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        // The relations are global and shared by all scenes, so only the first one loads them.
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);

        VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
        camera.position = {0, 14, 22};
        VN_procData->camera = &camera;
        // Two triangles for each cell: a million triangles give 707 x 707 cells. With several
        // tiles the division rounds down: side 70 gives 4900 tiles of 10 x 10 cells, thus 980,000
        // triangles.
        const int size = int(sqrt(double(triangles) / 2));
        for (int tile = 0; tile < side * side; ++tile)
            addSheet("ground", size / side, size / side, {0.7f, 0.6f, 0.5f, 0}, [=](float u, float v) {
                // The tiles together cover -15 to 15 in X and Z. The height depends on the
                // position alone, so neighbouring tiles meet without a step at their common
                // border.
                const float x = 30 * ((float(tile % side) + u) / float(side) - 0.5f);
                const float z = 30 * (0.5f - (float(tile / side) + v) / float(side));
                return VN_Vector{x, 1.2f * sinf(x * 1.7f) * cosf(z * 1.3f) + 0.2f * sinf(9 * x) * sinf(8 * z),
                                 z};
            });
        // Must come after the ground, since the first sheet is the one that can become a skin. The
        // ball has radius 2 round (0, 3, 0) and adds 40,000 triangles whatever the argument.
        addSheet("ball", 200, 100, {0.9f, 0.2f, 0.1f, 0}, [](float u, float v) {
            const float round = 2 * float(M_PI) * u, down = float(M_PI) * (1 - v);
            return VN_Vector{2 * sinf(down) * cosf(round), 3 + 2 * cosf(down), -2 * sinf(down) * sinf(round)};
        });
        light *lamp = VN_newLight(VN_LIGHT_POINT);
        lamp->position = {12, 12, 6};
        lamp->shadowType = rays == NONE ? VN_SHADOW_NONE : VN_SHADOW_TRACED;

        VN_RenControl &control = VN_defaultControl;
        control.xres = 1920;
        control.yres = 1080;
        control.resautoy = 0;
        // First and last frame are the same, so a sequence renders a single frame.
        control.rstrtfrm = control.rendfrm = 1;
        VN_strSet(&control.rleprefx, "frame");
    }

    ~HillyScene()
    {
        // The nodes and the dictionary go first, while the models that they refer to still exist.
        // A skeleton goes as a whole with its root, which takes the ground's place among the
        // models.
        VN_graflistClear(list);
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        for (__VN_Model *model : models)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
        // Also removes the pictures that were rendered into the folder.
        std::filesystem::remove_all(folder);
    }

    // Adds hills, each a patch or a NURBS surface of 12 x 9 points. All have the same shape
    void addSurfaces(VN_ModelType type, int count)
    {
        // The smallest square grid that holds them all: 10,000 surfaces make 100 x 100.
        const int side = int(ceilf(sqrtf(float(count))));
        for (int i = 0; i < count; ++i) {
            VN_Patch *patch = VN_patchAllocate();
            patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
            patch->uNbPoints = 12;
            patch->vNbPoints = 9;
            patch->uStep = patch->vStep = 4;
            // Each surface gets arrays of its own, although the shapes are equal, so that the
            // memory of one surface can be measured.
            patch->points = static_cast<VN_Hvector *>(VN_calloc(12 * 9, sizeof(VN_Hvector)));
            patch->pointFlags = static_cast<uint16_t *>(VN_calloc(12 * 9, sizeof(uint16_t)));
            for (int k = 0; k < 12 * 9; ++k) {
                // The second direction runs fastest: point 10 is at x = 1/11, z = 1/8. The hill
                // spans 0 to 1 both ways.
                const float x = float(k / 9) / 11, z = float(k % 9) / 8;
                patch->points[k] = {x, 0.3f * sinf(6 * x) * cosf(5 * z), z, 1};
            }
            VN_patchUpdateMatrix(patch);
            VN_patchUpdateSurface(patch);

            __VN_Model *model = VN_modelAllocate("hill");
            if (type == VN_MODELTYPE_PATCH) {
                VN_modelAddDefinition(model, type, patch);
            } else {
                // The conversion makes a new surface for the model, so the patch is no longer
                // needed. In the other branch the model takes the patch itself, which must then
                // not be disposed of.
                VN_modelAddDefinition(model, type, VN_patchConvertToNurbsSrf(patch));
                VN_patchDispose(&patch);
            }
            add(model);
            const VN_Vector position = {30 * (float(i % side) / float(side) - 0.5f), 2,
                                        30 * (float(i / side) / float(side) - 0.5f)};
            // Stretches the hill to the size of its grid cell: 0.3 for 10,000 surfaces, which then
            // cover the ground from -15 to 15 at height 2.
            const VN_Vector size = {30 / float(side), 1, 30 / float(side)};
            VN_modelSetScaling(model, &size, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
            VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        }
    }

    // Bends the skeleton under a ground that is a skin
    void bend(float angle)
    {
        // The order counts: first the angles, then the placement of the whole skeleton from its
        // root, the first model, and last the skin that follows the bones. Without a skin there
        // are no joints, and this must not be called.
        for (__VN_Model *joint : joints)
            joint->vrot.z = angle;
        VN_modelUpdateSonState(nullptr, models.front(), VN_WITH_SUBTREE);
        VN_envelopCompUpdate(skin);
    }

    // The next render sees the change, because the program's current camera is this one. A frame
    // that is already prepared has its own copy.
    void lookFrom(VN_Vector position) { camera.position = position; }

    // Moves models 0, step, 2 x step and so on. The height is absolute, so repeated calls don't
    // add up. The place of a tile is in its vertices, hence X and Z can be 0. The step must not be
    // 0, or the loop wouldn't end.
    void lift(size_t step, float height)
    {
        for (size_t i = 0; i < models.size(); i += step) {
            const VN_Vector position = {0, height, 0};
            VN_modelSetTranslation(models[i], &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        }
    }
    std::chrono::duration<double> loading = {}; // time spent on loading models from files

    // Prepares a frame up to the first sample, without data of earlier renders
    void prepare()
    {
        // The filter accepts each node, so nothing in the list is left out.
        scene = std::make_unique<vn_RenderScene>([](const __VN_GrafNode *) { return 1; });
        VN_ren = VN_defaultControl;
        VN_ren.renmode = VN_RENDERS_SEQUENCE;
        // Emptied before it is filled, so that nothing of an earlier frame remains. Camera, lights
        // and models have to be in place before VN_initialize and VN_update work on them.
        VN_database = {};
        VN_database.camera = camera;
        VN_database.lights = scene->lights;
        VN_database.root = scene->models;
        VN_initialize(dict);
        VN_update(0);
    }

    // The counterpart of prepare(), to be called before the next one. VN_renExit still needs the
    // models of the render scene, so that is released last.
    void finish()
    {
        VN_renExit(scene->models, /*freeCoords=*/1);
        VN_chunkFreeAll(VN_renChunk);
        scene.reset();
    }

  private:
    // Makes the ground a skin, and returns the root of the skeleton that bends it
    __VN_Model *bound(__VN_Model *ground)
    {
        skin = ground;
        __VN_Model *limb = addBone(/*father=*/nullptr, VN_MODELTYPE_NULL, VN_ALGO_CHAIN, -15), *last = limb;
        // The first joint sits on the limb at -15 and the others follow at a distance of 1, so the
        // last is at 14 and the effector at 15: the skeleton runs under the whole ground.
        for (int i = 0; i < 30; ++i)
            joints.push_back(last = addBone(last, VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, i ? 1 : 0));
        addBone(last, VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR, 1);
        VN_modelCreateParentship(joints[0], skin);
        // The ground is now a son of the first joint at -15, and this moves it back to where it
        // was.
        skin->trans.x = 15;
        skin->envRole = VN_ENV_LOCAL;
        // Until this call the bones have only offsets from their fathers. They must be in place
        // before the skin is assigned to them.
        VN_modelUpdateSonState(nullptr, limb, VN_WITH_SUBTREE);
        VN_envelopSkelAssign(skin, limb, 1000, VN_ASSMTHD_WEIGHTED);
        return limb;
    }

    static __VN_Model *addBone(__VN_Model *father, VN_ModelType type, VN_AlgoType role, float x)
    {
        __VN_Model *bone = VN_modelAllocate("bone");
        bone->type = type;
        bone->role = role;
        bone->trans.x = x;
        if (father)
            VN_modelCreateParentship(father, bone);
        return bone;
    }

    // Puts the model both into the scene and among those that the destructor disposes of. For a
    // hierarchy this must be its root.
    void add(__VN_Model *model)
    {
        models.push_back(model);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }

    // Makes a mesh of columns x rows cells. place turns u and v, both from 0 to 1, into the
    // position of a vertex, and is called once for each vertex, row by row.
    template <class Place>
    void addSheet(const char *name, int columns, int rows, VN_RGBA colour, Place place)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->nbVertices = (columns + 1) * (rows + 1);
        mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
        for (int i = 0; i < mesh->nbVertices; ++i)
            mesh->vertices[i].position =
                place(float(i % (columns + 1)) / float(columns), float(i / (columns + 1)) / float(rows));
        mesh->nbPolygons = columns * rows * (isFromFile ? 2 : 1);
        mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
        VN_Polygon *polygon = mesh->polygons;
        for (int i = 0; i < columns * rows; ++i) {
            // The corners in their order round the cell. With 200 columns a row has 201 vertices,
            // so cell 201 has a = 202, b = 203, c = 404 and d = 403. Split into triangles, the
            // cell is cut from a to c.
            const int a = i / columns * (columns + 1) + i % columns, b = a + 1, c = a + columns + 2,
                      d = a + columns + 1;
            if (isFromFile) {
                VN_polygonInitialize(polygon++, 3, a, b, c);
                VN_polygonInitialize(polygon++, 3, a, c, d);
            } else {
                VN_polygonInitialize(polygon++, 4, a, b, c, d);
            }
        }
        VN_meshUpdate(mesh);

        __VN_Model *model = VN_modelAllocate(name);
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        if (isFromFile) {
            const std::string path = folder + "/" + name;
            // Tiles of the same name overwrite each other's file, which does no harm here as each
            // is read back at once.
            VN_omodelBinaryWrite(path.c_str(), model, /*markSaved=*/0);
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
            // Returns the memory of the model that was just written to the system, so that it
            // doesn't count in the memory measurements or serve the loading.
            malloc_trim(0);
            // Only the reading is timed, not the making and writing before it.
            const auto start = std::chrono::steady_clock::now();
            model = VN_omodelBinaryRead(path.c_str(), /*model=*/nullptr, /*mode=*/0);
            loading += std::chrono::steady_clock::now() - start;
        }
        // For a skin, the skeleton's root is listed in place of the ground, but the material below
        // still goes to the ground itself.
        add(isSkin && models.empty() ? bound(model) : model);
        __VN_Material *material = VN_materialAllocate();
        strcpy(material->name, name);
        material->diffuse = colour;
        material->reflect = rays == REFLECTIONS ? 0.3f : 0;
        VN_graflistAddData(list, material, VN_GRAF_MATERIAL,
                           VN_ADD_UNSELECTED); // a render prepares only materials that have a node
        VN_materialAssociate(model, material);
    }

    int rays;
    bool isFromFile, isSkin;
    VN_ElemDict *dict;
    VN_GrafList *list;
    VN_Camera camera = {};
    std::string folder;
    // The models are roots that this object owns. The joints belong to the skeleton among them.
    std::vector<__VN_Model *> models, joints;
    // Null unless the ground is a skin.
    __VN_Model *skin = nullptr;
    // Exists only between prepare() and finish().
    std::unique_ptr<vn_RenderScene> scene;
};

// The scene for these arguments. Only one is kept, since large scenes take gigabytes.
HillyScene &setUpScene(const benchmark::State &state)
{
    static std::unique_ptr<HillyScene> scene;
    static int64_t triangles = 0, rays = 0;
    if (!scene || triangles != state.range(0) || rays != state.range(1)) {
        // Released before the new scene is made. An assignment alone would build the new one
        // first, and both would be in memory.
        scene.reset();
        triangles = state.range(0);
        rays = state.range(1);
        scene = std::make_unique<HillyScene>(1000 * triangles, int(rays));
    }
    return *scene;
}

void Frame(benchmark::State &state)
{
    setUpScene(state);
    for (auto _ : state)
        VN_sequenceRender();
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux reports kilobytes. This is the peak of the process since its start, so earlier
    // benchmarks in the same run count too.
    state.counters["MB at most"] = double(usage.ru_maxrss) / 1024;
}

// Successive frames in which only the camera moves
void Flight(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    int frame = 0;
    const auto renderNext = [&] {
        // The flight goes from (0, 14, 22) to (4.5, 6.5, 22) in 16 frames and then starts again.
        scene.lookFrom({0.3f * float(frame % 16), 14 - 0.5f * float(frame % 16), 22});
        ++frame;
        VN_sequenceRender();
    };
    // The first frame is left out of the measurement, which is about frames that follow another
    // one.
    renderNext();
    for (auto _ : state)
        renderNext();
    // Completes the flight if there were few iterations, so that the peak memory covers all 16
    // places.
    while (frame < 16)
        renderNext();
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["MB at most"] = double(usage.ru_maxrss) / 1024;
}

// The ground consists of many models. With the third argument, every tenth of them moves from frame to frame
void ManyModels(benchmark::State &state)
{
    HillyScene scene(1000 * state.range(0), SHADOWS, /*isFromFile=*/false, int(state.range(1)));
    int frame = 0;
    const auto renderNext = [&] {
        // The heights go from 0.01 to 0.15 and back to 0, so each frame differs from the one
        // before. With side 10 or 70 the ball's index is a multiple of 10, and it moves too.
        if (state.range(2))
            scene.lift(10, 0.01f * float(++frame % 16));
        VN_sequenceRender();
    };
    for (int i = 0; i < 3; ++i) // only after some frames does the renderer know which models stand still
        renderNext();
    for (auto _ : state)
        renderNext();
}

// Many models that stand still, with or without motion blur, for which the renderer has to find out that nothing moves
void ManyStillModels(benchmark::State &state)
{
    HillyScene scene(100, SHADOWS, /*isFromFile=*/false, int(state.range(0)));
    VN_defaultControl.motnblur = int16_t(state.range(1));
    for (int i = 0; i < 3; ++i)
        VN_sequenceRender();
    for (auto _ : state)
        VN_sequenceRender();
    // The settings are global, and a new scene doesn't reset this one, so later benchmarks would
    // be blurred.
    VN_defaultControl.motnblur = 0;
}

// A skeleton bends the ground
void BendingSkin(benchmark::State &state)
{
    HillyScene scene(1000 * state.range(0), SHADOWS, /*isFromFile=*/false, /*side=*/1, /*isSkin=*/true);
    int frame = 0;
    VN_sequenceRender();
    for (auto _ : state) {
        // Each joint turns by up to 0.015, and 30 joints in a row add up to 0.45 at the end of the
        // skeleton. The angle changes from frame to frame, so the skin must be computed anew.
        scene.bend(0.001f * float(++frame % 16));
        VN_sequenceRender();
    }
}

// What the user waits for: loading the models, and rendering a frame
void FirstPicture(benchmark::State &state)
{
    double loading = 0;
    for (auto _ : state) {
        // A new scene for each iteration, since its models must be loaded again. Making the meshes
        // and writing the files is not part of the reported time.
        HillyScene scene(1000 * state.range(0), int(state.range(1)), /*isFromFile=*/true);
        const auto start = std::chrono::steady_clock::now();
        VN_sequenceRender();
        const std::chrono::duration<double> rendering = std::chrono::steady_clock::now() - start;
        // The benchmark takes this sum as its time, because it is registered with UseManualTime.
        state.SetIterationTime((scene.loading + rendering).count());
        loading += scene.loading.count();
    }
    state.counters["ms loading"] = 1000 * loading / double(state.iterations());
}

// Reads a number from the process status that Linux provides. The field needs its colon: for
// "VmRSS:" a line "VmRSS: 5120 kB" gives 5120. The result is 0 if the file can't be opened or has
// no such field.
int64_t kilobytesOf(const char *field)
{
    int64_t kilobytes = 0;
    if (FILE *status = fopen("/proc/self/status", "r")) {
        for (char line[256]; fgets(line, sizeof line, status);)
            if (strncmp(line, field, strlen(field)) == 0)
                sscanf(line + strlen(field), "%" SCNd64, &kilobytes);
        fclose(status);
    }
    return kilobytes;
}

// Lets a later look at VmHWM show the peak since this call instead of since the start of the
// process. If the file can't be opened, the old peak remains.
void measurePeakFromHere()
{
    if (FILE *peak = fopen("/proc/self/clear_refs", "w")) {
        fputs("5", peak); // sets VmHWM to the present size
        fclose(peak);
    }
}

// The memory of each patch or NURBS surface: in the scene, and at most during a render. With the last argument the
// camera is near, and sees a fifth of the surfaces
void SurfaceMemory(benchmark::State &state)
{
    // The ground is a single quadrilateral, so that next to the surfaces it hardly counts.
    HillyScene scene(2, int(state.range(2)));
    if (state.range(3))
        scene.lookFrom({0, 3, 5});
    // What the renderer allocates once and keeps is in place before the first measurement and
    // isn't charged to the surfaces.
    VN_sequenceRender();
    // Freed memory goes back to the system. Otherwise the surfaces could fill it without any
    // growth being seen.
    malloc_trim(0);
    const int64_t before = kilobytesOf("VmRSS:");
    scene.addSurfaces(VN_ModelType(state.range(0)), int(state.range(1)));
    const int64_t loaded = kilobytesOf("VmRSS:");
    measurePeakFromHere();
    for (auto _ : state)
        VN_sequenceRender();
    const auto count = double(state.range(1));
    state.counters["KB in the scene"] = double(loaded - before) / count;
    // Measured from the same start as the other counter, so it includes the memory that the
    // surface takes in the scene. A peak 50,000 KB above the start means 5 KB for each of 10,000
    // surfaces.
    state.counters["KB rendered"] = double(kilobytesOf("VmHWM:") - before) / count;
}

// The peak memory of the process for each triangle of a loaded model, over the given number of frames. The memory of
// the model counts, too
void Memory(benchmark::State &state)
{
    HillyScene scene(1000 * state.range(0), int(state.range(1)), /*isFromFile=*/true);
    // Comes after the loading, so the peak starts at the present size, with the model in it, and
    // ignores what making and writing the files took.
    measurePeakFromHere();
    for (auto _ : state)
        for (int frame = 0; frame < state.range(2); ++frame) {
            scene.lookFrom({0.3f * float(frame), 14 - 0.5f * float(frame), 22});
            VN_sequenceRender();
        }

    state.counters["bytes a triangle"] = double(kilobytesOf("VmHWM:")) * 1024 / double(1000 * state.range(0));
}

void Prepare(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    for (auto _ : state) {
        scene.prepare();
        // Cleaning up isn't measured, but it has to happen before the next prepare().
        state.PauseTiming();
        scene.finish();
        state.ResumeTiming();
    }
}

void BinForRays(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    // Prepared once: each iteration bins the same triangles of the same frame again.
    scene.prepare();
    for (auto _ : state)
        vn_binTracedTriangles();
    scene.finish();
}

void Sample(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    scene.prepare();
    // The function given here drops the finished samples, so neither storing nor writing a picture
    // is measured.
    for (auto _ : state)
        vn_samplePicture(/*adaptive=*/true, [](VN_RGBAZO *, int) {});
    scene.finish();
}

// The scene drawn as lines. There are one and a half edges for each triangle
void HiddenLines(benchmark::State &state)
{
    setUpScene(state);
    // Lies in the scene's folder and disappears with it.
    const std::string file = std::string(VN_picturePath) + "/lines";
    for (auto _ : state)
        VN_hiddenRefresh(file.c_str(), /*display=*/0, /*wait=*/0, /*allEdges=*/1);
}

// Single rays, on one core
void Rays(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    scene.prepare();
    unsigned at = 1;
    for (auto _ : state) {
        const auto randomShare = [&] {
            // The shift leaves 24 bits, which a float holds exactly, so the share lies from -0.5
            // up to but not including 0.5. The start value is fixed and the values in braces are
            // computed from left to right, so each run sends the same rays.
            return float((at = at * 1664525 + 1013904223) >> 8) / float(1 << 24) - 0.5f;
        };
        VN_Ray ray = {};
        ray.origin = {10 * randomShare(), 4 + randomShare(), -25 + 10 * randomShare()};
        // Y is never 0, so the direction always has a length by which it can be divided.
        ray.direction = {randomShare(), -0.4f, randomShare()};
        ray.direction *= 1 / length(ray.direction);
        benchmark::DoNotOptimize(vn_trace(&ray, nullptr));
    }
    state.SetItemsProcessed(state.iterations());
    scene.finish();
}

// Bundles of rays through neighbouring pixels, as the sampler sends them; on one core
void BundledRays(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    scene.prepare();
    const VN_FrameState &frame = VN_database;
    int pixel = 0;
    for (auto _ : state) {
        VN_Ray rays[vn_mostBundled] = {};
        // These rays start at the camera and not on a surface, so the entries stay null.
        const tn *from[vn_mostBundled] = {};
        int hits[vn_mostBundled];
        for (VN_Ray &ray : rays) {
            // Goes on from bundle to bundle, so that the rays of a bundle go through pixels side
            // by side.
            pixel = pixel < 1920 * 1080 ? pixel + 1 : 0;
            // The origin stays 0, where the camera is in the prepared frame. The grid gives the
            // direction: pixel 1921 is column 1 of row 1.
            ray.direction = {frame.gridOrigin.x + float(pixel % 1920) * frame.gridStep[0],
                             frame.gridOrigin.y + float(pixel / 1920) * frame.gridStep[1],
                             frame.gridOrigin.z};
            ray.direction *= 1 / length(ray.direction);
            ray.t = 100000;
        }
        vn_boxTreeTraceBundle(frame.boxes, rays, from, vn_mostBundled, vn_rayMargin, hits);
        benchmark::DoNotOptimize(hits);
    }
    state.SetItemsProcessed(state.iterations() * vn_mostBundled);
    scene.finish();
}

// Bundles of shadow rays from neighbouring points of the ground to the light; on one core
void ShadowRays(benchmark::State &state)
{
    HillyScene &scene = setUpScene(state);
    scene.prepare();
    const VN_FrameState &frame = VN_database;
    std::vector<vn_LightRays> bundles(1);
    // 18 rows from 100 to 950, at most 34,560 rays. They are traced before the clock starts.
    for (int row = 100; row < 1000; row += 50)
        for (int column = 0; column < 1920; ++column) {
            VN_Ray ray = {};
            ray.direction = {frame.gridOrigin.x + float(column) * frame.gridStep[0],
                             frame.gridOrigin.y + float(row) * frame.gridStep[1], frame.gridOrigin.z};
            // A ray that meets nothing has no point from which to look at the light.
            if (!vn_trace(&ray, nullptr))
                continue;
            // The ray started at 0, so distance times direction is the point that it hit. From
            // there a new ray goes to the light. Its length must be taken before the direction is
            // scaled to 1.
            ray.origin = ray.t * ray.direction;
            ray.direction = frame.lights->renPosition - ray.origin;
            ray.t = length(ray.direction);
            ray.direction *= 1 / ray.t;
            // A new bundle begins only when the last is full, so neighbouring points stay
            // together. The vector starts with one empty bundle, so there is always a last one.
            if (bundles.back().count == vn_mostBundled)
                bundles.emplace_back();
            bundles.back().add(ray.origin, ray.direction, ray.t, ray.triangle);
        }
    size_t at = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(vn_boxTreeObstacles(frame.boxes, bundles[at], vn_rayMargin));
        // With 5 bundles the index runs 0, 1, 2, 3 and back to 0. Leaving out the last one keeps
        // the item count right, which assumes full bundles.
        at = at + 2 < bundles.size() ? at + 1 : 0; // the last bundle isn't full
    }
    state.SetItemsProcessed(state.iterations() * vn_mostBundled);
    scene.finish();
}

// The common set of 9 runs: three sizes in thousands of triangles, each with the three kinds of
// rays.
void steps(benchmark::internal::Benchmark *bench)
{
    bench->ArgsProduct({{100, 1000, 4000}, {NONE, SHADOWS, REFLECTIONS}})
        ->Unit(benchmark::kMillisecond)
        ->UseRealTime();
}

} // namespace

BENCHMARK(Frame)->Apply(steps);
BENCHMARK(FirstPicture)
    ->ArgsProduct({{100, 1000, 4000}, {NONE, SHADOWS}})
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime();
// The CPU time then covers all threads of the process and not just the one that runs the loop,
// next to the real time.
BENCHMARK(Flight)->Apply(steps)->MeasureProcessCPUTime();
BENCHMARK(ManyModels)
    ->ArgNames({"thousand triangles", "side", "moving"})
    ->ArgsProduct({{1000}, {10, 70}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();
BENCHMARK(ManyStillModels)
    ->ArgNames({"side", "motion blur"})
    ->ArgsProduct({{45, 100}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();
BENCHMARK(BendingSkin)->Arg(1000)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
BENCHMARK(Prepare)->Apply(steps);
BENCHMARK(Sample)->Apply(steps);
// One iteration, because the third argument says how many frames the peak covers. More iterations
// would render more than that.
BENCHMARK(Memory)
    ->ArgsProduct({{100, 4000}, {NONE, SHADOWS}, {1, 16}})
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
// A fixed number of iterations spares the trial runs by which the library would look for one, each
// of which would build all surfaces anew.
BENCHMARK(SurfaceMemory)
    ->ArgNames({"type", "count", "rays", "nearby"})
    ->ArgsProduct({{VN_MODELTYPE_PATCH, VN_MODELTYPE_NURBS_SURFACE}, {10000}, {NONE, SHADOWS}, {0, 1}})
    ->Iterations(2)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(BinForRays)
    ->Args({100, SHADOWS})
    ->Args({1000, SHADOWS})
    ->Args({4000, SHADOWS})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();
BENCHMARK(HiddenLines)->Args({666, NONE})->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Rays)->Args({100, SHADOWS})->Args({1000, SHADOWS})->Args({4000, SHADOWS});
BENCHMARK(ShadowRays)->Args({100, SHADOWS})->Args({1000, SHADOWS})->Args({4000, SHADOWS});
BENCHMARK(BundledRays)->Args({100, SHADOWS})->Args({1000, SHADOWS})->Args({4000, SHADOWS});
