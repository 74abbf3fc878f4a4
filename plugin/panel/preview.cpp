/*
 * Draws one frame of the tool's scene with GL in place of a rendered picture. Draw brings the
 * scene to the wanted time, fits the first camera to the window, draws, and then undoes its
 * changes. The viewport and the matrix go back by explicit pops, the camera's ratio by the
 * destructor of FittedCamera when Draw ends.
 */
#include "plugin/panel/preview.h"

#include "platform/irix/plain_floats.h"
#include "plugin/lumacast.h"
#include "plugin/scene_moment.h"
#include "sceneapi/camera.h"
#include "sceneapi/graphic.h"
#include "sceneapi/scene.h"
#include "sceneapi/updatelist.h"

// Gives the scene's first camera the shape of the canvas while this object lives.
namespace
{

class FittedCamera
{
  public:
    FittedCamera(const QLN_Scene &scene, float pixelRatio) : scene(scene)
    {
        int count = 0, width, height;
        gl::getsize(&width, &height);
        if (QLN_sceneGetNbCameras(&scene, &count) != 0 || count < 1)
            return;

        std::vector<QLN_Elem> cameras(count);
        if (QLN_sceneGetCameras(&scene, count, cameras.data()) != 0)
            return;
        camera = cameras[0];
        hasCamera = true;
        // The old ratio is read before the new one is set, and the chain stops at the first
        // failure, so isChanged guarantees that formerRatio can be put back. A window of 500 by
        // 400 with pixel ratio 1 gives 1.25. Height 0 is left out because it would be the divisor.
        isChanged = height > 0 && QLN_cameraGetAspectRatio(&scene, &camera, &formerRatio) == 0 &&
                    QLN_cameraSetAspectRatio(&scene, &camera, pixelRatio * float(width) / float(height)) == 0;
    }
    FittedCamera(const FittedCamera &) = delete;
    FittedCamera &operator=(const FittedCamera &) = delete;
    ~FittedCamera()
    {
        if (isChanged)
            QLN_cameraSetAspectRatio(&scene, &camera, formerRatio);
    }

    // Null if the scene has no camera or its cameras could not be read.
    const QLN_Elem *element() const { return hasCamera ? &camera : nullptr; }

  private:
    const QLN_Scene &scene;
    QLN_Elem camera{};
    float formerRatio = 1;
    bool hasCamera = false, isChanged = false;
};

} // namespace

void DK_GLSceneDrawGraphic::Draw(int, float time)
{
    const irix::PlainFloats plain;
    // The cast drops fractions: time 12.7 asks for frame 12.
    const SceneMoment shown(tool.sceneFrame(static_cast<int>(time)));
    const QLN_Scene &scene = tool._scene;
    if (!tool._sceneLoaded || QLN_sceneSetCurrent(&scene) != 0 || QLN_updatelistClear(&scene) != 0 ||
        QLN_updatelistGet(&scene) != 0 || QLN_updatelistEvalScene(&scene, vn_shownTime(shown.frame)) != 0)
        return;

    VN_GraphicProps *props;
    if (QLN_gpropsAlloc(&props) != 0)
        return;

    gl::pushviewport();
    gl::pushmatrix();
    QLN_gpropsSetDisplayMode(props, display);
    QLN_gpropsSetTextureModel(props,
                              /*selected=*/0); // shows textures of all models, not only of selected ones
    const FittedCamera camera(scene, tool._pixelRatio);
    QLN_grStateInit(&scene, props);
    QLN_grClear(props);
    QLN_sceneDraw(&scene, camera.element(), props);
    gl::popmatrix();
    gl::popviewport();
    QLN_gpropsDispose(&props);
}
