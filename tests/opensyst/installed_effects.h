#pragma once

#include <sys/stat.h>

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/sceneelem.h"
#include "core/geometry/primitive.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "tests/sceneapi/databases.h"

// Scenes with effects installed for a test. Effects stay registered until the process ends, so each needs a new name.
class InstalledEffects : public Databases
{
  protected:
    static void SetUpTestSuite()
    {
        Databases::SetUpTestSuite();
        std::string name = std::filesystem::temp_directory_path() / "effectsXXXXXX";
        effects() = mkdtemp(name.data());
    }
    static void TearDownTestSuite() { std::filesystem::remove_all(effects()); }

    static std::filesystem::path &effects()
    {
        static std::filesystem::path folder;
        return folder;
    }

    // Writes an executable file into the folder of the effects.
    static void put(const std::string &name, const std::string &text)
    {
        const std::filesystem::path file = effects() / name;
        std::ofstream(file) << text;
        chmod(file.c_str(), 0755);
    }

    static void scan()
    {
        const std::string folder = effects();
        const TemporaryValue here(VN_cusModel.folders, folder.c_str());
        VN_cusScan(&VN_cusModel);
    }

    static custom_effect_list_struct *install(const std::string &name, const std::string &description)
    {
        put(name + ".cus", "Menu 0\n" + description);
        scan();
        return VN_cusStatusGetEffectByName(&VN_cusModel, name.c_str());
    }

    // Adds a box to the second scene and makes that scene the current one. below: its son, or null
    __VN_Model *addBox(VN_Vector corner = {1, 1, 1}, VN_Vector opposite = {0, 0, 0},
                       __VN_Model *below = nullptr)
    {
        EXPECT_EQ(0, QLN_sceneSetCurrent(&other));
        __VN_Model *box = VN_modelAllocate("box");
        VN_modelAddDefinition(box, VN_MODELTYPE_MESH, VN_meshCube(corner, opposite));
        if (below)
            VN_modelCreateParentship(box, below);
        add(other, box);
        return box;
    }

    static QLN_Elem handleOf(__VN_Model *model)
    {
        return {VN_procData->dictIndex, chapters::models, vn_edModelIndex(model), -1, 0};
    }

    static custom_value_struct *valueOf(custom_effect_list_struct *effect, const char *name)
    {
        custom_value_struct *value = effect->dialog.values.next;
        while (value && !vn_textsEqual(value->name, name))
            value = value->next;
        return value;
    }

    static custom_effect_list_struct *firstInstance() { return VN_cusModel.sceneEffects->next; }
};
