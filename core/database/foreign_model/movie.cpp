/*
 * Turns a Movie.BYU file into a hierarchy of models with one mesh for each usable part. readFile
 * first loads the whole text into a File and checks each index, so that meshOf can use them
 * without looking again. vn_movieToVantor then leaves out parts with unsuitable polygons, builds
 * the others, and hangs them below the first one built.
 */
#include <algorithm>
#include <vector>

#include "core/database/foreign_model.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/words.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/vector.h"

// Movie.BYU files contain the numbers of parts, vertices and polygons, the first and last polygon of each part, the
// vertices, and the polygons, whose last corner is negative. All indexes count from 1.

namespace
{
// Numbers of polygons as in the file: they count from 1, and last is included. After readFile, 1
// <= first <= last <= number of polygons.
struct Part {
    int first, last;
};

// Corners in polygons count from 0, unlike the numbers in parts.
struct File {
    std::vector<Part> parts;
    std::vector<VN_Vector> vertices;
    std::vector<std::vector<int>> polygons;
};
} // namespace

// Null: the file is valid; else a text about the fault
static const char *readFile(Words &words, File *file)
{
    constexpr const char *invalid = "Invalid file";
    int parts, vertices, polygons;
    if (!words.readNumber(&parts) || !words.readNumber(&vertices) || !words.readNumber(&polygons))
        return invalid;
    const char *missing = parts < 1      ? "Need at least one object"
                          : vertices < 3 ? "Need at least three nodes"
                          : polygons < 1 ? "Need at least one polygon"
                                         : nullptr;
    if (missing)
        return missing;
    // Whatever else stands on the line with the three counts is ignored.
    words.skipLine();

    // Memory is allocated while parts are read, since a damaged file may announce any number.
    for (Part part; parts > 0; --parts, file->parts.push_back(part))
        if (!words.readNumber(&part.first) || !words.readNumber(&part.last) || part.first < 1 ||
            part.last > polygons || part.first > part.last)
            return invalid;
    // The loop below counts vertices down to 0, but the corners are still to be checked against
    // the full number.
    const int nbVertices = vertices;
    for (VN_Vector position; vertices > 0; --vertices, file->vertices.push_back(position))
        if (!words.readNumber(&position.x) || !words.readNumber(&position.y) ||
            !words.readNumber(&position.z))
            return invalid;
    for (; polygons > 0; --polygons) {
        // May throw. Only vectors hold memory at this point, and they free themselves.
        vn_throwIfStopped();
        std::vector<int> corners;
        // The negative number ends the polygon and loses its sign: "1 2 -3" becomes the corners 0,
        // 1 and 2.
        for (int corner = 1; corner > 0;) {
            if (!words.readNumber(&corner) || corner == 0 || corner > nbVertices || corner < -nbVertices)
                return invalid;
            corners.push_back(std::abs(corner) - 1);
        }
        file->polygons.push_back(std::move(corners));
    }

    return nullptr;
}

static VN_Mesh *meshOf(const File &file, const Part &part)
{
    // Finds the range of vertices that the part uses. The mesh gets a copy of the whole range,
    // including vertices in between that the part doesn't use. With corners from 4 to 9 it has 9 -
    // 4 + 1 = 6 vertices, and corner 4 becomes 0.
    int lowest = int(file.vertices.size()), highest = 0;
    for (int i = part.first - 1; i < part.last; ++i)
        for (const int corner : file.polygons[i]) {
            lowest = std::min(lowest, corner);
            highest = std::max(highest, corner);
        }

    const int nbVertices = highest - lowest + 1, nbPolygons = part.last - part.first + 1;
    // Owns the mesh until the end, since vn_allocated may throw in between. Each count is set only
    // after its array exists, so a mesh given up halfway never claims vertices or polygons that it
    // lacks.
    vn_MeshPtr made(vn_allocated(VN_meshAllocate()));
    VN_Mesh *mesh = made.get();
    mesh->vertices = vn_allocated(VN_vertexAllocate(nbVertices));
    mesh->nbVertices = nbVertices;
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = file.vertices[lowest + i];
    mesh->polygons = vn_allocated(VN_polygonAllocate(nbPolygons));
    mesh->nbPolygons = nbPolygons;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const std::vector<int> &corners = file.polygons[part.first - 1 + i];
        // The last argument is corner 3 of a quadrilateral, and corner 2 once more for a triangle.
        // Each polygon needs at least three corners here, which the caller has checked.
        VN_polygonInitialize(&mesh->polygons[i], int(corners.size()), corners[0] - lowest,
                             corners[1] - lowest, corners[2] - lowest, corners.back() - lowest);
    }
    VN_meshUpdate(mesh);

    return made.release();
}

__VN_Model *vn_movieToVantor(const char *path, int verbose)
{
    std::string text;
    const std::string name = vn_withModelSuffix(path, VN_MODEL_FILE_MOVIE);
    if (!vn_readModelFile(path, VN_MODEL_FILE_MOVIE, &text)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Cannot read input file : %s", name.c_str());
        return nullptr;
    }
    Words words(text);
    File file;
    if (const char *fault = readFile(words, &file)) {
        VN_displayStatusError(fault);
        return nullptr;
    }
    if (verbose)
        vn_printMessage(VN_SEVERITY_MESSAGE, "%d object(s)   %d nodes   %d polygons", int(file.parts.size()),
                        int(file.vertices.size()), int(file.polygons.size()));

    __VN_Model *root = nullptr;
    int made = 0;
    for (const Part &part : file.parts) {
        // Changes to a range that starts at 0 and excludes its end: polygons 3 to 5 become the
        // indexes 2 to 4.
        const auto first = file.polygons.begin() + part.first - 1, end = file.polygons.begin() + part.last;
        if (std::any_of(first, end,
                        [](const auto &corners) { return corners.size() < 3 || corners.size() > 4; })) {
            // One unsuitable polygon is enough to leave out the whole part. Nothing has been
            // allocated for it yet.
            vn_printMessage(VN_SEVERITY_WARNING, "Invalid # of sides for polygon");
            continue;
        }
        // The suffix stays in the name, and parts left out use up no number: "car" gives
        // "car.mov1", "car.mov2" and so on.
        __VN_Model *model = vn_allocated(VN_modelAllocate((name + std::to_string(++made)).c_str()));
        VN_Mesh *mesh = meshOf(file, part);
        // A mesh that the model didn't take still belongs to this function. The model itself stays
        // in the hierarchy without it.
        if (!VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh))
            VN_meshDispose(&mesh);
        if (verbose && mesh)
            vn_printMessage(VN_SEVERITY_MESSAGE, "Object %d: %8d nodes   %8d polygons", made,
                            mesh->nbVertices, mesh->nbPolygons);
        if (!root)
            root = model;
        else
            VN_modelCreateParentship(root, model);
    }
    // made counts only the parts that were built, so the difference is the number left out.
    if (const int invalid = int(file.parts.size()) - made)
        vn_printMessage(VN_SEVERITY_WARNING, "There's %d invalid(s) object(s)", invalid);
    // Reached without a root only if every part was left out; the result is then null.
    if (!root)
        VN_displayStatusError("Invalid file");

    return root;
}
