// Parents, children and siblings of models

#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "sceneapi/model/with_model.h"

// Answers questions about the relatives of a model and changes its place in the hierarchy. Queries
// resolve the client's handle to a model record, follow its father, son and brother links, and
// turn what they find back into handles. Counting and listing share one walk, so both agree on
// number and order. Parent and sibling queries, like cutting, refuse a root with the same error.
// Changes go through the core functions, which take graph nodes or elements instead of model
// records.
static int refuseRoot()
{
    return VN_error(QLN_ERR_ROOT, "Model given is a root - no parent nor siblings.");
}

// Fills the handle of a relative, in the scene and dictionary of the client's handle
static void setRelativeHandle(const QLN_Scene *scene, const QLN_Elem *element, __VN_Model *relative,
                              QLN_Elem *out)
{
    // Dictionary and group are copied from the client's handle; only the index comes from the
    // relative. The chapter is that of models, whatever chapter the client's handle has.
    QLN_elemInit(out, element->ed, scene->chapIds.id[VN_CHAP_MODELS], vn_edModelIndex(relative),
                 element->groupid);
}

// The children of a parent except `excluded`, which may be null: returns their number and fills handles for as many as
// fit
static int listChildren(const QLN_Scene *scene, const QLN_Elem *element, const __VN_Model *parent,
                        const __VN_Model *excluded, int room = 0, QLN_Elem *out = nullptr)
{
    int count = 0;
    // The son is the first child, and the brother links lead through the rest, so handles come out
    // in that order.
    for (__VN_Model *child = parent->son; child; child = child->brother) {
        if (child == excluded)
            continue;
        // Counting goes on after the room is used up. With 5 children and room for 3, handles 0 to
        // 2 are filled and 5 is returned, which checkCount then turns into QLN_ERR_COUNT. The
        // default room of 0 keeps the null `out` from being touched.
        if (count < room)
            setRelativeHandle(scene, element, child, &out[count]);
        ++count;
    }
    return count;
}

static int checkCount(int given, int actual)
{
    // Too much room is an error as well: given 4 with 3 present, all 3 handles are filled, and the
    // fourth stays as it was.
    return given == actual ? 0 : VN_error(QLN_ERR_COUNT, "Incorrect number of children expected.");
}

int QLN_modelGetRoot(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *root)
{
    if (const int status =
            qln_refuseNull("QLN_modelGetRoot(): ", {{scene, "scn:"}, {element, "el:"}, {root, "root:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        setRelativeHandle(scene, element, VN_modelRoot(model), root);
        return 0;
    });
}

int QLN_modelGetParent(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *parent)
{
    if (const int status = qln_refuseNull("QLN_modelGetParent(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {parent, "parent:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        if (!model->father)
            return refuseRoot();
        setRelativeHandle(scene, element, model->father, parent);
        return 0;
    });
}

int QLN_modelGetNbChildren(const QLN_Scene *scene, const QLN_Elem *element, int *count)
{
    if (const int status =
            qln_refuseNull("QLN_modelGetNbChildren(): ", {{scene, "scn:"}, {element, "el:"}, {count, "nb:"}}))
        return status;

    *count = 0;
    // The count was cleared beforehand, so it reads 0 if the model can't be resolved.
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        *count = listChildren(scene, element, model, /*excluded=*/nullptr);
        return 0;
    });
}

int QLN_modelGetChildren(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *children)
{
    if (const int status = qln_refuseNull("QLN_modelGetChildren(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {children, "child:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        return checkCount(count, listChildren(scene, element, model, /*excluded=*/nullptr, count, children));
    });
}

int QLN_modelGetNbSiblings(const QLN_Scene *scene, const QLN_Elem *element, int *count)
{
    if (const int status =
            qln_refuseNull("QLN_modelGetNbSiblings(): ", {{scene, "scn:"}, {element, "el:"}, {count, "nb:"}}))
        return status;

    *count = 0;
    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        // Other roots don't count as siblings, because siblings are found through the father's
        // list of children. The count stays 0 with this error.
        if (!model->father)
            return refuseRoot();
        *count = listChildren(scene, element, model->father, model);
        return 0;
    });
}

int QLN_modelGetSiblings(const QLN_Scene *scene, const QLN_Elem *element, int count, QLN_Elem *siblings)
{
    if (const int status = qln_refuseNull("QLN_modelGetSiblings(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {siblings, "sibling:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *model) {
        if (!model->father)
            return refuseRoot();
        // The model itself is skipped without using up a place: the second of 4 children gets 3
        // handles, for the first, third and fourth.
        return checkCount(count, listChildren(scene, element, model->father, model, count, siblings));
    });
}

// --- changes to the hierarchy

int QLN_modelSetParent(const QLN_Scene *scene, const QLN_Elem *child, const QLN_Elem *parent)
{
    if (const int status = qln_refuseNull("QLN_modelSetParent(): ",
                                          {{scene, "scn:"}, {child, "child:"}, {parent, "parent:"}}))
        return status;

    // Both handles are resolved in the same scene, and nothing is changed until both have proved
    // to be models.
    return qln_withModel(scene, child, [&](__VN_Elem *childElem, __VN_Model *childModel) {
        return qln_withModel(scene, parent, [&](__VN_Elem *parentElem, __VN_Model *parentModel) {
            // A child is never moved directly from one parent to another; QLN_modelCutParent has
            // to make it a root first.
            if (childModel->father)
                return VN_error(VN_ERR_ERROR, "The child already has a parent.\n");
            // Linking a model below itself would close the father links into a loop, and walks up
            // or down the hierarchy would not end.
            if (VN_modelIsFather(childModel, parentModel))
                return VN_error(VN_ERR_ERROR, "The parent is the child itself, or below it.");

            // The parent's node comes first, the reverse of this function's own parameter order.
            VN_modelCreateParent(parentElem->grafNode, childElem->grafNode, VN_KEEP_SELECTION);
            // Success is judged by the father link itself, which must now lead to the requested
            // parent.
            return childModel->father == parentModel ? 0 : VN_error(VN_ERR_INTERNAL, "build/model", __LINE__);
        });
    });
}

int QLN_modelCutParent(const QLN_Scene *scene, const QLN_Elem *child)
{
    if (const int status = qln_refuseNull("QLN_modelCutParent(): ", {{scene, "scn:"}, {child, "child:"}}))
        return status;

    return qln_withModel(scene, child, [&](__VN_Elem *elem, __VN_Model *model) {
        if (!model->father)
            return refuseRoot();
        // VN_modelCut gets this buffer for its explanation, which becomes the error message if the
        // cut is refused.
        char reason[256] = "";
        return VN_modelCut(elem->grafNode, reason) ? 0 : VN_error(VN_ERR_ERROR, reason);
    });
}

int QLN_modelDestroyBranch(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("QLN_modelDestroyBranch", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    return qln_withModel(scene, element, [&](__VN_Elem *, __VN_Model *top) {
        // A model with children can't be destroyed, so this goes from the leaves up.
        for (;;) {
            // Each round starts again from the top, because the leaf destroyed before is no longer
            // there to continue from. If the top has children A and B, in that order, and A has a
            // child C, the order is C, A, B, top.
            __VN_Model *leaf = top;
            while (leaf->son)
                leaf = leaf->son;
            // Compared before the destruction, since afterwards `leaf` no longer points to a live
            // model.
            const bool isLast = leaf == top;
            // A failure ends the loop midway: models destroyed in earlier rounds stay gone, while
            // the top and whatever else is left remain.
            if (const int status = qln_elementDestroy(scene, vn_elementOf(leaf)))
                return status;
            if (isLast)
                return 0;
        }
    });
}
