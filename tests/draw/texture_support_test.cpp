/*
 * Draws the overlay of a texture on a 4 x 3 x 1 box and checks that its lines lie on the borders
 * of the picture's tiles. For each projection method the GL calls are recorded first, then each
 * point of a move or draw is taken through the texture's matrix and turned into u and v by the
 * functions that map the picture. The borders met on the way are collected in a set, so a line
 * that is missing shows up just as one in the wrong place does.
 */
#include <gtest/gtest.h>

#include <math.h>
#include <stdio.h>

#include <set>

#include "core/database/settings.h"
#include "core/geometry/bound.h"
#include "core/geometry/primitive.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model.h"
#include "draw/overlay.h"
#include "platform/gl/gl_test.h"
#include "tests/database/current_scene.h"

using TextureSupport = CurrentScene;

// All lines end on the borders of the picture's tiles, where the renderer puts them on the model.
TEST_F(TextureSupport, ShowsTheTilesWhereTheyAre)
{
    unsetenv("DISPLAY");
    gl::resetAll();
    gl::winopen("view");
    __VN_Model *model = newModel("box");
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({4, 3, 1}, {1, 1, -1}));
    __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_LclMap *texture = VN_textureAllocate();
    texture->rot = {0.3f, 0.2f, -0.4f};
    // Two columns against three rows: if u and v were exchanged, the set of borders would differ
    // from the expected one.
    texture->uRepeat = 2;
    texture->vRepeat = 3;
    texture->uScale = texture->vScale = 0.5f;
    texture->uOffset = texture->vOffset = 0.25f;
    model->txt = model->gTxt = texture;
    model->nbTxt = 1;
    VN_shwSup = VN_shwPrj = 0;
    for (int method = VN_T2D_XY; method <= VN_T2D_SPHERICAL; ++method) {
        texture->method = int16_t(method);
        std::set<int> borders; // 0 to 2 for columns, 10 to 13 for rows
        for (const std::string &call : gl::record([&] { vn_textureFunc(nullptr, node); })) {
            VN_Vector p;
            // The second pattern is tried only if the first fails. Calls without a point are
            // skipped.
            if (sscanf(call.c_str(), "draw(%f, %f, %f)", &p.x, &p.y, &p.z) != 3 &&
                sscanf(call.c_str(), "move(%f, %f, %f)", &p.x, &p.y, &p.z) != 3)
                continue;
            // Row vector times the upper 3 x 3 part of the matrix, so no translation is applied.
            const float(*back)[4] = texture->txtsup;
            const VN_Vector point = {p.x * back[0][0] + p.y * back[1][0] + p.z * back[2][0],
                                     p.x * back[0][1] + p.y * back[1][1] + p.z * back[2][1],
                                     p.x * back[0][2] + p.y * back[1][2] + p.z * back[2][2]};
            VN_Bound bound;
            VN_Vector size, centre;
            VN_txtProjectionInfo(model, texture, &bound, &size, &centre);
            __VN_Tcoord position;
            VN_mapTcoordCompute(texture, point, &position, &bound, &size, &centre);
            VN_txtApplyTransform(texture, &position);
            // In units of tiles: u = 0.5 gives 1, the border between both columns, and v = 1/3
            // gives 1, the first border between rows.
            const float across = position.u * 2, down = position.v * 3;
            const bool isAcross = fabsf(across - roundf(across)) < 0.01f,
                       isDown = fabsf(down - roundf(down)) < 0.01f;
            EXPECT_TRUE(isAcross || isDown) << method << ": " << position.u << " " << position.v;
            if (isAcross)
                borders.insert(int(roundf(across)));
            // A corner of a tile counts both as a column and as a row.
            if (isDown)
                borders.insert(10 + int(roundf(down)));
        }
        // A drawn point would either have failed above or left a border here.
        if (method == VN_T2D_UV)
            EXPECT_EQ(borders.size(), 0u) << "a mesh has no coordinates of its own";
        else
            EXPECT_EQ(borders, (std::set<int>{0, 1, 2, 10, 11, 12, 13})) << method;
    }
    gl::resetAll();
}
