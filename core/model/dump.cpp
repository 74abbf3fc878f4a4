#include "core/model/dump.h"

#include <inttypes.h>

#include <vector>

#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/long_work.h"

static uintptr_t address(const void *pointer)
{
    return reinterpret_cast<uintptr_t>(pointer);
}

static void dumpPointer(FILE *file, const char *label, const void *pointer)
{
    fprintf(file, "%-12s: 0x%" PRIxPTR "\n", label, address(pointer));
}

static void dumpVector(FILE *file, const char *label, const VN_Vector &v)
{
    fprintf(file, "%-12s: (%f %f %f)\n", label, v.x, v.y, v.z);
}

static void dumpMatrix(FILE *file, const char *label, const float matrix[4][4])
{
    for (int i = 0; i < 4; ++i)
        fprintf(file, "%-12s%s|%f %f %f %f|\n", i ? "" : label, i ? "  " : ": ", matrix[i][0], matrix[i][1],
                matrix[i][2], matrix[i][3]);
}

static void dumpNode(FILE *file, const __VN_Model *model)
{
    dumpPointer(file, "address", model);
    dumpPointer(file, "father", model->father);
    dumpPointer(file, "brother", model->brother);
    dumpPointer(file, "son", model->son);
    fprintf(file, "name        : \"%s\"\n", model->name);
    fprintf(file, "type        : %d\nnbdef       : %d\ncurdef      : %d\n", model->type, model->nbdef,
            model->curdef);
    dumpPointer(file, "latdep", model->latdep);
    dumpPointer(file, "definition", model->definition);

    dumpVector(file, "hscl", model->hscl);
    dumpMatrix(file, "hrot", model->hrot);
    dumpVector(file, "htrs", model->htrs);
    dumpVector(file, "scal", model->scal);
    dumpVector(file, "vrot", model->vrot);
    dumpMatrix(file, "mrot", model->mrot);
    dumpVector(file, "trans", model->trans);
    dumpVector(file, "gscl", model->gscl);
    dumpMatrix(file, "grot", model->grot);
    dumpVector(file, "gtrs", model->gtrs);
    dumpMatrix(file, "gmat", model->gmat);
    for (int i = 0; i < model->nbdef; ++i)
        fprintf(file, "         data[ %d ]    : 0x%" PRIxPTR "\n", i, address(model->data[i]));
    fputs("\n", file);
}

void VN_modelDump(FILE *file, __VN_Model *model)
{
    fputs("\nDUMP MODEL\n\n", file);
    if (model)
        dumpNode(file, model);
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        dumpNode(file, son);
    fflush(file);
}

void VN_modelDumpTextures(FILE *file, __VN_Model *model, const char *title)
{
    fprintf(file, "DUMP textures...\n%s\nmdl = 0x%" PRIxPTR "\n", title, address(model));
    fprintf(file, "  mdl.nbMtrl = %d\n  mdl.mtrl = 0x%" PRIxPTR "\n", model->nbMtrl, address(model->mtrl));
    for (int i = 0; i < model->nbMtrl; ++i) {
        int count = 0;
        for (const __VN_LclMap *texture = model->mtrl[i]->texture2D; texture; texture = texture->next)
            ++count;
        fprintf(file, "      mdl.mtrl[%d].nbTxt = %d\n", i, count);
        int j = 0;
        for (const __VN_LclMap *texture = model->mtrl[i]->texture2D; texture; texture = texture->next)
            fprintf(file, "         mdl.mtrl[%d].txt[%d] = 0x%" PRIxPTR "\n", i, j++, address(texture));
    }
    fprintf(file, "  mdl.nbTxt = %d\n", model->nbTxt);
    int j = 0;
    for (const __VN_LclMap *texture = model->txt; texture && j < model->nbTxt; texture = texture->next)
        fprintf(file, "      mdl.txt[%d] = 0x%" PRIxPTR "\n", j++, address(texture));
    fputs("\n", file);
    fflush(file);
}

// ---- The command that prints the selected model

void nurbsDump(int kind)
{
    const std::vector<__VN_GrafNode *> nodes = vn_selectedModels(VN_WALK_ALL);
    if (nodes.size() != 1)
        return;
    const __VN_Model *model = vn_modelOf(nodes[0]);
    if (kind == VN_DUMP_NURBS) {
        const bool isSurface = model->type == VN_MODELTYPE_NURBS_SURFACE;
        if (!isSurface && model->type != VN_MODELTYPE_NURBS_CURVE)
            return;
        const auto print = [=](const void *geometry) {
            if (isSurface)
                VN_nurbsSrfDump(stdout, static_cast<const VN_NurbsSrf *>(geometry));
            else
                VN_nurbsCrvDump(stdout, static_cast<const __VN_NurbsCrv *>(geometry));
        };
        printf("%s, as it is shown\n", model->name);
        print(model->definition);
        if (model->data[0] != model->definition) {
            printf("%s, its first shape\n", model->name);
            print(model->data[0]);
        }
    } else if (model->type == VN_MODELTYPE_MESH) {
        const vn_LongWork work("Writing");
        auto *mesh = static_cast<VN_Mesh *>(model->definition);
        if (kind == VN_DUMP_MESH)
            VN_meshDump(stdout, mesh, /*unused=*/0, "");
        else
            VN_validMesh(mesh, /*verbose=*/1);
    }
}
