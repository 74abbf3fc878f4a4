// Properties of a whole mesh

#include "sceneapi/mesh.h"
#include "sceneapi/property_table.h"

// Generates the accessors for whole-mesh properties from a table: each row pairs a C type with an
// identifier, and the last two rows also give setters.
READ(mesh, NbPolygons, int, VN_FCV_MESH_POLYGONS, "pnbpol")
READ(mesh, NbEdges, int, VN_FCV_MESH_EDGES, "pnbedg")
READ(mesh, NbVertices, int, VN_FCV_MESH_VERTICES, "pnbver")
READ(mesh, Volume, float, VN_FCV_MESH_VOLUME, "pvolum")
READ(mesh, SurfaceArea, float, VN_FCV_MESH_SURFACE, "psurf")
VALUE(mesh, ProcessNormals, short, VN_FCV_MESH_NORMALS, "pnorm")
VALUE(mesh, DiscontinuityAngle, float, VN_FCV_MESH_CREASE_ANGLE, "pdisc")
