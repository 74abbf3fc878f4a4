#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/own_picture.h"
#include "core/matter/picture_path.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/picture/picture.h"
#include "core/system/errors.h"
#include "core/system/frame_file.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "samples/shapes.h"
#include "samples/usage.h"
#include "sceneapi/database.h"
#include "sceneapi/scene.h"

// Functions for programs that make scenes. Each adds one thing to the current scene, and throws an exception if it
// fails. Y points up.

namespace fs = std::filesystem;

inline void check(int status, const char *what)
{
    if (status != 0)
        throw std::runtime_error(std::string(what) + " failed with error " + std::to_string(status));
}

// ---- Pictures

// Writes a picture. colour(x, y) returns colours from 0 to 1; x and y are 0 to 1, from the upper left corner.
template <class Colour>
inline std::string writePicture(const fs::path &path, int side, Colour colour)
{
    std::vector<uint8_t> planes[3];
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const VN_Vector c = colour((x + 0.5) / side, (y + 0.5) / side);
            for (int k = 0; k < 3; ++k)
                planes[k].push_back(uint8_t(lround(255 * std::clamp((&c.x)[k], 0.0f, 1.0f))));
        }

    const auto size = int16_t(side);
    VN_Picture picture = {size, size, 1, 3, 0, planes[0].data(), planes[1].data(), planes[2].data(), nullptr};
    if (!VN_pictureWrite(path.c_str(), &picture, nullptr))
        throw std::runtime_error("can't write the picture " + path.string());
    return path;
}

// ---- Materials and textures

// Makes a material. To make a surface glow, set material->shadingModel = VN_SHADING_CONSTANT (core/matter/material.h):
// it then shows its colour even without light.
inline __VN_Material *newMaterial(const char *name, VN_Vector colour, float shine, float reflect = 0)
{
    __VN_Material *material = VN_materialAllocate();
    snprintf(material->name, sizeof material->name, "%s", name);
    material->ambient = material->diffuse = {colour.x, colour.y, colour.z, 0};
    material->specular = {shine, shine, shine, 0};
    material->reflect = reflect;
    VN_graflistAddData(vn_currentGrafList(), material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    return material;
}

// Adds a picture as a texture. Files in foreign formats are converted to the database.
inline __VN_LclMap *addPicture(__VN_Material *material, const std::string &picture, VN_T2dMethod method,
                               int repeats = 1)
{
    std::string own = vn_pictureInOwnFormat(picture, /*isNumbered=*/false);
    if (own.ends_with(".pic")) // textures name their pictures without suffix
        own.resize(own.size() - 4);
    if (own.empty() || !fs::exists(vn_frameFile(vn_picturePath(own) + ".pic")))
        throw std::runtime_error("can't take the picture " + picture);
    __VN_LclMap *texture = VN_textureAllocate();
    VN_strSet(&texture->name, fs::path(own).filename().c_str());
    VN_strSet(&texture->picName, own.c_str());
    texture->method = method;
    texture->uRepeat = texture->vRepeat = int16_t(repeats);
    VN_updTxt2dEffects(texture);
    VN_graflistAddData(vn_currentGrafList(), texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D, texture);
    VN_edModelSetLTexture2D(material, texture);
    VN_global2dMapInsert(texture, /*frame=*/1);
    return texture;
}

// ---- Models

// Makes a model at a place relative to its father, with angles in degrees. `show` adds a complete hierarchy to the
// scene.
inline __VN_Model *newModel(const char *name, VN_ModelType type, void *geometry, VN_Vector position,
                            VN_Vector angles = {}, __VN_Model *father = nullptr)
{
    __VN_Model *model = VN_modelAllocate(name);
    if (geometry)
        VN_modelAddDefinition(model, type, geometry);
    if (father)
        VN_modelCreateParentship(father, model);

    const VN_Vector scaling = {1, 1, 1}, rotation = angles * float(M_PI / 180);
    VN_modelSetState(model, &scaling, &rotation, &position);
    return model;
}

inline __VN_Model *show(__VN_Model *root, __VN_Material *material = nullptr)
{
    VN_graflistAddData(vn_currentGrafList(), root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    if (material)
        VN_materialAssociate(root, material);
    return root;
}

// Adds a background of paper: a floor that curves up into a wall.
inline void addRoom()
{
    const auto room = [](double u, double v) {
        const double distance = 40 * v - 14, turn = std::clamp(distance / 6, 0.0, M_PI / 2);
        return vector(60 * u - 30, 6 * (1 - cos(turn)) + std::max(0.0, distance - 3 * M_PI),
                      -std::min(distance, 0.0) - 6 * sin(turn));
    };
    show(newModel("room", VN_MODELTYPE_MESH, meshOver(1, 80, /*round=*/false, room), {}),
         newMaterial("paper", {0.62f, 0.64f, 0.66f}, 0));
}

// ---- Animation. Keys are stored in seconds, so call setFrames first

struct Key {
    int frame;
    float value; // degrees for rotations
};

inline fcurve *newCurve(VN_FcurveType type, void *object, VN_Interpolation interpolation,
                        const std::vector<Key> &keys)
{
    fcurve *curve = VN_fcurveAllocate(type, object);
    for (const Key &key : keys)
        VN_fcurveAddKey(
            curve, VN_fkeyFrameCreate(key.frame, key.value, /*slope=*/0, /*slopeFlags=*/0, interpolation));
    return curve;
}

inline void animate(__VN_Model *model, VN_FcurveType type, VN_Interpolation interpolation,
                    const std::vector<Key> &keys)
{
    __VN_Elem *elem = vn_elementOf(model);
    VN_edFcvAdd(newCurve(type, model, interpolation, keys), elem, chapters::models, elem->index);
}

// ---- Lights and camera

inline light *addLight(const char *name, VN_LightType type, VN_Vector position, VN_Vector colour, bool shadow)
{
    light *source = VN_lightAllocate(type);
    snprintf(source->name, sizeof source->name, "%s", name);
    source->position = position;
    source->colour = {colour.x, colour.y, colour.z, 0};
    source->shadowType = shadow ? VN_SHADOW_TRACED : VN_SHADOW_NONE;
    source->umbra = 0.1f;
    VN_graflistAddData(vn_currentGrafList(), source, VN_lightGetGrafType(source), VN_ADD_UNSELECTED);
    return source;
}

// Keeps the light inside a bulb. The bulb isn't lit by it, as it would cast a shadow on everything else.
inline void hangLight(light *source, __VN_Model *bulb)
{
    VN_itemSetConstraint(source, VN_lightGetGrafType(source), bulb, VN_GRAF_MODEL,
                         VN_REL_POSITION_CONSTRAINT);
    source->selective = 1;
    source->include = 0; // the chosen models are excluded
    vn_lightSetListed(source, bulb, true);
}

// Moves the planes of the camera apart if the scene is small or large: nothing is shown outside them.
inline void reachFor(VN_Camera *camera, float distance)
{
    if (distance > 0 && distance < 5)
        camera->nearPlane = std::min(camera->nearPlane, distance / 50);
    camera->farPlane = std::max(camera->farPlane, distance * 100);
}

inline void aim(VN_Vector from, VN_Vector at)
{
    VN_Camera *camera = VN_procData->camera;
    camera->position = from;
    camera->interest = at;
    camera->fov = float(M_PI / 5);
    reachFor(camera, length(at - from));
    VN_elemdictSetDirty(vn_elementOf(camera), /*dirty=*/1);
}

struct View {
    int frame;
    VN_Vector from, at;
};

// Moves the camera smoothly through these views.
inline void moveCamera(const std::vector<View> &views)
{
    aim(views.front().from, views.front().at);
    for (const View &view : views)
        reachFor(VN_procData->camera, length(view.at - view.from));
    const auto move = [&](int firstType, VN_Vector View::*member) {
        for (int axis = 0; axis < 3; ++axis) {
            std::vector<Key> keys;
            for (const View &view : views)
                keys.push_back({view.frame, (&(view.*member).x)[axis]});

            VN_Camera *camera = VN_procData->camera;
            __VN_Elem *elem = vn_elementOf(camera);
            VN_edFcvAdd(newCurve(VN_FcurveType(firstType + axis), camera, VN_INTERP_SPLINE, keys), elem,
                        chapters::cameras, elem->index);
        }
    };
    move(VN_FCV_CAMERA_POSITION_X, &View::from);
    move(VN_FCV_CAMERA_INTEREST_X, &View::at);
}

// ---- Scenes and databases

// Sets the scene's frames: 1 to `last`, 24 a second.
inline void setFrames(int last)
{
    VN_frameStart = VN_frameCurrent = 1;
    VN_frameEnd = last;
    VN_frameRate = 24;
    VN_defaultControl.rstrtfrm = 1;
    VN_defaultControl.rendfrm = int16_t(last);
}

// For motion blur, set VN_defaultControl.motnblur = 1 (core/matter/render/rencontrol.h). The shutter opens at the frame
// and stays open for VN_defaultControl.rwshtspd frames, 1 by default.

inline void setSize(int width, int height)
{
    VN_defaultControl.resautoy = 0;
    VN_defaultControl.xres = int16_t(width);
    VN_defaultControl.yres = int16_t(height);
    VN_procData->camera->customAspect = float(width) / float(height); // gives views the shape of renders
}

inline void save(int database, const QLN_Scene &scene, const char *name)
{
    check(QLN_sceneSetName(&scene, name), "naming a scene");
    check(QLN_sceneSave(&database, &scene), "saving a scene");

    int length = 0;
    check(QLN_databaseGetPathLength(database, &length), "finding the database");
    std::string path(length, 0);
    check(QLN_databaseGetPath(database, length + 1, path.data()), "finding the database");
    printf("Scene %s is in %s\n", name, path.c_str());
}

inline QLN_Scene newScene()
{
    QLN_Scene scene;
    check(QLN_sceneCreate(&scene), "making a scene");
    check(QLN_sceneSetCurrent(&scene), "making a scene");
    VN_defaultControl.dobkcull = 0; // renders both sides of surfaces, for tubes, bowls and turning cards
    return scene;
}

// The program is in the build folder, somewhere below the project's folder with the resources.
inline fs::path findResources()
{
    const fs::path program = fs::read_symlink("/proc/self/exe");
    for (fs::path folder = program.parent_path(); folder != folder.root_path(); folder = folder.parent_path())
        if (fs::exists(folder / "rsrc" / "Relations.rsrc"))
            return folder / "rsrc";
    throw std::runtime_error("the resource folder rsrc isn't above " + program.string());
}

inline int openDatabase(const fs::path &folder)
{
    int database, isThere = 0;
    QLN_databaseIsExistent(folder.c_str(), &isThere);
    if (isThere)
        check(QLN_databaseLoad(folder.c_str(), &database), "opening the database");
    else
        check(QLN_databaseNew(folder.parent_path().c_str(), folder.filename().c_str(), /*writeList=*/0,
                              &database),
              "making the database");
    int former, swapped;
    // Pictures are saved there, too
    check(QLN_databaseSwap(/*input=*/0, &database, &former, &swapped), "choosing the database");
    return database;
}

// The main function of such programs: opens the database that the argument names and calls `make`, which adds scenes.
// Returns the exit code.
inline int makeScenes(int count, char **arguments, const char *usage,
                      const std::function<void(int database, const fs::path &folder)> &make)
{
    if (const auto status = tellUsage(count, arguments, 1, 1, usage))
        return *status;

    try {
        fs::path folder = fs::absolute(arguments[1]).lexically_normal();
        if (!folder.has_filename()) // the path ends in "/"
            folder = folder.parent_path();
        fs::create_directories(folder.parent_path());
        VN_tellsProgress = 0; // only the names of the scenes are printed
        VN_errorSetOutputMode(VN_OUTPUT_STDERR);
        check(QLN_Init(findResources().c_str(), /*loadDatabases=*/0), "starting");
        VN_uniqueNameFlag = 0; // names are unique and need no numbers
        make(openDatabase(folder), folder);
    } catch (const std::exception &failure) {
        fprintf(stderr, "%s: %s\n", fs::path(arguments[0]).filename().c_str(), failure.what());
        return 1;
    }
    return 0;
}
