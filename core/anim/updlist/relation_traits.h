#pragma once

#include <stddef.h>
#include <stdint.h>

#include <array>

#include "core/database/relation_types.h"

// What is special about a type of relation when a scene is sorted for its evaluation (updlist_sort.cpp)
enum vn_RelationTrait : uint16_t {
    VN_SAME_LEVEL = 1 << 0, // doesn't count as a level

    // What it needs besides the group to which it leads
    VN_READS_SHAPE = 1 << 1,     // the shape of that model
    VN_SHAPES_IN_WORLD = 1 << 2, // the place of its own model, for points that come from the world

    // When it is evaluated among the relations that place the same model
    VN_ONLY_PLACES = 1 << 3, // before those that turn the model
    VN_TURNS = 1 << 4,       // turns the model towards something, so the model has to be placed first
    VN_TURNS_HANDS = 1 << 5, // the same for hands and feet, which are placed by turning the joints above

    // Models on planes, whose parts depend on them
    VN_LEADS_TO_PARTS = 1 << 6, // leads from the model to its parts
    VN_MAY_LEAD_BACK = 1 << 7,  // what it leads to may need groups in progress
    VN_HOLDS_PARTS = 1 << 8,    // a part that has it doesn't simply move with the model
};

struct vn_RelationTraits {
    VN_RelationType relation;
    int traits;
};

inline constexpr vn_RelationTraits vn_specialRelations[] = {
    {VN_REL_PARENT_LINK, VN_SAME_LEVEL},                      // a hierarchy may be visited from below
    {VN_REL_EXPRESSION_LINK, VN_SAME_LEVEL | VN_HOLDS_PARTS}, // many may depend on each other in a row

    {VN_REL_NODE_LATTICE, VN_READS_SHAPE}, // has its keys there
    {VN_REL_BRANCH_LATTICE, VN_READS_SHAPE},
    {VN_REL_BOUND_PLANE, VN_READS_SHAPE}, // a boat stands on the present shape of the sea
    {VN_REL_PIVOT_PLANE, VN_READS_SHAPE},
    {VN_REL_EXPLICIT_PATH, VN_READS_SHAPE},

    {VN_REL_NORMAL_CONSTRAINT, VN_TURNS | VN_READS_SHAPE},
    {VN_REL_DIRECTION_CONSTRAINT, VN_TURNS},
    {VN_REL_TANGENT_CONSTRAINT, VN_TURNS},
    {VN_REL_ORIENTATION_CONSTRAINT, VN_TURNS_HANDS},
    {VN_REL_CLUSTER_CONSTRAINT, VN_ONLY_PLACES},
    {VN_REL_POSITION_LIMIT, VN_ONLY_PLACES | VN_HOLDS_PARTS},
    {VN_REL_ROTATION_LIMIT, VN_HOLDS_PARTS},
    {VN_REL_IK_GOAL, VN_ONLY_PLACES | VN_HOLDS_PARTS}, // the goals of chains are in the world
    {VN_REL_UP_VECTOR_CONSTRAINT, VN_ONLY_PLACES | VN_HOLDS_PARTS},
    {VN_REL_PREFERRED_AXIS, VN_ONLY_PLACES | VN_HOLDS_PARTS},

    {VN_REL_SURFACE_ZIP, VN_SHAPES_IN_WORLD},
    {VN_REL_CLUSTER_CENTRE, VN_SHAPES_IN_WORLD},
    {VN_REL_CLUSTER_CENTRE_MATRIX, VN_SHAPES_IN_WORLD},
    {VN_REL_ANIMATED_BOOLEAN, VN_SHAPES_IN_WORLD},               // also replaces the place
    {VN_REL_CUSTOM_EFFECT, VN_SHAPES_IN_WORLD | VN_HOLDS_PARTS}, // placing the model would undo it

    {VN_REL_ORDER_ROOT_LEAF, VN_LEADS_TO_PARTS | VN_MAY_LEAD_BACK},
    {VN_REL_ORDER_ROOT_SHAPE, VN_LEADS_TO_PARTS | VN_MAY_LEAD_BACK},
    {VN_REL_ORDER_SHAPE_MODEL, VN_MAY_LEAD_BACK},
};

// The traits of all types. Each relation of a scene asks for its own, so nothing is searched for.
inline constexpr int vn_firstSpecial = VN_REL_ORDER_PARAM_PARENT, vn_lastSpecial = VN_REL_EXPRESSION_LINK;
inline constexpr auto vn_traitsOfTypes = [] {
    std::array<uint16_t, vn_lastSpecial - vn_firstSpecial + 1> traits = {};
    for (const vn_RelationTraits &row : vn_specialRelations)
        traits[size_t(row.relation - vn_firstSpecial)] = uint16_t(row.traits);
    return traits;
}();

inline bool vn_relationIs(int type, vn_RelationTrait trait)
{
    return type >= vn_firstSpecial && type <= vn_lastSpecial &&
           (vn_traitsOfTypes[size_t(type - vn_firstSpecial)] & trait) != 0;
}
