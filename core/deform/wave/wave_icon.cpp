// The icon of a wave: a piece of the ripple, with arrows for its direction and for up. It is a model that places the
// wave.

#include <array>
#include <cmath>
#include <vector>

#include "core/database/sceneelem.h"
#include "core/deform/wave.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/vector_operators.h"

namespace
{
// A circle of vertices about an axis, at the position along on it.
struct Ring {
    float along, radius; // radius 0: a single point
};

// The axis of the icon about which rings are placed: X is the direction of the wave, Y is up.
enum class Axis { X, Y };

// Collects vertices and polygons part by part, and makes a mesh of them at the end. Polygons refer
// to vertices by index, so vertices may be appended but not moved within the list.
class Shape
{
  public:
    // Connects rings about an axis by polygons. closed: adds polygons at ends that aren't a single point
    void connectRings(Axis axis, int sides, const std::vector<Ring> &rings, bool closed);
    void addStrip(const std::vector<VN_Vector> &profile, int rows, VN_Vector first, VN_Vector step);
    VN_Mesh *mesh() const;

  private:
    using Corners = std::array<int, 4>; // the last two are equal for a triangle

    int addRing(Axis axis, int sides, Ring ring);
    void close(int first, int sides, bool forwards);

    std::vector<VN_Vector> vertices;
    std::vector<Corners> polygons;
};

// Returns the index of the ring's first vertex; the others follow it in order of their angle.
int Shape::addRing(Axis axis, int sides, Ring ring)
{
    const int first = int(vertices.size());
    // A ring without a radius is one vertex, and the callers have to treat it as such, since
    // indices beyond it belong to other parts.
    for (int i = 0; i < (ring.radius > 0 ? sides : 1); ++i) {
        const double angle = i * 2 * M_PI / sides;
        const float a = ring.radius * float(std::cos(angle)), b = ring.radius * float(std::sin(angle));
        // The coordinates for Y are those for X moved round by one place. This keeps the sense of
        // rotation, so the polygons face the same way for both axes.
        vertices.push_back(axis == Axis::X ? VN_Vector{ring.along, a, b} : VN_Vector{b, ring.along, a});
    }
    return first;
}

// Covers a ring by a fan of sides - 2 triangles from its first vertex. forwards selects the order
// of the corners, so that the two ends of a shape face opposite ways. Four sides give the
// triangles 0 1 2 and 0 2 3.
void Shape::close(int first, int sides, bool forwards)
{
    for (int i = 2; i < sides; ++i) {
        const int a = first + (forwards ? i - 1 : i), b = first + (forwards ? i : i - 1);
        polygons.push_back({first, a, b, b});
    }
}

void Shape::connectRings(Axis axis, int sides, const std::vector<Ring> &rings, bool closed)
{
    // Needs at least one ring, and two neighbours must not both be single points, because the
    // triangles between them need a full ring on one side.
    int before = addRing(axis, sides, rings[0]);
    if (closed && rings[0].radius > 0)
        close(before, sides, /*forwards=*/false);

    for (size_t n = 1; n < rings.size(); ++n) {
        const int ring = addRing(axis, sides, rings[n]);
        for (int i = 0; i < sides; ++i) {
            // The last side connects back to the first vertex of the ring.
            const int next = (i + 1) % sides;
            // Next to a single point the four-sided polygon shrinks to a triangle. Its corners
            // keep the same order, so it faces the same way as its neighbours.
            if (rings[n - 1].radius == 0)
                polygons.push_back({before, ring + next, ring + i, ring + i});
            else if (rings[n].radius == 0)
                polygons.push_back({before + i, before + next, ring, ring});
            else
                polygons.push_back({before + i, before + next, ring + next, ring + i});
        }
        before = ring;
    }
    if (closed && rings.back().radius > 0)
        close(before, sides, /*forwards=*/true);
}

// Repeats a profile in rows, moved by step from one to the next, and joins neighbouring rows by
// four-sided polygons.
void Shape::addStrip(const std::vector<VN_Vector> &profile, int rows, VN_Vector first, VN_Vector step)
{
    const int width = int(profile.size());
    for (int row = 0; row < rows; ++row)
        for (const VN_Vector &point : profile)
            vertices.push_back(point + first + step * float(row));

    for (int row = 1; row < rows; ++row)
        for (int i = 1; i < width; ++i) {
            // Counts from vertex 0 of the shape, so a strip must be the first part added, as it is
            // in ripple(). With a width of 4, row 1 and i = 1 give corner 5 and the polygon 0, 4,
            // 5, 1.
            const int corner = row * width + i;
            polygons.push_back({corner - width - 1, corner - 1, corner, corner - width});
        }
}

// Copies the shape into a new mesh, which the caller must dispose of or hand on. Null if memory
// runs out.
VN_Mesh *Shape::mesh() const
{
    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        return nullptr;

    mesh->vertices = VN_vertexAllocate(int(vertices.size()));
    mesh->polygons = VN_polygonAllocate(int(polygons.size()));
    if (!mesh->vertices || !mesh->polygons) {
        // One of the two arrays may exist already, so the mesh is disposed of as a whole.
        VN_meshDispose(&mesh);
        return nullptr;
    }

    // The counts are set once both arrays exist, so they don't announce elements that were never
    // allocated.
    mesh->nbVertices = int(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i)
        mesh->vertices[i].position = vertices[i];
    mesh->nbPolygons = int(polygons.size());
    for (size_t i = 0; i < polygons.size(); ++i) {
        const Corners &c = polygons[i];
        // Equal last corners mark a triangle, as Corners describes.
        VN_polygonInitialize(&mesh->polygons[i], c[2] == c[3] ? 3 : 4, c[0], c[1], c[2], c[3]);
    }
    VN_meshUpdate(mesh);
    mesh->flags &= ~VN_MESH_CREASED;
    return mesh;
}
} // namespace

static Shape ripple(int type)
{
    Shape shape;
    if (type == VN_WAVE_PLANAR) {
        // Four points along the direction in five rows, from -2 to 2 across it. This is the width
        // at which the profile set by vn_waveInitHorizProf reaches zero.
        shape.addStrip({{0, 0, 0}, {0.25f, 0.5f, 0}, {0.5f, -0.5f, 0}, {0.75f, 0, 0}}, 5, {0, 0, -2},
                       {0, 0, 1});
    } else if (type == VN_WAVE_SPHERICAL) {
        std::vector<Ring> rings = {{-0.5f, 0}};
        // Steps along a half circle of radius 0.5, from one pole to the other: i = 4 gives the
        // equator, with along about 0 and radius 0.5. The poles are added with an exact radius of
        // 0, since a computed sine of pi isn't quite 0 and would make a full ring.
        for (int i = 1; i < 8; ++i)
            rings.push_back({-0.5f * float(std::cos(i * M_PI / 8)), 0.5f * float(std::sin(i * M_PI / 8))});
        rings.push_back({0.5f, 0});
        shape.connectRings(Axis::Y, 8, rings, /*closed=*/true);
    } else {
        // The profile of the planar strip, turned about the up axis: heights 0, 0.5, -0.5 and 0 at
        // the distances 0, 0.25, 0.5 and 0.75.
        shape.connectRings(Axis::Y, 8, {{0, 0}, {0.5f, 0.25f}, {-0.5f, 0.5f}, {0, 0.75f}}, /*closed=*/false);
    }
    return shape;
}

// The long arrow lies along X and the shorter one along Y. They show the two rows of the rotation
// that vn_waveComputeVectors returns as direction and up, so the axes must be changed in both
// places.
static void addArrows(Shape *shape)
{
    shape->connectRings(Axis::X, 4,
                        {{0, 0.01f},
                         {0.4f, 0.01f},
                         {0.8f, 0.01f},
                         {0.8f, 0.04f},
                         {0.85f, 0.03f},
                         {0.9f, 0.02f},
                         {0.95f, 0.01f},
                         {1, 0.002f}},
                        /*closed=*/true);
    shape->connectRings(Axis::Y, 3, {{0, 0.01f}, {0.7f, 0.01f}}, /*closed=*/true);
    shape->connectRings(Axis::Y, 5,
                        {{0.7f, 0.04f}, {0.74f, 0.03f}, {0.78f, 0.02f}, {0.83f, 0.01f}, {0.875f, 0}},
                        /*closed=*/true);
}

// Builds the icon for the current type of the wave, at its normal size and without the placement
// of the old one; readWave sets both afterwards. Returns null on failure, and the wave then keeps
// the icon it had.
__VN_Model *vn_waveCreateIconMdl(wave_list_struct *wave)
{
    Shape shape = ripple(wave->type);
    addArrows(&shape);
    VN_Mesh *mesh = shape.mesh();
    __VN_Model *icon = mesh ? VN_modelAllocate("wave") : nullptr;
    if (!icon || !VN_modelAddDefinition(icon, VN_MODELTYPE_MESH, mesh)) {
        // The model hasn't taken the mesh over at this point, so both are disposed of separately.
        VN_meshDispose(&mesh);
        VN_modelDispose(&icon, VN_WITHOUT_BROTHERS);
        return nullptr;
    }

    // The old icon goes once the new one is complete.
    VN_modelDisposeNode(&wave->icon);
    return wave->icon = icon;
}

__VN_Model *VN_waveGetIconModel(wave_list_struct *wave)
{
    return wave ? wave->icon : nullptr;
}

wave_list_struct *waveFindFromIcon(const __VN_Model *icon)
{
    wave_list_struct *wave = icon ? vn_waveStatus.waves : nullptr;
    while (wave && wave->icon != icon)
        wave = wave->next;
    return wave;
}

// size: length and height of the profile. Each type of wave scales other axes of its icon by them.
void vn_waveResizeIcon(wave_list_struct *wave, VN_Vector size)
{
    __VN_Model *icon = wave ? wave->icon : nullptr;
    auto *mesh = icon && icon->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(icon->definition) : nullptr;
    if (!mesh)
        return;

    // Indexed by the type of the wave. A circular icon grows equally in x and z, a planar one
    // keeps its width in z, and a spherical one uses the height in all directions to stay round.
    const VN_Vector factors[] = {{size.x, size.y, size.x}, {size.x, size.y, 1}, {size.y, size.y, size.y}};
    // Must come before the table is read, since the type can come from a file and may be out of
    // range.
    if (wave->type < VN_WAVE_CIRCULAR || wave->type > VN_WAVE_SPHERICAL)
        return;
    const VN_Vector factor = factors[wave->type];
    for (int i = 0; i < mesh->nbVertices; ++i) {
        VN_Vector &p = mesh->vertices[i].position;
        // Multiplies the vertices in place, so a second call enlarges the icon further instead of
        // setting its size. It should follow the building of a new icon.
        p = {p.x * factor.x, p.y * factor.y, p.z * factor.z};
    }
    // Unequal factors tilt the polygons, so their normals have to be computed again.
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
    VN_modelTouchDefinition(icon);
}

// Ignores a flat or missing profile: the icon would become flat, and couldn't be enlarged again later.
void vn_waveFitIcon(wave_list_struct *wave)
{
    const VN_WaveGraph &graph = wave->amplitude;
    // A graph from 10 to 30 gives 20; a range without extent gives 1, which leaves that size
    // alone.
    const auto range = [](float low, float high) { return high > low ? high - low : 1.0f; };
    const float width = range(graph.minX, graph.maxX);
    vn_waveResizeIcon(wave, {width, range(graph.minY, graph.maxY), width});
}

// Reads the placement of the wave from its icon. Without an icon nothing is written, and without
// an element just origin and scale are, so the caller must give the vectors usable values
// beforehand.
void vn_waveComputeVectors(wave_list_struct *wave, VN_Vector *origin, VN_Vector *up, VN_Vector *direction,
                           VN_Vector *scale)
{
    const __VN_Model *icon = wave ? wave->icon : nullptr;
    if (!icon)
        return;

    *origin = icon->trans;
    *scale = icon->scal;
    if (!vn_elementOf(wave))
        return;
    *up = {icon->mrot[1][0], icon->mrot[1][1], icon->mrot[1][2]};
    *direction = {icon->mrot[0][0], icon->mrot[0][1], icon->mrot[0][2]};
}
