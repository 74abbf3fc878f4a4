/*
 * Runs the first tab of the tool's panel: it brings up a scene, shows the tool's settings in the
 * widgets and stores what the user changes. create() prepares the scene before it builds the
 * widgets, so that they start with its values. Callbacks write to the settings directly, discard
 * cached results with setDirtyFlag() where the image may change, and refresh the tab through
 * displaySceneInfo() or update(). Some settings exist twice, for the built-in renderer and for the
 * ray tracer; isTraced() decides which of them are shown and edited.
 */
#include "plugin/panel/panel.h"

#include <stdint.h>
#include <stdlib.h>

#include <algorithm>

#include "core/system/latin.h"
#include "platform/hostkit/message.h"
#include "platform/irix/plain_floats.h"
#include "platform/viewkit/widgets.h"

// C linkage keeps the name unmangled, so it can be looked up as "createPanel". The caller takes
// over the new panel.
extern "C" DK_ToolGUI *createPanel(Lumacast *tool)
{
    return new LumacastGUI(tool);
}

LumacastGUI::LumacastGUI(Lumacast *tool) : DK_ToolGUI(tool), VkComponent("Lumacast"), tool(*tool) {}

LumacastGUI::~LumacastGUI() = default;

Widget LumacastGUI::create(Widget parent, Widget)
{
    const irix::PlainFloats plain;
    // "no-info" counts as no name, like empty text. Database and file determine the scene
    // together, so the browser opens if either is missing. If the user cancels it, both names stay
    // as they are.
    const auto isNone = [](const std::string &text) { return text.empty() || text == "no-info"; };
    if ((isNone(tool._dbPath) || isNone(tool._fullScnName)) && loadSceneBrowser(parent)) {
        tool._dbPath = sceneBrowser.getComponent()->databaseDir();
        tool._fullScnName = sceneBrowser.getComponent()->scene();
    }
    prepareScene();

    // The base widget comes first, as the create methods put their frames into it;
    // displaySceneInfo() has to come after them, as it writes to their widgets.
    setBaseWidget(vk::column(parent, name()));
    createSceneInfo();
    createImageSize();
    createAnimation();
    createDrawMethods();
    createGlobalSwitches();
    createSettings();
    createButtons();
    displaySceneInfo();
    show();

    return baseWidget();
}

// Until this has run, texturePage is null and displaySceneInfo() skips it.
Widget LumacastGUI::createExtraTabs(int, Widget, Widget parent)
{
    const irix::PlainFloats plain;
    texturePage = std::make_unique<TextureGUI>("Texture_Controls", tool);
    texturePage->create(parent);
    return texturePage->baseWidget();
}

// Does more than displaySceneInfo(): textures and duration follow as well. Callbacks that can
// change the scene or its frame range therefore end here.
void LumacastGUI::update()
{
    const irix::PlainFloats plain;
    displaySceneInfo();
    tool._textures.SetupTextures(getFrameNumber());
    tool.updateDuration();
}

// ---- The scene

static void showMessage(const char *text)
{
    DK_ErrorMsg(text, nullptr).show();
}

void LumacastGUI::prepareScene()
{
    if (!getenv("VN_DBDIR"))
        showMessage("Error: Warning: VN_DBDIR not set. Have you sourced your .vantor?");
    else if (!Lumacast::_quillonInitialized)
        showMessage("Error: Quillon could not be initialized");
    // Tested again, because a missing VN_DBDIR alone only leads to a warning: if the scene API is
    // running, loading still goes on.
    if (!Lumacast::_quillonInitialized)
        return;

    // A loaded scene is left alone, since SceneInit() mustn't run twice without SceneDestroy().
    // The inputs are set up only after a successful load.
    if (!tool._sceneLoaded && tool.SceneInit())
        tool._textures.init(&tool);
    if (!tool._sceneLoaded)
        showMessage("Scene could not be loaded");
    else if (!tool._renderOptionsInitialized && !tool.takeSceneSettings())
        showMessage("Render options could not be initialized");
}

// Only asks the user and loads nothing. The choice stays in the browser, where the callers read it
// after a return of true; then neither database nor scene is empty.
bool LumacastGUI::loadSceneBrowser(Widget parent)
{
    SceneBrowser &browser = *sceneBrowser.getComponent();
    browser.start(tool._dbPath, tool._fullScnName);
    sceneBrowser.setTitle("Select Lumacast Scene");
    if (!sceneBrowser.postAndWait(parent))
        return false;

    const char *missing = browser.databaseDir().empty() ? "No database chosen!"
                          : browser.scene().empty()     ? "No scene chosen!"
                                                        : nullptr;
    if (missing) {
        showError(missing, parent);
        return false;
    }
    return true;
}

void LumacastGUI::chooseScene()
{
    const SceneBrowser &browser = *sceneBrowser.getComponent();
    if (!loadSceneBrowser(baseWidget()))
        return;
    if (tool.losesWork(browser.databaseDir(), browser.scene()) &&
        !confirm("Another scene comes with its own settings, and without your inputs. Replace yours?",
                 "Replace", baseWidget()))
        return;
    // The preview is hidden before the scene that it shows is replaced. showScene() brings it back
    // through update() if _previewMode is still set.
    hidePreview();
    showScene(tool.chooseScene(browser.databaseDir(), browser.scene()));
}

void LumacastGUI::refreshScene()
{
    // No question is needed if the settings already are those of the scene.
    if (!tool.hasSceneSettings() &&
        !confirm("Size, frames and render options become those that the scene was saved with. Replace yours?",
                 "Replace", baseWidget()))
        return;
    hidePreview();
    showScene(tool.resetSettings());
}

// Refreshes after a failure too: the former scene is still loaded then, and its preview may have
// been hidden.
void LumacastGUI::showScene(bool loaded)
{
    if (!loaded)
        showMessage("Scene could not be loaded");
    tool.setDirtyFlag();
    update();
}

// ---- Showing the settings

void LumacastGUI::displaySceneInfo()
{
    if (!baseWidget())
        return;

    tool.defaultRect(getFrameNumber()); // also reads the size of the host's camera
    vk::setText(sceneName, VN_utf8FromLatin(tool._scnName));
    vk::setText(databasePath, VN_utf8FromLatin(tool._dbPath));
    // Clamped so that exactly one toggle is on even for an unknown type: 7, for example, counts as
    // the custom camera, as it does for isTyped below.
    for (int type = 0; type < 3; type++)
        vk::setOn(cameraToggles[type], type == std::clamp<int>(tool._cameraType, SIZE_OF_HOST, SIZE_TYPED));
    vk::setText(xRes, shown(tool._xres)); // without the host's scale
    vk::setText(yRes, shown(tool._yres));
    const bool isTyped = tool._cameraType != SIZE_OF_HOST && tool._cameraType != SIZE_OF_SCENE;
    // Disables the parent, so that the label goes grey together with its field.
    XtSetSensitive(XtParent(xRes), isTyped);
    XtSetSensitive(XtParent(yRes), isTyped);
    vk::setText(pixelRatio, shown(tool._pixelRatio));
    displayPart();

    vk::setOn(toggleAnimStretch, tool._animStretchActive);
    vk::setText(scale, shown(tool._animStretchScale));
    vk::setOn(toggleLastFrame, tool._repeatLastFrame);
    vk::setOn(toggleBlackFrame, !tool._repeatLastFrame);

    static const struct {
        int method;
        const char *entry;
    } entries[] = {{RENDER_BUILT_IN, "pBVantor"},
                   {RENDER_RAY_TRACER, "pBMentalRay"},
                   {RENDER_WIREFRAME, "pBWireFrame"},
                   {RENDER_HIDDEN_FACETED, "pBHiddenLineFct"},
                   {RENDER_HIDDEN_SMOOTH, "pBHiddenLineSmt"}};
    for (const auto &each : entries)
        if (each.method == tool._renderMethod)
            vk::setChosen(optionMenuRender, each.entry);
    vk::setOn(toggleRender, !tool._previewMode);
    vk::setOn(togglePreview, tool._previewMode);
    // Brings the preview in line with _previewMode, so render() and preview() only have to set the
    // flag and call this method.
    if (tool._previewMode)
        showPreview();
    else
        hidePreview();

    for (const Switch &each : switches)
        vk::setOn(each.toggle, tool.*(isTraced() ? each.tracerSetting : each.setting));
    const bool hasSurfaces = tool._renderMethod == RENDER_BUILT_IN || isTraced();
    XtSetSensitive(globalSwitches, hasSurfaces);
    XtSetSensitive(settingsForm, hasSurfaces);

    if (texturePage)
        texturePage->display();
}

// ---- Image size

void LumacastGUI::useCamera(int type)
{
    // Indexed by type: host, scene, typed. The order has to match the values of the SIZE
    // constants.
    void (Lumacast::*const cameras[])() = {&Lumacast::setPellorCamera, &Lumacast::setVantCamera,
                                           &Lumacast::setCustomCamera};
    if (type != tool._cameraType) {
        // Supplies the default custom size. If the tool still has both numbers of it, no own size
        // was typed yet, and the custom camera starts with the size on display, such as 720 by
        // 486. This has to happen before setCamera, which may change _xres and _yres.
        const LumacastSettings untouched;
        if (type == SIZE_TYPED && tool._customXres == untouched._customXres &&
            tool._customYres == untouched._customYres) {
            tool._customXres = tool._xres; // starts from the size that was shown
            tool._customYres = tool._yres;
        }
        const auto setCamera = cameras[type];
        (tool.*setCamera)();
        tool.setDirtyFlag();
    }
    update();
}

// Text that is no whole number becomes 0 and fails the range check like a typed 0; 32767 is the
// largest size that passes. The size is also kept in the custom field, from which a later change
// back to the custom camera can restore it.
bool LumacastGUI::takeSize(Widget field, void (Lumacast::*set)(int), int LumacastSettings::*custom)
{
    const int size = vk::wholeNumber(field).value_or(0);
    if (size < 1 || size > INT16_MAX)
        return refuse("Width and height take a whole number from 1 to " + std::to_string(INT16_MAX));

    tool.*custom = size;
    (tool.*set)(tool.*custom);
    tool.setDirtyFlag();

    return true;
}

bool LumacastGUI::takePixelRatio()
{
    const float ratio = vk::fraction(pixelRatio).value_or(0);
    if (ratio <= 0)
        return refuse("The pixel ratio is a number above 0");
    tool._pixelRatio = ratio;
    tool.setDirtyFlag();

    return true;
}

void LumacastGUI::setSubRegion()
{
    SubRegion &page = *subRegion.getComponent();
    // The dialog edits the page's percentages in place, so they are saved here and put back if the
    // user cancels.
    const auto former = page.percent;
    page.setResolution(tool._xres, tool._yres);
    subRegion.setTitle("Define Subregion");
    // Keeps the dialog open while the edges are in the wrong order; refuse() shows the reason and
    // returns false.
    subRegion.mayClose = [&page] {
        return page.isPart() || refuse("Left has to be less than right, and bottom less than top");
    };
    if (!subRegion.postAndWait(baseWidget()))
        page.percent = former;
    else if (vk::isOn(toggleSubRegion))
        requestPart();
}

// Turns percentages into fractions, 25 into 0.25, and stores them before the tool's requestPart()
// uses them. Remembering wantedPart in shownPart marks the request as the panel's own, so
// displayPart() doesn't overwrite the dialog.
void LumacastGUI::requestPart()
{
    const auto &percent = subRegion.getComponent()->percent;
    tool._subregionActive = vk::isOn(toggleSubRegion);
    tool._sfoLeft = percent[SubRegion::LEFT] / 100;
    tool._sfoRight = percent[SubRegion::RIGHT] / 100;
    tool._sfoBottom = percent[SubRegion::BOTTOM] / 100;
    tool._sfoTop = percent[SubRegion::TOP] / 100;
    tool.requestPart();
    shownPart = tool.wantedPart;
    tool.setDirtyFlag();
}

// Shows the part if a project or another scene has changed it. Otherwise, values that the user is editing in the dialog
// stay.
void LumacastGUI::displayPart()
{
    if (shownPart == tool.wantedPart)
        return;
    shownPart = tool.wantedPart;
    // A default Part is the whole frame. It only turns the toggle off; the percentages in the
    // dialog stay for the next time.
    const bool isWhole = shownPart == DK_Tool::Part();
    vk::setOn(toggleSubRegion, !isWhole);
    if (!isWhole)
        subRegion.getComponent()->percent = {100 * shownPart.left, 100 * shownPart.bottom,
                                             100 * shownPart.right, 100 * shownPart.top};
}

// ---- Animation

// While stretching is off, offset and scale have no effect yet.
void LumacastGUI::stretch()
{
    if (tool._animStretchActive) {
        tool.applyStretch();
        tool.setDirtyFlag();
    }
    update();
}

// Unlike stretch(), this calls applyStretch() when stretching is off too, because that restores
// the scene's own frames.
void LumacastGUI::toggleStretch()
{
    tool._animStretchActive = vk::isOn(toggleAnimStretch);
    tool.applyStretch();
    update();
    tool.setDirtyFlag();
}

bool LumacastGUI::takeStretchScale()
{
    const float factor = vk::fraction(scale).value_or(0);
    if (factor <= 0)
        return refuse("The animation's scale is a number above 0");
    tool._animStretchScale = factor;
    stretch();
    return true;
}

void LumacastGUI::setStretch()
{
    animStretch.setTitle("Animation Stretching Controls");
    animStretch.getComponent()->edit(tool);
    if (!animStretch.postAndWait(baseWidget()))
        return;

    // Reached only if the dialog was confirmed; the scene is then stretched anew if stretching is
    // on.
    animStretch.getComponent()->giveBack(tool);
    stretch();
}

void LumacastGUI::padWith(int shownFrame)
{
    // Cached results are discarded only for a real change; the toggles are refreshed in both
    // cases.
    if (tool._repeatLastFrame != shownFrame) {
        tool._repeatLastFrame = shownFrame;
        tool.setDirtyFlag();
    }
    displaySceneInfo();
}

// ---- Switches and their dialogs

void LumacastGUI::changeSwitch(const Switch &changed)
{
    tool.*(isTraced() ? changed.tracerSetting : changed.setting) = vk::isOn(changed.toggle);
    tool.setDirtyFlag();
}

// The common course of the effect dialogs: the page gets the settings, and hands them back only if
// the user confirms.
template <class Page>
void LumacastGUI::editIn(DialogT<Page> &dialog, const char *title, Widget toggle)
{
    dialog.setTitle(title);
    dialog.getComponent()->edit(tool);
    if (!dialog.postAndWait(baseWidget()))
        return;

    dialog.getComponent()->giveBack(tool);
    // While the effect is off, its details don't affect the image and cached results remain valid.
    // Turning it on later discards them in changeSwitch().
    if (vk::isOn(toggle))
        tool.setDirtyFlag();
}

void LumacastGUI::setAntiAliasing()
{
    if (isTraced())
        editIn(tracerAntiAliasing, "Mental Ray Antialiasing Controls", toggleAntiAliasing);
    else
        editIn(antiAliasing, "Anti-Aliasing Controls", toggleAntiAliasing);
}

void LumacastGUI::setDithering()
{
    editIn(dithering, "Dithering Controls", toggleDithering);
}

void LumacastGUI::setMotionBlur()
{
    if (isTraced())
        editIn(tracerMotionBlur, "Mental Ray Motion Blur Controls", toggleMotionBlur);
    else
        editIn(motionBlur, "Motion Blur Controls", toggleMotionBlur);
}

// ---- Rendering or preview

void LumacastGUI::render(int method)
{
    // Leaving the preview counts as a change even if the method stays the same.
    if (tool._renderMethod != method || tool._previewMode) {
        tool._renderMethod = method;
        tool._previewMode = 0;
        tool.setDirtyFlag();
    }
    displaySceneInfo();
}

// Nothing is rendered in this mode, so cached results are kept here; render() discards them on the
// way back.
void LumacastGUI::preview(DK_GLSceneDrawGraphic::Display display)
{
    previewDisplay = display;
    tool._previewMode = 1;
    displaySceneInfo();
}

void LumacastGUI::showPreview()
{
    // Canvas and graphic are made at the first preview, the canvas first because the graphic is
    // built on it. Later calls reuse both and only update the display.
    if (!previewCanvas) {
        previewCanvas.emplace(this, "LumacastGUI_previewCanvas", nullptr, nullptr, 0);
        previewGraphic.emplace(*previewCanvas, tool);
    }
    previewGraphic->display = previewDisplay;
    previewCanvas->show();
}

void LumacastGUI::hidePreview()
{
    // displaySceneInfo() calls this whenever the preview is off, also before a canvas was ever
    // made.
    if (previewCanvas)
        previewCanvas->hide();
}
