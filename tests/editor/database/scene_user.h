/*
 * Prepares an empty scene with a scripted dialog user and a private working folder, and afterwards
 * frees what the user has made.
 */
#pragma once

#include <filesystem>

#include "core/system/text.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/folder.h"

// A simulated user in an empty scene, and a folder in which file browsers start
class SceneUser : public CurrentScene
{
  protected:
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_strSet(&VN_cwd, folder.c_str());
        VN_pauseFactor = 0;
        user.begin();
    }
    void TearDown() override
    {
        user.end();
        // Models made through menus aren't in the fixture's list yet. They are added once each,
        // before the base class cleans up.
        for (__VN_GrafNode *node = nullptr; VN_nextGrafnode(list, &node);)
            if (node->type == VN_GRAF_MODEL && !std::count(models.begin(), models.end(), node->data))
                models.push_back(vn_modelOf(node));
        disposeMaterials();
        VN_pauseFactor = 1;
        VN_strSet(&VN_cwd, nullptr);
        CurrentScene::TearDown();
    }

    DialogUser user;
    const OwnFolder folder;
};
