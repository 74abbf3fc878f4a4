// The widgets of the panel's first tab, from top to bottom.

#include "platform/viewkit/widgets.h"
#include "plugin/panel/panel.h"

using S = LumacastSettings;

// Both "Set" buttons run chooseScene(), because the browser asks for database and scene together.
// The fields are read-only: displaySceneInfo() fills them from the tool.
void LumacastGUI::createSceneInfo()
{
    const Widget rows = vk::column(vk::frame(baseWidget(), "sceneInfo", "Scene Info"), "rows");
    // `field` is a reference to a member of the panel, so the assignment in the loop sets
    // sceneName and databasePath themselves, although the table is const and gone after this
    // method. displaySceneInfo() needs both widgets later.
    const struct {
        Widget &field;
        const char *form, *name, *text, *button, *help;
    } lines[] = {
        {sceneName, "sceneForm", "sceneName", "Scene", "scenePushButton", "The scene that is rendered"},
        {databasePath, "databaseForm", "databasePath", "Database", "databasePushButton",
         "The folder of the database that the scene is in"},
    };
    Widget labels[2];
    for (int i = 0; i < 2; i++) {
        const auto &line = lines[i];
        const Widget form = vk::form(rows, line.form);
        labels[i] = vk::label(form, "label", line.text);
        line.field = vk::readOnlyField(form, line.name, 30, line.help);
        const Widget set =
            vk::button(form, line.button, "Set", "Chooses another scene", [this] { chooseScene(); });
        vk::layOutRow({labels[i], line.field, set}, /*grows=*/1);
    }
    vk::alignWidths({labels[0], labels[1]});
}

// At the left is the choice of whose size is used, at the right are the numbers.
// displaySceneInfo() lets the user edit width and height only for the custom camera; the pixel
// ratio can be edited with each of them.
void LumacastGUI::createImageSize()
{
    const Widget rows = vk::column(vk::frame(baseWidget(), "imageSize", "Image Size"), "rows");
    const Widget halves = vk::form(rows, "sizeForm");
    const Widget cameras = vk::column(halves, "useCameraRadioBox"),
                 sizes = vk::column(halves, "imageSizeRowColumn");
    vk::layOutHalves(cameras, sizes);

    // The order here is only that on the screen. cameraToggles is indexed by the type itself, so
    // rows can be moved without changing useCamera() or displaySceneInfo().
    const struct {
        int type;
        const char *name, *text, *help;
    } types[] = {
        {SIZE_OF_SCENE, "toggleUseVantCamera", "Vant 3D Camera", "The size that the scene was made for"},
        {SIZE_OF_HOST, "toggleUsePellorCamera", "Pellor Camera", "The size of the host's own pictures"},
        {SIZE_TYPED, "toggleUseCustomCamera", "Custom Camera", "The size that is typed at the right"},
    };
    // `type` is copied into the callback, since the table no longer exists when the user clicks.
    for (const auto &each : types)
        cameraToggles[each.type] = vk::choice(cameras, each.name, each.text, each.help,
                                              [this, type = each.type] { useCamera(type); });

    // `taken` handles typed text and returns false if it is refused. The callbacks read the
    // members xRes and yRes when they run, not when this table is built, at which time the widgets
    // don't exist yet.
    const struct {
        Widget &field;
        const char *form, *name, *text, *help;
        std::function<bool()> taken;
    } fields[] = {
        {xRes, "formXres", "xRes", "Width", "In pixels; for the custom camera",
         [this] { return takeSize(xRes, &Lumacast::setXres, &S::_customXres); }},
        {yRes, "formYres", "yRes", "Height", "In pixels; for the custom camera",
         [this] { return takeSize(yRes, &Lumacast::setYres, &S::_customYres); }},
        {pixelRatio, "formPixelRatio", "pixelRatio", "Pixel Ratio",
         "The width of a pixel by its height; 1: it is square", [this] { return takePixelRatio(); }},
    };
    Widget labels[3];
    for (int i = 0; i < 3; i++) {
        const Widget form = vk::form(sizes, fields[i].form);
        labels[i] = vk::label(form, "label", fields[i].text);
        fields[i].field = vk::textField(form, fields[i].name, 8, fields[i].help, fields[i].taken);
        vk::layOutRow({labels[i], fields[i].field}, /*grows=*/1);
    }
    vk::alignWidths({labels[0], labels[1], labels[2]});

    // The toggle and the dialog of "Set" both end in requestPart(), but the dialog calls it only
    // while the toggle is on. Percentages can thus be prepared without any effect on the image.
    const Widget sizeForm = vk::form(rows, "subRegionForm");
    toggleSubRegion =
        vk::toggle(sizeForm, "toggleSubRegion", "Sub-Region",
                   "Renders only a part of the frame, which is faster", [this] { requestPart(); });
    vk::layOutRow({toggleSubRegion, vk::button(sizeForm, "pBSubRegion", "Set",
                                               "Which part of the frame it is", [this] { setSubRegion(); })},
                  /*grows=*/0);
}

// The scale can be typed here or set in the dialog together with the offset. Both ways end in
// stretch(), which applies the values only while the toggle is on.
void LumacastGUI::createAnimation()
{
    const Widget rows = vk::column(vk::frame(baseWidget(), "animation", "Animation"), "animationRowColumn");
    const Widget form = vk::form(rows, "formAnimStretch");
    toggleAnimStretch =
        vk::toggle(form, "toggleAnimStretch", "Animation Stretching",
                   "Makes the animation longer or shorter than in the scene", [this] { toggleStretch(); });
    const Widget label = vk::label(form, "labelScale", "Scale");
    scale = vk::textField(form, "scale", 8, "How many times as long the animation takes: 2 is half as fast",
                          [this] { return takeStretchScale(); });
    const Widget set = vk::button(form, "pBAnimStretch", "Set", "Offset and scale of the animation",
                                  [this] { setStretch(); });
    vk::layOutRow({toggleAnimStretch, label, scale, set}, /*grows=*/2);

    // Both choices write _repeatLastFrame. displaySceneInfo() reads it as yes or no, so
    // NEAREST_FRAME has to be nonzero and BLACK_FRAME has to be 0.
    const Widget pad = vk::row(rows, "formBlackFrame");
    vk::label(pad, "labelAnimText1", "Pad sequence with:");
    toggleLastFrame =
        vk::choice(pad, "toggleLastFrame", "Nearest Frame",
                   "Before the first frame of the scene and after its last one, these two stand still",
                   [this] { padWith(NEAREST_FRAME); });
    toggleBlackFrame =
        vk::choice(pad, "toggleBlackFrame", "Black Frame",
                   "Before the first frame of the scene and after its last one there is nothing",
                   [this] { padWith(BLACK_FRAME); });
}

// Each of the two modes has a choice and a menu beside it. Picking a menu entry also switches to
// its mode, because render() clears _previewMode and preview() sets it.
void LumacastGUI::createDrawMethods()
{
    const Widget rows =
        vk::column(vk::frame(baseWidget(), "drawMethods", "Draw Methods"), "rowColumnDrawMethods");
    const Widget rendering = vk::form(rows, "renderForm"), previewing = vk::form(rows, "previewForm");
    // The method is read from the tool at the click, so leaving the preview returns to the method
    // that was used before it.
    toggleRender =
        vk::choice(rendering, "toggleRender", "Render", "Frames are rendered by the method at the right",
                   [this] { render(tool._renderMethod); });
    // previewDisplay keeps the last display that was picked, so switching to the preview again
    // shows the scene in the same way.
    togglePreview =
        vk::choice(previewing, "togglePreview", "Preview",
                   "Shows the scene at once as it is drawn while one works on it; nothing is rendered",
                   [this] { preview(previewDisplay); });

    // Makes a callback with its own copy of the method. The names of the entries below, such as
    // "pBMentalRay", are repeated in the table of displaySceneInfo(), which selects the entry of
    // the current method by name. An entry that is added here needs a line there too.
    const auto renders = [this](int method) { return [this, method] { render(method); }; };
    optionMenuRender =
        vk::optionMenu(rendering, "optionMenuRender",
                       {{"pBVantor", "Lumacast", renders(RENDER_BUILT_IN)},
                        {"pBMentalRay", "Mental Ray", renders(RENDER_RAY_TRACER)},
                        {"pBWireFrame", "Wireframe", renders(RENDER_WIREFRAME)},
                        {"pBHiddenLineFct", "Hidden Line (Fct)", renders(RENDER_HIDDEN_FACETED)},
                        {"pBHiddenLineSmt", "Hidden Line (Smt)", renders(RENDER_HIDDEN_SMOOTH)}});

    using Preview = DK_GLSceneDrawGraphic;
    const auto shows = [this](Preview::Display display) { return [this, display] { preview(display); }; };
    optionMenuPreview = vk::optionMenu(previewing, "optionMenuPreview",
                                       {{"pBPrevWireFrame", "Wireframe", shows(Preview::WIREFRAME)},
                                        {"pBPrevShaded", "Shaded", shows(Preview::SHADED)},
                                        {"pBPrevTextured", "Textured", shows(Preview::TEXTURED)}});
    vk::layOutHalves(toggleRender, optionMenuRender);
    vk::layOutHalves(togglePreview, optionMenuPreview);
}

// Adds a toggle for one setting and registers it in `switches`, through which displaySceneInfo()
// shows it and changeSwitch() stores it. The settings are pointers to members, so one callback
// serves for all toggles. Without a tracerSetting, both renderers share `setting`.
Widget LumacastGUI::createSwitch(Widget parent, const char *name, const char *text, const char *help,
                                 int16_t S::*setting, int16_t S::*tracerSetting)
{
    // Taken before push_back(), so it is the index of the new entry: 0 for Reflections, 5 for the
    // Zpic file, 6 for Antialiasing. The callback keeps the index and not a reference, which could
    // become invalid when later entries make the container grow.
    const size_t index = switches.size();
    const Widget toggle =
        vk::toggle(parent, name, text, help, [this, index] { changeSwitch(switches[index]); });
    switches.push_back({toggle, setting, tracerSetting ? tracerSetting : setting});
    return toggle;
}

// The form is kept in a member so that displaySceneInfo() can disable the whole group at once for
// the wireframe and hidden-line methods.
void LumacastGUI::createGlobalSwitches()
{
    globalSwitches = vk::form(vk::frame(baseWidget(), "frame", "Global Switches"), "globalSwitchesRowColumn");
    const Widget left = vk::column(globalSwitches, "left"), right = vk::column(globalSwitches, "right");
    vk::layOutHalves(left, right);

    createSwitch(left, "togglereflections", "Reflections", "Mirrors show what is around them",
                 &S::_reflection);
    createSwitch(left, "togglerefractions", "Refractions", "Glass and water bend what is behind them",
                 &S::_refraction);
    createSwitch(left, "toggleshadows", "Shadows", "Lights that can cast shadows do", &S::_shadow);
    createSwitch(right, "toggle2dtextures", "2D Textures", "Pictures on surfaces", &S::_texture2d);
    createSwitch(right, "toggle3dtextures", "3D Textures", "Patterns that go through solids, as in marble",
                 &S::_texture3d);
    // The ray tracer has its own flag. The toggle can therefore change its state when the user
    // picks another method, without a click on it.
    createSwitch(right, "toggleZpic", "Zpic file", "Writes the depths of each frame into a file",
                 &S::_zChannelFlag, &S::_MRzpicFlag);
}

// Each row has a toggle for an effect and a button for the dialog with its details. The toggles
// are kept in members, because editIn() asks them whether a change in the dialog affects the
// image.
void LumacastGUI::createSettings()
{
    settingsForm = vk::column(vk::frame(baseWidget(), "frame1", "Settings"), "settingsForm");
    // The toggle is made by a callback since it has to be a child of the form, which exists only
    // in here. `set` is the name of the button's widget; its text is the same in each row.
    const auto withSet = [this](const char *name, const char *set, const char *help, vk::Action opens,
                                const std::function<Widget(Widget)> &createToggle) {
        const Widget form = vk::form(settingsForm, name);
        const Widget toggle = createToggle(form);
        vk::layOutRow({toggle, vk::button(form, set, "Set", help, std::move(opens))}, /*grows=*/0);
        return toggle;
    };

    // The toggle switches between two settings, one for each renderer, and setAntiAliasing()
    // chooses its dialog by the same test, isTraced(). Both thus edit the same renderer's values;
    // motion blur below works alike.
    toggleAntiAliasing = withSet(
        "antiAliasingForm", "pbAntiAliasing", "How edges are smoothed", [this] { setAntiAliasing(); },
        [this](Widget form) {
            return createSwitch(form, "toggleAntiAliasing", "Antialiasing", "Smooth edges; takes longer",
                                &S::_antiAliasingActive, &S::_MRantiAliasingActive);
        });
    // There is no separate setting for the ray tracer here, so toggle and dialog are the same for
    // both renderers.
    toggleDithering = withSet(
        "ditheringForm", "pBDithering", "Whether noise is added", [this] { setDithering(); },
        [this](Widget form) {
            return createSwitch(form, "toggleDithering", "Dithering", "Hides bands in soft gradients",
                                &S::_ditheringActive);
        });
    toggleMotionBlur = withSet(
        "motionBlurForm", "pBMotionBlur", "How long the shutter is open", [this] { setMotionBlur(); },
        [this](Widget form) {
            return createSwitch(form, "toggleMotionBlur", "Motion Blur",
                                "What moves fast leaves streaks; takes longer", &S::_motionBlurActive,
                                &S::_MRmotionBlurActive);
        });
}

// refreshScene() may ask before it replaces settings, while the 3D application starts at once, as
// this changes nothing in the panel.
void LumacastGUI::createButtons()
{
    const Widget row = vk::row(vk::frame(baseWidget(), "frame3", /*title=*/nullptr), "buttonsRowColumn");
    vk::button(row, "pBDefaultSettings", "Default Settings",
               "Loads the scene again, with the settings that it was saved with; inputs stay",
               [this] { refreshScene(); });
    // After saving there, choosing the same scene again keeps the user's settings and inputs,
    // whereas "Default Settings" replaces the settings by the saved ones.
    vk::button(row, "pBLaunch3d", "Launch 3D",
               "Opens the scene in the 3D application; \"Set\" beside the scene takes what was saved there",
               [this] { tool.launchVant3d(); });
}
