// Undo for the painted model: texture coordinates are saved with the clip's picture, everything else with the polygons

#include <utility>

#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/check.h"
#include "editor/paint/model_view/parts.h"

// Adds closures to two undo lists, the current clip's history and the session's modelHistory. A
// closure holds copies of the values before a change and the numbers that lead back to them, not
// pointers. When it runs, it swaps its values with the live ones, so the same step can undo and
// then redo. Where a value also has a place in the model, the view's write functions then carry it
// there.
template <class Exchange>
static void remember(VN_UndoList *list, Exchange exchange)
{
    VN_insertUndoNode(list, {sizeof exchange, std::move(exchange)});
}

// vn_viewpolys keeps its order while the view is open, so steps can store indexes.
static vn_ViewPoly &polygonAt(int index)
{
    // The cast turns a negative index into a huge number, so one comparison covers both ends of
    // the range.
    VN_CHECK(size_t(index) < vn_viewpolys.size());
    return vn_viewpolys[size_t(index)];
}

void vn_rememberCoordinates(const vn_ViewVertex &vertex)
{
    remember(&vn_paintSession->clip->history,
             [polygon = vertex.polygon, index = vertex.index, u = vertex.u, v = vertex.v]() mutable {
                 vn_ViewVertex &vertex = polygonAt(polygon).vertices[size_t(index)];
                 std::swap(vertex.u, u);
                 std::swap(vertex.v, v);
                 vn_paintWriteVertex(vertex);
             });
}

void vn_rememberMaterial(const vn_ViewPoly &polygon)
{
    remember(&vn_paintSession->clip->history, [index = polygon.index, material = polygon.material]() mutable {
        std::swap(polygonAt(index).material, material);
        // Also clears the record of the mapping shown, so the next vn_refreshCoordinates reads
        // coordinates to suit the restored material.
        vn_paintWritePolygon(polygonAt(index));
    });
}

void vn_rememberColour(const vn_ViewVertex &vertex)
{
    remember(&vn_paintSession->modelHistory,
             [polygon = vertex.polygon, index = vertex.index, colour = vertex.colour]() mutable {
                 vn_ViewVertex &vertex = polygonAt(polygon).vertices[size_t(index)];
                 std::swap(vertex.colour, colour);
                 // Reaches the mesh only while the material shows vertex colours; otherwise the
                 // colour stays in the view.
                 vn_paintWriteVertex(vertex);
             });
}

void vn_rememberTag(const vn_ViewVertex &vertex)
{
    remember(&vn_paintSession->modelHistory,
             [polygon = vertex.polygon, index = vertex.index, isTagged = vertex.isTagged]() mutable {
                 std::swap(polygonAt(polygon).vertices[size_t(index)].isTagged, isTagged);
             });
}

void vn_rememberFlags(const vn_ViewPoly &polygon)
{
    remember(&vn_paintSession->modelHistory, [index = polygon.index, isSelected = polygon.isSelected,
                                              isHighlighted = polygon.isHighlighted]() mutable {
        std::swap(polygonAt(index).isSelected, isSelected);
        std::swap(polygonAt(index).isHighlighted, isHighlighted);
    });
}

void vn_rememberShading(int material)
{
    const __VN_Model *model = vn_paintSession->model;
    if (material < 0 || material >= model->nbMtrl)
        return;
    remember(&vn_paintSession->modelHistory,
             [material, shading = int(model->mtrl[material]->shadingModel)]() mutable {
                 // Read before vn_paintSetShading overwrites it. With 2 saved and 5 in the model,
                 // the closure keeps 5 and sets 2; the next run sets 5 again.
                 const int present = vn_paintSession->model->mtrl[material]->shadingModel;
                 vn_paintSetShading(material, std::exchange(shading, present));
             });
}
