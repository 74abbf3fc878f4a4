// Models between the scene and the program, in the format of scene files.

#include <stdlib.h>

#include <memory>
#include <set>
#include <string>
#include <utility>

#include "core/database/elemdict.h"
#include "core/database/elementfile.h"
#include "core/database/elementfile/records.h"
#include "core/database/sceneelem.h"
#include "core/database/scenefile/model_internals.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/exchange_commands.h"
#include "core/opensyst/custom_effect/exchange_streams.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/read_file.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

// Carries models between the scene and a program or file, in the binary format of scenes. A model
// that is read stays outside the scene, owned by a vn_CusOwnModel, whose deleter here also frees
// its materials, until vn_cusJoinScene hands it over. In the other direction, vn_cusWriteModel
// sends the model that the command's select command holds, or a bare copy of it. So the select
// command must have got its model before anything is written.
void vn_CusModelDeleter::operator()(__VN_Model *root) const
{
    // Several models can share a material, and the set makes sure that each is freed once.
    // Materials with an element belong to the scene and are left alone. They are collected first,
    // because the models that list them are gone after VN_modelDispose.
    std::set<__VN_Material *> own;
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        for (int i = 0; i < model->nbMtrl; ++i)
            if (model->mtrl[i] && !vn_elementOf(model->mtrl[i]))
                own.insert(model->mtrl[i]);
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    for (__VN_Material *record : own) {
        // VN_materialDispose gets the address of a copy of the pointer, so that `record` still
        // holds the address for free.
        __VN_Material *material = record;
        VN_materialDispose(/*model=*/nullptr, &material);
        free(record);
    }
}

vn_CusOwnModel vn_cusReadModel(FILE *file)
{
    // Keeps the records out of the dictionary while they are read. This is how the deleter later
    // knows the materials as its own.
    const TemporaryValue noElements(VN_addInDictionary, 0);
    return vn_CusOwnModel(file ? VN_fdmodelBinaryRead(file, /*model=*/nullptr, VN_READ_MODEL) : nullptr);
}

__VN_Model *vn_cusJoinScene(vn_CusOwnModel model)
{
    // From here on the scene owns the model, so the smart pointer must let go of it.
    __VN_Model *joined = model.release();
    if (!VN_standaloneRenderer)
        vn_unselectAll();
    VN_graflistAddData(vn_currentGrafList(), joined, VN_GRAF_MODEL, !VN_standaloneRenderer);
    VN_dbConvertModelInternals2DB(joined, /*force=*/0);
    vn_modelMarkChanged(joined, VN_CHANGED_GEOMETRY);
    return joined;
}

// The parts must be written in this order: header, prototype, four letters without a closing zero,
// then the model. Its brothers are left out, even if it is inside a hierarchy.
static void writeModel(FILE *file, __VN_Model *model, bool withBelow, bool asSeen)
{
    constexpr int generalMagic = 0x5380F634; // system/fileheader.h
    VN_dbfileWriteBinHeader(file, VN_versionOutput, generalMagic);
    VN_prototypeBinaryWrite(file, VN_versionOutput);
    fwrite("HRCH", 1, 4, file);
    VN_modelBinaryWriteNode(file, model, withBelow, /*siblings=*/0, /*markSaved=*/0, asSeen);
}

__VN_Model *vn_cusSourceOf(const custom_command_list_struct *command)
{
    // Null has two causes: the command refers to no select command, or nothing was picked there.
    return command->modelCommand ? command->modelCommand->model : nullptr;
}

bool vn_cusIsHierarchy(const custom_command_list_struct *command)
{
    // Looks at the type of the select command, not of the command itself. modelCommand must not be
    // null, so callers first check that vn_cusSourceOf returns a model.
    const int type = command->modelCommand->type;
    return type == VN_CUS_SELECT_HIERARCHY || type == VN_CUS_SELECT_BRANCH ||
           type == VN_CUS_FIXED_HIERARCHY || type == VN_CUS_READ;
}

// Returns false, with a warning, if there is an instance, which has no geometry of its own.
static bool hasAllGeometry(const custom_command_list_struct *command, __VN_Model *top)
{
    // Stops at the first instance, so there is one warning at most. Without a hierarchy only the
    // top is looked at, and null afterwards means that no instance was found.
    __VN_Model *model = top;
    while (model && !(model->type == VN_MODELTYPE_NULL && model->role == VN_ALGO_INSTANCE))
        model = vn_cusIsHierarchy(command) ? VN_modelNextSon(top, model) : nullptr;
    if (model == top)
        vn_printMessage(VN_SEVERITY_WARNING,
                        "Selected [%s] instance has no geometry needed by custom effect. May not result in "
                        "desired effect!",
                        model->name);
    else if (model)
        vn_printMessage(
            VN_SEVERITY_WARNING,
            "Selected %s contains [%s] instance which has no geometry needed by custom effect. May "
            "not result in desired effect!",
            command->modelCommand->type == VN_CUS_SELECT_BRANCH ? "branch" : "hierarchy", model->name);
    return !model;
}

int vn_cusWriteModel(const custom_command_list_struct *command)
{
    __VN_Model *model = vn_cusSourceOf(command);
    if (!model)
        return vn_cusFail("Invalid model reference!");

    // An instance only lowers the result from 1 to 0. The model is sent all the same.
    const int result = hasAllGeometry(command, model);
    // A hierarchy with names, and with placements or user data only
    vn_CusOwnModel bare;
    if (command->type == VN_CUS_WRITE_ALL_SRT || command->type == VN_CUS_WRITE_USER_DATA) {
        bare.reset(vn_cusBareCopy(model, command->type == VN_CUS_WRITE_USER_DATA));
        model = bare.get();
    }
    Outgoing out;
    // Declared after `bare`, and so destroyed before it: `changed` can refer to a model that
    // `bare` owns.
    const TemporaryValue changed(model->changed);
    writeModel(out.file(), model, vn_cusIsHierarchy(command), command->type == VN_CUS_WRITE);
    return out.deliver(command, ".hrc") < 0 ? -1 : result;
}

__VN_Model *vn_cusBareCopy(__VN_Model *model, bool withUserData)
{
    // Copies the name and goes down through the sons, but leaves out the brothers of the top. A
    // son that can't be allocated is missing with everything below it.
    __VN_Model *copy = VN_modelAllocate(model->name);
    if (!copy)
        return nullptr;
    if (withUserData)
        VN_userDataCopyFromSetup(model->userData, &copy->userData);
    for (__VN_Model *son = model->son; son; son = son->brother)
        if (__VN_Model *below = vn_cusBareCopy(son, withUserData))
            VN_modelCreateParentship(copy, below);
    if (!withUserData)
        VN_modelSetState(copy, &model->scal, &model->vrot, &model->trans);
    return copy;
}

void vn_cusSkipModel(const custom_command_list_struct *command)
{
    // The model must be read to take its data off the stream. The returned pointer is dropped at
    // the end of the statement, which deletes the model.
    vn_cusReadModel(Incoming(command).file());
}

// Reads an icon from the program, from the folder of the description or from the system's resources.
int vn_cusReadIcon(const vn_CusRun &run, custom_command_list_struct *command)
{
    vn_CusOwnModel read;
    if (command->processLink) {
        read = vn_cusReadModel(Incoming(command).file());
    } else {
        // "arrow" gives "/arrow.hrc", which is tried in the effect's folder first. If that file is
        // absent or unreadable, the one in the resources is used.
        const std::string name = std::string("/") + (command->second ? command->second : "") + ".hrc";
        for (const char *folder :
             {static_cast<const char *>(run.effect->folder), static_cast<const char *>(VN_resdir)})
            if (const std::unique_ptr<FILE, int (*)(FILE *)> file(vn_openToRead((folder + name).c_str()),
                                                                  fclose);
                file && !read)
                read = vn_cusReadModel(file.get());
    }
    if (!read)
        return vn_cusFail("Cannot read icon!!");
    VN_modelChangeName(read.get(), command->first);
    read->role = VN_ALGO_CUS_ICON;
    // The command and the effect only refer to the icon, which the scene owns. Other code takes an
    // effect without an icon as not applied.
    command->model = run.effect->icon = vn_cusJoinScene(std::move(read));
    return 1;
}
