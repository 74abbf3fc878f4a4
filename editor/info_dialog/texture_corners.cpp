// The dialog for the texture coordinates of each corner of a mesh, as numbers

#include <stdio.h>

#include <algorithm>
#include <span>
#include <string>
#include <tuple>
#include <vector>

#include "core/construction/model_mesh.h"
#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/own_looks.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/texture_coordinates.h"
#include "draw/overlay.h"
#include "editor/info_dialog.h"
#include "editor/ui/dialog/run_dialog.h"
#include "editor/ui/text_rows.h"

namespace
{
using enum dialogs::texture_coordinates::Item;
constexpr int orders[] = {BY_POLYGON, BY_VERTEX};

// One corner of one polygon, with a working copy of its coordinates. The polygon and node (an
// index into the polygon's nodes) lead back to the place in the mesh; vertex is the point that
// several corners may share.
struct Corner {
    int polygon, node, vertex;
    float u, v;
};

// The list and fields of the dialog, together with the marks in the views. While it exists it
// changes global drawing state and a flag in the shown mesh, both of which the destructor undoes.
// Edits go to the corners held here; the caller writes them to the mesh.
class CornerList
{
  public:
    CornerList(__VN_Dialog *dialog, VN_Mesh *shownMesh, std::vector<Corner> listed)
        : corners(std::move(listed)), dialog(dialog), mesh(shownMesh), rows(dialog, LIST)
    {
        VN_shwPol = 1; // else the views don't draw highlighted polygons
        // Also fills the list and the fields for the first time, with no corner chosen.
        sort(vn_itemIsOn(dialog, BY_VERTEX) ? BY_VERTEX : BY_POLYGON);
    }
    ~CornerList()
    {
        // Clears the flag in the mesh, which would otherwise stay highlighted after the dialog.
        highlight(/*polygon=*/-1);
        VN_shwPol = showedPolygons;
        VN_mdlDragPoint = 0;
    }
    // A copy would undo the global state a second time when destroyed.
    CornerList(const CornerList &) = delete;

    // Public so that the caller can move the result out before this object is destroyed; the
    // destructor doesn't use it.
    std::vector<Corner> corners;

    void click(int item)
    {
        if (item == LIST) {
            shown = rows.chosen();
            showCorner();
        } else if (item == BY_POLYGON || item == BY_VERTEX) {
            // Ends the mouse-free part of the choice: the order changes, but the chosen corner
            // stays chosen in its new row.
            sort(item);
        } else if ((item == APPLY || item == APPLY_TO_VERTEX) && shown >= 0) {
            apply(item == APPLY_TO_VERTEX);
        }
    }

  private:
    __VN_Dialog *dialog;
    VN_Mesh *const mesh; // the mesh that the views show
    vn_TextRows rows;
    int shown = -1, highlighted = -1; // index of a corner, and index of its polygon
    // Initialised before the constructor's body sets VN_shwPol, so it holds the value to restore.
    const int32_t showedPolygons = VN_shwPol;

    // Takes the mark off the previous polygon before it sets the new one, so this object marks one
    // polygon at most. Pass -1 to mark none.
    void highlight(int polygon)
    {
        if (highlighted >= 0)
            mesh->polygons[highlighted].flags &= uint16_t(~VN_POLYGON_HIGHLIGHTED);
        // The corners were listed from data[0], while this mesh is the shown definition, so the
        // index is checked against its own number of polygons.
        highlighted = polygon < mesh->nbPolygons ? polygon : -1;
        if (highlighted >= 0)
            mesh->polygons[highlighted].flags |= VN_POLYGON_HIGHLIGHTED;
    }

    void sort(int order)
    {
        vn_chooseRadio(dialog, orders, order);
        // Remembers the chosen corner by value, because its index is lost in the sort. The empty
        // corner is never looked up, as the search below runs only if shown is not negative.
        const Corner chosen = shown < 0 ? Corner{} : corners[size_t(shown)];
        // Polygon and node together are unique, so no two corners have equal keys and the chosen
        // one is found again for certain. By vertex, the corners (polygon 0, vertex 7), (1, 4) and
        // (0, 4) come out as (0, 4), (1, 4), (0, 7).
        const auto key = [order](const Corner &corner) {
            return order == BY_VERTEX ? std::tuple(corner.vertex, corner.polygon, corner.node)
                                      : std::tuple(corner.polygon, corner.vertex, corner.node);
        };
        std::sort(corners.begin(), corners.end(),
                  [&](const Corner &a, const Corner &b) { return key(a) < key(b); });
        for (size_t i = 0; shown >= 0 && i < corners.size(); ++i)
            if (key(corners[i]) == key(chosen)) {
                shown = int(i);
                break;
            }
        list();
        showCorner();
    }
    void list()
    {
        std::vector<std::string> texts;
        for (const Corner &corner : corners) {
            char text[80];
            snprintf(text, sizeof text, "%5d    %5d    %1.4f   %1.4f", corner.polygon, corner.vertex,
                     double(corner.u), double(corner.v));
            texts.push_back(text);
        }
        rows.set(std::move(texts));
        rows.mark([this](int row) { return row == shown; });
    }
    // Shows the numbers of the corner, and marks its vertex and polygon in the views.
    void showCorner()
    {
        const bool any = shown >= 0;
        // 7, 8, 19 and 21 are the labels and arrows of both fields.
        for (const int item : {int(APPLY), 7, 8, int(U), int(V), int(APPLY_TO_VERTEX), 19, 21})
            VN_setStateGhost(dialog, item, !any);
        const Corner corner = any ? corners[size_t(shown)] : Corner{};
        char text[64];
        snprintf(text, sizeof text, "%1.4f", double(corner.u));
        VN_setTexed(dialog, U, text);
        snprintf(text, sizeof text, "%1.4f", double(corner.v));
        VN_setTexed(dialog, V, text);
        // These globals tell the views which vertex of which node to mark; the destructor switches
        // the mark off again through VN_mdlDragPoint.
        VN_mdlDragPoint = any;
        VN_mdlGrafnode = vn_currentGrafList()->lastSelected;
        VN_mdlPnt = any ? corner.vertex : -1;
        highlight(any ? corner.polygon : -1);
    }
    // Needs a chosen corner, which click() checks. With toVertex, the other listed corners at the
    // same vertex get the values too, whichever polygon they belong to; corners that are not in
    // the list stay as they are.
    void apply(bool toVertex)
    {
        const float u = VN_getTexedFloat(dialog, U), v = VN_getTexedFloat(dialog, V);
        const int vertex = corners[size_t(shown)].vertex;
        for (size_t i = 0; i < corners.size(); ++i)
            if (toVertex ? corners[i].vertex == vertex : int(i) == shown) {
                corners[i].u = u;
                corners[i].v = v;
            }
        // The sort keys don't contain u and v, so the order and the chosen row remain right
        // without a new sort.
        list();
    }
};
} // namespace

// ---- The texture and its corners

static bool refuse(const char *reason)
{
    // Returns false so that a check can show its reason and fail in one statement.
    displayStatusWarning(reason);
    return false;
}

// The order of the checks matters: the model must exist before its type is read, and the texture
// before its method. At least one definition is required because the corners come from data[0].
static bool canBeEdited(const __VN_Model *model, const __VN_LclMap *texture, bool global)
{
    if (!model)
        return refuse("No valid item selected.");
    if (model->type != VN_MODELTYPE_MESH || model->nbdef < 1)
        return refuse("A polygon mesh object must be selected.");
    if (!texture)
        return refuse(global ? "No Global 2D Texture attached to the selected model."
                             : "No Local 2D Texture attached to the selected model.");
    if (texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION)
        return refuse("Can't convert to UV from reflection mapped texture");
    return true;
}

// Returns the corners of the selected polygons, or of all if none is selected. For a local texture, only polygons with
// its material count. For a projected texture, the coordinates are those that result from the projection.
static std::vector<Corner> cornersOf(__VN_Model *model, __VN_LclMap *texture, bool global)
{
    // Works on a copy, so that taking over the projection leaves the model unchanged if the user
    // cancels.
    const vn_MeshPtr copy(VN_meshCopy(static_cast<VN_Mesh *>(model->data[0])));
    if (!copy)
        return {};
    if (texture->method != VN_T2D_UV)
        vn_meshTakeProjection(copy.get(), model, texture, /*material=*/-1);
    const std::span<const VN_Polygon> polygons(copy->polygons, size_t(copy->nbPolygons));
    const bool anySelected = std::ranges::any_of(
        polygons, [](const VN_Polygon &each) { return each.flags & VN_POLYGON_SELECTED; });

    std::vector<Corner> corners;
    for (int i = 0; i < copy->nbPolygons; ++i) {
        const VN_Polygon &polygon = copy->polygons[i];
        if ((anySelected && !(polygon.flags & VN_POLYGON_SELECTED)) ||
            (!global && polygon.material != model->curMtrl))
            continue;
        // Nodes with a negative vertex are skipped, but k keeps the position in the polygon, so
        // the values can be written back to the right node.
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (const VN_Node &node = polygon.nodes[k]; node.vertex >= 0)
                corners.push_back({i, k, node.vertex, node.u, node.v});
    }
    return corners;
}

static __VN_LclMap *currentTexture(__VN_Model *model, bool isGlobal)
{
    // Sets the global switch between global and local textures for this one lookup; the old value
    // comes back when the function returns.
    const TemporaryValue scope(VN_globalTextures, isGlobal);
    return model ? VN_modelGetCurrentTexture(model) : nullptr;
}

void DIALOGMeshUVTxtCoord(int global)
{
    const VN_GrafList *graphs = vn_currentGrafList();
    __VN_GrafNode *node = graphs ? graphs->lastSelected : nullptr;
    if (!node)
        return displayStatusWarning("A model must be selected.");
    __VN_Model *model = vn_modelOf(node);
    // The model may still be null here; the lookup then gives null, and canBeEdited refuses the
    // model first.
    __VN_LclMap *texture = currentTexture(model, global);
    if (!canBeEdited(model, texture, global))
        return;
    std::vector<Corner> corners = cornersOf(model, texture, global);
    if (corners.empty())
        return displayStatusWarning("None of the selected polygons use the current material");
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;

    if (texture->method != VN_T2D_UV)
        displayStatusWarning("Associated Model will be converted to UV.");
    VN_setItemTitle(dialog, PICTURE, texture->picName ? texture->picName : "");
    int item = 0;
    {
        dialog->ownWindow = 1; // the views below show the corner
        // Must be destroyed before the dialog closes, as its rows belong to the dialog; the
        // enclosing block sees to that.
        CornerList list(dialog, static_cast<VN_Mesh *>(model->definition), std::move(corners));
        VN_dialDraw(dialog, VN_DIALOG_FIRST_DRAWING);
        while (item != OK && item != CANCEL) {
            item = VN_dialogGetEvent(dialog);
            list.click(item);
        }
        corners = std::move(list.corners);
    }
    VN_dialogClose(dialog);
    if (item == OK) {
        // Both branches have to run before the corners are written. A texture with another method
        // is first switched to texture coordinates, as the edited values would have no meaning
        // under a projection.
        if (texture->method == VN_T2D_UV)
            VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_GEOMETRY);
        else
            vn_useTextureCoordinates(texture, model);
        auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
        // Writes back each listed corner, edited or not. For a projected texture, the unedited
        // ones carry the coordinates that the projection gave.
        for (const Corner &corner : corners) {
            VN_Node &node = mesh->polygons[corner.polygon].nodes[corner.node];
            node.u = corner.u;
            node.v = corner.v;
        }
        vn_meshChanged(mesh);
        // The loop changed data[0] only; this passes the new corner coordinates on to the model's
        // other definitions.
        VN_meshUpdateDefinitions(model, mesh, VN_CORNER_TEXTURE);
        VN_texture2DSetDirty(texture);
        VN_modelTouchDefinition(model);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        VN_cleanUpTriangle(/*onlySelected=*/1);
    }
    vn_checkScene();
}
