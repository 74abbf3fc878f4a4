/*
 * Builds geometry records, from splines to trimmed surfaces and meshes, and joins them into one
 * hierarchy with clusters, user data, metaballs, a kinematic chain and materials. Most coordinates
 * come from a counter that runs on between calls, so two samples of the same kind differ. Geometry
 * is made first and handed to addChild, which wraps it in a model under a father; later steps hang
 * further records on that model. The caller owns the resulting tree and can free it as a whole
 * with vn_hierarchyDispose.
 */
#include "tests/database/sample_models.h"

#include <string.h>

#include <initializer_list>

#include "core/database/elementfile/chunks.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/metaball.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/trim/composite.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "tests/database/sample_appearance.h"

// Gives each number only once.
static float next()
{
    // Quarters are exact in a float. This counter is separate from the one in
    // sample_appearance.cpp and passes 1 at the fifth call, so it doesn't suit fields that are
    // limited to 1.
    static int count = 0;
    return 0.25f * float(++count);
}

static VN_Vector nextVector()
{
    const float x = next(), y = next(), z = next();
    return {x, y, z};
}

// ---- Geometry

VN_Spline *sampleSpline()
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = VN_SPLINETYPE_BEZIER;
    spline->keys = VN_splineKeyAllocate(4);
    spline->nbKey = 4;
    // Each key takes nine numbers from the counter, 36 for the spline. The last member runs from
    // 0x8000 to 0x8003, so the top bit of the 16 has to survive, and the one before it goes 2, 1,
    // 2, 1.
    for (int i = 0; i < 4; ++i)
        spline->keys[i] = {nextVector(), nextVector(),       nextVector(),
                           int16_t(i),   int16_t(2 - i % 2), uint16_t(0x8000 + i)};
    spline->closed = 1;
    spline->tension = 0.75f;
    spline->step = 7;
    return spline;
}

// The knots are thirds, two more than there are points, and the range goes from knot 2 to knot
// points - 1. Four points give six knots, 0 to 5/3, and the range 2/3 to 1. With fewer than four
// points the range would be empty.
__VN_NurbsCrv *sampleCurve(int points)
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.noPoints = points;
    curve->points = VN_nurbsPointsAllocate(points);
    for (int i = 0; i < points; ++i)
        curve->points[i] = {next(), next(), next(), 1.0 + i, uint32_t(0x100 * i)};
    curve->dir.noKnots = points + 2;
    curve->dir.knots = vn_knotsAllocate(points + 2);
    for (int i = 0; i < points + 2; ++i)
        curve->dir.knots[i] = i / 3.0;
    curve->dir.start = 2 / 3.0;
    curve->dir.end = (points - 1) / 3.0;
    curve->uniformity = VN_KNOTS_NON_UNIFORM;
    curve->dir.countsBack = 1;
    curve->noStep = 12;
    curve->curveDraw = 2;
    curve->pathKeys = 1;
    return curve;
}

// The two forms count differently. With NURBS curves nbHoles is the number of all curves in the
// array, here 2; with splines the contour is a member of its own and nbHoles counts only the
// holes, here 1.
VN_Face *sampleFace(bool nurbs)
{
    VN_Face *face = VN_faceAllocate();
    if (nurbs) {
        face->isSpline = 0;
        face->nbHoles = 2;
        face->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(2, sizeof(__VN_NurbsCrv)));
        for (int i = 0; i < 2; ++i) {
            __VN_NurbsCrv *curve = sampleCurve(4 + i);
            // The array holds curves by value, so each one is copied into its slot and the
            // separate curve is disposed of.
            VN_nurbsCrvInit(&face->nurbsCurves[i], curve);
            VN_nurbsCrvDispose(&curve);
        }
        return face;
    }

    face->nbHoles = 1;
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    VN_splineInit(&face->holes[0]);
    for (VN_Spline *contour : {&face->contour, &face->holes[0]}) {
        VN_Spline *spline = sampleSpline();
        // The source comes first and the target second. Afterwards only the separate spline is
        // disposed of, not the outline in the face.
        VN_splineTransfer(spline, contour);
        VN_splineDispose(&spline);
    }
    return face;
}

VN_Patch *samplePatch()
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = VN_SPLINETYPE_BSPLINE;
    patch->vType = VN_SPLINETYPE_CARDINAL;
    patch->uNbPoints = 4;
    patch->vNbPoints = 5;
    patch->vClosed = 1;
    patch->uTension = 0.25f;
    patch->vTension = 0.5f;
    patch->uStep = 4;
    patch->vStep = 5;
    patch->uCurve = 2;
    patch->vCurve = 3;
    patch->capUEnd = 1;
    patch->hiddenLineFlag = 1;
    patch->approxMethod = 3;
    patch->approxView = 1;
    patch->approxMinMax = 1;
    // 20 is uNbPoints times vNbPoints, 4 by 5. Both arrays and the loop must follow if either
    // changes.
    patch->points = static_cast<VN_Hvector *>(VN_calloc(20, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(20, sizeof(uint16_t)));
    for (int i = 0; i < 20; ++i) {
        const VN_Vector v = nextVector();
        patch->points[i] = {v.x, v.y, v.z, 1.0f};
        patch->pointFlags[i] = uint16_t(0x8000 | i);
    }
    return patch;
}

static VN_NurbsCompCrv *sampleComposite(bool boundary)
{
    auto *composite = static_cast<VN_NurbsCompCrv *>(VN_calloc(1, sizeof(VN_NurbsCompCrv)));
    composite->boundary = int16_t(boundary);
    composite->count = 2;
    composite->curves = static_cast<__VN_NurbsCrv **>(VN_calloc(2, sizeof(__VN_NurbsCrv *)));
    // Different lengths, 4 and 6 points, make a swapped order visible.
    composite->curves[0] = sampleCurve(4);
    composite->curves[1] = sampleCurve(6);
    return composite;
}

VN_NurbsSrf *sampleSurface()
{
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    // A direction has points + order - 2 knots, numbered 0, 1, 2 and so on, and its range goes
    // from knot order - 2 to knot points - 1. For u, 5 points of order 4 give 7 knots and the
    // range 2 to 4; for v, 4 points of order 3 give 5 knots and the range 1 to 3.
    const auto fill = [](VN_NurbsDir &dir, int points, int order) {
        dir.order = order;
        dir.noPoints = points;
        dir.noKnots = points + order - 2;
        dir.knots = vn_knotsAllocate(dir.noKnots);
        for (int i = 0; i < dir.noKnots; ++i)
            dir.knots[i] = i;
        dir.start = order - 2;
        dir.end = points - 1;
    };
    fill(srf->uDir, 5, 4);
    fill(srf->vDir, 4, 3);
    srf->noPoints = 20;
    srf->points = VN_nurbsPointsAllocate(20);
    for (int i = 0; i < 20; ++i)
        srf->points[i] = {next(), next(), next(), 0.5 + i, uint32_t(i)};

    srf->uNoStep = 4;
    srf->vNoStep = 5;
    srf->uCurveDraw = 2;
    srf->vCurveDraw = 3;
    srf->uOption = 2;
    srf->vOption = 4;
    srf->autoBorder = 1;
    srf->vDir.countsBack = 1;
    srf->approxMethod = 2;
    srf->approxViewDependent = 1;
    srf->approxUseSubdiv = 1;

    srf->noTrims = srf->noProjs = 1;
    srf->trims = static_cast<VN_NurbsCompCrv **>(VN_calloc(1, sizeof(VN_NurbsCompCrv *)));
    srf->projs = static_cast<VN_NurbsCompCrv **>(VN_calloc(1, sizeof(VN_NurbsCompCrv *)));
    srf->trims[0] = sampleComposite(/*boundary=*/true);
    srf->projs[0] = sampleComposite(/*boundary=*/false);
    return srf;
}

VN_Mesh *sampleMesh()
{
    // A cube without its lid, so each of the four upper edges belongs to one polygon only.
    // Neighbouring walls run along their shared edge in opposite directions, which turns all of
    // them outwards.
    static constexpr int walls[5][4] = {{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}};

    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;
    mesh->vertices = VN_vertexAllocate(8);
    mesh->nbVertices = 8;
    for (int i = 0; i < 8; ++i) {
        // Whole-number division goes round the square: vertices 0 to 3 are (0, 0), (1, 0), (1, 1)
        // and (0, 1) at height 0, and 4 to 7 repeat them at height 1.
        mesh->vertices[i].position = {float((i + 1) / 2 % 2), float(i / 2 % 2), float(i / 4)};
        mesh->vertices[i].flags = uint16_t(i % 2);
    }
    mesh->polygons = VN_polygonAllocate(5);
    mesh->nbPolygons = 5;
    for (int i = 0; i < 5; ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        VN_polygonInitialize(&polygon, 4, walls[i][0], walls[i][1], walls[i][2], walls[i][3]);
        for (int corner = 0; corner < 4; ++corner) {
            // Texture coordinates belong to a polygon's corner, so a shared vertex gets different
            // ones in each wall.
            polygon.nodes[corner].u = next();
            polygon.nodes[corner].v = next();
            polygon.nodes[corner].color = 0xFF102030u + corner;
        }
    }
    VN_meshUpdate(mesh);
    mesh->creaseAngle = 30.0f;
    // Runs after VN_meshUpdate, which may set edge flags itself, and counts edges from 1. Bit 0x20
    // is kept as found, while 0x8 and 0x10 go through all four combinations: edge 1 gets 0x8, edge
    // 2 gets 0x10, edge 3 both and edge 4 neither.
    for (int e = 1; e <= mesh->nbEdges; ++e)
        mesh->edges[0][e].flags = uint16_t((mesh->edges[0][e].flags & 0x20) | 0x8 * (e % 4));
    return mesh;
}

// ---- Models

static void addUserData(__VN_UserNode **chain, const char *tag, const char *data)
{
    // Walks to the empty link at the end, so nodes keep the order in which they were added.
    while (*chain)
        chain = &(*chain)->next;
    *chain = vn_newUserNode(tag, 1);
    (*chain)->size = int(strlen(data));
    (*chain)->data = strdup(data);
}

static void addCluster(__VN_Model *model, const char *name, std::initializer_list<int> points)
{
    kluster *cluster = VN_klusterAddToList(model, strdup(name), /*makesElement=*/0);
    // A point of a face takes two numbers, so {-1, 0, 0, 2} makes two points, (-1, 0) and (0, 2).
    // The model must have its type by now.
    const int pairs = model->type == VN_MODELTYPE_FACE ? 2 : 1;
    cluster->nbPoints = int(points.size()) / pairs;
    cluster->indexes = static_cast<int32_t *>(VN_malloc(points.size() * sizeof(int32_t)));
    std::copy(points.begin(), points.end(), cluster->indexes);
}

static __VN_Model *addChild(__VN_Model *father, const char *name, VN_ModelType type, void *geometry)
{
    __VN_Model *model = VN_modelAllocate(name);
    model->type = type;
    // Null stands for a model without geometry, such as a joint. Otherwise the record must be of
    // the kind that type names, which a void pointer can't check.
    if (geometry)
        VN_modelAddDefinition(model, type, geometry);
    model->scal = {1.5f, 1.0f, 2.0f};
    model->vrot = {0.25f, 0.5f, 0.75f};
    model->trans = nextVector();
    VN_modelCreateParentship(father, model);
    return model;
}

static __VN_EnvSkelJnt *sampleEnvelope()
{
    __VN_EnvSkelJnt *joint = VN_envelopInfoAllocate();
    joint->level = 3;
    joint->areaLimit = next();
    // Of the 200 points only the last is not zero, so a curve that is cut short shows.
    joint->innerSwelling = {
        1, static_cast<float *>(VN_calloc(200, sizeof(float))), next(), next(), next(), next()};
    joint->innerSwelling.points[199] = 1.0f;
    joint->outerSwelling.mode = 2;

    joint->lists = VN_envelopListAllocate(nullptr);
    joint->lists->next = VN_envelopListAllocate(nullptr);
    joint->lists->next->prev = joint->lists;
    // Runs twice. The first pass fills the head and moves end to that vertex's link; the second
    // fills the link and breaks, because end has left the head. The first list gets two vertices
    // and the second is given none.
    for (envvert **end = &joint->lists->verts;
         joint->lists->verts == nullptr || end != &joint->lists->verts;) {
        *end = VN_envelopVertAllocate();
        **end = {int32_t(next()), next(), next(), next(), nullptr};
        if (end != &joint->lists->verts)
            break;
        end = &(*end)->next;
    }
    return joint;
}

// Two metaballs in groups that don't blend with each other.
static void addMetaballs(__VN_Model *top)
{
    VN_MetaSystem *system = VN_metaSystemAllocate();
    system->step = 0.125f;
    system->shown = 1;
    __VN_Model *model = addChild(top, "clay", VN_MODELTYPE_META_SYSTEM, system);
    system->owner = model;

    metaGroup *groups[2];
    for (int i = 0; i < 2; ++i) {
        VN_Metaball *ball = VN_metaballAllocate(nullptr);
        ball->weight = next();
        ball->ratio = next();
        ball->matrix[3][1] = next();
        ball->exponents[2] = next();
        ball->owner = addChild(model, i ? "right" : "left", VN_MODELTYPE_METABALL, ball);

        // Fills groups[i], which the lines below need. Ball and group then refer to each other,
        // the group through its member and the ball directly.
        VN_metaSystemAddGroup(system, i ? "B" : "A", &groups[i]);
        auto *member = static_cast<metaMember *>(VN_calloc(1, sizeof(metaMember)));
        member->ball = ball;
        groups[i]->members = member;
        ball->group = groups[i];
    }
    system->unblends = static_cast<metaUnblend *>(VN_calloc(1, sizeof(metaUnblend)));
    system->unblends->a = groups[0];
    system->unblends->b = groups[1];
}

static void addChain(__VN_Model *top)
{
    __VN_Model *root = addChild(top, "chain", VN_MODELTYPE_NULL, /*geometry=*/nullptr);
    root->role = VN_ALGO_CHAIN;
    root->chnVars = VN_dynachnvarAllocate(1);
    root->kineInfo = VN_modelKineStateAllocate();
    root->invKin = VN_invKinAllocate();
    // The number of joints matches the single bone added below.
    VN_invKinRootAllocate(root->invKin, /*nbJoints=*/1, /*is3D=*/0);

    __VN_Model *joint = addChild(root, "bone", VN_MODELTYPE_JOINT, /*geometry=*/nullptr);
    joint->role = VN_ALGO_CHAIN;
    joint->jntInfo = VN_dynajntpropAllocate();
    joint->jntInfo->friction[1] = next();
    joint->phyProps = VN_dynamatterAllocate();
    joint->phyProps->spare2 = next();
    joint->phyProps->contactKind = VN_CONTACTKIND_GEOMETRY;
    joint->invKin = VN_invKinAllocate();
    joint->invKin->prot = nextVector();
    joint->envInfo = sampleEnvelope();
    joint->envRest = static_cast<envsrt *>(VN_malloc(sizeof(envsrt)));
    *joint->envRest = {nextVector(), nextVector(), nextVector()};

    __VN_Model *effector = addChild(joint, "tip", VN_MODELTYPE_NULL, /*geometry=*/nullptr);
    effector->role = VN_ALGO_EFFECTOR;
    effector->invKin = VN_invKinAllocate();
}

static void addAppearance(__VN_Model *model)
{
    model->mtrl = static_cast<__VN_Material **>(VN_calloc(2, sizeof(__VN_Material *)));
    // The model's own count is the loop counter, so it ends at 2 and counts only slots already
    // filled.
    for (model->nbMtrl = 0; model->nbMtrl < 2; ++model->nbMtrl)
        model->mtrl[model->nbMtrl] = sampleMaterial();
    vn_textureLink(&model->txt, &model->gTxt, &model->nbTxt, sampleTexture2d("map.pic"));
    model->txt3D = sampleTexture3d();
}

__VN_Model *sampleHierarchy()
{
    __VN_Model *top = VN_modelAllocate("top");

    __VN_Model *spline = addChild(top, "curve", VN_MODELTYPE_SPLINE, sampleSpline());
    addCluster(spline, "ends", {0, 3});
    addCluster(spline, "middle", {1, 2});
    // The three tags have 4, 5 and 13 characters, and their data 6, 5 and 4.
    addUserData(&spline->userData, "CUSA", "effect");
    addUserData(&spline->userData, "_abcd", "short");
    addUserData(&spline->userData, "_a longer tag", "long");
    spline->shapeInterp = VN_SHAPES_WEIGHTED;
    spline->renderFlags = 5;
    spline->renderMode = 2;
    spline->matte = 0.5f;
    spline->matteMode = 1;
    spline->vrtUserKl = VN_klusterAllocate();
    spline->vrtUserKl->nbPoints = 2;
    spline->vrtUserKl->indexes = static_cast<int32_t *>(VN_calloc(2, sizeof(int32_t)));
    spline->vrtUserKl->indexes[1] = 3;
    // One chain for each point of vrtUserKl: the first, point 0, has no data and the second, point
    // 3, has a note.
    spline->vrtUserData = static_cast<__VN_UserNode **>(VN_calloc(2, sizeof(__VN_UserNode *)));
    addUserData(&spline->vrtUserData[1], "note", "of a point");

    __VN_Model *face = addChild(top, "sheet", VN_MODELTYPE_FACE, sampleFace(/*nurbs=*/false));
    addCluster(face, "corner", {-1, 0, 0, 2});
    addChild(top, "disc", VN_MODELTYPE_FACE, sampleFace(/*nurbs=*/true));
    addChild(top, "sail", VN_MODELTYPE_PATCH, samplePatch());
    addChild(top, "wire", VN_MODELTYPE_NURBS_CURVE, sampleCurve());
    addChild(top, "hull", VN_MODELTYPE_NURBS_SURFACE, sampleSurface());
    if (VN_Mesh *mesh = sampleMesh())
        addChild(top, "box", VN_MODELTYPE_MESH, mesh);
    addMetaballs(top);
    addChain(top);
    addAppearance(face);
    return top;
}
