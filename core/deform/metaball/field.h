#pragma once

#include <array>
#include <stdint.h>
#include <vector>

// What the sources of the metaball engine share: its primitives, and the field near a place.

struct vn_MetaPrimitive {
    double transform[4][4];
    double inverse[3][3];
    double halfExtent[3]; // of its box round its centre, transform[3]
    double weight = 2.0;
    double ratio = 0.5;
    double exponents[3] = {2.0, 2.0, 2.0};
    double scalar = 1.0;
    double colour[3] = {1.0, 1.0, 1.0};
    int32_t group = -1;    // -1: the slot is free
    bool isRound = true;   // all exponents are 2
    bool hasField = false; // not if it is flat or damaged
};

struct vn_MetaEngine {
    std::vector<vn_MetaPrimitive> primitives; // by id
    std::vector<std::vector<int32_t>> groups; // by id: members; empty: free
    std::vector<std::array<int32_t, 2>> links;
    int32_t nbPrimitives = 0, nbGroups = 0; // in use
};
const vn_MetaEngine &vn_metaEngine(); // only primitives.cpp writes it

// A surface is where the density is 1.
constexpr double vn_metaSurface = 1.0;
constexpr double vn_metaNowhere = 0.0001; // density without any field: no corner of a cube hits 1 by chance

// How strong a field of weight 1 is at a squared distance of 0 to 1 from the centre
inline double vn_metaFalloff(double s)
{
    const double s2 = s * s;
    return ((1.0 - 2.444444 * s) + 1.888888 * s2) - 0.444444 * (s2 * s);
}

// The squared distance from the centre in the primitive's space, where shapes with other exponents than 2 have their own
// measure; 1 or more outside the field. It never falls as a coordinate grows from 0.
double vn_metaDistance(const vn_MetaPrimitive &primitive, const double local[3]);

// The field near a place, made of the primitives there. One thread uses it.
class vn_NearField
{
  public:
    explicit vn_NearField(const std::vector<const vn_MetaPrimitive *> &near);

    double density(const double point[3]);
    void normal(const double point[3], double step, double normal[3]); // 0 0 0 where nothing changes
    void colour(const double point[3], double colour[3]);

    // Of many points at once, as coordinates by axis
    static constexpr int ROW = 128;
    void densities(const double points[3][ROW], double density[ROW]);

  private:
    using Groups = uint64_t; // a bit for each group that is linked to another one here

    double add(const double point[3]);
    const std::vector<Groups> &blendingSets(Groups present);

    const std::vector<const vn_MetaPrimitive *> &primitives;
    std::vector<double> fields; // of each at the last point, 0 where it gave way to stronger ones
    std::vector<Groups> groups; // of each; empty without links
    std::vector<std::array<Groups, 2>> links;
    std::vector<std::pair<Groups, std::vector<Groups>>> known; // blendingSets by what is present
};
