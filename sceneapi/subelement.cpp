/*
 * Builds handles for parts of an element, turns counts of good handles into one result, and checks
 * control vertex handles. The check runs qln_subElementsVerify() over the list, which ends in
 * qln_subElementsResult().
 */
#include "sceneapi/subelement.h"

#include <string>

#include "sceneapi/accessor.h"
#include "sceneapi/model_properties.h"

QLN_SubElem qln_subElement(const QLN_Elem *element, VN_GeomType which, int shape, int kind, int index)
{
    QLN_SubElem handle = {};
    handle.ed = element->ed;
    handle.chapid = element->chapid;
    handle.elemid = element->elemid;
    handle.geom = which;
    handle.shape = shape;
    handle.kind = kind;
    handle.index = index;
    handle.index2 = -1;
    return handle;
}

int qln_subElementsResult(const char *function, int count, int nbGood)
{
    // This test comes first, so an empty list also gives VN_ERR_SUBELEMENTS: 0 good of 0 is not a
    // success.
    if (nbGood <= 0)
        return VN_error(VN_ERR_SUBELEMENTS, function);
    return nbGood == count
               ? 0
               : VN_error(QLN_ERR_SUBELEMENT,
                          (std::string(function) + "Error processing one or more subelements").c_str());
}

int qln_ctrlVertexVerify(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_SubElem *sub_el)
{
    if (const int status =
            qln_refuseNull("qln_ctrlVertexVerify():", {{el, "el:"}, {scene, "scene:"}, {sub_el, "sub_el:"}}))
        return status;
    // Without model checks the handles keep the status and kind they came with.
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return 0;

    int nbVertices = 0;
    if (const int status = QLN_modelGetNbVertices(scene, el, &nbVertices))
        return status;

    // The last index is one below the count: 5 vertices allow 0 to 4.
    return qln_subElementsVerify("qln_ctrlVertexVerify():", nb, sub_el, [&](const QLN_SubElem &handle) {
        return QLN_subElemBelongs(el, 0, nbVertices - 1, &handle, kind,
                                  "Subelement does not belong to element.");
    });
}
