// Copies texture coordinates and colours from one selected polygon to others, and moves them around the corners of a
// polygon

#include <algorithm>

#include "core/matter/material.h"
#include "editor/paint/model_view/parts.h"
#include "editor/paint/picture_view.h"
#include "editor/ui/event.h"

// The copied polygon. Without corners: nothing was copied yet
struct CopiedPolygon {
    vn_ViewPoly polygon;
    bool hasColours = false;
};
static CopiedPolygon copied;

// Another model may not have the polygon's material.
void vn_forgetCopiedPolygon()
{
    copied = {};
}

// No colours are changed during a preview, as its end restores the previous ones.
static bool canChangeColours()
{
    return !vn_paintSession->previewsVertices;
}

// Changes of texture coordinates are undone with the clip's picture, those of colours with the polygons.
template <class Change>
static void forSelected(bool coordinates, bool colours, const Change &change)
{
    VN_UndoList *ofCoordinates = &vn_paintSession->clip->history, *ofColours = &vn_paintSession->modelHistory;
    if (coordinates)
        VN_startRemember(ofCoordinates);
    if (colours)
        VN_startRemember(ofColours);
    for (vn_ViewPoly &polygon : vn_viewpolys)
        if (polygon.isSelected && !polygon.vertices.empty())
            change(polygon);
    if (coordinates)
        VN_stopRemember(ofCoordinates);
    if (colours)
        VN_stopRemember(ofColours);
    vn_paintOverlaysRedraw();
    vn_paintElemDraw();
}

static void setVertex(vn_ViewVertex *vertex, float u, float v)
{
    vn_rememberCoordinates(*vertex);
    vertex->u = u;
    vertex->v = v;
    vn_paintWriteVertex(*vertex);
}

static void setVertex(vn_ViewVertex *vertex, uint32_t colour)
{
    vn_rememberColour(*vertex);
    vertex->colour = colour;
    vn_paintWriteVertex(*vertex);
}

// ---- Copy and paste

void vn_paintPolygonAttribCopy()
{
    const auto selected = std::ranges::find_if(vn_viewpolys, &vn_ViewPoly::isSelected);
    if (selected != vn_viewpolys.end())
        copied = {*selected, vn_showsVertexColours(selected->material)};
}

bool vn_paintPolygonAttribCanPaste(bool coordinates, bool colours)
{
    return !copied.polygon.vertices.empty() && ((coordinates && copied.polygon.ownsCoordinates) ||
                                                (colours && copied.hasColours && canChangeColours()));
}

// Returns the average coordinates of the copied polygon, for corners that it doesn't have.
static std::pair<float, float> meanCoordinates()
{
    float u = 0, v = 0;
    for (const vn_ViewVertex &vertex : copied.polygon.vertices) {
        u += vertex.u;
        v += vertex.v;
    }
    const auto count = float(copied.polygon.vertices.size());
    return {u / count, v / count};
}

static void copyMaterialTo(vn_ViewPoly *polygon)
{
    if (polygon->material == copied.polygon.material)
        return;
    vn_rememberMaterial(*polygon);
    if (!polygon->ownsCoordinates)
        vn_useOwnCoordinates(polygon);
    polygon->material = copied.polygon.material;
    vn_paintWritePolygon(*polygon);
}

void vn_paintPolygonAttribPaste(bool coordinates, bool colours)
{
    if (!vn_paintPolygonAttribCanPaste(coordinates, colours))
        return;
    coordinates = coordinates && copied.polygon.ownsCoordinates;
    colours = colours && copied.hasColours && canChangeColours();
    const std::vector<vn_ViewVertex> &from = copied.polygon.vertices;
    const auto [u, v] = meanCoordinates();
    forSelected(coordinates, colours, [&](vn_ViewPoly &polygon) {
        if (coordinates)
            copyMaterialTo(&polygon);
        if (colours && !vn_showsVertexColours(polygon.material)) {
            vn_rememberShading(polygon.material);
            vn_paintSetShading(polygon.material, VN_SHADING_VERTEX_COLOUR);
        }
        for (size_t i = 0; i < polygon.vertices.size(); ++i) {
            vn_ViewVertex *vertex = &polygon.vertices[i];
            if (coordinates)
                i < from.size() ? setVertex(vertex, from[i].u, from[i].v) : setVertex(vertex, u, v);
            if (colours)
                setVertex(vertex, from[i % from.size()].colour);
        }
    });
}

// ---- Rotating and mirroring

// Each corner takes the attributes of another one, whose number is source(the corner's number, the polygon).
template <class Source>
static void exchangeCorners(const Source &source)
{
    const bool coordinates = vn_paintSession->pastesCoordinates,
               colours = vn_paintSession->pastesColours && canChangeColours();
    forSelected(coordinates, colours, [&](vn_ViewPoly &polygon) {
        const std::vector<vn_ViewVertex> before = polygon.vertices;
        for (vn_ViewVertex &vertex : polygon.vertices) {
            const vn_ViewVertex &from = before[source(size_t(vertex.index), polygon) % before.size()];
            if (coordinates && polygon.ownsCoordinates)
                setVertex(&vertex, from.u, from.v);
            if (colours && vn_showsVertexColours(polygon.material))
                setVertex(&vertex, from.colour);
        }
    });
}

void vn_paintPolygonAttribRotate(int button)
{
    if (button == VN_buttonRight)
        return;
    exchangeCorners([button](size_t i, const vn_ViewPoly &polygon) {
        return button == VN_buttonLeft ? i + 1 : i + polygon.vertices.size() - 1;
    });
}

// Returns the first corner of the edge that is highest in the texture.
static size_t topEdge(const vn_ViewPoly &polygon)
{
    const std::vector<vn_ViewVertex> &corners = polygon.vertices;
    const size_t count = corners.size(),
                 top = size_t(std::ranges::max_element(corners, {}, &vn_ViewVertex::v) - corners.begin());
    const size_t before = (top + count - 1) % count, behind = (top + 1) % count;
    return corners[behind].v < corners[before].v ? before : top;
}

// Mirrors about the middle of an edge: with the left button the top one, with the middle button the one before it.
void vn_paintPolygonAttribMirror(int button)
{
    if (button == VN_buttonRight)
        return;
    exchangeCorners([button](size_t i, const vn_ViewPoly &polygon) {
        const size_t count = polygon.vertices.size(), first = topEdge(polygon);
        return 2 * first + (button == VN_buttonLeft ? 1 : 2 * count - 1) + count - i;
    });
}
