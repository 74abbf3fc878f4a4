// Creates one flock of particles: start and end points, the paths between them, and models with keys.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/key_types.h"
#include "core/anim/path.h"
#include "core/anim/savekey.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/geometry/spline.h"
#include "core/kinematics/particle/particle_data.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/long_work.h"
#include "core/system/matrix.h"
#include "core/system/status.h"

namespace
{

// Evaluates models at the frames of the flight, and restores the present frame at the end, even after a failure.
class Frames
{
  public:
    // Copies the pointers, so the destructor restores these three models even if the settings name
    // others by then.
    explicit Frames(const VN_ParticleStatus &setup)
        : models{setup.SourceModel, setup.DestModel, setup.ParticleModel}
    {
    }
    // Evaluating a model also sets VN_frameCurrent, so this loop brings back the frame number
    // together with the models.
    ~Frames()
    {
        for (__VN_Model *model : models)
            evaluate(model, formerFrame);
    }
    Frames(const Frames &) = delete;
    Frames &operator=(const Frames &) = delete;

    // Leaves VN_frameCurrent at `frame`. Code that sets keys at another frame must therefore
    // assign VN_frameCurrent after this call, not before it.
    static void evaluate(__VN_Model *model, int frame)
    {
        VN_frameCurrent = frame;
        VN_sceneUpdateTopolist(); // includes new models and curves
        VN_modelUpdate(model, VN_frameToSec(frame));
    }

  private:
    // Read when the object is constructed, so a Frames object has to exist before the first call
    // of evaluate, which overwrites VN_frameCurrent.
    const int formerFrame = VN_frameCurrent;
    __VN_Model *const models[3];
};

// Ties the settings to one repetition and derives frames, seeds and matrices from them. It refers
// to the caller's settings, which must outlive it. The path table is empty until findPaths has
// filled it, and its row count is then the number of particles.
struct Flight {
    VN_ParticleStatus &setup;
    int repetition;        // counts from 1
    vn_ParticleTable path; // a row for each particle, with a matrix for each key

    // Frames by which this repetition is late: with Offset 5, repetition 3 starts 10 frames after
    // the first. The int product can't overflow, since hasUsableFrames has checked it in 64 bits.
    int shift() const { return (repetition - 1) * setup.Offset; }

    // The frame of a key in the first repetition
    int frame(int key) const
    {
        // Shapes must be at least 2, or this divides by zero; vn_particleCreateAnimation checks
        // it. Example: Start 1, Stop 30 and 4 keys give a step of 9.667, and rounding puts the
        // keys on frames 1, 11, 20 and 30.
        const float step = float(setup.Stop - setup.Start) / float(setup.Shapes - 1);
        return setup.Start + int(double(float(key) * step) + 0.5);
    }

    // Unsigned arithmetic wraps around where signed numbers would overflow. With first 17 and
    // SeedOffset 5, repetition 3 gets seed 27.
    uint32_t seed(int first) const
    {
        return uint32_t(first) + uint32_t(repetition - 1) * uint32_t(setup.SeedOffset);
    }

    // The translation is in the last column here, whereas gmat of a model has it in the last row.
    // That is why matrices are transposed whenever they pass between the two.
    void matrix(int particle, int key, float out[4][4]) const
    {
        // A row holds 16 floats per key, so key 1 of particle 2 begins at 2 * width + 16. The row
        // offset is computed in 64 bits because large flocks could exceed an int.
        const float *from = path.data + int64_t(particle) * path.width + 16 * key;
        std::copy(from, from + 16, &out[0][0]);
    }

    // Tells whether drawJitter has anything to do. JitterShape is missing on purpose: it moves
    // single vertices and has no part in the matrix.
    bool hasJitter() const { return setup.JitterScale || setup.JitterRotate || setup.JitterTrans; }
};

} // namespace

// Tests the type before the cast, since `definition` points to something else in models of other
// kinds. Null means no model or no mesh, so the result also serves as a check.
static VN_Mesh *meshOf(const __VN_Model *model)
{
    return model && model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(model->definition) : nullptr;
}

// "flock" and 2 give "flock_2"; a null name counts as empty and gives "_2".
static std::string numbered(const char *name, int number)
{
    return std::string(name ? name : "") + "_" + std::to_string(number);
}

// --- start and end points

// Fills `points` in the world, at the frame that was evaluated last. count: number of points, if they aren't on
// vertices
static bool placeParticles(const __VN_Model *model, bool onVertices, int mode, uint32_t seed, int count,
                           VN_ParticleData *points)
{
    VN_Mesh *mesh = meshOf(model);
    if (onVertices) {
        // Here `count` is ignored: the mesh decides how many points there are.
        if (vn_particleMeshToPoint(mesh, points) != 1)
            return false;
    } else {
        vn_ParticleTable triangles;
        if (vn_particleMeshToTri(mesh, &triangles) != 1)
            return false;
        // vn_particleTriSample requires at least one triangle, so an empty table has to stop here.
        if (triangles.count < 1) {
            VN_displayStatusError("Particles start from and end on meshes with polygons.");
            return false;
        }

        // Allocation overwrites the data pointer without freeing it, and followDestination passes
        // the same table again for each key. Without this call the former points would leak.
        vn_particleDataFree(points);
        points->width = 3;
        points->count = count;
        if (vn_particleDataAllocate(points) != 1) {
            VN_displayStatusError(count < 1 ? "There are no particles."
                                            : "Not enough memory for so many particles.");
            return false;
        }
        vn_particleTriSample(&triangles, mode, seed, points);
    }

    float world[4][4];
    // The points are still in the mesh's own coordinates. The transform expects the translation in
    // the last column, hence the transposed matrix; input and output may be the same table,
    // because its size doesn't change.
    VN_matrixTranspose(model->latdep->gmat, world);
    return vn_particleDataSingleTransform(world, points, points) == 1;
}

// Uses the same seed at each call, so a particle finds its place on the destination again at
// another frame. With Sample 0 this needs triangles whose relative areas stay the same, since
// these areas decide which triangle is drawn.
static bool placeOnDestination(const Flight &flight, int count, VN_ParticleData *points)
{
    const VN_ParticleStatus &setup = flight.setup;
    return placeParticles(setup.DestModel, setup.DestVert, setup.Sample, flight.seed(setup.DestSeed), count,
                          points);
}

// Moves each sample by the distance that the destination has moved at its frame.
static bool followDestination(const Flight &flight, const vn_ParticleTable &ends, vn_ParticleTable &paths)
{
    const VN_ParticleStatus &setup = flight.setup;
    // Must agree with the frame at which findPaths evaluated the destination for `ends`: the first
    // flock's frames with BackTrackDest, otherwise those of this repetition.
    const int shift = setup.BackTrackDest ? 0 : flight.shift();
    vn_ParticleTable places;
    // Starts at 1, because key 0 is the start point on the source and doesn't depend on the
    // destination.
    for (int key = 1; key < setup.Shapes; ++key) {
        Frames::evaluate(setup.DestModel, flight.frame(key) + shift);
        // A destination whose number of vertices changes during the flight can't be matched with
        // `ends` point by point, so the whole flock fails.
        if (!placeOnDestination(flight, ends.count, &places) || places.count != ends.count)
            return false;
        // Example: if an end point was at x = 4 and is at x = 6 at this key, the sample moves by
        // 2. The shape of the flight remains, and its last sample shifts with the target.
        for (int i = 0; i < ends.count; ++i)
            for (int axis = 0; axis < 3; ++axis)
                paths.data[int64_t(i) * paths.width + 3 * key + axis] +=
                    places.data[3 * int64_t(i) + axis] - ends.data[3 * int64_t(i) + axis];
    }
    return true;
}

// Computes start points, end points, sampled paths and finally matrices. Each evaluation comes
// directly before the points are read, because placeParticles takes the model as it was evaluated
// last.
static bool findPaths(Flight &flight)
{
    VN_ParticleStatus &setup = flight.setup;
    const int start = setup.Start + flight.shift();
    vn_ParticleTable starts, ends, paths;

    Frames::evaluate(setup.SourceModel, start);
    if (!placeParticles(setup.SourceModel, setup.SourceVert, setup.Sample, flight.seed(setup.SourceSeed),
                        setup.Number, &starts))
        return false;

    Frames::evaluate(setup.DestModel, setup.TrackDest && setup.BackTrackDest ? setup.Start : start);
    // The number of end points comes from `starts` and not from Number, since with SourceVert the
    // vertices of the source determine it.
    if (!placeOnDestination(flight, starts.count, &ends) ||
        vn_particleComputePaths(&setup, &starts, &ends, &paths) != 1)
        return false;

    // Has to happen while the paths are still points: the matrices made from them next depend on
    // the direction of the path as well as on the position.
    if (setup.TrackDest && !followDestination(flight, ends, paths))
        return false;
    return vn_particlePath2Xfm(&paths, &flight.path, setup.Fixed ? &setup.Up : nullptr) == 1;
}

// --- keys

static void drawJitter(const VN_ParticleStatus &setup, float out[4][4])
{
    // Besides building the matrix, the order of these three steps fixes which random numbers each
    // kind of jitter draws. Changing it would give existing seeds another look.
    float jitter[4][4];
    VN_matrixCopy(VN_identite, out);
    if (setup.JitterScale) {
        vn_particleJitterScaleMatrix(setup.JitterScaleAmp, jitter);
        VN_matrixMultiply(out, jitter, out);
    }
    if (setup.JitterRotate) {
        vn_particleJitterRotateMatrix(setup.JitterRotateAmp, jitter);
        VN_matrixMultiply(out, jitter, out);
    }
    if (setup.JitterTrans) {
        vn_particleJitterTranslateMatrix(setup.JitterTransAmp, jitter);
        VN_matrixMultiply(out, jitter, out);
    }
}

// Makes the curve linear from its first key on.
static void makeLinear(fcurve *curve)
{
    // The search for the curve may find nothing, which simply leaves nothing to change.
    if (!curve)
        return;
    // The first key exists already when this is called and has an interpolation of its own, so
    // setting the curve alone wouldn't reach it.
    curve->interp = VN_INTERP_LINEAR;
    if (curve->nbKeys > 0)
        curve->keys[0].interp = VN_INTERP_LINEAR;
}

// Takes no frame: callers set VN_frameCurrent to the frame of the key and write the new geometry
// before they call this.
static void keyShape(__VN_Model *model, bool isFirst)
{
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    VN_shapeAddKey(model, VN_REPLACE_KEY, VN_KEY_FROM_SHAPE);
    if (isFirst)
        makeLinear(
            VN_edFindFcv(VN_edGetElemFromShape(model, nullptr), VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION));
    model->shapeInterp = VN_SHAPES_CARDINAL;
}

// Sets a key with the parameters of another material, but not its name, shaders and user data.
static void keyMaterial(__VN_Model *particle, int index, __VN_Material *from)
{
    __VN_Material *target = particle->mtrl[index];
    // Copies the whole struct, pointers included, so that fields overwritten by the transfer can
    // be put back afterwards.
    const __VN_Material former = *target;
    VN_materialTransfer(from, target, /*rename=*/0);
    std::copy(std::begin(former.name), std::end(former.name), target->name);
    target->materialShader = former.materialShader;
    target->volumeShader = former.volumeShader;
    target->shadowShader = former.shadowShader;
    // Releases what the material holds after the transfer, before the former pointer returns. In
    // the opposite order this would dispose of the former data.
    VN_userDataDispose(&target->userData);
    target->userData = former.userData;

    // VN_savekeyMaterial gets no index, so the material has to be made current first.
    vn_modelMakeMaterialCurrent(particle, index);
    VN_savekeyMaterial(particle);
}

// Expects the particle model to be evaluated at the key's frame in the first flock, as the key
// loops do. It may leave that model at a later frame, so it comes last in those loops.
static void keyMaterials(const Flight &flight, int key, const std::vector<__VN_Model *> &particles)
{
    const VN_ParticleStatus &setup = flight.setup;
    const __VN_Model *from = setup.ParticleModel;
    if (!setup.MaterialInterp || from->nbMtrl < 1)
        return;

    const int frame = flight.frame(key) + flight.shift();
    // With BackTrackMaterial the caller's evaluation is already the right one. Otherwise the
    // material is taken where this repetition really is: for key frame 11 and a shift of 5, at
    // frame 16.
    if (!setup.BackTrackMaterial)
        Frames::evaluate(setup.ParticleModel, frame);
    VN_frameCurrent = frame;
    // The two models may have different numbers of materials; the smaller number limits the loop.
    for (__VN_Model *particle : particles)
        for (int i = 0; i < from->nbMtrl && i < particle->nbMtrl; ++i)
            keyMaterial(particle, i, from->mtrl[i]);
}

static void copyLooks(const VN_ParticleStatus &setup, const std::vector<__VN_Model *> &particles)
{
    if (setup.ParticleModel->nbMtrl < 1)
        return;
    // Looks come from the first frame of the first flock in all repetitions; differences over time
    // are left to keyMaterials.
    Frames::evaluate(setup.ParticleModel, setup.Start);
    for (__VN_Model *particle : particles)
        vn_modelCopyLooks(setup.ParticleModel, particle);
}

// Sampling the points has used the same random generator. Seeding again right before the key loop
// makes jitter independent of how many numbers that took.
static void seedJitter(const Flight &flight)
{
    if (flight.hasJitter() || flight.setup.JitterShape)
        srand48(long(flight.seed(flight.setup.SourceSeed)));
}

// The transform of the particle model at a key, without its position at the first key.
static void makeTransformSince(const VN_Vector &start, const __VN_Model *model, float out[4][4])
{
    // Keeps rotation and scaling complete and makes just the translation relative: a model at x =
    // 5 at the first key and x = 8 now gives 3. The path supplies the place, so the model's own
    // position mustn't be added twice.
    VN_matrixTranspose(model->gmat, out);
    for (int row = 0; row < 3; ++row)
        out[row][3] -= (&start.x)[row];
}

// --- a model for each particle

// Creates a path with all its points and a phantom key at each end. Adding them one by one would update the whole scene
// each time.
static __VN_Model *makePath(int points)
{
    VN_Spline *spline = VN_splineAllocate();
    if (!spline)
        return nullptr;

    spline->type = VN_SPLINETYPE_CARDINAL;
    spline->tension = 0.5f;
    spline->phantom = 1;
    // With 4 points there are 6 keys: 0 and 5 are the phantoms, and placeParticle fills 1 to 4.
    spline->keys = VN_splineKeyAllocate(points + 2);
    // If the keys couldn't be allocated, a count of 0 keeps placeParticle from writing through a
    // null pointer.
    spline->nbKey = spline->keys ? points + 2 : 0;
    VN_splineUpdateMatrix(spline);
    return VN_modelGetNode(spline, VN_MODELTYPE_SPLINE, "path");
}

// Splits the matrix between two places: scale and rotation become keys of the particle, while the
// translation becomes a point of its path. The model's state must be set before the keys are saved
// from it.
static void placeParticle(__VN_Model *particle, const float matrix[4][4], int key)
{
    float rows[4][4];
    VN_matrixTranspose(matrix, rows);

    // Starts from the angles at the last key, so that the particle doesn't make unnecessary turns.
    VN_Vector scaling, angles = key == 0 ? VN_Vector{} : particle->vrot, translation;
    VN_matrixExtractTransformations(rows, &scaling, &angles, &translation);
    VN_modelSetState(particle, &scaling, &angles, &translation);
    vn_savekeyBranchScale(particle);
    vn_savekeyBranchRotate(particle);

    auto *path = static_cast<VN_Spline *>(particle->path->definition);
    // The index is shifted by one for the leading phantom key. The condition leaves the last
    // phantom alone and is false for a path without keys.
    if (key + 2 < path->nbKey)
        path->keys[key + 1].position = translation;
}

// Sets keys for the position on the path in percent, so that each key is at its point of the path.
static void followPath(const Flight &flight, __VN_Model *particle)
{
    // Needs the finished path, since the percentages depend on its total length; makeModels
    // therefore calls this after its key loop.
    auto *path = static_cast<VN_Spline *>(particle->path->definition);
    VN_splineSetDummy(path);
    VN_splineUpdateLength(path, /*steps=*/100, /*touch=*/0);
    const float length = path->lengths ? VN_splineLength(path) : 0;

    fcurve *pathCurve = VN_fcurveCheckAdd(vn_elementOf(particle), VN_FCV_MODEL_PATH);
    if (!pathCurve)
        return;
    pathCurve->interp = VN_INTERP_LINEAR;
    for (int key = 0; key < flight.setup.Shapes; ++key) {
        // If the length up to the keys is 0, 3 and 10, the values are 0, 30 and 100. A path
        // without length, as when start and end coincide, gets 0 instead of a division by zero.
        const float value = length > 0 ? 100 * path->lengths[key * path->lengthStep] / length : 0;
        VN_fcurveAddKey(pathCurve,
                        vn_newFrameKey(flight.frame(key) + flight.shift(), value, VN_INTERP_LINEAR));
    }
}

// Adds the present shape of the particle model to all particles as a key.
static void keyShapes(const __VN_Model *model, const std::vector<__VN_Model *> &particles, bool isFirst)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    // One copy serves all particles; it belongs to this function and is disposed of at the end.
    void *shape = vn_modelShownCopy(model);
    if (!shape)
        return;

    // Particles without a shape, or to which the points can't be transferred, get no key, and the
    // others go on.
    for (__VN_Model *particle : particles)
        if (particle->nbdef > 0 && kind->transferPoints(shape, particle->data[particle->curdef])) {
            VN_modelTouchGeometry(particle);
            keyShape(particle, isFirst);
        }
    kind->dispose(shape);
}

// Builds the particles and their paths under a common parent, puts them into the scene, then sets
// keys frame by frame, and finally ties the particles to the completed paths' lengths.
static __VN_Model *makeModels(const Flight &flight)
{
    const VN_ParticleStatus &setup = flight.setup;
    // Owns the flock until release() below, so that an exception from vn_throwIfStopped while it
    // is being built doesn't leave it behind.
    vn_ModelPtr newFlock(VN_modelAllocate(numbered(setup.Name, flight.repetition).c_str()));
    if (!newFlock)
        return nullptr;

    std::vector<__VN_Model *> particles, paths;
    for (int i = 0; i < flight.path.count; ++i) {
        vn_throwIfStopped();
        __VN_Model *path = makePath(setup.Shapes);
        __VN_Model *particle = path ? VN_modelCopyNode(setup.ParticleModel, /*single=*/1) : nullptr;
        // Running out of memory isn't an error here: the unpaired path is removed, and the flock
        // goes on with the particles made so far. Both lists therefore keep the same length.
        if (!particle) {
            VN_modelDispose(&path, VN_WITHOUT_BROTHERS);
            break;
        }
        VN_modelChangeName(particle, numbered(setup.ParticleModel->name, i).c_str());
        VN_modelCreateParentship(newFlock.get(), particle);
        VN_modelCreateParentship(newFlock.get(), path);
        particles.push_back(particle);
        paths.push_back(path);
    }
    // From here on the flock is in the scene's list and no longer owned by this function.
    __VN_Model *flock = newFlock.release();
    VN_graflistAddData(vn_currentGrafList(), flock, VN_GRAF_MODEL, VN_ADD_SELECTED);
    for (size_t i = 0; i < particles.size(); ++i) {
        vn_throwIfStopped();
        vn_itemSetPath(particles[i], VN_GRAF_MODEL, paths[i]);
    }
    copyLooks(setup, particles);

    const bool changesShape =
        VN_edCheckGroupRelations(vn_elementOf(setup.ParticleModel), /*unused=*/0, VN_RELGR_GEOM);
    seedJitter(flight);
    VN_Vector start = {};
    for (int key = 0; key < setup.Shapes; ++key) {
        Frames::evaluate(setup.ParticleModel, flight.frame(key));
        // The model is read at the first flock's frame, but the keys belong to this repetition,
        // such as frames 11 and 16 for a shift of 5. This must follow evaluate, which has just set
        // the frame.
        VN_frameCurrent = flight.frame(key) + flight.shift();

        float motion[4][4];
        // Remembered once, at the first key, as the origin for the model's own movement at the
        // later ones.
        if (key == 0)
            start = setup.ParticleModel->gtrs;
        makeTransformSince(start, setup.ParticleModel, motion);
        for (size_t i = 0; i < particles.size(); ++i) {
            vn_throwIfStopped();
            float matrix[4][4], jitter[4][4];
            flight.matrix(int(i), key, matrix);
            VN_matrixMultiply(matrix, motion, matrix);
            // Drawn anew for each particle at each key, so jitter varies along the flight as well
            // as between particles.
            if (flight.hasJitter()) {
                drawJitter(setup, jitter);
                VN_matrixMultiply(matrix, jitter, matrix);
            }
            placeParticle(particles[i], matrix, key);
        }
        if (changesShape)
            keyShapes(setup.ParticleModel, particles, key == 0);
        keyMaterials(flight, key, particles);
    }
    for (__VN_Model *particle : particles) {
        vn_throwIfStopped();
        followPath(flight, particle);
    }
    return flock;
}

// --- one mesh for all particles

static void updateNormals(VN_Mesh *mesh)
{
    // The positions were written directly into the mesh, so the normals no longer fit. Polygon
    // normals come first, as the later steps build on them.
    vn_meshChanged(mesh);
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_meshComputeHardEdge(mesh, VN_MESH_ALL);
    VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
}

// Relies on the layout from vn_particleDuplicateMesh, where the vertices of one copy are
// consecutive: with 8 vertices in the particle model, particle 2 fills vertices 16 to 23.
static void placeVertices(const Flight &flight, int key, const VN_ParticleData &shape, VN_Mesh *mesh)
{
    const VN_ParticleStatus &setup = flight.setup;
    vn_ParticleTable points;
    VN_Vertex *vertex = mesh->vertices;
    for (int i = 0; i < flight.path.count; ++i) {
        float matrix[4][4], jitter[4][4];
        flight.matrix(i, key, matrix);
        if (flight.hasJitter()) {
            drawJitter(setup, jitter);
            VN_matrixMultiply(matrix, jitter, matrix);
        }
        if (vn_particleDataSingleTransform(matrix, &shape, &points) != 1)
            return;
        // Works on the transformed points, so `shape` stays unchanged for the next particle.
        if (setup.JitterShape)
            vn_particleDataJitter(&points, &setup.JitterShapeAmp.x);
        for (int v = 0; v < shape.count; ++v)
            vertex++->position = *points.points(v);
    }
    updateNormals(mesh);
}

// Gives each particle the rest geometry of the particle model, so that textures are placed in the same way.
static void setRestGeometry(__VN_Model *flock, const VN_Mesh *particle)
{
    auto *rest = static_cast<VN_Mesh *>(flock->orgdef);
    // Also protects the remainder below from a division by zero.
    if (!rest || particle->nbVertices < 1)
        return;
    // The remainder finds the matching vertex: with 8 vertices per particle, vertex 19 gets the
    // position of vertex 3.
    for (int i = 0; i < rest->nbVertices; ++i)
        rest->vertices[i].position = particle->vertices[i % particle->nbVertices].position;
    updateNormals(rest);
}

// Makes one mesh with a copy of the particle model for each path. At each key the vertices are
// overwritten and stored as a shape, so the duplicate's first positions don't matter.
static __VN_Model *makeMesh(const Flight &flight)
{
    const VN_ParticleStatus &setup = flight.setup;
    VN_Mesh *mesh = vn_particleDuplicateMesh(flight.path.count, meshOf(setup.ParticleModel));
    if (!mesh) {
        VN_displayStatusError("Not enough memory for so many particles.");
        return nullptr;
    }

    __VN_Model *flock =
        VN_modelGetNode(mesh, VN_MODELTYPE_MESH, numbered(setup.Name, flight.repetition).c_str());
    VN_graflistAddData(vn_currentGrafList(), flock, VN_GRAF_MODEL, VN_ADD_SELECTED);
    copyLooks(setup, {flock});

    seedJitter(flight);
    vn_ParticleTable shape;
    VN_Vector start = {};
    for (int key = 0; key < setup.Shapes; ++key) {
        vn_throwIfStopped();
        Frames::evaluate(setup.ParticleModel, flight.frame(key));
        VN_frameCurrent = flight.frame(key) + flight.shift();

        float motion[4][4];
        if (key == 0)
            start = setup.ParticleModel->gtrs;
        makeTransformSince(start, setup.ParticleModel->latdep, motion);
        // Reads the points again at each key, so deformations of the particle model enter the
        // shapes. A failure ends the loop, but the keys set before remain.
        if (vn_particleMeshToPoint(meshOf(setup.ParticleModel), &shape) != 1 ||
            vn_particleDataSingleTransform(motion, &shape, &shape) != 1)
            break;
        placeVertices(flight, key, shape, mesh);
        keyShape(flock, key == 0);
        keyMaterials(flight, key, {flock});
    }
    return flock;
}

// False for frame numbers so large that seconds can't distinguish neighbouring frames.
static bool hasUsableFrames(const VN_ParticleStatus &setup, int repetition)
{
    // A float represents whole numbers exactly up to 1 << 24; 16777217 already rounds to 16777216.
    constexpr int64_t last = 1 << 24;
    // Multiplied in 64 bits, because Offset can be any 32-bit number and the product might
    // overflow before it is tested.
    const int64_t shift = int64_t(repetition - 1) * setup.Offset;
    return std::max({std::abs(int64_t(setup.Start)), std::abs(int64_t(setup.Stop)), std::abs(shift)}) < last;
}

__VN_Model *vn_particleCreateAnimation(VN_ParticleStatus *setup, int repetition)
{
    if (setup->Shapes < 2) {
        VN_displayStatusError("Invalid number of key shapes!");
        return nullptr;
    }
    // With motion paths, the particle model is copied as a whole and may be of any kind. A common
    // mesh needs its vertices, so there it has to be a mesh.
    if (!meshOf(setup->SourceModel) || !meshOf(setup->DestModel) || !setup->ParticleModel ||
        (!setup->CreateMotionPaths && !meshOf(setup->ParticleModel))) {
        VN_displayStatusError("Particles need two meshes, and a model to copy.");
        return nullptr;
    }
    if (!hasUsableFrames(*setup, repetition)) {
        VN_displayStatusError("Particles can't fly so far from the scene's frames.");
        return nullptr;
    }

    __VN_Model *flock = nullptr;
    {
        // The block ends the life of `frames`, which returns the three models to the present
        // frame, also when an exception leaves it.
        const Frames frames(*setup);
        Flight flight{*setup, repetition, {}};
        if (findPaths(flight))
            flock = setup->CreateMotionPaths ? makeModels(flight) : makeMesh(flight);
    }

    // Placed after the block on purpose: the particle model is back at the present frame, and this
    // is the geometry that the rest shape takes.
    if (flock && !setup->CreateMotionPaths)
        setRestGeometry(flock, meshOf(setup->ParticleModel));
    vn_checkScene();
    return flock;
}
