// Lays a 2D texture over rows of selected quadrilaterals. Its coordinates follow the lengths of the edges.

#include <optional>
#include <vector>

#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"
#include "dialogs/assign_2d_texture.h"
#include "draw/gl_layer.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/mesh_command/shown_meshes.h"
#include "editor/matter/current_texture.h"
#include "editor/matter/editors.h"
#include "editor/ui/dialog.h"
#include "editor/ui/menu/commands.h"

namespace
{
// A quadrilateral and one of its sides. Side i is the edge from corner i to the next one; turned(1) is the next side,
// turned(2) the opposite one.
struct QuadSide {
    int polygon, side;
    QuadSide turned(int quarters) const { return {polygon, (side + quarters) % 4}; }
};

class QuadRows
{
  public:
    explicit QuadRows(const VN_Mesh *mesh) : mesh(mesh) {}

    bool find(); // false: the selection isn't a rectangle, and the user was told
    void lay(__VN_Model *model, const vn_RowTexture &options) const;

  private:
    std::optional<QuadSide> across(const QuadSide &from, bool selectedOnly) const;
    QuadSide walk(QuadSide from, int *count) const;
    int vertexAt(const QuadSide &quad, int corner) const
    {
        return mesh->polygons[quad.polygon].nodes[(quad.side + corner) % 4].vertex;
    }

    const VN_Mesh *mesh;
    // for each quadrilateral, the side towards the next one in its row
    std::vector<std::vector<QuadSide>> rows;
};
} // namespace

// Returns the same edge as a side of the neighbouring polygon. Empty: there is none with four corners.
std::optional<QuadSide> QuadRows::across(const QuadSide &from, bool selectedOnly) const
{
    const int number = mesh->polygons[from.polygon].nodes[from.side].edge;
    if (!number)
        return {};
    const VN_Edge &edge = vn_meshEdge(mesh, number);
    const int other = number > 0 ? edge.polygon2 : edge.polygon1;
    if (other == -1 || mesh->polygons[other].nbNodes != 4 ||
        (selectedOnly && !(mesh->polygons[other].flags & VN_POLYGON_SELECTED)))
        return {};
    for (int i = 3; i >= 0; --i)
        if (mesh->polygons[other].nodes[i].edge == -number)
            return QuadSide{other, i};
    return {};
}

// Goes straight on until the selection ends or the way returns to its start. Returns the side at which it stopped.
QuadSide QuadRows::walk(QuadSide from, int *count) const
{
    const int start = from.polygon;
    *count = 1;
    for (std::optional<QuadSide> next; (next = across(from, /*selectedOnly=*/true)) && next->polygon != start;
         ++*count) {
        if (*count > mesh->nbPolygons)
            break; // a strip that crosses itself never returns to its start
        from = next->turned(2);
    }
    return from;
}

bool QuadRows::find()
{
    const auto refuse = [](const char *text) {
        VN_displayStatusError(text);
        return false;
    };

    int selected = 0, last = -1;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        if (!(mesh->polygons[i].flags & VN_POLYGON_SELECTED))
            continue;
        if (mesh->polygons[i].nbNodes != 4) {
            vn_printMessage(VN_SEVERITY_ERROR, "a %d-sided polygon is selected", mesh->polygons[i].nbNodes);
            return false;
        }
        ++selected;
        last = i;
    }
    if (last < 0)
        return false;

    // Go to one end of a column, back to the other end, and from there along the row in both directions.
    int unused, nbRows, rowLength;
    QuadSide corner = walk({last, 0}, &unused);
    corner = walk(corner.turned(2), &nbRows);
    corner = walk(corner.turned(1), &unused);
    corner = walk(corner.turned(2), &rowLength);
    if (int64_t(nbRows) * rowLength != selected)
        return refuse("the selection is not a rectangular array.");

    std::vector<char> seen(size_t(mesh->nbPolygons));
    std::optional<QuadSide> first = corner.turned(3); // towards the next row
    for (int row = 0; row < nbRows; ++row) {
        std::optional<QuadSide> current = first ? std::optional(first->turned(3)) : first;
        std::vector<QuadSide> &sides = rows.emplace_back();
        for (int i = 0; i < rowLength; ++i) {
            if (!current || !(mesh->polygons[current->polygon].flags & VN_POLYGON_SELECTED) ||
                seen[size_t(current->polygon)])
                return refuse("the selection is not valid");
            seen[size_t(current->polygon)] = 1;
            sides.push_back(*current);
            if (i + 1 < rowLength && (current = across(*current, /*selectedOnly=*/false)))
                current = current->turned(2);
        }
        if (row + 1 < nbRows && (first = across(*first, /*selectedOnly=*/false)))
            first = first->turned(2);
    }
    return true;
}

// Returns positions from 0 to 1 for points, by the distances between them. Without any distance, they are spaced
// evenly.
static std::vector<float> relativePositions(const std::vector<VN_Vector> &points)
{
    std::vector<float> distances = {0};
    for (size_t i = 1; i < points.size(); ++i)
        distances.push_back(distances.back() + length(points[i] - points[i - 1]));
    const float total = distances.back();
    for (size_t i = 0; i < distances.size(); ++i)
        distances[i] = total > 0 ? distances[i] / total : float(i) / float(distances.size() - 1);
    return distances;
}

void QuadRows::lay(__VN_Model *model, const vn_RowTexture &options) const
{
    // The lines of points between the rows, and on both sides of them
    const size_t nbRows = rows.size(), nbColumns = rows[0].size();
    std::vector<std::vector<VN_Vector>> lines(nbRows + 1), columns(nbColumns + 1);
    for (size_t line = 0; line <= nbRows; ++line) {
        const std::vector<QuadSide> &row = rows[std::min(line, nbRows - 1)];
        const int nearCorner = line < nbRows ? 3 : 2, farCorner = line < nbRows ? 0 : 1;
        for (size_t i = 0; i <= nbColumns; ++i) {
            const int vertex = i < nbColumns ? vertexAt(row[i], nearCorner) : vertexAt(row[i - 1], farCorner);
            lines[line].push_back(mesh->vertices[vertex].position);
            columns[i].push_back(mesh->vertices[vertex].position);
        }
    }
    std::vector<std::vector<float>> u, v;
    for (const auto &column : columns)
        u.push_back(relativePositions(column));
    for (const auto &line : lines)
        v.push_back(relativePositions(line));

    // Coordinates are stored for corners, not for vertices: in closed rows, both ends of the texture meet at the same
    // vertices.
    int next = 0;
    while (auto *shape = static_cast<VN_Mesh *>(VN_modelNextDefGet(model, &next))) {
        for (size_t row = 0; row < nbRows; ++row)
            for (size_t i = 0; i < nbColumns; ++i)
                for (int corner = 0; corner < 4; ++corner) {
                    const QuadSide &quad = rows[row][i];
                    const size_t line = row + (corner == 1 || corner == 2), column = i + (corner < 2);
                    if (quad.polygon >= shape->nbPolygons || shape->polygons[quad.polygon].nbNodes != 4)
                        continue;
                    VN_Node &node = shape->polygons[quad.polygon].nodes[(quad.side + corner) % 4];
                    node.u = options.flipU ? 1 - u[column][line] : u[column][line];
                    node.v = options.flipV ? 1 - v[line][column] : v[line][column];
                    if (options.swap)
                        std::swap(node.u, node.v);
                }
        vn_meshChanged(shape);
    }
}

bool vn_layTextureOnRows(__VN_Model *model, const vn_RowTexture &options, bool checkOnly)
{
    QuadRows rows(static_cast<VN_Mesh *>(model->definition));
    if (!rows.find())
        return false;
    if (!checkOnly)
        rows.lay(model, options);
    return true;
}

// ---- The command

// Returns true if accepted. withTexture: the selected polygons get their own texture
static bool askForOptions(vn_RowTexture *options, bool *withTexture)
{
    using enum dialogs::assign_2d_texture::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    int32_t *const switches[] = {&options->swap, &options->flipU, &options->flipV};
    vn_RowTexture chosen = *options;
    int32_t *const states[] = {&chosen.swap, &chosen.flipU, &chosen.flipV};
    VN_setStateItem(dialog, COORDINATES_ONLY, /*state=*/1);
    VN_setStateItem(dialog, NEW_TEXTURE, /*state=*/0);
    for (int i = 0; i < 3; ++i)
        VN_setStateItem(dialog, SWAP + i, *states[i]);
    VN_dialogDraw(dialog);

    int item;
    do {
        item = VN_dialogGetEvent(dialog);
        if (item == COORDINATES_ONLY || item == NEW_TEXTURE) {
            *withTexture = item == NEW_TEXTURE;
            VN_setStateItem(dialog, COORDINATES_ONLY, item == COORDINATES_ONLY);
            VN_setStateItem(dialog, NEW_TEXTURE, item == NEW_TEXTURE);
        } else if (item >= SWAP && item <= FLIP_V) {
            *states[item - SWAP] = !*states[item - SWAP];
            VN_setStateItem(dialog, item, *states[item - SWAP]);
        }
    } while (item != OK && item != CANCEL);
    VN_dialogClose(dialog);
    for (int i = 0; item == OK && i < 3; ++i)
        *switches[i] = *states[i];
    return item == OK;
}

// Gives the current material to the selected polygons, and only to them.
static void separateMaterial(__VN_Model *model)
{
    if (model->nbMtrl == 0)
        VN_mdlAddDefaultMaterial(model);

    const auto *mesh = static_cast<const VN_Mesh *>(model->data[0]);
    int material = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        if (mesh->polygons[i].flags & VN_POLYGON_SELECTED)
            material = mesh->polygons[i].material;
    bool isSeparate = true;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        isSeparate = isSeparate && bool(mesh->polygons[i].flags & VN_POLYGON_SELECTED) ==
                                       (mesh->polygons[i].material == material);

    if (!isSeparate) {
        if (vn_newPolygonIndex(/*openEditor=*/0) && VN_mdlAddDefaultMaterial(model)) {
            VN_cleanUpTriangle(/*onlySelected=*/1);
            vn_currentPolygonIndex();
        }
    } else if (material < 0 || material >= model->nbMtrl) {
        vn_printMessage(VN_SEVERITY_STATUS, "Material #%d is invalid for mode", material);
    } else {
        vn_modelMakeMaterialCurrent(model, material);
    }
}

void TARN_t2dAutoAssign()
{
    const VN_GrafList *list = vn_currentGrafList();
    __VN_Model *model = list && list->lastSelected ? vn_modelOf(list->lastSelected) : nullptr;
    if (!vn_modelIsMesh(model))
        return displayStatusWarning("One mesh must be selected.");

    static vn_RowTexture options; // kept for the next time
    bool withTexture = false;
    if (!askForOptions(&options, &withTexture) || !vn_layTextureOnRows(model, options, /*checkOnly=*/true))
        return;

    if (withTexture) {
        separateMaterial(model);
        VN_t2dSetDefaultMethod(VN_T2D_UV);
        VN_txt2dDialog(/*scope=*/0);
        VN_t2dSetDefaultMethod(VN_T2D_XY);
        VN_textureSetLocal();
        vn_markCommand("use local textures", /*on=*/true);
        vn_markCommand("use global textures", /*on=*/false);
        VN_currentCurrentMap(VN_shwTxt, /*verbose=*/0);
    }
    VN_modelSaveHistoryGeometry(list->lastSelected, VN_GEOTARGET_GEOMETRY);
    vn_layTextureOnRows(model, options, /*checkOnly=*/false);
    vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
    VN_glDeleteDispList(model);
    VN_removeTriangle(model, VN_MODEL_ALONE);
}
