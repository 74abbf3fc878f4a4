// Overlays of surfaces: normals, selected polygons, and curves on NURBS surfaces.

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "core/database/settings.h"
#include "core/geometry/bound.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/algo_type.h"
#include "core/model/control_points.h"
#include "core/model/graflist/colour.h"
#include "core/model/model.h"
#include "core/system/genlist.h"
#include "core/system/vector_operators.h"
#include "draw/colours.h"
#include "draw/geometry.h"
#include "draw/graphic_start.h"
#include "draw/icons.h"
#include "draw/overlay/parts.h"
#include "draw/overlay/segments.h"
#include "platform/gl/gl.h"

// Draws overlays over surfaces: normals as short lines, marked mesh polygons as patterned fills,
// and curves that lie on a NURBS surface. The public functions take a model or surface, and the
// kind of model or list decides how the untyped data is cast before a helper draws it. Mesh, face
// and NURBS normals pass through addNormal, which turns them round when VN_rightHand is off, and
// are gathered in a vn_Segments that must be drawn at the end. Marked polygons are gathered
// likewise in Triangles, which hands back those it cannot take. Patterns and matrices are shared
// drawing state, so whoever changes them puts them back.
static void addNormal(vn_Segments *normals, const VN_Vector &position, const VN_Vector &normal)
{
    normals->add(position, VN_rightHand ? position + normal : position - normal);
}

// ---- Meshes

static void drawCornerNormals(const VN_Mesh &mesh)
{
    // Has to come before the loop, which reads corner.normal straight from the nodes.
    vn_meshNeedCornerNormals(&mesh);
    vn_Segments normals;
    // A vertex shared by several polygons gets a line for each corner, so differing normals at an
    // edge show. A corner with a negative vertex number has no position and is skipped.
    for (int i = 0; i < mesh.nbPolygons; ++i)
        for (int k = 0; k < mesh.polygons[i].nbNodes; ++k)
            if (const VN_Node &corner = mesh.polygons[i].nodes[k]; corner.vertex >= 0)
                addNormal(&normals, mesh.vertices[corner.vertex].position, corner.normal);
    normals.draw();
}

// Whether the quadrangle is convex, seen along the axis in which it is flattest. The drawing layer cuts convex
// quadrangles into two triangles, along the line from the first corner to the third
static bool isConvex(const std::array<VN_Dvector, 4> &corners)
{
    const auto coordinatesOf = [](const VN_Dvector &v) { return std::array{v.x, v.y, v.z}; };
    // The cross product of the diagonals is perpendicular to the quadrangle even if its corners
    // are not quite in one plane. For the unit square (0,0), (1,0), (1,1), (0,1) it is (0,0,2).
    const auto normal = coordinatesOf(cross(corners[2] - corners[0], corners[3] - corners[1]));
    size_t flat = 2;
    for (size_t k = 0; k < 3; ++k)
        if (std::abs(normal[k]) > std::abs(normal[flat]))
            flat = k;
    for (size_t i = 0; i < 4; ++i) {
        const VN_Dvector &here = corners[(i + 1) % 4];
        // Each corner must turn the same way as the whole. The corners (0,0), (4,0), (1,1), (0,4)
        // give a normal of 8 but a turn of -8 at (1,1), so they are not convex. The negated test
        // also refuses zero, as from three corners in line or a doubled corner, and NaN.
        if (!(coordinatesOf(cross(here - corners[i], corners[(i + 2) % 4] - here))[flat] * normal[flat] > 0))
            return false;
    }
    return true;
}

namespace
{
// Triangles of a mesh that are drawn together, with each vertex only once
class Triangles
{
  public:
    // The start value -1 lies below `first`, so every vertex counts as not yet stored.
    explicit Triangles(const VN_Mesh &mesh) : mesh(mesh), numbers(size_t(mesh.nbVertices), -1) {}

    // Returns false if the polygon has to be drawn by itself
    bool add(const VN_Polygon &polygon)
    {
        const int count = polygon.nbNodes;
        if (count != 3 && count != 4)
            return false;
        std::array<VN_Dvector, 4> corners;
        for (int k = 0; k < count; ++k) {
            if (polygon.nodes[k].vertex < 0)
                return false;
            corners[size_t(k)] = toDouble(mesh.vertices[polygon.nodes[k].vertex].position);
        }
        if (count == 4 && !isConvex(corners))
            return false;

        // All refusals come before this step, so a refused polygon leaves no vertices or triangles
        // behind.
        std::array<uint32_t, 4> indexes = {};
        for (int k = 0; k < count; ++k)
            indexes[size_t(k)] = indexOf(polygon.nodes[k].vertex);
        // A fan from the first corner: a triangle gives 0,1,2 and a quadrangle adds 0,2,3.
        for (size_t k = 2; k < size_t(count); ++k)
            triangles.insert(triangles.end(), {indexes[0], indexes[k - 1], indexes[k]});
        constexpr size_t MOST = 1 << 18; // the largest number of vertices in one array
        // Tested only after a whole polygon is stored, because its indexes must all refer to the
        // same array.
        if (vertices.size() >= MOST)
            draw();
        return true;
    }

    void draw()
    {
        // Must run before the vertices are moved out, as it needs their count. Raising `first`
        // makes all earlier numbers stale without clearing the table: after an array of 262144
        // vertices, a vertex numbered 5 is below `first` and is stored again when next used.
        first += int(vertices.size());
        if (!triangles.empty())
            gl::drawarrays(gl::keepArrays(std::exchange(vertices, {}), std::exchange(triangles, {})),
                           gl::ARRAY_PLAIN);
    }

  private:
    uint32_t indexOf(int vertex)
    {
        int &number = numbers[size_t(vertex)];
        // Covers both a vertex never used (-1) and one that went out with an earlier array.
        if (number < first) {
            const VN_Vector &at = mesh.vertices[vertex].position;
            // Taken before push_back, when the size is still the place the new vertex will get.
            // `number` is a reference, so this also records it in the table.
            number = first + int(vertices.size());
            vertices.push_back({{at.x, at.y, at.z}, {}, {}, 0});
        }
        return uint32_t(number - first);
    }

    const VN_Mesh &mesh;
    std::vector<gl::Arrays::Vertex> vertices;
    std::vector<uint32_t> triangles; // three vertices for each
    std::vector<int> numbers;        // of the mesh's vertices, counted through all arrays
    int first = 0;                   // the first number in the present arrays
};
} // namespace

// Draws the marked polygons in one array, since a mesh may have a million of them.
static void drawPolygons(const VN_Mesh &mesh, std::span<const int32_t> marked, int pattern, bool highlighted)
{
    // The negations reduce the masked flag to true or false, so it can be compared with
    // `highlighted` whichever bit it is.
    const auto isWanted = [&](int32_t number) {
        return !(mesh.polygons[number].flags & VN_POLYGON_HIGHLIGHTED) == !highlighted;
    };
    // Saves building a table as long as the mesh's vertex list when there is nothing to draw; this
    // includes an empty `marked`.
    if (std::ranges::none_of(marked, isWanted))
        return;

    gl::setpattern(pattern);
    Triangles triangles(mesh);
    for (const int32_t number : marked) {
        const VN_Polygon &polygon = mesh.polygons[number];
        // The order matters: an unwanted polygon must not reach add(), which would store it. Only
        // wanted polygons that add() refuses go on to be drawn singly.
        if (!isWanted(number) || triangles.add(polygon))
            continue;
        gl::bgnpolygon();
        // Stops at the first corner without a vertex and keeps those before it.
        for (int k = 0; k < polygon.nbNodes && polygon.nodes[k].vertex >= 0; ++k)
            gl::v3f(&mesh.vertices[polygon.nodes[k].vertex].position.x);
        gl::endpolygon();
    }
    // Draws what is left since the last full array; without it those polygons would be missing.
    triangles.draw();
}

void vn_drawSelectedPolygons(const __VN_Model *model)
{
    auto &mesh = *static_cast<VN_Mesh *>(model->definition);
    const vn_Numbers marked = vn_meshMarkedPolygons(&mesh);
    VN_winColour(VN_select6WM);
    // Two passes, since the pattern applies to all that is drawn while it is set. Together they
    // cover each marked polygon once.
    drawPolygons(mesh, *marked, VN_PATTERN_CHECKED, /*highlighted=*/false);
    drawPolygons(mesh, *marked, VN_PATTERN_DIAGONAL, /*highlighted=*/true);
    gl::setpattern(0);
}

// Draws one centre for each group of selected polygons: the polygons of a group have the same frame.
void vn_drawPolygonCentres(const __VN_Model *model)
{
    std::set<std::array<float, 16>> drawn;
    const auto &mesh = *static_cast<const VN_Mesh *>(model->definition);
    for (const __VN_MeshListNode *node = mesh.polygonList; node; node = node->next) {
        std::array<float, 16> frame;
        std::copy_n(&node->frame[0][0], 16, frame.begin());
        // Frames are compared number by number, so even a tiny difference gives a second centre.
        if (!drawn.insert(frame).second)
            continue;
        gl::pushmatrix();
        gl::multmatrix(node->frame);
        VN_drawPolyCenter();
        gl::popmatrix();
    }
}

// ---- Faces and NURBS surfaces

// The normal starts at the middle of the outer contour
static void drawFaceNormal(VN_Face *face)
{
    vn_PointRun contour;
    if (!vn_pointRun(face, VN_MODELTYPE_FACE, /*runIndex=*/0, &contour) || contour.count < 1)
        return;

    VN_Vector normal = {0, 0, 0};
    VN_Bound box = vn_emptyBound;
    for (int i = 0; i < contour.count; ++i) {
        const VN_Vector a = vn_readPosition(contour, i),
                        b = vn_readPosition(contour, (i + 1) % contour.count);
        // Summing the cross products round the closed contour gives a vector perpendicular to it,
        // also for a concave contour. For the unit square the terms are 0, 1, 1, 0, so the sum is
        // (0,0,2), and its length is twice the area. The modulo joins the last point to the first.
        normal += cross(a, b);
        vn_include(&box, a);
    }
    VN_vectorNormalize(&normal);
    vn_Segments normals;
    addNormal(&normals, vn_middleOf(box), normal);
    normals.draw();
}

namespace
{
// The knots of one direction that bound its spans
struct Spans {
    // An open direction skips the outer knots. With order 4 and the knots 0,0,0,1,1,1, first is 2
    // and last is 3, which leaves one span, from 0 to 1. A closed direction uses all knots.
    explicit Spans(const VN_NurbsDir &dir)
        : dir(dir), first(dir.closed ? 0 : dir.order - 2),
          last(dir.noKnots - (dir.closed ? 1 : dir.order - 1))
    {
    }
    // Reads the knot after `span`, so `span` must stay below `last`.
    double middle(int span) const { return (dir.knots[span] + dir.knots[span + 1]) / 2; }

    const VN_NurbsDir &dir;
    const int first, last;
};
} // namespace

static void drawSpanNormals(const VN_NurbsSrf &surface)
{
    // Spans takes knot indexes from the order and number of knots, so both directions are checked
    // first.
    if (!vn_nurbsDirValid(&surface.uDir) || !vn_nurbsDirValid(&surface.vDir))
        return;

    const Spans u(surface.uDir), v(surface.vDir);
    vn_Segments normals;
    // One normal for each pair of spans: 3 by 2 spans give 6. A span between equal knots gets one
    // too, at that knot.
    for (int i = u.first; i < u.last; ++i)
        for (int k = v.first; k < v.last; ++k) {
            VN_Dvector normal = {0, 0, 0};
            const VN_Dvector position = VN_nurbsSrfValueAndNormal(&surface, u.middle(i), v.middle(k), &normal,
                                                                  /*row=*/nullptr, /*rowDerivative=*/nullptr);
            addNormal(&normals, toFloat(position), toFloat(normal));
        }
    normals.draw();
}

void vn_drawNormals(__VN_Model *model)
{
    if (model->role == VN_ALGO_CUS_ICON)
        return; // the model only stands for an effect

    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return drawCornerNormals(*static_cast<VN_Mesh *>(model->definition));
    case VN_MODELTYPE_PATCH:
        return VN_patchDrawNormal(static_cast<VN_Patch *>(model->definition));
    case VN_MODELTYPE_FACE:
        return drawFaceNormal(static_cast<VN_Face *>(model->definition));
    case VN_MODELTYPE_NURBS_SURFACE:
        return drawSpanNormals(*static_cast<VN_NurbsSrf *>(model->definition));
    default:
        return;
    }
}

// ---- Curves on a NURBS surface

static void addPoint(const VN_NurbsSrf &surface, double u, double v)
{
    // The caller must have begun a line. v3d reads x, y and z from the address of x.
    const VN_Dvector point = VN_nurbsSrfValue(&surface, u, v);
    gl::v3d(&point.x);
}

static void drawPreview(const VN_NurbsSrf &surface, const CurveOrient &curve)
{
    // Each piece is a line of its own, and `closed` holds for all of them.
    for (const auto &piece : curve.pieces) {
        (curve.closed ? gl::bgnclosedline : gl::bgnline)();
        for (const VN_Dpoint2D &point : piece)
            addPoint(surface, point.u, point.v);
        (curve.closed ? gl::endclosedline : gl::endline)();
    }
}

static void drawTrim(const VN_NurbsSrf &surface, const __VN_NurbsCrv &curve)
{
    (curve.dir.closed ? gl::bgnclosedline : gl::bgnline)();
    // Joins the surface points at the control points' x and y, taken as u and v; the curve between
    // them is not evaluated.
    for (int i = 0; i < curve.dir.noPoints; ++i)
        addPoint(surface, curve.points[i].x, curve.points[i].y);
    (curve.dir.closed ? gl::endclosedline : gl::endline)();
}

void vn_drawCurvesOnSurface(const VN_NurbsSrf &surface)
{
    // The first list wins if both exist. The lists hold different element types, so the cast below
    // must depend on the same test.
    const GenList *list = surface.curveList1 ? surface.curveList1 : surface.curveList2;
    const GenListElem *elem = list ? list->head : nullptr;
    // Ends at the count or at the end of the chain, whichever comes first.
    for (int i = 0; elem && i < list->count; ++i, elem = elem->next) {
        if (surface.curveList1) {
            const auto *curve = static_cast<const CurveOrient *>(elem->data);
            if (!curve->excluded)
                drawPreview(surface, *curve);
        } else if (const auto *curve = static_cast<const __VN_NurbsCrv *>(elem->data);
                   !(curve->flags & VN_NURBS_PLAIN)) {
            drawTrim(surface, *curve);
        }
    }
}

void vn_drawPickedLines(const VN_NurbsSrf &surface)
{
    enum { ALONG_V, ALONG_U, BOTH };
    // The values serve both to compare with pickDirection and as the argument for the extraction.
    // BOTH lets the two passes through.
    for (const int direction : {ALONG_V, ALONG_U}) {
        if (!surface.highlighted || (surface.pickDirection != BOTH && surface.pickDirection != direction))
            continue;
        // A line along v keeps u fixed, and so starts from pickU; one along u takes pickV.
        __VN_NurbsCrv *line = VN_nurbsSrfExtractCurve(
            &surface, direction == ALONG_V ? surface.pickU : surface.pickV, direction);
        if (!line)
            continue;
        if (!VN_shwSrf)
            line->dir.order = 2; // if the net of control points is shown, the line follows the net too
        VN_nurbsCrvDraw(line);
        // The extracted curve is owned here and must be disposed of in each pass that got one.
        VN_nurbsCrvDispose(&line);
    }
}
