#pragma once

#include "core/database/relation_types.h"

// What is special about a type of relation when a scene is sorted for its evaluation (updlist_sort.cpp), or searched
// for cycles (closes_cycle.cpp)
enum vn_RelationTrait {
    // What it needs besides the group to which it leads (group_needs.cpp)
    VN_READS_SHAPE = 1 << 0,     // the shape of that model
    VN_SHAPES_IN_WORLD = 1 << 1, // the place of its own model, for points that come from the world

    // When it is evaluated among the relations that place the same model
    VN_ONLY_PLACES = 1 << 2, // before those that turn the model
    VN_TURNS = 1 << 3,       // turns the model towards something, so the model has to be placed first

    VN_HOLDS_PARTS = 1 << 4, // a part of a model on a plane doesn't simply move with the model if it has this
    VN_ORDERS_TREE = 1 << 5, // relates the models of its hierarchy to each other (implicit_relations.cpp)
    VN_FOLLOWS_SHAPE = 1 << 6 // the shape turns the model, so it may not be made from the model
};

constexpr int vn_traitsOf(int relation)
{
    switch (relation) {
    case VN_REL_NODE_LATTICE: // the lattice's keys are in its group for geometry
    case VN_REL_BRANCH_LATTICE:
    case VN_REL_EXPLICIT_PATH:
        return VN_READS_SHAPE;
    case VN_REL_BOUND_PLANE: // a boat stands on the present shape of the sea
    case VN_REL_PIVOT_PLANE:
        return VN_READS_SHAPE | VN_ORDERS_TREE;
    case VN_REL_EXTRUDED_SURFACE:
    case VN_REL_REVOLVED_SURFACE:
    case VN_ATTR_BRANCH_VISIBLE:
        return VN_ORDERS_TREE;
    case VN_REL_NORMAL_CONSTRAINT:
        return VN_READS_SHAPE | VN_TURNS | VN_FOLLOWS_SHAPE;
    case VN_REL_TANGENT_CONSTRAINT:
        return VN_TURNS | VN_FOLLOWS_SHAPE;
    case VN_REL_DIRECTION_CONSTRAINT:
        return VN_TURNS;
    case VN_REL_CLUSTER_CONSTRAINT:
        return VN_ONLY_PLACES;
    case VN_REL_POSITION_LIMIT:
    case VN_REL_IK_GOAL: // the goals of chains are in the world
    case VN_REL_UP_VECTOR_CONSTRAINT:
    case VN_REL_PREFERRED_AXIS:
        return VN_ONLY_PLACES | VN_HOLDS_PARTS;
    case VN_REL_ROTATION_LIMIT:
    case VN_REL_EXPRESSION_LINK:
        return VN_HOLDS_PARTS;
    case VN_REL_SURFACE_ZIP:
    case VN_REL_CLUSTER_CENTRE:
    case VN_REL_CLUSTER_CENTRE_MATRIX:
    case VN_REL_ANIMATED_BOOLEAN: // also replaces the place
        return VN_SHAPES_IN_WORLD;
    case VN_REL_CUSTOM_EFFECT: // placing the model would undo it
        return VN_SHAPES_IN_WORLD | VN_HOLDS_PARTS;
    default:
        return 0;
    }
}

constexpr bool vn_relationIs(int relation, vn_RelationTrait trait)
{
    return (vn_traitsOf(relation) & trait) != 0;
}
