/*
 * Turns a pair of handles into a model and a cluster record for the caller's work, after checking
 * that the cluster handle is of the right kind, that its element is live and that the model owns
 * it.
 */
#pragma once

#include "core/database/elemdict.h"
#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "sceneapi/model/with_model.h"

// Calls work(model, cluster) for the handles of a model and one of its clusters, with the scene made current.
template <class Work>
int qln_withCluster(const QLN_Scene *scene, const QLN_Elem *modelHandle, const QLN_Elem *clusterHandle,
                    Work work)
{
    return qln_withModel(scene, modelHandle, [&](__VN_Elem *, __VN_Model *model) {
        __VN_Elem *elem = nullptr;
        if (clusterHandle->ed != scene->dictIndex ||
            clusterHandle->chapid != scene->chapIds.id[VN_CHAP_CLUSTERS])
            return VN_error(QLN_ERR_ELEMENT_KIND, "Element is not a Cluster");
        if (QLN_elemQLN2VANT(clusterHandle, &elem) || !elem->data || elem->deleteState != VN_ELEM_LIVE)
            return VN_error(VN_ERR_ELEMENT, "clusterVerify(): Invalid cluster");

        // The list is searched by address because a live cluster of another model in the same
        // scene passes the checks above and would otherwise be changed through the wrong model.
        kluster *cluster = model->klusters;
        while (cluster && cluster != elem->data)
            cluster = cluster->next;
        return cluster ? work(model, cluster)
                       : VN_error(VN_ERR_ERROR, "clusterVerify(): Incorrect cluster owner");
    });
}
