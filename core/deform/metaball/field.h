#pragma once

#include <array>
#include <stdint.h>
#include <vector>

// Shared by the sources of the metaball engine: its primitives, and the computation of fields.

struct vn_MetaPrimitive {
    double transform[4][4];
    double inverse[3][3];
    double halfExtent[3]; // half the size of its bounding box, whose centre is transform[3]
    double weight = 2.0;
    double ratio = 0.5;
    double exponents[3] = {2.0, 2.0, 2.0};
    double scalar = 1.0;
    double colour[3] = {1.0, 1.0, 1.0};
    int32_t group = -1;    // -1: the slot is free
    bool isRound = true;   // all exponents are 2
    bool hasField = false; // false if it is flat or has invalid values
};

struct vn_MetaEngine {
    std::vector<vn_MetaPrimitive> primitives; // index: id
    std::vector<std::vector<int32_t>> groups; // index: id; members of each group, empty if the slot is free
    std::vector<std::array<int32_t, 2>> unblended; // pairs of groups that don't blend
    int32_t nbPrimitives = 0, nbGroups = 0;        // number of slots in use
};
const vn_MetaEngine &vn_metaEngine(); // only primitives.cpp changes it

// The density on the surface.
constexpr double vn_metaSurfaceDensity = 1.0;
// Density without a field; not 0, so that no corner is exactly 1
constexpr double vn_metaEmptyDensity = 0.0001;

// Strength of a field of weight 1. s: squared distance from the centre, 0 to 1
inline double vn_metaFalloff(double s)
{
    const double s2 = s * s;
    return ((1.0 - 2.444444 * s) + 1.888888 * s2) - 0.444444 * (s2 * s);
}

// The squared distance from the centre in the primitive's space, adapted to the shape if exponents differ from 2. It is
// 1 or more outside the field, and never falls when a coordinate moves away from 0.
double vn_metaSquaredDistance(const vn_MetaPrimitive &primitive, const double local[3]);

// Computes the field near a place from the primitives there. Each thread needs an object of its own.
class vn_NearField
{
  public:
    explicit vn_NearField(const std::vector<const vn_MetaPrimitive *> &near);

    double density(const double point[3]);
    void normal(const double point[3], double step, double normal[3]); // 0 0 0 if density is constant there
    void colour(const double point[3], double colour[3]);

    // Computes many points at once; `points` has an array for each coordinate
    static constexpr int ROW = 128;
    void densities(const double points[3][ROW], double density[ROW]);

  private:
    using Groups = uint64_t; // a bit for each group that doesn't blend with another one here

    // Computes the field of each primitive at a point, and returns their sum.
    double sumFields(const double point[3]);
    const std::vector<Groups> &blendingSets(Groups present);

    const std::vector<const vn_MetaPrimitive *> &primitives;
    std::vector<double> fields; // of each primitive at the last point; 0 if stronger groups suppress it
    std::vector<Groups> groups; // bit of each primitive's group; empty if all groups blend
    std::vector<std::array<Groups, 2>> unblended;
    std::vector<std::pair<Groups, std::vector<Groups>>> cachedSets; // cache of blendingSets
};
