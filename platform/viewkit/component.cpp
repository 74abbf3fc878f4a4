#include "platform/viewkit/component.h"

#include <X11/IntrinsicP.h>
#include <X11/StringDefs.h>

#include "platform/viewkit/widgets.h"

// Motif 2.3 keeps the text drawing data of each window for ever, and reuses it for later windows with the same number.
// These two functions, which it exports without declaring them, find and free the data.
extern "C" {
[[gnu::weak]] void *_XmXftDrawCreate(Display *display, Window window);
[[gnu::weak]] void _XmXftDrawDestroy(Display *display, Window window, void *draw);
}

static void releaseTexts(Widget widget)
{
    if (!XtIsWidget(widget))
        return;
    for (Cardinal i = 0; i < widget->core.num_popups; i++)
        releaseTexts(widget->core.popup_list[i]);
    if (XtIsComposite(widget)) {
        const CompositePart &inside = reinterpret_cast<CompositeWidget>(widget)->composite;
        for (Cardinal i = 0; i < inside.num_children; i++)
            releaseTexts(inside.children[i]);
    }
    if (const Window window = XtWindow(widget))
        _XmXftDrawDestroy(XtDisplay(widget), window, _XmXftDrawCreate(XtDisplay(widget), window));
}

void VkComponent::forgetWidget(Widget, XtPointer component, XtPointer)
{
    static_cast<VkComponent *>(component)->base = nullptr;
}

VkComponent::~VkComponent()
{
    if (!base)
        return;
    XtRemoveCallback(base, XtNdestroyCallback, forgetWidget, this);
    XtDestroyWidget(base);
}

void VkComponent::setBaseWidget(Widget widget)
{
    base = widget;
    XtAddCallback(base, XtNdestroyCallback, forgetWidget, this);
    if (_XmXftDrawCreate && _XmXftDrawDestroy)
        XtAddCallback(
            base, XtNdestroyCallback, [](Widget own, XtPointer, XtPointer) { releaseTexts(own); }, nullptr);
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
