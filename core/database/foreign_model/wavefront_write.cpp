#include <stdarg.h>
#include <stdio.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "core/database/foreign_model.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/material.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/new_file.h"
#include "core/system/text.h"
#include "core/ui/status.h"

// A hierarchy as a Wavefront object file and its material library. Numbers of vertices and normals run on over all
// models of the file.

namespace
{
class Writer
{
  public:
    explicit Writer(const __VN_Model *root) : root(root) {}

    void model(__VN_Model *model);
    std::string statements, library;

  private:
    __attribute__((format(printf, 2, 3))) void put(const char *format, ...);
    void vertex(const __VN_Model *model, const VN_Vector &place);
    void group(const __VN_Model *model);
    void material(const __VN_Material *material);
    void mesh(const __VN_Model *model, const VN_Mesh *mesh);
    void patch(const __VN_Model *model, const VN_Patch *patch);
    void curve(const __VN_Model *model, const VN_Spline *spline);

    const __VN_Model *const root;
    struct Written {
        std::string name;
        const __VN_Material *material;
    };
    std::vector<Written> written;
    std::string current; // last material named
    int vertices = 0, normals = 0;
};
} // namespace

void Writer::put(const char *format, ...)
{
    char text[512];
    va_list values;
    va_start(values, format);
    const int length = vsnprintf(text, sizeof text, format, values);
    va_end(values);
    statements.append(text, std::min<size_t>(length, sizeof text - 1));
}

void Writer::vertex(const __VN_Model *model, const VN_Vector &place)
{
    double world[3];
    for (int k = 0; k < 3; ++k)
        world[k] = double(place.x) * model->gmat[0][k] + double(place.y) * model->gmat[1][k] +
                   double(place.z) * model->gmat[2][k] + model->gmat[3][k];
    put("v %f %f %f\n", world[0], world[1], world[2]);
}

void Writer::group(const __VN_Model *model)
{
    if (model == root)
        return;
    statements += "g";
    for (; model && model != root; model = model->father)
        statements += " " + std::string(model->name);
    statements += "\n";
}

static bool looksLike(const __VN_Material &a, const __VN_Material &b)
{
    const auto same = [](const VN_RGBA &x, const VN_RGBA &y) {
        return x.red == y.red && x.green == y.green && x.blue == y.blue;
    };

    return same(a.ambient, b.ambient) && same(a.diffuse, b.diffuse) && same(a.specular, b.specular) &&
           a.exponent == b.exponent && a.refraction == b.refraction;
}

// Others of the same name get a "*" behind it.
void Writer::material(const __VN_Material *material)
{
    std::string name = material ? material->name : "default_white";
    if (name != "default_white") {
        bool known = false;
        for (size_t i = 0; i < written.size() && !known; ++i)
            if (written[i].name == name) {
                known = looksLike(*written[i].material, *material);
                if (!known) {
                    name += "*";
                    i = size_t(-1); // the new name may be taken, too
                }
            }
        if (!known) {
            written.push_back({name, material});
            const VN_RGBA &a = material->ambient, &d = material->diffuse, &s = material->specular;
            const int shading = material->shadingModel;
            char text[512];
            snprintf(text, sizeof text,
                     "newmtl %s\nKa %.4f %.4f %.4f\nKd %.4f %.4f %.4f\nKs %.4f %.4f %.4f\nNs %.4f\nNi %.4f\n"
                     "illum %d\n\n\n",
                     name.c_str(), a.red, a.green, a.blue, d.red, d.green, d.blue, s.red, s.green, s.blue,
                     material->exponent, material->refraction,
                     shading == VN_SHADING_CONSTANT || shading == VN_SHADING_VERTEX_COLOUR ? 0
                     : shading == VN_SHADING_LAMBERT                                       ? 1
                                                                                           : 2);
            library += text;
        }
    }
    if (name == current || (current.empty() && name == "default_white"))
        return;
    statements += name == "default_white" ? "usemtl\n" : "usemtl " + name + "\n";
    current = name;
}

// A normal stands upright on its surface in the world, too: it goes by the cofactors of the matrix.
static VN_Vector worldNormal(const __VN_Model *model, const VN_Vector &n)
{
    const auto &m = model->gmat;
    const float from[] = {n.x, n.y, n.z};
    double to[3], length = 0;
    for (int k = 0; k < 3; ++k) {
        const int a = (k + 1) % 3, b = (k + 2) % 3;
        to[k] = 0;
        for (int i = 0; i < 3; ++i) {
            const int c = (i + 1) % 3, d = (i + 2) % 3;
            to[k] += from[i] * (double(m[c][a]) * m[d][b] - double(m[c][b]) * m[d][a]);
        }
        length += to[k] * to[k];
    }
    length = std::sqrt(length);

    return length > 0 ? VN_Vector{float(to[0] / length), float(to[1] / length), float(to[2] / length)} : n;
}

void Writer::mesh(const __VN_Model *model, const VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbVertices; ++i)
        vertex(model, mesh->vertices[i].position);
    put("# %d vertices\n\n", mesh->nbVertices);

    std::vector<int> normalOf; // of each corner
    const VN_Vector *last = nullptr;
    const int before = normals;
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            const VN_Vector &normal = mesh->polygons[i].nodes[k].normal;
            if (!last || last->x != normal.x || last->y != normal.y || last->z != normal.z) {
                const VN_Vector turned = worldNormal(model, normal);
                put("vn  %f %f %f\n", turned.x, turned.y, turned.z);
                ++normals;
            }
            last = &normal;
            normalOf.push_back(normals);
        }
    put("# %d normales\n\n# 0 texture vertices\n\n\n", normals - before);
    group(model);

    const __VN_Model *owner = model;
    while (owner && owner->nbMtrl == 0)
        owner = owner->father;
    for (int i = 0, corner = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const int index =
            owner == model && polygon.material > 0 && polygon.material < model->nbMtrl ? polygon.material : 0;
        material(owner ? owner->mtrl[index] : nullptr);
        statements += "f";
        for (int k = 0; k < polygon.nbNodes; ++k, ++corner)
            put("%s %d//%d", k % 20 ? "" : " \\\n", polygon.nodes[k].vertex + vertices + 1, normalOf[corner]);
        statements += "\n";
    }
    put("# %d elements\n\n", mesh->nbPolygons);
    vertices += mesh->nbVertices;
}

void Writer::patch(const __VN_Model *model, const VN_Patch *patch)
{
    const int rows = patch->uNbPoints, columns = patch->vNbPoints;
    for (int i = 0; i < rows * columns; ++i)
        vertex(model, {patch->points[i].x, patch->points[i].y, patch->points[i].z});
    put("# %d vertices\n\n", rows * columns);
    group(model);
    material(model->nbMtrl ? model->mtrl[0] : nullptr);
    statements += "res 4 4\n";

    static const char *const keywords[] = {"", "bzp", "bsp", "cdp"};
    const int step = patch->uType == VN_SPLINETYPE_BEZIER ? 3 : 1;
    int count = 0;
    for (int r = 0; r < (patch->uClosed ? rows : rows - 3); r += step)
        for (int c = 0; c < (patch->vClosed ? columns : columns - 3); c += step, ++count) {
            statements += keywords[patch->uType];
            for (int i = 0; i < 16; ++i)
                put(" %d", vertices + (r + i / 4) % rows * columns + (c + i % 4) % columns + 1);
            statements += "\n";
        }
    put("# %d elements\n\n", count);
    vertices += rows * columns;
}

void Writer::curve(const __VN_Model *model, const VN_Spline *spline)
{
    for (int i = 0; i < spline->nbKey; ++i)
        vertex(model, spline->keys[i].position);
    put("# %d vertices\n\n", spline->nbKey);
    group(model);
    statements += spline->type == VN_SPLINETYPE_CARDINAL ? "cdc" : "l";
    for (int k = 1; k <= spline->nbKey; ++k)
        put("%s %d", k % 20 ? "" : " \\\n", k + vertices);
    for (int k = 1; spline->closed && k <= std::min(3, spline->nbKey); ++k)
        put(" %d", k + vertices);
    statements += "\n# 1 element\n\n";
    vertices += spline->nbKey;
}

static bool hasHoles(const VN_Mesh *mesh)
{
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (mesh->polygons[i].nodes[k].vertex < 0)
                return true;

    return false;
}

void Writer::model(__VN_Model *from)
{
    const bool isMesh = from->type == VN_MODELTYPE_MESH, isSpline = from->type == VN_MODELTYPE_SPLINE;
    if (from->type == VN_MODELTYPE_NULL || from->type == VN_MODELTYPE_JOINT || !from->definition)
        return;
    if (from->type == VN_MODELTYPE_PATCH) {
        const VN_Patch *own = static_cast<VN_Patch *>(from->definition);
        if (own->uType == own->vType && own->uType != VN_SPLINETYPE_LINEAR)
            return patch(from, own);
    }
    if (isSpline) {
        VN_Spline *own = static_cast<VN_Spline *>(from->definition);
        if (own->type == VN_SPLINETYPE_LINEAR || own->type == VN_SPLINETYPE_CARDINAL)
            return curve(from, own);
        VN_Spline *lines = VN_splineConvertToLinear(own, 1, 10, 0);
        if (lines)
            curve(from, lines);
        return VN_splineDispose(&lines);
    }

    VN_Mesh *own = isMesh ? static_cast<VN_Mesh *>(from->definition) : nullptr;
    if (own && !hasHoles(own))
        return mesh(from, own);
    VN_Mesh *made = own ? VN_meshCopy(own) : VN_modelConvertToMesh(from);
    if (!made) {
        vn_printMessage(VN_SEVERITY_WARNING, "Skipping object: %s", from->name);
        return;
    }
    if (hasHoles(made))
        VN_meshTriangulate(made, 0);
    mesh(from, made);
    VN_meshDispose(&made);
}

static bool writeFile(const std::string &name, const std::string &text)
{
    NewFile target(name.c_str());
    if (target.file() && fwrite(text.data(), 1, text.size(), target.file()) == text.size() && target.keep())
        return true;

    vn_printMessage(VN_SEVERITY_ERROR, "Cannot create output file : %s.", name.c_str());
    return false;
}

int vn_objectWriteWavefront(__VN_Model *root, const char *path)
{
    Writer writer(root);
    std::vector<__VN_Model *> waiting = {root};
    while (!waiting.empty()) {
        __VN_Model *model = waiting.back();
        waiting.pop_back();
        writer.model(model);
        const size_t first = waiting.size();
        for (__VN_Model *son = model->son; son; son = son->brother)
            waiting.insert(waiting.begin() + first, son);
    }

    char date[32];
    const time_t now = time(nullptr);
    const std::string base = path;
    std::string text =
        "# Wavefront object\n# " + std::string(ctime_r(&now, date), 24) + " \n\no " + root->name + "\n\n";
    if (!writer.library.empty()) {
        if (!writeFile(base + ".mtl", writer.library))
            return 0;
        text += "mtllib " + std::string(VN_shortName(path)) + ".mtl\n\n";
    }

    return writeFile(base + ".obj", text + writer.statements);
}
