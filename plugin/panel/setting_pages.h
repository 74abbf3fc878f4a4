#pragma once

#include "platform/viewkit/component.h"
#include "plugin/panel/number_field.h"
#include "plugin/settings.h"

// What the panel's dialogs show: pages that edit a copy of the settings, a few of them each.
//
//     dialog.getComponent()->edit(settings);
//     if (dialog.postAndWait(panel))
//         dialog.getComponent()->giveBack(settings);
class SettingsPage : public VkComponent
{
  public:
    using VkComponent::VkComponent;

    void edit(const LumacastSettings &settings);
    virtual void create(Widget parent) = 0;
    virtual void giveBack(LumacastSettings &settings) const = 0; // those of the page

  protected:
    virtual void showValues() = 0; // there are widgets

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
    NumberField filter{values._filterValue, NumberField::POSITIVE};
    NumberField threshold{values._divThresholdValue, NumberField::POSITIVE};
    NumberField maxFilter{values._maxFilterValue, NumberField::POSITIVE};
};

// MR: of the external ray tracer
class MRAntiAliasingCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    Widget filters[4], toggleAdaptiveSuperSampling;
    NumberField minSamples{values._MRminSamples, NumberField::NOT_NEGATIVE};
    NumberField maxSamples{values._MRmaxSamples, NumberField::NOT_NEGATIVE};
    NumberField width{values._MRwidth, NumberField::NOT_NEGATIVE};
    NumberField height{values._MRheight, NumberField::NOT_NEGATIVE};
    NumberField red{values._MRred, NumberField::NOT_NEGATIVE};
    NumberField green{values._MRgreen, NumberField::NOT_NEGATIVE};
    NumberField blue{values._MRblue, NumberField::NOT_NEGATIVE};
};

class MotionBlurCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    NumberField shutterSpeed{values._shutterSpeed, NumberField::POSITIVE};
    NumberField minMovement{values._minMovement, NumberField::POSITIVE};
};

class MRMotionBlurCtrl : public SettingsPage
{
  public:
    using SettingsPage::SettingsPage;
    void create(Widget parent) override;
    void giveBack(LumacastSettings &settings) const override;

  private:
    void showValues() override;

    NumberField shutterSpeed{values._MRshutterSpeed, NumberField::POSITIVE};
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

    NumberField offset{values._animStretchOffset, NumberField::POSITIVE};
    NumberField scale{values._animStretchScale, NumberField::POSITIVE};
};
