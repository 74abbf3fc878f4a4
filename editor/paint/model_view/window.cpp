// The window that shows the painted model, and its textures there

#include <algorithm>

#include "core/database/elemdict.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/picture/picture.h"
#include "core/system/vector.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "editor/paint/clips.h"
#include "editor/paint/model_view/parts.h"
#include "editor/view/shading_dialog.h"
#include "platform/gl/gl.h"

vn_ModelView vn_modelView;

vn_InModelView::vn_InModelView() : before(gl::winget())
{
    gl::winset(vn_modelView.window);
    VN_camPerspective(&vn_modelView.camera, &vn_modelView.look);
    const vn_PaintClip *clip = vn_paintSession->clip;
    vn_modelView.shared.topTexture = clip ? clip->texture : nullptr;
}

vn_InModelView::~vn_InModelView()
{
    gl::winset(before);
}

const float (*vn_paintedModelMatrix(const __VN_Model *model))[4]
{
    return model->latdep ? model->latdep->gmat : model->gmat;
}

// ---- The window

// Shows only the model, lit from the camera and without the scene's other drawing options.
static void beginLook()
{
    VN_GraphicProps &look = vn_modelView.look;
    const bool isFirst = !look.glbVar;
    if (isFirst) {
        VN_GpropsInit(&look);
        look.glbVar = &vn_modelView.shared;
        look.headLight = 1;
        look.paintMode = 1; // the shading dialog then greys what this view doesn't have
        look.icons = 0;
        look.optimize = 0;      // a single model is fast enough
        look.stopFct = nullptr; // don't interrupt the drawing during a stroke
        look.texture = {.active = 1, .selected = 0, .video = 0};
        look.material = {.shade = 1, .matte = 0};
    }
    look.camera = &vn_modelView.camera;
}

bool vn_3Dopen(const VN_Irect &area)
{
    const int before = gl::winget();
    if (vn_modelView.window >= 0 || before <= 0)
        return false;

    vn_modelView.window = gl::swinopen(before);
    if (vn_modelView.window < 0)
        return false;
    gl::winposition(area.xmin, area.xmax, area.ymin, area.ymax);
    gl::reshapeviewport();
    gl::RGBmode();
    gl::doublebuffer();
    gl::zbsize(24);
    gl::gconfig();
    gl::mmode(gl::MVIEWING);

    beginLook();
    VN_resetCamera(&vn_modelView.camera, VN_CAMERA_PERSPECTIVE);
    vn_modelView.camera.aspect =
        float(area.xmax - area.xmin + 1) / float(std::max(area.ymax - area.ymin + 1, 1));
    VN_glStateInit(vn_currentDict(), &vn_modelView.look);
    gl::winset(before);
    return true;
}

void vn_closeModelView()
{
    if (vn_modelView.window < 0)
        return;

    // Materials and textures were defined for this window, so the scene's views must define them again.
    VN_matReset(vn_currentDict(), &vn_modelView.look);
    VN_txtReset(vn_currentDict(), &vn_modelView.look);
    gl::winclose(vn_modelView.window);
    vn_modelView.window = -1;
}

void vn_paintShadingDialog()
{
    VN_dialogHardShade(&vn_modelView.look);
    vn_paintAllTextures3D();
    vn_paintElemDraw();
}

// ---- Textures

// Copies the part of the picture that the texture shows. Large pictures are reduced, as the texture is updated during
// strokes.
static VN_PictureRGBA *copyShownPart(const vn_PaintClip &clip)
{
    constexpr int LARGEST = 1024;

    const vn_PaintPicture &picture = clip.picture;
    const vn_PaintArea area = vn_paintCroppedArea(clip);
    const int width = area.width(), height = area.height();
    VN_PictureRGBA *part = VN_PictureRGBAAllocate(std::min(width, LARGEST), std::min(height, LARGEST));
    if (!part)
        return nullptr;

    std::vector<int> columns(size_t(part->width));
    for (int x = 0; x < part->width; ++x)
        columns[size_t(x)] = area.x0 + int((int64_t(2 * x + 1) * width) / (2 * part->width));
    for (int y = 0; y < part->height; ++y) {
        const int row = area.y0 + int((int64_t(2 * y + 1) * height) / (2 * part->height));
        const uint32_t *from = &picture.pixels[size_t(row) * size_t(picture.width)];
        uint32_t *to = part->pixels + int64_t(y) * part->width;
        for (int x = 0; x < part->width; ++x)
            to[x] = from[columns[size_t(x)]];
    }
    return part;
}

void vn_paintClipTexture3D(const vn_PaintClip &clip)
{
    if (vn_modelView.window < 0 || !clip.texture || !vn_modelView.look.texture.active)
        return;

    const int before = gl::winget();
    gl::winset(vn_modelView.window);
    if (!clip.picture) { // uses the picture in the texture's file
        VN_txtDefineList(vn_currentDict(), 1, &clip.texture->glTexId, &vn_modelView.look);
    } else if (VN_PictureRGBA *part = copyShownPart(clip)) {
        vn_txtDefinePicture(clip.texture, part, vn_modelView.look);
    }
    gl::winset(before);
}

void vn_paintAllTextures3D()
{
    for (const vn_PaintClip &clip : vn_paintSession->clips)
        vn_paintClipTexture3D(clip);
}

// ---- Drawing

// Always draws an edge in the same direction, so that both polygons that share it draw the same pixels.
static void drawEdge(const VN_Vector &a, const VN_Vector &b)
{
    const bool isTurned = a.x != b.x ? a.x > b.x : a.y != b.y ? a.y > b.y : a.z > b.z;
    gl::bgnline();
    gl::v3f(isTurned ? &b.x : &a.x);
    gl::v3f(isTurned ? &a.x : &b.x);
    gl::endline();
}

static void drawMarks()
{
    constexpr uint32_t RED = 0xff0000ff, GREEN = 0xff00ff00;

    gl::linewidth(2);
    gl::cpack(RED);
    for (const vn_ViewPoly *polygon : vn_listTagged.polygons) {
        gl::setlinestyle(polygon->isSelected ? 0 : 1);
        const std::vector<vn_ViewVertex> &corners = polygon->vertices;
        for (size_t i = 0, first = 0; i < corners.size(); ++i) {
            const bool ends = corners[i].endsLoop || i + 1 == corners.size();
            drawEdge(corners[i].position, corners[ends ? first : i + 1].position);
            if (ends)
                first = i + 1;
        }
    }
    gl::setlinestyle(0);
    gl::cpack(GREEN);
    for (const vn_ViewVertex *vertex : vn_listTagged.vertices)
        drawEdge(vertex->position, vertex->markEnd);
    gl::linewidth(1);
}

void vn_paintElemDraw()
{
    if (vn_modelView.window < 0)
        return;

    VN_GraphicProps *look = &vn_modelView.look;
    VN_ElemDict *dict = vn_currentDict();
    vn_refreshCoordinates();

    const vn_InModelView current;
    VN_glClear(look);
    VN_lightDefineAll(dict, look);
    VN_matDefineAll(dict, look);
    VN_zbuffers(1);
    VN_glLighting(1);
    gl::displacepolygon(1);
    VN_elemDraw(dict, vn_paintSession->element, chapters::models, /*setCamera=*/0, /*recurse=*/0, look);
    gl::displacepolygon(0);
    vn_modelView.shared.curMatId = vn_modelView.shared.curTxtId = -1;

    VN_glLighting(0);
    drawMarks();
    gl::swapbuffers();
}
