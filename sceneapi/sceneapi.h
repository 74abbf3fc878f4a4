#pragma once

// All that clients of the scene API include: programs that make, read, change and render scenes by handles.
//
//     QLN_Init("rsrc", 0);
//     QLN_sceneCreate(&scene);
//     QLN_meshCreate(&scene, ...);
//     QLN_sceneSaveAs(&database, &scene, "shot");
//     QLN_sceneRender(&scene);
//
// samples/potted_plant.cpp is such a program. It links with liblumacast_core.so alone.
//
// Functions return 0, or the number of an error (types.h, core/system/errors.h). Where a comment says "QLN_ERR_COUNT:
// there are more or fewer", the function returns this error in that case.
//
// Call these functions from one thread at a time, also for different scenes: all scenes share the state of the process.
// Functions that take long use all cores by themselves.

#include "core/anim/fcurve_types.h"       // numbers of the attributes of elements
#include "core/anim/key_types.h"          // how curves go from key to key
#include "core/database/relation_types.h" // numbers of the relations between elements
#include "core/deform/cluster.h"          // how cluster keys are blended
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/geometry/spline_types.h"
#include "core/kinematics/algo_type.h" // roles of models
#include "core/kinematics/chain_types.h"
#include "core/matter/light_types.h"
#include "core/matter/texture2d_types.h"
#include "core/model/model_types.h" // types of models and of their geometry
#include "core/system/errors.h"     // numbers of errors, and how clients receive them
#include "core/system/scaling_method.h"
#include "draw/geometry.h"
#include "sceneapi/camera.h"
#include "sceneapi/camera_properties.h"
#include "sceneapi/chain.h"
#include "sceneapi/cluster.h"
#include "sceneapi/constraint.h"
#include "sceneapi/control_vertex.h"
#include "sceneapi/corner.h"
#include "sceneapi/curve.h"
#include "sceneapi/database.h"
#include "sceneapi/element.h"
#include "sceneapi/expression.h"
#include "sceneapi/face.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/foreign.h"
#include "sceneapi/graphic.h"
#include "sceneapi/lattice.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/material.h"
#include "sceneapi/mesh.h"
#include "sceneapi/model.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/nurbs_curve.h"
#include "sceneapi/nurbs_surface.h"
#include "sceneapi/patch.h"
#include "sceneapi/polygon.h"
#include "sceneapi/polygon_looks.h"
#include "sceneapi/relation.h"
#include "sceneapi/relation_dictionary.h"
#include "sceneapi/scene.h"
#include "sceneapi/settings.h"
#include "sceneapi/shader.h"
#include "sceneapi/shape.h"
#include "sceneapi/spline.h"
#include "sceneapi/subelement.h"
#include "sceneapi/surface_curve.h"
#include "sceneapi/texture.h"
#include "sceneapi/texture2d_properties.h"
#include "sceneapi/triangle.h"
#include "sceneapi/types.h"
#include "sceneapi/updatelist.h"
#include "sceneapi/vertices.h"
