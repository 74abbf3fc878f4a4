#include "platform/viewkit/component.h"

#include <X11/StringDefs.h>

#include "platform/viewkit/widgets.h"

void VkComponent::forget(Widget, XtPointer component, XtPointer)
{
    static_cast<VkComponent *>(component)->base = nullptr;
}

VkComponent::~VkComponent()
{
    if (!base)
        return;
    XtRemoveCallback(base, XtNdestroyCallback, forget, this);
    XtDestroyWidget(base);
}

void VkComponent::setBaseWidget(Widget widget)
{
    base = widget;
    XtAddCallback(base, XtNdestroyCallback, forget, this);
}

void VkComponent::show()
{
    if (base)
        vk::manage(base);
}

void VkComponent::hide()
{
    if (base)
        XtUnmanageChild(base);
}
