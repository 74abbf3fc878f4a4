#pragma once

#include "tests/dialog_user.h"
#include "tests/matter/material_scene.h"

// A person at the editors of textures, a selected mesh, and a material that it may get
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
        ring = addMesh("ring", {0, 0});
        VN_graflistAddData(list, ring, VN_GRAF_MODEL, 0)->selected = VN_SELECTED_NODE;
    }
};
