#pragma once

#include <string>
#include <vector>

#include "core/matter/udf.h"
#include "editor/ui/dialog/follower.h"
#include "editor/ui/dialog/record_dialog.h"

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;
struct VN_CropView;

// The page for the settings of a 2D texture. It contains a copy of the texture, its picture with the crop box, and its
// effects on the material. The editor decides what the copy is used for.
class vn_Texture2DPage
{
  public:
    // model: the model with the texture, or null
    vn_Texture2DPage(__VN_Dialog *dialog, __VN_Model *model, const __VN_Material *material);
    vn_Texture2DPage(const vn_Texture2DPage &) = delete;
    ~vn_Texture2DPage();

    void load(__VN_LclMap *texture); // makes a copy; null: of a new texture
    __VN_LclMap *texture() const { return work; }
    bool hasPicture() const; // false: no name is set
    bool storeNames();       // false: the name of the shader was refused
    void store();
    void draw();
    bool handle(int item); // false: the item doesn't belong to the page

    bool isChosen = false; // the user has chosen another picture since load()

  private:
    static int changed(__VN_Dialog *);
    void show();
    void grey();
    void showPicture(bool force);
    bool loadPicture(bool force);
    void showCrop(bool isDrawn); // isDrawn false: the picture isn't on the screen yet
    void setCropFromNumbers(bool isDrawn);
    void showShader();
    void drawTiles();
    VN_Irect areaOfView() const; // in the window of the dialog

    void replace(__VN_LclMap *settings);
    void choosePicture(const std::string &chosen);
    void browse();
    void read();
    void save();
    void askIfShaderMisfits(int formerMethod);
    void drag();
    void paint();
    void fitToZone();

    static vn_Texture2DPage *open;
    __VN_Dialog *dialog;
    vn_DialogFollower follower;
    __VN_Model *model;
    __VN_Model *surface; // limits the scale: the model or, without one, a surface that shows the texture
    VN_CropView *view;
    __VN_LclMap *work = nullptr, *source = nullptr;
    std::vector<vn_RecordField> fields;
    VN_UdfUiControls shader = {};
    int32_t frame, shownFrame = 0;
    int viewMode = 0;
    bool isFound = false; // the view shows the picture itself, not a replacement
};
