#pragma once

#include <X11/Intrinsic.h>

#include <string>

// A part of a user interface: a base widget and the widgets below it, which a derived class creates. They are destroyed
// with the component, or before it with their parent; then baseWidget is null.
class VkComponent
{
  public:
    explicit VkComponent(const char *name) : componentName(name) {}
    VkComponent(const VkComponent &) = delete;
    VkComponent &operator=(const VkComponent &) = delete;
    virtual ~VkComponent();

    const char *name() const { return componentName.c_str(); }
    Widget baseWidget() const { return base; }
    void show(); // a new component is hidden
    void hide();

  protected:
    void setBaseWidget(Widget widget);

  private:
    static void forgetWidget(Widget, XtPointer component, XtPointer);

    const std::string componentName;
    Widget base = nullptr;
};
