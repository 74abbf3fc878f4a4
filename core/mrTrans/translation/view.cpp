// Writes the view: the camera, the output pictures, and how rays are traced. Most lines are settings of the render.

#include <math.h>
#include <stdlib.h>

#include <algorithm>
#include <memory>
#include <string>

#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/scene_text.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/mrTrans/translation/camera_space.h"
#include "core/mrTrans/translation/shader_parameters.h"
#include "core/mrTrans/translation/statements.h"
#include "core/system/vector_operators.h"

// Prints one mental ray view statement as text, piece by piece, through VN_mrpipeFPRINTF.
// vn_writeView works out the depth of field first, since both the output shaders and the lens
// shaders may need it, and then calls the helpers in the order in which their lines must appear.
// The flags collected from the output shaders travel on to the sampling, which has to deliver the
// data they ask for. The camera matrix comes last, inverted. Nothing is kept between calls, so the
// result depends on the arguments, the shader prefix and one environment variable.
static const char *onOff(bool on)
{
    return on ? "on" : "off";
}

// Builds the matrix from world to camera space for row vectors: the axes stand in the columns and
// the translation in the last row. The camera looks along its negative z axis. With the camera at
// (0, 0, 5) and its interest at the origin, backward is (0, 0, 1) and the last row is (0, 0, -5,
// 1), so the interest lands at z = -5.
void vn_tracedCameraMatrix(const VN_Camera *camera, float toCamera[4][4])
{
    const VN_Vector backward = vn_unitVector(camera->position - camera->interest);
    const VN_Vector side = cross({0, 1, 0}, backward);
    // The cross product is (backward.z, 0, -backward.x), which vanishes when the camera looks
    // straight up or down. The x axis then serves as right, because a zero vector has no direction
    // to normalize.
    const VN_Vector right = side.x != 0 || side.z != 0 ? vn_unitVector(side) : VN_Vector{1, 0, 0};
    const VN_Vector up = cross(backward, right), position = -camera->position;
    const float lookAt[4][4] = {{right.x, up.x, backward.x, 0},
                                {right.y, up.y, backward.y, 0},
                                {right.z, up.z, backward.z, 0},
                                {dot(position, right), dot(position, up), dot(position, backward), 1}};

    // The angles are negated because the world turns the opposite way to the camera. The roll
    // about z applies in both modes, but the other two angles would be added to the aim at the
    // interest if they weren't zeroed here.
    const bool isTurned = camera->orientMode != 0; // oriented by angles, not by its interest
    const VN_Vector angles = {isTurned ? -camera->rotation.y : 0, isTurned ? -camera->rotation.x : 0,
                              -camera->rotation.z};
    float turn[4][4];
    VN_matrixXyzRotation(&angles, turn);
    VN_matrixMultiply(lookAt, turn, toCamera);

    // If the projection plane is off centre, points are shifted in proportion to their distance.
    if (camera->projPlaneActive) {
        // The shift adds z * offset / distance to x and y. With an offset of 2 and a distance of
        // 10, a point at x = 2, z = -10 moves to 2 - 10 * 0.2 = 0, so the centre of the plane
        // comes to lie on the axis. The distance must not be 0.
        float shift[4][4];
        VN_matrixCopy(VN_identite, shift);
        shift[2][0] = camera->projPlaneOffset[0] / camera->projPlaneDistance;
        shift[2][1] = camera->projPlaneOffset[1] / camera->projPlaneDistance;
        VN_matrixMultiply(toCamera, shift, toCamera);
    }
}

// ---- The lens

// Front, top, right and orthographic views are parallel projections; all others have a perspective.
static bool isPerspective(const VN_Camera &camera)
{
    return camera.viewType != VN_VIEW_FRONT && camera.viewType != VN_VIEW_TOP &&
           camera.viewType != VN_VIEW_RIGHT && camera.viewType != VN_VIEW_ORTHOGRAPHIC;
}

// The width of the film, in the unit of the focal length
static double apertureOf(const VN_Camera &camera, const VN_RenControl &control)
{
    // A parallel view has no opening angle: fov is used as a size here and scales the width
    // directly, without a tangent.
    if (!isPerspective(camera))
        return camera.fov * 1.175;
    // By similar triangles, the film is to the focal length as the plane is to its distance: a
    // plane 4 wide at distance 10 with a focal length of 5 gives a film 2 wide.
    if (camera.projPlaneActive)
        return double(camera.focalLength) * camera.projPlaneWidth / camera.projPlaneDistance;
    // fov is the vertical angle in radians, so the height of the film comes first and the
    // proportions of the picture turn it into a width. For 90 degrees, focal length 1, 200 x 100
    // pixels and ratio 1, the height is 2 and the width 4. The factor 2.0 also keeps xres / yres
    // from being an integer division.
    return tan(camera.fov / 2) * (camera.focalLength * 2.0 * control.xres / control.yres) * control.ratio;
}

namespace
{
// Depth of field: the distance of the focal plane, and the radius of the lens opening
struct Lens {
    bool isUsed;
    float plane, radius;

    // Without depth of field both numbers stay 0, which matters because writeLens can still print
    // them for a shader that takes the default values.
    Lens(const VN_Camera &camera, const VN_RenControl &control)
        : isUsed(camera.dofType == VN_DOF_LENS || camera.dofType == VN_DOF_EXPLICIT), plane(0), radius(0)
    {
        if (camera.dofType == VN_DOF_EXPLICIT) {
            // The plane lies midway between the two limits and is negative because the camera
            // looks along -z: limits of 4 and 10 give -7.
            plane = -(camera.farFocus + camera.nearFocus) / 2;
            // maxCoc is divided by the width in pixels to get a share of the picture, and the film
            // width turns this share into a length on the film.
            radius = float(camera.maxCoc / control.xres * apertureOf(camera, control));
        } else if (camera.dofType == VN_DOF_LENS) {
            plane = -camera.focusDistance;
            radius = float(camera.focalLength / 2 / camera.fStop * 0.0032834); // half of the opening, in feet
        }
    }
};
} // namespace

// Calls apply(shader, its function) for all active shaders of the output or of the lens
template <class Apply>
static void forShaders(__VN_UDF *const *shaders, int count, Apply apply)
{
    // A null array counts as empty, whatever count says. A shader whose name can't be read is
    // skipped like a disabled one, so apply always gets a usable function name, already quoted for
    // the scene.
    for (int i = 0; shaders && i < count; ++i) {
        char name[256];
        if (shaders[i] && VN_udfIsEnabled(shaders[i]) && !VN_udfIsInternal(shaders[i]) &&
            VN_udfGetShaderName(shaders[i], name, sizeof name))
            apply(shaders[i], vn_sceneQuoted(name));
    }
}

static void writeLens(VN_ElemDict *dict, const VN_RenControl &control, const Lens &lens, bool blursInOutput,
                      int frame)
{
    // Only one of the two methods may blur: if the output shader of writeBlurInOutput does it, a
    // lens shader as well would blur the picture twice.
    if (lens.isUsed && !blursInOutput)
        VN_mrpipeFPRINTF("\tlens \"lens_depth_of_field\" (\"plane\" %f, \"radius\" %f)\n", lens.plane,
                         lens.radius);
    forShaders(control.tracer.mrlenshd, control.tracer.mrnlnshd,
               [&](__VN_UDF *shader, const std::string &name) {
                   VN_mrpipeFPRINTF("\tlens %s (\n", name.c_str());
                   // A shader that uses the defaults gets the plane and radius ahead of its own
                   // parameters, even when the blur is done in the output.
                   if (VN_udfUseDefault(shader))
                       VN_mrpipeFPRINTF("\t\"vn_default\" {\n\t\t\"plane\" %f,\n\t\t\"radius\" %f },\n",
                                        lens.plane, lens.radius);
                   VN_udfOutputToMI(dict, shader, frame);
                   VN_mrpipeFPRINTF("\t)\n");
               });
}

// ---- Pictures

static void writeBlurInOutput(const VN_Camera &camera, const Lens &lens)
{
    // With explicit limits, everything between near and far is meant to be sharp; otherwise both
    // are the focus distance, and the sharp range shrinks to one plane. Unlike lens.plane, these
    // distances are written as they are, not negated.
    const bool isExplicit = camera.dofType == VN_DOF_EXPLICIT;
    VN_mrpipeFPRINTF("\toutput \"rgba,z\" \"out_depth_of_field\" (\n");
    VN_mrpipeFPRINTF("\t\t\"near\"\t %f,\n", isExplicit ? camera.nearFocus : camera.focusDistance);
    VN_mrpipeFPRINTF("\t\t\"far\"\t %f,\n", isExplicit ? camera.farFocus : camera.focusDistance);
    // maxCoc is a diameter and "max" a radius in whole pixels, so the half is cut off: 7 becomes
    // 3.
    VN_mrpipeFPRINTF("\t\t\"radius\" %f,\n\t\t\"max\"\t %d\n\t)\n", lens.radius, int(camera.maxCoc / 2));
}

// Writes the output shaders. Returns all flags of data that they need for each pixel
static int writeOutputShaders(VN_ElemDict *dict, const VN_MentalRay &tracer, int frame)
{
    int allFlags = 0;
    forShaders(tracer.mroutshd, tracer.mrnotshd, [&](__VN_UDF *shader, const std::string &name) {
        const int flags = VN_udfGetOutputBufferFlags(shader);
        // The type string names the channels that the shader wants: 16-bit colours with depth give
        // "rgba_16,z". If both colour flags are set, floating point wins.
        VN_mrpipeFPRINTF("\toutput \"rgba%s%s%s%s\" %s(\n",
                         flags & VN_SHADEROUT_RGBA_FLOAT ? "_fp"
                         : flags & VN_SHADEROUT_RGBA16   ? "_16"
                                                         : "",
                         flags & VN_SHADEROUT_DEPTH ? ",z" : "", flags & VN_SHADEROUT_NORMALS ? ",n" : "",
                         flags & VN_SHADEROUT_TAGS ? ",tag" : "", name.c_str());
        VN_udfOutputToMI(dict, shader, frame);
        VN_mrpipeFPRINTF("\t)\n");
        // One picture serves all shaders, so their needs are joined. writeSampling looks for the
        // tag flag in the result.
        allFlags |= flags;
    });
    return allFlags;
}

static void writePictures(const VN_RenControl &control, int frame, int field)
{
    const VN_MentalRay &tracer = control.tracer;
    // Both strings belong to this function once returned, and free is their deleter because they
    // are C strings. A null pointer is allowed for either one.
    const std::unique_ptr<char, void (*)(void *)> name(
        VN_buildPicFileName(control.rleprefx, frame, control.onfields, field, /*withSuffix=*/0), free);
    const std::unique_ptr<char, void (*)(void *)> suffix(VN_getRenderImgSuffix(tracer.mrsubtop), free);
    const auto output = [&](const std::string &type, const std::string &ending) {
        // The name was built without a suffix because each kind of picture adds its own: "a"
        // becomes "a.Zpic" for depth and "a.norm" for normals. The endings keep the files of one
        // frame apart.
        const std::string file = std::string(name ? name.get() : "") + "." + ending;
        VN_mrpipeFPRINTF("\toutput %s %s\n", type.c_str(), vn_sceneQuoted(file).c_str());
    };

    const std::string format = suffix ? suffix.get() : "pic";
    // A contour picture takes the place of the normal colour picture, while depth and normals can
    // be written beside either.
    if (!tracer.mrcont)
        output("\"" + format + "\"", format);
    if (tracer.mrzpic)
        output("\"Zpic\"", "Zpic");
    if (tracer.mrnormal)
        output("\"nt\"", "norm");
    if (tracer.mrcont) {
        output("\"contour\" \"pic\"", "pic");
        VN_mrpipeFPRINTF("\tcontour on\n\tcontour line width %f\n\tcontour depth %f\n", tracer.mrlinwid,
                         tracer.mrcontdp);
    }
}

static void writeWindow(const VN_RenControl &control)
{
    // Without a window statement the whole picture is rendered.
    if (!control.prvsbfrm && !control.rndsbfrm)
        return;
    // Rounds to the nearest pixel. The left and bottom values count from the origin, but the right
    // and top ones are margins from the far edge: with 640 pixels and 0.25 on both sides, the
    // window runs from 160 to 480.
    const auto pixel = [](float fraction, int size) { return int(fraction * float(size) + 0.5f); };
    VN_mrpipeFPRINTF("\twindow %d %d %d %d\n", pixel(control.lftsfo, control.xres),
                     pixel(control.botsfo, control.yres), pixel(1 - control.rgtsfo, control.xres),
                     pixel(1 - control.topsfo, control.yres));
}

// ---- Rays

static void writeSampling(const VN_MentalRay &tracer, int neededData)
{
    const bool makesDepth = tracer.mrzpic || tracer.mrnormal;
    // Without antialiasing the user's own sample limits are not read at all.
    if (!tracer.mrantali) {
        VN_mrpipeFPRINTF("\trecursive off\n\tadaptive off\n\tsamples 1\n");
        VN_mrpipeFPRINTF("\tmin samples %d\n\tmax samples -1\n", makesDepth ? 0 : -2);
        return;
    }

    // Tags can't be averaged, so each pixel needs a sample of its own.
    const bool hasTags = neededData & VN_SHADEROUT_TAGS;
    // Sample numbers are exponents of four: 0 is one sample for each pixel, 1 is four, and -1 is
    // one for four pixels. With tags, a limit of -1 is therefore raised to 0.
    const int maxSamples = hasTags ? std::max(tracer.mrmaxsmp, 0) : tracer.mrmaxsmp;
    // The minimum stays within three steps of the maximum: limits of -2 and 2 give max(-2, 2 - 3)
    // = -1. With tags it starts from 0 instead of the user's minimum.
    int minSamples = std::max(hasTags ? 0 : tracer.mrminsmp, maxSamples - 3);
    // Depth and normals need a real value in each pixel, not one spread from a neighbour.
    if (makesDepth)
        minSamples = std::max(minSamples, 0);
    VN_mrpipeFPRINTF("\trecursive %s\n\tadaptive %s\n", onOff(tracer.mradapt), onOff(tracer.mradapt));
    VN_mrpipeFPRINTF("\tmin samples %d\n\tmax samples %d\n\tsamples %d\n", minSamples, maxSamples,
                     std::max(maxSamples, 1));
}

static void writeRays(const VN_RenControl &control, const VN_Camera &camera, int neededData)
{
    const VN_MentalRay &tracer = control.tracer;
    // Contours force ray classification, even if the user has chosen the other method.
    if (tracer.mrameth == 0 || tracer.mrcont)
        VN_mrpipeFPRINTF(
            "\tacceleration ray classification\n\tsubdivision %d %d \n\tsubdivision memory %d \n",
            tracer.mrprimrc, tracer.mrsecrc, tracer.mrmlimrc);
    else
        VN_mrpipeFPRINTF("\tacceleration spatial subdivision\n\tmax size %d\n\tmax depth %d\n",
                         tracer.mrbspsiz, tracer.mrbspdep);
    const char *const filter = tracer.mrfiltt == 2   ? "gauss"
                               : tracer.mrfiltt == 4 ? "box"
                               : tracer.mrfiltt == 8 ? "triangle"
                                                     : nullptr;
    // Any other number prints no filter statement and leaves the choice to the renderer.
    if (filter)
        VN_mrpipeFPRINTF("\tfilter %s  %f %f\n ", filter, tracer.mrfiltw, tracer.mrfilth);
    writeSampling(tracer, neededData);

    VN_mrpipeFPRINTF("\tgamma %f\n", tracer.mrgamma);
    VN_mrpipeFPRINTF("\tcontrast %f %f %f\n", tracer.mrcontrr, tracer.mrcontrg, tracer.mrcontrb);
    VN_mrpipeFPRINTF("\ttrace depth %d %d\n", tracer.mrtrcdpr, tracer.mrtrcdpt);
    // The near plane must stay in front of the eye, so zero and negative values are raised to a
    // tiny distance.
    VN_mrpipeFPRINTF("\tclip %f %f\n", std::max(camera.nearPlane, 0.0001f), camera.farPlane);
    VN_mrpipeFPRINTF("\tface %s\n", tracer.mrface == 3 ? "both" : tracer.mrface == 1 ? "front" : "back");
    // Shadows need both switches, the one of the render and the one of the ray tracer.
    VN_mrpipeFPRINTF("\tshadow %s\n", onOff(control.doshadow && tracer.mrshadow));
    VN_mrpipeFPRINTF("\ttrace %s\n\tdesaturate %s\n", onOff(tracer.mrtrace), onOff(tracer.mrdesat));
    VN_mrpipeFPRINTF("\tdither %s\n", onOff(control.dither));
}

// ---- Fog

static void writeLayeredFog(const VN_Fog &fog)
{
    VN_mrpipeFPRINTF("\tvolume \"%s_layered_fog\" (\n", vn_miText.vant_prefix);
    VN_mrpipeFPRINTF("\t\t\"start\"\t\t%f,\n\t\t\"stop\"\t\t%f,\n", fog.fostrt, fog.fostop);
    VN_mrpipeFPRINTF("\t\t\"base\"\t\t%f,\n\t\t\"thickness\"\t%f,\n", fog.fobase, fog.fothick);
    VN_mrpipeFPRINTF("\t\t\"density\"\t%f,\n\t\t\"fogcolor\"\t%f %f %f\n\t)\n", fog.fodens, fog.fored,
                     fog.fogreen, fog.foblue);
}

static void writeFade(VN_ElemDict *dict, const VN_RenControl &control)
{
    const VN_Fade &fade = control.fade;
    const VN_MentalRay &tracer = control.tracer;
    // The fade is at least 1 long, so that the rate below has a usable divisor even if stop is at
    // or before start: 10 and 10 give an end of 11.
    const float end = std::max(fade.fdstop, fade.fdstrt + 1);
    // The opacity reached at the end, spread over the distance: a transparency of 0.2 from 10 to
    // 18 gives 0.8 / 8 = 0.1 for each unit.
    const float rate = std::clamp(1 - fade.fdtransp, 0.0f, 1.0f) / (end - fade.fdstrt);
    __VN_UDF *shader = nullptr;
    std::string function = std::string("\"") + vn_miText.vant_prefix + "_fog\"";
    // The single atmosphere shader is passed as an array of one, to get the same tests as the
    // others. If it is missing or inactive, shader stays null and the built-in fog function is
    // used.
    forShaders(&tracer.mratmshd, 1, [&](__VN_UDF *atmosphere, const std::string &name) {
        shader = atmosphere;
        function = name;
    });

    VN_mrpipeFPRINTF("\tvolume %s (\n", function.c_str());
    vn_writeShaderParameters(dict, shader, [&] {
        // In the tracer's fog fields 0 means not set, and the value of the fade is taken. A start
        // of exactly 0 can thus come only from the fade itself.
        VN_mrpipeFPRINTF("\t\t\"start\"    %f,\n", tracer.mrfogstrt != 0 ? tracer.mrfogstrt : fade.fdstrt);
        VN_mrpipeFPRINTF("\t\t\"stop\"     %f,\n", tracer.mrfogstop != 0 ? tracer.mrfogstop : end);
        VN_mrpipeFPRINTF("\t\t\"rate\"     %f,\n", tracer.mrfograte != 0 ? tracer.mrfograte : rate);
        VN_mrpipeFPRINTF("\t\t\"transmit\" %f %f %f", fade.fdred, fade.fdgreen, fade.fdblue);
    });
    VN_mrpipeFPRINTF("\t)\n");
}

// ---- The statement

void vn_writeView(VN_ElemDict *dict, const VN_RenControl &control, const VN_Camera *camera, int frame,
                  int field)
{
    const VN_MentalRay &tracer = control.tracer;
    // Only the presence of the variable counts; even an empty value switches the blur to the
    // output.
    const bool blursInOutput = getenv("VN_OUTPUT_DOF") != nullptr;
    const Lens lens(*camera, control);

    VN_mrpipeFPRINTF("view\n");
    if (lens.isUsed && blursInOutput)
        writeBlurInOutput(*camera, lens);
    // mental ray runs output statements in the order they are written, so the shaders must precede
    // the files to have an effect on them.
    const int neededData = writeOutputShaders(dict, tracer, frame);
    writePictures(control, frame, field);
    writeLens(dict, control, lens, blursInOutput, frame);

    if (isPerspective(*camera))
        VN_mrpipeFPRINTF("\tfocal %f\n", camera->focalLength);
    else
        VN_mrpipeFPRINTF("\tfocal infinity\n");
    if (tracer.mrshtspd != 0 && tracer.mrmotblr)
        VN_mrpipeFPRINTF("\tshutter %f\n", tracer.mrshtspd);
    VN_mrpipeFPRINTF("\taperture %f\n", apertureOf(*camera, control));
    // The aspect is that of the picture, not of a pixel: 720 x 486 with a ratio of 0.9 gives
    // 1.333. The casts avoid an integer division.
    VN_mrpipeFPRINTF("\taspect %f\n", camera->projPlaneActive
                                          ? camera->projPlaneWidth / camera->projPlaneHeight
                                          : float(control.xres) / float(control.yres) * control.ratio);
    VN_mrpipeFPRINTF("\tresolution %d %d\n", control.xres, control.yres);
    writeWindow(control);
    writeRays(control, *camera, neededData);
    // Only one volume statement is written, and the layered fog takes precedence over the fade.
    if (control.fog.fogactiv)
        writeLayeredFog(control.fog);
    else if (control.fade.fadactiv)
        writeFade(dict, control);

    float toCamera[4][4], m[4][4];
    vn_tracedCameraMatrix(camera, toCamera);
    // The inverse leads from camera space back to the world, so its last row is the position of
    // the camera. The last column is printed as constants, since the matrix has no perspective
    // part.
    vn_inverseTransform(toCamera, m);
    for (int i = 0; i < 4; ++i)
        VN_mrpipeFPRINTF("%s%f %f %f %s\n", i == 0 ? "\ttransform " : "\t\t  ", m[i][0], m[i][1], m[i][2],
                         i == 3 ? "1.0" : "0.0");
    VN_mrpipeFPRINTF("end view\n\n");
}
