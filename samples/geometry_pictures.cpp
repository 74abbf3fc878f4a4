// Writes a picture of each kind of geometry: the edges of its render triangles on the left, and the smooth-shaded
// triangles on the right. Front sides are blue, back sides orange.
//
//     geometry_pictures [FOLDER]

#include <algorithm>
#include <cmath>
#include <stdio.h>
#include <stdlib.h>
#include <string>
#include <vector>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/triangles.h"
#include "core/geometry/trim/composite.h"
#include "core/matter/render/rendertri.h"
#include "core/picture/png.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"
#include "platform/gl/gl.h"
#include "samples/usage.h"
#include "samples/write_picture.h"

using Path = std::vector<VN_Vector>;

// Filled by one of the make functions and then read by the drawing code. The triangles point at
// entries of vertices, so both arrays must live equally long. writePicture takes its layout from
// whether curves is empty.
struct Shape {
    int nbVertices = 0, nbTriangles = 0;
    VN_RVertex *vertices = nullptr;
    tn *triangles = nullptr;
    std::vector<Path> curves; // drawn as lines

    Shape() = default;
    // A copy would free the same two arrays a second time.
    Shape(const Shape &) = delete;
    ~Shape()
    {
        free(vertices);
        free(triangles);
    }
};

// ---- Geometry

// A point on a curved vase that is open at the top. round: 0 to 1 for a full turn about the Z axis; height: 0 to 1
static VN_Vector onVase(double round, double height)
{
    // The sine keeps the radius between 0.25 and 0.75, even for heights outside 0 to 1, which
    // makePatch asks for.
    const double angle = 2 * M_PI * round, radius = 0.5 + 0.25 * std::sin(2 + 4.5 * height);
    return toFloat(VN_Dvector{radius * std::cos(angle), radius * std::sin(angle), 1.6 * height});
}

// Makes a ring of quadrilaterals around a star with hard edges, whose two ends are polygons with ten corners.
static void makeMesh(Shape &shape)
{
    // The vertices are the 36 * 12 = 432 of the ring, then ten corners at the bottom of the star
    // and ten at its top. The 444 polygons are 432 on the ring, the two ends and ten sides. The
    // counts must match what the loops below fill in.
    constexpr int ROUND = 36, ACROSS = 12, TIPS = 5;
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = ROUND * ACROSS + 4 * TIPS;
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    mesh->nbPolygons = ROUND * ACROSS + 2 * TIPS + 2;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);

    VN_Polygon *polygon = mesh->polygons;
    for (int i = 0; i < ROUND; ++i)
        for (int j = 0; j < ACROSS; ++j) {
            const double a = 2 * M_PI * i / ROUND, b = 2 * M_PI * j / ACROSS, r = 1 + 0.25 * std::cos(b);
            mesh->vertices[i * ACROSS + j].position =
                toFloat(VN_Dvector{r * std::cos(a), r * std::sin(a), 0.25 * std::sin(b)});
            // The remainders join the last row to the first: i = 35 gives next = 0, and j = 11
            // gives up = 0. No vertex is doubled at the seams.
            const int next = (i + 1) % ROUND * ACROSS, up = (j + 1) % ACROSS;
            VN_polygonInitialize(polygon++, 4, i * ACROSS + j, next + j, next + up, i * ACROSS + up);
        }

    const int star = ROUND * ACROSS, corners = 2 * TIPS;
    // The ends take their two places before the loop appends the sides, because each pass of that
    // loop fills one node of both ends and adds one side.
    VN_Polygon *bottom = polygon++, *top = polygon++;
    for (VN_Polygon *end : {bottom, top}) {
        end->nbNodes = corners;
        end->nodes = VN_polygonNodeAllocate(corners);
    }
    for (int i = 0; i < corners; ++i) {
        // Corners are 36 degrees apart; even ones are tips at 0.55, odd ones are notches at 0.22.
        // The ring's inner radius is 0.75, so the two shapes don't touch.
        const double a = M_PI * i / TIPS, r = i % 2 ? 0.22 : 0.55;
        for (int up = 0; up < 2; ++up)
            mesh->vertices[star + up * corners + i].position =
                toFloat(VN_Dvector{r * std::cos(a), r * std::sin(a), up * 0.4 - 0.2});
        top->nodes[i].vertex = star + corners + i;
        // The bottom runs through its corners backwards, from 9 down to 0, so that its front faces
        // down while that of the top faces up.
        bottom->nodes[i].vertex = star + corners - 1 - i;
        const int next = (i + 1) % corners;
        VN_polygonInitialize(polygon++, 4, star + i, star + next, star + corners + next, star + corners + i);
    }

    VN_meshUpdate(mesh);
    VN_convertMesh2Triangles(mesh, mesh, /*unused=*/0, /*mat=*/nullptr, /*elem=*/0, &shape.nbVertices,
                             &shape.vertices, &shape.nbTriangles, &shape.triangles);
    VN_meshDispose(&mesh);
}

// Makes a patch that is closed in U. Its front side is that of dV x dU, so V runs down to make the outside the front.
static void makePatch(Shape &shape)
{
    // Points are stored column by column: i / HIGH is the step around, and i % HIGH the step in V.
    // U is closed, so the first column isn't repeated.
    constexpr int ROUND = 8, HIGH = 7;
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = VN_SPLINETYPE_BSPLINE;
    patch->vType = VN_SPLINETYPE_CARDINAL;
    patch->vTension = 0.5f;
    patch->uClosed = 1;
    patch->uNbPoints = ROUND;
    patch->vNbPoints = HIGH;
    patch->uStep = patch->vStep = 5;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(ROUND * HIGH, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(ROUND * HIGH, sizeof(uint16_t)));
    for (int i = 0; i < ROUND * HIGH; ++i) {
        // The seven heights run from 1.25 down to -0.25 in steps of 0.25. A cardinal spline
        // doesn't reach its first and last points, so the surface itself goes from height 1 to 0.
        const VN_Vector p = onVase(double(i / HIGH) / ROUND, (HIGH - 2.0 - i % HIGH) / (HIGH - 3));
        patch->points[i] = {p.x, p.y, p.z, 1};
    }
    // Both updates get nothing but the patch, so its types, tension and points must be set before
    // them.
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    vn_patch2triangle(/*ref=*/nullptr, patch, /*unused=*/0, /*mat=*/nullptr, /*elem=*/0, &shape.nbVertices,
                      &shape.vertices, &shape.nbTriangles, &shape.triangles, /*step=*/0);
    VN_patchDispose(&patch);
}

// The spline must already be initialized, because points are appended at its current nbKey. The
// type and tension are set before the matrix is updated.
static void fillSpline(VN_Spline *spline, VN_SplineType type, bool closed, const Path &keys)
{
    spline->type = type;
    spline->closed = closed;
    spline->tension = 0.5f;
    VN_splineUpdateMatrix(spline);
    for (const VN_Vector &key : keys)
        VN_splineAddPoint(spline, spline->nbKey, &key);
    VN_splineTouch(spline);
}

// Returns 2 * tips points, counter-clockwise from the tip at angle 0, outer and inner by turns.
// With equal radii they lie on a circle: four tips give eight points, which makeTrimmed uses for
// round holes.
static Path star(int tips, double outer, double inner, double x, double y)
{
    Path keys;
    for (int i = 0; i < 2 * tips; ++i) {
        const double a = M_PI * i / tips, r = i % 2 ? inner : outer;
        keys.push_back(toFloat(VN_Dvector{x + r * std::cos(a), y + r * std::sin(a), 0}));
    }
    return keys;
}

static void makeFace(Shape &shape)
{
    VN_Face *face = VN_faceAllocate();
    fillSpline(&face->contour, VN_SPLINETYPE_CARDINAL, true, star(6, 1.0, 0.7, 0, 0));
    face->nbHoles = 2;
    // The array is raw memory, so each hole needs VN_splineInit before fillSpline can append to
    // it.
    face->holes = static_cast<VN_Spline *>(VN_calloc(2, sizeof(VN_Spline)));
    VN_splineInit(&face->holes[0]);
    VN_splineInit(&face->holes[1]);
    fillSpline(&face->holes[0], VN_SPLINETYPE_LINEAR, true, star(5, 0.35, 0.15, -0.4, 0));
    // This hole starts no further left than x = 0.05, and the other one ends at x = -0.05, so a
    // strip of the face remains between them.
    fillSpline(&face->holes[1], VN_SPLINETYPE_BSPLINE, true, star(4, 0.35, 0.2, 0.4, 0));
    VN_faceOrdinatePoints(face, /*towardsZ=*/1);
    VN_face2triangle(/*ref=*/nullptr, face, /*mat=*/nullptr, /*elem=*/0, &shape.nbVertices, &shape.vertices,
                     &shape.nbTriangles, &shape.triangles);
    VN_faceDispose(&face);
}

// Makes a vase that is closed in U. Its parameters are 0 to 12 around and 0 to 6 in height.
static VN_NurbsSrf *newVase()
{
    constexpr int ROUND = 12, HIGH = 9;
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    srf->uDir.closed = 1;
    srf->uDir.noPoints = ROUND;
    srf->vDir.noPoints = HIGH;
    srf->noPoints = ROUND * HIGH;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    for (int i = 0; i < srf->noPoints; ++i) {
        // Here the points around vary fastest, unlike in makePatch. The last row has i / ROUND = 8
        // and so height 1; the last point around is at 11/12 of a turn, as U is closed.
        const VN_Vector p = onVase(double(i % ROUND) / ROUND, double(i / ROUND) / (HIGH - 1));
        srf->points[i] = {p.x, p.y, p.z, 1, 0};
    }
    srf->uniformity = VN_KNOTS_OPEN_UNIFORM;
    // Must come before addTrim, which reads the start and end of both directions.
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// Takes over the surface and disposes of it. The caller's own pointer isn't cleared and must not
// be used afterwards.
static void showSurface(VN_NurbsSrf *srf, Shape &shape)
{
    VN_nurbs2Triangle(/*ref=*/nullptr, srf, /*mat=*/nullptr, /*elem=*/0, &shape.nbVertices, &shape.vertices,
                      &shape.nbTriangles, &shape.triangles, /*step=*/0);
    VN_nurbsSrfDispose(&srf);
}

static void makeNurbs(Shape &shape)
{
    showSurface(newVase(), shape);
}

// Adds a smooth closed trim curve near the points, which are fractions of the surface's range.
static void addTrim(VN_NurbsSrf *srf, bool boundary, int order, const Path &points)
{
    const VN_NurbsDir &u = srf->uDir, &v = srf->vDir;
    // Order 2 gives straight lines through the points themselves, which keeps corners sharp; a
    // higher order rounds them off.
    __VN_NurbsCrv *curve = VN_nurbsCompGetClosedNC(int(points.size()), order, order > 2 ? 8 : 1);
    // On the vase, the fractions (0.5, 0.5) become the parameters (6, 3). The curve is closed, so
    // callers don't repeat the first point.
    for (size_t i = 0; i < points.size(); ++i)
        curve->points[i] = {u.start + points[i].x * (u.end - u.start),
                            v.start + points[i].y * (v.end - v.start), 0, 1, 0};
    VN_NurbsCompCrv *trim = VN_nurbsCompFromCurve(curve);
    // True for a curve that keeps its inside, such as the rim or an island; false for a hole.
    trim->boundary = boundary;
    VN_nurbsSrfAddTrim(srf, trim);
    VN_nurbsCompDispose(&trim);
    VN_nurbsCrvDispose(&curve);
}

// The vase with a wavy rim, round, star-shaped and square holes, and an island in one of the holes
static void makeTrimmed(Shape &shape)
{
    VN_NurbsSrf *srf = newVase();
    Path outline = {{0, 0, 0}, {1, 0, 0}};
    // Runs back from u = 1 to u = 0 in six full waves of 16 steps, with v between 0.87 and 0.99.
    // Whole waves give both ends the same height, 0.99, so the rim meets at the seam.
    for (int i = 0; i <= 96; ++i)
        outline.push_back({1 - i / 96.0f, 0.93f + 0.06f * std::cos(float(M_PI) * i / 8), 0});
    addTrim(srf, /*boundary=*/true, /*order=*/2, outline);
    for (int i = 0; i < 4; ++i) {
        const float u = 0.125f + 0.25f * i;
        addTrim(srf, /*boundary=*/false, /*order=*/4, star(4, 0.1, 0.1, u, 0.25));
        addTrim(srf, /*boundary=*/false, /*order=*/2, star(5, 0.09, 0.04, u, 0.6));
        // The island has the centre of the round hole and half its radius, so it lies wholly
        // within it.
        addTrim(srf, /*boundary=*/true, /*order=*/4, star(4, 0.05, 0.05, u, 0.25));
        // The last square spans 0.975 to 1.025 in u, across the seam of the closed surface.
        addTrim(srf, /*boundary=*/false, /*order=*/2,
                {{u + .1f, .4f, 0}, {u + .15f, .4f, 0}, {u + .15f, .7f, 0}, {u + .1f, .7f, 0}});
    }
    showSurface(srf, shape);
}

// Splines of all four types and a NURBS curve with the same points
static void makeCurves(Shape &shape)
{
    // Rows 0 to 3 are used directly as spline types; row 4 is a B-spline converted to a NURBS
    // curve. Each row lies 0.5 below the one before.
    for (int row = 0; row < 5; ++row) {
        Path keys, path;
        for (int i = 0; i < 7; ++i)
            keys.push_back({0.4f * i, i % 2 ? 0.35f : 0.0f, -0.5f * row});
        VN_Spline *spline = VN_splineAllocate();
        fillSpline(spline, row < 4 ? VN_SplineType(row) : VN_SPLINETYPE_BSPLINE, false, keys);
        // Only the Bezier row needs handles. They are level and half as long as the 0.4 between
        // keys.
        for (int i = 0; i < spline->nbKey && row == VN_SPLINETYPE_BEZIER; ++i) {
            spline->keys[i].inHandle = keys[i] - VN_Vector{0.2f, 0, 0};
            spline->keys[i].outHandle = keys[i] + VN_Vector{0.2f, 0, 0};
        }
        __VN_NurbsCrv *curve = row < 4 ? nullptr : VN_spline2NurbsCrvKeepCP(spline);
        // Takes 101 samples, including both ends. A spline's parameter counts segments: with six
        // of them, i = 50 gives 3. The NURBS curve uses its own range instead.
        for (int i = 0; i <= 100; ++i) {
            VN_Vector point = {};
            if (curve)
                point = toFloat(VN_nurbsCrvValue(
                    curve, curve->dir.start + (curve->dir.end - curve->dir.start) * i / 100, 0));
            else
                VN_splineValue(spline, VN_splineNbSegment(spline) * i / 100.0f, &point);
            path.push_back(point);
        }
        // The order matters: writePicture draws even entries in grey as the keys, and odd ones in
        // blue as the curve.
        shape.curves.push_back(keys);
        shape.curves.push_back(path);
        VN_nurbsCrvDispose(&curve);
        VN_splineDispose(&spline);
    }
}

// ---- Pictures

using namespace gl;

static constexpr int SIDE = 640;
// Numbers of the materials that defineLight defines and drawTriangle binds. They start at 1
// because binding 0 unbinds.
enum : int { FRONT = 1, BACK = 2 };

static void defineLight()
{
    const float front[] = {AMBIENT,  0.35f, 0.55f, 0.9f, DIFFUSE,   0.35f, 0.55f, 0.9f,
                           SPECULAR, 0.3f,  0.3f,  0.3f, SHININESS, 30,    LMNULL};
    const float back[] = {AMBIENT, 0.9f, 0.5f, 0.2f, DIFFUSE, 0.9f, 0.5f, 0.2f, LMNULL};
    const float light[] = {LCOLOR, 0.8f, 0.8f, 0.8f, POSITION, -0.5f, 0.5f, 1, 0, LMNULL};
    const float model[] = {AMBIENT, 0.35f, 0.35f, 0.35f, LMNULL};
    // The third argument is the length of the array with its closing LMNULL, here 4 + 4 + 4 + 2 +
    // 1 = 15, and must change with it.
    lmdef(DEFMATERIAL, FRONT, 15, front);
    lmdef(DEFMATERIAL, BACK, 9, back);
    lmdef(DEFLIGHT, 1, 10, light);
    lmdef(DEFLMODEL, 1, 5, model);
}

// Aims the camera from above at the front, so that the shape fills the picture.
static void aimAt(const Shape &shape)
{
    // Starts inside out, so that the first point replaces both corners. The shape needs at least
    // one point; main skips empty ones.
    VN_Vector low = {1e30f, 1e30f, 1e30f}, high = {-1e30f, -1e30f, -1e30f};
    const auto grow = [&](VN_Vector p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    };
    for (int i = 0; i < shape.nbVertices; ++i)
        grow(shape.vertices[i].position);
    for (const Path &path : shape.curves)
        std::for_each(path.begin(), path.end(), grow);

    const VN_Vector centre = (low + high) * 0.5f;
    // Half the diagonal of the box, so that the shape fits however it is turned.
    const float reach = length(high - low) * 0.5f;
    mmode(MVIEWING);
    loadmatrix((const float[4][4]){{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}});
    ortho(-reach, reach, -reach, reach, -2 * reach, 2 * reach);
    // Bound while the viewing matrix is still the identity, which fixes the light to the viewer.
    // After the rotations it would turn with the shape.
    lmbind(LIGHT0, 1);
    // The last call acts on points first: they are centred, turned about Z, then tilted.
    rot(-55, 'x');
    rot(20, 'z');
    translate(-centre.x, -centre.y, -centre.z);
}

// Needs the matrix that aimAt has set. It turns the triangle's normal into view space, where the
// viewer looks along -Z, so a negative z faces away. Without perspective, one sign holds for the
// whole triangle.
static bool looksAway(const tn &triangle)
{
    float view[4][4];
    getmatrix(view);
    const VN_Vector a = triangle.vertex[0]->position;
    const VN_Vector side = cross(triangle.vertex[1]->position - a, triangle.vertex[2]->position - a);
    return side.x * view[0][2] + side.y * view[1][2] + side.z * view[2][2] < 0;
}

static void drawTriangle(const tn &triangle, bool shaded)
{
    const bool away = looksAway(triangle);
    if (shaded)
        lmbind(MATERIAL, away ? BACK : FRONT);
    bgnpolygon();
    for (const VN_RVertex *vertex : triangle.vertex) {
        // Normals of back sides are flipped towards the viewer, or the light would leave them
        // dark.
        const VN_Vector normal = away ? -vertex->normal : vertex->normal;
        n3f(&normal.x);
        v3f(&vertex->position.x);
    }
    endpolygon();
}

static void drawPath(const VN_Vector *points, int count, bool closed)
{
    closed ? bgnclosedline() : bgnline();
    for (int i = 0; i < count; ++i)
        v3f(&points[i].x);
    closed ? endclosedline() : endline();
}

static void drawWire(const Shape &shape)
{
    // First fills the triangles in the background's white, displaced in depth, so that they hide
    // the edges behind them without swallowing their own.
    displacepolygon(1);
    cpack(0xffffffff);
    for (int i = 0; i < shape.nbTriangles; ++i)
        drawTriangle(shape.triangles[i], /*shaded=*/false);
    displacepolygon(0);
    for (int i = 0; i < shape.nbTriangles; ++i) {
        const tn &triangle = shape.triangles[i];
        // cpack takes alpha, blue, green, red from the top byte down, so the first colour is
        // orange and the second blue.
        cpack(looksAway(triangle) ? 0xff2060c0 : 0xff803010);
        const VN_Vector corners[] = {triangle.vertex[0]->position, triangle.vertex[1]->position,
                                     triangle.vertex[2]->position};
        drawPath(corners, 3, /*closed=*/true);
    }
}

static bool writePicture(const std::string &path, const Shape &shape)
{
    const int win = canvas(shape.curves.empty() ? 2 * SIDE : SIDE, SIDE);
    RGBmode();
    gconfig();
    defineLight();
    // Curves need no depth test: each path is drawn after its keys and so lies over them.
    zbuffer(shape.curves.empty());
    czclear(0xffffffff, Z_FAR);

    viewport(0, SIDE - 1, 0, SIDE - 1);
    aimAt(shape);
    drawWire(shape);
    for (size_t i = 0; i < shape.curves.size(); ++i) {
        cpack(i % 2 ? 0xff803010 : 0xffb0b0b0);
        drawPath(shape.curves[i].data(), int(shape.curves[i].size()), /*closed=*/false);
    }

    if (shape.curves.empty()) {
        viewport(SIDE, 2 * SIDE - 1, 0, SIDE - 1);
        aimAt(shape);
        // Binding a lighting model switches lighting on. The wires are drawn before it, as they
        // need the plain colours of cpack.
        lmbind(LMODEL, 1);
        for (int i = 0; i < shape.nbTriangles; ++i)
            drawTriangle(shape.triangles[i], /*shaded=*/true);
        lmbind(LMODEL, 0);
    }

    // The pixels must be read before the window is closed.
    const Image picture = image(win);
    winclose(win);
    return writePng(path.c_str(), picture.width, picture.height, picture.pixels.data());
}

int main(int argc, char **argv)
{
    if (const auto status = tellUsage(argc, argv, 0, 1,
                                      "geometry_pictures [FOLDER]\n"
                                      "Writes a picture of each kind of geometry."))
        return *status;

    const struct {
        const char *name;
        void (*make)(Shape &);
    } kinds[] = {{"mesh", makeMesh},   {"patch", makePatch},     {"face", makeFace},
                 {"nurbs", makeNurbs}, {"trimmed", makeTrimmed}, {"curves", makeCurves}};
    int failed = 0;
    for (const auto &kind : kinds) {
        Shape shape;
        kind.make(shape);
        const std::string path = std::string(argc > 1 ? argv[1] : ".") + "/" + kind.name + ".png";
        // A shape with neither triangles nor curves counts as a failure, and no picture is
        // attempted.
        const bool written = (shape.nbTriangles || !shape.curves.empty()) && writePicture(path, shape);
        printf("%s: %d triangles%s\n", path.c_str(), shape.nbTriangles, written ? "" : ", NOT WRITTEN");
        failed += !written;
    }
    // Gives 1 however many pictures failed.
    return failed != 0;
}
