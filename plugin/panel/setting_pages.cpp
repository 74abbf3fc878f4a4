/*
 * Builds the dialog pages for antialiasing, motion blur, dithering and animation stretch. edit
 * takes a copy of the settings, the controls change that copy, and giveBack writes the page's own
 * members to the caller's settings. Toggles store their state and then call showValues, which sets
 * all controls from the copy again and so keeps exclusive choices and usable fields consistent.
 * create may run before or after the first edit, because both end in showing the copy once there
 * are widgets.
 */
#include "plugin/panel/setting_pages.h"

#include "platform/viewkit/widgets.h"
#include "sceneapi/types.h"

// Copies the members from one record to another.
template <typename... Values>
static void copy(const LumacastSettings &from, LumacastSettings &to, Values LumacastSettings::*...members)
{
    ((to.*members = from.*members), ...);
}

// Assigns into the existing record rather than replacing it, since the number fields of the pages
// were constructed with its members. Without widgets there is nothing to show yet; create does it
// later.
void SettingsPage::edit(const LumacastSettings &settings)
{
    values = settings;
    if (baseWidget())
        showValues();
}

// ---- Antialiasing

static constexpr int mostSamples = 5; // limit of renders, for each side of a pixel

void AntiAliasingCtrl::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    toggleBartlett = vk::choice(baseWidget(), "toggleBartlett", "Bartlett Window",
                                "Smooths all of the picture alike: each pixel is made from a grid of samples",
                                [this] { choose(QLN_ANTIALIAS_BARTLETT); });
    filter.create(baseWidget(), "filterText", "Filter",
                  "How many samples stand side by side in a pixel: 2 to 5");

    toggleAdaptiveSupersampling = vk::choice(
        baseWidget(), "toggleAdaptiveSupersampling", "Adaptive Supersampling",
        "Takes more samples only where neighbouring ones differ", [this] { choose(QLN_ANTIALIAS_ADAPTIVE); });
    threshold.create(
        baseWidget(), "divThresholdText", "Div Threshold",
        "How much samples may differ, of 1, before more are taken between them: less is smoother");
    maxFilter.create(baseWidget(), "maxFilterText", "Max Filter",
                     "How often a pixel is divided at most: more is smoother, and slower");

    toggleHardware =
        vk::choice(baseWidget(), "toggleHardware", "Hardware", "Only scenes that were made with it have it",
                   [this] { choose(QLN_ANTIALIAS_HARDWARE); });
    // This choice cannot be clicked. It is on only if the settings came with this method, and it
    // goes off once the user picks another one.
    XtSetSensitive(toggleHardware, False);

    vk::alignWidths({filter.label, threshold.label, maxFilter.label});
    vk::indent({filter.label, threshold.label, maxFilter.label});
    showValues();
}

// The toggles do not switch each other off; showValues does it from the stored method.
void AntiAliasingCtrl::choose(int method)
{
    values._antiAliasingMethod = method;
    showValues();
}

// Also limits the copy: a filter value of 8 becomes 5 as soon as the page shows it. A method that
// is neither adaptive nor hardware appears as Bartlett, but the stored method stays unchanged
// until the user chooses.
void AntiAliasingCtrl::showValues()
{
    values._filterValue = std::min(values._filterValue, mostSamples);
    const int method = values._antiAliasingMethod;
    const bool adaptive = method == QLN_ANTIALIAS_ADAPTIVE, hardware = method == QLN_ANTIALIAS_HARDWARE;
    vk::setOn(toggleBartlett, !adaptive && !hardware);
    vk::setOn(toggleAdaptiveSupersampling, adaptive);
    vk::setOn(toggleHardware, hardware);

    filter.show();
    threshold.show();
    maxFilter.show();
    filter.setUsed(!adaptive && !hardware);
    threshold.setUsed(adaptive);
    maxFilter.setUsed(adaptive);
}

void AntiAliasingCtrl::giveBack(LumacastSettings &settings) const
{
    copy(values, settings, &LumacastSettings::_antiAliasingMethod, &LumacastSettings::_filterValue,
         &LumacastSettings::_maxFilterValue, &LumacastSettings::_divThresholdValue);
    // The limit is needed again here, because a number typed after the last showValues has not
    // passed through it: 8 typed just before Ok is returned as 5. Only the upper end is cut; the
    // field itself is declared as positive.
    settings._filterValue = std::min(settings._filterValue, mostSamples);
}

// ---- Antialiasing of the external ray tracer

static const struct {
    const char *name, *text, *help;
    // The rows and the widgets in MRAntiAliasingCtrl::filters share their index. That array has
    // four places, so a further row needs a larger array.
    int type;
} tracerFilters[] = {
    {"toggleNone", "None", "Samples count alike", QLN_MRFILTER_NONE},
    {"toggleGaussian", "Gaussian", "Samples count less with their distance: the softest picture",
     QLN_MRFILTER_GAUSS},
    {"toggleBox", "Box", "Samples within the filter's size count alike", QLN_MRFILTER_BOX},
    {"toggleTriangle", "Triangle", "Samples count less with their distance: sharper than Gaussian",
     QLN_MRFILTER_TRIANGLE},
};

void MRAntiAliasingCtrl::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    const Widget samples = vk::column(vk::frame(baseWidget(), "samples", "Samples"), "rows");
    minSamples.create(samples, "textFMinSamples", "Min Samples",
                      "How often each pixel is divided at least, as a power of 2; 0: one sample");
    maxSamples.create(samples, "textFMaxSamples", "Max Samples",
                      "How often a pixel is divided at most, where its samples differ");

    const Widget filter = vk::column(vk::frame(baseWidget(), "filter", "Filter Type"), "rows");
    const Widget choices = vk::grid(filter, "choices", 2);
    for (size_t i = 0; i < std::size(tracerFilters); i++)
        filters[i] = vk::choice(choices, tracerFilters[i].name, tracerFilters[i].text, tracerFilters[i].help,
                                [this, i] {
                                    // The row is captured by value, because the callback runs long
                                    // after the loop has ended. showValues then switches the other
                                    // three choices off and decides whether width and height are
                                    // in use.
                                    values._MRfilterType = tracerFilters[i].type;
                                    showValues();
                                });
    width.create(filter, "textFWidth1", "Width", "Of the filter, in pixels");
    height.create(filter, "textFHeight1", "Height", "Of the filter, in pixels");

    const Widget adaptive = vk::column(vk::frame(baseWidget(), "threshold", "Threshold"), "rows");
    toggleAdaptiveSuperSampling = vk::toggle(
        adaptive, "toggleAdaptiveSampling", "Adaptive Supersampling",
        "Takes more samples only where neighbouring ones differ by more than these parts of 1", [this] {
            // The new state has to be stored before showValues, which would otherwise set the
            // toggle back from the old value.
            values._MRadaptSuperSampActive = vk::isOn(toggleAdaptiveSuperSampling);
            showValues();
        });
    red.create(adaptive, "textFRed1", "Red", "How much the red of samples may differ before more are taken");
    green.create(adaptive, "textFGreen1", "Green",
                 "How much the green of samples may differ before more are taken");
    blue.create(adaptive, "textFBlue1", "Blue",
                "How much the blue of samples may differ before more are taken");

    vk::alignWidths(
        {minSamples.label, maxSamples.label, width.label, height.label, red.label, green.label, blue.label});
    showValues();
}

void MRAntiAliasingCtrl::showValues()
{
    for (NumberField *field : {&minSamples, &maxSamples, &width, &height, &red, &green, &blue})
        field->show();
    // At most one choice is on. A type that is not in the table leaves all four off and is
    // returned unchanged unless the user picks one.
    for (size_t i = 0; i < std::size(tracerFilters); i++)
        vk::setOn(filters[i], values._MRfilterType == tracerFilters[i].type);
    vk::setOn(toggleAdaptiveSuperSampling, values._MRadaptSuperSampActive);

    // Without a filter its size has no meaning, and without adaptive sampling neither have the
    // three colour thresholds. The values stay in the copy and reappear when the choice is made
    // again.
    for (NumberField *field : {&width, &height})
        field->setUsed(values._MRfilterType != QLN_MRFILTER_NONE);
    for (NumberField *field : {&red, &green, &blue})
        field->setUsed(values._MRadaptSuperSampActive);
}

// Returns all numbers of the page, including those not in use at the moment: a width typed for the
// box filter survives a change to "None".
void MRAntiAliasingCtrl::giveBack(LumacastSettings &settings) const
{
    copy(values, settings, &LumacastSettings::_MRminSamples, &LumacastSettings::_MRmaxSamples,
         &LumacastSettings::_MRfilterType);
    copy(values, settings, &LumacastSettings::_MRwidth, &LumacastSettings::_MRheight,
         &LumacastSettings::_MRred, &LumacastSettings::_MRgreen, &LumacastSettings::_MRblue);
    copy(values, settings, &LumacastSettings::_MRadaptSuperSampActive);
}

// ---- Motion blur

void MotionBlurCtrl::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    // The indices follow the template arguments of the base class in the header: 0 is
    // _shutterSpeed, 1 is _minMovement. Changing the order there would put the labels on the wrong
    // settings.
    fields[0].create(baseWidget(), "textFShutterSpeed", "Shutter Speed",
                     "How long the shutter stays open, in frames: more makes longer streaks");
    fields[1].create(
        baseWidget(), "textFMinMovement", "Min Movement",
        "In pixels: what moves by less stays sharp. A streak is made of images that lie so far apart: with "
        "1 it is soft, with 5 they are seen one by one");
    vk::alignWidths({fields[0].label, fields[1].label});
    showValues();
}

void MRMotionBlurCtrl::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    // Edits _MRshutterSpeed, so the external ray tracer keeps a shutter speed apart from the one
    // in MotionBlurCtrl.
    fields[0].create(baseWidget(), "textFShutterSpeed", "Shutter Speed",
                     "How long the shutter stays open, in frames: more makes longer streaks");
    showValues();
}

// ---- Dithering

void DitheringCtrl::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    toggleNoise = vk::toggle(baseWidget(), "toggleNoise", "Noise",
                             "Scatters the colours at random, which hides bands in soft gradients", [this] {
                                 values._noiseActive = vk::isOn(toggleNoise);
                                 showValues();
                             });
    noiseAmount.create(baseWidget(), "textFNoiseAmount", "Noise Amount", "How strong the noise is");
    vk::indent({noiseAmount.label});
    showValues();
}

void DitheringCtrl::showValues()
{
    vk::setOn(toggleNoise, values._noiseActive);
    noiseAmount.show();
    noiseAmount.setUsed(values._noiseActive);
}

// The amount is returned only while noise is on. If the settings have amount 3 and the user types
// 7 but then turns noise off, they keep 3. The switch itself is always returned.
void DitheringCtrl::giveBack(LumacastSettings &settings) const
{
    copy(values, settings, &LumacastSettings::_noiseActive);
    if (values._noiseActive)
        copy(values, settings, &LumacastSettings::_noiseAmount);
}

// ---- Animation stretch

void AnimStretch::create(Widget parent)
{
    setBaseWidget(vk::column(parent, name()));
    offset.create(baseWidget(), "textFOffset", "Offset (Frame)",
                  "By how many frames the animation begins later; below 0: earlier");
    scale.create(baseWidget(), "textFScaling", "Scaling (factor)",
                 "How many times as long the animation takes: 2 is half as fast");
    vk::alignWidths({offset.label, scale.label});
    showValues();
}

void AnimStretch::showValues()
{
    offset.show();
    scale.show();
}

// Writes just the two numbers. Whether the stretch is applied at all is not decided on this page.
void AnimStretch::giveBack(LumacastSettings &settings) const
{
    copy(values, settings, &LumacastSettings::_animStretchOffset);
    copy(values, settings, &LumacastSettings::_animStretchScale);
}
