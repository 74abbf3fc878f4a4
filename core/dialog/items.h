#pragma once

#include "core/dialog/dialog.h"

// How accessors and events reach what an item consists of. Null without the dialog, for a number that it lacks and for an item
// of another kind, which callers pass over: a dialog is data, and may be simpler than the code that fills it.

VN_Scroll *vn_dialogItem(const __VN_Dialog *dialog, int item); // from 1

template <class Data>
inline constexpr unsigned vn_kindsOf = 0;
template <>
inline constexpr unsigned vn_kindsOf<VN_TitleData> =
    1u << VN_ITEM_LABEL | 1u << VN_ITEM_BUTTON | 1u << VN_ITEM_SHADOW_BUTTON | 1u << VN_ITEM_CHECKBOX |
    1u << VN_ITEM_RADIO;
template <>
inline constexpr unsigned vn_kindsOf<VN_CheckData> = 1u << VN_ITEM_CHECKBOX;
template <>
inline constexpr unsigned vn_kindsOf<VN_RadioData> = 1u << VN_ITEM_RADIO;
template <>
inline constexpr unsigned vn_kindsOf<VN_AreaData> = 1u << VN_ITEM_AREA;
template <>
inline constexpr unsigned vn_kindsOf<VN_SliderData> = 1u << VN_ITEM_HSLIDER | 1u << VN_ITEM_VSLIDER;
template <>
inline constexpr unsigned vn_kindsOf<VN_ArrowData> = 1u << VN_ITEM_ARROWS;
template <>
inline constexpr unsigned vn_kindsOf<VN_PopupData> = 1u << VN_ITEM_POPUP;
template <>
inline constexpr unsigned vn_kindsOf<VN_TextEdit> = 1u << VN_ITEM_TEXTEDIT;
template <>
inline constexpr unsigned vn_kindsOf<VN_TextView> = 1u << VN_ITEM_TEXTVIEW;
template <>
inline constexpr unsigned vn_kindsOf<VN_StructColSliders> = 1u << VN_ITEM_COLSLIDERS;

template <class Data>
Data *vn_dataOf(const VN_Scroll *item)
{
    const bool isThere = item && item->data; // so it has one of the kinds
    return isThere && vn_kindsOf<Data> >> item->type & 1 ? static_cast<Data *>(item->data) : nullptr;
}
template <class Data>
Data *vn_dataOf(const __VN_Dialog *dialog, int item)
{
    return vn_dataOf<Data>(vn_dialogItem(dialog, item));
}

// On the screen; the sliders of a colour are as long as their dialog is.
bool vn_isOpen(const __VN_Dialog *dialog);

void vn_dialogRedraw(const __VN_Dialog *dialog,
                     VN_Scroll *item); // the item alone; nothing while the dialog is closed
