#pragma once

#include <math.h>

#include <vector>

#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/system/alloc.h"
#include "core/system/vector_operators.h"

// Geometry for programs that make scenes. Surfaces are defined by a function of two numbers from 0 to 1. Their front is
// the side from which the first number grows to the right and the second one upwards.

inline VN_Vector vector(double x, double y, double z)
{
    return toFloat(VN_Dvector{x, y, z});
}

// Returns a point around the Y axis. round: 0 to 1 for a full turn
inline VN_Vector turned(double round, double radius, double height)
{
    return vector(radius * cos(2 * M_PI * round), height, -radius * sin(2 * M_PI * round));
}

inline VN_Vector onSphere(double round, double up, double radius)
{
    return turned(round, radius * sin(M_PI * up), -radius * cos(M_PI * up));
}

// Makes a mesh of quadrilaterals in columns and rows. round: the last column joins the first one. With VN_T2D_UV, a
// picture covers the whole mesh.
template <class At>
VN_Mesh *meshOver(int columns, int rows, bool round, At at)
{
    const int across = round ? columns : columns + 1;
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = across * (rows + 1);
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = at(double(i % across) / columns, double(i / across) / rows);

    mesh->nbPolygons = columns * rows;
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const int row = i / columns * across, left = i % columns, right = (left + 1) % across;
        VN_Polygon &polygon = mesh->polygons[i];
        VN_polygonInitialize(&polygon, 4, row + left, row + right, row + across + right, row + across + left);
        for (int k = 0; k < 4; ++k) { // texture coordinates end at 1 in round meshes, too
            polygon.nodes[k].u = float(left + (k == 1 || k == 2)) / float(columns);
            polygon.nodes[k].v = float(i / columns + (k >= 2)) / float(rows);
        }
    }
    VN_meshUpdate(mesh);
    return mesh;
}

using Faces = std::vector<std::vector<VN_Vector>>;

// Makes a mesh of flat faces with sharp edges. Faces share no points.
inline VN_Mesh *meshOfFaces(const Faces &faces)
{
    VN_Mesh *mesh = VN_meshAllocate();
    for (const std::vector<VN_Vector> &face : faces)
        mesh->nbVertices += int(face.size());
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    mesh->nbPolygons = int(faces.size());
    mesh->polygons = VN_polygonAllocate(mesh->nbPolygons);

    int vertex = 0;
    for (size_t i = 0; i < faces.size(); ++i) {
        VN_Polygon &polygon = mesh->polygons[i];
        polygon.nbNodes = int(faces[i].size());
        polygon.nodes = VN_polygonNodeAllocate(polygon.nbNodes);
        for (size_t k = 0; k < faces[i].size(); ++k) {
            mesh->vertices[vertex].position = faces[i][k];
            polygon.nodes[k].vertex = vertex++;
        }
    }
    VN_meshUpdate(mesh);
    return mesh;
}

// half: half of the size in each direction
inline void addBox(Faces &faces, VN_Vector centre, VN_Vector half)
{
    const auto corner = [=](double x, double y, double z) {
        return centre + vector(x * half.x, y * half.y, z * half.z);
    };
    for (const int s : {-1, 1}) {
        faces.push_back({corner(s, -1, s), corner(s, -1, -s), corner(s, 1, -s), corner(s, 1, s)});
        faces.push_back({corner(-1, s, s), corner(1, s, s), corner(1, s, -s), corner(-1, s, -s)});
        faces.push_back({corner(-s, -1, s), corner(s, -1, s), corner(s, 1, s), corner(-s, 1, s)});
    }
}

// Makes two pyramids, base to base.
inline VN_Mesh *octahedron(double radius, double height)
{
    Faces faces;
    for (int i = 0; i < 4; ++i) {
        const VN_Vector left = turned(i / 4.0, radius, 0), right = turned((i + 1) / 4.0, radius, 0);
        faces.push_back({left, right, vector(0, height, 0)});
        faces.push_back({right, left, vector(0, -height, 0)});
    }
    return meshOfFaces(faces);
}

// Makes a smooth surface near a net of points, closed around the axis.
template <class At>
VN_NurbsSrf *nurbsRound(int columns, int rows, At at)
{
    VN_NurbsSrf *srf = VN_nurbsSrfAllocate();
    srf->uDir.closed = 1;
    srf->uDir.noPoints = columns;
    srf->vDir.noPoints = rows;
    srf->noPoints = columns * rows;
    srf->points = VN_nurbsPointsAllocate(srf->noPoints);
    for (int i = 0; i < srf->noPoints; ++i) {
        const VN_Vector p = at(double(i % columns) / columns, double(i / columns) / (rows - 1));
        srf->points[i] = {p.x, p.y, p.z, 1, 0};
    }
    srf->uniformity = VN_KNOTS_OPEN_UNIFORM;
    srf->uNoStep = srf->vNoStep = 8; // fine enough for large pictures
    VN_knotsSrfReparametrization(srf);
    return srf;
}

// Makes a similar surface that passes through the points. The first and last rows only shape the ends.
template <class At>
VN_Patch *patchRound(int columns, int rows, At at)
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = VN_SPLINETYPE_BSPLINE;
    patch->vType = VN_SPLINETYPE_CARDINAL;
    patch->vTension = 0.5f;
    patch->uClosed = 1;
    patch->uNbPoints = columns;
    patch->vNbPoints = rows;
    patch->uStep = patch->vStep = 6;
    const size_t count = size_t(columns) * size_t(rows);
    patch->points = static_cast<VN_Hvector *>(VN_calloc(count, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(count, sizeof(uint16_t)));
    for (int i = 0; i < columns * rows; ++i) {
        // The front of a patch is the opposite side, so its rows run down.
        const VN_Vector p = at(double(i / rows) / columns, (rows - 2.0 - i % rows) / (rows - 3));
        patch->points[i] = {p.x, p.y, p.z, 1};
    }
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}

// Makes a smooth curve through the points.
inline VN_Spline *splineThrough(const std::vector<VN_Vector> &points)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = VN_SPLINETYPE_CARDINAL;
    spline->tension = 0.5f;
    VN_splineUpdateMatrix(spline);
    for (const VN_Vector &point : points)
        VN_splineAddPoint(spline, spline->nbKey, &point);
    VN_splineTouch(spline);
    return spline;
}
