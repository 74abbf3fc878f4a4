/*
 * Declares the pages that edit settings in dialogs, all with the same life: edit fills the copy,
 * create builds the controls, giveBack returns the result. The copy lives in the base class, and
 * the number fields of each page are tied to its members from construction on. A page that has
 * nothing but positive numbers derives from NumbersPage, which generates the fields and giveBack
 * from a list of members; the others write both themselves.
 */
#pragma once

#include "platform/viewkit/component.h"
#include "plugin/panel/number_field.h"
#include "plugin/settings.h"

// The pages of the panel's dialogs. Each edits a few settings of a copy:
//
//     dialog.getComponent()->edit(settings);
//     if (dialog.postAndWait(panel))
//         dialog.getComponent()->giveBack(settings);
class SettingsPage : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    // Replaces the whole copy, so changes from an earlier dialog that was cancelled are gone.
    void edit(const LumacastSettings &settings);
    // Has to set the base widget, as edit uses it to tell whether the controls exist.
    virtual void create(Widget parent) = 0;
    virtual void giveBack(LumacastSettings &settings) const = 0; // copies only those of the page

  protected:
    // Has to set each control from the copy, including which fields are in use, as it runs after
    // every edit and after changes of toggles.
    virtual void showValues() = 0; // called only after create()

    // Being in the base class, it is constructed before the members of the derived pages, whose
    // initializers refer to it. It holds all settings, but a page returns only its own.
    LumacastSettings values;
};

class AntiAliasingCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;
    void choose(int method);

    Widget toggleBartlett, toggleAdaptiveSupersampling, toggleHardware;
    // Positive, as a pixel needs at least one sample. The upper limit is kept in the .cpp file,
    // not by the field.
    NumberField filter{values._filterValue, NumberField::POSITIVE};
    NumberField threshold{values._divThresholdValue, NumberField::POSITIVE};
    NumberField maxFilter{values._maxFilterValue, NumberField::POSITIVE};
};

// For the external ray tracer, like all names with MR
class MRAntiAliasingCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    // One toggle for each row of tracerFilters, in the same order.
    Widget filters[4], toggleAdaptiveSuperSampling;
    // Zero is allowed here, unlike in AntiAliasingCtrl, because the number is an exponent: 0 means
    // one sample.
    NumberField minSamples{values._MRminSamples, NumberField::NOT_NEGATIVE};
    NumberField maxSamples{values._MRmaxSamples, NumberField::NOT_NEGATIVE};
    NumberField width{values._MRwidth, NumberField::NOT_NEGATIVE};
    NumberField height{values._MRheight, NumberField::NOT_NEGATIVE};
    NumberField red{values._MRred, NumberField::NOT_NEGATIVE};
    NumberField green{values._MRgreen, NumberField::NOT_NEGATIVE};
    NumberField blue{values._MRblue, NumberField::NOT_NEGATIVE};
};

// A page that contains only positive numbers
template <auto... settings>
class NumbersPage : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    // Expands to one assignment for each template argument; for MotionBlurCtrl these are
    // _shutterSpeed and _minMovement.
    void giveBack(LumacastSettings &to) const override { ((to.*settings = values.*settings), ...); }

  protected:
    void showValues() override
    {
        for (NumberField &field : fields)
            field.show();
    }

    // One field for each template argument, in the same order, so that create can address them by
    // index.
    NumberField fields[sizeof...(settings)] = {{values.*settings, NumberField::POSITIVE}...};
};

class MotionBlurCtrl : public NumbersPage<&LumacastSettings::_shutterSpeed, &LumacastSettings::_minMovement>
{
  public:
    using NumbersPage::NumbersPage;
    void create(Widget parent) override;
};

class MRMotionBlurCtrl : public NumbersPage<&LumacastSettings::_MRshutterSpeed>
{
  public:
    using NumbersPage::NumbersPage;
    void create(Widget parent) override;
};

class DitheringCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    Widget toggleNoise;
    // Positive: no noise is expressed by the toggle, not by an amount of 0.
    NumberField noiseAmount{values._noiseAmount, NumberField::POSITIVE};
};

class AnimStretch : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    // Takes negative numbers too, since the animation can also begin earlier. The scale is a
    // factor of length and has to be positive.
    NumberField offset{values._animStretchOffset, NumberField::ANY};
    NumberField scale{values._animStretchScale, NumberField::POSITIVE};
};
