/*
 * Reads and writes polygon meshes as Vertigo text. Reading first gathers positions and corner
 * lists in vectors and builds the mesh once the whole text has been accepted, so a refused file
 * leaves no half-made mesh. Both directions share one layout of corners: vertices count from 0 in
 * memory and from 1 in the file, and -1 stands before each hole of a polygon. The writer stores
 * world positions, so the model's own placement isn't kept apart from its shape.
 */
#include <stdint.h>
#include <stdio.h>

#include <vector>

#include "core/database/foreign_model.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/words.h"
#include "core/database/foreign_model/world_position.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/status.h"
#include "core/system/vector.h"

// Vertigo polygon files contain the word "vertices" with positions in parentheses, then "face" and "hole" with indexes
// of vertices, which count from 1.

constexpr size_t mostCorners = INT16_MAX; // of a polygon with its holes, as model files store them

static VN_Mesh *refuse(const char *reason)
{
    VN_displayStatusError(reason);
    return nullptr;
}

// False: a position doesn't have three numbers.
static bool readPositions(Words &words, std::vector<VN_Vector> *positions)
{
    // Comments may stand between positions. The first other word ends the list and stays unread
    // for the caller.
    while (!words.atEnd()) {
        if (words.rest[0] == '#') {
            words.skipLine();
            continue;
        }
        if (words.rest[0] != '(')
            return true;
        words.rest.remove_prefix(1);
        VN_Vector position;
        if (!words.readNumber(&position.x) || !words.readNumber(&position.y) ||
            !words.readNumber(&position.z))
            return false;
        positions->push_back(position);
        // Anything after the third number is skipped up to the parenthesis. Without one, find()
        // gives npos, and the smaller value uses up the rest of the text.
        words.rest.remove_prefix(std::min(words.rest.size(), words.rest.find(')')));
        if (!words.rest.empty())
            words.rest.remove_prefix(1);
    }

    return true;
}

VN_Mesh *vn_readVertigoModel(const char *path)
{
    std::string text;
    if (!vn_readModelFile(path, VN_MODEL_FILE_VERTIGO, &text))
        return refuse("Missing a file");

    Words words(text);
    // If the word is missing, the text is used up here, no position is read, and the file is
    // refused below.
    while (!words.atEnd() && words.next() != "vertices")
        ;
    std::vector<VN_Vector> positions;
    if (!readPositions(words, &positions) || positions.empty())
        return refuse("Invalid file");

    std::vector<std::vector<int>> faces; // corners of each face, with -1 before each hole
    while (!words.atEnd()) {
        vn_throwIfStopped();
        const std::string_view word = words.next();
        if (word == "#") {
            words.skipLine();
            continue;
        }
        const bool isHole = word == "hole";
        if (!isHole && word != "face")
            continue;

        std::vector<int> corners;
        // The first word that isn't a number ends the list. An index of 0 or beyond the last
        // position refuses the whole file, so that no polygon refers to a missing vertex.
        for (int number; words.readNumber(&number);) {
            if (number < 1 || size_t(number) > positions.size())
                return refuse("Invalid file");
            corners.push_back(number - 1);
        }
        // A hole goes into the list of its face: 4 corners, the separator and a triangle make 5 +
        // 3 = 8 entries.
        const size_t before = isHole && !faces.empty() ? faces.back().size() + 1 : 0;
        if (before + corners.size() > mostCorners)
            return refuse(isHole ? "Too many vertices in polygon hole!" : "Too many vertices in polygon!");
        if (corners.size() < 3 || (isHole && faces.empty())) // not a polygon
            continue;
        if (isHole) {
            faces.back().push_back(-1);
            faces.back().insert(faces.back().end(), corners.begin(), corners.end());
        } else {
            faces.push_back(std::move(corners));
        }
    }

    // `made` owns the mesh until release(), so an exception on the way doesn't leak it.
    vn_MeshPtr made(vn_allocated(VN_meshAllocate()));
    VN_Mesh *mesh = made.get();
    mesh->vertices = vn_allocated(VN_vertexAllocate(int(positions.size())), positions.size());
    mesh->nbVertices = int(positions.size());
    for (size_t i = 0; i < positions.size(); ++i)
        mesh->vertices[i].position = positions[i];
    mesh->polygons = vn_allocated(VN_polygonAllocate(int(faces.size())), faces.size());
    mesh->nbPolygons = int(faces.size());
    for (size_t i = 0; i < faces.size(); ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.nodes = vn_allocated(VN_polygonNodeAllocate(int(faces[i].size())), faces[i].size());
        polygon.nbNodes = int(faces[i].size());
        for (size_t k = 0; k < faces[i].size(); ++k)
            polygon.nodes[k].vertex = faces[i][k];
    }
    VN_meshUpdate(mesh);
    VN_meshInitVertexColors(mesh);

    return made.release();
}

// Writes the corners of the outline and then those of each hole
static void writeCorners(FILE *file, const VN_Polygon &polygon, bool backwards)
{
    // `end` stops at the next -1 or behind the last node, and the next part begins one after it.
    // Backwards, each part is mirrored within itself: with `first` 5 and `end` 8, i = 5 takes node
    // 7 and i = 7 takes node 5.
    for (int first = 0, end; first < polygon.nbNodes; first = end + 1) {
        for (end = first; end < polygon.nbNodes && polygon.nodes[end].vertex >= 0;)
            ++end;
        if (first > 0)
            fputs("\n        hole", file);
        for (int i = first; i < end; ++i)
            fprintf(file, " %d", polygon.nodes[backwards ? first + end - 1 - i : i].vertex + 1);
    }
}

int vn_writeVertigoModel(__VN_Model *model, VN_Mesh *mesh, const char *path)
{
    const std::string name = vn_withModelSuffix(path, VN_MODEL_FILE_VERTIGO);
    NewFile target(name.c_str());
    FILE *file = target.file();
    if (file) {
        const PlainNumbers plain;
        const int decimals =
            vn_decimals(model, mesh->nbVertices, [&](int i) { return mesh->vertices[i].position; });
        fputs("object polygon\n    vertices", file);
        for (int i = 0; i < mesh->nbVertices; ++i) {
            vn_throwIfStopped();
            const VN_Dvector position = vn_worldPosition(model, mesh->vertices[i].position);
            fprintf(file, " (%.*f %.*f %.*f)%s", decimals, position.x, decimals, position.y, decimals,
                    position.z, i % 2 ? "\n        " : "");
        }
        fputs("\n", file);
        // Mirroring turns the polygons inside out once their positions are in world coordinates.
        // The reversed order of corners makes up for it.
        const bool isMirrored = vn_isMirrored(model);
        for (int k = 0; k < mesh->nbPolygons; ++k) {
            vn_throwIfStopped();
            // The blank after "#" matters for reading back, since vn_readVertigoModel compares the
            // whole word with "#".
            fprintf(file, "# Face %d:\n    face", k);
            writeCorners(file, mesh->polygons[k], isMirrored);
            fputs("\n", file);
        }
        fputs("endobject\n", file);
        if (target.keep())
            return 1;
    }
    // Reached when the file can't be opened and also when keep() fails.
    vn_printMessage(VN_SEVERITY_ERROR, "Cannot create output file : %s.", name.c_str());

    return 0;
}
