// Whatever functions a client calls, in whatever order and with whatever handles, the scene must stay valid.

#include <random>

#include "core/anim/updlist.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/model/scene_valid.h"
#include "sceneapi/sceneapi.h"
#include "tests/sceneapi/models.h"

namespace
{

// Draws steps from a table, runs them on the scene other and asks after each one whether that
// scene is still valid. Most of the table hands plain functions to call() or callWith(), which
// deduce the parameters and let any() draw a value for each type; other steps are written out,
// since their calls build on one another. The add functions remember pairs of elements that belong
// together, and callWith() passes these on, so that functions get past their first checks. The
// draws come from one seeded generator, so their order decides what a walk does.
class RandomWalk : public Models
{
  protected:
    using Pair = std::array<QLN_Elem, 2>;
    using Step = std::pair<const char *, std::function<void()>>;

    static constexpr int room = 20000; // enough for whatever a function may fill in

    // Gives 0 to limit - 1. The limit must be above zero, as the remainder is undefined otherwise.
    // The division is unsigned because the generator's numbers are.
    int randomBelow(int limit) { return int(generator() % unsigned(limit)); }

    // Chooses by the parameter's type. Plain values come first; from the null pointer on, the
    // branches are for pointers. A value type that isn't listed doesn't compile, since it can't be
    // made from nullptr, and needs a branch of its own above that one.
    template <class Type>
    Type any()
    {
        using Target = std::remove_const_t<std::remove_pointer_t<Type>>;
        if constexpr (std::is_same_v<Type, int>) {
            // Repeated entries are drawn more often: 1 has three chances in twelve, 0 has two.
            // Small counts and indices let many calls succeed, while -1 and 20 try the borders.
            constexpr int numbers[] = {-1, 0, 0, 1, 1, 1, 2, 3, 4, 8, 9, 20};
            return numbers[randomBelow(std::size(numbers))];
        } else if constexpr (std::is_same_v<Type, short>) {
            return short(randomBelow(3));
        } else if constexpr (std::is_same_v<Type, double>) {
            return any<float>();
        } else if constexpr (std::is_same_v<Type, float>) {
            constexpr float numbers[] = {-30, -1, 0, 0.00001f, 0.5f, 1, 1, 2, 3, 90};
            return numbers[randomBelow(std::size(numbers))];
        } else if constexpr (std::is_same_v<Type, VN_GeomType>) {
            return VN_GeomType(randomBelow(4));
        } else if constexpr (std::is_same_v<Type, QLN_Vector>) {
            // For turns, moves and scalings. Larger numbers would soon exceed the precision of floats.
            constexpr float numbers[] = {-1, 0.5f, 1, 2};
            const auto number = [&] { return numbers[randomBelow(std::size(numbers))]; };
            return {number(), number(), number(), 0};
        } else if (randomBelow(60) == 0) {
            // About one pointer in sixty is null, whatever it points to.
            return nullptr;
        } else if constexpr (std::is_same_v<Target, QLN_Scene>) {
            // One scene in fifty is own instead of other, so handles also reach a scene that they
            // don't belong to.
            return randomBelow(50) ? &other : &own;
        } else if constexpr (std::is_same_v<Target, QLN_Elem>) {
            // Within callWith(), the prepared elements go first. One time in twenty such an
            // element is passed over, and next doesn't move then, so the following element
            // parameter can still get the first of the pair.
            if (next != last && randomBelow(20))
                return next++;
            // A pointer that isn't const may be written through, so it mostly leads to elements,
            // where results are collected for later steps. Now and then it is the first model, so
            // that functions which take their element this way, such as QLN_elementDestroy, meet a
            // model too.
            if constexpr (std::is_same_v<Type, QLN_Elem *>)
                return randomBelow(8) ? &elements[randomBelow(nbFound)] : &models[0];
            // Inputs are models two times in three. The rest are whatever handles elements holds,
            // which may be of another kind or name nothing.
            return randomBelow(3) ? &models[randomBelow(std::size(models))] : &elements[randomBelow(nbFound)];
        } else if constexpr (std::is_same_v<Target, float[4]>) {
            // Getters and setters share this matrix, so what one function wrote is passed to a
            // later one.
            return matrix;
        } else {
            return buffer<Target>();
        }
    }

    // The points form no polygons that are folded so exactly that rounding would decide where they face. Integers
    // ascend.
    template <class Item>
    Item *buffer()
    {
        // One list for each item type serves every call. Two pointers to the same type in one call
        // therefore overlap, and beyond the first 30 items, or for types not refilled below, a
        // function gets what earlier ones wrote.
        static std::vector<Item> items(room);
        if constexpr (std::is_same_v<Item, int>)
            std::iota(items.begin(), items.begin() + 30, randomBelow(3));
        else if constexpr (std::is_same_v<Item, QLN_DVector>)
            for (int i = 0; i < 30; ++i)
                items[i] = {0.001 * randomBelow(4000), 0.001 * randomBelow(4000), 0.001 * randomBelow(4000),
                            double(randomBelow(3))};
        return items.data();
    }

    // A function that has done its work reports no error.
    static void check(int status)
    {
        // Any other status is fine here: a function may refuse its arguments, as long as the scene
        // stays whole.
        if (status == 0) {
            EXPECT_EQ("", said());
        }
        // Cleared so that the next check() within the same step sees just the messages of its own
        // call.
        said().clear();
    }

    template <class... Arguments>
    void call(int (*function)(Arguments...))
    {
        // In a call with parentheses the order of the draws would be left to the compiler. The
        // pair of callWith() could then arrive swapped, and a seed would stand for different
        // walks.
        const std::tuple<Arguments...> arguments{any<Arguments>()...}; // braces evaluate from left to right
        check(std::apply(function, arguments));
    }

    // The same with two elements that belong together, in the order that the function expects
    template <class... Arguments>
    void callWith(const std::vector<Pair> &pairs, int (*function)(Arguments...))
    {
        // With no pair remembered yet, the function gets handles full of zeros and has to cope
        // with them.
        QLN_Elem passed[2 + 20] = {}; // the function may take the second one for an array
        if (!pairs.empty())
            std::ranges::copy(pairs[randomBelow(int(pairs.size()))], passed);
        next = passed;
        last = next + 2;
        call(function);
        // Both point into the local array and must be reset before it goes, or the next any()
        // would hand out dead memory.
        next = last = nullptr;
    }

    // Holds the four latest pairs and drops the oldest. Nothing removes a pair when its elements
    // are destroyed, so functions also get handles that are out of date.
    static void keep(std::vector<Pair> *pairs, const QLN_Elem &first, const QLN_Elem &second)
    {
        if (pairs->size() == 4)
            pairs->erase(pairs->begin());
        pairs->push_back({first, second});
    }

    // The reference leads to a slot that other steps overwrite. Steps that need the same model for
    // several calls keep a copy.
    const QLN_Elem &model() { return models[randomBelow(std::size(models))]; }

    // The model may be of a type that can't have clusters. Then nothing is remembered, and the
    // message left behind is cleared before the next step.
    void addCluster()
    {
        const QLN_Elem owner = model();
        const int points[] = {0, 1, 3};
        QLN_Elem cluster;
        if (QLN_modelAddCluster(&other, &owner, 3, points, &cluster) == 0)
            keep(&clusters, owner, cluster);
    }
    void addLattice()
    {
        const QLN_Elem owner = model();
        QLN_Elem lattice;
        if (QLN_modelAddLattice(&other, &owner, randomBelow(2), 1, 1 + randomBelow(2), 1, &lattice) == 0)
            keep(&lattices, owner, lattice);
    }
    void addTexture()
    {
        const QLN_Elem owner = model(), looks = material();
        QLN_Elem texture;
        // The model gets a material before the texture is made. The pair isn't connected yet: that
        // is left to steps such as QLN_modelRelationCreateT2DGlb, which receive it through
        // callWith().
        check(QLN_modelRelationCreateMat(&other, &owner, &looks));
        if (QLN_texture2DCreate(&other, &texture) == 0)
            keep(&textures, owner, texture);
    }
    void addLimit()
    {
        const QLN_Elem reference = model(), held = model();
        const bool turn = randomBelow(2);
        // Both functions have the same signature, so one can be picked before the call. The two
        // models may turn out to be the same one.
        if ((turn ? qln_modelRelationCreateCnsRotLim : qln_modelRelationCreateCnsPosLim)(&other, &reference,
                                                                                         &held) == 0)
            keep(&limits, reference, held);
    }
    // Each call makes a new curve to lead along. The function comes as a plain pointer, so a
    // lambda can stand in for it as long as it captures nothing.
    void leadAlong(int (*create)(const QLN_Scene *, const QLN_Elem *, const QLN_Elem *))
    {
        const QLN_Elem path = curve(randomBelow(2)), led = model();
        if (create(&other, &path, &led) == 0)
            keep(&paths, path, led);
    }
    void addChain()
    {
        // The middle position lies off the line between the others, so the chain starts out bent.
        const QLN_Vector positions[] = {{0, 0, 0, 0}, {3, 1, 0, 0}, {6, 0, 0, 0}}, noTurn = {};
        QLN_Elem limbs[4];
        if (QLN_chainCreateByPosition(&other, randomBelow(2), &noTurn, 3, positions, &limbs[0]))
            return;
        // Three positions give a chain that is followed over four elements: each round asks for
        // the one after limbs[i] and stores it as limbs[i + 1].
        for (int i = 0; i < 3; ++i)
            check(QLN_chainGetNextLimb(&other, &limbs[i], &limbs[i + 1]));
        // The second of the pair has to be the end of the chain, since the steps "goal" and
        // "effector" take it from there. The first may be any of the four, even the end itself.
        keep(&chains, limbs[randomBelow(4)], limbs[3]);
    }

    QLN_Elem curve(bool nurbs)
    {
        VN_Spline *spline = VN_splineAllocate();
        for (int i = 0; i < 5; ++i) {
            // The points (0, 0), (1, 1), (2, 4), (3, 9), (4, 16) lie on a parabola, so no two
            // coincide and no three are in line.
            const VN_Vector point = {float(i), float(i * i), 0};
            VN_splineAddPoint(spline, i, &point);
        }
        if (!nurbs)
            return makeModel(VN_MODELTYPE_SPLINE, spline);
        // The conversion leaves the spline alone, and the model gets just the new curve. The
        // spline must therefore be disposed here, unlike in the case above, where the model is
        // made with it.
        __VN_NurbsCrv *curve = VN_spline2NurbsCrvKeepCurve(spline);
        VN_splineDispose(&spline);
        return makeModel(VN_MODELTYPE_NURBS_CURVE, curve);
    }

    QLN_Elem *next = nullptr, *last = nullptr; // used before any others
    // These lists outlive a walk, as do the matrix and the buffers. A later walk thus starts with
    // what the earlier ones left, and to repeat walk 3 the walks 1 and 2 must run before it.
    std::vector<Pair> clusters, lattices, textures, limits, paths, chains;
    std::mt19937 generator;
    // Models made by the client, and elements that functions returned. Some functions fill up to 20.
    static constexpr int nbFound = 8;
    // The extra room is for functions that fill a list: any() starts at index 7 at the latest, and
    // 20 items from there end at index 26 of 28.
    QLN_Elem models[5], elements[nbFound + 20];
    // A quarter turn about the x axis with a move by (3, 2, 1) in the last row. It is a valid
    // transformation from the start, until a function writes another.
    float matrix[4][4] = {{1, 0, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 0}, {3, 2, 1, 1}};
};

// Keeps the function's name next to the call, for the message that tells which step broke the
// scene.
#define STEP(function)                                                                                       \
    {                                                                                                        \
#function, [this] { call(function); }                                                                \
    }
// The list is looked up through this when the step runs, so it holds the pairs of that moment and
// not those of when the table was made.
#define WITH(pairs, function)                                                                                \
    {                                                                                                        \
#function, [this] { callWith(pairs, function); }                                                     \
    }

TEST_F(RandomWalk, LeavesTheSceneWhole)
{
    // Sets no bit aside: with the optional checks off, a wrong kind of element gets further into
    // the functions.
    qln_verifyFlagClear(-1);
    // Each entry has the same chance, so an entry that stands here twice is run twice as often.
    // Adding or removing one changes what every seed does.
    const Step steps[] = {
        {"new mesh", [this] { models[randomBelow(std::size(models))] = cube(); }},
        {"new mesh", [this] { models[randomBelow(std::size(models))] = cube(); }},
        {"new curve", [this] { models[randomBelow(std::size(models))] = curve(randomBelow(2)); }},
        {"new null",
         [this] { models[randomBelow(std::size(models))] = makeModel(VN_MODELTYPE_NULL, nullptr); }},
        {"new material", [this] { elements[randomBelow(nbFound)] = material(); }},
        {"new cluster", [this] { addCluster(); }},
        {"new lattice", [this] { addLattice(); }},
        {"new texture", [this] { addTexture(); }},
        {"new limit", [this] { addLimit(); }},
        {"new path", [this] { leadAlong(qln_modelRelationCreatePath); }},
        {"new deformation",
         [this] {
             // The function has one parameter more than leadAlong() can pass, so this lambda fixes
             // it.
             leadAlong([](const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *led) {
                 return qln_modelRelationCreateSplDeform(scene, path, led, /*branch=*/0);
             });
         }},
        {"new chain", [this] { addChain(); }},
        {"update",
         [this] {
             qln_inScene(&other, [this] {
                 // Any frame from 0 to 89, in no order, so time also jumps backwards.
                 VN_sceneFrameUpdate(randomBelow(90));
                 return 0;
             });
         }},
        STEP(QLN_elementDestroy),
        STEP(QLN_modelGetRoot),
        STEP(QLN_modelGetParent),
        STEP(QLN_modelGetChildren),
        STEP(QLN_modelGetSiblings),
        STEP(QLN_modelSetParent),
        STEP(QLN_modelSetParent),
        STEP(QLN_modelCutParent),
        STEP(QLN_modelDestroyBranch),
        STEP(QLN_modelGetScaling),
        STEP(QLN_modelGetRotation),
        STEP(QLN_modelGetTranslation),
        STEP(QLN_modelSetScaling),
        STEP(QLN_modelSetRotation),
        STEP(QLN_modelSetTranslation),
        STEP(QLN_modelAddScaling),
        STEP(QLN_modelAddRotation),
        STEP(QLN_modelAddTranslation),
        STEP(QLN_modelGetMatrix),
        STEP(QLN_modelSetMatrix),
        STEP(QLN_modelAddMatrix),
        STEP(QLN_modelInvert),
        STEP(QLN_modelIsDeformed),
        STEP(QLN_modelRelationCreateMat),
        STEP(QLN_modelRelationDestroyMat),
        WITH(textures, QLN_modelRelationCreateT2DGlb),
        WITH(textures, QLN_modelRelationDestroyT2DGlb),
        WITH(textures, QLN_modelRelationGetT2DGlbElements),
        STEP(QLN_texture2DCreate),
        STEP(QLN_modelSetNodeVisibility),
        STEP(QLN_modelSetBranchMatte),
        STEP(QLN_modelGetBoundingBox),
        STEP(QLN_modelGetMass),
        STEP(QLN_modelFcurveCreateScaling),
        STEP(QLN_modelFcurveCreateTranslation),
        STEP(QLN_modelFcurveGetRotation),
        STEP(QLN_fcurveDestroy),
        STEP(QLN_modelGetVertices),
        STEP(QLN_modelSetVertices),
        STEP(QLN_modelGetVerticesTagged),
        STEP(QLN_modelSetVerticesTagged),
        WITH(textures, QLN_modelGetTriangles),
        WITH(textures, QLN_modelGetTriVertices),
        STEP(QLN_modelClearTriangles),
        STEP(QLN_modelAddShape),
        STEP(QLN_modelRemoveShape),
        STEP(QLN_modelSetShapeInterpolation),
        STEP(QLN_modelSetShapeAnimMode),
        STEP(QLN_modelFcurveGetShapeWeights),
        STEP(QLN_modelAddCluster),
        WITH(clusters, QLN_modelRemoveCluster),
        STEP(QLN_modelGetCurrentCluster),
        WITH(clusters, QLN_modelSetCurrentCluster),
        WITH(clusters, QLN_modelSetClusterVertexIndices),
        WITH(clusters, QLN_modelAddClusterKey),
        WITH(clusters, QLN_modelAddClusterKey),
        WITH(clusters, QLN_modelRemoveClusterKey),
        WITH(clusters, QLN_modelSetClusterKeyVertices),
        WITH(clusters, QLN_modelSetClusterInterpolation),
        WITH(clusters, QLN_modelSetClusterAnimMode),
        WITH(clusters, QLN_modelFcurveGetClusterWeights),
        STEP(QLN_modelAddLattice),
        WITH(lattices, QLN_modelRemoveLattice),
        WITH(lattices, QLN_modelSetLatticeActive),
        WITH(lattices, QLN_modelSetLatticeInterpolation),
        WITH(lattices, QLN_modelSetLatticeVertices),
        WITH(lattices, QLN_modelAddLatticeKey),
        WITH(lattices, QLN_modelAddLatticeKey),
        WITH(lattices, QLN_modelRemoveLatticeKey),
        WITH(lattices, QLN_modelSetLatticeKeyVertices),
        STEP(qln_modelRelationCreateCnsPosLim),
        STEP(qln_modelRelationCreateCnsRotLim),
        STEP(qln_modelRelationCreateCnsDir),
        STEP(qln_modelRelationCreateCnsTang),
        STEP(qln_modelRelationCreateClusterCtr),
        STEP(qln_modelRelationCreatePath),
        STEP(qln_modelRelationCreateSplDeform),
        WITH(paths, qln_modelRelationDestroyDeform),
        WITH(limits, QLN_modelRelationSetCnsPosLimType),
        WITH(limits, QLN_modelRelationSetCnsPosLimMaxActive),
        WITH(limits, QLN_modelSetCnsRotLimMax),
        WITH(paths, QLN_modelRelationSetPathTiming),
        STEP(QLN_modelRelationSetBoolActive),
        STEP(QLN_lightCreate),
        STEP(QLN_lightGetType),
        STEP(QLN_lightSetColor),
        STEP(QLN_lightGetAreaType),
        STEP(QLN_lightSetAreaFlag),
        STEP(QLN_lightSetSelective),
        STEP(QLN_lightFcurveCreatePosition),
        STEP(QLN_spotLightSetCone),
        STEP(QLN_spotLightSetInterest),
        STEP(QLN_sunLightSetTime),
        STEP(QLN_lightRelationSetLigPathTiming),
        STEP(QLN_cameraSetFieldOfView),
        STEP(QLN_cameraGetProjPlaneSize),
        STEP(QLN_cameraFcurveCreateInterest),
        STEP(QLN_texture2DSetMapping),
        STEP(QLN_texture2DSetUScale),
        STEP(QLN_texture2DGetCropMin),
        STEP(QLN_texture2DSetCropMax),
        STEP(QLN_texture2DSetRepeats),
        STEP(QLN_texture3DCreate),
        STEP(QLN_materialCreate),
        STEP(QLN_materialRelationCreateT2DLoc),
        STEP(QLN_materialRelationCreateT2DLoc),
        STEP(QLN_materialRelationDestroyT2DLoc),
        STEP(QLN_materialRelationGetT2DLocElements),
        STEP(QLN_materialRelationCreateT3DLoc),
        STEP(QLN_materialRelationDestroyT3DLoc),
        {"key",
         [this] {
             QLN_Elem curve;
             // The model may have no curves for its translation. The call can succeed even so, and
             // a negative number then tells that there is nothing to put keys on.
             if (QLN_modelFcurveGetTranslation(&other, &model(), &curve, &elements[0], &elements[1]) ||
                 curve.elemid < 0)
                 return;
             QLN_SubElem keys[4] = {};
             const float times[] = {any<float>(), any<float>(), any<float>(), any<float>()};
             // One to four keys are made, but the next call sets the times of four. The handles
             // that weren't filled are zeros and try how the functions treat them.
             check(QLN_fcurveKeyCreate(&other, &curve, 1 + randomBelow(4), keys));
             check(QLN_fcurveKeySetTime(&other, &curve, 4, keys, times));
             // The two lists of slopes overlap by design: two keys read times[0] and times[1] for
             // one side, times[1] and times[2] for the other.
             check(QLN_fcurveKeySetSlope(&other, &curve, 2, keys, times, &times[1]));
             check(QLN_fcurveKeyDestroy(&other, &curve, randomBelow(3), keys));
         }},
        STEP(QLN_fcurveKeyCreate),
        STEP(QLN_fcurveKeySetValue),
        {"relation",
         [this] {
             constexpr int types[] = {VN_REL_POSITION_CONSTRAINT,
                                      VN_REL_ORIENTATION_CONSTRAINT,
                                      VN_REL_SCALING_CONSTRAINT,
                                      VN_REL_DIRECTION_CONSTRAINT,
                                      VN_REL_UP_VECTOR_CONSTRAINT,
                                      VN_REL_BOUND_PLANE,
                                      VN_REL_LIGHT_CONSTRAINT,
                                      VN_REL_CAMERA_CONSTRAINT,
                                      VN_REL_THREE_POINT_CONSTRAINT,
                                      VN_REL_MODEL_MATERIAL,
                                      VN_REL_PARENT_LINK};
             const int type = types[randomBelow(std::size(types))], count = randomBelow(4);
             // The second active element may be of any kind, while the others come from the
             // models. With a count of 0 or 1 it isn't reached.
             const QLN_Elem active[] = {model(), elements[randomBelow(nbFound)], model(), model()},
                            passive = model();
             int flags[4] = {randomBelow(2), 1, 1, 1};
             // Two times in three a relation is made and then switched. Otherwise one is destroyed
             // that may not exist.
             if (randomBelow(3)) {
                 check(QLN_relationCreate(&other, count, active, 1, &passive, type, nullptr));
                 check(QLN_relationSetActive(&other, count, active, 1, &passive, type, flags));
             } else
                 check(QLN_relationDestroy(&other, count, active, 1, &passive, type));
         }},
        {"polygons",
         [this] {
             const QLN_Elem owner = model();
             // Sized for a cube: six polygons with four corners each make 24.
             QLN_SubElem polygons[6] = {}, corners[24] = {};
             int counts[6] = {4, 4, 4, 4, 4, 4}, indices[24];
             short flags[6] = {1};
             QLN_DVector values[24] = {};
             float u[24] = {}, v[24] = {};
             if (QLN_meshGetPolygons(&other, &owner, VN_GeomType(randomBelow(4)), randomBelow(2), 6,
                                     polygons))
                 return;
             // Two times in three this makes one handle name a different polygon, which may be a
             // duplicate of another or lie past the last one.
             polygons[randomBelow(6)].index += randomBelow(3);
             check(QLN_polygonGetCtrlVertices(&other, &owner, 6, polygons, counts, corners));
             check(QLN_polygonSetSelected(&other, &owner, 6, polygons, flags));
             check(QLN_polygonSetNormals(&other, &owner, 6, polygons, values));
             // Moves one corner by -1, 0 or 1 within its polygon, so the index can leave the
             // polygon at either end.
             corners[randomBelow(24)].index2 += randomBelow(3) - 1;
             check(qln_polyCtrlVertexGetIndices(&other, &owner, 24, corners, indices));
             check(qln_polyCtrlVertexGetPositions(&other, &owner, 24, corners, values));
             check(QLN_polyCtrlVertexSetUVTxtCoords(&other, &owner, 24, corners, u, v));
             // The texture's model needn't be the owner of these corners, so the function also
             // meets corners of a foreign model.
             if (!textures.empty())
                 check(QLN_polyCtrlVertexComputeUVTxtCoords(&other, &textures.back()[0], &textures.back()[1],
                                                            24, corners, u, v));
         }},
        {"surface",
         [this] {
             constexpr int degree[] = {3, 2}, counts[] = {4, 4};
             const short closed[] = {0, short(randomBelow(2))};
             const QLN_DVector centre = {0, 0, 0, 0}, up = {0.1, 0, 1, 0};
             QLN_DVector grid[16];
             // The grid has four columns and four rows, two units apart. For i = 6 the column is 6
             // % 4 = 2 and x = 2 * 2 - 1 = 3; the row is 6 / 4 = 1 and y = 2. The random heights
             // from 0 to 0.8 keep it from being flat.
             for (int i = 0; i < 16; ++i)
                 grid[i] = {i % 4 * 2.0 - 1, i / 4 * 2.0, 0.1 * randomBelow(9), 1};
             // A reference, so that the new surface takes the place of an older handle. The model
             // that was there stays in the scene without one.
             QLN_Elem &surface = models[randomBelow(std::size(models))];
             check(QLN_nurbsSurfaceCreate(&other, degree, randomBelow(5), closed, counts, grid, &surface));
             const QLN_Elem cutter = curve(true);
             check(QLN_nurbsSurfaceTrim(&other, &surface, 1, &cutter, randomBelow(4), randomBelow(3),
                                        randomBelow(2),
                                        /*flag=*/1, &centre, &up, 0));
             // If the trimming failed, the handles stay zero, and the calls below must cope with
             // that. Their counts go up to 3 at most, the size of the lists.
             QLN_SubElem curves[3] = {};
             check(QLN_nurbsSurfaceGetTrimCurves(&other, &surface, QLN_GEOM_CURRENT, /*index=*/0, 3, 3,
                                                 curves));
             const short shown[] = {1, 1, 1};
             check(QLN_surfaceCurveSetHighlight(&other, &surface, randomBelow(4), curves, shown));
             check(QLN_surfaceCurveExtract(&other, &surface, randomBelow(3), curves, elements));
             check(QLN_trimCurveDestroy(&other, &surface, randomBelow(4), curves));
         }},
        {"face",
         [this] {
             const QLN_Elem outline = curve(randomBelow(2)), hole = curve(randomBelow(2));
             QLN_Elem &face = models[randomBelow(std::size(models))];
             // The curves are open when made, and a face needs closed outlines.
             check(QLN_splineSetClosed(&other, &outline, 1));
             check(QLN_splineSetClosed(&other, &hole, 1));
             QLN_faceCreate(&other, &outline, VN_GeomType(randomBelow(3)), 0, &face);
             said().clear(); // an open curve makes a face, too, with a message
             check(QLN_faceAddHoles(&other, &face, 1, &hole));
             QLN_SubElem holes[2] = {};
             check(QLN_faceGetHoles(&other, &face, VN_GeomType(randomBelow(3)), /*index=*/0, 2, holes));
             // One time in eight the first handle is moved on to the next hole, which may not
             // exist or be the same as the second.
             holes[0].index += randomBelow(8) == 0;
             check(QLN_holeExtract(&other, &face, 2, holes, elements));
             check(QLN_holeDestroy(&other, &face, randomBelow(3), holes));
         }},
        {"triangles",
         [this] {
             // The latest textured model is preferred, since without textures there are few
             // coordinates to read further down.
             const QLN_Elem owner = textures.empty() ? model() : textures.back()[0];
             // Three corners for each of the 50 triangles. A model with fewer leaves the rest of
             // the lists as zero handles, which are passed on all the same.
             std::vector<QLN_SubElem> triangles(50), corners(150);
             std::vector<QLN_Elem> materials(50);
             std::vector<float> u(999), v(999);
             check(
                 QLN_modelGetTriangles(&other, &owner, QLN_GEOM_CURRENT, /*index=*/0, 50, triangles.data()));
             check(QLN_triangleGetMaterials(&other, &owner, 50, triangles.data(), materials.data()));
             check(QLN_triangleGetCtrlVertices(&other, &owner, QLN_GEOM_CURRENT, /*index=*/0, 50,
                                               triangles.data(), corners.data()));
             // Half of the time the texture is also put on the first triangle's material, just
             // before the coordinates are read.
             if (!textures.empty() && randomBelow(2))
                 check(QLN_materialRelationCreateT2DLoc(&other, &materials[0], &textures.back()[1]));
             check(
                 QLN_ctrlVertexGetUVTxtCoords(&other, &owner, 150, corners.data(), 999, u.data(), v.data()));
         }},
        {"looks of polygons",
         [this] {
             const QLN_Elem owner = model(), looks = material();
             QLN_SubElem polygons[6] = {};
             // The fourth entry may be no material at all. The call then has to deal with a list
             // that is partly valid.
             QLN_Elem given[] = {looks, looks, looks, elements[randomBelow(nbFound)], looks, looks};
             int counts[6];
             if (QLN_meshGetPolygons(&other, &owner, VN_GeomType(randomBelow(4)), /*index=*/0, 6, polygons))
                 return;
             check(QLN_polygonSetMaterials(&other, &owner, 6, polygons, given));
             // Reads into the same list that was just set, so the handles given above are gone
             // after this.
             check(QLN_polygonGetMaterials(&other, &owner, 6, polygons, given));
             if (!textures.empty())
                 check(QLN_polygonSetTexture2D_UV(&other, &owner, 1, polygons, &textures.back()[1]));
             check(QLN_polygonGetNbTexture2D(&other, &owner, 6, polygons, counts));
         }},
        STEP(QLN_edgeGetVertexIndices),
        STEP(QLN_meshSetDiscontinuityAngle),
        STEP(QLN_splineCreate),
        STEP(QLN_splineEditExtended),
        STEP(QLN_splineSetClosed),
        STEP(QLN_nurbsCurveCreate),
        STEP(QLN_nurbsCurveEditExtended),
        STEP(QLN_nurbsCurveSetKnots),
        STEP(QLN_nurbsCurveShiftParameterization),
        STEP(QLN_nurbsCurveEvalDerivative),
        STEP(QLN_nurbsSurfaceCreate),
        STEP(QLN_nurbsSurfaceEditExtended),
        STEP(QLN_nurbsSurfaceShiftParameterization),
        STEP(QLN_patchCreate),
        STEP(QLN_patchEditExtended),
        STEP(QLN_curveGetLength),
        STEP(QLN_curveGetSamples),
        STEP(QLN_curveEvalPosition),
        STEP(QLN_curveEvalAcceleration),
        {"expression",
         [this] {
             const QLN_Elem driven = model();
             // The last formula is incomplete and can't be parsed. The second one runs from -1 to
             // 3, so as a scaling it passes through zero and turns negative.
             constexpr const char *tracks[] = {"etrnx", "roty", "scalz"},
                                  *formulas[] = {"Fc", "1 + 2 * sin( T )", "3 +"};
             QLN_Elem expression;
             if (QLN_expressionCreate(&other, &driven, tracks[randomBelow(3)], 0, nullptr, nullptr,
                                      formulas[randomBelow(3)], &expression))
                 return;
             float value;
             check(QLN_expressionEval(&other, &expression, any<float>(), &value));
             // The other half of the expressions stay on their models, where later steps meet
             // them.
             if (randomBelow(2))
                 check(QLN_elementDestroy(&other, &expression));
         }},
        STEP(QLN_chainCreateByPosition),
        STEP(QLN_chainCreateByRotation),
        WITH(chains, QLN_chainGetNextLimb),
        WITH(chains, QLN_chainGetNextLimb),
        WITH(chains, QLN_chainGetPrevPseudoFirstJnt),
        {"goal",
         [this] {
             // Takes the end of the newest chain, which addChain() stored second. It may have been
             // destroyed since.
             if (!chains.empty())
                 check(QLN_chainSetGoal(&other, &chains.back()[1], any<float>(), any<float>(), any<float>()));
         }},
        WITH(chains, QLN_chainSetPreferredRotation),
        {"effector",
         [this] {
             if (!chains.empty())
                 check(QLN_effectorSetRotationFlag(&other, &chains.back()[1], randomBelow(2)));
         }},
    };
    // The variable sets how many walks are made, three without it. A text that is no number counts
    // as 0, and no walk is made.
    const char *wanted = getenv("RANDOM_WALKS");
    const int nbWalks = wanted ? atoi(wanted) : 3;
    for (int seed = 1; seed <= nbWalks; ++seed) {
        // Must come before the handles below are filled, as they already draw from the generator.
        generator.seed(unsigned(seed));
        for (QLN_Elem &handle : models)
            handle = cube();
        // Made up handles: the chapter is 0 to 24 and the element 0 to 29, so some hit real
        // elements and others name nothing. Functions replace them with real ones as the walk goes
        // on.
        for (QLN_Elem &handle : elements)
            handle = {other.dictIndex, randomBelow(25), randomBelow(30), -1, 0};
        for (int i = 0; i < 1500; ++i) {
            const auto &[name, work] = steps[randomBelow(std::size(steps))];
            // Steps that are refused can leave messages, and check() would blame them on the next
            // function that succeeds.
            said().clear();
            work();
            const char *fault = nullptr;
            // The validity check takes no scene, so it has to run inside other. The text comes out
            // through the capture, because the return value is taken as a status.
            qln_inScene(&other, [&] {
                fault = vn_sceneFault();
                return 0;
            });
            // Stops at the first fault, as the step just run must have caused it. The walk, the
            // step and its name tell where to look. The message is put together on failure alone,
            // so a null fault isn't printed.
            ASSERT_FALSE(fault) << "walk " << seed << ", step " << i << ", " << name << ": " << fault;
        }
        // However many calls switched to other, the client's own scene must be the current one
        // again.
        EXPECT_TRUE(isCurrent(own));
        // Empties the scene, so that the next walk doesn't carry on with the models of this one.
        EXPECT_EQ(0, QLN_sceneClear(&other));
        said().clear();
    }
}

} // namespace
