// Writes the models that views use as icons for spot lights, point lights, cameras and custom effects. Spots and
// cameras point along -Z.
//
//     icon_models rsrc

#include <cmath>
#include <stdio.h>
#include <string>
#include <vector>

#include "core/database/elementfile.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/system/vector_operators.h"
#include "samples/usage.h"

// A ring of corners at `along` on the axis of a solid. Sections must be in ascending order, or the solid is inside out.
struct Section {
    float along, width, height;
};

struct Solid {
    int sides;
    VN_Vector position;
    bool upright; // the axis is Y, otherwise Z
    std::vector<Section> sections;
};

static VN_Vector cornerOf(const Solid &solid, const Section &section, int side)
{
    // Scaled so that a box has the full width and height.
    const double angle = 2 * M_PI * (side + 0.5) / solid.sides, size = 0.5 / std::cos(M_PI / solid.sides);
    const auto x = float(section.width * size * std::cos(angle)),
               y = float(section.height * size * std::sin(angle));
    const VN_Vector corner = solid.upright ? VN_Vector{y, section.along, x} : VN_Vector{x, y, section.along};
    return solid.position + corner;
}

static void addSolid(const Solid &solid, VN_Vertex *&vertex, VN_Polygon *&polygon, int first)
{
    const int sides = solid.sides, rings = int(solid.sections.size());
    for (const Section &section : solid.sections)
        for (int i = 0; i < sides; ++i)
            (vertex++)->position = cornerOf(solid, section, i);

    for (int ring = 0; ring + 1 < rings; ++ring)
        for (int i = 0; i < sides; ++i) {
            const int a = first + ring * sides + i, b = first + ring * sides + (i + 1) % sides;
            VN_polygonInitialize(polygon++, 4, a, b, b + sides, a + sides);
        }

    VN_Polygon *back = polygon++, *front = polygon++;
    for (VN_Polygon *end : {back, front}) {
        end->nbNodes = sides;
        end->nodes = VN_polygonNodeAllocate(sides);
    }
    for (int i = 0; i < sides; ++i) {
        back->nodes[i].vertex = first + sides - 1 - i;
        front->nodes[i].vertex = first + (rings - 1) * sides + i;
    }
}

static __VN_Model *makeModel(const char *name, const std::vector<Solid> &solids)
{
    VN_Mesh *mesh = VN_meshAllocate();
    for (const Solid &solid : solids) {
        const int rings = int(solid.sections.size());
        mesh->nbVertices += rings * solid.sides;
        mesh->nbPolygons += (rings - 1) * solid.sides + 2;
    }
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);

    VN_Vertex *vertex = mesh->vertices;
    VN_Polygon *polygon = mesh->polygons;
    for (const Solid &solid : solids)
        addSolid(solid, vertex, polygon, int(vertex - mesh->vertices));
    VN_meshUpdate(mesh);

    return VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name);
}

int main(int count, char **arguments)
{
    if (const auto status =
            tellUsage(count, arguments, 0, 1,
                      "icon_models [FOLDER]\n"
                      "Writes the models of lights, cameras and effects, into rsrc without another folder."))
        return *status;

    const std::string folder = count > 1 ? arguments[1] : "rsrc";
    const struct {
        const char *name;
        std::vector<Solid> solids;
    } icons[] = {
        // a lamp in its shade
        {"LIGHT_ICON",
         {{8, {}, false, {{-0.5f, 1.2f, 1.2f}, {0.5f, 0.5f, 0.5f}, {1, 0.3f, 0.3f}}},
          {8, {}, false, {{-0.7f, 0.3f, 0.3f}, {-0.5f, 0.6f, 0.6f}}}}},
        // a bulb in its socket
        {"BULB_ICON",
         {{8, {}, true, {{-0.3f, 0.4f, 0.4f}, {0, 0.8f, 0.8f}, {0.3f, 0.8f, 0.8f}, {0.6f, 0.3f, 0.3f}}},
          {8, {}, true, {{-0.7f, 0.3f, 0.3f}, {-0.3f, 0.4f, 0.4f}}}}},
        // a body with its lens and two reels
        {"CAMERA_ICON",
         {{4, {}, false, {{0, 0.6f, 0.9f}, {1.6f, 0.6f, 0.9f}}},
          {4, {}, false, {{-0.6f, 0.8f, 0.6f}, {0, 0.3f, 0.3f}}},
          {4, {0, 0.75f, 1.2f}, false, {{-0.35f, 0.2f, 0.5f}, {0.35f, 0.2f, 0.5f}}},
          {4, {0, 0.75f, 0.4f}, false, {{-0.35f, 0.2f, 0.5f}, {0.35f, 0.2f, 0.5f}}}}},
        // two pyramids, tip to tip
        {"EFFECT_ICON",
         {{4, {}, true, {{-0.6f, 0.6f, 0.6f}, {-0.05f, 0.1f, 0.1f}}},
          {4, {}, true, {{0.05f, 0.1f, 0.1f}, {0.6f, 0.6f, 0.6f}}}}},
    };

    for (const auto &icon : icons) {
        __VN_Model *model = makeModel(icon.name, icon.solids);
        const std::string path = folder + "/" + icon.name;
        if (!VN_omodelBinaryWrite(path.c_str(), model, /*markSaved=*/0)) {
            fprintf(stderr, "%s.hrc can't be written.\n", path.c_str());
            return 1;
        }
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
    return 0;
}
