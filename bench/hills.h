#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "samples/skins.h"

// Large scenes with a single material: smooth hills over 30 x 30 units, and a skin that bends

inline __VN_Material *sand()
{
    return newMaterial("sand", vector(0.7, 0.6, 0.5), /*shine=*/0);
}

// Adds hills in tiles. Each tile is a model of about `triangles` triangles, never more
inline std::vector<__VN_Model *> addHills(int models, int triangles, __VN_Material *material)
{
    const int side = int(std::ceil(std::sqrt(models))), columns = int(std::sqrt(triangles / 2)),
              rows = triangles / 2 / columns;
    std::vector<__VN_Model *> tiles;
    for (int tile = 0; tile < models; ++tile) {
        const auto at = [=](double u, double v) {
            const double x = 30 * ((tile % side + u) / side - 0.5), z = 30 * (0.5 - (tile / side + v) / side);
            return vector(x, 1.2 * std::sin(x * 1.7) * std::cos(z * 1.3), z);
        };
        tiles.push_back(show(newModel(("tile" + std::to_string(tile)).c_str(), VN_MODELTYPE_MESH,
                                      meshOver(columns, rows, false, at), {}),
                             material));
    }
    return tiles;
}

// Adds a tube of a million triangles that bends from frame 1 to the last frame
inline void addBendingSkin(int lastFrame)
{
    __VN_Model *chain = addChain(vector(-8, -2, 0), {}, 8, 2);
    const auto tube = [](double round, double along) {
        return vector(16 * along, -2 * std::cos(2 * M_PI * round), -2 * std::sin(2 * M_PI * round));
    };
    bind(show(newModel("skin", VN_MODELTYPE_MESH, meshOver(700, 715, true, tube), {}), sand()), chain, 0.5f);
    animate(chain->son->son, VN_FCV_MODEL_ROTATION_Z, VN_INTERP_SPLINE, {{1, 0}, {lastFrame, 15}});
}
