// Meshes cut by planes: each polygon is parted along the line in which it meets the plane. Neighbours share the vertices
// where the plane goes through their common edge.

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/geometry/boolean.h"
#include "core/geometry/boolean/outline_sides.h"
#include "core/system/errors.h"
#include "core/system/vector_operators.h"
#include "core/ui/status.h"

class PlaneCutter
{
  public:
    explicit PlaneCutter(const VN_Mesh *mesh)
    {
        double farthest = 0, size = 0;
        for (int i = 0; i < mesh->nbVertices; ++i) {
            shape.addVertex(toDouble(mesh->vertices[i].position));
            const VN_Dvector off = shape.places.back() - shape.places.front();
            size = std::max({size, std::fabs(off.x), std::fabs(off.y), std::fabs(off.z)});
            const VN_Dvector &p = shape.places.back();
            farthest = std::max({farthest, std::fabs(p.x), std::fabs(p.y), std::fabs(p.z)});
        }
        // A fixed distance, but no more than a small mesh can stand and no less than a far one can tell
        tolerance = std::max(std::min(5e-5, 1e-4 * size), 2e-6 * farthest);
        shape.firstNew = int32_t(shape.places.size());
        shape.sources.push_back({mesh});
        shape.addPolygons(0);
    }

    std::vector<vn_CutFace> &faces() { return shape.faces; }
    VN_Mesh *makeMesh() { return shape.makeMesh(INT16_MAX); }

    void usePlane(const VN_PlaneCoef &which)
    {
        const double size = std::sqrt(which.a * which.a + which.b * which.b + which.c * which.c);
        plane =
            size > 0 ? VN_PlaneCoef{which.a / size, which.b / size, which.c / size, which.d / size} : which;
        crossings.clear();
    }

    // What lies behind the plane or in it stays in `face`, the rest is in `front`; either may be left without sides
    void cut(vn_CutFace &face, vn_CutFace &front)
    {
        front = {face.source, face.polygon, false, {}};
        bool isBehind = false, isInFront = false;
        shape.eachSide(face, [&](const vn_CutSide &side) {
            const int where = sideOf(side.from);
            isBehind |= where < 0;
            isInFront |= where > 0;
        });
        if (!isInFront)
            return;
        if (!isBehind) {
            std::swap(face, front);
            face.sides.clear();
            face.whole = false;
            return;
        }
        shape.openSides(face);
        part(face, front);
    }

  private:
    struct Place {
        double along;
        int32_t vertex;
        bool operator<(const Place &other) const { return along < other.along; }
    };

    double distanceTo(const VN_Dvector &p) const
    {
        return plane.a * p.x + plane.b * p.y + plane.c * p.z + plane.d;
    }

    int sideOf(int32_t vertex) const // 1 in front, -1 behind, 0 in the plane
    {
        const double distance = distanceTo(shape.places[size_t(vertex)]);
        return (distance > tolerance) - (distance < -tolerance);
    }

    int32_t crossingOf(int32_t a, int32_t b)
    {
        const int32_t low = std::min(a, b), high = std::max(a, b);
        const auto [found, isNew] = crossings.try_emplace(int64_t(low) << 32 | high, 0);
        if (isNew) {
            const VN_Dvector from = shape.places[size_t(low)], to = shape.places[size_t(high)];
            const double start = distanceTo(from), end = distanceTo(to);
            found->second = shape.addVertex(from + (to - from) * (start / (start - end)));
        }
        return found->second;
    }

    // Behind the plane are the sides that have an end there, and the pieces of the line between them. The rest, and the
    // same pieces the other way, are in front.
    void part(vn_CutFace &face, vn_CutFace &front)
    {
        const VN_Dvector normal = shape.faceNormal(face);
        const VN_Dvector line = cross(normal, VN_Dvector{plane.a, plane.b, plane.c});
        std::vector<vn_CutSide> behind;
        std::vector<Place> starts, ends, between;
        const auto placeOf = [&](int32_t vertex) {
            return Place{dot(line, shape.places[size_t(vertex)]), vertex};
        };
        const auto add = [&](const vn_CutSide &side, int from, int to) {
            if (from < 0 && to == 0)
                starts.push_back(placeOf(side.to));
            if (from == 0 && to < 0)
                ends.push_back(placeOf(side.from));
            if (from == 0)
                between.push_back(placeOf(side.from));
            (from < 0 || to < 0 ? behind : front.sides).push_back(side);
        };
        for (vn_CutSide side : face.sides) {
            const int from = sideOf(side.from), to = sideOf(side.to);
            if (from * to >= 0) {
                add(side, from, to);
                continue;
            }
            const int32_t end = side.to;
            side.to = crossingOf(side.from, end);
            add(side, from, 0);
            side.from = side.to;
            side.to = end;
            add(side, 0, to);
        }

        std::sort(starts.begin(), starts.end());
        std::sort(ends.begin(), ends.end());
        std::sort(between.begin(), between.end());
        for (size_t i = 0; i < std::min(starts.size(), ends.size()); ++i) {
            vn_CutSide side = {starts[i].vertex, 0, face.source, face.polygon, 0};
            const auto run = [&](int32_t to) {
                side.to = to;
                if (side.from == to)
                    return;
                behind.push_back(side);
                front.sides.push_back({to, side.from, face.source, face.polygon, 0});
                side.from = to;
            };
            for (const Place &place : between)
                if (starts[i] < place && place < ends[i])
                    run(place.vertex);
            run(ends[i].vertex);
        }
        face.sides = std::move(behind);
        vn_cancelSides(face.sides);
        vn_cancelSides(front.sides);
    }

    vn_CutShape shape;
    double tolerance;
    VN_PlaneCoef plane{};
    std::unordered_map<int64_t, int32_t> crossings; // new vertices, by edge
};

static bool isEmpty(const vn_CutFace &face)
{
    return !face.whole && face.sides.size() < 3;
}

VN_Mesh *VN_meshClipPlanes(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes)
{
    if (!mesh || (count > 0 && !planes))
        return nullptr;

    try {
        PlaneCutter cutter(mesh);
        vn_CutFace front;
        for (int i = 0; i < count; ++i) {
            cutter.usePlane(planes[i]);
            for (vn_CutFace &face : cutter.faces())
                cutter.cut(face, front);
            std::erase_if(cutter.faces(), isEmpty);
        }
        return cutter.makeMesh();
    } catch (const std::bad_alloc &) {
        VN_error(VN_ERR_MEMORY, "VN_meshClipPlanes()");
        return nullptr;
    }
}

// Along each axis, what lies in front of one plane goes on to the next.
static VN_Mesh *cutByGrid(const VN_Mesh *mesh, VN_Vector min, VN_Vector max, const int (&counts)[3])
{
    PlaneCutter cutter(mesh);
    for (int axis = 0; axis < 3; ++axis) {
        if (counts[axis] < 1)
            continue;
        const float low = (&min.x)[axis], high = (&max.x)[axis];
        const float step = (high - low) / float(counts[axis] + 1);
        std::vector<vn_CutFace> done;
        for (int i = 1; i <= counts[axis]; ++i) {
            VN_showActivity();
            cutter.usePlane({axis == 0 ? 1.0 : 0.0, axis == 1 ? 1.0 : 0.0, axis == 2 ? 1.0 : 0.0,
                             -(double(low) + i * double(step))});
            std::vector<vn_CutFace> next;
            for (vn_CutFace &face : cutter.faces()) {
                vn_CutFace front;
                cutter.cut(face, front);
                if (!isEmpty(face))
                    done.push_back(std::move(face));
                if (!isEmpty(front))
                    next.push_back(std::move(front));
            }
            cutter.faces() = std::move(next);
        }
        done.insert(done.end(), std::make_move_iterator(cutter.faces().begin()),
                    std::make_move_iterator(cutter.faces().end()));
        cutter.faces() = std::move(done);
    }
    return cutter.makeMesh();
}

VN_Mesh *VN_meshCutPlanes(VN_Mesh *mesh, VN_Vector min, VN_Vector max, int nx, int ny, int nz)
{
    if (!mesh)
        return nullptr;

    vn_MeshPtr ordered;
    if (!VN_validMesh(mesh, 0)) {
        ordered.reset(VN_orderMesh(mesh));
        if (!ordered)
            return nullptr;
        VN_meshUpdate(ordered.get());
    }
    try {
        return cutByGrid(ordered ? ordered.get() : mesh, min, max, {nx, ny, nz});
    } catch (const std::bad_alloc &) {
        VN_error(VN_ERR_MEMORY, "VN_meshCutPlanes()");
        return nullptr;
    }
}
