#pragma once

#include "core/model/scene_valid.h"
#include "tests/editor/dialog_user.h"
#include "tests/matter/material_scene.h"

// A simulated user of the texture editors, a selected mesh, and a material for it
class SelectedRing : public MaterialScene
{
  protected:
    PresentUser user;
    __VN_Material *gold = nullptr;
    __VN_Model *ring = nullptr;

    void SetUp() override
    {
        MaterialScene::SetUp();
        gold = addMaterial("gold");
        ring = giveMesh(newModel("ring"), {0, 0});
        VN_graflistAddData(list, ring, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->selected = VN_SELECTED_NODE;
    }
    void TearDown() override
    {
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        MaterialScene::TearDown();
    }
};
