// Inserts the faces of one solid into the tree of another. Faces that arrive in a region to be kept stay, and split
// this region.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/boolean/tree.h"

// With keepsOutside, regions of type VN_REGION_OUTSIDE are kept, without it the others. All
// decisions about what survives in this file go through here.
static bool isKept(const bsp_tree *leaf)
{
    return (leaf->type == VN_REGION_OUTSIDE) == vn_bool.keepsOutside;
}

// Lists all nodes, parents before their children
static std::vector<bsp_tree *> nodesOf(bsp_tree *tree)
{
    // The result is a copy of the pointers, so callers may change the nodes' face lists while they
    // go through it. A null tree gives an empty list.
    std::vector<bsp_tree *> nodes, open = {tree};
    while (!open.empty()) {
        bsp_tree *node = open.back();
        open.pop_back();
        if (!node)
            continue;
        nodes.push_back(node);
        if (!node->isLeaf) {
            open.push_back(node->front);
            open.push_back(node->back);
        }
    }
    return nodes;
}

void vn_getResultingFaces(bsp_tree *tree, csg_face **head, csg_face **tail)
{
    *head = *tail = nullptr;
    const std::vector<bsp_tree *> nodes = nodesOf(tree);
    // Goes from the last node to the first, so children come before their parents. The test
    // precedes the decrement, which lets the unsigned index stop after 0.
    for (size_t i = nodes.size(); i-- > 0;) {
        if (nodes[i]->isLeaf || !nodes[i]->coplanar)
            continue;
        csg_face *first = nodes[i]->coplanar;
        // The faces move to the result without being copied, and the tree no longer refers to
        // them. A second call would find nothing.
        nodes[i]->coplanar = nullptr;
        first->prev = *tail;
        (*tail ? (*tail)->next : *head) = first;
        while (first->next)
            first = first->next;
        *tail = first;
    }
}

// ---- Complement

void vn_complementFaces(csg_face *faces)
{
    for (csg_face *face = faces; face; face = face->next) {
        vn_eachNode(face, [](edge_list *node) {
            VN_BoolEdge *edge = node->edge;
            // Two faces can share an edge. The mark makes sure that its sides are exchanged once,
            // since a second exchange would undo the first. All marks must be 0 on entry.
            if (!edge->mark) {
                edge->mark = 1;
                std::swap(edge->face[0], edge->face[1]);
                std::swap(edge->node[0], edge->node[1]);
                std::swap(edge->corner[0], edge->corner[1]);
                for (VN_BoolCorner(&corners)[2] : edge->corner)
                    for (VN_BoolCorner &corner : corners)
                        for (float &component : corner.normal)
                            component = -component;
            }
            node->side = uint8_t(1 - node->side);
            // Exchanging the links makes the ring run the other way, to match the new side of each
            // node.
            std::swap(node->prev, node->next);
        });
        // All four components change sign, so the plane keeps its points but swaps front and back.
        // For (0, 0, 1, -2), a point at z = 5 goes from distance 3 to -3.
        for (double &component : face->plane)
            component = -component;
    }
    // The marks can only be cleared once all faces are done, otherwise a shared edge would be
    // exchanged again.
    for (const csg_face *face = faces; face; face = face->next)
        vn_eachNode(face, [](const edge_list *node) { node->edge->mark = 0; });
}

// ---- Insertion

// Passes a face of the plane of `from` down on one side of this plane. Returns the pieces that arrive in regions to be
// kept, and records these regions as the pieces' front or back
static csg_face *vn_filterFace(const bsp_tree *from, bool isInFront, csg_face *wholeFace)
{
    // Tells which side of the face itself looks at the regions below. If the face is turned
    // against the plane and passed down in front, they are behind it.
    const bool isBehind = (vn_cosineOf(wholeFace->plane, from->plane) > 0) != isInFront;
    struct Task {
        bsp_tree *tree;
        csg_face *face;
    };
    csg_face *survivors = nullptr;
    // The search starts at a child of `from`, as the face lies in its plane and can't be sorted by
    // it.
    std::vector<Task> tasks = {{isInFront ? from->front : from->back, wholeFace}};
    while (!tasks.empty()) {
        const auto [node, face] = tasks.back();
        tasks.pop_back();
        if (node->isLeaf) {
            if (!isKept(node)) {
                vn_dropFace(face);
                continue;
            }
            face->status = VN_KEPT;
            (isBehind ? face->backLeaf : face->frontLeaf) = node;
            vn_pushFace(survivors, face);
            continue;
        }
        switch (vn_whichSide(face, node)) {
        case VN_IN_FRONT:
            tasks.push_back({node->front, face});
            break;
        case VN_BEHIND:
            tasks.push_back({node->back, face});
            break;
        case VN_SPANNING:
            // The parameter isInFront hides the one of the function here: it tells the side of
            // `node`, not of `from`.
            vn_eachPiece(node, face, [&](csg_face *piece, bool isInFront) {
                tasks.push_back({isInFront ? node->front : node->back, piece});
            });
            break;
        case VN_ON_PLANE: // the face belongs to the side of `from` on which it was passed down
            // If the planes have opposite normals, what is in front of `from` is behind `node`, so
            // a face passed down in front goes to the back.
            tasks.push_back(
                {(vn_cosineOf(from->plane, node->plane) > 0) == isInFront ? node->front : node->back, face});
            break;
        default:
            vn_dropFace(face);
        }
    }
    return survivors;
}

static void vn_mergeCoplanarFaces(bsp_tree *node, csg_face *faces)
{
    while (csg_face *face = faces) {
        vn_unlinkFace(faces, face);
        // A face must reach kept regions on both sides to stay, so the order doesn't decide what
        // survives. With keepsOutside the back comes first, where makeNode() puts an inside
        // region.
        const bool frontFirst = !vn_bool.keepsOutside;
        csg_face *half = vn_filterFace(node, frontFirst, face);
        while (csg_face *piece = half) {
            vn_unlinkFace(half, piece);
            // Splits the pieces further by the tree on the other side. They must still carry the
            // leaf recorded in the first pass, as both are needed below.
            csg_face *kept = vn_filterFace(node, !frontFirst, piece);
            while (csg_face *survivor = kept) {
                vn_unlinkFace(kept, survivor);
                survivor->frontEntry = vn_enterRegion(survivor->frontLeaf, survivor, node);
                survivor->backEntry = vn_enterRegion(survivor->backLeaf, survivor, node);
                vn_pushFace(node->coplanar, survivor);
            }
        }
    }
}

bsp_tree *vn_mergeFaces(bsp_tree *tree, VN_FaceGroup *allFaces)
{
    struct Task {
        bsp_tree **where;
        VN_FaceGroup group;
    };
    std::vector<Task> tasks = {{&tree, *allFaces}};
    // The faces now belong to the tasks. The box of the group must be valid on entry, as it is
    // tested before any face.
    allFaces->faces = nullptr;
    while (!tasks.empty()) {
        Task task = tasks.back();
        tasks.pop_back();
        bsp_tree *node = *task.where;
        VN_FaceGroup &group = task.group;
        if (!node || !group.faces)
            continue;
        if (node->isLeaf) {
            // The leaf is replaced through its parent's pointer, or through `tree` if it is the
            // root.
            if (isKept(node))
                *task.where = vn_buildBsp(node, &group, VN_KEPT);
            else
                while (csg_face *face = group.faces) {
                    vn_unlinkFace(group.faces, face);
                    vn_dropFace(face);
                }
            continue;
        }
        // If the box lies on one side of the plane, the whole group goes there without a test of
        // each face, and its box remains valid.
        const int boxSide = vn_boxSide(group.bbMin, group.bbMax, node->plane);
        if (boxSide != VN_SPANNING) {
            task.where = boxSide == VN_IN_FRONT ? &node->front : &node->back;
            tasks.push_back(task);
            continue;
        }
        csg_face *coplanar = nullptr;
        // [1] is in front of the plane, [0] behind it, so that a bool can be the index.
        VN_FaceGroup halves[2] = {};
        while (csg_face *face = group.faces) {
            vn_unlinkFace(group.faces, face);
            const int side = vn_whichSide(face, node);
            if (side == VN_ON_PLANE) {
                vn_pushFace(coplanar, face);
            } else if (side == VN_SPANNING) {
                vn_eachPiece(node, face, [&](csg_face *piece, bool isInFront) {
                    vn_pushFace(halves[isInFront].faces, piece);
                });
            } else if (side == VN_DEGENERATE) {
                vn_dropFace(face);
            } else {
                vn_pushFace(halves[side == VN_IN_FRONT].faces, face);
            }
        }
        // Regions entered here may be split by later tasks. vn_buildBsp() then moves the entries
        // to the halves.
        vn_mergeCoplanarFaces(node, coplanar);
        for (const bool isInFront : {false, true})
            if (VN_FaceGroup &half = halves[isInFront]; half.faces) {
                vn_computeFaceGroupSize(&half);
                tasks.push_back({isInFront ? &node->front : &node->back, half});
            }
    }
    return tree;
}

// ---- What is kept of the first solid

// Returns whether a point lies in a region to be kept. If it lies on planes of the tree and the regions around it
// differ, returns VN_UNCLASSIFIED. *isAlong becomes true if one of these planes has the same normal as the face
static int vn_pointSide(const bsp_tree *tree, const double (&point)[3], const csg_face *face, bool *isAlong)
{
    constexpr double onPlane = 5e-5;
    // The tree must not be null. At least one leaf is reached then, so equal flags at the end mean
    // that both kinds were met.
    bool isMet[2] = {}; // [1]: a region to be kept, [0]: another one
    std::vector<const bsp_tree *> open = {tree};
    while (!open.empty()) {
        const bsp_tree *node = open.back();
        open.pop_back();
        if (node->isLeaf) {
            isMet[isKept(node)] = true;
            continue;
        }
        const double distance = vn_distance(node->plane, point);
        if (std::fabs(distance) <= onPlane)
            *isAlong |= vn_cosineOf(node->plane, face->plane) > 0.9999;
        // A point near the plane goes down both sides: 3e-5 passes both tests, 0.2 only this one.
        if (distance >= -onPlane)
            open.push_back(node->front);
        if (distance <= onPlane)
            open.push_back(node->back);
    }
    return isMet[0] == isMet[1] ? VN_UNCLASSIFIED : isMet[true] ? VN_KEPT : VN_DISCARDED;
}

// Where both surfaces coincide, the face of the first solid stays if both have the same normal.
static int vn_faceSide(const bsp_tree *tree, const csg_face *face)
{
    double point[3];
    vn_findPointInside(face, point);
    bool isAlong = false;
    const int side = vn_pointSide(tree, point, face, &isAlong);
    // The point inside the face decides, unless it lies on the surface of the other solid.
    if (side != VN_UNCLASSIFIED)
        return side;
    if (isAlong)
        return VN_KEPT;
    // Without a plane of the same direction, one corner of the first contour in a kept region is
    // enough for the face to stay.
    bool isKeptSomewhere = false;
    vn_eachNode(face->contours->edges, [&](const edge_list *node) {
        isKeptSomewhere =
            isKeptSomewhere || vn_pointSide(tree, vn_startOf(node)->position, face, &isAlong) == VN_KEPT;
    });
    return isKeptSomewhere ? VN_KEPT : VN_DISCARDED;
}

bsp_tree *vn_resolveFaces(bsp_tree *tree, bsp_tree *other)
{
    for (bsp_tree *node : nodesOf(tree)) {
        if (node->isLeaf)
            continue;
        for (csg_face *face = node->coplanar, *next; face; face = next) {
            next = face->next;
            // Faces of the second operand keep the status they got when they were inserted.
            if (face->operand == 0)
                face->status = int8_t(vn_faceSide(other, face));
            if (face->status == VN_DISCARDED) {
                // The node stays in the tree even if its list becomes empty. addCoplanar() and
                // vn_getResultingFaces() allow for that.
                vn_unlinkFace(node->coplanar, face);
                vn_dropFace(face);
            }
        }
    }
    return tree;
}
