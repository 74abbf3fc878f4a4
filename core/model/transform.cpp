/*
 * Reads and changes the scaling, rotation and translation of models, given in the father's space,
 * in the world or along the axes chosen in VN_glbManip. Most edits of one component convert their
 * input to the father's space, store it in `scal`, `vrot` or `trans`, and then mark the change and
 * finish through vn_modelEndEdit. The conversions read world matrices such as `gmat` and `grot`,
 * so these must be up to date before an edit. Points are row vectors: the first three rows of a
 * matrix are the axes, the last one is the position, and in a product the left matrix acts first.
 */
#include "core/model/transform.h"

#include "core/anim/element_anim.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/model/transform/objects.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/matrix.h"
#include "core/system/scaling_method.h"
#include "core/system/temporary_value.h"

// The whole local state

void VN_modelState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation)
{
    *scaling = model->scal;
    *rotation = model->vrot;
    *translation = model->trans;
}

void VN_modelGlobalState(__VN_Model *model, VN_Vector *scaling, VN_Vector *rotation, VN_Vector *translation)
{
    // With classical scaling only the position is reported, so the result can't restore the
    // model's orientation or size.
    if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL) {
        *scaling = {1.0f, 1.0f, 1.0f};
        *rotation = {0.0f, 0.0f, 0.0f};
        *translation = {model->gmat[3][0], model->gmat[3][1], model->gmat[3][2]};
        return;
    }

    *scaling = model->gscl;
    *rotation = model->vrot;
    // `rotation` already holds the model's former angles when it is passed, as at the other
    // extractions in these functions.
    VN_matrixExtractXyzRotation(model->grot, rotation);
    *translation = model->gtrs;
}

// Only stores the values. Marking the change and updating the matrices that depend on them are
// left to the callers.
static void storeState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                       const VN_Vector *translation)
{
    model->scal = *scaling;
    model->vrot = *rotation;
    model->trans = *translation;
}

// Replaces all three components in one step and updates the branch directly. vn_modelEndEdit isn't
// involved, so there is neither a select mode nor compensation.
void VN_modelSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                      const VN_Vector *translation)
{
    vn_modelMarkChanged(model, VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION);
    storeState(model, scaling, rotation, translation);
    vn_modelUpdateBranch(model->father, model);
}

// A model without an element counts as one that doesn't move by itself.
static bool movesByItself(__VN_Model *model)
{
    __VN_Elem *elem = vn_elementOf(model);
    return elem && (VN_edFindFcv(elem, VN_RELGR_TRANSFO, VN_ATTR_MODEL_SCALING) ||
                    VN_edFindFcv(elem, VN_RELGR_TRANSFO, VN_REL_MODEL_PATH));
}

// Unlike VN_modelSetState, this updates the model alone and then walks through its descendants one
// by one, so that it can leave out some of the branches.
void VN_modelHalfSetState(__VN_Model *model, const VN_Vector *scaling, const VN_Vector *rotation,
                          const VN_Vector *translation)
{
    vn_modelMarkChanged(model, VN_CHANGED_SCALING | VN_CHANGED_ROTATION | VN_CHANGED_TRANSLATION);
    storeState(model, scaling, rotation, translation);
    VN_modelUpdateSonState(model->father, model, VN_MODEL_ALONE);

    // A branch with animation of its own isn't updated here, since it is evaluated later.
    __VN_Model *son = VN_modelNextSon(model, nullptr);
    // A father is updated before his sons, since their world matrices build on his.
    while (son) {
        if (!movesByItself(son)) {
            VN_modelUpdateSonState(son->father, son, VN_MODEL_ALONE);
            son = VN_modelNextSon(model, son);
            continue;
        }
        // Skips the whole branch: climbs until there is a brother to go on with. If A and B are
        // the sons of the model and C is the only son of A, skipping C leads up to A and on to B.
        // On reaching the model itself the walk ends, since its brothers don't belong to the
        // branch.
        while (son != model && !son->brother)
            son = son->father;
        son = son == model ? nullptr : son->brother;
    }
}

void VN_modelSetMasterTransfoFromInstance(__VN_Model *master, const VN_Vector *scaling,
                                          const VN_Vector *rotation, const VN_Vector *translation)
{
    storeState(master, scaling, rotation, translation);

    // This role keeps the master's working geometry as it is.
    const TemporaryValue role(master->role, VN_ALGO_RESTORING);
    // Has to run while `role` is in scope, which puts the former role back afterwards. Null is
    // passed as the father, so the given state isn't placed under another model.
    vn_modelUpdateBranch(nullptr, master);
}

// One component

static void endEdit(__VN_Model *model, uint32_t change, VN_SelectMode mode, int compensate)
{
    // Callers have stored the new value by now, so the update that follows works with it.
    vn_modelMarkChanged(model, change);
    // The children of a joint are its chain, which follows every rotation.
    vn_modelEndEdit(model, mode, compensate,
                    change == VN_CHANGED_ROTATION && model->type == VN_MODELTYPE_JOINT);
}

void VN_modelSetScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    model->scal = *v;
    endEdit(model, VN_CHANGED_SCALING, mode, compensate);
}

// The increment is a factor for each axis, not a summand.
void VN_modelAddScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    model->scal = vn_scaleTimes(model->scal, *v);
    endEdit(model, VN_CHANGED_SCALING, mode, compensate);
}

void VN_modelSetRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    model->vrot = *v;
    // `mrot` is the matrix of the same angles. VN_modelAddRotation multiplies by it when turning
    // about the model's own axes, so it has to agree with `vrot`.
    VN_matrixXyzRotation(v, model->mrot);
    endEdit(model, VN_CHANGED_ROTATION, mode, compensate);
}

void VN_modelSetTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    model->trans = *v;
    endEdit(model, VN_CHANGED_TRANSLATION, mode, compensate);
}

void VN_modelSetGlobalScaling(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    // Without a father, world and local scaling are the same. Otherwise the father's share is
    // taken out: for 6 in the world under a father with a `gscl` of 2, the last case stores 3.
    if (!model->father)
        model->scal = *v;
    else if (VN_glbManip.scalingMethod == VN_SCALING_CLASSICAL)
        model->scal = vn_classicScalingUnder(model->father, *v);
    else
        model->scal = vn_scaleOver(*v, model->father->gscl, 1e-5f); // hscl is updated later

    endEdit(model, VN_CHANGED_SCALING, mode, compensate);
}

// Converts a rotation in the world into one in the father's space.
static void convertToFathersSpace(const __VN_Model *model, float rotation[4][4])
{
    if (!model->father)
        return;

    float back[4][4];
    // For a pure rotation the transpose is the inverse. World rotation is local rotation times the
    // father's, so multiplying by the inverse on the right leaves the local one. A world turn of
    // 120 degrees about z under a father turned by 90 about z becomes 30.
    VN_matrixTranspose(model->father->grot, back);
    VN_matrixMultiplySub3(rotation, back, rotation);
}

void VN_modelSetGlobalRotation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    if (model->father) {
        float rotation[4][4];
        VN_matrixXyzRotation(v, rotation);
        convertToFathersSpace(model, rotation);
        VN_matrixExtractXyzRotation(rotation, &model->vrot);
    } else {
        model->vrot = *v;
    }

    vn_modelMarkChanged(model, VN_CHANGED_ROTATION);
    // Called directly, since endEdit would have the chain of a joint follow the rotation.
    vn_modelEndEdit(model, mode, compensate, /*isFollowed=*/false);
}

static VN_Vector pointUnderFather(const __VN_Model *model, const VN_Vector &world)
{
    if (!model->father)
        return world;

    float inverse[4][4];
    // Inverts the father's whole placement, including his scaling. Under an unturned father at x =
    // 10 with scaling 2, the world point x = 16 becomes (16 - 10) / 2 = 3.
    vn_worldToPlacement(model->father->gmat, inverse);

    VN_Vector point;
    VN_vectorMultiplyMatrix(&world, inverse, &point, 1);
    return point;
}

void VN_modelSetGlobalTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    model->trans = pointUnderFather(model, *v);
    endEdit(model, VN_CHANGED_TRANSLATION, mode, compensate);
}

// Transforming along the axes that the user chose

// The reference object, or null. Its node may have been deleted since it was chosen, and a setup file may set the mode
// without a reference object.
static const __VN_Model *reference()
{
    if (!VN_glbManip.refNode)
        return nullptr;

    // Compares addresses only, so a node that was deleted is never read. A node that isn't in the
    // current list, or isn't a model, is forgotten below, and later calls return at once.
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node == VN_glbManip.refNode && vn_graftypeIsModel(node->type))
            return vn_modelOf(node);

    VN_glbManip.refNode = nullptr;
    return nullptr;
}

// Returns the model's own axes for modes of other targets, for unknown modes, and if the reference object was deleted.
static int validMode(int mode, const __VN_Model *&referenceModel)
{
    // `referenceModel` is set exactly when the result is VN_MANIP_REF. Callers rely on this when
    // they use it without a test for null.
    referenceModel = mode == VN_MANIP_REF ? reference() : nullptr;
    // The range test needs the modes of models to lie side by side in the enumeration, from
    // VN_MANIP_LCL to VN_MANIP_PLN.
    if (mode < VN_MANIP_LCL || mode > VN_MANIP_PLN || (mode == VN_MANIP_REF && !referenceModel))
        return VN_MANIP_LCL;

    return mode;
}

// These modes turn about axes that don't depend on the model's own rotation, so their turns are
// computed in the world.
static bool aboutOutsideAxes(int rotateMode)
{
    return rotateMode == VN_MANIP_GBL || rotateMode == VN_MANIP_REF || rotateMode == VN_MANIP_PLN;
}

static VN_Vector viewAxis(const __VN_Grafport *view)
{
    if (!view || !view->camera)
        return VN_zAxis;

    const VN_Vector &eye = view->camera->position, &interest = view->camera->interest;
    VN_Vector axis = {eye.x - interest.x, eye.y - interest.y, eye.z - interest.z};
    // The axis points from the interest to the eye. If the two nearly coincide, it isn't
    // normalized, since that would divide by a length close to zero.
    if (VN_vectorDistance(&eye, &interest) > 1e-4f)
        VN_vectorNormalize(&axis);

    return axis;
}

// Rotates about the three axes of the mode, one after the other.
static void rotateAboutModeAxes(__VN_Grafport *view, int mode, const __VN_Model *referenceModel,
                                const VN_Vector *angles, float out[4][4])
{
    // The world's axes, for VN_MANIP_GBL. In the view mode all three axes are the same, so the
    // angles add up: 10, 20 and 0 turn by 30 about the view axis.
    VN_Vector axes[3] = {VN_xAxis, VN_yAxis, VN_zAxis};
    if (mode == VN_MANIP_REF)
        for (int i = 0; i < 3; ++i)
            axes[i] = {referenceModel->grot[i][0], referenceModel->grot[i][1], referenceModel->grot[i][2]};
    else if (mode == VN_MANIP_PLN)
        axes[0] = axes[1] = axes[2] = viewAxis(view);

    float turn[4][4];
    // The x turn acts first, then y, then z. The axes stay fixed in the world and aren't carried
    // along by the earlier turns.
    VN_matrixAxisRotation(angles->x, &axes[0], out);
    VN_matrixAxisRotation(angles->y, &axes[1], turn);
    VN_matrixMultiplySub3(out, turn, out);
    VN_matrixAxisRotation(angles->z, &axes[2], turn);
    VN_matrixMultiplySub3(out, turn, out);
}

void VN_modelAddRotation(__VN_Grafport *view, __VN_Model *model, const VN_Vector *v, VN_SelectMode mode,
                         int compensate)
{
    const __VN_Model *referenceModel;
    const int rotateMode = validMode(VN_glbManip.rotateMode, referenceModel);

    float rotation[4][4];
    // Adds the angles as numbers, without a matrix, so they aren't wrapped: 350 plus 20 gives 370.
    if (rotateMode == VN_MANIP_ADD) {
        model->vrot = {model->vrot.x + v->x, model->vrot.y + v->y, model->vrot.z + v->z};
    } else {
        if (aboutOutsideAxes(rotateMode)) {
            rotateAboutModeAxes(view, rotateMode, referenceModel, v, rotation);
            // The turn stands on the right of the world rotation, so it acts after it, about axes
            // of the world. The product is a world rotation and has to be converted before its
            // angles are stored.
            VN_matrixMultiplySub3(model->grot, rotation, rotation);
            convertToFathersSpace(model, rotation);
        } else {
            VN_matrixXyzRotation(v, rotation);
            // Here the turn stands on the left and acts first, about the model's own axes. `mrot`
            // is already relative to the father, so no conversion is needed.
            VN_matrixMultiplySub3(rotation, model->mrot, rotation);
        }
        VN_matrixExtractXyzRotation(rotation, &model->vrot);
    }

    endEdit(model, VN_CHANGED_ROTATION, mode, compensate);
}

void VN_modelAddTranslation(__VN_Model *model, const VN_Vector *v, VN_SelectMode mode, int compensate)
{
    const __VN_Model *referenceModel;
    const int translateMode = validMode(VN_glbManip.translateMode, referenceModel);

    if (translateMode == VN_MANIP_PAR) {
        model->trans = {model->trans.x + v->x, model->trans.y + v->y, model->trans.z + v->z};
    } else {
        // The step is brought into world directions. `grot` holds no scaling, so a step along
        // local or reference axes keeps its length however large the model is.
        VN_Vector point = *v;
        if (translateMode == VN_MANIP_LCL)
            VN_vectorMultiplyMatrix(v, model->grot, &point, 1);
        else if (translateMode == VN_MANIP_REF)
            VN_vectorMultiplyMatrix(v, referenceModel->grot, &point, 1);

        // Adds the step to the world position and converts the sum. Under an unturned father at x
        // = 10 with scaling 2, a `trans.x` of 3 lies at 16; a global step of 4 leads to 20, which
        // is stored as 5.
        point = {point.x + model->gmat[3][0], point.y + model->gmat[3][1], point.z + model->gmat[3][2]};
        model->trans = pointUnderFather(model, point);
    }

    endEdit(model, VN_CHANGED_TRANSLATION, mode, compensate);
}

void VN_modelRotationRefMatrixSet(__VN_Grafport *view, __VN_Model *model, const VN_Vector *angles,
                                  VN_SelectMode mode, int compensate)
{
    const __VN_Model *referenceModel;
    const int rotateMode = validMode(VN_glbManip.rotateMode, referenceModel);
    // Angles about the model's own axes are simply its local angles.
    if (!aboutOutsideAxes(rotateMode)) {
        VN_modelSetRotation(model, angles, mode, compensate);
        return;
    }

    float matrix[4][4];
    rotateAboutModeAxes(view, rotateMode, referenceModel, angles, matrix);
    const float size[3] = {model->gscl.x, model->gscl.y, model->gscl.z};
    // Scales rows, not columns, so that the size applies along the model's own axes before it is
    // turned.
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix[row][column] *= size[row];
    matrix[3][0] = model->gtrs.x;
    matrix[3][1] = model->gtrs.y;
    matrix[3][2] = model->gtrs.z;

    // The matrix replaces the placement, so the angles count from the world's orientation and not
    // from the present one. Size and position are those that the model had.
    VN_modelTransformationMatrix(model, matrix, VN_IN_WORLD, mode, compensate, VN_REPLACE_PLACEMENT);
}

// For tagged points, in the space of their model

void VN_correctTransOfRefMatrix(VN_Vector point, float matrix[4][4])
{
    // The position has to be zero while the point is turned, since the multiplication would add
    // it.
    matrix[3][0] = matrix[3][1] = matrix[3][2] = 0.0f;

    VN_Vector turned;
    VN_vectorMultiplyMatrix(&point, matrix, &turned, 1);
    // Makes `point` the fixed point of the turn. Turning (1, 0, 0) by 90 degrees about z gives (0,
    // 1, 0), so the position becomes (1, -1, 0), which brings the point back to where it was.
    matrix[3][0] = point.x - turned.x;
    matrix[3][1] = point.y - turned.y;
    matrix[3][2] = point.z - turned.z;
}

// Gives a matrix for points in the space of `model`. `out` must be a different array, since
// `model` is read again after `out` has been written.
void VN_matrixRotationReferTag(__VN_Grafport *view, const VN_Vector *angles, const float model[4][4],
                               float out[4][4])
{
    const __VN_Model *referenceModel;
    const int rotateMode = validMode(VN_glbManip.rotateMode, referenceModel);
    if (!aboutOutsideAxes(rotateMode)) {
        VN_matrixXyzRotation(angles, out);
        return;
    }

    float inverse[4][4];
    vn_worldToPlacement(model, inverse);

    rotateAboutModeAxes(view, rotateMode, referenceModel, angles, out);
    // Chooses the pivot: the reference object's position or the point that the camera looks at. In
    // global mode it remains the world's origin.
    if (rotateMode == VN_MANIP_REF)
        VN_correctTransOfRefMatrix(referenceModel->gtrs, out);
    else if (rotateMode == VN_MANIP_PLN && view && view->camera)
        VN_correctTransOfRefMatrix(view->camera->interest, out);

    // Read from left to right: points go from the model's space to the world, are turned there,
    // and return to the model's space.
    VN_matrixMultiply(model, out, out);
    VN_matrixMultiply(out, inverse, out);
}

VN_Vector VN_matrixTranslationReferTag(__VN_Model *model, VN_Vector delta, const float matrix[4][4],
                                       int keepTranslation)
{
    const __VN_Model *referenceModel;
    const int translateMode = validMode(VN_glbManip.translateMode, referenceModel);
    // The step needs no conversion for local axes. Null for `model` means that there is no other
    // space to take the axes from.
    if (translateMode == VN_MANIP_LCL || (translateMode == VN_MANIP_PAR && !model))
        return delta;

    float space[4][4];
    VN_matrixCopy(matrix, space);
    if (translateMode == VN_MANIP_REF || translateMode == VN_MANIP_PAR) {
        float axes[4][4];
        VN_matrixCopy(referenceModel ? referenceModel->gmat : model->gmat, axes);
        // Without its position the matrix turns and scales `delta` as a step. With it, `delta` is
        // taken as a point in that space.
        if (!keepTranslation)
            axes[3][0] = axes[3][1] = axes[3][2] = 0.0f;
        VN_matrixMultiply(axes, space, space);
    }

    VN_vectorMultiplyMatrix(&delta, space, &delta, 1);
    return delta;
}

void vn_matrixToShownAxes(const __VN_Model *model, float out[4][4])
{
    const __VN_Model *referenceModel;
    const int mode = validMode(VN_glbManip.translateMode, referenceModel);
    const __VN_Model *space = mode == VN_MANIP_REF ? referenceModel : model->father;
    if (mode == VN_MANIP_LCL || (mode == VN_MANIP_PAR && !space))
        return VN_matrixCopy(VN_identite, out);
    // Leads from the model's space to the world, which is the final result for modes other than
    // reference and father.
    VN_matrixCopy(model->gmat, out);
    if (mode != VN_MANIP_REF && mode != VN_MANIP_PAR)
        return;
    float inverse[4][4];
    vn_worldToPlacement(space->gmat, inverse);
    VN_matrixMultiply(out, inverse, out);
}

// Rotation and position along the axes that the user chose

VN_Vector vn_modelShownAngles(const __VN_Model *model)
{
    const __VN_Model *referenceModel;
    const int mode = validMode(VN_glbManip.rotateMode, referenceModel);
    // In the view mode all turns share one axis, which can't express every rotation, so the local
    // angles are shown there too.
    if (mode != VN_MANIP_GBL && mode != VN_MANIP_REF)
        return model->vrot;

    // VN_modelRotationRefMatrixSet turns by these angles about the axes of the reference object, the rows of its
    // rotation.
    float rotation[4][4];
    VN_matrixCopy(model->grot, rotation);
    if (referenceModel) {
        float toReference[4][4];
        VN_matrixTranspose(referenceModel->grot, toReference);
        // Expresses the world rotation in the reference object's axes. If that object is turned by
        // 90 degrees about z, a model turned by 30 about the world's x shows -30 about y. An
        // unturned model shows zeros for any reference object.
        VN_matrixMultiplySub3(referenceModel->grot, rotation, rotation);
        VN_matrixMultiplySub3(rotation, toReference, rotation);
    }
    VN_Vector angles = model->vrot;
    VN_matrixExtractXyzRotation(rotation, &angles);
    return angles;
}

VN_Vector vn_modelShownPosition(const __VN_Model *model)
{
    const __VN_Model *referenceModel;
    const int mode = validMode(VN_glbManip.translateMode, referenceModel);
    if (mode == VN_MANIP_GBL)
        return model->gtrs;
    if (mode != VN_MANIP_REF)
        return model->trans;

    const VN_Vector offset = {model->gtrs.x - referenceModel->gtrs.x, model->gtrs.y - referenceModel->gtrs.y,
                              model->gtrs.z - referenceModel->gtrs.z};
    // Measures the offset along one axis of the reference object. With that object at (10, 0, 0),
    // turned by 90 degrees about z, a model at (10, 5, 0) is shown at (5, 0, 0). The object's
    // scaling has no influence.
    const auto along = [&](const float axis[4]) {
        return offset.x * axis[0] + offset.y * axis[1] + offset.z * axis[2];
    };
    return {along(referenceModel->grot[0]), along(referenceModel->grot[1]), along(referenceModel->grot[2])};
}

// The reverse, for positions that the user enters

VN_Vector vn_shownPositionInWorld(const __VN_Model *model, const VN_Vector &shown)
{
    const __VN_Model *referenceModel;
    const int mode = validMode(VN_glbManip.translateMode, referenceModel);
    VN_Vector position = shown;
    if (mode == VN_MANIP_REF) {
        // Undoes the projection in vn_modelShownPosition: turns first and then adds the reference
        // position.
        VN_vectorMultiplyMatrix(&shown, referenceModel->grot, &position, 1);
        position = {position.x + referenceModel->gtrs.x, position.y + referenceModel->gtrs.y,
                    position.z + referenceModel->gtrs.z};
    } else if (mode != VN_MANIP_GBL && model->father) {
        // Other modes show `trans`, which the father's whole matrix takes to the world. Without a
        // father it already is a world position.
        VN_vectorMultiplyMatrix(&shown, model->father->gmat, &position, 1);
    }
    return position;
}

void vn_modelMoveToShown(__VN_Model *model, const VN_Vector &shown, VN_SelectMode mode, int centre)
{
    const __VN_Model *referenceModel;
    const int translateMode = validMode(VN_glbManip.translateMode, referenceModel);
    // In these modes the shown position is `trans` itself, so it is stored without a detour
    // through world matrices and their rounding.
    if (translateMode != VN_MANIP_GBL && translateMode != VN_MANIP_REF)
        return VN_modelSetTranslation(model, &shown, mode, centre);
    const VN_Vector position = vn_shownPositionInWorld(model, shown);
    VN_modelSetGlobalTranslation(model, &position, mode, centre);
}
