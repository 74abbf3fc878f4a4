// The panel, operated by mouse and keys

#include <X11/keysym.h>
#include <Xm/List.h>
#include <malloc.h>

#include <fstream>

#include "core/system/temporary_value.h"
#include "platform/viewkit/widgets.h"
#include "sceneapi/camera.h"
#include "tests/accepted.h"
#include "tests/panel/panel_fixture.h"
#include "tests/panel/shown_texts.h"

static const Action returnKey = key(XK_Return);

// Reads the text that the widget has now. It can differ from setting() while a number is being
// typed or after one was refused.
static std::string shownIn(const char *field)
{
    return vk::text(find(field));
}

TEST_F(PanelTest, EachToggleSwitchesItsSetting)
{
    // For three toggles the ray tracer has settings of its own: toggleZpic must switch
    // _zChannelFlag in the first pass and _MRzpicFlag in the second.
    const struct {
        const char *toggle, *setting, *tracerSetting;
    } toggles[] = {
        {"togglereflections", "_reflection", "_reflection"},
        {"togglerefractions", "_refraction", "_refraction"},
        {"toggleshadows", "_shadow", "_shadow"},
        {"toggle2dtextures", "_texture2d", "_texture2d"},
        {"toggle3dtextures", "_texture3d", "_texture3d"},
        {"toggleZpic", "_zChannelFlag", "_MRzpicFlag"},
        {"toggleMotionBlur", "_motionBlurActive", "_MRmotionBlurActive"},
        {"toggleDithering", "_ditheringActive", "_ditheringActive"},
        {"toggleAntiAliasing", "_antiAliasingActive", "_MRantiAliasingActive"},
    };
    // The first pass relies on the render method that the fixture has set. The second one changes
    // it and nothing changes it back, so the order of the two matters.
    for (const bool traced : {false, true}) {
        if (traced)
            act({choose("optionMenuRender", "pBMentalRay")});
        for (const auto &each : toggles) {
            const char *name = traced ? each.tracerSetting : each.setting;
            const std::string before = setting(name);
            const int discards = tool->discards;
            act({click(each.toggle)});
            // A value other than "1" must become "1". So a misspelt name fails as well, because
            // setting() then answers "no such setting" both times.
            EXPECT_EQ(setting(name), before == "1" ? "0" : "1") << name;
            EXPECT_GT(tool->discards, discards) << name;
        }
    }
}

TEST_F(PanelTest, EachControlDoesWhatItSays)
{
    // All rows work on the same panel, and each begins with what the rows above have left: "-5" is
    // refused and 640 stays from the row before. The stretch multiplies the last frame, 48, by the
    // scale: 2 gives 96, 0.5 gives 24, and without the stretch it is 48 again.
    const struct {
        std::vector<Action> actions;
        const char *setting, *value;
        // False where renders stay valid: the control chose what was chosen already, the input was
        // refused or cancelled, or the number has no effect yet.
        bool rendersAgain = true;
    } cases[] = {
        {{choose("optionMenuRender", "pBWireFrame")}, "_renderMethod", "0"},
        {{choose("optionMenuRender", "pBHiddenLineFct")}, "_renderMethod", "1"},
        {{choose("optionMenuRender", "pBHiddenLineSmt")}, "_renderMethod", "2"},
        {{choose("optionMenuRender", "pBVantor")}, "_renderMethod", "4"},
        {{choose("optionMenuRender", "pBVantor")}, "_renderMethod", "4", false},
        {{click("toggleUsePellorCamera")}, "_cameraType", "0"},
        {{click("toggleUseCustomCamera")}, "_cameraType", "2"},
        {{click("toggleUseCustomCamera")}, "_cameraType", "2", false},
        {{enter("xRes", "640"), returnKey}, "_customXres", "640"},
        {{enter("xRes", "-5"), returnKey}, "_customXres", "640", false},
        {{enter("xRes", "99999"), returnKey}, "_customXres", "640", false},
        {{enter("yRes", "360"), returnKey}, "_customYres", "360"},
        {{enter("yRes", "abc"), returnKey}, "_customYres", "360", false},
        {{enter("pixelRatio", "1.5"), returnKey}, "_pixelRatio", "1.500000"},
        {{enter("pixelRatio", "0"), returnKey}, "_pixelRatio", "1.500000", false},
        {{click("toggleUseVantCamera")}, "_cameraType", "1"},
        {{click("toggleBlackFrame")}, "_repeatLastFrame", "0"},
        {{click("toggleLastFrame")}, "_repeatLastFrame", "1"},
        {{enter("scale", "2"), returnKey}, "_animStretchScale", "2.000000", false}, // the stretch is off
        {{click("toggleAnimStretch")}, "_frameEnd", "96"},                          // it was 48
        {{enter("scale", "0.5"), returnKey}, "_frameEnd", "24"},
        {{click("toggleAnimStretch")}, "_frameEnd", "48"},
        {{click("toggleAnimStretch")}, "_frameEnd", "24"}, // the scale was kept meanwhile
        {{click("toggleAnimStretch")}, "_frameEnd", "48"},
        {{click("pBDefaultSettings"), click("question*Cancel")}, "_pixelRatio", "1.500000", false},
        {{click("pBDefaultSettings"), click("question*OK")}, "_pixelRatio", "1.000000"},
    };
    for (const auto &each : cases) {
        const int discards = tool->discards;
        act(each.actions);
        EXPECT_EQ(setting(each.setting), each.value) << &each - cases;
        // Both directions count. A change that keeps old renders fails, and so does a click that
        // discards them for nothing.
        EXPECT_EQ(tool->discards > discards, each.rendersAgain) << &each - cases;
    }
}

TEST_F(PanelTest, TypedNumbersAreTakenHoweverTheFieldIsLeft)
{
    // The click elsewhere hits a toggle that is already on when the rows begin, so all it does is
    // take the focus from the field.
    const Action tab = key(XK_Tab), elsewhere = click("toggleUseCustomCamera");
    const struct {
        const char *field, *typed;
        Action leave;
        const char *setting, *value;
        // A refused row expects the number that was last accepted: 720 outlasts "1000000", "12x"
        // and the blank. A decimal comma is no reason to refuse, "1,5" gives 1.5.
        bool isRefused = false;
    } cases[] = {
        {"xRes", "800", tab, "_customXres", "800"},
        {"yRes", "450", returnKey, "_customYres", "450"},
        {"xRes", "640", elsewhere, "_customXres", "640"},
        {"xRes", "720", click("yRes"), "_customXres", "720"},
        {"xRes", "1000000", tab, "_customXres", "720", true},
        {"xRes", "12x", returnKey, "_customXres", "720", true},
        {"xRes", " ", elsewhere, "_customXres", "720", true},
        {"pixelRatio", "1.25", tab, "_pixelRatio", "1.250000"},
        {"pixelRatio", "1,5", tab, "_pixelRatio", "1.500000"},
        {"scale", "0", tab, "_animStretchScale", "1.000000", true},
        {"scale", "2", click("toggleAnimStretch"), "_animStretchScale", "2.000000"},
    };
    act({elsewhere});
    for (const auto &each : cases) {
        SCOPED_TRACE(each.typed);
        // Without this, messages of earlier rows would be counted again below.
        messages.clear();
        act({enter(each.field, each.typed), each.leave});
        EXPECT_EQ(setting(each.setting), each.value);
        // The bool counts as 0 or 1, so a refusal must give exactly one message, and an accepted
        // number none.
        EXPECT_EQ(messages.size(), each.isRefused) << "the user is told why";
    }
}

TEST_F(PanelTest, WhatSomebodyIsTypingStays)
{
    // Nothing leaves the field here, so "12" is still being typed and has not reached the setting.
    act({click("toggleUseCustomCamera"), enter("xRes", "12")});
    panel->update(); // is called for each frame that plays
    EXPECT_EQ(shownIn("xRes"), "12");
    // Ctrl+A selects "12", then the setting changes and the panel updates between two keys. The 1
    // must still replace the selection and the 2 follow it. If the update dropped the selection,
    // the field would read "1212", and if it wrote the setting, 500 would show up.
    act({key(XK_a, XK_Control_L), [this] { tool->_customXres = 500, panel->update(); }, key(XK_1),
         key(XK_2)});
    EXPECT_EQ(shownIn("xRes"), "12") << "in place of what was selected";
    // The 8 is added to the "12" in the field, and Return takes 128 in place of the 500 set
    // meanwhile.
    act({key(XK_8), returnKey});
    EXPECT_EQ(setting("_customXres"), "128");

    // Tab leaves the field with a text that is refused. As the focus is gone, the next update may
    // write the valid number again.
    act({enter("xRes", "12x"), key(XK_Tab)});
    panel->update();
    EXPECT_EQ(shownIn("xRes"), "128") << "nobody types any more";
}

TEST_F(PanelTest, TypingReplacesTheNumberThatTabHasReached)
{
    // Tab goes from the width to the height and selects what is there. So 4 and 8 make 48 and are
    // not added to the digits of the old height.
    act({click("toggleUseCustomCamera"), enter("xRes", "640"), key(XK_Tab), key(XK_4), key(XK_8), returnKey});
    EXPECT_EQ(setting("_customXres"), "640");
    EXPECT_EQ(setting("_customYres"), "48");
}

// Each of these keys closes a message. In a question it chooses the answer that loses nothing.
TEST_F(PanelTest, KeysAnswerBoxes)
{
    for (const KeySym answer : {XK_Return, XK_space, XK_Escape}) {
        SCOPED_TRACE(answer);
        tool->set("input", "tiles");
        // The pointer is on OK but does not click it, so a key that pressed the button under the
        // pointer would delete the input. The wait ends when the box can't be found any more.
        act({click("pBDeleteAllLegs"), point("question*OK"), key(answer),
             wait([] { return !find("question"); })});
        // With OK as the answer there would be 0. The input is set again in each pass and still
        // counts once.
        EXPECT_EQ(tool->numLegs(), 1u);
        // The first line of the folders can't be opened as a scene, which brings up the error box
        // that the key has to close.
        act({click("scenePushButton"), clickLine("listFolders", 1), click("Scene_Browser*OK"),
             point("error*OK"), key(answer), wait([] { return !find("error"); })});
    }
}

TEST_F(PanelTest, EscapeBringsBackWhatAFieldHad)
{
    // Return has accepted 640, so this is what Escape goes back to from the unfinished "12".
    act({click("toggleUseCustomCamera"), enter("xRes", "640"), returnKey, enter("xRes", "12"),
         key(XK_Escape)});
    EXPECT_EQ(shownIn("xRes"), "640");
    // Return refuses "12x" and leaves it in the field. Escape must still know 640, and the Tab
    // after it then leaves a valid number.
    act({enter("xRes", "12x"), returnKey, key(XK_Escape), key(XK_Tab)});
    EXPECT_EQ(shownIn("xRes"), "640") << "also when it was refused";
    EXPECT_EQ(setting("_customXres"), "640");
}

TEST_F(PanelTest, FieldsHaveTheKeysThatUsersKnow)
{
    const auto held = [](KeySym letter) { return key(letter, XK_Control_L); };
    // Ctrl+Z must not type a letter, which would spoil the number. Then "32" is copied. In the
    // other field the first Ctrl+V replaces what Ctrl+A has selected and the second adds to it,
    // which makes "3232".
    act({click("toggleUseCustomCamera"), enter("xRes", "32"), held(XK_z), held(XK_a), held(XK_c), returnKey,
         click("yRes"), held(XK_a), held(XK_v), held(XK_v), returnKey});
    EXPECT_EQ(setting("_customXres"), "32");
    EXPECT_EQ(setting("_customYres"), "3232") << "as text";
    // Cutting and pasting gives the same text back, and Ctrl+Q must neither add a letter nor end
    // the program.
    act({click("yRes"), held(XK_a), held(XK_x), held(XK_v), held(XK_q), returnKey});
    EXPECT_EQ(shownIn("yRes"), "3232");
}

TEST_F(PanelTest, DialogsGiveTheirValuesBackWithOk)
{
    const struct {
        int method;
        const char *opens, *dialog;
        std::vector<Action> before; // what must be done for the field to have an effect
        // The value is typed and also compared with the setting as text, so it is spelt the way
        // projects are written: "3.000000" and not "3".
        const char *field, *refused, *setting, *value;
    } fields[] = {
        {RENDER_BUILT_IN,
         "pbAntiAliasing",
         "Antialiasing_Controls",
         {click("toggleBartlett")},
         "filterText",
         "0",
         "_filterValue",
         "3"},
        {RENDER_BUILT_IN,
         "pbAntiAliasing",
         "Antialiasing_Controls",
         {click("toggleAdaptiveSupersampling")},
         "divThresholdText",
         "",
         "_divThresholdValue",
         "0.250000"},
        {RENDER_BUILT_IN,
         "pbAntiAliasing",
         "Antialiasing_Controls",
         {},
         "maxFilterText",
         "-1",
         "_maxFilterValue",
         "4"},
        {RENDER_BUILT_IN,
         "pBMotionBlur",
         "Motion_Blur_Controls",
         {},
         "textFShutterSpeed",
         "0",
         "_shutterSpeed",
         "0.500000"},
        {RENDER_BUILT_IN,
         "pBMotionBlur",
         "Motion_Blur_Controls",
         {},
         "textFMinMovement",
         "x",
         "_minMovement",
         "2.000000"},
        {RENDER_BUILT_IN,
         "pBDithering",
         "Dithering_Controls",
         {},
         "textFNoiseAmount",
         "0",
         "_noiseAmount",
         "20.000000"},
        {RENDER_BUILT_IN,
         "pBAnimStretch",
         "Animation_Stretch_Controls",
         {},
         "textFOffset",
         "1.5",
         "_animStretchOffset",
         "-12"},
        {RENDER_BUILT_IN,
         "pBAnimStretch",
         "Animation_Stretch_Controls",
         {},
         "textFScaling",
         "-2",
         "_animStretchScale",
         "3.000000"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {},
         "textFMinSamples",
         "-1",
         "_MRminSamples",
         "1"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {},
         "textFMaxSamples",
         "-1",
         "_MRmaxSamples",
         "5"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {click("toggleGaussian")},
         "textFWidth1",
         "-1",
         "_MRwidth",
         "4.000000"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {click("toggleBox")},
         "textFHeight1",
         "-1",
         "_MRheight",
         "5.000000"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {click("toggleTriangle")},
         "textFRed1",
         "-1",
         "_MRred",
         "0.125000"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {click("toggleNone")},
         "textFGreen1",
         "-1",
         "_MRgreen",
         "0.375000"},
        {RENDER_RAY_TRACER,
         "pbAntiAliasing",
         "MentalRay_Antialiasing_Controls",
         {},
         "textFBlue1",
         "-1",
         "_MRblue",
         "0.500000"},
        {RENDER_RAY_TRACER,
         "pBMotionBlur",
         "Mental_Ray_Motion_Blur_Controls",
         {},
         "textFShutterSpeed",
         "0",
         "_MRshutterSpeed",
         "0.250000"},
    };
    // Starts as on, so that the click on toggleNoise after the loop has to give 0.
    tool->_noiseActive = 1;
    for (const auto &each : fields) {
        SCOPED_TRACE(each.setting);
        // The same button opens different dialogs: pbAntiAliasing leads to Antialiasing_Controls
        // or to MentalRay_Antialiasing_Controls, depending on the method. The panel learns of a
        // method that was set directly only by the update.
        tool->_renderMethod = each.method;
        panel->update();
        // The name of the dialog is needed because both dialogs for motion blur have a
        // textFShutterSpeed.
        const std::string field = std::string(each.dialog) + "*" + each.field + "*field",
                          before = setting(each.setting);
        // Goes through the dialog once: opens it, makes the field usable, types, presses the
        // button, and returns what the tool has afterwards.
        const auto answer = [&](std::vector<Action> typing, const char *button) {
            std::vector<Action> actions = {click(each.opens)};
            actions.insert(actions.end(), each.before.begin(), each.before.end());
            actions.insert(actions.end(), typing.begin(), typing.end());
            actions.push_back(click(std::string(each.dialog) + "*" + button));
            act(actions);
            return setting(each.setting);
        };

        // Return hands the number to the dialog only, so Cancel must still be able to drop it.
        EXPECT_EQ(answer({enter(field, each.value), returnKey}, "Cancel"), before);
        // OK with a refused number must leave the dialog open. The Cancel that follows needs it
        // and closes it for the next step.
        EXPECT_EQ(answer({enter(field, each.refused), click(std::string(each.dialog) + "*OK")}, "Cancel"),
                  before);
        // Here no Return comes before OK, so OK itself must take what is still in the field.
        EXPECT_EQ(answer({enter(field, each.value)}, "OK"), each.value);
    }
    act({click("pBDithering"), click("toggleNoise"), click("Dithering_Controls*OK")});
    EXPECT_EQ(setting("_noiseActive"), "0");
    EXPECT_EQ(setting("_antiAliasingMethod"), "1");
    EXPECT_EQ(setting("_MRfilterType"), "1");

    // The last rows were for the ray tracer, whose button would open the other dialog.
    tool->_renderMethod = RENDER_BUILT_IN;
    panel->update();
    // A filter that is too large is lowered, not refused: 9 becomes 5, whereas a refusal would
    // have left the 3 from the table.
    act({click("pbAntiAliasing"), click("toggleBartlett"), enter("filterText*field", "9"),
         click("Antialiasing_Controls*OK")});
    EXPECT_EQ(setting("_filterValue"), "5") << "renders take no more";
}

// All texts are compared with the accepted ones.
TEST_F(PanelTest, SaysWhatItsControlsDo)
{
    const auto tell = [this](Widget container) {
        std::string texts = textsIn(container);
        // The path of the test's folder must not get into the accepted texts. Each search begins
        // at the start again, which ends because the replacement does not contain the path.
        for (size_t at; (at = texts.find(folder)) != std::string::npos;)
            texts.replace(at, folder.size(), "FOLDER");
        addToAccepted(XtName(container) + (":\n" + texts));
    };
    const struct {
        RenderMethod method;
        std::vector<std::pair<const char *, const char *>> dialogs; // and the button that opens each
    } methods[] = {{RENDER_BUILT_IN,
                    {{"scenePushButton", "Scene_Browser"},
                     {"pBSubRegion", "Sub_Region_Controls"},
                     {"pBAnimStretch", "Animation_Stretch_Controls"},
                     {"pbAntiAliasing", "Antialiasing_Controls"},
                     {"pBDithering", "Dithering_Controls"},
                     {"pBMotionBlur", "Motion_Blur_Controls"}}},
                   {RENDER_RAY_TRACER,
                    {{"pbAntiAliasing", "MentalRay_Antialiasing_Controls"},
                     {"pBMotionBlur", "Mental_Ray_Motion_Blur_Controls"}}}};
    // The texts are added in the order of these calls: first both windows, then the dialogs by
    // method. Another order would change the accepted text.
    tell(main);
    tell(extra);
    for (const auto &[method, dialogs] : methods) {
        tool->_renderMethod = method;
        panel->update();
        // The texts are read between the two clicks, while the dialog is open. Cancel then leaves
        // the settings as they were for the next dialog.
        for (const auto &[opens, dialog] : dialogs)
            act({click(opens), [&, name = dialog] { tell(find(name)); },
                 click(std::string(dialog) + "*Cancel")});
    }
}

// The dialogs find their display by their parent widget, not by the global application.
TEST_F(PanelTest, OpensItsDialogsInAHostWithAnotherApplication)
{
    tool->_renderMethod = RENDER_BUILT_IN;
    panel->update();
    // The controls must be there before the application is taken away in the next line.
    act({wait([] { return find("pBDithering") != nullptr; })});
    const TemporaryValue another(theApplication, nullptr);
    const struct {
        const char *opens, *dialog;
    } dialogs[] = {
        {"scenePushButton", "Scene_Browser"},        {"databasePushButton", "Scene_Browser"},
        {"pBSubRegion", "Sub_Region_Controls"},      {"pBAnimStretch", "Animation_Stretch_Controls"},
        {"pbAntiAliasing", "Antialiasing_Controls"}, {"pBDithering", "Dithering_Controls"},
        {"pBMotionBlur", "Motion_Blur_Controls"},
    };
    // The first two buttons share one browser, so each dialog is closed before the next button is
    // pressed. The click on Cancel also proves that the dialog has opened.
    for (const auto &[opens, dialog] : dialogs) {
        SCOPED_TRACE(opens);
        act({click(opens), click(std::string(dialog) + "*Cancel")});
    }
}

TEST_F(PanelTest, SizesAreThoseOfRendersHoweverSmallTheHostLooksAtThem)
{
    // The host looks at half the size, yet the field must show the 960 of the render and not 480.
    kit.globalScale = 0.5f;
    panel->update();
    EXPECT_EQ(shownIn("xRes"), "960");

    act({click("toggleUseCustomCamera"), enter("xRes", "320"), returnKey});
    EXPECT_EQ(tool->_customXres, 320);
    panel->update();
    EXPECT_EQ(shownIn("xRes"), "320");
    EXPECT_EQ(shownIn("yRes"), "540") << "a custom size begins with the one that was shown";

    // 160 of the 320 pixels typed above is one half. Measured against the halved width, 160 of
    // 160, the edge would be at 1.
    act({click("pBSubRegion"), enter("Sub_Region_Controls*textFPixelLeft", "160"), returnKey,
         click("Sub_Region_Controls*OK"), click("toggleSubRegion")});
    EXPECT_EQ(tool->wantedPart.left, 0.5f);
}

TEST_F(PanelTest, APartOfTheFrameIsGivenInPixelsOrPerCent)
{
    const std::string dialog = "Sub_Region_Controls*";
    // Each Return also converts the number for the partner field: 480 of 960 pixels are 50 per
    // cent, and 50 per cent of 540 pixels are 270.
    act({click("pBSubRegion"), enter(dialog + "textFPixelLeft", "480"), returnKey,
         enter(dialog + "textFPercentTop", "50"), returnKey, click(dialog + "OK")});
    EXPECT_EQ(shownIn("textFPercentLeft"), "50.000000");
    EXPECT_EQ(shownIn("textFPixelTop"), "270");
    EXPECT_EQ(tool->wantedPart.left, 0) << "it is off";

    act({click("toggleSubRegion")});
    EXPECT_EQ(tool->wantedPart.left, 0.5f);
    EXPECT_EQ(tool->wantedPart.top, 0.5f);
    // Cancel must drop the 10 per cent. Switching the region off and on applies it afresh, so a
    // number kept by mistake would show up as 0.1.
    act({click("pBSubRegion"), enter(dialog + "textFPercentLeft", "10"), returnKey, click(dialog + "Cancel"),
         click("toggleSubRegion"), click("toggleSubRegion")});
    EXPECT_EQ(tool->wantedPart.left, 0.5f);

    // The first region touches the edge of the frame. Edges that cross each other are refused, and the dialog stays
    // open.
    act({click("pBSubRegion"), enter(dialog + "textFPixelLeft", "0"),
         enter(dialog + "textFPercentBottom", "60"), click(dialog + "OK"),
         enter(dialog + "textFPercentBottom", "0"), click(dialog + "OK")});
    // The top is still at 0.5, so a bottom at 0.6 would cross it and the first OK is refused. The
    // second one, with 0, goes through. No step here types the 0.8, which must stay as it was.
    EXPECT_EQ(tool->wantedPart, (DK_Tool::Part{0, 0.8f, 0, 0.5f}));
}

TEST_F(PanelTest, TexturesGetInputs)
{
    // The button is pressed twice for the same line, but a texture gets only one input.
    act({clickLine("listTextures", 2), click("pBAddSelectedTextures"), click("pBAddSelectedTextures")});
    ASSERT_EQ(tool->numLegs(), 1u);
    EXPECT_EQ(tool->legName(0), "tiles");

    // Once the input delivers a picture, the line in the list must still name the texture's own
    // file.
    tool->connect(0, [](float) { return DK_Image({{0, 0}, {8, 8}}); });
    panel->update();
    EXPECT_TRUE(
        XmListItemExists(find("listTextures"), vk::Text("[tiles]   tiles   " + database + "/PICTURES")))
        << "its own picture";

    // Cancel keeps the input and OK deletes it. The folder typed before must outlast both answers.
    act({enter("texDirectoryName", folder), returnKey, click("pBDeleteAllLegs"), click("question*Cancel")});
    EXPECT_EQ(tool->numLegs(), 1u);
    act({click("pBDeleteAllLegs"), click("question*OK")});
    EXPECT_EQ(tool->numLegs(), 0u);
    EXPECT_EQ(tool->_textures._outputDir, folder);
}

// In Latin-1, as older systems named their files. The toolkit ends the program when a field gets such a text.
TEST_F(PanelTest, NamesWithUmlautsAreReadableHoweverOldTheyAre)
{
    const std::string scenes = database + "/SCENES/", textures = database + "/TEXTURES2D/sample-";
    std::ifstream file(scenes + "sample.1-0.dsc");
    std::string text((std::istreambuf_iterator<char>(file)), {});
    const std::string tiles = "sample-tiles";
    // The search starts at the chapter, as the name may occur earlier too. If the chapter is
    // missing, the inner search gives npos, the outer one finds nothing from there, and the
    // assertion below stops the test.
    const size_t at = text.find(tiles, text.find("CHAPTER TEXTURES2D"));
    ASSERT_NE(at, std::string::npos);
    text.replace(at, tiles.size(), "sample-K\xf6rper");
    // The byte e4 is "ä" in Latin-1 and, before a "g", no valid UTF-8. The stream is a temporary,
    // so the file is complete when this statement ends.
    std::ofstream(scenes + "Schr\xe4g.1-0.dsc") << text;
    // The scene now names a texture that needs a file of its own. The copy still refers to the
    // picture of the tiles, which is why only the name in brackets differs in the list.
    std::filesystem::copy(textures + "tiles.1-0.txt", textures + "K\xf6rper.1-0.txt");

    ASSERT_TRUE(tool->chooseScene(database, "Schr\xe4g.1-0.dsc"));
    panel->update();
    // The second update meets fields that already have the converted names.
    panel->update();
    EXPECT_EQ(shownIn("sceneName"), "Schräg.1-0");
    EXPECT_TRUE(
        XmListItemExists(find("listTextures"), vk::Text("[Körper]   tiles   " + database + "/PICTURES")));
    act({click("scenePushButton"),
         [] { EXPECT_TRUE(XmListItemExists(find("listScenes"), vk::Text("Schräg"))); },
         click("Scene_Browser*Cancel")});
}

TEST_F(PanelTest, AnotherSceneIsChosenInTheBrowser)
{
    // Another folder in the browser has no effect on the scene until OK is pressed.
    act({click("scenePushButton"), enter("folderName", folder), returnKey, click("Scene_Browser*Cancel")});
    EXPECT_EQ(shownIn("sceneName"), "sample.1-0");

    // A custom size is set first, so that the check below can tell whether the new scene has
    // replaced it.
    tool->setCustomCamera();
    act({click("databasePushButton"), clickLine("listScenes", 1), click("Scene_Browser*OK"),
         click("question*OK")});
    EXPECT_EQ(shownIn("sceneName"), "close_up.1-0");
    EXPECT_EQ(tool->_cameraType, SIZE_OF_SCENE) << "the size is the new scene's own";
    EXPECT_TRUE(tool->_sceneLoaded);

    // This choice fails, and the scene that was open before must stay.
    act({click("scenePushButton"), clickLine("listFolders", 1), click("Scene_Browser*OK"),
         click("error*OK")});
    EXPECT_EQ(tool->_fullScnName, "close_up.1-0.dsc");

    tool->setCustomCamera();
    act({click("pBDefaultSettings"), click("question*OK")});
    EXPECT_EQ(tool->_cameraType, SIZE_OF_SCENE);
}

TEST_F(PanelTest, The3dApplicationGetsTheScene)
{
    const std::string program = folder + "/vant", heard = folder + "/heard";
    // Stands in for the application and writes down its arguments from the second on. They go to
    // another name first and are then moved, so the file that the test waits for is complete as
    // soon as it exists.
    std::ofstream(program) << "#!/bin/sh\necho \"$2 $3 $4 $5\" >" << heard << ".new; mv " << heard << ".new "
                           << heard;
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    // A copy, because setenv may invalidate what getenv returned.
    const std::string path = getenv("PATH");
    // The folder comes first, so this script is found before a program of the same name elsewhere.
    // The old value returns only after the script has run.
    setenv("PATH", (folder + ":" + path).c_str(), 1);
    act({click("pBLaunch3d"), wait([&] { return std::filesystem::exists(heard); })});
    setenv("PATH", path.c_str(), 1);

    std::string words;
    std::getline(std::ifstream(heard), words);
    EXPECT_EQ(words, "-d " + database + " -l sample.1-0");
}

// Follows the canvas that reports a change, and is null when the preview has ended.
static const DK_TimeSplineCanvas *shownCanvas;

TEST_F(PanelTest, ThePreviewShowsTheSceneInPlaceOfRenders)
{
    DK_TimeSplineCanvas::changed = [](const DK_TimeSplineCanvas *canvas) { shownCanvas = canvas; };
    QLN_Elem cameras[8];
    int count;
    float before, after;
    ASSERT_EQ(QLN_sceneGetNbCameras(&tool->_scene, &count), 0);
    ASSERT_EQ(QLN_sceneGetCameras(&tool->_scene, count, cameras), 0);
    QLN_cameraGetAspectRatio(&tool->_scene, cameras, &before);

    // Empty at first, so the first display only has to draw something. Each later one must differ
    // from the display before it.
    std::vector<uint32_t> former;
    const std::vector<std::vector<Action>> displays = {{click("togglePreview")},
                                                       {choose("optionMenuPreview", "pBPrevShaded")},
                                                       {choose("optionMenuPreview", "pBPrevTextured")}};
    for (const auto &actions : displays) {
        const int discards = tool->discards;
        act(actions);
        ASSERT_TRUE(shownCanvas);
        std::vector<uint32_t> pixels = shownCanvas->picture().pixels;
        EXPECT_NE(pixels, former);
        // If all pixels equal the first one, nothing but background was drawn.
        EXPECT_NE(std::count(pixels.begin(), pixels.end(), pixels[0]), std::ssize(pixels)) << "empty";
        // The preview changes how the scene is looked at, not the renders, so these must stay
        // valid.
        EXPECT_EQ(tool->discards, discards);
        former = std::move(pixels);
    }
    QLN_cameraGetAspectRatio(&tool->_scene, cameras, &after);
    EXPECT_EQ(after, before) << "renders would be distorted";

    DK_IRect2 rect({0, 0}, {8, 8});
    DK_Image image(rect);
    tool->render(1, image, rect);
    // While the preview is on, render() returns without filling the image.
    EXPECT_FALSE(image.isFilled());
    act({click("toggleRender")});
    EXPECT_FALSE(shownCanvas);
    // Otherwise the canvases of later tests would still report here.
    DK_TimeSplineCanvas::changed = nullptr;
}

TEST_F(PanelTest, ShowsTheSettingsOfAProject)
{
    act({click("toggleshadows"), click("toggleUseCustomCamera"), enter("xRes", "640"), returnKey,
         choose("optionMenuRender", "pBHiddenLineSmt")});
    const std::string project = written(*tool);
    // Remembered and not written as a constant, so the test does not depend on the default.
    const bool shadows = vk::isOn(find("toggleshadows"));
    act({click("pBDefaultSettings"), click("question*OK"), choose("optionMenuRender", "pBVantor"),
         click("toggleUseVantCamera")});
    // The controls must differ from the project before it is read, or the checks below would pass
    // even if reading did nothing.
    ASSERT_NE(vk::isOn(find("toggleshadows")), shadows);

    tool->read(fileWith(project).get());
    // Reading changes the tool, and the update carries this over to the controls.
    panel->update();
    EXPECT_EQ(vk::isOn(find("toggleshadows")), shadows);
    EXPECT_EQ(shownIn("xRes"), "640");
    EXPECT_FALSE(XtIsSensitive(find("toggleshadows"))) << "lines cast none";
}

// ---- Opening and closing

class OpeningTest : public SceneTest
{
  protected:
    void openAndClose(int times)
    {
        for (int i = 0; i < times; i++) {
            const Widget window =
                XtVaCreatePopupShell("window", topLevelShellWidgetClass, app.shell, nullptr);
            // Lives to the end of the pass and so outlasts the window destroyed below, the same
            // order as in PanelTest.
            LumacastGUI panel(tool.get());
            panel.create(window, nullptr);
            panel.createExtraTabs(1, nullptr, window);
            XtPopup(window, XtGrabNone);
            // Handles events until none is pending, so the window has really been worked on before
            // it is closed.
            while (XtAppPending(app.context))
                app.handleEvent();
            XtDestroyWidget(window);
        }
    }
};

TEST_F(OpeningTest, ClosedPanelsLeaveNothingBehind)
{
    constexpr int times = 200;
    // Memory that is allocated once and then kept would look like a leak, so the first 200 passes
    // are not measured.
    openAndClose(times); // first fills the toolkit's caches
    // The bytes that malloc has handed out and not got back, for the whole process.
    const size_t before = mallinfo2().uordblks;
    openAndClose(times);
    const size_t after = mallinfo2().uordblks;
    // Allows 200 times 200, or 40000 bytes, so an object of 256 bytes lost in each pass is
    // noticed. The limit is added to the first number because a difference of unsigned numbers
    // would wrap if memory had shrunk.
    EXPECT_LT(after, before + times * 200) << "The toolkit itself loses less than 100 bytes each time";
}
