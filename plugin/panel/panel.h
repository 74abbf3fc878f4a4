#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/hostkit/tool_gui.h"
#include "platform/viewkit/dialog.h"
#include "plugin/lumacast.h"
#include "plugin/panel/preview.h"
#include "plugin/panel/scene_browser.h"
#include "plugin/panel/setting_pages.h"
#include "plugin/panel/sub_region.h"
#include "plugin/panel/texture_page.h"

// The tool's panel in the host. Each control changes the tool's settings at once, and the host's images are then out of
// date. Text fields apply with Return or when the user leaves them. Dialogs of the "Set" buttons edit a copy of the
// settings (setting_pages.h), which Ok copies back.
//
// The panel is a library of its own, so that hosts that only render load no widgets. layout.cpp creates the widgets.
// Projects and the host's command line use the same settings, by the keys in settings_text.cpp; setting_use.cpp tells
// which settings have no effect in combination with the others.
class LumacastGUI : public DK_ToolGUI, private VkComponent
{
  public:
    explicit LumacastGUI(Lumacast *tool);
    ~LumacastGUI() override;

    Widget create(Widget parent, Widget) override; // if there is no scene, asks for one first
    Widget createExtraTabs(int, Widget, Widget parent) override;
    void update() override;

  private:
    // A toggle for one setting, which can have a separate value for the external ray tracer
    struct Switch {
        Widget toggle;
        int16_t LumacastSettings::*setting, LumacastSettings::*tracerSetting;
    };

    // ---- Layout

    void createSceneInfo();
    void createImageSize();
    void createAnimation();
    void createDrawMethods();
    void createGlobalSwitches();
    void createSettings();
    void createButtons();
    Widget createSwitch(Widget parent, const char *name, const char *text, const char *help,
                        int16_t LumacastSettings::*setting,
                        int16_t LumacastSettings::*tracerSetting = nullptr);

    // ---- The scene

    void prepareScene();
    bool loadSceneBrowser(Widget parent); // false: nothing was chosen
    void chooseScene();
    void refreshScene();
    void showScene(bool loaded);

    // ---- What the controls do

    void displaySceneInfo();
    void useCamera(int type);
    bool takeSize(Widget field, void (Lumacast::*set)(int), int LumacastSettings::*custom);
    bool takePixelRatio();
    void setSubRegion();
    void requestPart(); // asks the host for the part chosen by toggle and dialog
    void displayPart();
    void toggleStretch();
    bool takeStretchScale();
    void stretch(); // after a setting has changed
    enum : int { BLACK_FRAME, NEAREST_FRAME }; // what is shown before the first frame and after the last one
    void padWith(int shownFrame);
    void changeSwitch(const Switch &changed);
    template <class Page>
    void editIn(DialogT<Page> &dialog, const char *title, Widget toggle);
    void setAntiAliasing();
    void setDithering();
    void setMotionBlur();
    void setStretch();

    // ---- Preview instead of rendering

    void render(int method); // one of RenderMethod
    void preview(DK_GLSceneDrawGraphic::Display display);
    void showPreview();
    void hidePreview();

    bool isTraced() const { return tool._renderMethod == RENDER_RAY_TRACER; }

    Lumacast &tool;

    Widget sceneName, databasePath;
    Widget cameraToggles[3]; // by camera type
    Widget xRes, yRes, pixelRatio, toggleSubRegion;
    Widget toggleAnimStretch, scale, toggleLastFrame, toggleBlackFrame;
    Widget toggleRender, togglePreview, optionMenuRender, optionMenuPreview;
    Widget globalSwitches, settingsForm, toggleMotionBlur, toggleDithering, toggleAntiAliasing;
    std::vector<Switch> switches;

    DialogT<SceneBrowser> sceneBrowser{"Scene_Browser"};
    DialogT<AntiAliasingCtrl> antiAliasing{"Antialiasing_Controls"};
    DialogT<MRAntiAliasingCtrl> tracerAntiAliasing{"MentalRay_Antialiasing_Controls"};
    DialogT<DitheringCtrl> dithering{"Dithering_Controls"};
    DialogT<MotionBlurCtrl> motionBlur{"Motion_Blur_Controls"};
    DialogT<MRMotionBlurCtrl> tracerMotionBlur{"Mental_Ray_Motion_Blur_Controls"};
    DialogT<AnimStretch> animStretch{"Animation_Stretch_Controls"};
    DialogT<SubRegion> subRegion{"Sub_Region_Controls"};
    DK_Tool::Part shownPart; // as toggle and dialog show it

    std::unique_ptr<TextureGUI> texturePage;
    std::optional<DK_TimeSplineCanvas> previewCanvas;
    std::optional<DK_GLSceneDrawGraphic> previewGraphic;
    DK_GLSceneDrawGraphic::Display previewDisplay = DK_GLSceneDrawGraphic::WIREFRAME;
};
