/*
 * Builds four regular solids as meshes from fixed tables of faces and vertices computed from a
 * size. In each solid, size is the distance from the centre to the vertices, so solids of equal
 * size fit the same sphere. Each function computes its vertices, solid() copies them into a new
 * mesh, turned upright where a matrix is given, and VN_meshUpdate comes last, once the polygons
 * are filled in. The entries of a face table are positions in the vertex table beside it, so the
 * two can only be reordered together.
 */
#include <cmath>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/geometry/primitive/primitive_mesh.h"
#include "core/system/matrix.h"

// Returns a mesh that isn't linked yet. `upright` rotates the vertices of the table; it may be null.
template <int nbVertices, int nbFaces, int corners>
static VN_Mesh *solid(const VN_Vector (&vertices)[nbVertices], const int (&faces)[nbFaces][corners],
                      const float (*upright)[4] = nullptr)
{
    VN_Mesh *mesh = vn_primitiveAllocate(nbVertices, nbFaces);
    if (!mesh)
        return nullptr;

    for (int i = 0; i < nbVertices; ++i) {
        mesh->vertices[i].position = vertices[i];
        // The product reads from the table, not from the position just stored, so source and
        // result never share memory.
        if (upright)
            VN_vectorMultiplyMatrix(&vertices[i], upright, &mesh->vertices[i].position, 1);
    }
    // For a triangle, the last two arguments aren't read.
    for (int i = 0; i < nbFaces; ++i)
        VN_polygonInitialize(&mesh->polygons[i], corners, faces[i][0], faces[i][1], faces[i][2],
                             faces[i][corners - 2], faces[i][corners - 1]);
    return mesh;
}

VN_Mesh *VN_meshTetrahedron(float size)
{
    // Face i leaves out vertex i: the first, {3, 2, 1}, lies opposite vertex 0.
    static constexpr int faces[4][3] = {{3, 2, 1}, {2, 3, 0}, {1, 0, 3}, {0, 1, 2}};
    // 0.57735 is 1 / sqrt(3), and a vertex lies at a * sqrt(3) from the centre. For size 2, a is
    // about 1.155 and that distance is 2.
    const float a = float(std::fabs(size) * 0.57735);
    const VN_Vector vertices[4] = {{a, a, a}, {a, -a, -a}, {-a, a, -a}, {-a, -a, a}};

    // It stands on a face.
    constexpr VN_Vector angles = {0.785398185f, 0, -0.615480006f};
    float upright[4][4];
    // 45 degrees about X, and -35.26 degrees, which is -atan(1 / sqrt(2)), about Z.
    VN_matrixXyzRotation(&angles, upright);
    VN_Mesh *mesh = solid(vertices, faces, upright);
    VN_meshUpdate(mesh);
    return mesh;
}

VN_Mesh *VN_meshOctahedron(float size)
{
    // Vertices come in opposite pairs: 0 and 1, 2 and 3, 4 and 5. A face takes one of each pair,
    // which gives 2 * 2 * 2 = 8 faces. Exchanging a vertex for its opposite mirrors the face, so
    // the order of the corners alternates to keep the same side outward.
    static constexpr int faces[8][3] = {{0, 2, 4}, {2, 0, 5}, {3, 0, 4}, {0, 3, 5},
                                        {2, 1, 4}, {1, 2, 5}, {1, 3, 4}, {3, 1, 5}};
    const float s = std::fabs(size);
    const VN_Vector vertices[6] = {{s, 0, 0}, {-s, 0, 0}, {0, s, 0}, {0, -s, 0}, {0, 0, s}, {0, 0, -s}};

    // Needs no rotation: vertices 2 and 3 are on the Y axis, so it already stands on a vertex.
    VN_Mesh *mesh = solid(vertices, faces);
    VN_meshUpdate(mesh);
    return mesh;
}

VN_Mesh *VN_meshIcosahedron(float size)
{
    static constexpr int faces[20][3] = {{0, 8, 4},  {0, 5, 10}, {2, 4, 9},  {2, 11, 5}, {1, 6, 8},
                                         {1, 10, 7}, {3, 9, 6},  {3, 7, 11}, {0, 10, 8}, {1, 8, 10},
                                         {2, 9, 11}, {3, 11, 9}, {4, 2, 0},  {5, 0, 2},  {6, 1, 3},
                                         {7, 3, 1},  {8, 6, 4},  {9, 4, 6},  {10, 5, 7}, {11, 7, 5}};
    const double s = std::fabs(size);
    // b / a is the golden ratio, and 1.902076 is the length of (1, 1.618034), so a * a + b * b = s
    // * s. For size 1, a = 0.526 and b = 0.851.
    const float a = float(s / 1.902076), b = float(s * 1.618034 / 1.902076);
    const VN_Vector vertices[12] = {{b, a, 0}, {-b, a, 0}, {b, -a, 0}, {-b, -a, 0},
                                    {a, 0, b}, {a, 0, -b}, {-a, 0, b}, {-a, 0, -b},
                                    {0, b, a}, {0, -b, a}, {0, b, -a}, {0, -b, -a}};

    // It stands on a vertex.
    float upright[4][4];
    // The angle is atan(a / b), 31.7 degrees: the tilt from the Y axis of a vertex such as (0, b,
    // a).
    VN_matrixXRotation(0.553574145f, upright);
    VN_Mesh *mesh = solid(vertices, faces, upright);
    if (!mesh)
        return nullptr;

    // Neighbouring faces meet at an angle of 41.8 degrees, which the default crease angle would make smooth.
    mesh->creaseAngle = 40;
    // The cosine of the same angle, about 0.766; the two fields must change together.
    mesh->creaseCos = float(std::cos(0.0174532925 * 40));
    VN_meshUpdate(mesh);
    return mesh;
}

VN_Mesh *VN_meshDodecahedron(float size)
{
    static constexpr int faces[12][5] = {{0, 14, 8, 12, 1},   {0, 1, 13, 10, 15},  {4, 5, 13, 1, 12},
                                         {6, 14, 0, 15, 7},   {18, 9, 8, 14, 6},   {9, 16, 4, 12, 8},
                                         {19, 7, 15, 10, 11}, {17, 11, 10, 13, 5}, {2, 3, 16, 9, 18},
                                         {3, 17, 5, 4, 16},   {2, 19, 11, 17, 3},  {2, 18, 6, 7, 19}};

    // Half an edge, and the distance from its middle to the centre, before scaling
    const float golden = float((std::sqrt(5.0) + 1) / 2);
    const float half = float(std::sqrt(3.0 - golden) / 2);
    const float middle = float((std::sqrt(golden + 2.0) * (golden + 1.0) + 2.0 * half) / 4);
    // Before scaling, vertex (0, half, middle) is 1.647 from the centre. Dividing by that distance
    // puts it at size.
    const float scale = float(size / std::sqrt(double(half) * half + double(middle) * middle));

    const float a = half * scale, b = middle * scale, f = golden * half * scale;
    const float d = float((golden - 1.0) * (middle - half) * scale),
                e = float((golden - 1.0) * middle * scale);
    // For size 1, a = 0.357 and b = 0.934, while f, h and e all come to 0.577, so the last eight
    // vertices are the corners of a cube.
    const float h = b - d;
    const VN_Vector vertices[20] = {{0, -a, b},  {0, a, b},   {0, -a, -b}, {0, a, -b},  {a, b, 0},
                                    {-a, b, 0},  {a, -b, 0},  {-a, -b, 0}, {b, 0, a},   {b, 0, -a},
                                    {-b, 0, a},  {-b, 0, -a}, {f, h, e},   {-f, h, e},  {f, -h, e},
                                    {-f, -h, e}, {f, h, -e},  {-f, h, -e}, {f, -h, -e}, {-f, -h, -e}};

    // It stands on a face.
    float upright[4][4];
    // Again 31.7 degrees: the faces of this solid look in the directions in which the icosahedron
    // above has its vertices.
    VN_matrixXRotation(0.553574800f, upright);
    VN_Mesh *mesh = solid(vertices, faces, upright);
    VN_meshUpdate(mesh);
    return mesh;
}
