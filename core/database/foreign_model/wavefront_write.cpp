/*
 * Collects Wavefront statements and a material library as text in memory, and puts both on disk at
 * the end. A caller opens the writer, adds models and closes it; close() dereferences the file, so
 * open() must have succeeded. An added model becomes a mesh, patch or curve, written as vertices,
 * then its groups, then elements. Instances are expanded into a temporary copy whose parts take
 * the same path. Counts of vertices, normals and texture points run on through the models, because
 * the format numbers them across the file. Whether root is set changes materials, curves and
 * smoothing.
 */
#include "core/database/foreign_model/wavefront_writer.h"

#include <errno.h>
#include <stdio.h>
#include <string.h>
#include <time.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/construction/model_mesh.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/foreign_model/model_file.h"
#include "core/database/foreign_model/world_position.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/instance.h"
#include "core/system/errors.h"
#include "core/system/latin.h"
#include "core/system/long_work.h"
#include "core/system/new_file.h"
#include "core/system/plain_numbers.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"

WavefrontWriter::WavefrontWriter(const char *name, const __VN_Model *root) : root(root), name(name) {}

WavefrontWriter::~WavefrontWriter() = default;

// --- text

static void append(std::string &text, std::initializer_list<double> values, int decimals = 6)
{
    char digits[384]; // large enough for any number
    for (const double value : values) {
        text += ' ';
        // to_chars spells infinity and NaN as words, which a reader can't take as a coordinate, so
        // they are written as 0.
        const double written = std::isfinite(value) ? value : 0;
        text.append(digits,
                    std::to_chars(digits, std::end(digits), written, std::chars_format::fixed, decimals).ptr);
    }
}

static void append(std::string &text, int value)
{
    char digits[16];
    text.append(digits, std::to_chars(digits, std::end(digits), value).ptr);
}

// Replaces blanks, since names end at a blank.
static std::string asWord(const char *name)
{
    std::string word = VN_utf8FromLatin(name);
    // Control characters count as blanks too. Without the cast, the bytes of UTF-8 letters would
    // be negative where char is signed and would become underscores.
    for (char &character : word)
        if (uint8_t(character) <= ' ')
            character = '_';

    return word;
}

void WavefrontWriter::writeCount(const char *what, int number)
{
    statements += "# ";
    append(statements, number);
    statements.append(" ").append(what).append("\n");
}

// Breaks the line after every 20 corners of a statement, and in files of a single model also before the first one.
void WavefrontWriter::continueLine(int corner)
{
    if (corner % 20 == 0 && (corner > 0 || root))
        statements += " \\\n";
}

void WavefrontWriter::writeVertices(const __VN_Model *model, int number,
                                    const std::function<VN_Vector(int)> &point)
{
    // Goes through the points to find their extent, so point(i) must give the same result when
    // called again. An extent of 0.004 has log10 -2.4, cut to -2, and gives 8 decimals.
    const int decimals = vn_decimals(model, number, point);
    for (int i = 0; i < number; ++i) {
        const VN_Dvector world = vn_worldPosition(model, point(i));
        statements += "v";
        append(statements, {world.x, world.y, world.z}, decimals);
        statements += "\n";
    }
    writeCount("vertices\n", number);
}

void WavefrontWriter::writeGroup(const __VN_Model *model)
{
    if (model == root)
        return;
    statements += "g";
    // The model comes first and its topmost ancestor last, as in "g finger hand arm". With root
    // null the walk ends after the model that has no father.
    for (; model && model != root; model = model->father)
        statements += " " + asWord(model->name);
    statements += "\n";
}

// --- materials

static bool looksLike(const __VN_Material &a, const __VN_Material &b)
{
    const auto areSame = [](const VN_RGBA &x, const VN_RGBA &y) {
        return x.red == y.red && x.green == y.green && x.blue == y.blue;
    };

    return areSame(a.ambient, b.ambient) && areSame(a.diffuse, b.diffuse) &&
           areSame(a.specular, b.specular) && a.exponent == b.exponent && a.refraction == b.refraction &&
           a.transp == b.transp;
}

static std::string describe(const std::string &name, const __VN_Material &material)
{
    const VN_RGBA &a = material.ambient, &d = material.diffuse, &s = material.specular;
    const int shading = material.shadingModel;
    // snprintf uses the decimal separator of the locale, unlike std::to_chars above, and a comma
    // would break the file. The object has to live until both calls below are done.
    const PlainNumbers plain;
    char text[512];
    snprintf(text, sizeof text,
             "Ka %.4f %.4f %.4f\nKd %.4f %.4f %.4f\nKs %.4f %.4f %.4f\nNs %.4f\nNi %.4f\nillum %d\n\n\n",
             a.red, a.green, a.blue, d.red, d.green, d.blue, s.red, s.green, s.blue, material.exponent,
             material.refraction,
             shading == VN_SHADING_CONSTANT || shading == VN_SHADING_VERTEX_COLOUR ? 0
             : shading == VN_SHADING_LAMBERT                                       ? 1
                                                                                   : 2);
    char opacity[32] = ""; // empty: opaque
    if (material.transp != 0)
        snprintf(opacity, sizeof opacity, "d %.4f\n", 1 - material.transp);

    return "newmtl " + name + "\n" + opacity + text;
}

// Different materials with the same name get a "*" at the end.
void WavefrontWriter::writeMaterial(const __VN_Material *material)
{
    const std::string usual = "default_white";
    std::string name = material ? asWord(material->name) : usual;
    // A missing material and one named default_white both count as the default. Scene files define
    // it at its first use, with the colours of VN_defaultMaterial; files of a single model leave
    // it undefined.
    if (name == usual && !root &&
        std::ranges::find(written, usual, &WrittenMaterial::name) == written.end()) {
        written.push_back({usual, &VN_defaultMaterial});
        library += describe(usual, VN_defaultMaterial);
    } else if (name != usual) {
        const auto findName = [&] {
            return std::find_if(written.begin(), written.end(),
                                [&](const WrittenMaterial &former) { return former.name == name; });
        };
        auto namesake = findName();
        // Tries names until one is free or belongs to a material that looks the same, which is
        // then reused. Three different materials called red become red, red* and red**.
        for (; namesake != written.end() && !looksLike(*namesake->material, *material); namesake = findName())
            name += "*";
        if (namesake == written.end()) {
            written.push_back({name, material});
            library += describe(name, *material);
        }
    }
    // A usemtl statement holds until the next one, also across models, so a repeated name is left
    // out. At the start of a file with root the default needs no statement either.
    if (name == currentMaterial || (currentMaterial.empty() && name == usual && root))
        return;
    statements += name == usual && root ? "usemtl\n" : "usemtl " + name + "\n";
    currentMaterial = name;
}

// --- meshes

// Normals are transformed by the cofactors of the matrix, so that they stay perpendicular to the surface.
static VN_Vector worldNormal(const __VN_Model *model, const VN_Vector &n)
{
    const auto &m = vn_geometryMatrix(model);
    const float from[] = {n.x, n.y, n.z};
    double to[3], length = 0;
    for (int k = 0; k < 3; ++k) {
        const int a = (k + 1) % 3, b = (k + 2) % 3;
        to[k] = 0;
        for (int i = 0; i < 3; ++i) {
            const int c = (i + 1) % 3, d = (i + 2) % 3;
            // The cyclic indices give the cofactors their signs without a separate factor. For a
            // scaling by 2 along x the cofactors are 1, 2, 2, and the normal (1, 1, 0) becomes (1,
            // 2, 0), which is perpendicular to the stretched edge (2, -1, 0).
            to[k] += from[i] * (double(m[c][a]) * m[d][b] - double(m[c][b]) * m[d][a]);
        }
        length += to[k] * to[k];
    }
    // Cofactors are the inverse transpose times the determinant, so a mirroring matrix would turn
    // the normal to the wrong side; the negative length turns it back.
    length = std::sqrt(length) * (vn_isMirrored(model) ? -1 : 1);

    // The length can be 0 for a zero normal or when the matrix flattens the model; the normal then
    // stays as it was instead of being divided by 0.
    return length != 0 ? VN_Vector{float(to[0] / length), float(to[1] / length), float(to[2] / length)} : n;
}

// Returns one index for each corner. Successive corners with equal normals share one
std::vector<int> WavefrontWriter::writeNormals(const __VN_Model *model, const VN_Mesh *mesh)
{
    vn_meshNeedCornerNormals(mesh);
    std::vector<int> numbers;
    const VN_Vector *last = nullptr;
    const int before = nbNormals;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        vn_throwIfStopped();
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            const VN_Vector &normal = mesh->polygons[i].nodes[k].normal;
            if (!last || last->x != normal.x || last->y != normal.y || last->z != normal.z) {
                const VN_Vector turned = worldNormal(model, normal);
                statements += "vn ";
                append(statements, {turned.x, turned.y, turned.z});
                statements += "\n";
                ++nbNormals;
            }
            last = &normal;
            numbers.push_back(nbNormals);
        }
    }
    writeCount("normales\n", nbNormals - before);
    return numbers;
}

// Returns one index for each corner, or none if there are no textures. Polygons that meet without a seam share
// coordinates.
std::vector<int> WavefrontWriter::writeTextureCoordinates(const VN_Mesh *mesh)
{
    struct TexturePoint {
        float u, v;
        int number = 0;
    };
    const bool isTextured = vn_meshHasTextureCoordinates(mesh);
    // One entry for each vertex, with the texture point written last for it. Corners of one vertex
    // with u 0, 1 and 0 again give three statements.
    std::vector<TexturePoint> lastAt(isTextured ? mesh->nbVertices : 0);
    std::vector<int> numbers;
    const int before = nbTextures;
    for (int i = 0; isTextured && i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            const VN_Node &node = mesh->polygons[i].nodes[k];
            // Needs a vertex of 0 or more, which addOwn ensures by passing on meshes without
            // holes.
            TexturePoint &point = lastAt[node.vertex];
            // Number 0 means that the vertex has no point yet. The coordinates alone couldn't
            // tell, since a new entry also has u and v 0.
            if (point.number == 0 || point.u != node.u || point.v != node.v) {
                point = {node.u, node.v, ++nbTextures};
                statements += "vt";
                append(statements, {node.u, node.v});
                statements += "\n";
            }
            numbers.push_back(point.number);
        }
    writeCount("texture vertices\n\n", nbTextures - before);
    return numbers;
}

// Whether the corners have other normals than the polygon. It is written for programs that compute normals from
// smoothing groups.
static bool isRounded(const VN_Polygon &polygon)
{
    // An angle of about 0.8 degrees. The length of the corner normal is multiplied in below, so
    // just the polygon's normal must have length 1. A corner normal of zero counts as flat.
    constexpr float leastCosine = 0.9999f;
    return std::any_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &corner) {
        return corner.vertex >= 0 && dot(corner.normal, polygon.normal) < leastCosine * length(corner.normal);
    });
}

// The model whose materials this one uses. Models of an instance inherit materials from the ancestors of their master
// before they inherit from those of the instance
static const __VN_Model *materialOwner(const __VN_Model *model)
{
    for (; model && model->nbMtrl == 0; model = model->father) {
        const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), chapters::models, model->elem);
        __VN_Model *ofScene = vn_modelOf(elem);
        // The role comes from the model in the dictionary, because the one passed in can be a part
        // of the copy that addInstance expands. The continue still moves on to the father.
        if (!ofScene || ofScene->role != VN_ALGO_INSTANCE)
            continue;
        if (const __VN_Model *owner = vn_looksOf(VN_modelMasterFromInstance(ofScene)).front().owner)
            return owner;
    }
    return model;
}

void WavefrontWriter::writeFaces(const __VN_Model *model, const VN_Mesh *mesh,
                                 const std::vector<int> &textureNumbers, const std::vector<int> &normals)
{
    const __VN_Model *owner = materialOwner(model);
    const __VN_Material *shown = nullptr;
    const bool isMirrored = vn_isMirrored(model);
    // Neither 0 nor 1, so in scene files the first polygon of a mesh gets an s statement and
    // doesn't inherit the state of the model before.
    int smooth = -1;
    for (int i = 0, corner = 0; i < mesh->nbPolygons; ++i) {
        vn_throwIfStopped();
        const VN_Polygon &polygon = mesh->polygons[i];
        // Polygon indices refer to the model's own materials; inherited ones use their first. An
        // index out of range falls back too: with two materials, 5 gives 0.
        const int index =
            owner == model && polygon.material > 0 && polygon.material < model->nbMtrl ? polygon.material : 0;
        const __VN_Material *own = owner ? owner->mtrl[index] : nullptr;
        // The test for the first polygon is needed because own can be null like the initial value
        // of shown; the default material would otherwise not be named.
        if (i == 0 || own != shown)
            writeMaterial(shown = own);
        if (const int rounded = isRounded(polygon); !root && rounded != smooth) {
            smooth = rounded;
            statements += rounded ? "s 1\n" : "s off\n";
        }
        statements += "f";
        for (int n = 0; n < polygon.nbNodes; ++n) {
            // Mirroring reverses the direction of a polygon, so its corners are written backwards:
            // 3, 2, 1, 0 for four. Line breaks count the written position n, while the lists are
            // read at k.
            const int k = isMirrored ? polygon.nbNodes - 1 - n : n;
            continueLine(n);
            statements += " ";
            // nbVertices still excludes this mesh, as writeMesh adds its vertices after the faces.
            // With 8 earlier vertices, vertex 0 is written as 9.
            append(statements, polygon.nodes[k].vertex + nbVertices + 1);
            // Both slashes stay when there are no textures, as in 9//4; with a single one the
            // normal would be read as a texture index.
            statements += "/";
            if (!textureNumbers.empty())
                append(statements, textureNumbers[corner + k]);
            statements += "/";
            append(statements, normals[corner + k]);
        }
        corner += polygon.nbNodes;
        statements += "\n";
    }
}

void WavefrontWriter::writeMesh(const __VN_Model *model, const VN_Mesh *mesh)
{
    writeVertices(model, mesh->nbVertices, [&](int i) { return mesh->vertices[i].position; });
    // Must come before the faces, which refer to the returned numbers. These count from the start
    // of the file and need no offset, unlike the vertices.
    const std::vector<int> normals = writeNormals(model, mesh),
                           textureNumbers = writeTextureCoordinates(mesh);
    writeGroup(model);
    writeFaces(model, mesh, textureNumbers, normals);
    if (mesh->nbPolygons == 0 && mesh->nbVertices > 0) {
        statements += "p";
        for (int i = 0; i < mesh->nbVertices; ++i) {
            continueLine(i);
            statements += " ";
            append(statements, i + nbVertices + 1);
        }
        statements += "\n";
    }
    writeCount("elements\n", mesh->nbPolygons);
    nbVertices += mesh->nbVertices;
}

// --- patches and curves

void WavefrontWriter::writePatch(const __VN_Model *model, const VN_Patch *patch)
{
    const int rows = patch->uNbPoints, columns = patch->vNbPoints;
    writeVertices(model, rows * columns, [&](int i) {
        return VN_Vector{patch->points[i].x, patch->points[i].y, patch->points[i].z};
    });
    writeGroup(model);
    writeMaterial(model->nbMtrl ? model->mtrl[0] : nullptr);
    statements += "res 4 4\n";

    // Indexed by the spline type, so the order depends on that enumeration. Linear patches have no
    // keyword and don't get here, since staysPatch refuses them.
    static const char *const keywords[] = {"", "bzp", "bsp", "cdp"};
    // Neighbouring Bezier pieces share one row, the others overlap in three. Seven open rows give
    // pieces at 0 and 3 for Bezier, and at 0, 1, 2 and 3 otherwise. uType serves both directions
    // because staysPatch demands equal types.
    const int step = patch->uType == VN_SPLINETYPE_BEZIER ? 3 : 1;
    const bool isMirrored = vn_isMirrored(model);
    int pieces = 0;
    for (int r = 0; r < (patch->uClosed ? rows : rows - 3); r += step)
        for (int c = 0; c < (patch->vClosed ? columns : columns - 3); c += step, ++pieces) {
            statements += keywords[patch->uType];
            for (int i = 0; i < 16; ++i) {
                statements += " ";
                const int across = isMirrored ? 3 - i % 4 : i % 4;
                // The modulo wraps closed patches round to their first points. In a 5 by 5 grid
                // with no vertices before it, r 1, c 0 and i 6 give row 2 and column 2, thus 2 * 5
                // + 2 + 1 = 13.
                append(statements, nbVertices + (r + i / 4) % rows * columns + (c + across) % columns + 1);
            }
            statements += "\n";
        }
    writeCount("elements\n", pieces);
    nbVertices += rows * columns;
}

void WavefrontWriter::writeCurve(const __VN_Model *model, const VN_Spline *spline)
{
    writeVertices(model, spline->nbKey, [&](int i) { return spline->keys[i].position; });
    writeGroup(model);
    statements += spline->type == VN_SPLINETYPE_CARDINAL ? "cdc" : "l";
    // A closed cardinal curve needs its first three keys again, since a piece takes four: 5 keys
    // are written as 1 2 3 4 5 1 2 3.
    const int nbRepeated = spline->closed ? std::min(3, spline->nbKey) : 0;
    for (int k = 1; k <= spline->nbKey + nbRepeated; ++k) {
        if (k <= spline->nbKey)
            continueLine(k);
        statements += " ";
        append(statements, (k - 1) % spline->nbKey + 1 + nbVertices);
    }
    statements += "\n# 1 element\n\n";
    nbVertices += spline->nbKey;
}

// --- models

static bool hasHoles(const VN_Mesh *mesh)
{
    // A negative vertex marks a hole. It can be neither written as a face index nor used to look
    // up a vertex.
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k)
            if (mesh->polygons[i].nodes[k].vertex < 0)
                return true;

    return false;
}

// The format has one basis for both directions of a patch, and none for linear ones.
static bool staysPatch(const VN_Patch *patch)
{
    if (patch->uType == patch->vType && patch->uType != VN_SPLINETYPE_LINEAR)
        return true;

    if (patch->uType == patch->vType)
        displayStatusWarning("Converting patch linear to mesh.");
    else
        vn_printMessage(VN_SEVERITY_WARNING, "Converting patch to mesh. %s.",
                        "Upoint and Vpoint are different.");
    VN_pause(1);
    return false;
}

static bool hasOwnGeometry(const __VN_Model *model)
{
    return model->definition && model->type != VN_MODELTYPE_NULL && model->type != VN_MODELTYPE_JOINT &&
           model->type != VN_MODELTYPE_METABALL;
}

bool vn_hasSurfaceOrCurve(const __VN_Model *model)
{
    return hasOwnGeometry(model) || model->role == VN_ALGO_INSTANCE;
}

// Writes the models of the master at the place of the instance and under its name
bool WavefrontWriter::addInstance(__VN_Model *instance, const WavefrontOptions &options)
{
    __VN_Model *master = VN_modelMasterFromInstance(instance);
    __VN_Model *shown =
        master ? VN_modelExpandAllWithoutGeometry(master, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES)
               : nullptr;
    if (!shown)
        return false;

    VN_expandCopyInfoFromInstance(instance, shown);
    VN_strSet(&shown->name, instance->name);
    // This link also lets parts without materials inherit those of the instance's ancestors in
    // materialOwner.
    shown->father = instance->father; // its groups include the names of these ancestors
    bool isAdded = false;
    for (__VN_Model *model = shown; model; model = VN_modelNextSon(shown, model))
        if (hasOwnGeometry(model))
            isAdded |= addOwn(model, options);
    // The father doesn't have this copy among its sons, so the link is cut before the copy is
    // disposed of.
    shown->father = nullptr;
    VN_instanceDispose(&shown, VN_WITHOUT_BROTHERS);

    return isAdded;
}

bool WavefrontWriter::addCurve(const __VN_Model *model, VN_Spline *spline, bool asItIs)
{
    if (!spline || spline->nbKey < 1)
        return false;
    // Cardinal curves have a statement of their own, cdc, which files with root use; scene files
    // get lines unless the curve is to stay as it is.
    const bool bends = spline->type == VN_SPLINETYPE_BEZIER || spline->type == VN_SPLINETYPE_BSPLINE ||
                       (spline->type == VN_SPLINETYPE_CARDINAL && !root);
    constexpr int steps = 10;
    constexpr float tolerance = 0;
    VN_Spline *lines =
        bends && !asItIs ? VN_splineConvertToLinear(spline, VN_LINEAR_BY_STEPS, steps, tolerance) : nullptr;
    writeCurve(model, lines ? lines : spline);
    VN_splineDispose(&lines);

    return true;
}

bool WavefrontWriter::add(__VN_Model *model, const WavefrontOptions &options)
{
    return model->role == VN_ALGO_INSTANCE ? addInstance(model, options) : addOwn(model, options);
}

void WavefrontWriter::noteTextures(const __VN_Model *model)
{
    hasSkippedTextures |= model->txt || model->txt3D;
    for (int i = 0; i < model->nbMtrl; ++i)
        if (const __VN_Material *material = model->mtrl[i])
            hasSkippedTextures |= material->texture2D || material->texture3D;
}

bool WavefrontWriter::addOwn(__VN_Model *model, const WavefrontOptions &options)
{
    noteTextures(model);
    if (!root)
        statements += "o " + asWord(model->name) + "\n";
    void *const shown = model->definition;
    if (shown && model->type == VN_MODELTYPE_PATCH && !options.patchesAsMeshes &&
        staysPatch(static_cast<VN_Patch *>(shown))) {
        writePatch(model, static_cast<VN_Patch *>(shown));
        return true;
    }
    if (model->type == VN_MODELTYPE_SPLINE)
        return addCurve(model, static_cast<VN_Spline *>(shown), options.curvesAsTheyAre);
    if (shown && model->type == VN_MODELTYPE_NURBS_CURVE) {
        VN_Spline *bezier = VN_nurbsCrvConvertToBezier(static_cast<__VN_NurbsCrv *>(shown));
        // Ignores the option for curves: the control points of the Bezier form don't in general
        // lie on the curve, so it is turned into lines.
        const bool isAdded = addCurve(model, bezier, /*asItIs=*/false);
        VN_splineDispose(&bezier);
        return isAdded;
    }

    VN_Mesh *const own = shown && model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(shown) : nullptr;
    if (own && !hasHoles(own)) {
        writeMesh(model, own);
        return true;
    }
    // Triangulating changes the mesh, so a mesh of the scene is copied first.
    const vn_MeshPtr made(own ? VN_meshCopy(own) : vn_modelShownMesh(model));
    if (made && hasHoles(made.get()))
        VN_meshTriangulate(made.get());
    // Tests again instead of relying on the triangulation, since a hole that is left would give a
    // wrong vertex index.
    const bool isWhole = made && !hasHoles(made.get());
    if (isWhole) {
        writeMesh(model, made.get());
    } else {
        vn_printMessage(VN_SEVERITY_WARNING, "Skipping object: %s", model->name);
        VN_pause(1);
    }

    return isWhole;
}

// --- files

static bool cannotCreate(const std::string &file)
{
    vn_printMessage(VN_SEVERITY_ERROR, "Cannot create output file : %s.", file.c_str());
    return false;
}

// Writes to the temporary file, so the older file stays for now
static bool write(const NewFile &file, const std::string &text)
{
    return file.file() && fwrite(text.data(), 1, text.size(), file.file()) == text.size() &&
           fflush(file.file()) == 0;
}

// Some network disks only report now that they are full.
static bool isOnDisk(const NewFile &file)
{
    return fsync(fileno(file.file())) == 0 || errno == EINVAL || errno == EROFS; // a device
}

bool WavefrontWriter::open(const std::string &to)
{
    path = vn_withModelSuffix(to, VN_MODEL_FILE_WAVEFRONT);
    file = std::make_unique<NewFile>(path.c_str());
    if (file->file())
        return true;

    file.reset();
    return cannotCreate(path);
}

bool WavefrontWriter::close()
{
    if (hasSkippedTextures)
        vn_printMessage(VN_SEVERITY_WARNING, "Textures are left out: %s has plain colours.",
                        VN_shortName(path.c_str()));

    char date[32];
    const time_t now = time(nullptr);
    // The head is made last, because only now is it known whether there is a library to name.
    // ctime_r puts a line break after 24 characters, which is cut off.
    std::string text = "# Wavefront object\n# " + std::string(ctime_r(&now, date), 24) + " \n\n";
    if (root)
        text += "o " + asWord(name.c_str()) + "\n\n";

    const std::string materials = vn_withoutModelSuffix(path, VN_MODEL_FILE_WAVEFRONT) + ".mtl";
    if (library.empty())
        return (write(*file, text + statements) && file->keep()) || cannotCreate(path);

    // Both files are replaced or neither, since an older model needs its older materials.
    text += "mtllib " + std::string(VN_shortName(materials.c_str())) + "\n\n";
    NewFile target(materials.c_str());
    // Both texts are written before the first keep(), so a failure while writing leaves the two
    // older files in place. The library is also synced here, since its own keep() comes last,
    // after the object file has been replaced.
    if (!write(target, library) || !isOnDisk(target))
        return cannotCreate(materials);
    if (!write(*file, text + statements) || !file->keep())
        return cannotCreate(path);
    return target.keep() || cannotCreate(materials);
}

bool vn_objectWriteWavefront(__VN_Model *root, const char *path)
{
    WavefrontWriter writer(root->name, root);
    if (!writer.open(path))
        return false;

    // The result of add() is ignored: a model that can't be written is missing from the file, and
    // the others are still saved.
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model == root ? nullptr : model))
        if (vn_hasSurfaceOrCurve(model))
            writer.add(model, {});

    return writer.close();
}
