// The user picks the models for a particle animation.

#include "core/kinematics/particle.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/kinematics/particle.h"
#include "editor/model/commands.h"
#include "editor/motion/constrain.h"
#include "editor/ui/status.h"

// Picks of nodes that aren't models are ignored and the user is asked again, so only a null node
// from VN_pickGrafNode ends the loop without a model. The flash confirms the pick.
__VN_Model *vn_particlePickModel()
{
    VN_Event *event;
    while (__VN_GrafNode *node = VN_pickGrafNode(&event, /*abortButtons=*/1))
        if (vn_graftypeIsModel(node->type)) {
            VN_flashObject(node, /*unused=*/5);
            return vn_modelOf(node);
        }
    return nullptr;
}

// Returns the picked model. Null: cancelled, or the model had to be a mesh and isn't.
static __VN_Model *pickModel(const char *prompt, bool mustBeMesh, const char *ifNoMesh)
{
    VN_displayStatusMessage(prompt);
    __VN_Model *model = vn_particlePickModel();
    // A cancelled pick returns here as well, so the error below appears only for a model of the
    // wrong type.
    if (!model || !mustBeMesh || model->type == VN_MODELTYPE_MESH)
        return model;

    VN_displayStatusError(ifNoMesh);
    return nullptr;
}

// Each model is stored as soon as it is accepted. After -1 the setup can therefore hold a new
// source beside the former destination; use the three together only after 1.
int vn_particleGetMeshes(VN_ParticleStatus *setup)
{
    VN_statusDisplayMouse("Pick an item", "Pick an item", "Cancel");

    // Source and destination must be meshes because vn_particleMakeAll reads the number of
    // vertices from their definitions.
    __VN_Model *source =
        pickModel("Pick particle source mesh.", /*mustBeMesh=*/true, "Must select a mesh for the source.");
    if (!source)
        return -1;
    setup->SourceModel = source;

    __VN_Model *destination = pickModel("Pick particle destination mesh.", /*mustBeMesh=*/true,
                                        "Must select a mesh for the destination.");
    if (!destination)
        return -1;
    setup->DestModel = destination;

    // With motion paths, the flock has a model of its own for each particle, which can be of any
    // type. Otherwise the flock is a single mesh, so the particle must be a mesh too.
    const bool canBeAnyModel = setup->CreateMotionPaths != 0;
    __VN_Model *particle =
        pickModel(canBeAnyModel ? "Pick particle model." : "Pick particle mesh.", !canBeAnyModel,
                  "Animate by Transforms  must be \"on\" for non-mesh particle!");
    if (!particle)
        return -1;
    setup->ParticleModel = particle;
    return 1;
}
