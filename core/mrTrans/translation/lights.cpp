/*
 * Writes one light statement for each light of the scene, preceded by a default light if the scene
 * asks for it. Positions and directions are first transformed to the space of the camera. A
 * statement names its shader, lists the parameters, and ends with the area, if there is one, and
 * an origin or a direction. Materials refer to the lights by the names written here.
 */
#include <math.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/mrTrans/translation/camera_space.h"
#include "core/mrTrans/translation/shader_parameters.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/vector_operators.h"

static const char *kindOf(const light &source)
{
    // Any type other than point and spot is written as infinite.
    return source.type == VN_LIGHT_POINT ? "point" : source.type == VN_LIGHT_SPOT ? "spot" : "infinite";
}

// Writes the parameters of the tracer's own light shaders
static void writeParameters(const light &source, VN_Vector direction)
{
    const VN_RGBA &colour = source.colour;
    VN_mrpipeFPRINTF("\t\t\"color\"\t\t%f %f %f,\n", colour.red, colour.green, colour.blue);
    VN_mrpipeFPRINTF("\t\t\"shadow\"\t%s,\n", source.shadowType == VN_SHADOW_NONE ? "off" : "on");
    VN_mrpipeFPRINTF("\t\t\"factor\"\t%f", source.umbra);
    // A start of 9999.995 or more than 10000 also counts as unlimited, since the difference is
    // below 0.01.
    if (10000.0 - source.start < 0.01) // default of new lights, whose range is unlimited
        VN_mrpipeFPRINTF(",\n\t\t\"atten\"\t\toff");
    else
        VN_mrpipeFPRINTF(",\n\t\t\"atten\"\t\ton,\n\t\t\"start\"\t\t%f,\n\t\t\"stop\"\t\t%f", source.start,
                         source.end);
    if (source.type == VN_LIGHT_SPOT) {
        VN_mrpipeFPRINTF(",\n\t\t\"direction\"\t%f %f %f", direction.x, direction.y, direction.z);
        // The shader gets cosines of half angles. A cone of 1.0472 gives cos(0.5236) = 0.866; with
        // a spread of 0.3491 the outer edge is cos(0.698) = 0.766, so the wider angle has the
        // smaller number.
        VN_mrpipeFPRINTF(",\n\t\t\"cone\"\t\t%f", cos(source.cone / 2));
        VN_mrpipeFPRINTF(",\n\t\t\"spread\"\t%f", cos(source.cone / 2 + source.spread / 2));
    }
}

static void writeArea(const light &source, const float toCamera[4][4])
{
    const float *shape = source.areaShape;
    const auto corner = [&](int i) {
        return vn_transformedPoint({shape[3 * i], shape[3 * i + 1], shape[3 * i + 2]}, toCamera);
    };
    const int u = source.areaSamplesU, v = source.areaSamplesV;
    if (source.areaType == VN_AREA_RECTANGLE) {
        // The rectangle is given by half of two adjacent edges. Corners (0,0,0), (4,0,0) and
        // (4,2,0) in camera space give a = (2,0,0) and b = (0,1,0); the fourth corner isn't read.
        const VN_Vector a = (corner(1) - corner(0)) * 0.5f, b = (corner(2) - corner(1)) * 0.5f;
        VN_mrpipeFPRINTF("\trectangle\t%f %f %f %f %f %f %d %d\n", a.x, a.y, a.z, b.x, b.y, b.z, u, v);
    } else if (source.areaType == VN_AREA_SPHERE) {
        // The radius is written as it is, so a scale in toCamera doesn't change it.
        VN_mrpipeFPRINTF("\tsphere\t\t%f %d %d\n", shape[0], u, v);
    } else if (source.areaType == VN_AREA_DISK) { // its normal, then its radius
        // The first three numbers are a direction, not a place. Subtracting the transformed zero
        // point removes the translation, which would otherwise tilt the normal.
        const VN_Vector normal = vn_unitVector(corner(0) - vn_transformedPoint({0, 0, 0}, toCamera));
        VN_mrpipeFPRINTF("\tdisc\t\t%f %f %f %f %d %d\n", normal.x, normal.y, normal.z, shape[3], u, v);
    }
}

static void writeLight(const vn_TracedScene &scene, const vn_TracedLight &traced, const float toCamera[4][4],
                       bool withShaders)
{
    const light &source = *traced.source;
    const bool hasPosition = vn_lightHasPosition(&source);
    const VN_Vector position = vn_transformedPoint(source.position, toCamera);
    VN_Vector direction{};
    if (source.type != VN_LIGHT_POINT)
        direction = vn_unitVector(vn_transformedPoint(source.interest, toCamera) - position);

    std::string function;
    // Without shaders, or if the light has none, the tracer's own shader for its kind is named
    // instead.
    __VN_UDF *shader =
        withShaders ? vn_tracedShader(scene.dict, traced.elem, chapters::lightShaders, &function) : nullptr;
    if (!shader)
        function = std::string(vn_miText.vant_prefix) + "_" + kindOf(source);
    VN_mrpipeFPRINTF("light \"%s\" %s (\n", traced.name.c_str(), vn_sceneQuoted(function).c_str());

    vn_writeShaderParameters(scene.dict, shader, [&] { writeParameters(source, direction); });
    // The own parameters end without comma or line break, so the break comes first here.
    VN_mrpipeFPRINTF("\n\t)\n");

    if (hasPosition && source.area)
        writeArea(source, toCamera);
    // A light with a position is placed by its origin; its direction, if it is a spot, is among
    // the parameters of the shader.
    const VN_Vector &vector = hasPosition ? position : direction;
    VN_mrpipeFPRINTF(hasPosition ? "\torigin\t\t%f %f %f\n" : "\tdirection\t%f %f %f\n", vector.x, vector.y,
                     vector.z);
    VN_mrpipeFPRINTF("end light\n\n");
}

// Scenes without lights get one above the right shoulder of a new camera.
static void writeDefaultLight(const float toCamera[4][4])
{
    const VN_Vector origin = vn_transformedPoint({100, 100, 100}, toCamera);
    // The light lists of materials use this same name, "default", when the scene has the default
    // light.
    VN_mrpipeFPRINTF("light \"default\" \"%s_point\" (\n\t\"color\"  1.0 1.0 1.0,\n\t\"factor\" 1.0\n\t)\n",
                     vn_miText.vant_prefix);
    VN_mrpipeFPRINTF("\torigin   %f %f %f\nend light\n\n", origin.x, origin.y, origin.z);
}

void vn_writeLights(const vn_TracedScene &scene, const float toCamera[4][4], bool withShaders)
{
    if (scene.hasDefaultLight)
        writeDefaultLight(toCamera);
    for (const vn_TracedLight &traced : scene.lights)
        writeLight(scene, traced, toCamera, withShaders);
}
