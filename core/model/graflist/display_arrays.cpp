#include "core/model/graflist/display_arrays.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "core/matter/material.h"
#include "core/matter/render/rendertri.h"
#include "core/matter/texture2d.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_texture.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/sum_by_piece.h"

// All cores fill the rows of one material together: how long each will be is counted first.

static constexpr int64_t piece = 8192; // triangles or vertices that a core takes at once

namespace
{
struct Group {
    const __VN_Material *material;
    std::vector<int> triangles; // by number; empty: all of the model

    int64_t count(const __VN_Model *model) const
    {
        return triangles.empty() ? model->nbRenTri : int64_t(triangles.size());
    }
    const tn &triangle(const __VN_Model *model, int64_t i) const
    {
        return model->renTri[triangles.empty() ? i : triangles[size_t(i)]];
    }
};

struct Box {
    float min[3] = {1e38f, 1e38f, 1e38f}, max[3] = {-1e38f, -1e38f, -1e38f};

    void add(const float (&low)[3], const float (&high)[3])
    {
        for (int i = 0; i < 3; ++i) {
            min[i] = std::min(min[i], low[i]);
            max[i] = std::max(max[i], high[i]);
        }
    }
};

class ArrayMaker
{
  public:
    ArrayMaker(const __VN_Model *of, bool tiled) : model(of), isTiled(tiled), isUsed(size_t(of->nbRenVrt)) {}

    std::shared_ptr<const gl::Arrays> make(const Group &group, const vn_ShownTexture &look);

  private:
    using Vertex = gl::Arrays::Vertex;
    using Numbers = std::vector<uint32_t, VN_LargeAllocator<uint32_t>>;

    Vertex shown(const VN_RVertex &vertex, const VN_Vector &normal, const vn_ShownTexture &look) const;
    void fillFlat(const Group &group, const vn_ShownTexture &look);
    void fillShared(const Group &group, const vn_ShownTexture &look);
    std::pair<uint32_t, uint32_t> findCorners(const Group &group);

    const __VN_Model *const model;
    const bool isTiled;
    std::vector<uint8_t> isUsed; // render vertices of the group in work; none between two of them

    std::vector<Vertex, VN_LargeAllocator<Vertex>> vertices;
    Numbers corners;
    std::vector<Box> boxes; // of pieces
};
} // namespace

ArrayMaker::Vertex ArrayMaker::shown(const VN_RVertex &vertex, const VN_Vector &normal,
                                     const vn_ShownTexture &look) const
{
    const VN_Vector &place = vertex.position;
    __VN_Tcoord pair = {0, 0};
    if (look.texture && vertex.tcoords) {
        pair = vertex.tcoords[look.pair];
        VN_txtApplyTransform(look.texture, &pair);
        if (!isTiled) { // else the prepared picture holds the repeats
            const auto u = float(look.texture->uRepeat), v = float(look.texture->vRepeat);
            pair = look.texture->uvSwap ? __VN_Tcoord{pair.u * v, pair.v * u}
                                        : __VN_Tcoord{pair.u * u, pair.v * v};
        }
    }
    return {{place.x, place.y, place.z},
            {normal.x, normal.y, normal.z},
            {pair.u, pair.v},
            vertex.color | 0xff000000};
}

// Each triangle has vertices of its own, with the normal of its first one.
void ArrayMaker::fillFlat(const Group &group, const vn_ShownTexture &look)
{
    const int64_t count = group.count(model);
    vertices.resize(size_t(3 * count));
    corners.resize(vertices.size());
    boxes.resize(size_t((count - 1) / piece + 1));
    VN_parallelFor(count, piece, [&](int64_t from, int64_t to) {
        Box box;
        for (int64_t i = 3 * from; i < 3 * to; ++i) {
            const tn &triangle = group.triangle(model, i / 3);
            const Vertex vertex = shown(*triangle.vertex[i % 3], triangle.vertex[0]->normal, look);
            vertices[size_t(i)] = vertex;
            corners[size_t(i)] = uint32_t(i);
            box.add(vertex.place, vertex.place);
        }
        boxes[size_t(from / piece)] = box;
    });
}

// By the numbers of the render vertices. Answers which are used: from the first on, the second excluded
std::pair<uint32_t, uint32_t> ArrayMaker::findCorners(const Group &group)
{
    const int64_t count = group.count(model);
    corners.resize(size_t(3 * count));
    std::vector<std::pair<uint32_t, uint32_t>> ranges(size_t((count - 1) / piece + 1));
    VN_parallelFor(count, piece, [&](int64_t from, int64_t to) {
        uint32_t low = ~0u, high = 0, *corner = &corners[size_t(3 * from)];
        for (int64_t i = from; i < to; ++i)
            for (const VN_RVertex *vertex : group.triangle(model, i).vertex) {
                const auto number = uint32_t(vertex - model->renVrt);
                std::atomic_ref(isUsed[number]).store(1, std::memory_order_relaxed);
                low = std::min(low, number);
                high = std::max(high, number);
                *corner++ = number;
            }
        ranges[size_t(from / piece)] = {low, high + 1};
    });
    return {std::ranges::min(ranges).first,
            std::ranges::max(ranges, {}, &std::pair<uint32_t, uint32_t>::second).second};
}

// Vertices that several triangles share stay shared.
void ArrayMaker::fillShared(const Group &group, const vn_ShownTexture &look)
{
    const auto [first, end] = findCorners(group);
    const int64_t range = end - first;
    const std::vector<size_t> start =
        vn_sumByPiece(range, piece, [&](int64_t i) { return size_t(isUsed[first + size_t(i)]); });
    const bool areAll = first == 0 && start.back() == end; // they keep their numbers
    Numbers numbers(areAll ? 0 : size_t(range));
    vertices.resize(start.back());
    boxes.resize(start.size() - 1);
    VN_parallelFor(range, piece, [&](int64_t from, int64_t to) {
        Box box;
        size_t next = start[size_t(from / piece)];
        for (int64_t i = from; i < to; ++i) {
            const size_t number = first + size_t(i);
            if (!isUsed[number])
                continue;
            isUsed[number] = 0;
            const VN_RVertex &vertex = model->renVrt[number];
            vertices[next] = shown(vertex, vertex.normal, look);
            box.add(vertices[next].place, vertices[next].place);
            if (!areAll)
                numbers[size_t(i)] = uint32_t(next);
            ++next;
        }
        boxes[size_t(from / piece)] = box;
    });
    VN_parallelFor(areAll ? 0 : int64_t(corners.size()), 4 * piece, [&](int64_t from, int64_t to) {
        for (int64_t i = from; i < to; ++i)
            corners[size_t(i)] = numbers[corners[size_t(i)] - first];
    });
}

std::shared_ptr<const gl::Arrays> ArrayMaker::make(const Group &group, const vn_ShownTexture &look)
{
    if (group.material->shadingModel == VN_SHADING_FACE_DIFFUSE)
        fillFlat(group, look);
    else
        fillShared(group, look);
    Box box;
    for (const Box &part : boxes)
        box.add(part.min, part.max);

    const auto arrays = gl::keepArrays(std::exchange(vertices, {}), std::exchange(corners, {}));
    std::ranges::copy(box.min, arrays->min);
    std::ranges::copy(box.max, arrays->max);
    return arrays;
}

static const __VN_Material *materialOf(const tn &triangle)
{
    return triangle.material ? triangle.material : &VN_defaultMaterial;
}

// Adds the group when it is the first of its material.
static Group &groupOf(std::vector<Group> &groups, const __VN_Material *material)
{
    const auto found = std::ranges::find(groups, material, &Group::material);
    return found != groups.end() ? *found : groups.emplace_back(Group{material, {}});
}

static std::vector<Group> groupsOf(const __VN_Model *model)
{
    if (model->nbRenTri <= 0)
        return {};
    if (vn_hasOneMaterial(model))
        return {{materialOf(model->renTri[0]), {}}};

    std::vector<std::vector<Group>> parts(size_t((model->nbRenTri - 1) / piece + 1));
    VN_parallelFor(model->nbRenTri, piece, [&](int64_t first, int64_t last) {
        std::vector<Group> &own = parts[size_t(first / piece)];
        Group *now = nullptr;
        for (int64_t i = first; i < last; ++i) {
            const __VN_Material *material = materialOf(model->renTri[i]);
            if (!now || now->material != material)
                now = &groupOf(own, material);
            now->triangles.push_back(int(i));
        }
    });
    std::vector<Group> groups;
    for (const std::vector<Group> &part : parts)
        for (const auto &[material, triangles] : part) {
            std::vector<int> &all = groupOf(groups, material).triangles;
            all.insert(all.end(), triangles.begin(), triangles.end());
        }
    return groups;
}

std::vector<VN_Tmesh::Part> vn_displayParts(const __VN_Model *model, const VN_GpropsGbl &shared)
{
    std::vector<VN_Tmesh::Part> parts;
    ArrayMaker maker(model, shared.tiling);
    for (const Group &group : groupsOf(model)) {
        if (group.material->shadingModel == VN_SHADING_SHADOW_ONLY)
            continue;
        const vn_ShownTexture look = vn_shownTexture(model, *group.material, shared);
        parts.push_back({group.material, look.texture, maker.make(group, look)});
    }
    return parts;
}
