#pragma once

#include "core/dialog/dialog.h"

// Access to items and their data. The functions return null if the dialog is null, has no item of this number, or has
// an item of another type there. Callers then skip the item, since a dialog is data, and may have fewer items than the
// code that fills it expects.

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
    const bool isThere = item && item->data; // an item with data has a valid type
    return isThere && vn_kindsOf<Data> >> item->type & 1 ? static_cast<Data *>(item->data) : nullptr;
}
template <class Data>
Data *vn_dataOf(const __VN_Dialog *dialog, int item)
{
    return vn_dataOf<Data>(vn_dialogItem(dialog, item));
}

// Whether the dialog is on the screen. The sub-dialog of colour sliders is open while its parent is.
bool vn_isOpen(const __VN_Dialog *dialog);
